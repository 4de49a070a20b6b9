import { effectScope, onScopeDispose, watch, type EffectScope } from 'vue'
import { askAgent } from './askAgent'
import { isSignedIn } from '../connections/registry'
import { wsBus } from '../connections/wsBus'
import type { PushedServerEvents } from '../protocol/serverFigures'
import type { ServerId, SubscriptionEvent } from '../protocol/servers'
import { keyOfServer } from '../servers/keyOfServer'
import { isPlainObject } from '../values/isPlainObject'

type TakeEvent = (event: SubscriptionEvent) => void

interface Topic {
  agent: string
  server: ServerId
  listeners: readonly TakeEvent[]
  /** What the agent was told last over the present connection. */
  isSubscribed: boolean
  upkeep: EffectScope
}

const topics = new Map<string, Topic>()

/**
 * Receives one kind of what an agent pushes about a server while the component lives. Any number of components can
 * listen to one server: its agent hears only of the first and of the last, and again after a lost connection.
 */
export function useTopic<Event extends keyof PushedServerEvents>(
  agent: string,
  server: ServerId,
  event: Event,
  take: (data: PushedServerEvents[Event]) => void,
) {
  const isWanted = (name: unknown, data: unknown) => {
    if (event === 'recorded') return isPlainObject(data) && Boolean(data.event)
    return name === event && (event === 'rcon.message' || isPlainObject(data))
  }
  onScopeDispose(
    listenToTopic(agent, server, pushed => {
      if (isWanted(pushed.event, pushed.data)) take(pushed.data as PushedServerEvents[Event])
    }),
  )
}

/** All that is pushed about a server, for lists whose servers come and go; returns what ends it. */
export function listenToTopic(agent: string, server: ServerId, take: TakeEvent): () => void {
  const topic = topics.get(keyOfServer(agent, server)) ?? openTopic(agent, server)
  topic.listeners = [...topic.listeners, take]
  queueMicrotask(() => tellAgent(topic))
  return () => {
    const place = topic.listeners.indexOf(take)
    if (place >= 0) topic.listeners = topic.listeners.toSpliced(place, 1)
    // Whoever comes next on the same screen change takes the topic over before the agent hears of it.
    queueMicrotask(() => tellAgent(topic))
  }
}

/** Asks for a server's events once more, as agents want it after a new start of the server. */
export const renewTopic = (agent: string, server: ServerId) => askAgent(agent, 'subscribe', { topic: server })

function openTopic(agent: string, server: ServerId): Topic {
  const topic: Topic = { agent, server, listeners: [], isSubscribed: false, upkeep: effectScope(true) }
  topics.set(keyOfServer(agent, server), topic)
  topic.upkeep.run(() =>
    watch(
      () => isSignedIn(agent),
      () => {
        topic.isSubscribed = false // a new connection knows nothing of it
        tellAgent(topic)
      },
      { flush: 'sync' },
    ),
  )
  return topic
}

function tellAgent(topic: Topic) {
  const { agent, server, listeners } = topic
  const isWanted = listeners.length > 0
  if (topic.isSubscribed !== isWanted && isSignedIn(agent)) {
    topic.isSubscribed = isWanted
    void askAgent(agent, isWanted ? 'subscribe' : 'unsubscribe', { topic: server })
  }
  if (!isWanted && topics.get(keyOfServer(agent, server)) === topic) {
    topic.upkeep.stop()
    topics.delete(keyOfServer(agent, server))
  }
}

wsBus.on('data', ({ agent, data }) => {
  if (data.action !== 'subscription_event') return
  const event = data.parameters as SubscriptionEvent | undefined
  for (const take of topics.get(keyOfServer(agent, event?.topic ?? ''))?.listeners ?? []) {
    try {
      take(event!)
    } catch (cause) {
      console.error('[wsBus] Handler error for a live event:', cause)
    }
  }
})
