import { rememberSaves } from '@/core/editing/recentSaves'
import type { ServerConfiguration } from '@/core/protocol/serverUpkeep'

/** What was lately saved of servers' settings, as their form has them. */
export const savedSettings = rememberSaves<object>()

/** The same as it was sent: whoever sends a whole configuration for a single change must not undo it. */
export const sentConfigurations = rememberSaves<ServerConfiguration>()
