import type { App } from 'vue'
import { notify } from './notificationService'

export const notifyPlugin = {
  install(app: App) {
    app.config.globalProperties.$notify = notify
    app.provide('notify', notify)
  },
}

declare module 'vue' {
  interface ComponentCustomProperties {
    $notify: typeof notify
  }
}
