import type { ModActions, ModId, RepositoryMod } from '@/core/protocol/mods'
import type { ServerModEntry } from '@/core/protocol/servers'
import type { ActionsOf } from './actions'
import type { SimulatedAgent } from './agent'
import { Refusal } from './refusal'
import { type SimulatedServer, unixSeconds } from './server'

interface SimulatedMod extends RepositoryMod {
  id: ModId
  version: string
  title: string
  isDownloaded: boolean
  /** What `mod` tells beside it, such as the parts of a Project Zomboid item. */
  details?: Record<string, unknown>
}

/** The agent's own store of mods, from which its servers take theirs. */
export class ModRepository {
  readonly mods: SimulatedMod[] = []
  /** Ids for which the workshop holds a newer version. */
  readonly outdated = new Set<string>()
  /** What the workshop has, where a catalogue tells it too; else each download brings the next number. */
  newestVersion: (id: ModId) => string | undefined = () => undefined
  /** Ids whose next workshop query fails, with the reason. */
  readonly failingQueries = new Map<string, string>()
  /** Ids that servers list, but that the agent doesn't keep up to date until they are installed again. */
  readonly unbound = new Set<string>()
  /** The mods inside Project Zomboid items, by the item's id. The agent tells of them once it has read the item. */
  readonly subitems = new Map<string, string[]>()
  /** The game of a workshop item, by its id, where that isn't DayZ. */
  readonly games = new Map<string, string>()

  /** How places of server mods are counted; by default over all mods, but a step within the group. */
  counting?: 'overAll' | 'inGroup'

  /** Tells what it knows of an item as JSON text. */
  writesDetailsAsText = false

  constructor(private agent: SimulatedAgent) {}

  add(id: ModId, mod: Partial<SimulatedMod> = {}): SimulatedMod {
    const added = {
      id,
      name: `Mod ${id}`,
      version: '1',
      title: 'dayz_pc',
      isDownloaded: true,
      updated_at: new Date().toISOString(),
      downloading: false,
      state: 'ready',
      ...mod,
    }
    this.mods.push(added)
    return added
  }

  find(id: ModId) {
    return this.mods.find(mod => String(mod.id) === String(id))
  }

  async download(id: ModId, title = this.games.get(String(id)) ?? 'dayz_pc') {
    const mod = this.find(id) ?? this.add(id, { title, version: '0', isDownloaded: false })
    if (mod.downloading) return
    mod.downloading = true
    const isComplete = await this.agent.downloads.run('mod_steam', id, 120_000_000)
    mod.downloading = false
    if (!isComplete) return
    this.outdated.delete(String(id))
    Object.assign(mod, {
      isDownloaded: true,
      version: this.newestVersion(id) ?? String(Number(mod.version) + 1),
      updated_at: new Date().toISOString(),
    })
  }

  /** Finds the mods inside an item. */
  read(id: ModId) {
    const subitems = this.subitems.get(String(id))
    const mod = this.find(id)
    if (mod && subitems) mod.details = { ...mod.details, subitems: [...subitems] }
  }

  /** Asks the workshop whether a newer version is there, and says so by a push. */
  async query(id: ModId) {
    await this.agent.work()
    const error = this.failingQueries.get(String(id))
    const discovered = !error && this.outdated.has(String(id))
    this.agent.push({ action: 'workshop_force_result', parameters: { id, discovered, error } })
    if (discovered) await this.download(id)
  }
}

