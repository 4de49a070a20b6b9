/*
 * Collects from the copy its wipe schedule, the ports it shares with the original and the launch
 * parameters that still point to the original, each as text under its label.
 */
import type { ServerRecord } from '@/core/protocol/servers'
import { claimedPorts } from '@/core/servers/ports'
import { movedDeployment, type Separator } from '@/core/servers/serverFiles'
import type { TextKey } from '@/core/texts/keys'
import { formatWipeScheduleForDisplay, isWipeReady, type StorageWipe } from '../storageWipe'

/** What a copy has of its original although it belongs to that alone: names of settings, and their values. */
export function findKept(
  original: ServerRecord,
  copy: ServerRecord,
  id: string,
  separator: Separator,
): [name: TextKey, values: string][] {
  const wipe = copy.features?.storage_wipe as StorageWipe | undefined
  const schedule = isWipeReady(wipe) ? formatWipeScheduleForDisplay(wipe!.schedule) : ''
  const taken = claimedPorts(original)
  // With 2302 and 2303 taken, a copy on 2303 and 2400 yields "2303".
  const ports = claimedPorts(copy).filter(port => taken.includes(port))
  // A parameter that moving to the new id would alter still names the original's place.
  const folders = (copy.process?.launch_params ?? []).filter(
    text => movedDeployment(text, String(original.id), id, separator) !== text,
  )
  const kept: [TextKey, string][] = [
    ['ServerSettings.features.storageWipe.title', schedule],
    ['ServerDeploy.labels.portConfiguration', ports.join(', ')],
    ['ServerSettings.labels.launchParams', folders.join(' ')],
  ]
  // Settings with nothing to report are empty strings and drop out.
  return kept.filter(([, values]) => values)
}
