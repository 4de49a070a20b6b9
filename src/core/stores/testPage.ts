import { createPinia, setActivePinia } from 'pinia'
import { vi } from 'vitest'

/** As much of a page as the stores need: an own storage, a document that hears input, no log. */
export function openTestPage(stored: Record<string, unknown> = {}) {
  const records = new Map(Object.entries(stored).map(([key, value]) => [key, JSON.stringify(value)]))
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => records.get(key) ?? null,
    setItem: (key: string, value: string) => void records.set(key, value),
  })
  vi.stubGlobal('document', Object.assign(new EventTarget(), { documentElement: {} }))
  for (const level of ['log', 'debug', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue()
  setActivePinia(createPinia())
  return {
    // eslint-disable-next-line @typescript-eslint/no-explicit-any
    read: (key: string): any => JSON.parse(records.get(key) ?? 'null'),
  }
}
