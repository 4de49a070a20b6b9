import { reactive, toRefs, type Ref } from 'vue'
import { holdWindow } from '@/core/editing/leaveGuard'
import { notify } from '@/core/notifications/notificationService'
import { aboutServer } from '@/core/servers/about'
import { keyOfServer } from '@/core/servers/keyOfServer'
import type { CatalogueEntry, Staged } from '@/frame/widgets/catalogue'

/** What can be under way with a server's mods for minutes or hours. */
type ModRunKind = 'install' | 'restore' | 'import' | 'reindex' | OxideAction

export type OxideAction =
  `plugin_manager_${'install' | 'update' | 'uninstall' | 'set_autoupdate' | 'discover'}`

interface ModWork {
  /** Picked from the catalogue. */
  staged: Staged[]
  /** Pasted for an import, until all of it has come. */
  pasted: string
  runs: Set<ModRunKind>
  /** Something was installed that the operator has to finish by hand. */
  hasNotice: boolean
}

const works = new Map<string, ModWork>()

function workOf(agent: string, server: string): ModWork {
  const key = keyOfServer(agent, server)
  const work =
    works.get(key) ?? reactive<ModWork>({ staged: [], pasted: '', runs: new Set(), hasNotice: false })
  works.set(key, work)
  return work
}

/** Says how a run has ended, in one message. Bad news stays until it is closed: perhaps nobody is there to see it. */
export function tellEnd(
  about: string,
  title: string,
  { ok, faults }: { ok: number; faults: readonly string[] },
) {
  if (!faults.length) return notify({ type: 'success', about, title })
  notify({ type: ok ? 'warning' : 'error', about, title, text: faults.join('\n'), duration: 0 })
}

/**
 * Work on a server's mods goes on when the tab is left, and a tab that is opened again shows it. Each kind runs once at
 * a time; its act says by messages how it goes.
 */
export function useModWork<Entry extends CatalogueEntry>(agent: string, server: string) {
  const work = workOf(agent, server)

  async function run(kind: ModRunKind, act: () => Promise<unknown>) {
    if (work.runs.has(kind)) return
    work.runs.add(kind)
    try {
      await holdWindow(agent, act())
    } catch (cause) {
      console.error(`[Mods] ${kind}:`, cause)
      const fault = cause instanceof Error ? cause.message : String(cause)
      tellEnd(aboutServer(agent, server), '', { ok: 0, faults: [fault] })
    } finally {
      work.runs.delete(kind)
    }
  }

  const { staged, pasted, runs, hasNotice } = toRefs(work)
  return {
    staged: staged as unknown as Ref<Staged<Entry>[]>,
    pasted,
    runs,
    hasNotice,
    run,
    isRunning: (kind: ModRunKind) => work.runs.has(kind),
  }
}
