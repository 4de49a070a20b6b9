import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { createServer } from 'node:https'
import type { AddressInfo } from 'node:net'
import { networkInterfaces, tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, vi } from 'vitest'
import { hostAddresses } from '../outside/addresses'
import { createAgentCertificates } from './agentCertificates'
import { recogniseOutsideServices } from '../outside/outsideServices'

const loopbacks = Object.values(networkInterfaces())
  .flatMap(each => each ?? [])
  .filter(({ internal, address }) => internal && ['127.0.0.1', '::1'].includes(address))

it.each(loopbacks)(
  'knows the agent at $address by its key, also after its file was damaged',
  async ({ address, family }) => {
    vi.spyOn(console, 'warn').mockImplementation(() => {})
    const pem = await readFile('simulator/certificates/agent.pem', 'utf8')
    const agent = createServer({ cert: pem, key: pem })
    await new Promise<void>(done => agent.listen(0, address, done))
    const folder = await mkdtemp(join(tmpdir(), 'velmora-keys-'))
    const path = join(folder, 'agent-keys.json')
    try {
      const { port } = agent.address() as AddressInfo
      const certificates = createAgentCertificates({
        path,
        authority: { organisation: 'Torvex Velmora' },
        isOutsideService: recogniseOutsideServices(hostAddresses(true)),
      })
      const host = family === 'IPv6' ? `[${address}]` : address
      const isAccepted = async () => {
        const connection = await certificates.connect(`https://${host}:${port}`)
        connection?.destroy()
        return !!connection
      }
      expect(await isAccepted()).toBe(true)
      const known = await readFile(path, 'utf8')
      await certificates.keepOnly([`wss://${host}:${port}/ws`])
      expect(await readFile(path, 'utf8')).toBe(known)

      await writeFile(path, known.slice(0, 10))
      expect(await isAccepted()).toBe(true)
      expect(await readFile(path, 'utf8')).toBe(known)
      expect(await readdir(folder)).toHaveLength(2)
    } finally {
      agent.close()
      await rm(folder, { recursive: true })
    }
  },
)
