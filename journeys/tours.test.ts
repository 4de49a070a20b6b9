import type { TourDefinition } from '../src/core/stores/tour'
import type { TourService } from '../src/frame/tours/TourService'
import type { App } from './harness/app'
import { callStore } from './harness/stores'
import { expect, test } from './harness/test'

type Root = { __vue_app__: { _context: { provides: { tourService: TourService } } } }

const startTour = ({ page }: App, tour: TourDefinition) =>
  page.evaluate(tour => {
    const { tourService } = (document.querySelector('#app') as unknown as Root).__vue_app__._context.provides
    tourService.registerTour(tour)
    return tourService.startTour(tour.id)
  }, tour)

test('a tour goes on where its own button leads, and is done when it was followed to the end', async ({
  app,
}) => {
  const { page } = app
  const completed = () => page.evaluate(() => localStorage.getItem('completedTours'))
  await app.open('/home')
  await callStore(app, 'torvex-velmora-manager', 'setDebugModeStatus', true)
  await app.press('Show tour menu')
  await app.press('Welcome Tour')
  await app.within('Welcome to Velmora Manager!').press('Next')

  const step = app.within('Add Your First Agent')
  await step.press('Add Agent Now')
  await app.missesText('connect an agent first')
  await expect.poll(() => page.url()).toMatch(/#\/agents\/register$/)
  await app.sees('connect an agent first')
  expect(await completed()).toBe(null)
  await step.press('Finish')
  await app.missesText('connect an agent first')
  expect(await completed()).toBe('["welcome"]')
})

test('a tour lights up its target wherever it moves, and leaves the keys to fields', async ({ app }) => {
  const { page } = app
  await app.open('/settings')
  await app.sees('Appearance Settings')
  await startTour(app, {
    id: 'regions',
    steps: [
      { title: 'Your region', content: '<p>Far down.</p>', target: '[role=radiogroup]', position: 'top' },
      { title: 'Tabs', content: '<p>Above.</p>', target: '[role=tablist]' },
    ],
  })
  /** How far the hole is from the target's edge. */
  const distance = () =>
    page.evaluate(() => {
      const hole = document.querySelector<HTMLElement>('[style*="--spotlight-y"]')
      const target = document.querySelector('[role=radiogroup]')!.getBoundingClientRect()
      return target.y - parseFloat(hole?.style.getPropertyValue('--spotlight-y') ?? '')
    })
  await app.sees('Your region')
  await expect.poll(distance).toBe(8)
  await page.locator('main').evaluate(main => main.scrollTo({ top: 50 }))
  await expect.poll(distance).toBe(8)

  await page.keyboard.press('ArrowRight')
  await app.sees('Tabs')
  await page.keyboard.press('ArrowLeft')
  await app.sees('Your region')

  await app.press('Security')
  await app.press('Set PIN')
  await app.fill('New PIN', '12')
  await app.field('New PIN').press('ArrowRight')
  await app.field('New PIN').press('Escape')
  await app.sees('Your region')
  await app.within('Your region').press('Next')
  await page.keyboard.press('Enter') // does nothing on the last step
  await app.sees('Tabs')
  await page.keyboard.press('Escape')
  await app.missesText('Above.')
  expect(await page.evaluate(() => localStorage.getItem('completedTours'))).toBe(null)
})
