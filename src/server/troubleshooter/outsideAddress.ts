/** Whether the world outside can reach an address at all. */
export function isReachableFromOutside(address: string | undefined): address is string {
  if (!address || address === '::' || address === '::1' || /^f[cde]/i.test(address)) return false
  const [first = 0, second = 0] = address.split('.').map(Number)
  const isPrivate =
    [0, 10, 127].includes(first) ||
    (first === 172 && second >= 16 && second <= 31) ||
    (first === 192 && second === 168) ||
    (first === 169 && second === 254) ||
    (first === 100 && second >= 64 && second <= 127) // behind a provider's own translation
  return !isPrivate
}
