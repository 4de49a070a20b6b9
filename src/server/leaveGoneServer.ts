import type { RouteLocationRaw, Router } from 'vue-router'
import type { ServerId } from '@/core/protocol/servers'

/**
 * Puts another screen in the place of a server's that is gone, so that Back doesn't lead there. Whoever is elsewhere by
 * then stays there.
 */
export async function leaveGoneServer(
  router: Router,
  agent: string,
  server: ServerId,
  next: RouteLocationRaw,
) {
  const { name, params } = router.currentRoute.value
  const isOpen = name === 'agent_server_view' && params.label === agent && params.id === server
  if (isOpen) await router.replace(next)
}
