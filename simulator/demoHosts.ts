/*
 * Starts three simulated agents, puts game servers on them and gives them a past, so that
 * histories, backups, events and mods are there from the start. Each agent comes from startHost;
 * addServer then merges a game from games.ts with the server's own options, fills its record and
 * lets bindMods attach the mods. The special cases, such as a crash or a wipe schedule, are
 * applied to servers that addServer has already finished. Backups, archives and uptimes are dated
 * back from the moment of the call.
 */
import { type AgentOptions, type SimulatedAgent, startAgent } from './agent/agent'
import { makeBackup } from './agent/backups'
import { hostHistory } from './agent/host'
import type { ServerOptions, SimulatedServer } from './agent/server'
import { goTime, unixSeconds } from './agent/server'
import { fillAdministration } from './demoAdministration'
import { demoMods, demoModVersion } from './demoCatalogues'
import { dayz, type Game, palworld, reforger, rust, squad, zomboid } from './games'

/**
 * In minutes, so it takes a factor of 60,000 to become milliseconds.
 */
const DAY = 24 * 60

/** Agents that a newcomer can look around on: several games, all states, figures that move. */
export async function startDemoHosts(): Promise<{ name: string; agent: SimulatedAgent }[]> {
  const frankfurt = await startHost({ hostname: 'fra-game-01', cores: 32, memoryGb: 128 })
  addServer(frankfurt, dayz, { id: 'chernarus-public', name: 'Chernarus, public', state: 'server.running' })
  addServer(frankfurt, dayz, { id: 'livonia-hardcore', name: 'Livonia, hardcore', state: 'server.running' })
  const weekly = addServer(frankfurt, rust, {
    id: 'rust-weekly',
    name: 'Rust, weekly wipe',
    state: 'server.running',
  })
  // Six cron fields with the seconds first: 18:00 on Thursdays, in step with the
  // server.description of the Rust game.
  weekly.record.features = {
    storage_wipe: { enabled: true, cron: true, schedule: '0 0 18 * * 4', rust: { flag: 'world' } },
  }
  addServer(frankfurt, squad, { id: 'squad-training', name: 'Squad, training', state: 'server.stopped' })
  const knox = addServer(frankfurt, zomboid, { id: 'knox', name: 'Knox County', state: 'server.running' })
  Object.assign(knox.record.process!, { process_monitoring: true, grace_period: 120 }) // time to look at it
  knox.crash()

  frankfurt.titles.release('rust_pc')
  // The first server gets an archive numbered 1 that is three days old, the second one numbered 2
  // that is four days old.
  for (const [index, server] of frankfurt.servers.slice(0, 2).entries()) {
    const created_at = new Date(Date.now() - (index + 3) * 86_400_000).toISOString()
    frankfurt.archives.push({ name: `${server.id}-${index + 1}.zip`, created_at, server })
  }

  const helsinki = await startHost({ hostname: 'hel-game-02', os: 'windows', cores: 16, memoryGb: 64 })
  // demoServerList finds a host by this address, so no two hosts should share one. It lies in a
  // range reserved for documentation.
  helsinki.host.publicAddress = '203.0.113.87'
  addServer(helsinki, reforger, { id: 'everon', name: 'Everon conflict', state: 'server.running' })
  addServer(helsinki, palworld, { id: 'palpagos', name: 'Palpagos friends', state: 'server.running' })
  // For this state addServer returns early, without adding mods, history or backups.
  addServer(helsinki, dayz, { id: 'test-branch', name: 'Test branch', state: 'server.created' })

  const office = await startHost({ hostname: 'office-test', version: '1.1.29', cores: 8, memoryGb: 32 })
  office.host.publicAddress = '198.51.100.9'
  addServer(office, rust, { id: 'staging', name: 'Staging', state: 'server.stopped' })

  for (const agent of [frankfurt, helsinki, office]) fillAdministration(agent)

  return [
    { name: 'Frankfurt', agent: frankfurt },
    { name: 'Helsinki', agent: helsinki },
    { name: 'Office', agent: office },
  ]
}

async function startHost(options: AgentOptions): Promise<SimulatedAgent> {
  // The caller's options are spread first, so the interval and the pace set here win over them.
  const agent = await startAgent({
    ...options,
    figuresEveryMs: 2_000,
    pace: { startingMs: 5_000, stoppingMs: 3_000, restartPauseMs: 4_000, workMs: 1_500 },
  })
  agent.host.history.push(...hostHistory(agent.host, DAY))
  agent.host.move()
  // The function behind the catalogues' versions, so that agent and catalogue name the same one
  // for a mod.
  agent.mods.newestVersion = demoModVersion
  const now = unixSeconds(new Date())
  // Newest first with falling ids: one minute, two hours and 25 hours ago, in seconds.
  agent.events.push(
    {
      id: 3,
      level: 'INFO',
      message: 'A user signed in',
      date: now - 60,
      code: 'session.begin',
      source: 'auth',
    },
    {
      id: 2,
      level: 'WARNING',
      message: 'The disk fills up',
      date: now - 7_200,
      code: 'disk',
      source: 'host',
    },
    {
      id: 1,
      level: 'INFO',
      message: 'The agent has started',
      date: now - 90_000,
      code: 'start',
      source: 'agent',
    },
  )
  return agent
}

