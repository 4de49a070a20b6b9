/** In a plain browser there is no host: agents are reached through a gateway, one at a time. */
export const isBrowserMode = () => globalThis.desktopAPI === undefined
