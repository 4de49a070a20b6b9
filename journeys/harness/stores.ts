import type { App } from './app'

interface PageApp {
  config: { globalProperties: { $pinia: { _s: Map<string, Record<string, unknown>> } } }
}

/** Calls an action of one of the page's stores, for what has no screen of its own or should start behind one. */
export function callStore(app: App, store: string, action: string, ...values: unknown[]): Promise<unknown> {
  return app.page.evaluate(
    ({ store, action, values }) => {
      const root = document.querySelector('#app') as unknown as { __vue_app__: PageApp }
      const found = root.__vue_app__.config.globalProperties.$pinia._s.get(store)!
      return (found[action] as (...values: unknown[]) => unknown)(...values)
    },
    { store, action, values },
  )
}
