import type { ShellOptions } from './shell'

/** Leads requests and sockets to what stands in for their origins. */
export function createDetours({
  findDetour,
  takesDetour = () => true,
}: Pick<ShellOptions, 'findDetour' | 'takesDetour'>) {
  const detours = new Map<string, Promise<string | undefined>>() // by origin

  function detourOf(origin: string) {
    const known = detours.get(origin)
    if (known) return known
    const found = Promise.resolve(findDetour?.(origin))
    detours.set(origin, found)
    found.catch(() => detours.delete(origin))
    return found
  }

  return {
    /** Where a request for this address really goes; `ws:` and `wss:` addresses, which have no method, stay sockets. */
    async lead(address: string, method?: string): Promise<string> {
      const { origin, pathname, search } = new URL(address.replace(/^ws/, 'http'))
      if (method && !takesDetour(`${method} ${pathname}${search}`)) return address
      const detour = await detourOf(origin).catch(() => undefined)
      if (!detour) return address
      return (address.startsWith('ws') ? detour.replace(/^http/, 'ws') : detour) + pathname + search
    },

    /** After a failure the origin is looked at anew. The browser names the address that the request was led to. */
    forget(address: string) {
      for (const [origin, found] of detours)
        found
          .then(detour => address.startsWith(`${detour ?? origin}/`) && detours.delete(origin))
          .catch(() => {}) // forgotten already
    },
  }
}

export type Detours = ReturnType<typeof createDetours>
