/** Keeps `work` in `held`, with what it concerns, until it has ended. */
export function holdIn<Concern, Result>(
  held: Map<Promise<unknown>, Concern>,
  work: Promise<Result>,
  concern: Concern,
): Promise<Result> {
  held.set(work, concern)
  const end = () => held.delete(work)
  work.then(end, end)
  return work
}
