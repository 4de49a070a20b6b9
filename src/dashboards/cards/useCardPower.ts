/*
 * Pressing a button picks the runner for that act, awaits its outcome and sends at most one
 * notification about it. `outcomeText` decides from dashboard, act and outcome which text applies,
 * and the status then selects the failure, called-off or success form.
 */
import { askAgent } from '@/core/asking/askAgent'
import { notify } from '@/core/notifications/notificationService'
import { tellFailure } from '@/core/notifications/notifyFailure'
import { aboutServer } from '@/core/servers/about'
import { UNTIL_CLOSED } from '@/core/power/powerMessages'
import type { PowerOutcome, ServerOperation } from '@/core/power/powerRuns'
import { useActionsStore } from '@/core/power/actions'
import { translate } from '@/core/texts/texts'
import { outcomeText, type CardAct, type Dashboard } from './powerTexts'

/** Carries out what a card's buttons are pressed for, and tells how it ended, wherever the operator is by then. */
export function useCardPower(dashboard: Dashboard) {
  const actions = useActionsStore()

  const run: Record<CardAct, (operation: ServerOperation) => Promise<PowerOutcome>> = {
    start: actions.runServerStart,
    stop: actions.runServerStop,
    // Set after the spread, so the dashboard alone decides this flag, whatever the operation
    // brought along.
    restart: operation => actions.runServerRestart({ ...operation, isInSteps: dashboard === 'servers' }),
    kill: ({ agent, serverId }) =>
      actions.runServerKill([agent, serverId], async () => {
        const reply = await askAgent(agent, 'server_kill', { server: serverId })
        // Any other reply is passed on whole with a `step` added, so its status still steers the
        // branches in `press`.
        return reply.status === 'ok' ? { status: 'ok' } : { ...reply, step: 'stop' }
      }),
  }

  return async function press(act: CardAct, operation: ServerOperation) {
    const outcome = await run[act]({ ...operation, isQuiet: true })
    const key = outcomeText(dashboard, act, outcome)
    // Without a key nothing is told, even if the outcome is an error.
    if (!key) return
    const title = translate(key, { serverId: operation.serverId, agentName: operation.agent })
    const about = aboutServer(operation.agent, operation.serverId)
    // A shutdown can take minutes: perhaps nobody is there to see how it failed.
    const duration = act === 'stop' || act === 'restart' ? UNTIL_CLOSED : undefined
    if (outcome.status === 'error')
      return tellFailure(title, outcome, { about, duration, act: `ServerViewBase.buttons.${act}` })
    if (outcome.status === 'called off')
      return notify({ type: 'info', about, title, text: outcome.reason, duration })
    // No `duration` here: a finished stop isn't kept open the way its failure is.
    notify({ type: 'success', about, title })
  }
}
