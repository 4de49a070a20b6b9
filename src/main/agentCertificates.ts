import { createHash } from 'node:crypto'
import { isIP } from 'node:net'
import { connect } from 'node:tls'
import { createQueue, readStored, replaceFile } from './files'

const CHECK_TIMEOUT_MS = 10_000

export interface AgentAuthority {
  /** The organisation in whose name the agents' certificates are issued. */
  organisation: string
  /** PEM texts of the authorities themselves. With them only their certificates count, not the name. */
  certificates?: string[]
}

interface AgentCertificatesOptions {
  /** The file of known keys, which lies beside the saved agents. */
  path: string
  authority: AgentAuthority
  /** Outside services need a certificate that everybody accepts. */
  isOutsideService(address: string): boolean
}

/**
 * Decides on certificates that the standard verification has refused. Agents get theirs from an authority of
 * their own, and since anybody can write its name into a certificate, an agent also has to keep its first key.
 */
export function createAgentCertificates({ path, authority, isOutsideService }: AgentCertificatesOptions) {
  const enqueue = createQueue()

  const readKeys = async () => (await readStored(path, isKeys, '[Certificates]')) ?? {}

  /** True when the key is the known one, or the first. */
  async function isKnownKey(address: string, key: string) {
    const keys = await readKeys()
    if (keys[address] === undefined)
      await replaceFile(path, JSON.stringify({ ...keys, [address]: key }, null, 2))
    else if (keys[address] !== key) {
      console.warn(
        `[Certificates] ${address} shows another key than before, so nothing connects to it. ` +
          'If its certificate was renewed, accept the new key: remove the agent from the list and add it again.',
      )
      return false
    }
    return true
  }

  return {
    async accept(host: string, port: number): Promise<boolean> {
      const address = addressOf(host, port)
      if (isOutsideService(address)) return false
      const shown = await readCertificate(host, port, authority.certificates)
      if (authority.certificates) return shown.isFromAuthority
      // Several organisations would make a list of it.
      if (shown.issuer !== authority.organisation) return false
      return enqueue(() => isKnownKey(address, shown.key))
    },

    /** Forgets the keys of addresses that no saved agent uses any more. */
    keepOnly: (agentUrls: string[]) =>
      enqueue(async () => {
        const used = new Set(agentUrls.filter(url => URL.canParse(url)).map(toAddress))
        const keys = Object.entries(await readKeys())
        const kept = keys.filter(([address]) => used.has(address))
        if (kept.length < keys.length)
          await replaceFile(path, JSON.stringify(Object.fromEntries(kept), null, 2))
      }).catch(cause => console.warn('[Certificates] Unused keys stay:', cause)),
  }
}

function isKeys(content: unknown): content is Record<string, string> {
  return content !== null && typeof content === 'object' && !Array.isArray(content)
}

/** Host and port of a URL, as the known keys are filed. */
export function toAddress(url: string): string {
  const { hostname, port } = new URL(url)
  return addressOf(hostname.replace(/^\[|\]$/g, ''), Number(port) || 443)
}

const addressOf = (host: string, port: number) => (isIP(host) === 6 ? `[${host}]:${port}` : `${host}:${port}`)

interface ShownCertificate {
  issuer: unknown
  key: string
  isFromAuthority: boolean
}

/** The browser doesn't tell which certificate it refused, so this asks the address for it. */
function readCertificate(host: string, port: number, authorities?: string[]): Promise<ShownCertificate> {
  return new Promise((resolve, reject) => {
    const socket = connect({
      host,
      port,
      servername: isIP(host) ? undefined : host,
      ca: authorities,
      rejectUnauthorized: false,
      checkServerIdentity: () => undefined, // agents are reached under names that their certificates don't hold
    })
    socket.setTimeout(CHECK_TIMEOUT_MS, () =>
      socket.destroy(new Error(`${host} shows no certificate in time`)),
    )
    socket.on('error', reject)
    socket.on('secureConnect', () => {
      const { issuer, pubkey } = socket.getPeerCertificate()
      const key = createHash('sha256')
        .update(pubkey ?? '')
        .digest('base64')
      resolve({ issuer: issuer?.O, key, isFromAuthority: socket.authorized })
      socket.destroy()
    })
  })
}
