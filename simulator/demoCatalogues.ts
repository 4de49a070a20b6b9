/** Workshop mods that the demo's servers have; the catalogue names them too. */
export const demoMods = {
  dayz: {
    2910443187: ['Shared Script Library', '4.12'],
    2988120465: ['Winter Coast Terrain', '1.7.0'],
    3014557290: ['Market Stalls and Trading Posts', '2.31'],
    2867731904: ['Wolfpack Vehicles', '0.98.4'],
    3120068843: ['Field Surgery', '1.4.2'],
    2795304618: ['Base Fortification Plus', '3.0.11'],
    3088401926: ['Hunting Stands and Snares', '1.12'],
    3061192577: ['Radio Towers and Relays', '1.1'],
    2940876631: ['Long Nights, Dense Fog and Winter Storms', '2.6.3'],
    2833190452: ['Operator Console', '5.20'],
    3102245718: ['Scheduled Airdrops', '1.9'],
  },
  squad: { 2891780963: ['Mountain Passes', '3.2'], 3031844275: ['Night Vision Overhaul', '1.4'] },
  pzomboid: {
    2392709985: ['Field Kitchens', '12'],
    2850935956: ['Better Backpacks', '4'],
    2961234567: ['Radio Drama', '7'],
  },
} as const satisfies Record<string, Record<number, readonly [string, string]>>

const FIRST_ID = 2_400_000_000
/**
 * Generated ids run from FIRST_ID in steps of 13, so the longest list ends at 2,400,626,613 and
 * meets none of the ids in demoMods. A changed start or step has to keep them apart.
 */
const ID_STEP = 13
const versionAt = (place: number) => `1.${place % 40}`

/** The version that the catalogues name for a workshop mod. */
export function demoModVersion(id: string | number): string {
  const own = Object.assign({}, ...Object.values(demoMods)) as Record<string, readonly [string, string]>
  // The fallback turns an id back into its place in a generated list: 2400000013 is place 1 and
  // gives 1.1, just as the list does. This fits only ids that lie a whole number of steps after
  // FIRST_ID.
  return own[id]?.[1] ?? versionAt((Number(id) - FIRST_ID) / ID_STEP)
}

/**
 * Eight words, so that a shift of place by 3 bits moves on to the next thing just when the seasons
 * start over. Place 9 gives "Spring Villages Pack 9".
 */
const seasons = ['Winter', 'Spring', 'Summer', 'Autumn', 'Midnight', 'Coastal', 'Northern', 'Abandoned']
const things = [
  'Roads',
  'Villages',
  'Weather',
  'Vehicles',
  'Camps',
  'Uniforms',
  'Wildlife',
  'Radios',
  'Bunkers',
]
const kinds = ['Pack', 'Overhaul', 'Extended', 'Rework', 'Collection', 'Reloaded', 'Lite']

/** The maker's catalogues, as large as they are in earnest. */
export function demoCatalogues(): Record<string, { body: unknown }> {
  // Taken once, so all entries of one call share the same time, twenty minutes before it.
  const updated = new Date(Date.now() - 20 * 60_000).toISOString()
  const list = (own: Record<string, readonly [string, string]>, length: number) => [
    ...Object.entries(own).map(([id, [title, v]]) => ({ id: Number(id), title, v, updated })),
    ...Array.from({ length }, (_, place) => ({
      id: FIRST_ID + ID_STEP * place,
      title: `${pick(seasons, place)} ${pick(things, place >> 3)} ${pick(kinds, place >> 6)} ${place % 97}`,
      v: versionAt(place),
      updated,
    })),
  ]
  return {
    'GET /workshop/dayz.json': { body: list(demoMods.dayz, 48_202) },
    'GET /workshop/squad.json': { body: list(demoMods.squad, 900) },
    'GET /workshop/umod_rust.json': { body: plugins() },
    'GET /workshop/arma_platform.json': { body: armaList() },
    'GET /workshop/pzomboid.json': { body: list(demoMods.pzomboid, 22_000) },
    'GET /workshop/palworld.json': { body: list({}, 300) },
  }
}

/** Arma Reforger's mods are named and numbered in their own way. */
const armaList = () => [
  { id: '591AF5BDA9F7CE8B', name: 'Capture & Hold', version: '1.0.6' },
  ...Array.from({ length: 2_400 }, (_, place) => ({
    id: (0x5a00_0000_0000 + 4_099 * place).toString(16).toUpperCase().padStart(16, '5'),
    name: `${pick(seasons, place)} ${pick(things, place >> 3)} ${place}`,
    version: `1.${place % 9}.${place % 5}`,
  })),
]

const plugins = () =>
  Array.from({ length: 1_600 }, (_, place) => {
    const title = `${pick(['Kits', 'Backpacks', 'Zones', 'Teleports', 'Vanish', 'Quests', 'Shops'], place)} ${pick(kinds, place >> 3)} ${place}`
    // The first three ids come out as kits-pack-0, backpacks-pack-1 and zones-pack-2, which
    // demoHosts.ts binds to its Rust server; reordering either word list breaks that match.
    return { id: title.toLowerCase().replaceAll(' ', '-'), title }
  })

/**
 * Starts over at the end of the list, so a place from 0 up finds a word as long as the list isn't
 * empty.
 */
const pick = (words: readonly string[], place: number) => words[place % words.length]!
