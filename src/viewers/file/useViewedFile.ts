import { computed, ref } from 'vue'
import { askAgent } from '@/core/asking/askAgent'
import { reasonOf } from '@/core/asking/reasonOf'
import { useBusy } from '@/core/asking/useBusy'
import { useLoad } from '@/core/asking/useLoad'
import { getConnection } from '@/core/connections/registry'
import { mayLeave, useLeaveGuard } from '@/core/editing/leaveGuard'
import { notify } from '@/core/notifications/notificationService'
import { notifyFailure } from '@/core/notifications/notifyFailure'
import { readFileFacts } from '@/core/servers/fileFacts'
import { baseName, separatorOf } from '@/core/servers/serverFiles'
import { useI18n } from '@/core/texts/texts'
import { saveAgentFile } from '@/core/transfers/downloads'
import { uploadServerFile } from '@/core/transfers/uploads'
import { toBase64 } from '@/core/values/base64'
import { canOpenInFileViewer, isKeptRaw } from './fileKinds'
import { readFileText, withLineEnds } from './fileText'
import { PLACEHOLDER } from './viewerContract'

const MB = 1024 ** 2
/** Larger files are read only when the operator says so. */
const ASK_FROM_BYTES = 20 * MB
/** Nor can the operator have these read: the page couldn't hold them. */
const NEVER_FROM_BYTES = 300 * MB
/** Larger texts don't fit into a request. */
const UPLOAD_FROM_BYTES = 600 * 1024

/** One file of a server: as the agent holds it, and as the operator edits it. */
export function useViewedFile(agent: string, server: string, filepath: string) {
  const { t } = useI18n()
  const name = baseName(filepath, separatorOf(agent))
  const saving = useBusy()
  const downloading = useBusy()

  const contents = ref('')
  const savedContents = ref('')
  /** The size of a file that wasn't read because of it. */
  const largeBytes = ref<number>()
  let isWantedLarge = false

  /** An answer replaces the text that was there when it was asked for, and none that was typed meanwhile. */
  const reading = useLoad(
    (_before: string) => askAgent(agent, 'read_file', { server, filepath }, 60_000),
    (reply, before) => {
      const raw = reply.parameters?.contents
      if (typeof raw !== 'string') return undefined
      const found = isKeptRaw(name)
        ? { raw, text: PLACEHOLDER, isExact: false }
        : { raw, ...readFileText(raw) }
      if (contents.value === before) contents.value = found.text
      savedContents.value = found.text
      return found
    },
  )
  const file = reading.content
  const isUnsaved = computed(() => file.value?.isExact === true && contents.value !== savedContents.value)
  useLeaveGuard(() => isUnsaved.value)

  /** Says whether the file was read. */
  async function read() {
    if (!canOpenInFileViewer(name)) return false
    const facts = await readFileFacts(agent, server, filepath)
    const size = (facts && 'file_size' in facts && facts.file_size) || 0
    const isTooLarge = size > NEVER_FROM_BYTES || (size > ASK_FROM_BYTES && !isWantedLarge)
    largeBytes.value = isTooLarge ? size : undefined
    if (isTooLarge) return false

    const before = file.value
    await reading.load(contents.value)
    return file.value !== before && !isUnsaved.value
  }

  async function refresh() {
    if (!(await mayLeave())) return
    if (await read())
      notify({ type: 'info', title: t('specialized.fileView.notifications.content_refreshed') })
  }

  async function save() {
    const isWindows = getConnection(agent)?.systemInfo?.os?.family === 'windows'
    const text = (contents.value = withLineEnds(contents.value, isWindows))
    const bytes = new TextEncoder().encode(text)
    const outcome =
      bytes.length < UPLOAD_FROM_BYTES
        ? await askAgent(agent, 'write_file', { server, filepath, content: toBase64(bytes) })
        : await uploadServerFile(agent, { server, filepath }, new Blob([bytes]))
    if (outcome.status === 'error')
      return notifyFailure('specialized.fileView.notifications.write_failed', outcome)
    savedContents.value = text
    notify({ type: 'success', title: t('specialized.fileView.notifications.file_updated') })
  }

  async function download() {
    const outcome = await saveAgentFile(agent, { server, filepath }, name)
    if (outcome.status === 'error') {
      const title = t('specialized.fileView.notifications.download_failed')
      notify({ type: 'error', title, text: reasonOf(outcome) })
    } else if (outcome.status === 'ok')
      notify({ type: 'success', title: t('specialized.fileView.notifications.file_downloaded') })
  }

  return {
    name,
    file,
    failure: reading.failure,
    contents,
    savedContents,
    isUnsaved,
    largeBytes,
    read,
    /** Also a file so large that it isn't read unasked. */
    readLarge() {
      isWantedLarge = true
      return read()
    },
    canReadLarge: computed(() => (largeBytes.value ?? 0) <= NEVER_FROM_BYTES),
    refresh,
    /** For viewers that follow a growing file. */
    poll: async () => void (isUnsaved.value || (await read())),
    isSaving: computed(() => !!saving.busy.value),
    save: () => saving.run('saving', save),
    isDownloading: computed(() => !!downloading.busy.value),
    download: () => downloading.run('downloading', download),
  }
}
