/*
 * Loads an agent's catalogue and its installed instances separately and joins them in computed
 * values, so either may arrive first. Installing, starting, stopping and uninstalling go through
 * the agent, tell the operator how they ended and read the lists again. The helpers at the end
 * group and sort instances by kind.
 */
import { computed } from 'vue'
import { askAgent } from '@/core/asking/askAgent'
import { useLoad } from '@/core/asking/useLoad'
import { holdAgent } from '@/core/connections/agentWork'
import { getConnection } from '@/core/connections/registry'
import { notify } from '@/core/notifications/notificationService'
import { notifyFailure } from '@/core/notifications/notifyFailure'
import { aboutPart } from '@/core/servers/about'
import { translate } from '@/core/texts/texts'
import {
  findObstacle,
  flattenCatalogue,
  isInstallAllowed,
  kindOf,
  nameOf,
  runsOn,
  withEntry,
  type CatalogueEntry,
  type Instance,
} from './applicationCatalogue'
import { verifyInstall } from './verifyInstall'

const INSTALL_TIMEOUT_MS = 120_000

export interface NewInstance {
  entry: CatalogueEntry
  id: string
  port: number
}

/** What runs on a host beside its game servers, and what can be installed there. */
export function useApplications(agent: string) {
  const catalogue = useLoad(
    () => askAgent(agent, 'application_list', {}),
    reply => flattenCatalogue(reply.parameters?.applications ?? {}),
  )
  const installed = useLoad(
    () => askAgent(agent, 'applications', {}),
    reply => reply.parameters?.instances ?? [],
  )

  const os = computed(() => getConnection(agent)?.systemInfo?.os)
  // Undefined as long as the installed list has no content. Without a catalogue the instances
  // still show, only with no `entry`, and are matched anew once it is there.
  const instances = computed<Instance[] | undefined>(() =>
    installed.content.value?.map(instance => withEntry(instance, catalogue.content.value ?? [])),
  )
  // While the host's system is unknown `runsOn` lets every entry pass, so only the allowed keys
  // narrow the list.
  const offered = computed(() =>
    catalogue.content.value?.filter(entry => runsOn(entry, os.value?.family) && isInstallAllowed(entry)),
  )
  const obstacleOf = (entry: CatalogueEntry) => findObstacle(entry, os.value, installed.content.value ?? [])

  const loadAll = () => Promise.all([catalogue.load(), installed.load()])

  /** Answers whether the new instance is there to stay; `verifying` is called when the agent says that it is. */
  async function install({ entry, id, port }: NewInstance, verifying: () => void): Promise<boolean> {
    const reply = await askAgent(
      agent,
      'application_install',
      { app: entry.appKey, instance_id: id, port, version: entry.version ?? '' },
      INSTALL_TIMEOUT_MS,
    )
    if (reply.status !== 'ok') {
      notifyFailure('Applications.notifications.install_failed', reply, { about: aboutPart(agent, id) })
      // The request failed, yet the agent may have carried it out: only fresh lists show whether
      // the instance exists.
      if (reply.mayBeDone) void loadAll()
      return false
    }
    // From here on the agent has accepted the install, but success isn't told until the instance
    // has been verified.
    verifying()
    const readInstances = async () => {
      const reply = await askAgent(agent, 'applications', {})
      // Undefined marks a failed reading, which must stay distinct from an empty list, where the
      // agent did answer and named no instances.
      return reply.status === 'ok' ? (reply.parameters?.instances ?? []) : undefined
    }
    // The check is already running when its promise is handed to `holdAgent`.
    const outcome = await holdAgent(agent, verifyInstall(id, readInstances))
    // Not awaited, so the result is told without waiting for the lists; they are reread whatever
    // the outcome.
    void loadAll()
    if (outcome === 'verified') return tellSuccess('installed', id)
    const title = translate('Applications.notifications.install_failed')
    notify({
      type: 'error',
      about: aboutPart(agent, id),
      title,
      text: translate(`Applications.notifications.install_verify_${outcome}`),
    })
    return false
  }

  async function change(act: keyof typeof acts, id: string): Promise<boolean> {
    const { action, done, failed, timeoutMs } = acts[act]
    const reply = await askAgent(agent, action, { instance_id: id }, timeoutMs)
    // Started before the reply is examined, so it happens after failures too. Starting and
    // stopping reread the instances alone, uninstalling the catalogue as well.
    void (act === 'uninstall' ? loadAll() : installed.load()) // without an answer only the list tells
    if (reply.status === 'ok') return tellSuccess(done, id)
    notifyFailure(`Applications.notifications.${failed}`, reply, { about: aboutPart(agent, id) })
    return false
  }

  // Returns true so that callers can tell the success and answer with it in one step.
  function tellSuccess(outcome: 'installed' | (typeof acts)[keyof typeof acts]['done'], id: string) {
    const title = translate(`Applications.notifications.${outcome}`)
    notify({ type: 'success', about: aboutPart(agent, id), title })
    return true
  }

  return { catalogue, installed, os, instances, offered, obstacleOf, loadAll, install, change }
}

/**
 * `as const` keeps the literal values: `tellSuccess` takes its permitted outcomes from `done`, and
 * the failure keys are built from `failed`.
 */
const acts = {
  start: { action: 'application_start', done: 'started', failed: 'start_failed', timeoutMs: undefined },
  stop: { action: 'application_stop', done: 'stopped', failed: 'stop_failed', timeoutMs: undefined },
  uninstall: {
    action: 'application_uninstall',
    done: 'uninstalled',
    failed: 'uninstall_failed',
    timeoutMs: INSTALL_TIMEOUT_MS,
  },
} as const

/** "database" first, the others by name. */
export function kindsOf(instances: readonly Instance[]): string[] {
  // Kinds ftp, database and app are sorted to app, database, ftp, and then become database, app,
  // ftp.
  const kinds = [...new Set(instances.map(kindOf))].sort((one, other) => one.localeCompare(other))
  return [...kinds.filter(kind => kind === 'database'), ...kinds.filter(kind => kind !== 'database')]
}

/** Those of one kind as the agent lists them; all of them sorted by kind, then by name. */
export function instancesOf(instances: readonly Instance[], kind: string): Instance[] {
  // 'all' is reserved as the request for everything, so it can't serve as the name of a kind.
  if (kind !== 'all') return instances.filter(instance => kindOf(instance) === kind)
  const typeOf = ({ entry }: Instance) => entry?.type || 'app'
  // Sorting works in place, hence the copy: the list passed in keeps the agent's order.
  return [...instances].sort(
    (one, other) => typeOf(one).localeCompare(typeOf(other)) || nameOf(one).localeCompare(nameOf(other)),
  )
}