function addServer(agent: SimulatedAgent, game: Game, options: ServerOptions): SimulatedServer {
  const server = agent.addServer({ ...game, ...options })
  agent.titles.install(game.title!)
  if (options.state === 'server.created') return server

  // Has to come before bindMods, which spreads record.game to add Rust's plugin manager; assigned
  // later, this would drop it.
  server.record.game = { notifications: { shutdown: { enabled: true, timer: 15, interval: 5 } } }
  const folders = Object.keys(server.files.list({ levels: 1 }))
  Object.assign(server.record.process!.backups!, { filelist: folders, interval_backups_paths: folders })
  bindMods(agent, server)
  server.addHistory(DAY)
  // Gives 2, 5, 8 or 11 days, depending on the number of servers: 5 for one, 2 for four.
  const daysUp = 2 + 3 * (agent.servers.length % 4)
  server.record.runtime_since = goTime(new Date(Date.now() - daysUp * 86_400_000))
  for (let day = 0; day < 6; day++) {
    // The newest of the six backups is an hour old, the oldest five days and an hour.
    const time = new Date(Date.now() - day * 86_400_000 - 3_600_000)
    server.backups.push(makeBackup(server, time))
  }
  server.addEvent('server.started', '', new Date(Date.now() - DAY * 60_000))
  return server
}

/** Mods from the workshop, some of which need a hand, and one that somebody has made for this server. */
function bindMods(agent: SimulatedAgent, { record, files }: SimulatedServer) {
  if (record.title === 'rust_pc') {
    const oxide = {
      installed: true,
      version: '2.0.6300',
      installed_at: 1_790_000_000,
      automatic_updates: true,
    }
    record.game = { ...record.game, plugin_manager: { oxide } }
    record.mods = ['kits-pack-0', 'backpacks-pack-1', 'zones-pack-2'].map((id, level) => ({
      mod_id: id,
      folder: id,
      level,
      server_mod: true,
      universe: 'umod',
      metadata: level === 2 ? 'custom_oxide_mod' : undefined,
    }))
  }
  const known: Record<string, readonly [string, string]> | undefined = {
    dayz_pc: demoMods.dayz,
    squad: demoMods.squad,
    pzomboid: demoMods.pzomboid,
  }[record.title ?? '']
  // Titles without a list above end here; Rust's mods are already set by then.
  if (!known) return
  const isServerMod = (name: string) => ['Operator Console', 'Scheduled Airdrops'].includes(name)
  // Server mods and the others count their levels separately, each from 0. Object.entries yields
  // these numeric keys in rising order, so Operator Console gets server level 0 and Scheduled
  // Airdrops level 1.
  const levels = new Map<boolean, number>()
  record.mods = Object.entries(known).map(([id, [name, version]]) => {
    if (!agent.mods.find(id)) agent.mods.add(Number(id), { name, version, title: record.title })
    const level = levels.get(isServerMod(name)) ?? 0
    levels.set(isServerMod(name), level + 1)
    return { mod_id: Number(id), folder: `@${name}`, level, server_mod: isServerMod(name), version }
  })
  if (record.title === 'pzomboid') {
    // Matched by position with the mods in rising order of id, so Field Kitchens takes the first
    // row. A new mod needs a row at its own place.
    const parts = [
      ['FieldKitchen', 'FieldKitchenStoves'],
      ['BetterBackpacks'],
      ['RadioDrama', 'RadioDramaVoices'],
    ]
    for (const [place, { mod_id: id }] of record.mods.entries()) {
      agent.mods.subitems.set(String(id), parts[place]!)
      agent.mods.read(id)
    }
  }
  if (record.title !== 'dayz_pc') return
  // Continues the levels 0 and 1 of the two server mods from the workshop.
  record.mods.push({ mod_id: 'local', folder: '@WeekendEvents', level: 2, server_mod: true })
  for (const [name] of Object.values(known)) files.write(`keys/${name}, signed by its author.bikey`, '')
  files.write('@WeekendEvents/mod.cpp', 'name = "Weekend events";')
  files.write('@MapMarkers/mod.cpp', 'name = "Map markers";')
  // Both sets belong to the agent and not to one server, and hold the ids as text.
  agent.mods.unbound.add('2795304618')
  agent.mods.outdated.add('3014557290')
}
