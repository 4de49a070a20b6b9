import { reactive, shallowRef } from 'vue'
import { askAgent } from '../asking/askAgent'
import { isRefused } from '../asking/isRefused'
import { useLoad } from '../asking/useLoad'
import type { Failure } from '../protocol/envelope'
import type { InstallId, OfferedTitle, TitleStatus } from '../protocol/titles'
import { writeExactJson } from '../values/exactNumbers'
import { blankTitleStatus, supportedTitlesWithBranches, type SupportedTitle } from './branches'
import { getSaneFallbackTitles } from './titles'

/** Agents that know the question answer it at once; older ones never do. */
const SUPPORTED_TIMEOUT_MS = 1_000

/** The titles that an agent offers, each with the branches that it supports, and what is installed of them. */
export function useTitles(agent: string) {
  const installed = reactive(new Map<InstallId, TitleStatus>())
  /** Why nobody knows yet what is installed. */
  const statusFailure = shallowRef<Failure>()
  /** Counts the questions for the status; `taken` is the newest that was answered. */
  let asked = 0
  let taken = 0
  const removed = new Set<InstallId>()

  const {
    content: titles,
    failure,
    load,
  } = useLoad(
    async () => {
      const reply = await readSupportedTitles(agent)
      if (reply.status !== 'ok') return reply
      await loadStatus()
      // Without their status all titles would look missing. Who may not read it can deploy them all the same.
      const open = statusFailure.value
      return open && !isRefused(open) ? open : reply
    },
    reply => reply.titles,
  )

  /** Answers why the status could not be read. What the agent stops reporting keeps its last state. */
  async function loadStatus(): Promise<Failure | undefined> {
    const turn = ++asked
    const reply = await askAgent(agent, 'titles_status', {})
    if (reply.status !== 'ok') {
      if (!taken) statusFailure.value = reply
      return reply
    }
    if (turn < taken) return undefined
    taken = turn
    statusFailure.value = undefined
    for (const status of reply.titles ?? []) {
      const isNews = writeExactJson(status) !== writeExactJson(installed.get(status?.title ?? ''))
      if (status?.title && isNews) installed.set(status.title, status) // what stays needn't be drawn again
    }
    // An agent may have been at it still when it was asked before.
    for (const installId of removed)
      if (!reply.titles?.some(status => status?.title === installId)) installed.delete(installId)
    return undefined
  }

  const statusOf = (installId: InstallId): TitleStatus =>
    installed.get(installId) ?? blankTitleStatus(installId)

  /** For a branch that the agent has just removed: some agents report it no more. */
  function forget(installId: InstallId) {
    removed.add(installId)
    installed.delete(installId)
  }

  return { titles, failure, statusFailure, load, loadStatus, statusOf, forget }
}

interface SupportedTitles {
  status: 'ok'
  titles: SupportedTitle[]
}

async function readSupportedTitles(agent: string): Promise<SupportedTitles | Failure> {
  const catalogue = await askAgent(agent, 'proxy', { action: 'titles', parameters: {} })
  if (catalogue.status !== 'ok') return catalogue
  const supported = await askAgent(agent, 'list_supported_titles', {}, SUPPORTED_TIMEOUT_MS)
  if (supported.status !== 'ok' && supported.error === 'unsent') return supported
  const titles = supportedTitlesWithBranches(
    catalogue.titles as OfferedTitle[] | undefined,
    supported.status === 'ok' ? supported.parameters?.titles : getSaneFallbackTitles(),
  )
  return { status: 'ok', titles }
}
