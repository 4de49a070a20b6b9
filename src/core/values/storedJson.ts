/**
 * A value in local storage. What is missing there, damaged or of another kind reads as `fallback`; of an object only
 * the members that are there replace those of `fallback`.
 */
export function storedJson<Value>(key: string, fallback: Value) {
  return {
    read(): Value {
      try {
        const stored: unknown = JSON.parse(localStorage.getItem(key) ?? 'null')
        if (stored === null || kindOf(stored) !== kindOf(fallback)) return structuredClone(fallback)
        return (kindOf(stored) === 'object' ? { ...structuredClone(fallback), ...stored } : stored) as Value
      } catch (cause) {
        console.warn(`[Storage] "${key}" can't be read:`, cause)
        return structuredClone(fallback)
      }
    },
    /** False when the browser refuses to keep it. */
    write(value: Value): boolean {
      try {
        localStorage.setItem(key, JSON.stringify(value))
        return true
      } catch (cause) {
        console.error(`[Storage] "${key}" can't be written:`, cause)
        return false
      }
    },
    remove: () => localStorage.removeItem(key),
  }
}

const kindOf = (value: unknown) => (Array.isArray(value) ? 'array' : typeof value)
