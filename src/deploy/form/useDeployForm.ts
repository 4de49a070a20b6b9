import { computed, onScopeDispose, ref, shallowRef } from 'vue'
import { agentIsAtLeast } from '@/core/access/permissions'
import { askAgent } from '@/core/asking/askAgent'
import { isRefused } from '@/core/asking/isRefused'
import { useLatest } from '@/core/asking/useLatest'
import { getConnection } from '@/core/connections/registry'
import { notify } from '@/core/notifications/notificationService'
import type { Failure } from '@/core/protocol/envelope'
import type { ServerRecord } from '@/core/protocol/servers'
import { evaluateWindowsInteractive, type InteractiveReadiness } from '@/core/servers/interactiveReadiness'
import { listServers } from '@/core/servers/listServers'
import { isSameName, separatorOf } from '@/core/servers/serverFiles'
import { isServerId } from '@/core/servers/serverNames'
import { useI18n } from '@/core/texts/texts'
import { PUBLIC_BRANCH } from '@/core/titles/branches'
import { requiresInteractiveProcess } from '@/core/titles/titles'
import {
  findOccupied,
  findPortFault,
  linkPorts,
  occupiedPorts,
  portRulesOf,
  proposePorts,
  type PortFault,
  type Ports,
} from './ports'

/**
 * How far a step is; without a state nothing was entered yet. A failed one has a fault of its own, or the agent could not
 * be asked.
 */
interface Check<Fault> {
  state?: 'checking' | 'done' | 'failed'
  fault?: Fault
  failure?: Failure
  /** The one that is occupied. */
  port?: number | null
}

const ID_PAUSE_MS = 1_500
const PORT_PAUSE_MS = 1_000
const noPorts: Ports = { game: null, query: null, rcon: null }

export type DeployForm = ReturnType<typeof useDeployForm>

/**
 * What a new server shall be, and whether the agent can make it so. From the first change of an id or a port until the
 * agent has been asked about it, the step counts as unfinished.
 */
