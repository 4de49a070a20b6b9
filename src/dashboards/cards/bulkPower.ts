import { shallowReactive } from 'vue'
import { hasPermissions } from '@/core/access/permissions'
import { createPool } from '@/core/asking/createPool'
import { reasonOf } from '@/core/asking/reasonOf'
import { holdWindow } from '@/core/editing/leaveGuard'
import { notify } from '@/core/notifications/notificationService'
import type { Failure } from '@/core/protocol/envelope'
import type { ServerId } from '@/core/protocol/servers'
import { aboutAgent } from '@/core/servers/about'
import type { ServerOperation } from '@/core/power/powerRuns'
import { useActionsStore } from '@/core/power/actions'
import { translate } from '@/core/texts/texts'

export type BulkAct = 'start' | 'stop' | 'restart'

/** What is being done with all servers of an agent. It goes on when the operator leaves. */
const underWay = shallowReactive(new Map<string, BulkAct>())

export const bulkActOf = (agent: string) => underWay.get(agent)

const needs: Record<BulkAct, string[]> = {
  start: ['server.start'],
  stop: ['server.stop'],
  restart: ['server.stop', 'server.start'],
}

export const mayBulk = (agent: string, act: BulkAct, server: ServerId) =>
  hasPermissions(needs[act], server, agent)

/**
 * Starts, stops or restarts many servers of one agent. They go down side by side, since each may warn its players for
 * minutes, and come up one after another.
 */
export async function runBulk(agent: string, act: BulkAct, operations: readonly ServerOperation[]) {
  if (underWay.has(agent)) return
  const actions = useActionsStore()
  // What was asked of a single server before, and is still under way, has a message of its own. A restart ends in a
  // start too, but nothing starts a server that was killed meanwhile.
  const asked = act === 'start' ? ['server.start', 'server.restart'] : [`server.${act}`]
  function isAsked(serverId: ServerId) {
    const action = actions.actionFor(agent, serverId)
    return !!action && asked.includes(action.type) && (act === 'stop' || !action.killed)
  }
  const allowed = operations.filter(({ serverId }) => mayBulk(agent, act, serverId) && !isAsked(serverId))
  if (!allowed.length) return
  underWay.set(agent, act)
  // One toast in the end says it all, wherever the operator is by then: none for each server.
  allowed.forEach(({ serverId }) => actions.present(agent, serverId))

  const inTurn = createPool(1)
  const runs = allowed.map(operation => {
    const quiet = { ...operation, isQuiet: true, isInSteps: true, inTurn }
    if (act === 'stop') return actions.runServerStop(quiet)
    return act === 'start' ? actions.runServerStart(quiet) : actions.runServerRestart(quiet)
  })
  // Starts that wait for their turn would never be asked for without the window; every stop is already.
  const outcomes = await (act === 'stop' ? Promise.all(runs) : holdWindow(agent, Promise.all(runs)))
  allowed.forEach(({ serverId }) => actions.unpresent(agent, serverId))
  underWay.delete(agent)

  // Whoever killed a server meanwhile wanted it down too.
  const hasWorked = ({ status }: { status: string }) =>
    status === 'ok' || (act === 'stop' && status === 'killed')
  const successCount = outcomes.filter(hasWorked).length
  const failCount = outcomes.length - successCount
  const unsure = outcomes.find(outcome => outcome.status === 'error' && outcome.mayBeDone) as
    Failure | undefined
  notify({
    type: failCount > 0 ? 'warning' : 'success',
    about: aboutAgent(agent),
    title: translate(`servers.notifications.bulk_${act}`, { successCount, failCount }),
    text: unsure && reasonOf(unsure),
    duration: failCount > 0 ? 0 : undefined, // perhaps nobody is there to see it
  })
}
