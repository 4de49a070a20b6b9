import { onScopeDispose, reactive, readonly, shallowRef, watch } from 'vue'
import { askAgent } from '@/core/asking/askAgent'
import { findSocketAddress } from '@/core/connections/addresses'
import { getConnection } from '@/core/connections/registry'
import { translate } from '@/core/texts/texts'
import { useConsoleBuffer } from '@/frame/widgets/useConsoleBuffer'

const MAX_LINES = 5_000
const ANSWER_MS = 20_000
const CANCEL_MS = 5_000

/** A press, a release or a turn of the wheel, with the place in the picture as shares of its size. */
export type PointerInput =
  | { t: 'mouse'; a: 'down' | 'up'; b: 1; x: number; y: number }
  | { t: 'wheel'; d: 1 | -1; x: number; y: number }

/**
 * A game's console as the agent captures it: lines of text or pictures of its window. They come over a connection of
 * their own, which a token opens.
 */
export function useLiveStream(agent: string, server: string) {
  const status = shallowRef<'idle' | 'connecting' | 'live' | 'error'>('idle')
  const failure = shallowRef('')
  const { lines, add, clear } = useConsoleBuffer<string>(MAX_LINES)
  /** A local address; the last one is released with every new picture. */
  const frame = shallowRef<string>()
  /** A token was asked for, and no answer has come. */
  const isAsking = shallowRef(false)
  let socket: WebSocket | undefined
  let isWanted = false

  const cancel = () => askAgent(agent, 'server_stream_cancel', { server }, CANCEL_MS)

  async function start() {
    if (isAsking.value) return
    isAsking.value = isWanted = true
    status.value = 'connecting'
    clear()
    const reply = await askAgent(agent, 'server_stream', { server }, ANSWER_MS)
    const token = reply.status === 'ok' ? reply.parameters?.token : undefined
    const address = token && (await findStream())
    isAsking.value = false
    if (!isWanted) return void cancel() // stopped meanwhile

    if (!address) {
      const { details = '', error = '' } = reply.status === 'ok' ? {} : reply
      return fail(details || error || translate('stravikStream.errorUnknown'))
    }
    try {
      connect(address, token)
    } catch (cause) {
      fail((cause as Error).message)
      void cancel()
    }
  }

  function findStream() {
    const url = new URL(getConnection(agent)!.connectionString)
    url.pathname = '/stream'
    return findSocketAddress(url.href)
  }

  function connect(address: string, token: string) {
    const opened = new WebSocket(address, ['SMP1.0', token])
    socket = opened
    const whileCurrent =
      <Event>(take: (event: Event) => void) =>
      (event: Event) => {
        if (socket === opened) take(event)
      }
    opened.onopen = whileCurrent(() => (status.value = 'live'))
    opened.onmessage = whileCurrent(({ data }: MessageEvent<string | Blob>) => {
      if (typeof data === 'string') add([data])
      else showFrame(new Blob([data], { type: 'image/jpeg' }))
    })
    opened.onclose = whileCurrent(({ code }: CloseEvent) => {
      socket = undefined
      fail(translate('stravikStream.closed', { code }))
    })
  }

  function fail(text: string) {
    status.value = 'error'
    failure.value = text
  }

  function showFrame(picture?: Blob) {
    if (frame.value) URL.revokeObjectURL(frame.value)
    frame.value = picture && URL.createObjectURL(picture)
  }

  function send(input: PointerInput) {
    if (socket?.readyState === WebSocket.OPEN) socket.send(JSON.stringify(input))
  }

  async function stop() {
    const opened = socket
    socket = undefined
    isWanted = false
    status.value = 'idle'
    clear()
    showFrame()
    await cancel()
    opened?.close(1000)
  }

  /** As whom and where the agent is used; nothing once it has refused that. */
  const access = () => {
    const { savedUsername, connectionString, signInFailure } = getConnection(agent) ?? {}
    return signInFailure === 'session_rejected' ? undefined : `${savedUsername} ${connectionString}`
  }
  // The stream would go on with what was allowed before.
  watch(access, (_, before) => {
    if (before && ['connecting', 'live'].includes(status.value)) void stop()
  })
  onScopeDispose(stop)

  return { stream: readonly(reactive({ status, failure, lines, frame, isAsking })), start, stop, send }
}
