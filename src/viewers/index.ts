import { onDemand } from '@/frame/widgets/onDemand'

/** What other features may use of the viewers. */
export { useBackgroundReader, type ReadInBackground } from './background/useBackgroundReader'
export type {
  CrashClassification,
  CrashDumpReport,
  CrashType,
  ScriptCompileReport,
} from './crashDumps/crashReport'
export const FileView = onDemand(() => import('./file/FileView.vue'))
export { isExternalEditingOffered } from './file/externalEditing'
export { canEditExternally, canOpenInFileViewer } from './file/fileKinds'
export { popOutFile } from './file/popOutFile'
