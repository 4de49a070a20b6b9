/*
 * Appends sample data to the lists of an agent: a role and users, audit events, tasks and a run,
 * firewall rules, a backup target, webhooks with deliveries, a Steam account and applications.
 * Many entries refer to each other by id or name, and several to the first server, so the servers
 * must be there before this runs. Calling it twice would add everything twice.
 */
import { newApplication } from './agent/applications'
import type { SimulatedAgent } from './agent/agent'
import { unixSeconds } from './agent/server'

/** Everything around the servers of a host that has been in use for a while. */
export function fillAdministration(agent: SimulatedAgent) {
  // Read once, so all times below are offsets from the same moment.
  const now = unixSeconds(new Date())
  // Throws if the agent has no server.
  const server = agent.servers[0]!.id

  agent.users.roles.push({
    name: 'moderators',
    permissions: ['server.view', 'server.rcon'],
    servers: [server],
  })
  agent.users.add({ name: 'ilse', roles: ['root'] })
  // Through `rightsOf`, marek gets the permissions of "default" in general, but those of
  // "moderators" for the first server alone.
  agent.users.add({ name: 'marek', roles: ['default', 'moderators'] })
  // Takes the age in minutes: 47 puts an event 2,820 seconds before `now`.
  const audit = (user: string, action: string, minutesAgo: number, parameters: object = {}) =>
    agent.auditEvents.push({
      user,
      action,
      parameters,
      session: `session-${user}`,
      ip_address: '192.0.2.14',
      date: now - minutesAgo * 60,
    })
  audit('ilse', 'server_restart', 12, { server })
  audit('marek', 'server_rcon_send', 47, { server, payload: 'say -1 Restart in ten minutes' })

  // The part that both tasks share; each spreads it first and adds its own fields.
  const schedule = { schedule_type: 'schedule.cron', enabled: true, server }
  agent.tasks.push(
    {
      ...schedule,
      task_id: 'nightly-restart',
      task_type: 'task.operation',
      state: 'scheduled',
      operation: 'server.restart',
      schedule: '0 0 5 * * *',
      parameters: {},
    },
    {
      ...schedule,
      task_id: 'clean-logs',
      task_type: 'task.script',
      state: 'scheduled',
      executor: 'bash',
      file: 'clean-logs.sh',
      schedule: '0 30 4 * * 1',
      parameters: ['--keep', '14'],
    },
  )
  // The `task_id` matches the script task above, so a query for that task finds this run. It lies
  // a little over eleven hours back.
  agent.taskExecutions.push({
    task_id: 'clean-logs',
    status: 'success',
    date: now - 40_000,
    script_file: 'clean-logs.sh',
    stdout: 'Removed 18 files\n',
    stderr: '',
  })
  agent.firewallRules.push({
    name: `TXVelmora_${server}`,
    description: `TXVelmora_${server}`,
    direction: 'in',
    action: 'allow',
    protocol: 'udp',
    local_port: '2302',
    remote_port: 'any',
    local_addr: 'any',
    remote_addr: 'any',
  })

  // Port 443 ends up allowed over TCP, 9987 allowed over UDP, and 3389 blocked over TCP.
  for (const [name, port] of [
    ['Web panel', '443'],
    ['Voice chat', '9987'],
    ['Remote desktop', '3389'],
  ] as const)
    agent.firewallRules.push({
      name,
      description: name,
      direction: 'in',
      action: port === '3389' ? 'block' : 'allow',
      protocol: port === '9987' ? 'udp' : 'tcp',
      local_port: port,
      local_addr: 'any',
    })

  agent.backupTargets.push({
    id: 's3-1',
    type: 's3',
    mode: 'path',
    endpoint: 'https://s3.example',
    bucket: 'game-backups',
    access_key: 'DEMO',
    secret_key: 'simulated',
    bytes_stored: 48_318_382_080,
    status: 'ok',
  })
  // Defaults that each webhook spreads first, so its own fields win: the last one replaces
  // `filter_type`, `retry` and `timeout`. Webhooks 9 and 14 share the one `filter` array, so it
  // should be replaced rather than changed in place.
  const hook = { filter: [], filter_type: 'server', headers: '{}', retry: true, timeout: 60 }
  agent.webhooks.push(
    {
      ...hook,
      id: 9,
      url: 'https://hooks.example/servers',
      event: 'server.started',
      category: 'server',
      headers: '{"X-Team":"night-shift"}',
      payload: '{"text":"{{server_name}} is up"}',
    },
    {
      ...hook,
      id: 12,
      event: 'server.stopped',
      category: 'server',
      filter: [server],
      url: 'https://discord.com/api/webhooks/1/demo',
      payload: '{"embeds":[{"title":"Server stopped","description":"{{server}} stopped: {{reason}}"}]}',
    },
    {
      ...hook,
      id: 14,
      url: 'https://audit.example/all',
      event: '*',
      category: '*',
      filter_type: '',
      payload: '{}',
      retry: false,
      timeout: 15,
    },
  )
  // Adds 26 deliveries from new to old, 3,000 seconds apart. The last, at `count` 25, has the id
  // 18,397 and lies 75,000 seconds back.
  for (let count = 0; count < 26; count++) {
    // Each multiple of three, 0 included, is a stop for webhook 12, which makes nine; the other 17
    // are starts for webhook 9. Both ids must exist above.
    const [event, webhook] = count % 3 ? ['server.started', 9] : ['server.stopped', 12]
    // True for 3, 14 and 25. The first is a stop and the others are starts, so both webhooks have
    // a failure to show.
    const failed = count % 11 === 3
    agent.webhookDeliveries.push({
      id: 18_422 - count,
      webhook,
      event,
      status: failed ? 'error' : 'success',
      date: now - count * 3_000,
      payload: `{"text":"${event}"}`,
      response: failed ? 'HTTP 503' : 'ok',
    })
  }
  // Runs out in a little over 104 days.
  agent.steam.accounts.push({ username: 'velmora_demo', region: 'DE', ready: true, expires: now + 9_000_000 })
  // Only the database is marked as running; the second application keeps the state that
  // `newApplication` gives it.
  const database = newApplication('players-db', 'mysql', 3306)
  database.details.state = 'instance.running'
  database.databases.push('players')
  agent.applications.push(database, newApplication('mission-files', 'vsftpd', 21))
}
