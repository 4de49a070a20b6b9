import type { ServerId } from '../protocol/servers'

/** One text for a server and its host, by which maps hold what belongs to it. */
export const keyOfServer = (agent: string, server: ServerId) => `${agent}\n${server}`
