import { extname } from 'node:path'

/** What desktops run, install or follow instead of showing it. */
const PROGRAM_TYPES = new Set(
  [
    // Windows
    'bat cmd com exe pif scr ps1 psm1 psd1 ps1xml psc1 vb vbe vbs js jse mjs ws wsf wsc wsh hta lnk url msi msp mst',
    'msix msixbundle appx appxbundle appinstaller application appref-ms reg inf cpl msc scf chm hlp gadget',
    'settingcontent-ms library-ms search-ms searchconnector-ms diagcab theme themepack xll ocx dll sys',
    // Linux and macOS
    'sh bash zsh csh ksh fish run elf desktop appimage deb rpm flatpakref flatpak snap',
    'command tool terminal app workflow scpt scptd applescript pkg mpkg webloc inetloc fileloc',
    // everywhere, with the language installed
    'jar jnlp class py pyw pyc pyo pyz pyzw rb rbw pl php lua tcl ahk au3 groovy',
  ].flatMap(types => types.split(' ')),
)

/** How programs begin that bear another name or none. */
const PROGRAM_STARTS = ['MZ', '\x7fELF', '#!', '[Desktop Entry]']

/** Whether opening the file could run it. */
export function isProgramFile(path: string, content: Uint8Array): boolean {
  const name = path.replace(/[. ]+$/, '') // Windows ignores what trails a name
  if (PROGRAM_TYPES.has(extname(name).slice(1).toLowerCase())) return true

  const start = Buffer.from(content.subarray(0, 256)).toString('latin1')
  return PROGRAM_STARTS.some(each => start.startsWith(each))
}
