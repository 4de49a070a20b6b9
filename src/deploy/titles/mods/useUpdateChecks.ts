import { shallowReactive } from 'vue'
import { askAgent } from '@/core/asking/askAgent'
import { notify } from '@/core/notifications/notificationService'
import { notifyFailure } from '@/core/notifications/notifyFailure'
import type { RepositoryMod } from '@/core/protocol/mods'
import { aboutAgent } from '@/core/servers/about'
import { translate } from '@/core/texts/texts'
import { pause } from '@/core/values/time'

const PAUSE_MS = 5_000
/** The workshop doesn't like to be asked more often. */
const INTERVAL_MS = 60_000
/** Agents answer late or never; this only tells a refusal. */
const ANSWER_MS = 1_000

/** Has the agent bring single mods up to date. */
export function useUpdateChecks(agent: string) {
  const states = shallowReactive(new Map<string, 'checking' | 'present'>())
  let askedAt = -Infinity

  async function check({ id }: RepositoryMod) {
    const key = String(id)
    if (states.get(key) === 'checking') return
    states.set(key, 'checking')
    await pause(PAUSE_MS)
    if (Date.now() - askedAt < INTERVAL_MS) {
      states.delete(key)
      notify({ type: 'info', about: aboutAgent(agent), title: translate('TitleMods.checkedTooSoon') })
      return
    }
    const before = askedAt
    askedAt = Date.now()
    const reply = await askAgent(agent, 'download_mod', { entity_id: id! }, ANSWER_MS)
    if (reply.status === 'ok' || reply.error === 'expired') {
      states.set(key, 'present')
      return
    }
    askedAt = before
    states.delete(key)
    notifyFailure('ViewSteamWorkshop.messages.modUpdateCheckFailed', reply, {
      names: { modId: key },
      about: aboutAgent(agent),
    })
  }

  return {
    check,
    stateOf: ({ id }: RepositoryMod) => states.get(String(id)),
    /** What was found out counts only for the list that was checked. */
    forget() {
      for (const [key, state] of [...states]) if (state === 'present') states.delete(key)
    },
  }
}
