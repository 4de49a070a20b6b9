import type { RouteLocationNormalized } from 'vue-router'

/** Another agent or server gets a screen of its own; other parameters leave the screen in place. */
export const screenIdentity = (route: RouteLocationNormalized) =>
  `${String(route.name)} ${route.meta.identity?.(route) ?? ''}`
