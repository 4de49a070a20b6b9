import { nextTick, type InjectionKey } from 'vue'
import { useTourStore, type TourDefinition } from '@/core/stores/tour'

interface WaitOptions {
  timeout?: number
  /** Both in milliseconds. */
  checkInterval?: number
}

interface StartOptions {
  skipIfCompleted?: boolean
  /** Gives a screen that was just opened time to be drawn. */
  waitForRoute?: unknown
  /** How long to wait for the first step's target, in milliseconds, and how often to look for it. */
  elementTimeout?: number
  checkInterval?: number
  continueWithoutTarget?: boolean
  startStep?: number
  skippable?: boolean
}

/** Knows the guided tours and starts them. */
export class TourService {
  private readonly tours = new Map<string, TourDefinition>()
  private cancelWait = () => {}

  registerTour(tour: TourDefinition) {
    if (!tour.id) throw new Error('Tour configuration must have an id')
    if (!Array.isArray(tour.steps)) throw new Error('Tour configuration must have steps array')
    tour.steps.forEach(({ content }, index) => {
      if (!content) console.warn(`[TOUR_SERVICE] Tour "${tour.id}", step ${index}: No content defined`)
    })
    this.tours.set(tour.id, tour)
    console.log('[TOUR_SERVICE] Registered tour:', tour.id)
  }

  /** Says whether the tour started. */
  async startTour(id: string, options: StartOptions = {}): Promise<boolean> {
    const store = useTourStore()
    const tour = this.tours.get(id)
    if (!tour) {
      console.error('[TOUR_SERVICE] Tour not found:', id)
      return false
    }
    if (options.skipIfCompleted && store.hasCompletedTour(id)) {
      console.log('[TOUR_SERVICE] Skipping completed tour:', id)
      return false
    }
    if (options.waitForRoute) await this.waitForRoute()

    const target = tour.steps[0]?.target
    if (target) {
      const { elementTimeout: timeout, checkInterval } = options
      const element = await this.waitForElement(target, { timeout, checkInterval })
      if (!element && !options.continueWithoutTarget) {
        console.warn('[TOUR_SERVICE] First step target element not found:', target)
        return false
      }
    }
    return store.startTour(tour, options)
  }

  /** The first element that matches, as soon as there is one. A later wait ends this one with null. */
  waitForElement(selector: string, { timeout = 5_000, checkInterval = 100 }: WaitOptions = {}) {
    this.cancelWait()
    return new Promise<Element | null>(resolve => {
      const end = (element: Element | null) => {
        clearInterval(checks)
        clearTimeout(limit)
        resolve(element)
      }
      const check = () => {
        const element = document.querySelector(selector)
        if (element) end(element)
      }
      const checks = setInterval(check, checkInterval)
      const limit = setTimeout(() => {
        console.warn('[TOUR_SERVICE] Element wait timeout:', selector)
        end(null)
      }, timeout)
      this.cancelWait = () => end(null)
      check()
    })
  }

  waitForRoute = () => nextTick()
}

/** The one service of the page. */
export const tourService = new TourService()
export const tourServiceKey = 'tourService' as unknown as InjectionKey<TourService>
