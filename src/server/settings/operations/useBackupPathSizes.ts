import { computed, ref, shallowRef, type Ref } from 'vue'
import { askAgent } from '@/core/asking/askAgent'
import { useLatest } from '@/core/asking/useLatest'
import { getConnection } from '@/core/connections/registry'
import type { BackupSettings } from '@/core/protocol/servers'
import { nonEmptyPathList, scheduledBackupPaths, startupBackupPaths } from '../../backupPathCoverage'
import {
  estimateBackupFootprint,
  isLargeShareOfFreeDisk,
  scheduledBackupCopies,
  startupBackupCopies,
  sumBackupPathSizes,
} from './backupFootprint'
import type { SettingsGates } from '../settingsGates'

/** What the paths of a server's backups weigh, and what their copies will take of the host's disk. */
export function useBackupPathSizes(
  agent: string,
  server: string,
  backups: Readonly<Ref<BackupSettings>>,
  gates: Readonly<Ref<SettingsGates>>,
) {
  const sizes = shallowRef<ReadonlyMap<string, number>>(new Map())
  const isLoading = ref(false)
  const begin = useLatest()

  const configuredPaths = () => [
    ...new Set([
      ...nonEmptyPathList(backups.value.filelist),
      ...(gates.value.intervalPaths ? nonEmptyPathList(backups.value.interval_backups_paths) : []),
    ]),
  ]

  /** Of all paths, or of those that were just added. */
  async function refresh(paths = configuredPaths()) {
    if (!gates.value.pathSizes || !paths.length) return
    const isLatest = begin()
    isLoading.value = true
    const found = await Promise.all(
      paths.map(async path => [path, await fetchBackupPathSummary(path)] as const),
    )
    if (!isLatest()) return
    isLoading.value = false

    const known = new Map(sizes.value)
    for (const [path, size] of found) {
      if (size === undefined) known.delete(path)
      else known.set(path, size)
    }
    const configured = configuredPaths()
    sizes.value = new Map([...known].filter(([path]) => configured.includes(path)))
  }

  async function fetchBackupPathSummary(root: string) {
    const reply = await askAgent(agent, 'server_filetree_summary', { server, root }, 60_000)
    const size = reply.status === 'ok' ? reply.parameters?.total_size : undefined
    return size === undefined ? undefined : Number(size) || 0
  }

  const freeDiskBytes = computed(() => {
    const { systemInfo, systemHealth } = getConnection(agent) ?? {}
    const free = Number(systemInfo?.disk) - Number(systemHealth?.system?.disk)
    return Math.max(0, free || 0)
  })

  function summaryOf(paths: string[], count: number) {
    const { summed, known, anyLarge } = sumBackupPathSizes(paths, sizes.value)
    if (!known) return undefined
    const freeBytes = freeDiskBytes.value
    const footprint = estimateBackupFootprint({ bytes: summed, count, freeDiskBytes: freeBytes })
    return {
      ...footprint,
      warns: anyLarge || footprint.exceedsFreeDisk,
      isSevere: isLargeShareOfFreeDisk(footprint.percentOfFree),
    }
  }

  const scheduled = computed(() => {
    const { interval, maximum_keep_time } = backups.value
    if (!(Number(interval) > 0)) return undefined
    const paths = scheduledBackupPaths(backups.value, gates.value.intervalPaths)
    return summaryOf(paths, scheduledBackupCopies(interval, maximum_keep_time))
  })
  const startup = computed(() =>
    backups.value.at_startup
      ? summaryOf(startupBackupPaths(backups.value), startupBackupCopies(backups.value.maximum_keep_time))
      : undefined,
  )

  return { sizes, isLoading, refresh, scheduled, startup }
}
