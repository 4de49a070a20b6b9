import { computed, shallowRef, type Ref } from 'vue'
import type { WorkshopCatalogEntry } from '@/bridge/channels'
import type { ServerRecord } from '@/core/protocol/servers'
import { getTitleFamily, getWorkshopIdentifier } from '@/core/titles/titles'
import { useGameConfig } from '../useGameConfig'
import { labelOf, type FileLabelFacts } from './fileLabel'
import type { FileTreeNode } from './fileTree'

/** Names files as operators know them: mods by their title, rotated logs by their time. */
export function useFileLabels(agent: string, server: string, record: Readonly<Ref<ServerRecord>>) {
  const { title } = record.value
  const workshop = shallowRef<Record<string, WorkshopCatalogEntry> | null>()
  const gameConfig = useGameConfig(agent, server, title)

  async function loadWorkshopData() {
    const catalogue = getWorkshopIdentifier(title)
    if (!catalogue || getTitleFamily(title) !== 'dayz') return
    try {
      workshop.value = await exfunctions.getModInfoCache(catalogue)
    } catch (cause) {
      console.warn('Failed to load workshop data:', cause)
    }
  }
  void loadWorkshopData()

  const facts = computed<FileLabelFacts>(() => ({
    isDayz: getTitleFamily(title) === 'dayz',
    workshop: workshop.value,
    mods: new Set(record.value.mods?.map(({ mod_id }) => String(mod_id))),
    template: gameConfig.value?.template,
  }))
  return (node: FileTreeNode) => labelOf(node, facts.value)
}
