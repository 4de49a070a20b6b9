import { shallowRef } from 'vue'
import {
  changeSavedConnections,
  lacksPassword,
  loadConnections,
  migrateConnectionFields,
} from '@/core/connections/savedConnections'
import { notify } from '@/core/notifications/notificationService'
import { generateNameSuffix } from '@/core/values/randomText'
import { reloadPage } from '@/bridge/reloadPage'
import { useI18n } from '@/core/texts/texts'
import { useBusy } from '@/core/asking/useBusy'
import { downloadAsFile } from '@/core/transfers/downloadAsFile'
import {
  adoptAgents,
  agentListFileName,
  readAgentList,
  writeAgentList,
  type ImportResult,
} from './agentListFile'

const RELOAD_NOTICE_AFTER_MS = 1_500
const RELOAD_AFTER_MS = 1_000

interface ImportResults {
  total: number
  imported: number
  skipped: number
  results: ImportResult[]
}

/** Takes the saved agents to another installation, and those of another one in. */
export function useAgentTransfer() {
  const { t } = useI18n()
  const { busy, run } = useBusy<'export' | 'import'>()
  const importResults = shallowRef<ImportResults>()

  const fail = (title: string, cause: unknown) =>
    notify({ type: 'error', title, text: (cause as Error).message })

  const exportAgentList = () =>
    run('export', async () => {
      try {
        const agents = await loadConnections()
        if (!agents.length)
          return notify({
            type: 'warning',
            title: t('settings.import_export.notifications.no_agents_title'),
            text: t('settings.import_export.notifications.no_agents_text'),
          })
        if (agents.some(({ isKeyringLocked }) => isKeyringLocked))
          throw new Error(t('agents.reachability.keyring_locked'))
        const now = new Date()
        if (!(await save(writeAgentList(agents, now), agentListFileName(now)))) return
        const count = agents.filter(lacksPassword).length
        const texts = [
          t('settings.import_export.notifications.export_success_text', { count: agents.length }),
          ...(count ? [t('settings.import_export.notifications.export_without_password', { count })] : []),
        ]
        notify({
          type: count ? 'warning' : 'success',
          title: t('settings.import_export.notifications.export_success_title'),
          text: texts.join(' '),
        })
      } catch (cause) {
        fail(t('settings.import_export.notifications.export_failed_title'), cause)
      }
    })

  const importAgentList = (file: File) =>
    run('import', async () => {
      try {
        await processImportFile(await file.text())
      } catch (cause) {
        fail(t('settings.import_export.notifications.import_failed_title'), cause)
      }
    })

  async function processImportFile(text: string) {
    let outcome: ImportResults
    try {
      outcome = await store(readAgentList(text))
    } catch (cause) {
      const error = (cause as Error).message
      throw new Error(t('settings.import_export.notifications.process_import_failed', { error }), { cause })
    }
    importResults.value = outcome
    const { imported, skipped } = outcome
    notify({
      type: 'success',
      title: t('settings.import_export.notifications.import_completed_title'),
      text: t('settings.import_export.notifications.import_completed_text', {
        imported,
        skipped_text: skipped ? t('settings.import_export.notifications.skipped', { count: skipped }) : '',
      }),
    })
    if (imported) setTimeout(announceReload, RELOAD_NOTICE_AFTER_MS)
  }

  function announceReload() {
    notify({
      type: 'info',
      title: t('settings.import_export.notifications.refreshing_title'),
      text: t('settings.import_export.notifications.refreshing_text'),
    })
    setTimeout(reloadPage, RELOAD_AFTER_MS)
  }

  return { busy, importResults, exportAgentList, importAgentList }
}

/** False when the operator has cancelled. A plain browser tells nobody how its downloads end. */
async function save(text: string, name: string): Promise<boolean> {
  if (!globalThis.desktopAPI) {
    downloadAsFile(text, name, 'text/plain')
    return true
  }
  const reply = await globalThis.desktopAPI.saveFile(text, name)
  if ('error' in reply) throw new Error(reply.error)
  return reply.success
}

/** Adds the entries behind the agents that are there. What can't be read or written leaves the list as it is. */
async function store(entries: unknown[]): Promise<ImportResults> {
  let results: ImportResult[] = []
  await changeSavedConnections(saved => {
    const names = saved.map(({ name }) => name)
    const adopted = adoptAgents(entries, names, generateNameSuffix)
    results = adopted.results
    return migrateConnectionFields([...saved, ...adopted.agents])
  })
  const imported = results.filter(({ status }) => status === 'success').length
  return { total: entries.length, imported, skipped: entries.length - imported, results }
}
