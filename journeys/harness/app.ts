import type { Locator, Page } from 'playwright-core'
import type { App as VueApp } from 'vue'
import { AGENT } from './startState'

type Name = string | RegExp

/** Everything that answers a press, by what it is called. */
const pressable = [
  'button',
  'link',
  'tab',
  'menuitem',
  'menuitemcheckbox',
  'menuitemradio',
  'option',
] as const
const switchable = ['switch', 'checkbox', 'radio'] as const

/** A part of the page, read and used as an operator does. Each step waits for what it names. */
export class Part {
  constructor(readonly root: Page | Locator) {}

  /** Presses the button, link, tab, menu entry or switch with this name. */
  async press(name: Name) {
    await this.named([...pressable, ...switchable], name).click()
  }

  /** Waits until the text shows. */
  async sees(text: Name) {
    await this.shown(text).first().waitFor()
  }

  /** Waits until the text shows nowhere. */
  async missesText(text: Name) {
    await this.shown(text).first().waitFor({ state: 'detached' })
  }

  /** Types into the field with this label, in place of what it holds. */
  async fill(label: Name, text: string) {
    await this.field(label).fill(text)
  }

  /** Picks an entry of the list with this label. */
  async choose(label: Name, option: string) {
    await this.field(label).selectOption(option)
  }

  /** The control with this label; dialogs and sections bear labels too. */
  field(label: Name): Locator {
    const controls = this.root.locator('input, select, textarea, [contenteditable]')
    return this.root.getByLabel(label, exactly(label)).and(controls).filter({ visible: true })
  }

  /** A dialog, region, row or other part that has a name; inside it, names need to be unique only there. */
  within(name: Name): Part {
    const roles = [
      'dialog',
      'alertdialog',
      'region',
      'row',
      'article',
      'group',
      'listitem',
      'navigation',
    ] as const
    return new Part(this.named([...roles], name))
  }

  /** The row, card or entry that holds the text. */
  rowWith(text: Name): Part {
    const rows = this.root.locator('tr, li, article, [role=row], [role=listitem]')
    return new Part(rows.filter({ hasText: text, visible: true }).last())
  }

  private shown(text: Name) {
    return this.root.getByText(text).filter({ visible: true })
  }

  private named(roles: Parameters<Page['getByRole']>[0][], name: Name): Locator {
    const [first, ...others] = roles.map(role => this.root.getByRole(role, { name, ...exactly(name) }))
    return others.reduce((either, other) => either.or(other), first!).filter({ visible: true })
  }
}

function exactly(name: Name) {
  return { exact: typeof name === 'string' }
}

/** A manager that runs for a test. */
export interface OpenManager {
  app: App
  close(): Promise<void>
}

/** The manager as a test meets it: one window that has started. */
export class App extends Part {
  private readonly errors: string[] = []
  private readonly expectedErrors: RegExp[] = []

  constructor(
    readonly page: Page,
    /** Resolves once the manager knows its agent well enough to open its screens. */
    private readonly agentIsKnown: () => Promise<unknown>,
    /** Files, folders and addresses that the manager has opened with other programs. */
    readonly opened: readonly string[] = [],
  ) {
    super(page)
    page.setDefaultTimeout(15_000)
    page.on('pageerror', error => this.errors.push(String(error)))
    page.on('console', message => {
      // The browser itself reports every refused request; the manager decides whether that is a fault.
      if (message.type() === 'error' && !message.text().startsWith('Failed to load resource'))
        this.errors.push(message.text())
    })
  }

  /** Opens a screen by its address, such as "/settings". */
  async open(path: string) {
    // Until its first screen is open, the page takes no notice of another address.
    await this.page.waitForFunction(() => {
      const root = document.querySelector<HTMLElement & { __vue_app__?: VueApp }>('#app')
      return root?.__vue_app__?.config.globalProperties.$router.currentRoute.value.matched.length
    })
    await this.page.evaluate(path => (location.hash = path), `#${path}`)
  }

  /** Opens a screen of the agent, such as "webhooks"; without a name, its dashboard. */
  async openAgent(screen = '') {
    await this.agentIsKnown()
    await this.open(`/agent/${AGENT}${screen && `/${screen}`}`)
  }

  /** Opens a game server, and one of its tabs. */
  async openServer(id: string, tab?: string) {
    await this.openAgent(`server/${encodeURIComponent(id)}`)
    // Other links bear the names of some tabs.
    if (tab) await this.page.getByRole('tab', { name: tab, exact: true }).click()
  }

  /** That of a double click: the first one was the last press. It comes down where the pointer is. */
  async secondClick() {
    await this.page.mouse.down({ clickCount: 2 })
    await this.page.mouse.up({ clickCount: 2 })
  }

  /** Whether closing the window would ask first, because of the page. */
  asksOnClosing() {
    return this.page.evaluate(() => !dispatchEvent(new Event('beforeunload', { cancelable: true })))
  }

  /** Without this, an error on the console fails the test. */
  expectError(pattern: RegExp) {
    this.expectedErrors.push(pattern)
  }

  unexpectedErrors(): string[] {
    return this.errors.filter(error => !this.expectedErrors.some(pattern => pattern.test(error)))
  }
}
