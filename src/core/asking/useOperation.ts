import { hasInjectionContext, inject, shallowReactive } from 'vue'
import { screenScope } from '../access/permissions'
import { notify } from '../notifications/notificationService'
import { notifyFailure } from '../notifications/notifyFailure'
import type { Failure } from '../protocol/envelope'
import { aboutAgent, aboutServer } from '../servers/about'
import type { TextKey } from '../texts/keys'
import { translate } from '../texts/texts'
import { useBusy } from './useBusy'
import { useReread } from './useReread'

/** Something that an operator does to an agent. `Subject` is what it is done to, such as the line of a list. */
interface Description<Reply, Subject extends unknown[]> {
  /** Asked first, with a `ConfirmDialog` for example; without a yes nothing happens. */
  question?: NoInfer<(...subject: Subject) => Promise<boolean | undefined> | undefined>
  /** Said when the request is sent, if it takes long. */
  started?: TextKey
  request: (...subject: Subject) => Promise<Reply | Failure>
  done?: TextKey
  failed: TextKey
  /** What the texts name besides. */
  names?: NoInfer<(...subject: Subject) => Record<string, unknown>>
  /** How long a failure shows, in milliseconds; 0 keeps it until it is closed. */
  duration?: number
  /**
   * Reads anew what the screen shows of it, before controls are free again: after a success, and when no answer came and
   * only the agent's list can tell.
   */
  reread?: () => unknown
  /** After a success only: what closes a form, or shows a new password. */
  then?: NoInfer<(reply: Reply, ...subject: Subject) => unknown>
}

/** What dialogs and drawers need to know of it. */
export interface Operation<Subject extends unknown[] = []> {
  readonly isBusy: boolean
  /** Resolves with true once the agent has done it. */
  run(...subject: Subject): Promise<boolean>
}

/**
 * One thing that an operator does to an agent, from the question to its one outcome. Given to a `Drawer` or
 * `ModalBasic` as `operation` it runs on submit; they stay until it has ended, and close only if it went well. Its messages
 * name the server or host of the screen.
 *
 *     const removal = useOperation({
 *       question: () => confirm.value?.open(t('SettingsFirewall.deleteModal.title')),
 *       request: (rule: FirewallRule) => askAgent(agent, 'firewall_delete_rule', { id: rule.id }, MINUTE),
 *       done: 'SettingsFirewall.messages.deleted',
 *       failed: 'SettingsFirewall.errors.delete',
 *       reread: load,
 *     })
 */
export function useOperation<Reply extends { status: 'ok' }, Subject extends unknown[]>(
  description: Description<Reply, Subject>,
) {
  const { question, started, request, done, failed, names, duration, then } = description
  const { run: hold } = useBusy()
  const { agent, server } = hasInjectionContext() ? inject(screenScope, {}) : {}
  const reread =
    agent && description.reread
      ? useReread([failed, agent, server].join('\n'), description.reread)
      : description.reread

  async function carryOut(subject: Subject) {
    if (question && !(await question(...subject))) return false
    const named = names?.(...subject) ?? {}
    // The operator may be elsewhere when it ends.
    const about = agent && (server ? aboutServer(agent, server) : aboutAgent(agent))
    if (started) notify({ type: 'info', about, text: translate(started, named) })
    const reply = await request(...subject)
    if (reply.status === 'error') {
      notifyFailure(failed, reply, { names: named, about, duration })
      if (reply.mayBeDone) await reread?.()
      return false
    }
    if (done) notify({ type: 'success', about, text: translate(done, named) })
    await Promise.all([reread?.(), then?.(reply, ...subject)])
    return true
  }

  const operation = shallowReactive({
    isBusy: false,
    /** What it is being done to, for lists that show where. */
    subject: undefined as Subject[0] | undefined,
    async run(...subject: Subject): Promise<boolean> {
      const isDone = await hold(failed, () => {
        Object.assign(operation, { isBusy: true, subject: subject[0] })
        return carryOut(subject).finally(() =>
          Object.assign(operation, { isBusy: false, subject: undefined }),
        )
      })
      return isDone === true
    },
  })
  return operation
}
