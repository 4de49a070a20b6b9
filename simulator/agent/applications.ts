import type { ApplicationActions, ApplicationInstance } from '@/core/protocol/applications'
import type { ActionsOf } from './actions'
import type { SimulatedAgent } from './agent'
import { Refusal } from './refusal'

/** Something that runs on the host beside the game servers, with its databases if it is one. */
export interface SimulatedApplication extends ApplicationInstance {
  details: NonNullable<ApplicationInstance['details']>
  databases: string[]
}

const offered = {
  mysql: {
    '8.0.36': {
      ...{ name: 'MySQL', version: '8.0.36', type: 'database', category: 'database', family: 'mysql' },
      ...{ os_availability: ['windows', 'linux'], os_specifics: {} },
    },
    '5.7.44': {
      ...{ name: 'MySQL', version: '5.7.44', type: 'database', category: 'database', family: 'mysql' },
      os_availability: ['windows', 'linux'],
      os_specifics: { linux: { deprecated: true, unsupported_debian_releases: [12] } },
    },
  },
}

export const applicationActions: ActionsOf<ApplicationActions> = {
  application_list: () => ({ parameters: { applications: offered } }),

  applications: (_, { agent }) => ({
    parameters: { instances: agent.applications.map(({ id, details }) => ({ id, details })) },
  }),

  async application_install({ app, instance_id, port, version }, { agent }) {
    if (app !== 'mysql') throw new Refusal('application-error', `"${app}" can't be installed`)
    if (agent.applications.some(({ id }) => id === instance_id))
      throw new Refusal('application-error', `"${instance_id}" is taken`)
    await agent.work()
    agent.applications.push({
      id: instance_id,
      details: {
        ...{ app_id: app, type: 'database', state: 'instance.created', version },
        application: { port, root_password: 'simulated-root' },
        created_at: new Date().toISOString(),
      },
      databases: ['information_schema', 'mysql', 'performance_schema', 'sys'],
    })
  },

  async application_uninstall({ instance_id }, { agent }) {
    const application = find(agent, instance_id)
    await agent.work()
    agent.applications.splice(agent.applications.indexOf(application), 1)
  },

  async application_start({ instance_id }, { agent }) {
    const application = find(agent, instance_id)
    await agent.work()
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
    const { databases } = findRunning(agent, instance_id)
    if (databases.includes(database_name)) throw new Refusal('sql-error', 'The database exists')
    databases.push(database_name)
  },

  sql_database_delete({ instance_id, database_name }, { agent }) {
    const { databases } = findRunning(agent, instance_id)
    if (!databases.includes(database_name)) throw new Refusal('sql-error', 'There is no such database')
    databases.splice(databases.indexOf(database_name), 1)
  },
}

function find(agent: SimulatedAgent, id: string): SimulatedApplication {
  const application = agent.applications.find(application => application.id === id)
  if (!application) throw new Refusal('application-error', `There is no "${id}"`)
  return application
}

function findRunning(agent: SimulatedAgent, id: string): SimulatedApplication {
  const application = find(agent, id)
  if (application.details.state !== 'instance.running')
    throw new Refusal('sql-error', 'The database does not run')
  return application
}
