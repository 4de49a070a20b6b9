import { computed, ref, shallowRef } from 'vue'
import { askAgent } from '@/core/asking/askAgent'
import { useLatest } from '@/core/asking/useLatest'
import { useRepeats } from '@/core/asking/useRepeats'
import { notifyFailure } from '@/core/notifications/notifyFailure'
import type { Failure } from '@/core/protocol/envelope'
import { lineOf, type BackupLine } from './backupRecord'

interface Filter {
  /** In ms since 1970. */
  since?: number
  /** Older agents know only one place. */
  location?: string
}

/** The backups of a server, newest first, page by page. The agent leads on from the last backup of each page. */
export function useBackupList(agent: string, server: string, filter: () => Filter) {
  const backups = shallowRef<BackupLine[]>()
  /** Why the very first page didn't come. */
  const failure = shallowRef<Failure>()
  const isLoading = ref(false)
  const page = ref(1)
  const pageSize = ref(50)
  const totalCount = ref(0)
  const hasNext = ref(false)
  const isMisplaced = ref(false)
  /** By page: the last backup of the page before it. */
  const cursors = new Map<number, string>()
  const begin = useLatest()
  const repeats = useRepeats()

  const isFiltered = ref(false)
  /** Where the shown ones lie. */
  const location = ref<string>()
  /** Not known while only backups since some day are listed. */
  const totalPages = computed(() => (isFiltered.value ? 0 : Math.ceil(totalCount.value / pageSize.value)))

  async function ask(number: number) {
    const from = number > 1 ? cursors.get(number) : undefined
    const reply = await askAgent(agent, 'query_backups', {
      server,
      // The answer to a cursor begins with the backup that it names, which stands on the page before.
      count: pageSize.value + (from ? 1 : 0),
      ...(from && { from }),
      ...filter(),
    })
    if (reply.status !== 'ok') return reply
    const { backups = [], data, backup_migration } = reply.parameters ?? {}
    return {
      status: 'ok' as const,
      records: from ? backups.slice(1) : backups,
      next: data?.to ? String(data.to) : undefined,
      total: data?.total_count,
      isMisplaced: backup_migration === true,
    }
  }
  type Found = Exclude<Awaited<ReturnType<typeof ask>>, Failure>

  function show(number: number, found: Found) {
    failure.value = undefined
    backups.value = found.records.map(lineOf)
    page.value = number
    isMisplaced.value = found.isMisplaced
    const { since, location: place } = filter()
    isFiltered.value = since !== undefined
    if (found.total !== undefined && found.total !== '')
      totalCount.value = Number.parseInt(String(found.total), 10) || 0
    else if (place !== location.value) totalCount.value = 0 // the count of the former place says nothing
    location.value = place
    if (found.next) cursors.set(number + 1, found.next)
    hasNext.value = isFiltered.value
      ? found.records.length >= pageSize.value && !!found.next
      : number < totalPages.value
  }

  function fail(reason: Failure, again: () => unknown) {
    const isNews = repeats.noteReply(reason, again)
    if (!backups.value) failure.value = reason
    else if (isNews) notifyFailure('ServerBackups.errors.page', reason)
  }

  async function open(number: number): Promise<void> {
    const isLatest = begin()
    repeats.stop()
    isLoading.value = true
    const found = await ask(number)
    if (!isLatest()) return
    isLoading.value = false
    if (found.status !== 'ok') return fail(found, () => open(number))
    repeats.noteReply(found, reload)
    show(number, found)
  }

  /** The newest ones, asked for anew. */
  function reload() {
    cursors.clear()
    return open(1)
  }

  async function openPage(number: number) {
    if (isLoading.value || number < 1 || (number > 1 && !cursors.has(number))) return
    await open(number)
  }

  /** Each page between must be asked for, since only it knows where the next one begins. */
  async function openLast() {
    if (isLoading.value || page.value >= totalPages.value) return
    const isLatest = begin()
    isLoading.value = true
    for (let number = page.value; number < totalPages.value; number++) {
      if (cursors.has(number + 1)) continue
      const found = await ask(number)
      if (!isLatest()) return
      const next = found.status === 'ok' ? found.next : undefined
      if (!next) {
        isLoading.value = false
        if (found.status !== 'ok') fail(found, openLast)
        return
      }
      cursors.set(number + 1, next)
    }
    await open(totalPages.value)
  }

  return {
    backups,
    failure,
    isLoading,
    page,
    pageSize,
    totalCount,
    totalPages,
    hasNext,
    isMisplaced,
    isFiltered,
    location,
    reload,
    openPage,
    openLast,
  }
}