export const modActions: ActionsOf<ModActions> = {
  title_mods: ({ title }, { agent }) => ({
    parameters: {
      mods: agent.mods.mods
        .filter(mod => mod.isDownloaded && (title === null || mod.title === title))
        .map(({ id, name, version, updated_at, downloading, state }) => ({
          id,
          name,
          version,
          updated_at,
          downloading,
          state,
        })),
    },
  }),

  mod({ entity_id, type }, { agent }) {
    const mod = agent.mods.find(entity_id)
    if (!mod || (type === 'steam' && Number.isNaN(Number(entity_id))))
      throw new Refusal('unknown-mod', 'The mod is absent from the database')
    const details = { downloaded: mod.isDownloaded, ...mod.details }
    return { parameters: { details: agent.mods.writesDetailsAsText ? JSON.stringify(details) : details } }
  },

  download_mod({ entity_id, title, source }, { agent }) {
    // Only what comes from Steam is announced and listed.
    if (source) void agent.work().then(() => agent.mods.add(entity_id, { title: 'rust_pc' }))
    else void agent.mods.download(entity_id, title)
  },

  async mod_rebuild({ mod }, { agent }) {
    await agent.work()
    agent.mods.read(mod)
  },

  notify_update_mod({ id }, { agent }) {
    agent.mods.read(id)
    for (const server of agent.servers) {
      const entry = findEntry(server, id)
      if (entry) entry.version = agent.mods.find(id)?.version
    }
  },

  refresh_workshop_mod({ id }, { agent }) {
    void agent.mods.query(id)
  },

  trigger_update_reconciliation(_, { agent }) {
    const skipped = agent.titles.isReconciling
    agent.titles.isReconciling = true
    void agent.work().then(() => (agent.titles.isReconciling = false))
    return { parameters: { skipped } }
  },

  install_mod({ server: id, entity_id, server_mod, universe, name, version, required }, { agent }) {
    const server = agent.server(id)
    if (universe === 'arma_platform') {
      const game = (server.gameConfig.game ??= {}) as { mods?: Record<string, unknown>[] }
      if (game.mods?.some(mod => mod.modId === entity_id))
        throw new Refusal('mod-error', 'The mod is already installed')
      game.mods = [...(game.mods ?? []), { modId: entity_id, name, required, version }]
      return
    }
    const mod = agent.mods.find(entity_id)
    const isUnbound = agent.mods.unbound.delete(String(entity_id))
    if (findEntry(server, entity_id)) {
      if (isUnbound) return
      throw new Refusal('mod-error', 'The mod is already installed')
    }
    if (!mod?.isDownloaded) throw new Refusal('mod-error', "The mod hasn't been downloaded yet")
    if (server.record.title?.startsWith('pzomboid') && !agent.mods.subitems.has(String(entity_id)))
      throw new Refusal('mod-error', 'The mod has no subitems')
    bind(server, {
      mod_id: entity_id,
      folder: universe === 'umod' ? name : `@${String(name ?? mod.name).replace(/^@/, '')}`,
      server_mod,
      version: mod.version,
      universe: universe === 'umod' ? 'umod' : undefined,
    })
  },

  add_mod({ server, mod_name, mod_path, server_mod }, { agent }) {
    bind(agent.server(server), { mod_id: mod_name, folder: mod_path, server_mod })
  },

  remove_mod({ server: id, entity_id }, { agent }) {
    const server = agent.server(id)
    const entry = findEntry(server, entity_id)
    const game = server.gameConfig.game as { mods?: { modId: unknown }[] } | undefined
    const isPlatformMod = game?.mods?.some(mod => mod.modId === entity_id)
    if (!entry && !isPlatformMod) throw new Refusal('mod-error', 'The server has no such mod')
    if (isPlatformMod) game!.mods = game!.mods!.filter(mod => mod.modId !== entity_id)
    if (entry) {
      server.record.mods = server.record.mods!.filter(mod => mod !== entry)
      renumber(server)
    }
  },

  mod_change({ server: id, entity_id, hierarchy, server_mod, subitems }, { agent }) {
    const server = agent.server(id)
    const entry = findEntry(server, entity_id)
    if (!entry) throw new Refusal('mod-error', 'The server has no such mod')
    if (subitems) entry.metadata = JSON.stringify(subitems)
    const isStep =
      (entry.server_mod ?? false) === server_mod && Math.abs(hierarchy - (entry.level ?? 0)) === 1
    entry.server_mod = server_mod
    const isInGroup = agent.mods.counting ? agent.mods.counting === 'inGroup' : isStep
    const before = server_mod && !isInGroup ? groupOf(server, false).length : 0
    const group = groupOf(server, server_mod).filter(mod => mod !== entry)
    group.splice(Math.max(0, hierarchy - before), 0, entry)
    group.forEach((mod, level) => (mod.level = level))
    renumber(server)
  },

  /** Only the copies in the server's folder go, and only those that can be made anew. */
  async server_mods_clear({ server: id }, { agent }) {
    const server = agent.server(id)
    await server.beWorkedOn()
    for (const { mod_id, folder } of server.record.mods ?? [])
      if (folder && agent.mods.find(mod_id)) server.files.remove(folder)
  },

  server_mod_bindings({ server }, { agent }) {
    const mods = agent.server(server).record.mods ?? []
    return {
      parameters: {
        server_mod_bindings: mods.map(mod => mod.mod_id).filter(id => !agent.mods.unbound.has(String(id))),
        versions: Object.fromEntries(mods.map(mod => [String(mod.mod_id), mod.version ?? '1'])),
      },
    }
  },

  async plugin_manager_discover({ server: id, name }, { agent }) {
    const server = agent.server(id)
    await agent.work()
    const folder = name === 'oxide' ? 'oxide/plugins' : 'HarmonyMods'
    const found = server.files.files(folder).filter(path => !findEntry(server, nameOf(path)))
    for (const path of found) {
      const universe = name === 'harmony' ? 'harmony' : undefined
      bind(server, { mod_id: nameOf(path), server_mod: true, universe, metadata: `custom_${name}_mod` })
    }
    return { parameters: { discovered_mods: found.length } }
  },

  plugin_manager_install: ({ server }, { agent }) =>
    changePluginManager(agent, server, {
      installed: true,
      version: '2.0.6300',
      installed_at: unixSeconds(new Date()),
      automatic_updates: false,
    }),

  plugin_manager_update: ({ server }, { agent }) =>
    changePluginManager(agent, server, { version: '2.0.6301' }),

  plugin_manager_uninstall: ({ server }, { agent }) =>
    changePluginManager(agent, server, { installed: false, installed_at: 0 }),

  plugin_manager_set_autoupdate: ({ server, auto_update }, { agent }) =>
    changePluginManager(agent, server, { automatic_updates: auto_update }),
}

