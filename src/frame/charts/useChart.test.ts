/*
 * Draws two series of one label twice and checks that each finds its own predecessor again.
 */
import { expect, it } from 'vitest'
import { chartData } from './useChart'

it('keeps series of one name apart when they are drawn again', () => {
  const data = (one: number, other: number) => ({
    labels: [1],
    datasets: [
      { label: 'FPS', data: [one] },
      { label: 'FPS', data: [other] },
    ],
  })
  const drawn = chartData<'line'>(data(1, 2))
  const again = chartData<'line'>(data(3, 4), drawn)
  expect(again.datasets.map(series => series.data)).toEqual([[3], [4]])
  // `toBe` asks for the same object, not an equal one: the hidden state hangs on it.
  expect(again.datasets[0]).toBe(drawn.datasets[0])
})
