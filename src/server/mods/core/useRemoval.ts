import { reactive } from 'vue'
import { askAgent } from '@/core/asking/askAgent'
import { reasonOf } from '@/core/asking/reasonOf'
import { notify } from '@/core/notifications/notificationService'
import { tellFailure } from '@/core/notifications/notifyFailure'
import type { ModId } from '@/core/protocol/mods'
import { aboutServer } from '@/core/servers/about'
import type { TextKey } from '@/core/texts/keys'

/** Takes mods off a server, as many at a time as the operator is quick. */
export function useRemoval(
  agent: string,
  server: string,
  {
    reload,
    act,
    removed,
    failed,
  }: {
    reload: () => Promise<unknown>
    /** What its button calls it. */
    act: TextKey
    removed: (mod: ModId) => string
    failed: (mod: ModId, error: string) => { title: string; text: string }
  },
) {
  const about = aboutServer(agent, server)
  const removing = reactive(new Set<string>())
  /** The agent's answers, by the ids of the mods. They stay, since the tab can be late to drop a mod from its list. */
  const removals = new Map<string, Promise<unknown>>()

  /** False when the agent refused it. */
  async function remove(id: ModId): Promise<boolean> {
    const key = String(id)
    if (removing.has(key)) return false
    removing.add(key)
    const answer = askAgent(agent, 'remove_mod', { server, entity_id: id })
    removals.set(key, answer)
    const reply = await answer
    if (reply.status === 'ok') notify({ type: 'success', about, title: removed(id) })
    else {
      const { title, text } = failed(id, reasonOf(reply))
      tellFailure(title, reply, { reason: text, about, act })
    }
    await reload()
    removing.delete(key)
    return reply.status === 'ok'
  }

  return { remove, removals, isRemoving: (id: ModId) => removing.has(String(id)) }
}
