/*
 * Describes games as plain data: settings, record, files and console lines, from which simulated
 * servers are built. DayZ, Rust and Reforger are written out one by one, while keyValueGame
 * produces the simpler ones from four values. demoHosts.ts spreads such a game into the options of
 * a server, and newGame looks one up by title and takes its log file setting away. The constants
 * are built while the module loads, so the helpers have to stand above the games that call them.
 */
import type { ServerOptions } from './agent/server'

/** A game with files, settings and console lines like a real one. Tests and the demo build servers from it. */
export type Game = Pick<ServerOptions, 'title' | 'files' | 'gameConfig' | 'record' | 'console'>

/**
 * The body goes in as it is, without escaping, so callers pass finished markup with its own
 * indentation. The result ends with a line break, like the other text files here.
 */
const xml = (root: string, body: string) =>
  `<?xml version="1.0" encoding="UTF-8" standalone="yes" ?>\n<${root}>\n${body}\n</${root}>\n`

/**
 * Meant as a callback for map: the place of a name in the list decides its figures. AKM at place 0
 * gets nominal 8, min 4, weapons and Tier1; Apple at place 1 gets nominal 13, min 5, food and
 * Tier2. Weapons and food therefore have to alternate in the list, and an inserted name changes
 * the values of those after it.
 */
const itemType = (name: string, place: number) => `    <type name="${name}">
        <nominal>${8 + place * 5}</nominal>
        <lifetime>14400</lifetime>
        <restock>1800</restock>
        <min>${4 + place}</min>
        <quantmin>-1</quantmin>
        <quantmax>-1</quantmax>
        <cost>100</cost>
        <flags count_in_cargo="0" count_in_hoarder="0" count_in_map="1" count_in_player="0" crafted="0" deloot="0"/>
        <category name="${place % 2 ? 'food' : 'weapons'}"/>
        <usage name="Military"/>
        <value name="Tier${1 + place}"/>
    </type>`

/**
 * The one event in events.xml, as fixed text. Its nominal is 0 while min and max are both 2, so
 * the figures can't be mistaken for one another when they are read or edited.
 */
const bears = `    <event name="AnimalBear">
        <nominal>0</nominal>
        <min>2</min>
        <max>2</max>
        <lifetime>180</lifetime>
        <restock>0</restock>
        <saferadius>200</saferadius>
        <distanceradius>0</distanceradius>
        <cleanupradius>0</cleanupradius>
        <flags deletable="0" init_random="0" remove_damaged="1"/>
        <position>fixed</position>
        <limit>custom</limit>
        <active>1</active>
        <children/>
    </event>`

/**
 * Becomes cfggameplay.json, indented by four spaces. Nested objects, a list, booleans and a
 * fraction give an editor of this file different kinds of values to deal with.
 */
const gameplay = {
  version: 123,
  GeneralData: { disableBaseDamage: false, disableContainerDamage: false, disableRespawnDialog: false },
  PlayerData: {
    disablePersonalLight: true,
    StaminaData: { sprintStaminaModifierErc: 1.5, staminaWeightLimitThreshold: 6000, staminaMax: 100 },
  },
  WorldsData: { lightingConfig: 1, objectSpawnersArr: ['custom/airfield_bunker.json'] },
}

/**
 * The last part equals the template in gameConfig, which is how a DayZ server names its mission
 * folder, so the two have to change together.
 */
const mission = 'mpmissions/dayzOffline.chernarusplus'

