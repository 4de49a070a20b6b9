import { inject, type InjectionKey } from 'vue'

/** True and false are the operator's choice, null keeps the configuration from being saved. */
type HotReloadAnswer = boolean | null | undefined

/** Asks how to save. Games that can't reload while they run leave nothing to ask: the answer is undefined. */
export const promptConfigHotReload: InjectionKey<() => Promise<HotReloadAnswer>> = Symbol('hot reload')

export const useHotReloadPrompt = () => inject(promptConfigHotReload, async () => undefined)
