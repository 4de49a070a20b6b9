import { outsideAddresses } from '@/bridge/outsideAddresses'

type TemplateCategory = 'simple' | 'server' | 'user' | 'mod'

export const templateCategories = ['all', 'simple', 'server', 'user', 'mod'] as const

interface Field {
  name: string
  value: string
  inline: boolean
}

interface Embed {
  title: string
  description: string
  color: number
  fields: Field[]
  timestamp: string
}

const field = (name: string, value: string, inline = true): Field => ({ name, value, inline })

const embed = (title: string, description: string, color: number, fields: Field[]) => ({
  embeds: [{ title, description, color, fields, timestamp: '{{date_iso}}' } satisfies Embed],
})

const GREEN = 0x57f287
const RED = 0xe74c3c
const ORANGE = 0xe67e22
const BLUE = 0x3498db
const PURPLE = 0x9b59b6

const steamChangelog = field(
  'Changelog',
  `[Changelog](${outsideAddresses.steamWorkshop}/sharedfiles/filedetails/changelog/{{mod_id}})`,
  false,
)
const reforgerChangelog = field(
  'Changelog',
  `[Changelog](${outsideAddresses.armaWorkshop}/workshop/{{mod_id}}/changelog)`,
  false,
)

const modFields = [
  field('Mod Name', '{{mod}}'),
  field('Mod ID', '{{mod_id}}'),
  field('Updated', '{{date_iso}}'),
]

const serverModUpdated = (...more: Field[]) =>
  embed('🔧 Mod Updated', 'Mod **{{mod}}** has been updated on server **{{server}}**', ORANGE, [
    field('Server', '{{server}}'),
    ...modFields,
    ...more,
  ])

const modUpdated = (...more: Field[]) =>
  embed('🔧 Mod Updated', 'Mod **{{mod}}** has been updated', ORANGE, [...modFields, ...more])

/** Messages to begin with. Name and description stand among the texts under the `key`. */
export const DISCORD_TEMPLATES = [
  {
    id: 'simple-message',
    key: 'simpleMessage',
    category: 'simple',
    compatibleEvents: ['server.started', 'server.stopped', 'server.updated_mod', 'server.updated_title'],
    payload: { content: '{{date_iso}} - Event: {{event}} occurred on server {{server}}' },
  },
  {
    id: 'server-started',
    key: 'serverStarted',
    category: 'server',
    compatibleEvents: ['server.started'],
    payload: embed('🟢 Server Started', 'Server **{{server}}** has started successfully', GREEN, [
      field('Server ID', '{{server}}'),
      field('Timestamp', '{{date_iso}}'),
    ]),
  },
  {
    id: 'server-stopped',
    key: 'serverStopped',
    category: 'server',
    compatibleEvents: ['server.stopped'],
    payload: embed('🔴 Server Stopped', 'Server **{{server}}** has stopped', RED, [
      field('Server ID', '{{server}}'),
      field('Timestamp', '{{date_iso}}'),
      field('Reason', '{{reason}}'),
    ]),
  },
  {
    id: 'server-mod-update',
    key: 'serverModUpdate',
    category: 'mod',
    compatibleEvents: ['server.updated_mod'],
    payload: serverModUpdated(),
  },
  {
    id: 'server-mod-update-steam-changelog',
    key: 'serverModUpdateSteamChangelog',
    category: 'mod',
    compatibleEvents: ['server.updated_mod'],
    payload: serverModUpdated(steamChangelog),
  },
  {
    id: 'server-mod-update-reforger-changelog',
    key: 'serverModUpdateReforgerChangelog',
    category: 'mod',
    compatibleEvents: ['server.updated_mod'],
    payload: serverModUpdated(reforgerChangelog),
  },
  {
    id: 'mod-updated-steam-changelog',
    key: 'modUpdatedSteamChangelog',
    category: 'mod',
    compatibleEvents: ['mod.updated'],
    payload: modUpdated(steamChangelog),
  },
  {
    id: 'mod-updated-reforger-changelog',
    key: 'modUpdatedReforgerChangelog',
    category: 'mod',
    compatibleEvents: ['mod.updated'],
    payload: modUpdated(reforgerChangelog),
  },
  {
    id: 'server-title-update',
    key: 'serverTitleUpdate',
    category: 'server',
    compatibleEvents: ['server.updated_title'],
    payload: embed('🎮 Title Updated', 'Game title has been updated on server **{{server}}**', BLUE, [
      field('Server', '{{server}}'),
      field('Title', '{{title}}'),
      field('Updated', '{{date_iso}}'),
    ]),
  },
  {
    id: 'user-session',
    key: 'userSession',
    category: 'user',
    compatibleEvents: ['session.begin', 'session.ended'],
    payload: embed('👤 User Session Event', 'User **{{user}}** session activity', PURPLE, [
      field('User', '{{user}}'),
      field('IP Address', '{{ip_address}}'),
      field('Time', '{{date_iso}}'),
      field('Session ID', '{{session}}'),
    ]),
  },
] as const satisfies {
  id: string
  key: string
  category: TemplateCategory
  /** The first one is chosen with the template. */
  compatibleEvents: readonly string[]
  payload: { content: string } | { embeds: Embed[] }
}[]

export type DiscordTemplate = (typeof DISCORD_TEMPLATES)[number]
