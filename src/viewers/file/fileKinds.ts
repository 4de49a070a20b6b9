/** What a file is, as far as its name tells. */

const UNREADABLE = ['EXE', 'DAT', 'DTA', 'DATA', 'DLL', 'SO', 'DB']
const SIGNATURES = ['BISIGN', 'BIKEY']

const isPlayersDatabase = (fileName: string) => fileName === 'players.db'

/** In capitals; the whole name when it has no dot. */
export const extensionOf = (fileName: string) => fileName.slice(fileName.lastIndexOf('.') + 1).toUpperCase()

/** Programs and data of games aren't even fetched. */
export const isReadable = (fileName: string) =>
  isPlayersDatabase(fileName) || !UNREADABLE.includes(extensionOf(fileName))

export const canOpenInFileViewer = (fileName: string) =>
  isReadable(fileName) && !SIGNATURES.includes(extensionOf(fileName))

export const canEditExternally = (fileName: string) =>
  canOpenInFileViewer(fileName) && !isPlayersDatabase(fileName)

/** Only a viewer of their own can make something of these. */
export const isKeptRaw = (fileName: string) => ['DB', 'MDMP'].includes(extensionOf(fileName))
