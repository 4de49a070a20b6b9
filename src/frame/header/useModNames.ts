import { shallowReactive, watch, type Ref } from 'vue'
import type { WorkshopCatalogEntry } from '@/bridge/channels'
import type { ActiveDownload } from '@/core/downloads/activeDownload'
import { getModListKeys } from '@/core/titles/titles'

const MOD = 'mod_steam'

/** Finds the names of the workshop mods that are being downloaded. */
export function useModNames(downloads: Ref<Map<string, ActiveDownload>>) {
  /** By workshop id; null when no catalogue has the mod. */
  const found = shallowReactive(new Map<string, WorkshopCatalogEntry | null>())
  const asked = new Set<string>()

  async function lookUp(id: string) {
    if (asked.has(id) || found.get(id)) return
    asked.add(id)
    found.set(id, await findMod(id))
    asked.delete(id)
  }

  /** A mod without a name is sought again whenever something happens: it may be new in its catalogue. */
  function lookUpAll() {
    for (const [key, download] of downloads.value) {
      const id = workshopId(key, download)
      if (id) void lookUp(id)
    }
  }
  watch(downloads, lookUpAll, { deep: true, immediate: true, flush: 'post' })

  function getModDisplayName(key: string, download: ActiveDownload) {
    const id = workshopId(key, download)
    if (!id) return `Mod: ${download.content}`
    const title = found.get(id)?.title
    return title ? `${title} (${id})` : id
  }

  function isModInfoLoading(key: string, download: ActiveDownload) {
    const id = workshopId(key, download)
    return !!id && !found.has(id)
  }

  return { getModDisplayName, isModInfoLoading }
}

function workshopId(key: string, { type, content }: ActiveDownload) {
  if (key.startsWith(`${MOD}-`)) return key.slice(MOD.length + 1)
  return type === MOD && /^\d+$/.test(content) ? content : undefined
}

async function findMod(id: string): Promise<WorkshopCatalogEntry | null> {
  for (const catalogue of getModListKeys()) {
    try {
      const mod = await exfunctions.requestModInfo(catalogue, Number(id))
      if (mod?.title) return mod
    } catch (cause) {
      console.debug('Failed to lookup mod', id, catalogue, cause)
    }
  }
  return null
}
