import type english from '@/languages/en.json'

type Catalogue = typeof english

/** The dotted paths that lead to a `Value` inside `Group`. */
type PathsTo<Value, Group> = {
  [Name in keyof Group & string]: Group[Name] extends Value
    ? Name
    : Group[Name] extends string | string[]
      ? never
      : `${Name}.${PathsTo<Value, Group[Name]>}`
}[keyof Group & string]

/**
 * Groups whose last names are data: parameters of a game's configuration file and words that
 * agents send. A newer agent may know names that have no text yet, so any name is accepted here.
 */
type OpenGroup =
  | 'AgentEventLog.levels'
  | 'Applications.installWizard.categoryLabels'
  | 'RolesList.permissions'
  | 'dayz_config.descriptions'

/**
 * Names one text of the catalogues, such as `ServerViewBase.buttons.start`.
 *
 * A key may be put together from an identifier as long as the identifier has a narrow type:
 * `settings.tabs.${tab}` is a key when `tab` is one of the tabs, and an error when it is any text.
 */
export type TextKey = PathsTo<string, Catalogue> | `${OpenGroup}.${string}`

/** Names one of the few lists of texts that a screen shows item by item. */
export type TextListKey = PathsTo<string[], Catalogue>
