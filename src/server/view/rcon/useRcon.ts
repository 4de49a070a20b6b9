/*
 * Gathers in one buffer what the operator types, what the game pushes and why a command failed.
 * `send` looks at its reply only for a failure; the game's words come in through the topic.
 */
import { ref, type Ref } from 'vue'
import { askAgent } from '@/core/asking/askAgent'
import { reasonOf } from '@/core/asking/reasonOf'
import type { ServerRecord } from '@/core/protocol/servers'
import { useTopic } from '@/core/asking/useTopic'
import type { ConsoleLine } from '@/frame/widgets/consoleLine'
import { useConsoleBuffer } from '@/frame/widgets/useConsoleBuffer'
import { rconLines, rconText, type RconChannel } from './rconLines'

const KEPT_LINES = 10_000

/** The remote console of a server. It listens also while nobody looks at it. */
export function useRcon(agent: string, server: string, record: Readonly<Ref<ServerRecord>>) {
  const isOpen = ref(false)
  const buffer = useConsoleBuffer<ConsoleLine>(KEPT_LINES)

  const add = (channel: RconChannel, message: string) => buffer.add(rconLines(channel, message))

  async function send(command: string) {
    // Added before the agent is asked, so that the command stands above whatever is pushed while
    // the reply is awaited.
    add('stdin', `> ${command}`)
    const reply = await askAgent(agent, 'server_rcon_send', { server, payload: command })
    if (reply.status !== 'ok') add('error', `Error: ${reasonOf(reply)}`)
  }

  useTopic(agent, server, 'rcon.message', data => {
    const text = rconText(record.value.title, data)
    // An empty text still adds an empty row; only undefined is skipped.
    if (text !== undefined) add('rcon', text)
  })

  return { isOpen, lines: buffer.lines, send }
}
