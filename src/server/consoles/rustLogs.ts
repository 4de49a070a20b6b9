const PREFIX = 'VelmoraRustLogfile-'

/** The newest log among the names of a folder. Each bears the time of its start, such as "2024-05-02T09-15-00". */
export function newestRustLog(names: string[]): string | undefined {
  const hasStartTime = (name: string) => /^\d+-\d+-\d+T\d/.test(name.slice(PREFIX.length))
  const byTime = new Intl.Collator('en', { numeric: true })
  return names
    .filter(name => name.startsWith(PREFIX) && hasStartTime(name))
    .sort(byTime.compare)
    .at(-1)
}
