/*
 * Fills a new server with settings and mods, taken from another server on the same agent or from
 * the text of a dravel.cfg. Either way the new server is read first, as it keeps its own ports and
 * rcon password; then one update carries the settings, and the mods follow only if it is accepted.
 * A failed read of a server or a refused update ends the work. Once installing begins, a mod that
 * fails is noted with its reason and the rest carry on, so a ModResults can hold failures; a
 * Failure is told apart by its `error` key.
 */
import { reasonOf } from '@/core/asking/reasonOf'
import { getConnection } from '@/core/connections/registry'
import { fetchMod, installMod } from '@/core/mods/installMod'
import { notifyFailure } from '@/core/notifications/notifyFailure'
import type { Failure } from '@/core/protocol/envelope'
import type { ServerModEntry, ServerRecord } from '@/core/protocol/servers'
import type { ServerConfiguration } from '@/core/protocol/serverUpkeep'
import { aboutServer } from '@/core/servers/about'
import { savedProcess } from '@/core/servers/pendingValues'
import { movedDeployment, separatorOf } from '@/core/servers/serverFiles'
import { translate } from '@/core/texts/texts'
import { getModEcosystem, getModManagementComponent, getTitleFamily } from '@/core/titles/titles'
import { MINUTE } from '@/core/values/time'
import { readArmaMods } from '@/server'
import { ABSENCE_MS, askDuringRun } from '../run/askDuringRun'
import { failure } from '../run/failures'
import type { Tell } from '../run/tell'
import { dravelConfiguration, missingMember, readDravelConfig, type DravelConfig } from './dravelConfig'
import { modsOfServer, recoveryCodeFor, workshopId, type ModResults, type TemplateMod } from './templateMods'

/** Another server of the same title, or the text of a dravel.cfg. */
export interface Template {
  /**
   * With 'existing', `input` is the id of a server on the same agent.
   */
  type: 'existing' | 'dravel'
  input: string
}

interface Target {
  agent: string
  /** The new server. */
  id: string
  title: string
}

/** Gives a new server the settings and mods of a template. */
export function applyTemplate(target: Target, { type, input }: Template, tell: Tell) {
  tell(translate('ServerDeploy.run.applyingTemplate'))
  return type === 'existing' ? copyServer(target, input, tell) : applyDravelConfig(target, input, tell)
}

async function copyServer(target: Target, source: string, tell: Tell): Promise<ModResults | Failure> {
  const { agent, id, title } = target
  const created = await readServer(agent, id)
  if ('error' in created) return created
  const template = await readServer(agent, source)
  if ('error' in template) return template

  const process = savedProcess(template.server)
  const { environment = {}, game } = template.server
  const isReforger = getTitleFamily(title) === 'arma_reforger'
  // Both servers share a machine, so the template's ports would clash with those of the new one.
  // Starting on launch is off whatever the template says.
  const refusal = await configure(
    target,
    {
      launch_on_startup: false,
      process_monitoring: process.process_monitoring,
      ip: process.ip,
      rcon_password: created.server.process?.rcon_password,
      ports: created.server.process?.ports,
      priorityApiKey: environment.priorityApiKey,
      priorityServer: environment.priorityServer,
      // Reforger is told there where its configuration and its profile lie.
      launch_params: isReforger
        ? process.launch_params?.map(text => movedDeployment(text, source, id, separatorOf(agent)))
        : process.launch_params,
      notifications: game?.notifications ?? {},
      log_storage: environment.log_storage,
      affinity_mask: process.affinity_mask,
      backups: process.backups,
    },
    5 * MINUTE,
  )
  if (refusal) return refusal
  const mods = isReforger ? await readConfiguredMods(agent, source) : template.server.mods
  // Mods are only bound here, without the fetch that the other path does first, and the id as text
  // serves as the name.
  const install = async (mod: TemplateMod) => bindMod(target, mod, String(mod.id))
  return installAll(target, modsOfServer(mods ?? [], getModEcosystem(title)), install, tell)
}

/** Reforger's mods stand in its own configuration alone. */
async function readConfiguredMods(agent: string, server: string): Promise<ServerModEntry[]> {
  const reply = await askDuringRun(agent, 'server_gameconfig_read', { server })
  if (reply.status === 'ok')
    return readArmaMods(reply.parameters?.content ?? {}).map(({ id, name }) => ({ mod_id: id, folder: name }))
  // Not a failure of the template: the settings stay, the operator is told, and the server comes
  // without mods.
  const about = aboutServer(agent, server)
  notifyFailure('ViewArmAReforger.messages.errorRetrievingModConfig', reply, { about, duration: 0 })
  return []
}