export const dayz: Game = {
  title: 'dayz_pc',
  gameConfig: {
    hostname: 'Velmora Chernarus',
    password: '',
    passwordAdmin: 'simulated-admin',
    maxPlayers: 60,
    verifySignatures: 2,
    forceSameBuild: 1,
    disableVoN: 0,
    vonCodecQuality: 20,
    disable3rdPerson: 0,
    disableCrosshair: 0,
    serverTime: 'SystemTime',
    serverTimeAcceleration: 12,
    guaranteedUpdates: 1,
    loginQueueConcurrentPlayers: 5,
    loginQueueMaxPlayers: 500,
    instanceId: 1,
    storageAutoFix: 1,
    steamQueryPort: 2303,
    logFile: 'server_console.log',
    template: 'dayzOffline.chernarusplus',
  },
  record: {
    a2s: { players: 38, players_max: 60, players_queued: 0, map: 'chernarusplus', version: '1.27.159674' },
  },
  files: {
    'serverDZ.cfg': 'hostname = "Velmora Chernarus";\nmaxPlayers = 60;\n',
    'profiles/DayZServer_x64_2026-03-02_21-14-05.RPT': 'Log start\n',
    'profiles/DayZServer_x64_2026-03-01_04-10-33.mdmp': Buffer.from('MDMP\u0093\u00a7\u0000\u0000', 'latin1'),
    'profiles/crash_2026-03-01_04-10-33.log': 'Unhandled exception\nReason: Access violation\nFPS: 41.3\n',
    'profiles/BattlEye/bans.txt': '',
    'keys/dayz.bikey': Buffer.from([1, 2, 3, 4]),
    '@2910443187/addons/library.pbo': Buffer.alloc(32),
    '@2400000013/addons/winter.pbo': Buffer.alloc(32),
    '@2910443187/meta.cpp': 'name = "Shared Script Library";\n',
    'lifecycle_hooks/lifecycle.started.sh': '#!/bin/bash\necho "Up"\n\nexit 0\n',
    'log_storage/1798603211/script.log': 'Log start\n',
    'log_storage/1798689609/script.log': 'Log start\n',
    [`${mission}/cfggameplay.json`]: `${JSON.stringify(gameplay, null, 4)}\n`,
    [`${mission}/db/types.xml`]: xml(
      'types',
      ['AKM', 'Apple', 'M4A1', 'SodaCan_Cola'].map(itemType).join('\n'),
    ),
    [`${mission}/db/globals.xml`]: xml(
      'variables',
      '    <var name="AnimalMaxCount" type="0" value="200"/>\n    <var name="ZombieMaxCount" type="0" value="1000"/>',
    ),
    [`${mission}/db/events.xml`]: xml('events', bears),
    [`${mission}/db/cfgspawnabletypes.xml`]: xml(
      'spawnabletypes',
      '    <type name="Barrel_Blue">\n        <hoarder/>\n    </type>',
    ),
    [`${mission}/init.c`]: 'void main()\n{\n}\n',
    [`${mission}/storage_1/data/types.bin`]: Buffer.alloc(64),
  },
  console: {
    files: ['server_console.out', 'profiles/server_console.log'],
    lines: [
      'Player "Marek" is connected (id=7K2P)',
      '[CE][LootRespawner] Respawned 41 items',
      'Average server FPS: 58.24 (measured interval: 60 s)',
      'Player "Nightjar" placed Fence Kit at <11094.2, 5538.7, 88.0>',
      '[CE][Storage] Saved 14211 items in 0.218 s',
      'WARNING: A path query took longer than it may (14 ms)',
      'Player "Ilse" has been disconnected',
      '[CE][DE] Event "VehicleHatchback02" active 18, max 24, respawned 1',
      'Player "Tallulah" is connected (id=9QXD)',
      'Average server FPS: 57.91 (measured interval: 60 s)',
      'SCRIPT ERROR: Can not find variable "m_LampColor" in WeekendEvents/tent.c:112',
      'Player "Marek" hit by Infected into Torso for 9 damage',
      '[Messages] The server restarts every day at 04:00 UTC',
    ],
  },
}

/**
 * The name of the map file repeats server.worldsize and server.seed, 4000 and 19283, so a change
 * to either setting concerns the file too. The dated log appears under files and again under
 * console.files, and both paths have to stay the same.
 */
export const rust: Game = {
  title: 'rust_pc',
  gameConfig: {
    'server.hostname': 'Velmora Weekly',
    'server.maxplayers': 150,
    'server.worldsize': 4000,
    'server.seed': 19_283,
    'server.saveinterval': 300,
    'server.description': 'Wipes every Thursday',
    'server.pve': false,
    'server.radiation': true,
    'decay.scale': 0.5,
  },
  record: {
    a2s: { players: 92, players_max: 150, players_queued: 0, map: 'Procedural Map', version: '2570' },
  },
  files: {
    'server/velmora/cfg/users.cfg': 'ownerid 76561198000000001 "operator" "owner"\n',
    'server/velmora/proceduralmap.4000.19283.map': Buffer.alloc(256),
    'oxide/plugins/Kits.cs': '// Kits\n',
    'logs/VelmoraRustLogfile-2026-03-02T18-00-00.log': 'Server startup complete\n',
  },
  console: {
    files: ['server_console.out', 'logs/VelmoraRustLogfile-2026-03-02T18-00-00.log'],
    lines: [
      'Saved 48,120 ents, cache(0.02), write(0.01), disk(0.01).',
      'Nadia[76561198000000002] joined [windows]',
      '[EAC] Kicking 76561198000000003 (Authentication timed out)',
    ],
  },
}

