/** The first and the last of some days by the operator's clock; their times mean nothing. */
export type DayRange = readonly [first: Date, last: Date]

export const lastTwoDays = (now = new Date()): DayRange => [
  new Date(now.getFullYear(), now.getMonth(), now.getDate() - 1),
  now,
]

const midnightOf = (day: Date, daysLater = 0) =>
  new Date(day.getFullYear(), day.getMonth(), day.getDate() + daysLater).getTime() / 1000

/** The seconds since 1970 between which the days lie, and how many times 24 hours cover them: some have 25. */
export function boundsOf([first, last]: DayRange) {
  const [start, next] = [midnightOf(first), midnightOf(last, 1)]
  return { start, end: next - 1, days: Math.ceil((next - start) / 86_400) }
}

/** Newest first; those of the same second as they came. Agents are only told where the range begins. */
export function withinDays<Entry extends { date?: number }>(
  entries: readonly Entry[],
  range: DayRange,
): Entry[] {
  const { start, end } = boundsOf(range)
  return entries
    .filter(({ date }) => date !== undefined && date >= start && date <= end)
    .sort((one, other) => other.date! - one.date!)
}
