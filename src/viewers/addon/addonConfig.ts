import { isPlainObject } from '@/core/values/isPlainObject'
import { indentJson, setJsonMember } from '@/core/values/printJson'

export type AddonConfig = Record<string, unknown>

/** The mark is no part of the JSON, but stays with the file. */
const MARK = '\uFEFF'

/** Throws for what isn't a JSON object. */
export function readAddonConfig(text: string): AddonConfig {
  const config: unknown = JSON.parse(text.replace(MARK, ''))
  if (!isPlainObject(config)) throw new Error('The file holds no JSON object')
  return config
}

/** The file's new text: indented by tabs, and every other setting to the letter. */
export function writeAddonConfig(text: string, changes: AddonConfig): string {
  const mark = text.startsWith(MARK) ? MARK : ''
  const changed = Object.entries(changes).reduce(
    (json, [key, value]) => setJsonMember(json, key, value),
    text.replace(MARK, ''),
  )
  return mark + indentJson(changed, '\t')
}

export const isOn = (value: unknown) => value === true || value === 1

/** Some files hold their flags as numbers, and go on doing so. */
export const flagLike = (before: unknown, on: boolean) => (typeof before === 'number' ? Number(on) : on)

const textOf = (value: unknown) => (value ? String(value) : '')

/** How the add-on's access to the cloud compares with that of the server's own settings. */
export function compareAccess(
  config: AddonConfig,
  environment: { priorityServer?: string; priorityApiKey?: string } = {},
) {
  const pairs = [
    {
      key: 'serverId',
      own: textOf(config.serverId),
      theirs: environment.priorityServer ?? '',
      usual: 'Server-Id',
    },
    { key: 'apiKey', own: textOf(config.apiKey), theirs: environment.priorityApiKey ?? '', usual: 'API-Key' },
  ]
  const known = pairs.filter(({ theirs }) => theirs)
  const canCopy = known.length > 0 && pairs.some(({ own, theirs }) => own !== theirs)
  return {
    hasMismatch: known.some(({ own, theirs }) => own && own !== theirs),
    canCopy,
    isMissing: canCopy && pairs.some(({ own, usual }) => !own || own === usual),
    /** What the server's settings know. */
    copied: Object.fromEntries(known.map(({ key, theirs }) => [key, theirs])),
  }
}
