import { ref, shallowRef, type Ref } from 'vue'
import { askAgent } from '@/core/asking/askAgent'
import { reasonOf } from '@/core/asking/reasonOf'
import type { ServerRecord } from '@/core/protocol/servers'
import { useTopic } from '@/core/asking/useTopic'
import { rconText, type RconEntry } from './rconLines'

const KEPT_ENTRIES = 10_000

/** The remote console of a server. It listens also while nobody looks at it. */
export function useRcon(agent: string, server: string, record: Readonly<Ref<ServerRecord>>) {
  const isOpen = ref(false)
  const entries = shallowRef<readonly RconEntry[]>([])

  function add(channel: RconEntry['channel'], message: string) {
    const entry = { message, channel, timestamp: new Date().toISOString() }
    entries.value = [...entries.value.slice(1 - KEPT_ENTRIES), entry]
  }

  async function send(command: string) {
    add('stdin', `> ${command}`)
    const reply = await askAgent(agent, 'server_rcon_send', { server, payload: command })
    if (reply.status !== 'ok') add('error', `Error: ${reasonOf(reply)}`)
  }

  useTopic(agent, server, 'rcon.message', data => {
    const text = rconText(record.value.title, data)
    if (text !== undefined) add('rcon', text)
  })

  return { isOpen, entries, send }
}
