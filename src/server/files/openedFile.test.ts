import { beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { unanswered } from '@/core/asking/noAnswer'
import { notificationService } from '@/core/notifications/notificationService'
import { findFileAfterLoss, readFileFacts } from '@/core/servers/fileFacts'
import { loadTranslations } from '@/core/texts/texts'
import { failed } from '@/core/transfers/transfer'
import { uploadServerFile } from '@/core/transfers/uploads'
import { writeBack, type OpenedFile } from './openedFile'

vi.mock('@/core/servers/fileFacts')
vi.mock('@/core/transfers/uploads')

/** What lies on the server, and what the other program has saved. */
let stored: { file_size: number; modified: number } | undefined
let saved: string
let files: OpenedFile[]
const ask = vi.fn(async () => false)
const confirmEditSynced = vi.fn()
const upload = vi.mocked(uploadServerFile)

const surroundings = { agent: 'Alpha', server: '1', files: () => files, ask, hasWritten: vi.fn() }
const open = (session: string): OpenedFile => ({
  place: [session, 'a.txt'],
  filepath: 'a.txt',
  known: stored,
})
const store = (content: Blob) => (stored = { file_size: content.size, modified: (stored?.modified ?? 0) + 1 })
function save(file: OpenedFile, text: string) {
  saved = text
  file.edit = {}
  return writeBack(file, surroundings)
}

beforeAll(() => loadTranslations('en'))
beforeEach(() => {
  vi.clearAllMocks()
  notificationService.clear()
  stored = { file_size: 3, modified: 1 }
  files = [open('one'), open('two')]
  vi.stubGlobal('desktopAPI', { readEditedFile: async () => new File([saved], 'a.txt'), confirmEditSynced })
  vi.stubGlobal('hostIpc', { releaseFile: () => {} })
  vi.mocked(readFileFacts).mockImplementation(async () => stored)
  upload.mockImplementation(async (_agent, _file, content) => (store(content), { status: 'ok' }))
})

it('writes the saves of a file one after the other, though it was opened twice', async () => {
  let answer = () => {}
  upload.mockReturnValueOnce(new Promise(done => (answer = () => done({ status: 'ok' }))))
  const first = save(files[0]!, 'first')
  await vi.waitFor(() => expect(upload).toHaveBeenCalledOnce())
  const second = save(files[1]!, 'second')
  await new Promise(setImmediate)
  expect(upload).toHaveBeenCalledOnce()
  answer()
  await Promise.all([first, second])
  expect(upload).toHaveBeenCalledTimes(2)
})

it('takes its failure back once it is synced, also under another name', async () => {
  const file = files[0]!
  const titles = () => notificationService.getNotifications().map(({ title, text }) => title || text)
  upload.mockResolvedValueOnce(failed('Disk full'))
  await save(file, 'new')
  expect(titles()).toEqual(['Sync failed'])
  vi.mocked(readFileFacts).mockImplementationOnce(async () => {
    file.filepath = 'b.txt' // renamed while the save is under way
    return stored
  })
  await save(file, 'new')
  expect(titles()).toEqual(['Synced b.txt'])
  expect(upload.mock.lastCall?.[1]).toMatchObject({ filepath: 'b.txt' })
})

it.each([
  ['knows once the agent is back', async () => ({ facts: stored }) as never, 1],
  ['knows at the next save', async () => unanswered, 0],
])('%s what arrived without an answer', async (_, look, confirmed) => {
  const file = files[0]!
  vi.mocked(findFileAfterLoss).mockImplementation(look)
  upload.mockImplementationOnce(async (_agent, _file, content) => (store(content), unanswered))
  await save(file, 'mine')
  expect(confirmEditSynced).toHaveBeenCalledTimes(confirmed)
  await save(file, 'mine too')
  expect(ask).not.toHaveBeenCalled()

  store(new Blob(['of others']))
  await save(file, 'mine again')
  expect(ask).toHaveBeenCalledOnce()
  expect(stored?.file_size).toBe('of others'.length)
})
