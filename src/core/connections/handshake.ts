import { isAgentVersionAtLeast } from '@/core/access/versions'
import { askAgent } from '@/core/asking/askAgent'
import { isPlainObject } from '@/core/values/isPlainObject'
import type { AgentHealth, SystemInfo } from '@/core/protocol/host'
import { useSettingsStore } from '@/core/stores/settings'
import { lookUpIpData } from './hostFacts'
import type { AgentConnection } from './registry'
import { forgetRefusedSignIns, noteRefusedSignIn } from './signInPatience'

const INSTALLATION_DETAILS_SINCE = '1.1.26'

/** Signs in over a socket that has just opened, then asks what every screen wants to know about the agent. */
export async function signIn(record: AgentConnection, socket: WebSocket): Promise<void> {
  const agent = record.name
  /** A socket that closed or was replaced meanwhile has nothing more to say. */
  const isOver = () => record.websocket !== socket

  const whoami = await askAgent(agent, 'whoami')
  if (isOver()) return
  if (whoami.status !== 'ok') {
    record.reachabilityReason = 'session_rejected'
    noteRefusedSignIn(agent, Date.now())
    socket.close()
    return
  }
  const { permissions, server_permissions, username } = whoami.parameters ?? {}
  record.permissions = permissions
  record.server_permissions = isPlainObject(server_permissions) ? server_permissions : undefined
  if (username) record.username = username

  const info = await askAgent(agent, 'request_system_info', undefined, 30_000)
  if (isOver()) return
  if (info.status === 'ok') {
    record.systemInfo = systemInfoOf(info)
    if (isAgentVersionAtLeast(info.agent?.version, INSTALLATION_DETAILS_SINCE)) {
      await askInstallationDetails(record)
      if (isOver()) return
    }
  }

  const health = await askAgent(agent, 'request_agent_health')
  if (isOver()) return
  if (health.status === 'ok') record.systemHealth = healthOf(health)

  record.isAuthenticated = true
  record.reachabilityReason = undefined
  record.authProbeFailed = false
  forgetRefusedSignIns(agent)
  void lookUpIpData(record)

  const mayEnableStdout = permissions?.some(key => key === '*' || key === 'agent.enable_stdout')
  const wantsStdout = useSettingsStore().settings.advanced.enableStdout === true
  if (mayEnableStdout && wantsStdout) await askAgent(agent, 'enable_stdout', { enable: true })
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
  agent,
  cpu,
  disk,
  memory,
  os,
  system,
})

export const healthOf = ({ agent, system }: AgentHealth): AgentHealth => ({ agent, system })
