import type { RouteLocationNormalized } from 'vue-router'

/** Another agent, server or whatever else its path names gets a screen of its own; a query leaves the screen in place. */
export const screenIdentity = ({ name, params }: RouteLocationNormalized) =>
  [String(name), ...Object.values(params)].join('\n')
