/** What other features may use of the screens of one server. */
export { default as WorkshopModMeta } from './view/WorkshopModMeta.vue'
export { hasWorkshopMeta } from './view/workshopMeta'
export { default as ServerStatusAlert } from './statusAlert/ServerStatusAlert.vue'
