/*
 * Lists, installs, starts, stops and removes applications, and manages the databases of those that
 * run. The installed ones sit in `agent.applications`, which the handlers change in place. An
 * application begins as created; the SQL actions refuse it until `application_start` has set it to
 * running, and again after a stop. Checks come before the simulated work, so a refused request
 * neither waits nor changes anything.
 */
import type {
  ApplicationActions,
  ApplicationInstance,
  OfferedApplication,
} from '@/core/protocol/applications'
import type { ActionsOf } from './actions'
import type { SimulatedAgent } from './agent'
import { Refusal } from './refusal'

/** Something that runs on the host beside the game servers, with its databases if it is one. */
export interface SimulatedApplication extends ApplicationInstance {
  /**
   * Required here, so that handlers can read and set the state without checking for missing
   * details.
   */
  details: NonNullable<ApplicationInstance['details']>
  databases: string[]
}

/**
 * Keyed by application id, then by version. The order matters: `newApplication` without a version
 * takes the first entry, which is 8.0.36 for `mysql`.
 */
const offered: Record<string, Record<string, OfferedApplication>> = {
  mysql: {
    '8.0.36': {
      name: 'MySQL',
      version: '8.0.36',
      type: 'database',
      category: 'database',
      family: 'mysql',
      os_availability: ['windows', 'linux'],
      os_specifics: {},
    },
    '5.7.44': {
      name: 'MySQL',
      version: '5.7.44',
      type: 'database',
      category: 'database',
      family: 'mysql',
      os_availability: ['windows', 'linux'],
      os_specifics: { linux: { deprecated: true, unsupported_debian_releases: [12] } },
    },
  },
  vsftpd: {
    '3.0.5': {
      name: 'FTP Server',
      version: '3.0.5',
      type: 'ftp',
      category: 'ftp',
      family: 'ftp',
      os_availability: ['linux'],
      os_specifics: { linux: { system_wide: true } },
    },
  },
}

/** As it is right after its installation. */
export function newApplication(
  id: string,
  app: string,
  port: number,
  version?: string,
): SimulatedApplication {
  // The caller has to pass an offered id and, if it names a version, an offered one; anything else
  // fails with a TypeError instead of a `Refusal`. `application_install` checks both beforehand.
  const entry = Object.values(offered[app]!).find(entry => !version || entry.version === version)!
  const isDatabase = entry.type === 'database'
  return {
    id,
    details: {
      app_id: app,
      type: entry.type,
      state: 'instance.created',
      version: entry.version,
      application: isDatabase
        ? { port, root_password: 'simulated-root' }
        : { port, user: 'operator', password: 'simulated-ftp', passive_ports: { from: 50_000, to: 50_100 } },
      created_at: new Date().toISOString(),
    },
    databases: isDatabase ? ['information_schema', 'mysql', 'performance_schema', 'sys'] : [],
  }
}

export const applicationActions: ActionsOf<ApplicationActions> = {
  application_list: () => ({ parameters: { applications: offered } }),

  // Picks the two fields by hand to keep `databases` out of the answer; those are listed by
  // `sql_databases_list`.
  applications: (_, { agent }) => ({
    parameters: { instances: agent.applications.map(({ id, details }) => ({ id, details })) },
  }),

  async application_install({ app, instance_id, port, version }, { agent }) {
    // Unlike in `newApplication`, the version has to match exactly. The empty object turns an
    // unknown application into the refusal below, where `Object.values` would otherwise throw.
    const entry = Object.values(offered[app] ?? {}).find(entry => entry.version === version)
    if (!entry) throw new Refusal('application-error', `There is no "${app}" ${version}`)
    if (agent.applications.some(({ id }) => id === instance_id))
      throw new Refusal('application-error', `"${instance_id}" is taken`)
    await agent.work()
    agent.applications.push(newApplication(instance_id, app, port, version))
  },

  async application_uninstall({ instance_id }, { agent }) {
    const application = find(agent, instance_id)
    await agent.work()
    // The position is looked up after the wait, because other requests may have shifted the list
    // in the meantime.
    agent.applications.splice(agent.applications.indexOf(application), 1)
  },

  async application_start({ instance_id }, { agent }) {
    const application = find(agent, instance_id)
    await agent.work()
    // Set only once the work is done, so a listing during the start still shows the former state.
    application.details.state = 'instance.running'
  },

  async application_stop({ instance_id }, { agent }) {
    const application = find(agent, instance_id)
    await agent.work()
    application.details.state = 'instance.stopped'
  },

  sql_databases_list: ({ instance_id }, { agent }) => ({
    parameters: { databases: findRunning(agent, instance_id).databases },
  }),

  sql_database_create({ instance_id, database_name }, { agent }) {
    // This is the application's own array, not a copy, so the push below is all it takes to store
    // the new name.
    const { databases } = findRunning(agent, instance_id)
    if (databases.includes(database_name)) throw new Refusal('sql-error', 'The database exists')
    databases.push(database_name)
  },

  sql_database_delete({ instance_id, database_name }, { agent }) {
    const { databases } = findRunning(agent, instance_id)
    // Without this check `indexOf` could give -1, and `splice` would then remove the last
    // database.
    if (!databases.includes(database_name)) throw new Refusal('sql-error', 'There is no such database')
    databases.splice(databases.indexOf(database_name), 1)
  },
}

function find(agent: SimulatedAgent, id: string): SimulatedApplication {
  const application = agent.applications.find(application => application.id === id)
  if (!application) throw new Refusal('application-error', `There is no "${id}"`)
  return application
}

/**
 * Only the exact state 'instance.running' passes, so a freshly installed application is refused
 * just like a stopped one. An unknown id is refused earlier, by `find`, with 'application-error'
 * instead of 'sql-error'.
 */
function findRunning(agent: SimulatedAgent, id: string): SimulatedApplication {
  const application = find(agent, id)
  if (application.details.state !== 'instance.running')
    throw new Refusal('sql-error', 'The database does not run')
  return application
}
