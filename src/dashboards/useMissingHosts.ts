import { computed } from 'vue'
import { isBrowserMode } from '@/bridge/browserMode'
import { reasonOf } from '@/core/asking/reasonOf'
import { absenceKey } from '@/core/connections/diagnosis'
import { getConnection } from '@/core/connections/registry'
import { useI18n } from '@/core/texts/texts'
import type { useServerLists } from './useServerLists'

/** Hosts whose servers a dashboard can't show, and those of which nobody knows yet whether it can. */
export function useMissingHosts(
  agents: () => readonly string[],
  { hasTold, failures }: Pick<ReturnType<typeof useServerLists>, 'hasTold' | 'failures'>,
) {
  const { t } = useI18n()

  /** Not those that wait for the operator, and in a plain browser, which holds one connection, none. */
  const away = computed(() =>
    agents().flatMap(agent => {
      const connection = getConnection(agent)
      const isMissed = connection?.autoConnect && !connection.isAuthenticated && !hasTold(agent)
      return isMissed && !isBrowserMode() ? [{ agent, reason: absenceKey(connection) }] : []
    }),
  )

  return {
    missing: computed(() => {
      const absent = away.value.flatMap(({ agent, reason }) => (reason ? [{ agent, reason: t(reason) }] : []))
      const silent = failures.value.filter(({ agent }) => !absent.some(other => other.agent === agent))
      return [...absent, ...silent.map(({ agent, failure }) => ({ agent, reason: reasonOf(failure) }))]
    }),
    isConnecting: computed(() => away.value.some(({ reason }) => !reason)),
  }
}
