import { expect, it, vi } from 'vitest'
import { FileTree } from '../../../simulator/agent/fileTree'
import { askAgent } from '../asking/askAgent'
import { listFolder } from './listFolder'

vi.mock('../asking/askAgent')

it.each(['full', 'bare', 'wrapped'] as const)(
  'tells a folder that holds its namesake from one that is listed under its own name (%s)',
  async form => {
    const files = new FileTree()
    for (const path of ['m/m/inner.txt', 'logs/a.log']) files.write(path, '')
    vi.mocked(askAgent).mockImplementation(async (_agent, _action, parameters) => {
      const { root, levels } = parameters as { root: string; levels: number }
      if (!files.isFolder(root)) return { status: 'error', error: 'file-error', details: '' }
      return { status: 'ok', parameters: { filetree: files.list({ root, levels, form }) } }
    })
    const pathsIn = async (root: string) => {
      const found = await listFolder(form, 'server', { root, levels: 1 })
      return found.status === 'ok' && found.entries.map(({ path }) => path)
    }
    expect(await pathsIn('m')).toEqual(['m/m'])
    expect(await pathsIn('m/m')).toEqual(['m/m/inner.txt'])
    expect(await pathsIn('logs')).toEqual(['logs/a.log'])
  },
)
