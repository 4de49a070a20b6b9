import { classifyHost, withoutBrackets } from './addresses'

/** True for a host that only its own network reaches, so not the gateway of browser mode. Names are not looked up. */
export function isLocalOrPrivateHost(host: unknown): boolean {
  const text = withoutBrackets(
    String(host ?? '')
      .trim()
      .replace(/\.$/, ''),
  )
  if (text.toLowerCase() === 'localhost') return true
  if (classifyHost(text) === 'ipv4') return isLocalIPv4(text.split('.').map(Number))
  const groups = ipv6GroupsOf(text)
  return groups !== undefined && isLocalIPv6(groups)
}

function isLocalIPv4([first = 0, second = 0]: number[]) {
  if (first === 0 || first === 10 || first === 127 || first >= 224) return true // 224 and up: to many, or to all
  if (first === 100) return second >= 64 && second <= 127 // behind a provider's own translation
  if (first === 169) return second === 254
  if (first === 172) return second >= 16 && second <= 31
  return first === 192 && second === 168
}

function isLocalIPv6(groups: number[]) {
  const [first = 0] = groups
  const [high = 0, low = 0] = groups.slice(6)
  const zeros = groups.findIndex(group => group !== 0)
  if (zeros === -1 || (zeros === 7 && low === 1)) return true // any address, and the host itself
  if (zeros === 5 && groups[5] === 0xffff) return isLocalIPv4([high >> 8, high & 0xff, low >> 8, low & 0xff])
  const isLinkLocal = (first & 0xffc0) === 0xfe80
  const isUniqueLocal = (first & 0xfe00) === 0xfc00
  const isMulticast = (first & 0xff00) === 0xff00
  return isLinkLocal || isUniqueLocal || isMulticast
}

/** The eight groups of an address, which the browser checks and writes without its dotted end. */
function ipv6GroupsOf(text: string): number[] | undefined {
  const url = `http://[${text}]`
  if (!/^[\da-f:.]+$/i.test(text) || !URL.canParse(url)) return undefined
  const [head = [], tail = []] = withoutBrackets(new URL(url).hostname)
    .split('::')
    .map(side => side.split(':').filter(Boolean))
  const gap = Array.from({ length: 8 - head.length - tail.length }, () => '0')
  return [...head, ...gap, ...tail].map(group => Number.parseInt(group, 16))
}
