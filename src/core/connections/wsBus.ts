import type { AgentReply } from '../protocol/envelope'
import type { GameConfigDocument } from '../protocol/gameConfig'
import type { ServerId } from '../protocol/servers'

export interface AgentData {
  /** The label of the agent that sent it. */
  agent: string
  data: AgentReply
}

interface BusEvents {
  /** The label of an agent whose socket has opened. It isn't signed in yet. */
  connected: string
  /** The label of an agent whose connection was lost. */
  disconnected: string
  /** Asks for a new socket for the agent of that label. */
  reconnect: string
  /** Every message of every agent, answers included. */
  data: AgentData
  /** A server's game configuration, as it was just read or saved; without `content`, it may have changed. */
  'game-config': { agent: string; server: ServerId; content?: GameConfigDocument }
}

type BusEvent = keyof BusEvents
type Handler<Event extends BusEvent> = (payload: BusEvents[Event]) => void
type AnyHandler = (event: BusEvent, payload: unknown) => void
type HandlerOf<Event extends BusEvent | '*'> = Event extends BusEvent ? Handler<Event> : AnyHandler

export class EventBus {
  // A list is replaced when it changes, never altered, so an event reaches exactly those who listened when it
  // came, and nothing needs to be copied for it.
  private handlers = new Map<string, readonly ((...payload: never[]) => void)[]>()

  on<Event extends BusEvent | '*'>(event: Event, handler: HandlerOf<Event>): void {
    this.handlers.set(event, [...this.listOf(event), handler])
  }

  /** Takes one registration away, or all of the event when no handler is given. */
  off<Event extends BusEvent | '*'>(event: Event, handler?: HandlerOf<Event>): void {
    const list = this.listOf(event)
    const place = handler ? list.indexOf(handler) : -1
    if (!handler) this.handlers.delete(event)
    else if (place >= 0) this.handlers.set(event, list.toSpliced(place, 1))
  }

  emit<Event extends BusEvent>(event: Event, payload: BusEvents[Event]): void {
    for (const handler of this.listOf(event)) {
      try {
        ;(handler as Handler<Event>)(payload)
      } catch (cause) {
        console.error(`[wsBus] Handler error for "${event}":`, cause)
      }
    }
    for (const handler of this.listOf('*')) {
      try {
        ;(handler as AnyHandler)(event, payload)
      } catch (cause) {
        console.error('[wsBus] Wildcard handler error:', cause)
      }
    }
  }

  private listOf(event: string) {
    return this.handlers.get(event) ?? []
  }
}

/** The page's one event bus. Components listen to agents with `useAgentMessages`, which also ends by itself. */
export const wsBus = new EventBus()