export function useDeployForm(agent: string) {
  const { t } = useI18n()
  const isImport = ref(false)
  const title = ref<string | null>(null)
  const branch = ref(PUBLIC_BRANCH)
  const archive = ref<string | null>(null)
  const id = ref('')
  const ports = ref<Ports>(noPorts)
  const idCheck = shallowRef<Check<'format' | 'duplicate'>>({})
  const portCheck = shallowRef<Check<PortFault>>({})
  const ignoresPortWarnings = ref(false)
  const host = useInteractiveHost(agent, title)

  const askId = useLatest()
  const askPorts = useLatest()
  let idTimer: ReturnType<typeof setTimeout> | undefined
  let portTimer: ReturnType<typeof setTimeout> | undefined
  /** The ports were proposed for this id, or typed since: another check of the id leaves them as they are. */
  let hasPorts = false
  onScopeDispose(endChecks)

  const hasSource = computed(() => (isImport.value ? archive.value : title.value) !== null)
  const rules = computed(() => portRulesOf(title.value, getConnection(agent)?.systemInfo?.agent?.version))
  const isComplete = computed(
    () =>
      hasSource.value &&
      idCheck.value.state === 'done' &&
      portCheck.value.state === 'done' &&
      !host.isBlocking.value,
  )

  /** Ends every check that waits or runs. */
  function endChecks() {
    clearTimeout(idTimer)
    clearTimeout(portTimer)
    askId()
    askPorts()
  }

  function startAfresh() {
    endChecks()
    hasPorts = false
    id.value = ''
    ports.value = noPorts
    branch.value = PUBLIC_BRANCH
    idCheck.value = portCheck.value = {}
    ignoresPortWarnings.value = false
  }

  function selectTitle(chosen: string) {
    startAfresh()
    title.value = chosen
    void host.check()
  }

  /** What was entered stays: an id and its ports don't depend on the archive. */
  function selectArchive(name: string) {
    archive.value = name
    if (idCheck.value.state === 'checking') void checkId()
    else if (portCheck.value.state === 'checking') void checkPorts()
  }

  function changeMode(toImport: boolean) {
    startAfresh()
    isImport.value = toImport
    title.value = archive.value = null
    void host.check()
  }

  function changeId(text: string) {
    endChecks()
    hasPorts = false
    id.value = text
    idCheck.value = { state: 'checking' }
    idTimer = setTimeout(checkId, ID_PAUSE_MS)
  }

  /** Whoever may deploy needn't see what there is. Then the agent itself judges the id and the ports. */
  async function askServers(): Promise<{ servers: ServerRecord[]; failure?: Failure }> {
    const reply = await listServers(agent)
    if (reply.status === 'ok') return { servers: reply.servers ?? [] }
    return { servers: [], failure: isRefused(reply) ? undefined : reply }
  }

  async function checkId() {
    endChecks()
    const isLatest = askId()
    const chosen = id.value.trim()
    if (!isServerId(chosen)) {
      idCheck.value = { state: 'failed', fault: 'format' }
      return
    }
    idCheck.value = { state: 'checking' }
    const { servers, failure } = await askServers()
    if (!isLatest()) return
    if (failure) idCheck.value = { state: 'failed', failure }
    else if (servers.some(({ id }) => isSameName(String(id), chosen, separatorOf(agent))))
      idCheck.value = { state: 'failed', fault: 'duplicate' }
    else {
      idCheck.value = { state: 'done' }
      if (!hasPorts) allocatePorts(servers)
      else if (!ignoresPortWarnings.value) judgePorts(servers)
    }
  }

  function allocatePorts(servers: ServerRecord[]) {
    hasPorts = true
    ignoresPortWarnings.value = false
    ports.value = proposePorts(rules.value, occupied(servers)) ?? ports.value
    judgePorts(servers)
  }

  function changePort(kind: keyof Ports, port: number | null) {
    clearTimeout(portTimer)
    askPorts()
    hasPorts = true
    ports.value = linkPorts({ ...ports.value, [kind]: port }, rules.value)
    ignoresPortWarnings.value = false
    portCheck.value = { state: 'checking' }
    portTimer = setTimeout(checkPorts, PORT_PAUSE_MS)
  }

  async function checkPorts() {
    const isLatest = askPorts()
    portCheck.value = { state: 'checking' }
    const { servers, failure } = await askServers()
    if (!isLatest()) return
    if (failure) portCheck.value = { state: 'failed', failure }
    else judgePorts(servers)
  }

  function judgePorts(servers: ServerRecord[]) {
    const taken = occupied(servers)
    const fault = findPortFault(ports.value, rules.value, taken)
    const port = fault === 'occupied' ? findOccupied(ports.value, taken) : undefined
    portCheck.value = fault ? { state: 'failed', fault, port } : { state: 'done' }
  }

  const occupied = (servers: ServerRecord[]) => occupiedPorts(servers, getConnection(agent)?.port)

  /** Ports that are no ports can't be overridden. */
  function ignorePortWarnings() {
    if (!portCheck.value.fault || portCheck.value.fault === 'invalid') return
    ignoresPortWarnings.value = true
    portCheck.value = { state: 'done' }
    notify({ type: 'warning', title: t('ServerDeploy.messages.portWarningsIgnored') })
  }

  return {
    isImport,
    title,
    branch,
    archive,
    id,
    ports,
    rules,
    idCheck,
    portCheck,
    ignoresPortWarnings,
    host,
    hasSource,
    isComplete,
    selectTitle,
    selectArchive,
    changeMode,
    changeId,
    checkId,
    changePort,
    checkPorts,
    ignorePortWarnings,
  }
}

/** Some games need a signed-in user on a Windows host. */
function useInteractiveHost(agent: string, title: Readonly<{ value: string | null }>) {
  const { t } = useI18n()
  const readiness = shallowRef<InteractiveReadiness>()
  const failure = shallowRef<Failure>()
  const isIgnored = ref(false)
  const ask = useLatest()

  const isNeeded = computed(() => {
    const isWindows = getConnection(agent)?.systemInfo?.os?.family === 'windows'
    return isWindows && agentIsAtLeast('1.1.45', agent) && requiresInteractiveProcess(title.value)
  })
  const isBlocking = computed(() => isNeeded.value && !isIgnored.value && !readiness.value?.ready)

  /** For another title. */
  async function check() {
    const isLatest = ask()
    isIgnored.value = false
    readiness.value = failure.value = undefined
    if (!isNeeded.value) return
    const reply = await askAgent(agent, 'agent_check_windows_interactive_settings', {})
    if (!isLatest()) return
    if (reply.status === 'ok') readiness.value = evaluateWindowsInteractive(reply.parameters ?? {})
    else failure.value = reply
  }

  function ignore() {
    isIgnored.value = true
    notify({ type: 'warning', title: t('ServerDeploy.messages.interactiveWarningsIgnored') })
  }

  return { isNeeded, isBlocking, isIgnored, readiness, failure, check, ignore }
}
