import type { Component } from 'vue'
import { onDemand } from '@/frame/widgets/onDemand'
import { isUpdateManifest } from './updateManifest'
import type { ViewedFile } from './viewerContract'

interface SpecialViewer {
  isFor(file: ViewedFile): boolean
  /** Takes `FileViewerProps` and sends `FileViewerEvents`. */
  screen: Component
  /** Its button beside the one for the text. Without it the file is shown in no other way. */
  toggle?: { label: string; title: string }
  /** The file is no text, so there is no button for one. */
  isBinary?: boolean
}

/** Viewers for single kinds of files; the first that fits counts, and the text editor shows all others. */
export const specialViewers: SpecialViewer[] = [
  {
    isFor: ({ isDayz, name }) => isDayz && /^server_?console\.log$/.test(name),
    screen: onDemand(() => import('../tail/FileTypeTail.vue')),
    toggle: { label: 'Log', title: 'Live log' },
  },
  {
    isFor: ({ isDayz, path }) => isDayz && /(^|\/)mpmissions\/[^/]+\/db\/[^/]+\.xml$/i.test(path),
    screen: onDemand(() => import('../economy/DayzEconomyEditor.vue')),
    toggle: { label: 'Economy', title: 'Economy Editor' },
  },
  {
    isFor: ({ path }) => /(^|\/)profiles\/pellmark\.cfg$/i.test(path),
    screen: onDemand(() => import('../addon/PellmarkConfigEditor.vue')),
    toggle: { label: 'Config', title: 'Config Editor' },
  },
  {
    isFor: ({ isDayz, extension }) => isDayz && extension === 'MDMP',
    screen: onDemand(() => import('../crashDumps/DayzMdmpViewer.vue')),
    toggle: { label: 'Crash Dump', title: 'Crash dump viewer' },
    isBinary: true,
  },
  {
    isFor: isUpdateManifest,
    screen: onDemand(() => import('../manifest/BuildManifestViewer.vue')),
    toggle: { label: 'Changelog', title: 'Manifest changelog' },
  },
  {
    isFor: ({ extension }) => extension === 'PBO',
    screen: onDemand(() => import('../pbo/FileTypePBO.vue')),
  },
  {
    isFor: ({ name }) => name === 'players.db',
    screen: onDemand(() => import('../players/FileTypeDayZPlayerDB.vue')),
  },
]
