import type { ActiveDownload } from '@/core/downloads/activeDownload'

type Downloads = ReadonlyMap<string, ActiveDownload>

/** The furthest download first, but those that are `held` in their order above the others. */
export function orderDownloads(downloads: Downloads, held: readonly string[] = []) {
  const placeOf = (key: string) => (held.includes(key) ? held.indexOf(key) : held.length)
  const progressOf = ({ progress }: ActiveDownload) => progress.file_percentage ?? 0
  return [...downloads]
    .sort(([, one], [, other]) => progressOf(other) - progressOf(one))
    .sort(([key], [otherKey]) => placeOf(key) - placeOf(otherKey))
}
