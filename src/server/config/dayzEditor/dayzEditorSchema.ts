/*
 * Describes the DayZ configuration as data for a form. Small builders turn a key, a label and a
 * type into a parameter, and the schema gathers these parameters into groups, which the tabs name
 * by id. An id must therefore be the same in a tab's list and in the easy view, or the tab refers
 * to a group that doesn't exist. The raw tab names no groups. Two keys, `steamQueryPort` and
 * `logFile`, have parameters and are also listed as blocked and as managed by the system, so a
 * change to one of them touches three places.
 */
import { Code, Gamepad2, Gauge, ScrollText, Server, Shield } from '@lucide/vue'
import { numberRule, type ConfigParameter, type GameConfigSchema } from '../schemas/gameConfigSchema'

/**
 * Help texts by configuration key, used twice: `field` takes them as tooltips, and `describe` at
 * the end of the schema hands them out for any key it is asked about. The lookup is exact,
 * including case, so `MaxPing` keeps its capital. A key without an entry is allowed. Limits named
 * in a text, such as 1-127 for `maxPlayers`, are plain words and must be kept in step with the
 * numbers in the schema by hand.
 */
const descriptions: Record<string, string> = {
  hostname: 'The name of your server as it appears in the browser',
  description: 'A brief description of your server for players',
  maxPlayers: 'Maximum number of players allowed (1-127)',
  password: 'Password required to join the server (leave empty for public)',
  passwordAdmin: 'Password for admin access and commands',
  serverTimeAcceleration: 'How fast time passes during day (1 = real time, higher = faster)',
  serverNightTimeAcceleration: 'How fast time passes during night (independent of day speed)',
  serverTimePersistent: 'Whether time continues when server is offline',
  disable3rdPerson: 'Force first-person view only',
  disableCrosshair: 'Remove crosshair from player view',
  enableDebugMonitor: 'Show debug information to players',
  verifySignatures: 'Verify file signatures for security (recommended)',
  forceSameBuild: 'Require players to have same game version',
  networkRangeClose: 'Network update range for close objects (meters)',
  networkRangeNear: 'Network update range for near objects (meters)',
  networkRangeFar: 'Network update range for far objects (meters)',
  pingWarning: 'Ping threshold for warning (milliseconds)',
  pingCritical: 'Ping threshold for critical warning (milliseconds)',
  MaxPing: 'Maximum allowed ping before kick (milliseconds)',
}

/**
 * Whatever a single parameter needs beyond key, label, type and tooltip, such as `min`, `step` or
 * `rows`; all of it is optional.
 */
type Extras = Partial<ConfigParameter>

/**
 * The base of the other builders. The extras are spread last, so they win over everything before
 * them, including the tooltip from the table. For a key without a description, such as
 * `serverTime`, the tooltip is undefined.
 */
const field = (key: string, label: string, type: ConfigParameter['type'], extras?: Extras) => ({
  key,
  label,
  type,
  tooltip: descriptions[key],
  ...extras,
})
/**
 * For one-line texts; the larger `description` calls `field` itself to get a textarea. The
 * placeholder is a hint and no default: `steamQueryPort` has neither. Extras come after it and
 * could replace it.
 */
const text = (key: string, label: string, placeholder?: string, extras?: Extras) =>
  field(key, label, 'string', { placeholder, ...extras })
/**
 * The default is 0 unless the extras bring another, even where `min` is higher: `maxPlayers` has
 * the default 0 and the minimum 1. Limits given here belong to the parameter alone. For
 * `maxPlayers` and `serverTimeAcceleration` the same limits stand again as rules under
 * `validation`, so change both together.
 */
const number = (key: string, label: string, extras?: Extras) =>
  field(key, label, 'number', { default: 0, ...extras })
/**
 * Sets no default, unlike `number`, so a switch that the configuration lacks has no value from
 * here. `log` builds on it.
 */
const toggle = (key: string, label: string, extras?: Extras) => field(key, label, 'boolean', extras)
/** Shows only while the configuration has it. */
const log = (key: string, label: string) => toggle(key, label, { showAlways: false })

