/*
 * Decides whether a value is hidden, either for a field of known kind or for a configuration
 * entry, where the name is tried before the shape of the value. For the shape, a URL is reduced to
 * its host and a port is dropped; what remains is tested as localhost, IPv4, IPv6 or host name.
 */
import { classifyHost } from '@/core/connections/addresses'

/** Which values the privacy settings hide. It only changes what is drawn. */

export type ConcealmentKind = 'ip' | 'password'

interface PrivacySettings {
  hideIpAddresses?: unknown
  hidePasswords?: unknown
}

const isBlank = (value: unknown) => value === undefined || value === null || String(value).trim() === ''

/** For one field whose meaning is known. */
export function shouldConcealValue(kind: ConcealmentKind, value: unknown, settings: PrivacySettings) {
  if (isBlank(value)) return false
  if (kind === 'password') return settings.hidePasswords === true
  return kind === 'ip' && settings.hideIpAddresses === true
}

/** For an entry of a configuration, judged by its name or dotted path and by what its value looks like. */
export function shouldConcealConfigValue(
  key: string | number | null | undefined,
  value: unknown,
  settings: PrivacySettings,
) {
  const name = String(key ?? '')
  const lastName = name.slice(name.lastIndexOf('.') + 1)
  // Stands before the address test, which would otherwise hide a hostname that is itself an IP
  // address.
  if (isBlank(value) || lastName === 'hostname') return false // what players see in the server browser
  if (settings.hidePasswords && typeof key === 'string' && /password/i.test(key)) return true
  if (!settings.hideIpAddresses) return false
  return /address|^ip$/i.test(lastName) || looksLikeAddress(String(value).trim())
}

const FILE_ENDINGS = new Set(
  (
    'cfg conf config ini json xml log txt md yml yaml toml csv dll exe bat cmd sh ps1 pbo bisign png jpg jpeg ' +
    'gif webp svg ico zip rar 7z gz bz2 pak vpk lua js ts py so dylib pdb map db sqlite dat bin html css vue lock'
  ).split(' '),
)

function looksLikeAddress(text: string) {
  const host = hostOfUrl(text) ?? text
  if (!host || /[\s/\\]/.test(host)) return false
  const address = withoutPort(host)
  return (
    address.toLowerCase() === 'localhost' ||
    classifyHost(address) === 'ipv4' ||
    isIPv6(address) ||
    isHostName(address)
  )
}

const hostOfUrl = (text: string) =>
  /^[a-z][a-z\d+.-]*:\/\/\S+$/i.test(text) && URL.canParse(text) ? new URL(text).host : undefined

/**
 * A bare IPv6 address such as ::1 fits neither pattern and stays whole, while [::1]:2302 gives
 * ::1.
 */
const withoutPort = (host: string) =>
  /^\[([^\]]*)\](?::\d+)?$/.exec(host)?.[1] ?? /^([^:]+):\d+$/.exec(host)?.[1] ?? host

function isIPv6(text: string) {
  if (!text.includes(':') || text.includes(':::') || text.split('::').length > 2) return false
  const parts = text.split(':')
  // A :: stands for left-out groups, so fewer than eight parts will do: ::1 splits into two empty
  // parts and 1, the least allowed.
  const isComplete = text.includes('::') ? parts.length >= 3 && parts.length <= 8 : parts.length === 8
  return isComplete && parts.every(part => /^[\da-f]{0,4}$/i.test(part))
}

/**
 * The last label must begin with a letter, which keeps out version numbers like 1.28.160049, and
 * must not be a known file ending, so server.log stays visible.
 */
function isHostName(text: string) {
  const labels = text.split('.')
  const last = labels.at(-1)!.toLowerCase()
  return (
    text.length <= 253 &&
    labels.length >= 2 &&
    labels.every(label => /^[a-z\d](?:[a-z\d-]{0,61}[a-z\d])?$/i.test(label)) &&
    /^[a-z]/.test(last) &&
    !FILE_ENDINGS.has(last)
  )
}
