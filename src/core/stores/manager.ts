import { ref } from 'vue'
import { defineStore } from 'pinia'

/** Page-wide choices that are no settings. */
export const useManagerStore = defineStore('torvex-velmora-manager', () => {
  /** Label of the agent whose screens are open. */
  const agent = ref<string>()
  const debugModesStatus = ref(false)

  return {
    agent,
    debugModesStatus,
    setAgent: (label?: string | null) => void (agent.value = label || undefined),
    setDebugModeStatus: (on: boolean) => void (debugModesStatus.value = on),
  }
})
