const SECRETS =
  'passw|passphrase|passcode|secret|token|(?:api|auth|access|private)[_-]?key|credential|authorization|cookie|auth_code|two_factor|gslt|setsteamaccount'
const SECRET_NAME = new RegExp(`${SECRETS}|^pin$`, 'i')

// What leads to a secret has a limit: a long text full of such beginnings would take minutes. The secret itself has
// none, so that no rest of a long key shows.

const QUOTED = '"[^"\\\\]*(?:\\\\.[^"\\\\]*)*"|\'[^\']*\''
/** Up to a blank, or up to the next `?name=` or `&name=` of an address. */
const BARE = '(?:[^\\s?&]+|[?&](?![\\w.]{1,2000}=))+'
/** `-rconPassword=x`, `+rcon.password "x y"`, `"token":"x"`, `Authorization: Bearer x` and the like. */
const SECRET_IN_TEXT = new RegExp(
  `((?:${SECRETS})[\\w.-]{0,2000}["']?(?:\\s{0,2000}[=:]\\s{0,2000}|\\s{1,2000})(?:(?:bearer|basic)\\s{1,2000})?)(?:${QUOTED}|${BARE})`,
  'gi',
)
/** The password in `ftp://user:password@host`, and what makes the address of a webhook a key to it. */
const SECRET_IN_ADDRESS =
  /(:\/\/[^\s:/@"']{0,2000}:)(?!\d{1,2000}\/)[^\s"']{1,2000}(?=@)|(\/api\/webhooks\/)[^\s"'<>]+/gi
const SECRET_FLAG = new RegExp(`^[-+/][\\w.-]{0,2000}(?:${SECRETS})[\\w.-]{0,2000}$`, 'i')

/** Members that hold the words with which a game is started. */
const LAUNCH_WORDS = /^(launch|start(up)?)_?(param|arg|command)|^command_?line/i

export const isSecretName = (name: string) => SECRET_NAME.test(name)

/**
 * A copy for screens, logs and reports in which the values of secret members, at any depth, and the secrets among launch
 * parameters are hidden. Switches and empty values stay, since they only say whether there is a secret.
 */
export function maskSecrets<Value>(value: Value, mask = '********'): Value {
  if (Array.isArray(value)) return value.map(part => maskSecrets(part, mask)) as Value
  if (typeof value !== 'object' || value === null) return value
  return Object.fromEntries(
    Object.entries(value).map(([name, part]) => [name, maskMember(name, part, mask)]),
  ) as Value
}

function maskMember(name: string, part: unknown, mask: string) {
  if (isSecretName(name) && part && part !== true) return mask
  return LAUNCH_WORDS.test(name) ? maskTexts(part, mask) : maskSecrets(part, mask)
}

/** Hides the secrets in a line of text, such as a launch argument or a line of a log. */
export const maskSecretText = (text: string, mask = '********') =>
  text.replace(SECRET_IN_ADDRESS, `$1$2${mask}`).replace(SECRET_IN_TEXT, `$1${mask}`)

/** For what leaves the machine: secrets inside texts are hidden too, those of launch arguments for example. */
export function maskSecretsToSend<Value>(value: Value, mask = '********'): Value {
  return maskTexts(maskSecrets(value, mask), mask) as Value
}

function maskTexts(value: unknown, mask: string): unknown {
  if (typeof value === 'string') return maskSecretText(value, mask)
  if (Array.isArray(value)) {
    const isAfterFlag = (index: number) => SECRET_FLAG.test(String(value[index - 1] ?? ''))
    return value.map((part, index) => (isAfterFlag(index) ? mask : maskTexts(part, mask)))
  }
  if (typeof value !== 'object' || value === null) return value
  return Object.fromEntries(Object.entries(value).map(([name, part]) => [name, maskTexts(part, mask)]))
}
