import { computed, ref, shallowRef, watch, type Ref } from 'vue'
import { askAgent } from '@/core/asking/askAgent'
import { unreadable } from '@/core/asking/noAnswer'
import { useBusy } from '@/core/asking/useBusy'
import { useLoad } from '@/core/asking/useLoad'
import { getConnection } from '@/core/connections/registry'
import { countTyped, holdWindow, mayLeave, useLeaveGuard } from '@/core/editing/leaveGuard'
import { notify, READING_MS } from '@/core/notifications/notificationService'
import { notifyFailure } from '@/core/notifications/notifyFailure'
import type { Failure } from '@/core/protocol/envelope'
import { aboutServer } from '@/core/servers/about'
import { askFileContents, findFile, readFileFacts } from '@/core/servers/fileFacts'
import {
  holdFile,
  onFileWritten,
  tellFileWritten,
  untilMoved,
  type FilePlace,
} from '@/core/servers/filesWritten'
import { baseName, isWithin, separatorOf, type FileFacts } from '@/core/servers/serverFiles'
import { useI18n } from '@/core/texts/texts'
import { saveAgentFile } from '@/core/transfers/downloads'
import { uploadServerFile } from '@/core/transfers/uploads'
import { toBase64 } from '@/core/values/base64'
import { canOpenInFileViewer, isKeptRaw } from './fileKinds'
import { isEditable, isSameText, readFileText, withLineEnds, type ReadFile } from './fileText'
import { PLACEHOLDER } from './viewerContract'

const MB = 1024 ** 2
/** Larger files are read only when the operator says so. */
const ASK_FROM_BYTES = 20 * MB
/** Larger ones are never read, whatever the operator says: the page couldn't hold them. */
const NEVER_FROM_BYTES = 300 * MB
/** Larger texts don't fit into a request. */
const UPLOAD_FROM_BYTES = 600 * 1024

/** What the edits of a file stand on: the file as it was read or saved last. */
interface Basis {
  text: string
  facts?: FileFacts
}

const knownFacts = (facts: FileFacts | Failure | undefined) =>
  facts && 'file_size' in facts ? facts : undefined

/**
 * One file of a server: as the agent holds it, and as the operator edits it, also when it gets another path meanwhile.
 * `box` holds the fields in which it is edited; `confirmOverwrite` asks whether a save may replace what others have
 * written.
 */
