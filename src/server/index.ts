import { defineAsyncComponent } from 'vue'

/** What other features may use of the screens of one server. */
export const WorkshopModMeta = defineAsyncComponent(() => import('./mods/core/WorkshopModMeta.vue'))
export const ServerStatusAlert = defineAsyncComponent(() => import('./statusAlert/ServerStatusAlert.vue'))
export { readArmaMods } from './mods/arma/armaMods'
export { hasWorkshopMeta } from './mods/core/workshopMeta'
