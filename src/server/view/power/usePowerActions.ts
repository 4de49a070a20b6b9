import { askAgent } from '@/core/asking/askAgent'
import { useServerPower } from '@/core/power/useServerPower'
import type { PowerButton } from '@/core/power/powerButtons'
import type { LiveServer } from '@/core/servers/liveServers'
import { useActionsStore } from '@/core/power/actions'
import { pause } from '@/core/values/time'

/**
 * The power buttons of a server's own view. `confirmStart` asks the operator, if need be, whether the server may start
 * without the edits that aren't saved.
 */
export function usePowerActions(
  live: LiveServer,
  may: (permission: string) => boolean,
  confirmStart: () => Promise<boolean>,
) {
  const { agent, server } = live
  const actions = useActionsStore()
  const { activity, isForUpdate, buttons, operation, cancelShutdown } = useServerPower(live, may)

  /** Kills twice, since a game may have started a process of its own meanwhile. */
  const kill = () =>
    actions.runServerKill([agent, server], async () => {
      const reply = await askAgent(agent, 'server_force_kill', { server })
      await pause(1_000)
      const isStartedAgain = !actions.isKilling(agent, server) || live.record?.state === 'server.start'
      if (!isStartedAgain) await askAgent(agent, 'server_force_kill', { server })
      await pause(2_000)
      return reply
    })

  const acts: Record<PowerButton['act'], () => unknown> = {
    start: async () => {
      if (!activity.value && (await confirmStart())) await actions.runServerStart(operation())
    },
    stop: () => !isForUpdate.value && actions.runServerStop(operation()),
    restart: async () => {
      if (isForUpdate.value || activity.value || !(await confirmStart())) return
      await actions.runServerRestart(operation())
    },
    kill,
    cancel: cancelShutdown,
  }

  return { buttons, press: (act: PowerButton['act']) => void acts[act]() }
}
