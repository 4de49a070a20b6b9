/** A network adapter of the host, or all of them. */
interface NetworkInterface {
  name: string
  ip: string
}

const OCTET = '(?:25[0-5]|2[0-4]\\d|1?\\d?\\d)'
const IPV4 = new RegExp(`^(?:0*${OCTET}\\.){3}0*${OCTET}$`)
const GROUP = /^[\da-f]{1,4}$/i

export const isNetworkInterface = (address: string) => isValidIPv4(address) || isValidIPv6(address)

const isValidIPv4 = (address: string) => /^\d{1,3}(\.\d{1,3}){3}$/.test(address) && IPV4.test(address)

function isValidIPv6(address: string) {
  const [plain = '', zone] = address.split('%')
  if (zone !== undefined && !(/^fe80:/i.test(plain) && /^\w+$/.test(zone))) return false
  const groups = plain.split(':')
  const last = groups.at(-1)!
  if (last.includes('.')) {
    if (!new RegExp(`^(?:${OCTET}\\.){3}${OCTET}$`).test(last)) return false
    groups.splice(-1, 1, '0', '0') // an IPv4 address stands for two groups
  }
  const isShortened = plain.includes('::')
  if (!isShortened) return groups.length === 8 && groups.every(group => GROUP.test(group))
  if (plain.indexOf('::') !== plain.lastIndexOf('::') || plain.includes(':::')) return false
  const filled = groups.filter(group => group !== '')
  const hasLooseColon = /^:[^:]|[^:]:$/.test(plain)
  return !hasLooseColon && filled.length <= 7 && filled.every(group => GROUP.test(group))
}

const IS_LISTED = /^\d{1,3}(\.\d{1,3}){3}$/
const isUseful = ({ ip }: NetworkInterface) => IS_LISTED.test(ip) && ip !== '127.0.0.1'

/** Reads `ip -brief addr show`. */
export function parseLinuxInterfaces(output: string): NetworkInterface[] {
  return output
    .split('\n')
    .flatMap(line => {
      const [name = '', , ...addresses] = line.trim().split(/\s+/)
      return addresses.map(address => ({ name, ip: address.split('/')[0]! }))
    })
    .filter(isUseful)
}

/** Reads `Get-NetIPAddress` as CSV, whose first line names the columns. */
export function parseWindowsInterfaces(output: string): NetworkInterface[] {
  return output
    .split('\n')
    .slice(1)
    .map(line => line.split(',').map(field => field.trim().replace(/^"|"$/g, '').trim()))
    .map(([name = '', ip = '']) => ({ name, ip }))
    .filter(isUseful)
}
