import { computed, inject, provide, ref, shallowRef, watch, type InjectionKey } from 'vue'
import { askAgent } from '@/core/asking/askAgent'
import { unreadable } from '@/core/asking/noAnswer'
import { useBusy } from '@/core/asking/useBusy'
import { useLoad } from '@/core/asking/useLoad'
import { useReread } from '@/core/asking/useReread'
import { getConnection } from '@/core/connections/registry'
import { contestedLists } from '@/core/editing/differences'
import { holdWindow } from '@/core/editing/leaveGuard'
import { useDraft } from '@/core/editing/useDraft'
import { notify } from '@/core/notifications/notificationService'
import { notifyFailure } from '@/core/notifications/notifyFailure'
import type { Failure } from '@/core/protocol/envelope'
import type { ServerRecord } from '@/core/protocol/servers'
import type { TitleFeatures } from '@/core/protocol/titles'
import { aboutServer } from '@/core/servers/about'
import { keyOfServer } from '@/core/servers/keyOfServer'
import { useI18n } from '@/core/texts/texts'
import { plainCopy, writeExactJson } from '@/core/values/exactNumbers'
import type { AskAboutLists } from '../listQuestion'
import { savedSettings } from '../savedSettings'
import type { ServerTabProps } from '../serverTab'
import { noteConfiguration, noteRecord, saveInTurn } from '../wholeConfiguration'
import {
  configurationOf,
  mergeSettings,
  normalizeLaunchParamsForSave,
  readSettings,
  type ServerSettings,
} from './serverSettings'
import { gatesOf, type SettingsContext } from './settingsGates'
import { usePortCheck } from './usePortCheck'

const LOAD_MS = 10_000
const SAVE_MS = 300_000

type SettingsWork = 'updating' | 'kill' | 'forcekill' | 'deleting'

type SettingsForm = ReturnType<typeof openServerSettings>
const settingsForm = Symbol('settings of a server') as InjectionKey<SettingsForm>

/** The form that the sections of the settings edit together. */
export const useServerSettings = () => inject(settingsForm)!