export function useViewedFile(
  agent: string,
  server: string,
  path: () => string,
  box: Readonly<Ref<HTMLElement | null>>,
  confirmOverwrite: () => Promise<boolean>,
) {
  const { t } = useI18n()
  const separator = separatorOf(agent)
  const name = computed(() => baseName(path(), separator))
  const saving = useBusy()
  const downloading = useBusy()

  const contents = ref('')
  const basis = shallowRef<Basis>({ text: '' })
  /** What was sent since the last save that succeeded. The file may hold any of it: not every answer arrives. */
  const sentTexts = new Set<string>()
  /** The size of a file that wasn't read because of it. */
  const largeBytes = ref<number>()
  let isWantedLarge = false

  /**
   * An answer counts only for the text that was there when it was asked for: the edits made since stand on another. A
   * question that `useLoad` repeats brings that first text along, and nothing else protects what was typed meanwhile.
   */
  const reading = useLoad(
    (_before: { typed: string; basis: Basis }, _facts?: FileFacts) => askFileContents(agent, server, path()),
    (reply, before, facts): ReadFile | undefined => {
      const raw = reply.parameters?.contents
      if (typeof raw !== 'string') return undefined
      if (raw !== file.value?.raw) countTyped(box.value)
      if (contents.value !== before.typed || basis.value !== before.basis) return file.value
      const found = isKeptRaw(name.value)
        ? { raw, text: PLACEHOLDER, isExact: false }
        : { raw, ...readFileText(raw, file.value) }
      contents.value = found.text
      basis.value = { text: found.text, facts }
      return found
    },
  )
  const file = reading.content
  const canEdit = computed(() => !!file.value && isEditable(file.value))
  const isUnsaved = computed(() => canEdit.value && contents.value !== basis.value.text)
  useLeaveGuard(() => isUnsaved.value)

  // The operator may be elsewhere by the time of these.
  const tell = (type: 'success' | 'warning', message: 'file_updated' | 'file_downloaded' | 'not_saved') => {
    const title = t(`specialized.fileView.notifications.${message}`, { name: name.value })
    const duration = type === 'warning' ? READING_MS : undefined
    notify({ type, about: aboutServer(agent, server), title, duration })
  }
  const fail = (message: 'write_failed' | 'download_failed', failure: Failure) => {
    const about = aboutServer(agent, server)
    notifyFailure(`specialized.fileView.notifications.${message}`, failure, { about })
  }

  /** Says whether the file was read. */
  async function read() {
    if (!canOpenInFileViewer(name.value)) return false
    const facts = await readFileFacts(agent, server, path())
    const size = knownFacts(facts)?.file_size ?? 0
    const isTooLarge = size > NEVER_FROM_BYTES || (size > ASK_FROM_BYTES && !isWantedLarge)
    largeBytes.value = isTooLarge ? size : undefined
    if (isTooLarge) return false

    const before = file.value
    await reading.load({ typed: contents.value, basis: basis.value }, knownFacts(facts))
    return file.value !== before && !isUnsaved.value
  }

  let polling: Promise<unknown> | undefined
  /** For viewers that follow a growing file: a round that takes long is waited for. Unsaved edits stay. */
  const poll = async () => {
    if (isUnsaved.value || reading.failure.value?.error === 'too_long') return
    polling ??= read().finally(() => (polling = undefined))
    await polling
  }
  /** After something else may have written the file, which an answer on its way doesn't tell. */
  const reread = async () => {
    await polling
    await poll()
  }
  onFileWritten({ agent, server }, written => isWithin(path(), written, separator) && reread())
  watch(path, reread) // its new name may say that it is of another kind

  async function refresh() {
    if (!(await mayLeave())) return
    if (await read())
      notify({ type: 'info', title: t('specialized.fileView.notifications.content_refreshed') })
  }

  /** Whether others have written the file since: it holds neither what the edits stand on nor what was sent. */
  async function hasChanged({ filepath }: FilePlace, text: string): Promise<boolean | Failure> {
    const found = await findFile(agent, server, filepath)
    if (!found) return false // it is gone, so nothing can get lost
    if ('status' in found) return found
    const { file_size: size = 0, modified } = found.facts ?? {}
    if (size > ASK_FROM_BYTES) {
      const { facts } = basis.value
      return size !== facts?.file_size || modified !== facts.modified
    }
    const reply = await askFileContents(agent, server, filepath)
    if (reply.status !== 'ok') return reply
    const raw = reply.parameters?.contents
    if (typeof raw !== 'string') return unreadable
    const now = readFileText(raw)
    return !now.isExact || ![basis.value.text, text, ...sentTexts].some(own => isSameText(own, now.text))
  }

  async function write(place: FilePlace, bytes: Uint8Array<ArrayBuffer>) {
    if (bytes.length >= UPLOAD_FROM_BYTES) return uploadServerFile(agent, place, new Blob([bytes]))
    const { filepath } = place
    const reply = await askAgent(agent, 'write_file', { server, filepath, content: toBase64(bytes) })
    if (reply.status === 'ok') tellFileWritten(place)
    return reply
  }

  /** Says whether the agent has it. A move that is under way changes the path in `place`. */
  async function save(place: FilePlace) {
    await untilMoved(agent, server)
    const typed = contents.value
    const isWindows = getConnection(agent)?.systemInfo?.os?.family === 'windows'
    const text = withLineEnds(typed, isWindows)

    const isChanged = await hasChanged(place, text)
    if (typeof isChanged === 'object') return fail('write_failed', isChanged)
    if (isChanged && !(await confirmOverwrite())) return tell('warning', 'not_saved')

    const bytes = new TextEncoder().encode(text)
    sentTexts.add(text)
    const outcome = await write(place, bytes)
    if (outcome.status === 'error') return fail('write_failed', outcome)
    sentTexts.clear()

    const isLarge = bytes.length > ASK_FROM_BYTES
    const facts = isLarge ? await readFileFacts(agent, server, place.filepath) : undefined
    if (contents.value === typed) contents.value = text
    basis.value = { text, facts: knownFacts(facts) }
    tell('success', 'file_updated')
    return true
  }

  /** A file that is getting another path is saved there, also when its screen is left meanwhile. */
  function saveInPlace() {
    const place = { agent, server, filepath: path() }
    return holdFile(place, save(place))
  }

  async function download() {
    const outcome = await saveAgentFile(agent, { server, filepath: path() }, name.value)
    if (outcome.status === 'error') fail('download_failed', outcome)
    else if (outcome.status === 'ok') tell('success', 'file_downloaded')
  }

  return {
    name,
    file,
    failure: reading.failure,
    contents,
    savedContents: computed(() => basis.value.text),
    canEdit,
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
    poll,
    reread,
    isSaving: computed(() => !!saving.busy.value),
    save: () => saving.run('saving', () => holdWindow(agent, saveInPlace())),
    isDownloading: computed(() => !!downloading.busy.value),
    download: () => downloading.run('downloading', download),
  }
}
