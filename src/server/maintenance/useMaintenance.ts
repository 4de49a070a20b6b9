import { computed, inject, provide, type InjectionKey } from 'vue'
import { hasPermission } from '@/core/access/permissions'
import { isAgentVersionAtLeast } from '@/core/access/versions'
import { unanswered } from '@/core/asking/noAnswer'
import { until } from '@/core/asking/until'
import { useBusy } from '@/core/asking/useBusy'
import { getConnection } from '@/core/connections/registry'
import { notify } from '@/core/notifications/notificationService'
import { notifyFailure } from '@/core/notifications/notifyFailure'
import type { Failure } from '@/core/protocol/envelope'
import type { ServerRecord } from '@/core/protocol/servers'
import { aboutServer } from '@/core/servers/about'
import { isBeingBackedUp, isBeingRestored } from '@/core/servers/backupWork'
import { findHindrance, isInUse } from '@/core/power/inUse'
import { keyOfServer } from '@/core/servers/keyOfServer'
import { holdServer } from '@/core/servers/liveServers'
import { isAtRest, isWorkedOn } from '@/core/servers/serverStates'
import type { TextKey } from '@/core/texts/keys'
import { useI18n } from '@/core/texts/texts'
import { MINUTE } from '@/core/values/time'
import type { ServerTabProps } from '../serverTab'

export type MaintenanceWork =
  | 'snapshot'
  | 'changeBranch'
  | 'rebuild'
  | 'restore'
  | 'export'
  | 'clearMods'
  | 'clearLogs'
  | 'ignoredPaths'
  | 'migrateId'
  | 'copyServer'
  | 'wipeBackups'
  | 'serverWipe'

/** The server may be up meanwhile. */
const atAnyTime: readonly MaintenanceWork[] = ['clearLogs', 'ignoredPaths', 'wipeBackups']

interface LongRequest<Reply> {
  started?: TextKey
  request: () => Promise<Reply | Failure>
  done: TextKey
  failed: TextKey
  /** What the texts name besides the server. */
  names?: Record<string, unknown>
  /** What only the answer tells. */
  told?: (reply: Reply) => Record<string, unknown>
}

/** As of `ConfirmDialog`. */
interface Asking {
  mayInterrupt?: boolean
}

const works = new Map<string, ReturnType<typeof useBusy<MaintenanceWork>>>()

/** What is being done with a server. It goes on when the tab is left, and a tab that is opened again shows it. */
function workOn(agent: string, server: string) {
  const key = keyOfServer(agent, server)
  const work = works.get(key) ?? useBusy<MaintenanceWork>()
  works.set(key, work)
  return work
}

const maintenance = Symbol('maintenance of a server') as InjectionKey<ReturnType<typeof openMaintenance>>

/** The work on the server whose panel asks. */
export const useMaintenance = () => inject(maintenance)!

/** One piece of work at a time is done on a server; it belongs to the agent and server with which it began. */
export function openMaintenance(
  props: Readonly<ServerTabProps>,
  ask: (question: string, options?: Asking) => Promise<boolean | undefined>,
) {
  const { agent, server } = props
  const { t } = useI18n()
  const { busy: processing, run } = workOn(agent, server)

  const agentInfo = computed(() => getConnection(agent)?.systemInfo)
  const isServerRunning = computed(() => props.serverData.state === 'server.running')

  /** Neither up nor on its way there or back, nor worked on, perhaps still for a request whose answer was lost. */
  const isFree = (record: ServerRecord) =>
    isAtRest(record.state) &&
    !isInUse(agent, server, record) &&
    !isBeingRestored(agent, server) &&
    !isBeingBackedUp(agent, server)
  const isIdle = computed(() => isFree(props.serverData))

  /** Asks first; nothing happens without a yes. */
  async function confirmAndRun(
    question: string,
    id: MaintenanceWork,
    work: () => Promise<unknown>,
    asking?: Asking,
  ) {
    if (!processing.value && (await ask(question, asking))) await run(id, work)
  }

  /**
   * Resolves with the good answer alone. An answer that is lost is no failure: the agent goes on. Bad news stays until it
   * is closed, since it can come after hours.
   */
  async function carryOut<Reply extends { status: 'ok' }>(work: LongRequest<Reply>) {
    const names = { server, ...work.names }
    const about = aboutServer(agent, server)
    const id = processing.value!
    const act = `ServerMaintenance.processing.operations.${id}` as const
    const hindrance = atAnyTime.includes(id) ? undefined : await findHindrance(agent, server, isFree)
    if (hindrance) {
      notifyFailure(work.failed, hindrance, { names, about, duration: 0 })
      return undefined
    }
    if (work.started) notify({ type: 'info', about, title: t(work.started, names) })
    const answered = new AbortController()
    const reply = await Promise.race([work.request(), untilDone(answered.signal)])
    answered.abort()
    if (reply.status === 'ok') {
      notify({ type: 'success', about, title: t(work.done, { ...names, ...work.told?.(reply) }) })
      return reply
    }
    if (reply.error === 'expired' && reply !== unanswered) {
      const text = t('ServerMaintenance.messages.mayStillWork', { server })
      notify({ type: 'warning', about, title: t(act), text, duration: 0 })
    } else notifyFailure(work.failed, reply, { names, about, duration: 0, act })
    return undefined
  }

  /** On an open connection an answer can be lost too: then the agent is seen at work, and at rest again for a minute. */
  async function untilDone(answered: AbortSignal) {
    const { live, letGo } = holdServer(agent, server, { isPolled: true })
    answered.addEventListener('abort', letGo)
    const isAtWork = () => isWorkedOn(live.record)
    await until(isAtWork, answered)
    do await until(() => !isAtWork(), answered)
    while (!answered.aborted && (await until(isAtWork, answered, MINUTE)))
    return unanswered
  }

  const opened = {
    agent,
    server,
    processing,
    run,
    confirmAndRun,
    carryOut,
    isServerRunning,
    isIdle,
    record: computed(() => props.serverData),
    isWindows: computed(() => /windows/i.test(agentInfo.value?.os?.family ?? '')),
    /** Whether what needs a server at rest can begin. */
    isBlocked: computed(() => !!processing.value || !isIdle.value),
    since: (version: string) => isAgentVersionAtLeast(agentInfo.value?.agent?.version, version),
    may: (permission: string) => hasPermission(permission, server, agent),
  }
  provide(maintenance, opened)
  return opened
}
