/*
 * Answers requests about the simulated agent itself: its metrics, events, sessions, token, plugins
 * and configuration. Handlers take the request's parameters and a context with the agent, and what
 * they read or change lives on that agent, so this module keeps no state between requests. A
 * request that can't be met ends in a thrown `Refusal`. Configuration takes two steps: a write
 * replaces the stored text, and only a reload makes that text the applied one.
 */
import type { ActionDescription, AgentUpkeepActions } from '@/core/protocol/agentUpkeep'
import { actions, type ActionsOf } from './actions'
import type { SimulatedAgent } from './agent'
import { Refusal } from './refusal'
import { unixSeconds } from './server'
import { newPassword } from './users'

/** What `list_actions` tells of the parameters; the other actions are listed without. */
const descriptions: Record<string, ActionDescription> = {
  server: { required_parameters: { server: 'string' } },
  server_start: { required_parameters: { server: 'string' } },
  server_stop: { required_parameters: { server: 'string' } },
  query_backups: {
    required_parameters: { server: 'string', count: 'int' },
    optional_parameters: { from: 'string', location: 'string' },
  },
  user_give_roles: { required_parameters: { username: 'string', roles: 'list[string]' } },
  enable_stdout: { required_parameters: { enable: 'bool' } },
}

/** What the maker offers at the moment. */
const PLUGIN_VERSION = '1.4.0'

export const agentUpkeepActions: ActionsOf<AgentUpkeepActions> = {
  // A day counts as 1440 entries, taken from the end, so the history has to keep its newest entry
  // last. Two days give the last 2880; a shorter history comes back whole.
  agent_metrics: ({ days }, { agent }) => ({
    parameters: { metrics: agent.host.history.slice(-days * 1440) },
  }),

  agent_statistics: (_, { agent }) => ({
    parameters: {
      statistics: {
        servers: {
          running: agent.servers.filter(server => server.isRunning).length,
          total: agent.servers.length,
        },
      },
    },
  }),

  query_agent_events({ count, search = '', level, source = '', code = '', from }, { agent }) {
    // A filter that is left out lets every event pass. Only `search` ignores case; `source` and
    // `code` must match as written.
    const matching = agent.events.filter(
      event =>
        (event.message ?? '').toLowerCase().includes(search.toLowerCase()) &&
        (!level || level.includes(event.level ?? '')) &&
        (event.source ?? '').includes(source) &&
        (event.code ?? '').includes(code),
    )
    // The cursor is a position in the filtered list, sent as text. With 120 matches and a count of
    // 50, `to` is '50', then '100', then null, so a client has to repeat the same filters for each
    // page.
    const start = Number(from ?? 0)
    const end = start + count
    return {
      parameters: {
        events: matching.slice(start, end),
        data: { total_count: matching.length, to: end < matching.length ? String(end) : null },
      },
    }
  },

  query_downloader_log: ({ count }, { agent }) => ({
    parameters: {
      downloads: agent.downloads.log.slice(0, count),
      data: { total_count: agent.downloads.log.length },
    },
  }),

  list_sessions: (_, { agent }) => ({
    parameters: {
      sessions: [...agent.sessions].map(({ id, user, ip }) => ({ session_id: id, username: user.name, ip })),
    },
  }),

  // The names come from the table of actions itself, so a new action is listed even if
  // `descriptions` has no entry for it.
  list_actions: () => ({
    parameters: {
      actions: Object.fromEntries(Object.keys(actions).map(name => [name, descriptions[name] ?? {}])),
    },
  }),

  dns_config: () => ({ parameters: { dns_config: { ipv4: ['192.0.2.53'], ipv6: ['2001:db8::53'] } } }),

  dns_resolve({ hostname, type }) {
    if (!hostname.includes('.')) throw new Refusal('dns-error', `"${hostname}" is unknown`)
    const resolved = { A: ['192.0.2.80'], AAAA: ['2001:db8::80'], CNAME: [`www.${hostname}`] }
    return { parameters: { resolved: resolved[type] } }
  },

  system_command({ single_line_command }, { agent, session }) {
    if (session.user.name !== 'root') throw new Refusal('permission-denied', 'Only root runs commands')
    // Nothing runs here: the agent knows what a few commands print.
    const stdout = agent.host.commands[single_line_command]
    // The whole line is the key, arguments included. Comparing with undefined lets a command that
    // prints nothing still succeed; 127 is the exit code shells use for an unknown command.
    if (stdout !== undefined) return { parameters: { stdout, stderr: '', exit_code: 0 } }
    return { parameters: { stdout: '', stderr: `${single_line_command}: not found\n`, exit_code: 127 } }
  },

  mcp_token_status: (_, { agent }) => ({
    parameters: agent.mcpToken
      ? { configured: true, prefix: agent.mcpToken.prefix, created_at: agent.mcpToken.createdAt }
      : { configured: false },
  }),

  mcp_token_generate(_, { agent }) {
    if (agent.mcpToken) throw new Refusal('mcp-error', 'A token already exists')
    return { parameters: newMcpToken(agent) }
  },

  mcp_token_rotate(_, { agent }) {
    if (!agent.mcpToken) throw new Refusal('mcp-error', 'There is no token')
    return { parameters: newMcpToken(agent) }
  },

  mcp_token_disable(_, { agent }) {
    // Succeeds without a token too, whereas `mcp_token_rotate` refuses then.
    agent.mcpToken = undefined
  },

  list_plugins: (_, { agent }) => ({ plugins: agent.plugins }),

  async plugin_download({ plugin }, { agent }) {
    await agent.work()
    const known = agent.plugins.find(({ name }) => name === plugin)
    // Has to be worked out before the version is overwritten below. A plugin that is new here has
    // no version, which differs as well, so it counts as updated.
    const updated = known?.version !== PLUGIN_VERSION
    if (known) known.version = PLUGIN_VERSION
    else agent.plugins.push({ name: plugin, version: PLUGIN_VERSION, details: {} })
    return { parameters: { version: PLUGIN_VERSION, updated, filename: plugin } }
  },

  agent_config_read: (_, { agent }) => ({
    parameters: { contents: agent.config.stored, path: 'config.toml' },
  }),

  agent_config_write({ contents }, { agent }) {
    const broken = contents.split('\n').findIndex(line => !/^\s*($|#|\[[\w.]+\]|[\w.]+\s*=\s*\S)/.test(line))
    if (broken >= 0) throw new Refusal('config-error', `Line ${broken + 1} can't be read`)
    agent.config.stored = contents
    return { parameters: { backup: 'config.toml.bak' } }
  },

  agent_config_reload(_, { agent }) {
    // Both texts are taken before `applied` is overwritten; otherwise the new port would be
    // compared with itself. The values are compared as text, and a port missing from both counts
    // as unchanged.
    const { stored, applied } = agent.config
    const portOf = (contents: string) => /^port\s*=\s*(.*)$/m.exec(contents)?.[1]
    agent.config.applied = stored
    return { parameters: { restart_required: portOf(stored) === portOf(applied) ? [] : ['port'] } }
  },
}

/**
 * The full token exists only in the answer: the agent keeps the first eight characters, `mcp_` and
 * four more, and the time. A second call replaces that record, so the callers check first whether
 * one exists.
 */
function newMcpToken(agent: SimulatedAgent) {
  const token = `mcp_${newPassword()}`
  agent.mcpToken = { prefix: token.slice(0, 8), createdAt: unixSeconds(new Date()) }
  return { token, prefix: agent.mcpToken.prefix }
}
