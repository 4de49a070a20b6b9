/** What was ticked and unticked since `before`, on top of what has been read `now`. */
export const keepTicks = <Key>(
  before: readonly Key[],
  ticked: readonly Key[],
  now: readonly Key[],
): Key[] => [
  ...now.filter(key => ticked.includes(key) || !before.includes(key)),
  ...ticked.filter(key => !now.includes(key) && !before.includes(key)),
]

/** What only one of the two lists holds. */
export const differenceOf = <Key>(one: readonly Key[], other: readonly Key[]): Key[] => [
  ...one.filter(key => !other.includes(key)),
  ...other.filter(key => !one.includes(key)),
]
