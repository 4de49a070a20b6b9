import type { WorkshopCatalogEntry } from '@/bridge/channels'
import { askThroughLoss } from '@/core/asking/askThroughLoss'
import { reasonOf } from '@/core/asking/reasonOf'
import { installMod, removeFromServer } from '@/core/mods/installMod'
import type { Failure } from '@/core/protocol/envelope'
import { aboutServer } from '@/core/servers/about'
import { translate } from '@/core/texts/texts'
import { isPlainObject } from '@/core/values/isPlainObject'
import { tellEnd } from '../core/modWork'
import { readArmaMods, type ArmaModEntry } from './armaMods'

/** Then the next one would most likely be lost too. */
const MOST_FAILURES_IN_A_ROW = 2

/**
 * Brings mods to the versions of the catalogue: each is removed and installed again before the next one, so that the
 * server never lacks more than one of them. What is wrong in the end is named for as long as the operator needs to mend it.
 */
export async function reindexMods(
  agent: string,
  server: string,
  mods: readonly ArmaModEntry[],
  find: (id: string) => WorkshopCatalogEntry | undefined,
) {
  const versionOf = (mod: ArmaModEntry) => find(mod.id)?.version || mod.version
  const install = (mod: ArmaModEntry) =>
    installMod(agent, {
      entity_id: mod.id,
      server,
      server_mod: false,
      universe: 'arma_platform',
      name: find(mod.id)?.name || mod.name,
      version: versionOf(mod),
      required: mod.required,
    })

  const lost: string[] = []
  const kept: string[] = []
  const keep = (mod: ArmaModEntry, refusal: Failure) => {
    const text = translate('ViewArmAReforger.messages.modFailedToRemove', { mod: mod.name })
    kept.push(`${text}: ${reasonOf(refusal)}`)
  }

  const doubtful: { mod: ArmaModEntry; refusal?: Failure; failure?: Failure }[] = []
  const rest = [...mods]
  for (let failures = 0; rest.length && failures < MOST_FAILURES_IN_A_ROW;) {
    const mod = rest.shift()!
    const refusal = await removeFromServer(agent, server, mod.id)
    // A mod whose removal wasn't answered may be gone all the same, so it is installed as well.
    if (refusal && !refusal.wasRepeated && !refusal.mayBeDone) {
      keep(mod, refusal)
      continue
    }
    const { failure, wasThere } = await install(mod)
    if (failure || (refusal && wasThere)) doubtful.push({ mod, refusal, failure })
    failures = failure ? failures + 1 : 0
  }

  // Where an answer is missing, or came before the work was done, only the list tells.
  const isSmooth = !doubtful.length && !kept.length && !rest.length
  const now = isSmooth ? undefined : await readMods(agent, server)
  for (const { mod, refusal, failure } of doubtful) {
    const entry = now?.find(({ id }) => id === mod.id)
    if (now ? entry : !failure) {
      if (refusal && (!entry || entry.version !== versionOf(mod))) keep(mod, refusal)
      continue
    }
    const reason = failure ?? (await install(mod)).failure // removed after all, once it had been found there
    if (reason) lost.push(`${mod.name}: ${mod.id}, v${versionOf(mod) ?? '?'} (${reasonOf(reason)})`)
    else now?.push(mod)
  }

  const faults = [...lost, ...kept]
  if (rest.length)
    faults.push(translate('ViewArmAReforger.messages.bulkUpdateStopped', { count: rest.length }))
  const isDone = !faults.length
  if (now && isReordered(mods, now)) {
    const names = mods.map(({ name }) => name).join(', ')
    faults.push(translate('ViewArmAReforger.messages.bulkUpdateReordered', { mods: names }))
  }
  const title = translate(`ViewArmAReforger.messages.${isDone ? 'bulkUpdateSuccess' : 'bulkUpdateError'}`)
  tellEnd(aboutServer(agent, server), title, { ok: Number(isDone), faults })
}

async function readMods(agent: string, server: string): Promise<ArmaModEntry[] | undefined> {
  const reply = await askThroughLoss(agent, 'server_gameconfig_read', { server })
  const content = reply.status === 'ok' ? reply.parameters?.content : undefined
  return isPlainObject(content) ? readArmaMods(content) : undefined
}

/** What was installed again stands behind what wasn't. */
function isReordered(before: readonly ArmaModEntry[], now: readonly ArmaModEntry[]) {
  const places = before.map(({ id }) => now.findIndex(mod => mod.id === id)).filter(place => place >= 0)
  return places.some((place, index) => place < (places[index - 1] ?? 0))
}
