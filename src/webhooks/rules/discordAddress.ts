import { outsideAddresses } from '@/bridge/outsideAddresses'
import { isPlainObject } from '@/core/values/isPlainObject'
import { parseJson } from '@/core/values/parseJson'

const OWN_ADDRESS = 'https://discord.com'
const HOSTS = [OWN_ADDRESS, outsideAddresses.discord, outsideAddresses.discordLegacy].map(
  url => new URL(url).host,
)

export const isDiscordWebhookUrl = (address: unknown): address is string =>
  typeof address === 'string' && HOSTS.some(host => address.includes(host))

/** Where the page itself asks and posts: a stand-in answers for addresses that are Discord's own. */
export const requestAddress = (address: string) =>
  address.startsWith(`${OWN_ADDRESS}/`)
    ? outsideAddresses.discord + address.slice(OWN_ADDRESS.length)
    : address

/** Takes a message as text or parsed. */
export function payloadUsesComponents(payload: unknown): boolean {
  const message = typeof payload === 'string' ? parseJson(payload) : payload
  return isPlainObject(message) && Array.isArray(message.components) && message.components.length > 0
}

export function addWithComponentsQuery(address: string): string {
  if (URL.canParse(address)) {
    const url = new URL(address)
    const held = url.searchParams.getAll('with_components')
    if (held.length !== 1 || held[0] !== 'true') url.searchParams.set('with_components', 'true')
    return url.href
  }
  if (/[?&]with_components=true(&|$)/.test(address)) return address
  return `${address}${address.includes('?') ? '&' : '?'}with_components=true`
}

/** Discord shows components only when the address asks for them. */
export const discordDeliveryUrl = (address: string, payload: unknown) =>
  isDiscordWebhookUrl(address) && payloadUsesComponents(payload) ? addWithComponentsQuery(address) : address
