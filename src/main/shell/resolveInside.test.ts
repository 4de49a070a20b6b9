import { win32 } from 'node:path'
import { expect, it, vi } from 'vitest'
import { resolveInside, toFileName } from './resolveInside'

it.each(['../x', '/etc/passwd', '.', 'NUL', 'sub/con.txt', 'COM1', 'lpt9.log', 'a.txt:stream', 'aux .cfg'])(
  'refuses "%s", which names no file of the folder',
  path => expect(() => resolveInside('/srv/edit', path)).toThrow(),
)

it('takes ordinary names', () => {
  for (const path of ['console.txt', 'com/port.cfg', 'nullable', 'a b/lpt.txt'])
    expect(resolveInside('/srv/edit', path)).toContain('edit')
})

it.each([
  ['console 12:30:01.log', 'console 12_30_01.log'],
  ['a*b?c"d<e>f|g\n.txt', 'a_b_c_d_e_f_g_.txt'],
  ['Aux.cfg', '_Aux.cfg'],
  ['server\u202Egfc.bat', 'server_gfc.bat'], // would show as "servertab.cfg"
  ['con:', 'con_'],
  ['Größe 100%, neu & alt.cfg', 'Größe 100%, neu & alt.cfg'],
])('calls the file %j %j on the disk', (name, onDisk) => {
  expect(toFileName(name)).toBe(onDisk)
  expect(resolveInside('/srv/edit', onDisk)).toContain(onDisk)
})

it('lets no path out of a folder on Windows', async () => {
  vi.resetModules()
  vi.doMock('node:path', () => win32)
  const { resolveInside } = await import('./resolveInside')
  expect(resolveInside('C:\\page', 'assets/a.js')).toBe('C:\\page\\assets\\a.js')
  for (const path of ['\\..\\..\\secret', '..\\secret', 'a\\..\\..\\secret', 'D:secret', '\\\\host\\secret'])
    expect(() => resolveInside('C:\\page', path), path).toThrow()
})
