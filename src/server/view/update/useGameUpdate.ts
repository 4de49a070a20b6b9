import { computed, ref, watch, type Ref } from 'vue'
import { agentIsAtLeast, hasPermission } from '@/core/access/permissions'
import { askAgent } from '@/core/asking/askAgent'
import { isRefused } from '@/core/asking/isRefused'
import { reasonOf } from '@/core/asking/reasonOf'
import { notify } from '@/core/notifications/notificationService'
import { notifyFailure } from '@/core/notifications/notifyFailure'
import type { Answer, Failure } from '@/core/protocol/envelope'
import type { ServerRecord } from '@/core/protocol/servers'
import { isUpdateShutdown } from '@/core/power/updateShutdown'
import { aboutServer } from '@/core/servers/about'
import { isBeingRestored } from '@/core/servers/backupWork'
import { findHindrance, isInUse } from '@/core/power/inUse'
import { isStopping } from '@/core/servers/serverStates'
import { translate } from '@/core/texts/texts'
import { useBusy } from '@/core/asking/useBusy'
import { useLatest } from '@/core/asking/useLatest'
import { usePolling } from '@/core/asking/usePolling'
import { canPopUp } from '@/frame/widgets/layers'

const CHECK_MS = 30_000
const TIMEOUT_MS = 30_000
const OFFLINE = ['server.stopped', 'server.created', 'server.exited']

/** The servers, with their builds and starts, for which the operator was told to shut the server down. */
const told = new Set<string>()

/** An answer may come without a status, and counts then too. */
const isFailed = (reply: Answer<'server_title_update'>): reply is Failure =>
  reply.status === 'error' && reply.error !== ''

/** Whether a newer build of the game lies on the host than on the server, and how it gets there. */
export function useGameUpdate(agent: string, server: string, record: Readonly<Ref<ServerRecord>>) {
  const isAvailable = ref(false)
  const isPromptOpen = ref(false)
  const { busy, run } = useBusy<'updating'>()
  const ask = useLatest()

  const isSupported = () => agentIsAtLeast('1.1.56', agent) && hasPermission('server.update', server, agent)
  const isFree = (record: ServerRecord) =>
    OFFLINE.includes(record.state ?? '') && !isInUse(agent, server, record) && !isBeingRestored(agent, server)
  const canUpdate = computed(() => isSupported() && isAvailable.value && isFree(record.value))

  /** Whoever is taking the server down already needn't be told to. */
  const isInTheWay = computed(
    () =>
      isAvailable.value &&
      record.value.state === 'server.running' &&
      !isStopping(record.value) &&
      !isUpdateShutdown(record.value),
  )

  async function check() {
    if (!isSupported()) return
    const isLatest = ask()
    const reply = await askAgent(agent, 'server_title_update', { server, check: true }, TIMEOUT_MS)
    if (!isLatest()) return
    if (isFailed(reply) && !isRefused(reply)) return // nobody knows more than before
    isAvailable.value = !isFailed(reply) && reply.parameters?.update_available === true
    syncPrompt()
  }

  /** Once for each start: an operator who closed it has read it. Whoever is busy is told after a later check. */
  function syncPrompt() {
    const { version, runtime_since } = record.value
    const key = [agent, server, version, runtime_since].join('\n')
    if (!isInTheWay.value) isPromptOpen.value = false
    else if (!told.has(key) && canPopUp()) {
      told.add(key)
      isPromptOpen.value = true
    }
  }

  const apply = () =>
    run('updating', async () => {
      const answer =
        (await findHindrance(agent, server, isFree)) ??
        (await askAgent(agent, 'server_title_update', { server }, TIMEOUT_MS))
      const about = aboutServer(agent, server)
      const canApply = isFailed(answer) ? undefined : answer.parameters?.can_apply
      if (canApply) {
        isAvailable.value = false
        return notify({
          type: 'info',
          about,
          text: translate('ServerViewBase.notifications.titleUpdateStarted'),
        })
      }
      // An answer without a status counts as none, but this one is a clear no.
      const isNo = answer.status === 'error' && canApply === false
      const reply = isNo ? { ...answer, mayBeDone: false } : answer
      if (reply.status === 'error' && (reply.error === 'unsent' || reply.mayBeDone)) {
        const act = 'ServerViewBase.buttons.updateGame'
        return notifyFailure('ServerViewBase.notifications.titleUpdateFailed', reply, { about, act })
      }
      const error = reply.status === 'error' ? reasonOf(reply) : translate('errors.no_reason')
      notify({
        type: 'warning',
        about,
        text: translate('ServerViewBase.notifications.titleUpdateUnavailable', { error }),
      })
    })

  usePolling(check, CHECK_MS)
  watch(isInTheWay, syncPrompt)
  watch(
    () => record.value.state,
    () => void check(),
  )

  return { canUpdate, isPromptOpen, busy, apply }
}
