import { createHash } from 'node:crypto'
import { isIP } from 'node:net'
import { connect, type TLSSocket } from 'node:tls'
import { createQueue, readStored, replaceFile } from './files'

const CONNECT_TIMEOUT_MS = 10_000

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
 * Opens connections to agents whose certificates the standard verification refuses. Agents get them from an authority
 * of their own, and since anybody can write its name into a certificate, an agent also has to keep its first key.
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

  async function isAgent(address: string, socket: TLSSocket) {
    if (authority.certificates) return socket.authorized
    const { issuer, pubkey } = socket.getPeerCertificate()
    // Several organisations would make a list of it.
    if (!pubkey || issuer?.O !== authority.organisation) return false
    const key = createHash('sha256').update(pubkey).digest('base64')
    return enqueue(() => isKnownKey(address, key))
  }

  /**
   * Resolves with a connection that has carried nothing yet, or with nothing when the certificate shown on it isn't
   * that of the agent. Rejects when no connection comes about.
   */
  async function connectToAgent(url: string): Promise<TLSSocket | undefined> {
    const address = toAddress(url)
    if (isOutsideService(address)) return undefined
    const socket = await openConnection(url, authority.certificates)
    try {
      if (await isAgent(address, socket)) return socket
    } catch (cause) {
      console.warn(`[Certificates] The certificate of ${address} could not be checked:`, cause)
    }
    socket.destroy()
    return undefined
  }

  return {
    connect: connectToAgent,

    /** Tells why the browser reached nothing at an address: true for a refused certificate or no encryption at all. */
    async isDistrusted(url: string): Promise<boolean> {
      try {
        const socket = await connectToAgent(url)
        socket?.destroy()
        return !socket
      } catch (cause) {
        return /^(ERR_SSL|EPROTO)/.test((cause as NodeJS.ErrnoException).code ?? '')
      }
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
  return `${hostname}:${Number(port) || 443}`
}

function openConnection(url: string, authorities?: string[]): Promise<TLSSocket> {
  const { hostname, port } = new URL(url)
  const host = hostname.replace(/^\[|\]$/g, '') // of an IPv6 address
  return new Promise((resolve, reject) => {
    const socket = connect({
      host,
      port: Number(port) || 443,
      servername: isIP(host) ? undefined : host,
      ca: authorities,
      rejectUnauthorized: false,
      checkServerIdentity: () => undefined, // agents are reached under names that their certificates don't hold
    })
    socket.setNoDelay()
    socket.setTimeout(CONNECT_TIMEOUT_MS, () => socket.destroy(new Error(`${host} doesn't answer in time`)))
    socket.on('error', reject) // stays for later errors too, which the closing tells as well
    socket.on('secureConnect', () => {
      socket.setTimeout(0)
      resolve(socket)
    })
  })
}
