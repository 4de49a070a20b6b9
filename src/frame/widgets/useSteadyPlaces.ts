import { watch } from 'vue'

/** Longer than the second of two quick presses, shorter than it takes to read a new button. */
const GUARD_MS = 600

/**
 * For buttons, cards and the like that can take each other's place under the pointer. `places` names what stands
 * where; the function that it returns says whether a press on one of them was meant for it.
 */
export function useSteadyPlaces(places: () => readonly string[]) {
  const arrivedAt = new Map<string, number>()
  const lastThere: string[] = []
  watch(
    places,
    names =>
      names.forEach((name, place) => {
        const before = lastThere[place]
        lastThere[place] = name
        if (before !== undefined && before !== name) arrivedAt.set(name, performance.now())
      }),
    { immediate: true },
  )
  return (name: string) => performance.now() - (arrivedAt.get(name) ?? -Infinity) > GUARD_MS
}