/** Reads, edits and saves all settings of a server, for the screen and the sections in it. */
export function openServerSettings(props: Readonly<ServerTabProps>, mayOverwrite: AskAboutLists) {
  const { agent, server } = props
  const { t } = useI18n()
  const key = keyOfServer(agent, server)
  const { busy, run } = useBusy<SettingsWork>()

  const title = ref(props.serverData.title)
  const availableFeatures = shallowRef<TitleFeatures | false>()
  /** Dotted paths in `process` that the agent applies once the server is down. */
  const pending = shallowRef<string[]>([])
  /** The network interface was edited and is no address. */
  const hasInvalidAddress = ref(false)

  const connection = computed(() => getConnection(agent))
  const context = computed<SettingsContext>(() => ({
    title: title.value,
    agentVersion: connection.value?.systemInfo?.agent?.version,
    os: connection.value?.systemInfo?.os?.family,
    features: availableFeatures.value ?? false,
  }))
  const gates = computed(() => gatesOf(context.value))

  /** The end of the game's process leaves the edits as they are, so they are asked about. */
  const isBusy = () => busy.value === 'updating' || busy.value === 'deleting'
  const form = useDraft({ merge: mergeSettings, isBusy })
  // Their values can be passwords.
  watch(
    () => form.changes.value.join(', '),
    paths => paths && console.log('[ServerSettings] Unsaved changes:', paths),
  )
  const ports = usePortCheck(
    agent,
    server,
    computed(() => form.draft.value?.process),
    () => gates.value.linkedPortRule,
  )

  const askRecord = () => askAgent(agent, 'server', { server }, LOAD_MS)

  const { failure, load: reloadConfig } = useLoad(
    async () => {
      const reply = await askRecord()
      if (reply.status === 'ok' && reply.server) {
        title.value = reply.server.title ?? title.value
        availableFeatures.value ??= await askFeatures()
      }
      return reply
    },
    ({ server: record }) => record && take(record),
  )
  const reread = useReread(`settings\n${key}`, reloadConfig)

  async function askFeatures() {
    const reply = await askAgent(agent, 'title_features', { title: title.value ?? '' }, LOAD_MS)
    return (reply.status === 'ok' && reply.parameters?.features) || false
  }

  function take(record: ServerRecord) {
    const loaded = readRecord(record)
    // What was read before tells at the save that a list has changed since.
    if (!findContested(loaded.settings).length) form.refresh(loaded.settings)
    pending.value = loaded.pending
    if (loaded.lostBackupPaths) {
      notify({
        type: 'warning',
        title: 'Backup Configuration Recovery',
        text: 'Backup file paths were corrupted and have been reset. Please re-add your backup paths.',
      })
    }
    return record
  }

  function readRecord(record: ServerRecord) {
    noteRecord(key, record)
    const loaded = readSettings(record, context.value)
    return { ...loaded, settings: savedSettings.correct(key, loaded.settings) }
  }

  // The view's records tell, too, when a save has arrived: from then on others can change it back.
  watch(
    () => props.serverData,
    record => savedSettings.isRecent(key) && readRecord(record),
  )

  // What waits is applied once the server is down; the agent may tell of either a little later.
  watch(
    () => `${props.serverData.state} ${writeExactJson(props.serverData.process?.updateWhileUp)}`,
    () => (pending.value.length || props.serverData.process?.updateWhileUp) && reloadConfig(),
  )

  const findContested = (theirs: ServerSettings) =>
    contestedLists({ base: form.saved.value, mine: form.draft.value, theirs })

  async function saveChanges() {
    await run('updating', async () => {
      await ports.checkRest()
      const about = aboutServer(agent, server)
      const obstacle = findObstacle()
      if (obstacle) return notify({ type: 'error', title: t(obstacle), about })
      const reply = await holdWindow(agent, saveInTurn(key, save))
      if (reply?.status === 'ok')
        notify({ type: 'success', title: t('ServerSettings.messages.configurationUpdated'), about })
      else if (reply)
        notifyFailure('ServerSettings.messages.failedToUpdateConfiguration', reply, {
          about,
          act: 'actions.save_changes',
        })
      if (reply?.status === 'ok' || reply?.mayBeDone) await reread()
    })
  }

  /** Undefined when the operator would rather not overwrite a list. */
  async function save(): Promise<{ status: 'ok' } | Failure | undefined> {
    // The name, a wipe that has switched itself off and the like may have changed since the form was loaded.
    const now = await askRecord()
    if (now.status === 'error') return now
    if (!now.server) return unreadable
    const theirs = readRecord(now.server).settings
    const contested = findContested(theirs)
    if (contested.length && !(await mayOverwrite(contested))) return undefined
    form.refresh(theirs)
    if (contested.length) return save() // by the time of the answer, more may have changed

    const settings = plainCopy(form.draft.value!)
    const { process, environment } = settings
    process.launch_params = normalizeLaunchParamsForSave(process.launch_params, title.value)
    // Blanks come along with what is pasted. What nobody touched stays as the agent has it.
    if (form.isChanged('process.ip')) process.ip = process.ip?.trim()
    for (const name of ['priorityServer', 'priorityApiKey'] as const)
      if (form.isChanged(`environment.${name}`)) environment[name] = environment[name]?.trim()
    const configuration = configurationOf(settings, context.value)
    const reply = await askAgent(agent, 'server_update', { server, configuration }, SAVE_MS)
    if (reply.status === 'ok') {
      savedSettings.add(key, theirs, settings)
      noteConfiguration(key, now.server, configuration)
      form.load(settings)
    }
    return reply
  }

  function findObstacle() {
    const { log_storage } = form.draft.value!.environment
    const hasInvalidPattern = log_storage.patterns.some(pattern => String(pattern).split('*').length > 2)
    if (ports.hasPortErrors.value && !ports.ignorePortWarnings.value)
      return 'ServerSettings.messages.cannotSavePortErrors'
    if (hasInvalidAddress.value) return 'ServerSettings.messages.configurationContainsErrors'
    if (gates.value.logPatterns && log_storage.enabled && hasInvalidPattern)
      return 'ServerSettings.messages.invalidLogStorageWildcard'
    return undefined
  }

  const opened = {
    ...form,
    agent,
    server,
    title,
    context,
    gates,
    availableFeatures,
    connection,
    busy,
    run,
    failure,
    pending,
    hasInvalidAddress,
    reloadConfig,
    saveChanges,
    ...ports,
    /** The sections stand only once the form is loaded. */
    settings: computed(() => form.draft.value!),
    isMarked: (path: string) =>
      form.isChanged(path) || pending.value.some(late => `process.${late}` === path),
  }
  provide(settingsForm, opened)
  return opened
}
