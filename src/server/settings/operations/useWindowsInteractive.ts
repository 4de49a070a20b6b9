import { computed, shallowRef } from 'vue'
import { askAgent } from '@/core/asking/askAgent'
import { reasonOf } from '@/core/asking/reasonOf'
import { evaluateWindowsInteractive } from '@/core/servers/interactiveReadiness'
import { isPlainObject } from '@/core/values/isPlainObject'
import { isExpectedRefusal } from './expectedRefusal'

/** How a Windows host is set up for games that need a desktop session. Null stands for what it doesn't tell. */
interface InteractiveHost {
  loading: boolean
  error: string | null
  session_username: string | null
  start_server_as_system: boolean | null
  start_server_interactive: boolean | null
  user_is_admin: boolean | null
}

const unknown: InteractiveHost = {
  loading: false,
  error: null,
  session_username: null,
  start_server_as_system: null,
  start_server_interactive: null,
  user_is_admin: null,
}

export function useWindowsInteractive(agent: string) {
  const host = shallowRef<InteractiveHost>()

  async function fetchWindowsInteractiveSettings() {
    host.value = { ...unknown, loading: true }
    const reply = await askAgent(agent, 'agent_check_windows_interactive_settings', {})
    // A refusal can tell some of it too.
    const told: Record<string, unknown> = isPlainObject(reply.parameters) ? reply.parameters : {}
    const tells = ['session_username', 'start_server_as_system', 'start_server_interactive'].some(
      name => name in told,
    )
    if (reply.status === 'error' && !tells && isExpectedRefusal(agent, reply)) {
      host.value = undefined
      return
    }
    host.value = {
      ...unknown,
      error: reply.status === 'ok' ? null : reasonOf(reply),
      ...((reply.status === 'ok' || tells) && {
        session_username: (told.session_username as string | undefined) ?? null,
        start_server_as_system: Boolean(told.start_server_as_system),
        start_server_interactive: Boolean(told.start_server_interactive),
      }),
      user_is_admin: 'user_is_admin' in told ? Boolean(told.user_is_admin) : null,
    }
  }

  /** None while nothing certain is known. */
  const evaluation = computed(() => {
    const { loading, error, ...facts } = host.value ?? { ...unknown, loading: true }
    if (loading || error !== null) return undefined
    return evaluateWindowsInteractive({
      session_username: facts.session_username ?? undefined,
      start_server_interactive: facts.start_server_interactive ?? undefined,
      user_is_admin: facts.user_is_admin ?? undefined,
    })
  })

  return { host, evaluation, fetchWindowsInteractiveSettings }
}