/**
 * The mod is set to version 1.0.4 while the catalogue in demoCatalogues.ts names 1.0.6 for the
 * same id, so there is a newer version to find. Name and seats sit one level deeper than in the
 * other games, under game. The 41 players in a2s return in the first console line.
 */
export const reforger: Game = {
  title: 'arma_reforger_pc',
  gameConfig: {
    region: 'EU',
    gameHostBindAddress: '0.0.0.0',
    gameHostBindPort: 2001,
    gameHostRegisterPort: 2001,
    a2s: { address: '0.0.0.0', port: 17777 },
    game: {
      name: 'Velmora Everon',
      password: '',
      passwordAdmin: 'simulated-admin',
      maxPlayers: 64,
      scenarioId: '{ECC61978EDCC2B5A}Missions/23_Campaign.conf',
      mods: [{ modId: '591AF5BDA9F7CE8B', name: 'Capture & Hold', required: true, version: '1.0.4' }],
    },
  },
  record: { a2s: { players: 41, players_max: 64, players_queued: 0, map: 'Everon', version: '1.2.1' } },
  files: {
    'config.json': '{}\n',
    'profile/logs/logs_2026-03-02_18-00-00/console.log': 'Initializing…\n',
  },
  console: {
    files: ['server_console.out', 'profile/logs/logs_2026-03-02_18-00-00/console.log'],
    lines: ['DEFAULT      : FPS: 59.8, Players: 41', 'NETWORK      : Player connected: "Tove"'],
  },
}

/**
 * The settings and server.cfg take name and seats from the same arguments, so they can't drift
 * apart. Half the seats are taken, rounded: 100 seats give 50 players, 8 give 4. PublicServer is
 * the text True, not a boolean, and a2s carries no version.
 */
const keyValueGame = (title: string, name: string, seats: number, map: string): Game => ({
  title,
  gameConfig: { ServerName: name, MaxPlayers: seats, ServerPassword: '', PublicServer: 'True' },
  record: { a2s: { players: Math.round(seats / 2), players_max: seats, players_queued: 0, map } },
  files: { 'server.cfg': `ServerName=${name}\nMaxPlayers=${seats}\n` },
  console: { files: ['server_console.out'], lines: ['Autosave finished', 'Tick 50 ms, 0 late'] },
})

export const squad = keyValueGame('squad', 'Velmora Squad', 100, 'Narva_RAAS_v1')
export const zomboid = keyValueGame('pzomboid', 'Velmora Knox County', 32, 'Muldraugh, KY')
export const palworld = keyValueGame('palworld', 'Velmora Palpagos', 32, 'Palpagos')
/**
 * Not exported, so it is reached only through newGame with the title sdtd.
 */
const sevenDays = keyValueGame('sdtd', 'Velmora Navezgane', 8, 'Navezgane')

/**
 * newGame takes the first match, so titles have to be unique here, and a game that is left out
 * can't be found by it.
 */
const games = [dayz, rust, reforger, squad, zomboid, palworld, sevenDays]

/** A game as it is installed: nobody has set up its console yet. */
export function newGame(title: string): Partial<Game> {
  // An unknown title doesn't throw: the result then holds nothing but a gameConfig whose logFile
  // is undefined. For a known one the copy is shallow, so files, record and console are the very
  // objects of the constant above.
  const { gameConfig, ...game } = games.find(game => game.title === title) ?? {}
  // A new object, so the shared gameConfig keeps its logFile. The key stays present with the value
  // undefined, which lets it override a value when the result is spread over other settings.
  return { ...game, gameConfig: { ...gameConfig, logFile: undefined } }
}
