import { getConnection } from '../connections/registry'
import { until } from './until'

/** Waits while an agent is away; one that was removed never comes back, and isn't waited for. Answers as `until`. */
export const untilBack = (agent: string, limitMs?: number, signal?: AbortSignal) =>
  until(() => getConnection(agent)?.isAuthenticated || !getConnection(agent), signal, limitMs)