/** For the editor that knows DayZ by heart: more parameters, on a tab for each subject. */
export const DAYZ_EDITOR_SCHEMA: GameConfigSchema = {
  style: 'key_value',
  useV2: true,
  tabs: [
    { id: 'general', title: 'General', icon: Server, type: 'easy', groups: ['identity', 'access', 'time'] },
    {
      id: 'security',
      title: 'Security & Access',
      icon: Shield,
      type: 'easy',
      groups: ['verification', 'players'],
    },
    {
      id: 'network',
      title: 'Network & Performance',
      icon: Gauge,
      type: 'easy',
      groups: ['ranges', 'performance', 'ping', 'managed'],
    },
    {
      id: 'gameplay',
      title: 'Gameplay',
      icon: Gamepad2,
      type: 'easy',
      groups: ['perspective', 'acceleration', 'mechanics', 'visibility'],
    },
    {
      id: 'admin',
      title: 'Admin & Logging',
      icon: ScrollText,
      type: 'easy',
      groups: ['adminLog', 'serverLog'],
    },
    { id: 'raw', title: 'Raw', icon: Code, type: 'raw' },
  ],
  easyView: {
    enabled: true,
    groups: [
      {
        id: 'identity',
        title: 'Server Identity',
        parameters: [
          text('hostname', 'Server Name', 'My DayZ Server'),
          field('description', 'Description', 'textarea', { rows: 2, placeholder: 'Server description...' }),
          number('maxPlayers', 'Max Players', { min: 1, max: 127 }),
        ],
      },
      {
        id: 'access',
        title: 'Server Access',
        parameters: [
          text('password', 'Server Password', 'Leave empty for public server'),
          text('passwordAdmin', 'Admin Password', 'Admin access password'),
        ],
      },
      {
        id: 'time',
        title: 'Time Settings',
        parameters: [
          text('serverTime', 'Server Start Time', '12 (for noon, or 0-23)'),
          toggle('serverTimePersistent', 'Time Persistent'),
        ],
      },
      {
        id: 'verification',
        title: 'File Verification',
        parameters: [
          toggle('verifySignatures', 'Verify Signatures'),
          toggle('forceSameBuild', 'Force Same Build'),
          toggle('allowFilePatching', 'Allow File Patching'),
        ],
      },
      {
        id: 'players',
        title: 'Player Access Control',
        parameters: [
          toggle('enableWhitelist', 'Enable Whitelist'),
          toggle('disableBanlist', 'Disable Banlist'),
        ],
      },
      {
        id: 'ranges',
        title: 'Network Range Settings',
        parameters: [
          number('networkRangeClose', 'Network Range Close'),
          number('networkRangeNear', 'Network Range Near'),
          number('networkRangeFar', 'Network Range Far'),
          number('networkRangeDistantEffect', 'Network Range Distant Effect'),
        ],
      },
      {
        id: 'performance',
        title: 'Performance Settings',
        parameters: [
          number('simulatedPlayersBatch', 'Simulated Players Batch'),
          toggle('multithreadedReplication', 'Multithreaded Replication'),
        ],
      },
      {
        id: 'ping',
        title: 'Connection & Ping Settings',
        parameters: [
          number('pingWarning', 'Ping Warning Threshold'),
          number('pingCritical', 'Ping Critical Threshold'),
          number('MaxPing', 'Max Ping'),
        ],
      },
      {
        id: 'managed',
        title: 'System-Managed Parameters',
        parameters: [text('steamQueryPort', 'Steam Query Port'), text('logFile', 'Log File')],
      },
      {
        id: 'perspective',
        title: 'Player Perspective & UI',
        parameters: [
          toggle('disable3rdPerson', 'Disable 3rd Person'),
          toggle('disableCrosshair', 'Disable Crosshair'),
          toggle('enableDebugMonitor', 'Enable Debug Monitor'),
        ],
      },
      {
        id: 'acceleration',
        title: 'Time Acceleration Settings',
        parameters: [
          number('serverTimeAcceleration', 'Time Acceleration', { min: 0.1, max: 64, step: 0.1 }),
          number('serverNightTimeAcceleration', 'Night Time Acceleration', { min: 0.1, step: 0.1 }),
        ],
      },
      {
        id: 'mechanics',
        title: 'Game Mechanics',
        parameters: [
          number('respawnTime', 'Respawn Time (seconds)', { min: 0 }),
          toggle('disableVoN', 'Disable Voice Chat'),
          toggle('disableBaseDamage', 'Disable Base Damage'),
          toggle('disableContainerDamage', 'Disable Container Damage'),
        ],
      },
      {
        id: 'visibility',
        title: 'Visibility Settings',
        parameters: [
          number('defaultVisibility', 'Default Visibility', { step: 100 }),
          number('defaultObjectViewDistance', 'Object View Distance', { step: 100 }),
          number('lightingConfig', 'Lighting Config'),
        ],
      },
      {
        id: 'adminLog',
        title: 'Admin Logging',
        parameters: [
          log('adminLogPlacement', 'Log Placement Actions'),
          log('adminLogPlayerConnect', 'Log Player Connect'),
          log('adminLogPlayerDisconnect', 'Log Player Disconnect'),
          log('adminLogPlayerKill', 'Log Player Kills'),
          log('adminLogPlayerLogin', 'Log Player Login'),
          log('adminLogPlayerName', 'Log Player Names'),
        ],
      },
      {
        id: 'serverLog',
        title: 'Server Logging',
        parameters: [
          text('timeStampFormat', 'Timestamp Format', 'SHORT or FULL', { showAlways: false }),
          log('logAverageFps', 'Log Average FPS'),
          log('logMemory', 'Log Memory Usage'),
          log('logPlayers', 'Log Players'),
        ],
      },
    ],
  },
  blockedKeys: ['template', 'shardId', 'steamQueryPort', 'logFile'],
  systemManagedKeys: ['steamQueryPort', 'logFile'],
  validation: {
    maxPlayers: numberRule(1, 127),
    serverTimeAcceleration: numberRule(0.1, 64),
  },
  // Answers for keys that have no parameter here as well. A key missing from the table gets the
  // general sentence, so `serverTime` has a text here although its tooltip is undefined.
  describe: key => descriptions[key] ?? 'Custom parameter - see DayZ documentation for details',
}
