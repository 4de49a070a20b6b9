import { createHash } from 'node:crypto'
import { type ClientRequest, request as prepareRequest, type RequestOptions } from 'node:http'
import { isIP } from 'node:net'
import { connect, type TLSSocket } from 'node:tls'
import type { RenewedKey } from '@/bridge/channels'
import { createQueue, readStored, replaceFile } from '../files/files'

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
 * Prepares requests to agents whose certificates the standard verification refuses. Agents get them from an authority
 * of their own, and since anybody can write its name into a certificate, an agent also has to keep its first key.
 */
export function createAgentCertificates({ path, authority, isOutsideService }: AgentCertificatesOptions) {
  const enqueue = createQueue()
  const warnedOf = new Set<string>()

  const readKeys = async () => (await readStored(path, isKeys, '[Certificates]')) ?? {}

  const writeKeys = (keys: Record<string, string>) => replaceFile(path, JSON.stringify(keys, null, 2))

  /**
   * Keeps the first key of an address. Answers both keys when the agent now shows another one. In place of the kept key
   * counts the accepted one, if the page has named any.
   */
  async function compareKey(
    address: string,
    key: string,
    accepted?: string,
  ): Promise<RenewedKey | undefined> {
    const keys = await readKeys()
    const known = accepted ?? keys[address]
    if (known === undefined) await writeKeys({ ...keys, [address]: key })
    return known === undefined || known === key ? undefined : { known, shown: key }
  }

  /** The hash of the key in a certificate that names the agents' authority. */
  function readAgentKey(socket: TLSSocket) {
    const { issuer, pubkey } = socket.getPeerCertificate()
    // Several organisations would make a list of it.
    if (!pubkey || issuer?.O !== authority.organisation) return undefined
    return createHash('sha256').update(pubkey).digest('base64')
  }

  async function isAgent(address: string, socket: TLSSocket, acceptedKey?: string) {
    if (authority.certificates) return socket.authorized
    const key = readAgentKey(socket)
    if (!key) return false
    const renewed = await enqueue(() => compareKey(address, key, acceptedKey))
    if (renewed && !warnedOf.has(key)) {
      warnedOf.add(key) // the page asks every few seconds
      console.warn(
        `[Certificates] ${address} shows another key than before, so nothing connects to it. ` +
          'If its certificate was renewed, trust the new key in the list of agents.',
      )
    }
    return !renewed
  }

  /**
   * Resolves with a request of which nothing was sent yet, or with nothing when the certificate shown on its connection
   * isn't that of the agent. Rejects when no connection comes about.
   */
  async function requestAgent(
    url: string,
    options?: RequestOptions,
    acceptedKey?: string,
  ): Promise<ClientRequest | undefined> {
    const address = toAddress(url)
    if (isOutsideService(address)) return undefined
    const request = await openRequest(url, options, { ca: authority.certificates })
    const isKnown = await isAgent(address, request.socket as TLSSocket, acceptedKey).catch(cause =>
      console.warn(`[Certificates] The certificate of ${address} could not be checked:`, cause),
    )
    if (isKnown) return release(request)
    request.destroy()
    return undefined
  }

  return {
    request: requestAgent,

    /** Also to an agent whose certificate everybody accepts. Rejects for any other. */
    requestSafely: async (url: string, options: RequestOptions, acceptedKey?: string) =>
      (await requestAgent(url, options, acceptedKey)) ??
      release(await openRequest(url, options, { isStrict: true })),

    /** Tells why nothing was reached at an address: true for a refused certificate or no encryption at all. */
    async isDistrusted(url: string, acceptedKey?: string): Promise<boolean> {
      try {
        const request = await requestAgent(url, {}, acceptedKey)
        request?.destroy()
        return !request && !(await isCertified(url))
      } catch (cause) {
        return /^(ERR_SSL|EPROTO)/.test((cause as NodeJS.ErrnoException).code ?? '')
      }
    },

    /** The known and the shown key of an agent whose certificate was exchanged; nothing for any other. */
    async findRenewedKey(url: string, acceptedKey?: string): Promise<RenewedKey | null> {
      if (authority.certificates || isOutsideService(toAddress(url))) return null
      const request = await openRequest(url).catch(() => undefined)
      const key = request && readAgentKey(request.socket as TLSSocket)
      request?.destroy()
      return (key && (await enqueue(() => compareKey(toAddress(url), key, acceptedKey)))) || null
    },

    /** From now on the agent is known by the key that the operator has seen. */
    trustKey: (url: string, key: string) =>
      enqueue(async () => writeKeys({ ...(await readKeys()), [toAddress(url)]: key })),

    /** Forgets the keys of addresses that no saved agent uses any more. */
    keepOnly: (agentUrls: string[]) =>
      enqueue(async () => {
        const used = new Set(agentUrls.filter(url => URL.canParse(url)).map(toAddress))
        const keys = Object.entries(await readKeys())
        const kept = keys.filter(([address]) => used.has(address))
        if (kept.length < keys.length) await writeKeys(Object.fromEntries(kept))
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

const isCertified = (url: string) =>
  openRequest(url, {}, { isStrict: true }).then(
    request => !!request.destroy(),
    () => false,
  )

/**
 * Resolves once a certificate was shown, whatever it is; if strict, only one that everybody accepts. Node.js refuses to
 * send over an open connection on which something unread has arrived, as TLS tickets do right away. So the request gets
 * its connection while that is being opened, and sends nothing before its first `write` or `end`.
 */
function openRequest(
  url: string,
  options: RequestOptions = {},
  { ca, isStrict = false }: { ca?: string[]; isStrict?: boolean } = {},
) {
  const { hostname, port } = new URL(url)
  const host = hostname.replace(/^\[|\]$/g, '') // of an IPv6 address
  return new Promise<ClientRequest>((resolve, reject) => {
    function createConnection() {
      const socket = connect({
        host,
        port: Number(port) || 443,
        servername: isIP(host) ? undefined : host,
        ca,
        rejectUnauthorized: isStrict,
        // Agents are reached under names that their certificates don't hold.
        ...(!isStrict && { checkServerIdentity: () => undefined }),
      })
      socket.pause() // an answer that comes unasked waits until somebody listens
      socket.setNoDelay()
      socket.setTimeout(CONNECT_TIMEOUT_MS, () => socket.destroy(new Error(`${host} doesn't answer in time`)))
      socket.on('error', reject) // stays for later errors too, which the closing tells as well
      socket.on('secureConnect', () => {
        socket.setTimeout(0)
        resolve(request)
      })
      return socket
    }
    const request = prepareRequest({ ...options, createConnection })
    request.on('error', reject)
    // `Expect` among the headers has them sent at once.
    if (request.writableLength) request.destroy(new Error('Nobody has judged the agent yet'))
  })
}

/** Has the agent's data flow, which begins only when whoever awaits the request has added its listeners. */
function release(request: ClientRequest) {
  if (!request.socket!.readable) throw new Error('The agent has closed the connection')
  request.socket!.resume()
  return request
}
