import { isAgentVersionAtLeast } from '@/core/access/versions'
import type { TitleFeatures } from '@/core/protocol/titles'
import { linkedPortsOf } from '@/core/servers/ports'
import { isOptionalFeatureAvailable } from '../availableFeatures'
import { INTERVAL_PATHS_SINCE } from '../backupPathCoverage'

/** What decides which settings a server has. */
export interface SettingsContext {
  /** The key of the server's game title. */
  title?: string
  agentVersion?: string
  /** The system family of the agent's host. */
  os?: string
  /** What the agent can do for the game; false when it didn't say. */
  features: TitleFeatures | false
}

export function gatesOf(context: SettingsContext) {
  const { title, agentVersion, features } = context
  const since = (version: string) => isAgentVersionAtLeast(agentVersion, version)
  const canRunInteractively = since('1.1.45') && features !== false && features.InteractiveProcess === true
  const streamingType = features !== false ? features.ServerStreamingType : undefined
  return {
    storageWipe: since('1.1.21') && isOptionalFeatureAvailable(context, 'storage_wipe'),
    queueGrace: isOptionalFeatureAvailable(context, 'queue_grace_dz'),
    modReconcile: isOptionalFeatureAvailable(context, 'projectZomboidModReconcile'),
    logPatterns: since('1.1.26'),
    backupTargets: since('1.1.40'),
    chainUpdates: since('1.1.40'),
    pathSizes: since('1.1.41'),
    /** How long metrics are kept, and whether the server is updated at all. */
    retention: since('1.1.45'),
    interactive: canRunInteractively,
    consoleStreaming: canRunInteractively && (streamingType === 2 || streamingType === 3),
    intervalPaths: since(INTERVAL_PATHS_SINCE),
    linkedPortRule: linkedPortsOf(title, agentVersion),
  }
}

export type SettingsGates = ReturnType<typeof gatesOf>
