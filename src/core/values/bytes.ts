const UNITS = ['Bytes', 'KB', 'MB', 'GB', 'TB', 'PB', 'EB', 'ZB', 'YB']

/** A byte count as text, such as "1.5 KB": 1024 of a unit make the next one. */
export function formatBytes(bytes: number | bigint, decimals = 2): string {
  const count = Number(bytes)
  if (!count || !Number.isFinite(count)) return '0 Bytes'
  if (count < 0) return `-${formatBytes(-count, decimals)}`

  const power = Math.floor(Math.log(count) / Math.log(1024))
  const unit = Math.min(Math.max(power, 0), UNITS.length - 1)
  const value = (count / 1024 ** unit).toFixed(Math.max(decimals, 0))
  return `${Number(value)} ${UNITS[unit]}`
}
