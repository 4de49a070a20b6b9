import type { DownloadActions, DownloadMessages } from './downloads'
import type { FileActions } from './files'
import type { HostActions, HostMessages } from './host'
import type { ServerActions, ServerMessages } from './servers'
import type { SessionActions } from './session'

/** Every action that agents understand: what is sent, and what a good answer carries. */
export interface AgentActions
  extends SessionActions, HostActions, ServerActions, DownloadActions, FileActions {}

/** What agents send of their own accord, by the message's `action`. */
export interface AgentMessages extends HostMessages, ServerMessages, DownloadMessages {}
