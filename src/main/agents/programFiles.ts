import { basename } from 'node:path'

const list = (...types: string[]) => types.flatMap(each => each.split(' '))

/** What desktops run, install or follow instead of showing it. */
const PROGRAM_TYPES = list(
  // Windows
  'bat cmd com exe pif scr ps1 psm1 psd1 ps1xml psc1 vb vbe vbs js jse mjs ws wsf wsc wsh sct hta lnk url website',
  'msi msp mst msu ppkg msix msixbundle appx appxbundle appinstaller application appref-ms xbap vsto reg inf cpl',
  'msc scf shb shs chm hlp gadget settingcontent-ms appcontent-ms library-ms search-ms searchconnector-ms diagcab',
  'theme themepack deskthemepack xll ocx dll sys wsb rdp',
  // Linux and macOS
  'sh bash zsh csh ksh fish run elf desktop appimage deb rpm flatpakref flatpak snap',
  'command tool terminal app workflow scpt scptd applescript pkg mpkg webloc inetloc fileloc',
  // everywhere, with the language installed
  'jar jnlp class pyc pyo pyz pyzw',
)

/** Windows never shows these endings, whatever its settings: "server.cfg.lnk" passes for "server.cfg". */
const HIDDEN_TYPES = list('lnk url website pif scf shb shs appref-ms library-ms search-ms searchconnector-ms')

/** Sources that Windows and macOS run once the language is installed. Linux desktops open them in an editor. */
const SOURCE_TYPES = list('py pyw rb rbw pl php lua tcl ahk au3 groovy')

/** How programs begin that bear another name or none. */
const PROGRAM_STARTS = ['MZ', '\x7fELF', '#!', '[Desktop Entry]']

/** In place of a type, Windows takes the number of a program in its registry, and hides that as well. */
const CLASS_ID = /\.\{[\da-f-]+\}$/

function isOneOf(types: string[], path: string) {
  // Windows ignores dots and blanks at the end, opens "a.bat::$DATA" as "a.bat", and runs ".bat". Without the look back,
  // the search would begin anew at each of many blanks.
  const names = basename(path)
    .toLowerCase()
    .split(':')
    .map(name => name.replace(/(?<![. ])[. ]+$/, ''))
  return names.some(name => CLASS_ID.test(name) || types.some(type => name.endsWith(`.${type}`)))
}

/** Whether the file is a link or program that looks like another file in its folder. */
export const isDisguised = (path: string, platform: NodeJS.Platform) =>
  platform === 'win32' && isOneOf(HIDDEN_TYPES, path)

/** Whether opening the file could run it. */
export function isProgramFile(path: string, content: Uint8Array, platform = process.platform): boolean {
  const types = platform === 'linux' ? PROGRAM_TYPES : [...PROGRAM_TYPES, ...SOURCE_TYPES]
  if (isOneOf(types, path)) return true

  const start = Buffer.from(content.subarray(0, 256)).toString('latin1')
  return PROGRAM_STARTS.some(each => start.startsWith(each))
}