async function changePluginManager(agent: SimulatedAgent, id: ModId, changes: object) {
  const { record } = agent.server(id)
  await agent.work()
  const known = record.game?.plugin_manager?.oxide as object | undefined
  record.game = { ...record.game, plugin_manager: { oxide: { ...known, ...changes } } }
}

function findEntry(server: SimulatedServer, id: ModId) {
  return server.record.mods?.find(mod => String(mod.mod_id) === String(id))
}

function bind(server: SimulatedServer, entry: ServerModEntry) {
  const level = groupOf(server, entry.server_mod).length
  server.record.mods = [...(server.record.mods ?? []), { ...entry, level }]
}

/** Mods for players and mods for the server alone have an order each. */
function groupOf(server: SimulatedServer, server_mod = false) {
  return (server.record.mods ?? [])
    .filter(mod => (mod.server_mod ?? false) === server_mod)
    .sort((one, other) => (one.level ?? 0) - (other.level ?? 0))
}

/** The list stands in load order. */
function renumber(server: SimulatedServer) {
  const groups = [groupOf(server, false), groupOf(server, true)]
  for (const group of groups) group.forEach((mod, level) => (mod.level = level))
  server.record.mods = groups.flat()
}

function nameOf(path: string) {
  return path.slice(path.lastIndexOf('/') + 1).replace(/\.\w+$/, '')
}
