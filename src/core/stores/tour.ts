import { computed, ref, shallowRef, type Component } from 'vue'
import { defineStore } from 'pinia'
import { storedJson } from '../values/storedJson'

export interface TourStep {
  title?: string
  /** Markup, or a component that draws it. */
  content: string | { component: Component; props?: Record<string, unknown> }
  /** Selector of the element to point at. */
  target?: string | null
  /** The side of the target on which the step stands; below it by default. */
  position?: 'top' | 'bottom' | 'left' | 'right'
  media?: {
    type: 'image' | 'video'
    url: string
    alt?: string
    controls?: boolean
    autoplay?: boolean
    loop?: boolean
  }
  /** A button of its own. Unless `autoNext` is false the next step follows it. */
  action?: {
    text: string
    primary?: boolean
    autoNext?: boolean
    loadingText?: string
    handler: () => unknown
  }
  /** Around the target, in pixels; 8 by default. */
  spotlightPadding?: number
  scrollIntoView?: boolean
  skippable?: boolean
}

export interface TourDefinition {
  id: string
  title?: string
  description?: string
  steps: TourStep[]
  skippable?: boolean
  showProgress?: boolean
  /** When false, no other screen opens until the tour is over. */
  allowNavigation?: boolean
  /** When false, the tour stays on screen while another one opens. */
  pauseOnNavigation?: boolean
  onStart?: () => void
  onComplete?: () => void
  onSkip?: () => void
  onClose?: () => void
}

const completed = storedJson<string[]>('completedTours', [])

const storedSettings = storedJson('tourSettings', {
  showIntroOnFirstVisit: false,
  allowAutoStart: false,
  dismissOnClickOutside: false,
  showProgressIndicator: true,
})

/** The guided tour that runs, and those that were followed to their end. Actions say whether they did anything. */
export const useTourStore = defineStore('tour', () => {
  const isActive = ref(false)
  const currentTourId = ref<string | null>(null)
  const currentStepIndex = ref(0)
  /** Hidden while another screen opens. */
  const isPaused = ref(false)
  const isSkippable = ref(true)
  const currentTour = shallowRef<TourDefinition | null>(null)
  const completedTours = ref(new Set(completed.read()))
  const tourSettings = ref(storedSettings.read())

  const stepCount = computed(() => currentTour.value?.steps.length ?? 0)
  const isLastStep = computed(() => stepCount.value > 0 && currentStepIndex.value === stepCount.value - 1)

  function startTour(
    tour: TourDefinition | undefined,
    { startStep = 0, skippable = true }: { startStep?: number; skippable?: boolean } = {},
  ) {
    if (!tour?.steps?.length) {
      console.warn('Invalid tour configuration provided')
      return false
    }
    stopTour()
    currentTour.value = { ...tour }
    currentTourId.value = tour.id
    currentStepIndex.value = startStep in tour.steps ? startStep : 0
    isActive.value = true
    isPaused.value = false
    isSkippable.value = skippable && tour.skippable !== false
    console.log('[TOUR] Started tour:', tour.id)
    tour.onStart?.()
    return true
  }

  function goToStep(index: number, log = '[TOUR] Jumped to step') {
    if (!isActive.value || !(index in currentTour.value!.steps)) return false
    currentStepIndex.value = index
    console.log(log, index + 1)
    return true
  }

  const nextStep = () =>
    isLastStep.value ? completeTour() : goToStep(currentStepIndex.value + 1, '[TOUR] Moved to step')

  const previousStep = () => goToStep(currentStepIndex.value - 1, '[TOUR] Moved back to step')

  function setPaused(paused: boolean) {
    if (!isActive.value) return false
    isPaused.value = paused
    console.log(paused ? '[TOUR] Paused' : '[TOUR] Resumed')
    return true
  }

  function stopTour(isCompleted = false) {
    if (!isActive.value) return false
    const id = currentTourId.value
    if (isCompleted) markTourCompleted(id)
    isActive.value = isPaused.value = false
    currentTour.value = currentTourId.value = null
    currentStepIndex.value = 0
    console.log('[TOUR] Stopped tour:', id)
    return true
  }

  function completeTour() {
    const tour = currentTour.value
    if (!tour) return false
    stopTour(true)
    console.log('[TOUR] Completed tour:', tour.id)
    tour.onComplete?.()
    return true
  }

  function markTourCompleted(id: string | null) {
    if (!id) return false
    completedTours.value.add(id)
    completed.write([...completedTours.value])
    console.log('[TOUR] Marked tour as completed:', id)
    return true
  }

  return {
    isActive,
    currentTourId,
    currentStepIndex,
    isPaused,
    isSkippable,
    currentTour,
    completedTours,
    tourSettings,
    currentStep: computed(() => currentTour.value?.steps[currentStepIndex.value] ?? null),
    isFirstStep: computed(() => currentStepIndex.value === 0),
    isLastStep,
    progress: computed(() => (stepCount.value ? ((currentStepIndex.value + 1) / stepCount.value) * 100 : 0)),
    hasCompletedTour: (id: string) => completedTours.value.has(id),

    startTour,
    nextStep,
    previousStep,
    goToStep: (index: number) => goToStep(index),
    pauseTour: () => setPaused(true),
    resumeTour: () => setPaused(false),
    stopTour,
    completeTour,
    markTourCompleted,
  }
})