async function applyDravelConfig(target: Target, text: string, tell: Tell): Promise<ModResults | Failure> {
  const config = readDravelConfig(text)
  // A text that can't be parsed and a file without `backup` both give no config and are reported
  // as 'JSON'. A file that lacks only `torvex` gets past that check and is reported by that name.
  const missing = config && missingMember(config)
  if (!config || missing)
    return failure(translate('ServerDeploy.run.templateLacks', { member: missing ?? 'JSON' }))
  const created = await readServer(target.agent, target.id)
  if ('error' in created) return created
  // Undefined without a connection. It decides whether the backups get `interval_backups_paths`.
  const version = getConnection(target.agent)?.systemInfo?.agent?.version
  const refusal = await configure(target, dravelConfiguration(config, created.server, version))
  if (refusal) return refusal

  // A file without mods needs no catalogue, so a missing one can't fail it. By now the settings
  // have been written, and a failure here leaves them in place.
  const mods = config.mods.length ? await identifyMods(config.mods) : []
  if ('error' in mods) return mods
  // Fetches, then binds: `??` goes on to bindMod only if provideMod gave no reason. The id is
  // valid here, because installAll never passes on a mod with an obstacle, and an invalid id is
  // one.
  const install = async (mod: TemplateMod) =>
    (await provideMod(target.agent, workshopId(mod.id)!)) ?? (await bindMod(target, mod, mod.folder))
  return installAll(target, mods, install, tell)
}

/** The file names mods by id and folder alone. */
async function identifyMods(mods: DravelConfig['mods']): Promise<TemplateMod[] | Failure> {
  // A failed call counts like an empty catalogue. Going on with either would mark each mod as
  // unknown, so a single failure is returned instead.
  const catalogue = await exfunctions.getModInfoCache('dayz').catch(() => null)
  if (!catalogue || !Object.keys(catalogue).length)
    return failure(translate('ServerDeploy.run.noModCatalogue'))
  return mods.map(({ file_id, directory, server_side }, order) => {
    const id = workshopId(file_id)
    const known = id && Object.hasOwn(catalogue, id) ? catalogue[id] : undefined
    // The title falls back from the catalogue to the folder and then to the id. An invalid id
    // takes precedence over a missing entry, and either keeps the mod from being installed.
    return {
      id: file_id,
      title: String(known?.title ?? directory ?? file_id),
      folder: directory,
      isServerMod: server_side ?? false,
      order,
      obstacle: !id ? 'invalidId' : known ? undefined : 'notInCatalogue',
    }
  })
}

/** One after another, in their order. `install` answers why a mod failed; the next one follows all the same. */
async function installAll(
  { id, title }: Target,
  mods: TemplateMod[],
  install: (mod: TemplateMod) => Promise<string | undefined>,
  tell: Tell,
): Promise<ModResults> {
  const results: ModResults = { succeeded: [], failed: [] }
  for (const [index, mod] of mods.entries()) {
    tell(translate('ServerDeploy.run.installingMods', { current: index + 1, total: mods.length }))
    // A mod with an obstacle isn't tried but still counts: if the second of three has one, the
    // text still says 2 of 3.
    const reason = mod.obstacle
      ? translate(`ServerDeploy.results.reasons.${mod.obstacle}`)
      : await install(mod)
    // Only undefined means success; even an empty reason would count as a failure.
    if (reason === undefined) results.succeeded.push(mod)
    else results.failed.push({ ...mod, reason })
  }
  // Has to follow the loop, since the code is made from the complete list of failed mods.
  if (getModManagementComponent(title) === 'dayz') results.recoveryCode = recoveryCodeFor(id, results.failed)
  return results
}

async function provideMod(agent: string, id: number): Promise<string | undefined> {
  const limits = { absenceMs: ABSENCE_MS, beginMs: 5 * MINUTE, stillMs: 5 * MINUTE }
  const fetched = await fetchMod(agent, { entity_id: id }, limits)
  // A refusal is told in the agent's own words; an end that is neither this nor 'done' is told as
  // a timeout.
  if (fetched.end === 'notAccepted') return reasonOf(fetched.failure)
  return fetched.end === 'done' ? undefined : translate('ServerDeploy.results.reasons.timedOut')
}

async function bindMod({ agent, id }: Target, mod: TemplateMod, name?: string): Promise<string | undefined> {
  // Expects an id that workshopId accepts, as the assertion checks nothing at run time.
  const entity_id = workshopId(mod.id)!
  const request = { entity_id, server: id, server_mod: mod.isServerMod, universe: 'steam', name } as const
  const { failure: refusal } = await installMod(agent, request, ABSENCE_MS)
  return refusal && reasonOf(refusal)
}

async function readServer(agent: string, server: string): Promise<{ server: ServerRecord } | Failure> {
  const reply = await askDuringRun(agent, 'server', { server })
  if (reply.status !== 'ok') return reply
  // An ok reply without a record becomes a failure too, so callers that find no `error` can rely
  // on `server`.
  return reply.server ? { server: reply.server } : failure(translate('ServerDeploy.run.noRecord'))
}

async function configure(
  { agent, id }: Target,
  configuration: ServerConfiguration,
  timeoutMs?: number,
): Promise<Failure | undefined> {
  const reply = await askDuringRun(agent, 'server_update', { server: id, configuration }, timeoutMs)
  // The error reply is itself the Failure that callers pass on; undefined means accepted.
  return reply.status === 'ok' ? undefined : reply
}
