import { isAgentVersionAtLeast } from '../access/versions'
import { askAgent } from '../asking/askAgent'
import { isRefused } from '../asking/isRefused'
import { writeExactJson } from '../values/exactNumbers'
import { isPlainObject } from '../values/isPlainObject'
import type { Failure } from '../protocol/envelope'
import type { AgentHealth, SystemInfo } from '../protocol/host'
import { useSettingsStore } from '../stores/settings'
import { lookUpIpData } from './hostFacts'
import { probeAgentStatus } from './probes'
import type { AgentConnection, ReachabilityReason } from './registry'
import { forgetRefusedSignIns } from './signInPatience'

const INSTALLATION_DETAILS_SINCE = '1.1.26'

/**
 * Signs in over a socket that has just opened, then asks what every screen wants to know about the agent. Answers why
 * it came to nothing.
 */
export async function signIn(
  record: AgentConnection,
  socket: WebSocket,
): Promise<ReachabilityReason | undefined> {
  const agent = record.name
  /** A socket that closed or was replaced meanwhile has nothing more to say. */
  const isOver = () => record.websocket !== socket
  /** The figures of a host may hang, as with a network drive that is gone, while its agent answers everything else. */
  const isFrozen = async (figures: Failure | { status: 'ok' }) =>
    hasExpired(figures) && hasExpired(await askAgent(agent, 'whoami'))

  const whoami = await askAgent(agent, 'whoami')
  if (isOver()) return undefined
  if (whoami.status !== 'ok') return whoami.error === 'expired' ? 'unanswered' : 'session_rejected'
  const { permissions, server_permissions, username } = whoami.parameters ?? {}
  record.permissions = permissions
  record.server_permissions = isPlainObject(server_permissions) ? server_permissions : undefined
  if (username) record.username = username

  const info = await askAgent(agent, 'request_system_info', undefined, 30_000)
  if (isOver()) return undefined
  if (await isFrozen(info)) return 'unanswered'
  record.isHostHidden = info.status === 'error' && isRefused(info)
  const facts = systemInfoOf(info.status === 'ok' ? info : await readPublicFacts(record))
  if (isOver()) return undefined
  record.systemInfo = facts
  if (isAgentVersionAtLeast(facts.agent?.version, INSTALLATION_DETAILS_SINCE)) {
    await askInstallationDetails(record)
    if (isOver()) return undefined
  }

  const health = await askAgent(agent, 'request_agent_health')
  if (isOver()) return undefined
  if (await isFrozen(health)) return 'unanswered'
  if (health.status === 'ok') record.systemHealth = healthOf(health)
  record.isHealthHidden = health.status === 'error' && isRefused(health)

  record.isAuthenticated = true
  record.availability = 'connected'
  record.reachabilityReason = record.signInFailure = undefined
  forgetRefusedSignIns(agent)
  void lookUpIpData(record)

  const mayEnableStdout = permissions?.some(key => key === '*' || key === 'agent.enable_stdout')
  const wantsStdout = useSettingsStore().settings.advanced.enableStdout === true
  if (mayEnableStdout && wantsStdout) await askAgent(agent, 'enable_stdout', { enable: true })
  return undefined
}

const hasExpired = (reply: Failure | { status: 'ok' }) =>
  reply.status === 'error' && reply.error === 'expired'

/**
 * Anybody may read the version of an agent, and it decides what the screens offer. What else is known of its host stays,
 * also what has come late; for a user who may not see the host, that is only its system.
 */
async function readPublicFacts(record: AgentConnection): Promise<SystemInfo> {
  const { payload = record.agentStatus } = await probeAgentStatus(record.statusURL)
  const { systemInfo, isHostHidden } = record
  const version = payload?.agent?.version ?? systemInfo?.agent?.version
  if (!isHostHidden) return { ...systemInfo, agent: { ...systemInfo?.agent, version } }
  const { family } = systemInfo?.os ?? {}
  return { agent: { version }, ...(family && { os: { family } }) }
}

async function askInstallationDetails(record: AgentConnection) {
  const reply = await askAgent(record.name, 'proxy', { action: 'installation_details', parameters: {} })
  if (reply.status !== 'ok') {
    console.warn(`[${record.name}] installation_details request failed:`, reply.error)
  } else if (!reply.installation) {
    console.warn(`[${record.name}] installation_details: missing installation in response`)
  } else {
    record.installationDetails = reply.installation
  }
}

export const systemInfoOf = ({ agent, cpu, disk, memory, os, system }: SystemInfo): SystemInfo => ({
  agent: withTexts(agent),
  cpu,
  disk,
  memory,
  os: withTexts(os),
  system: withTexts(system),
})

/**
 * Screens take these facts for short texts. Anything else would end or halt them, and with the agent's card the way to
 * remove it.
 */
function withTexts<Facts extends object>(facts?: Facts) {
  if (!isPlainObject(facts)) return undefined
  const write = (value: unknown) =>
    (typeof value === 'string' ? value : writeExactJson(value ?? undefined))?.slice(0, 1_000)
  return Object.fromEntries(Object.entries(facts).map(([name, value]) => [name, write(value)])) as Facts
}

export const healthOf = ({ agent, system }: AgentHealth): AgentHealth => ({ agent, system })
