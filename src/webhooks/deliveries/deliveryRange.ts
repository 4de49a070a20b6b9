import type { WebhookDelivery } from '@/core/protocol/webhooks'

/** First and last day, whatever their times. */
export type DayRange = [first: Date, last: Date]

const DAY_MS = 24 * 60 * 60 * 1000

export const lastTwoDays = (now = new Date()): DayRange => [new Date(now.getTime() - DAY_MS), now]

const midnightOf = (day: Date, daysLater = 0) =>
  new Date(day.getFullYear(), day.getMonth(), day.getDate() + daysLater).getTime() / 1000

/** The seconds since 1970 between which the days lie on the operator's clock. */
export const boundsOf = ([first, last]: DayRange) => ({
  start: midnightOf(first),
  end: midnightOf(last, 1) - 1,
})

/** Newest first; those of the same second as they came. Agents are only told where the range begins. */
export function deliveriesWithin(deliveries: readonly WebhookDelivery[], range: DayRange): WebhookDelivery[] {
  const { start, end } = boundsOf(range)
  return deliveries
    .filter(({ date }) => date !== undefined && date >= start && date <= end)
    .sort((one, other) => other.date! - one.date!)
}
