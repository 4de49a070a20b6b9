import { computed, ref, watch, type Ref } from 'vue'
import { agentIsAtLeast, hasPermission } from '@/core/access/permissions'
import { askAgent } from '@/core/asking/askAgent'
import { reasonOf } from '@/core/asking/reasonOf'
import { notify } from '@/core/notifications/notificationService'
import { notifyFailure } from '@/core/notifications/notifyFailure'
import type { Answer, Failure } from '@/core/protocol/envelope'
import type { ServerRecord } from '@/core/protocol/servers'
import { isBeingRestored } from '@/core/servers/backupWork'
import { translate } from '@/core/texts/texts'
import { useBusy } from '@/core/asking/useBusy'
import { useLatest } from '@/core/asking/useLatest'
import { usePolling } from '@/core/asking/usePolling'

const CHECK_MS = 30_000
const TIMEOUT_MS = 30_000
const OFFLINE = ['server.stopped', 'server.created', 'server.exited']

/** An answer may come without a status, and counts then too. */
const isFailed = (reply: Answer<'server_title_update'>): reply is Failure =>
  reply.status === 'error' && reply.error !== ''

/** Whether a newer build of the game lies on the host than on the server, and how it gets there. */
export function useGameUpdate(agent: string, server: string, record: Readonly<Ref<ServerRecord>>) {
  const isAvailable = ref(false)
  /** The server and build for which the operator was last told to shut the server down. */
  const toldFor = ref('')
  const isPromptOpen = ref(false)
  const { busy, run } = useBusy<'updating'>()
  const ask = useLatest()

  const isSupported = () => agentIsAtLeast('1.1.56', agent) && hasPermission('server.update', server, agent)
  const canUpdate = computed(
    () =>
      isSupported() &&
      isAvailable.value &&
      OFFLINE.includes(record.value.state ?? '') &&
      !isBeingRestored(agent, server),
  )

  async function check() {
    if (!isSupported()) return
    const isLatest = ask()
    const reply = await askAgent(agent, 'server_title_update', { server, check: true }, TIMEOUT_MS)
    if (!isLatest()) return
    isAvailable.value = !isFailed(reply) && reply.parameters?.update_available === true
    syncPrompt()
  }

  /** Once for each build: an operator who closed it has read it. */
  function syncPrompt() {
    const isWaiting = isAvailable.value && record.value.state === 'server.running'
    const key = `${server}:${record.value.version}`
    if (!isWaiting) isPromptOpen.value = false
    else if (toldFor.value !== key) {
      toldFor.value = key
      isPromptOpen.value = true
    }
  }

  const apply = () =>
    run('updating', async () => {
      const reply = await askAgent(agent, 'server_title_update', { server }, TIMEOUT_MS)
      if (!isFailed(reply) && reply.parameters?.can_apply === true) {
        isAvailable.value = false
        return notify({ type: 'info', text: translate('ServerViewBase.notifications.titleUpdateStarted') })
      }
      if (reply.status === 'error' && (reply.error === 'unsent' || reply.mayBeDone)) {
        return notifyFailure('ServerViewBase.notifications.titleUpdateFailed', reply)
      }
      const error = reply.status === 'error' ? reasonOf(reply) : translate('errors.no_reason')
      notify({
        type: 'warning',
        text: translate('ServerViewBase.notifications.titleUpdateUnavailable', { error }),
      })
    })

  usePolling(check, CHECK_MS)
  watch(
    () => record.value.state,
    () => {
      syncPrompt()
      void check()
    },
  )

  return { canUpdate, isPromptOpen, busy, apply }
}
