/*
 * Runs the tour store alone, then behind a router carrying the pause and resume hooks. Each test
 * opens a fresh page before the store is created, since the store reads the finished tours from
 * storage at that moment. The navigation tests use fake time to check the tour between the end of
 * a navigation and its delayed return.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { pauseTour, resumeTourHook } from './tourNavigation'
import { openTestPage } from './testPage'
import { useTourStore, type TourDefinition } from './tour'

const steps = [{ content: 'one' }, { content: 'two' }]

function openTours(stored = {}) {
  const page = openTestPage(stored)
  return { page, tour: useTourStore() }
}

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

it('remembers a tour that was followed to its end, not one that was left or replaced', () => {
  const { page, tour } = openTours({ completedTours: ['old'] })
  const onComplete = vi.fn()
  tour.startTour({ id: 'replaced', steps, onComplete })
  tour.startTour({ id: 'left', steps, onComplete }, { startStep: 1 })
  // Index 1 is the last of two steps: (1 + 1) / 2 makes 100, and index 2 doesn't exist.
  expect([tour.isLastStep, tour.progress, tour.goToStep(2)]).toEqual([true, 100, false])
  tour.stopTour()
  expect(onComplete).not.toHaveBeenCalled()

  tour.startTour({ id: 'followed', steps, onComplete })
  tour.nextStep()
  tour.nextStep()
  expect(tour.isActive).toBe(false)
  expect(onComplete).toHaveBeenCalledOnce()
  expect(page.read('completedTours')).toEqual(['old', 'followed'])
  expect(tour.startTour({ id: 'empty', steps: [] })).toBe(false)
})

function openScreens(definition: Partial<TourDefinition>) {
  vi.useFakeTimers()
  const { tour } = openTours()
  const component = { render: () => null }
  const router = createRouter({
    history: createMemoryHistory(),
    routes: ['start', 'slow', 'other'].map(name => ({ path: `/${name}`, name, component })),
  })
  // Guards run in order of registration, so the tour hides before the slow guard starts waiting.
  router.beforeEach(pauseTour)
  router.beforeEach(async to => {
    if (to.name === 'slow') await new Promise(done => setTimeout(done, 5_000))
  })
  router.afterEach(resumeTourHook)
  return { tour, router, start: () => tour.startTour({ id: 'tour', steps, ...definition }) }
}

it('hides a tour until the last of several navigations is over', async () => {
  const { tour, router, start } = openScreens({})
  await router.push('/start')
  start()
  const replaced = router.push('/slow')
  await vi.advanceTimersByTimeAsync(1_000)
  expect(tour.isPaused).toBe(true)

  const second = router.push('/slow?again')
  // This reaches 5,900 ms. The first push ended at 5,000 as cancelled; had it started the 500 ms
  // timer, the tour would be back since 5,500.
  await vi.advanceTimersByTimeAsync(4_900)
  await replaced
  expect(tour.isPaused).toBe(true)
  await vi.advanceTimersByTimeAsync(200)
  await second
  expect(tour.isPaused).toBe(true)
  // The second push ended at 6,000, so the tour returns at 6,500, between the checks at 6,100 and
  // 6,600.
  await vi.advanceTimersByTimeAsync(500)
  expect(tour.isPaused).toBe(false)
})

it('lets nobody leave a tour that forbids it', async () => {
  const { tour, router, start } = openScreens({ allowNavigation: false })
  await router.push('/start')
  start()
  // A refused push resolves with a failure instead of throwing.
  await router.push('/other')
  expect([router.currentRoute.value.name, tour.isPaused]).toEqual(['start', false])
})
