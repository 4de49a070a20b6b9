import { ref } from 'vue'
import { defineStore } from 'pinia'

/** Page-wide choices that are no settings. */
export const useManagerStore = defineStore('torvex-velmora-manager', () => {
  /** Label of the agent whose screens are open. */
  const agent = ref<string>()
  const debugModesStatus = ref(false)

  async function setAgent(label: string | undefined) {
    agent.value = label
  }

  return {
    agent,
    debugModesStatus,
    setAgent,
    getDebugModeStatus: () => debugModesStatus.value,
    setDebugModeStatus: (on: boolean) => (debugModesStatus.value = on),
  }
})
