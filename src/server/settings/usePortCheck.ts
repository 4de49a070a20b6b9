import { computed, onScopeDispose, reactive, ref, type Ref } from 'vue'
import type { ServerProcess } from '@/core/protocol/servers'
import { listServers } from '@/core/servers/listServers'
import type { LinkedPorts } from '@/core/servers/ports'
import type { TextKey } from '@/core/texts/keys'
import { effectiveProcessPorts, findPortFault, isPortTaken } from './serverPorts'

const REST_MS = 1_000

/** Checks ports while they are typed, and those that weren't yet before they are saved. */
export function usePortCheck(
  agent: string,
  server: string,
  process: Readonly<Ref<ServerProcess | undefined>>,
  linked: () => LinkedPorts | undefined,
) {
  const portErrors = reactive<Record<string, TextKey>>({})
  const ignorePortWarnings = ref(false)
  const unchecked = new Set<string>()
  const checks = new Set<Promise<void>>()
  let timer: ReturnType<typeof setTimeout> | undefined
  onScopeDispose(() => clearTimeout(timer))

  const ports = () => effectiveProcessPorts(process.value?.ports, linked())

  function onPortChanged(name: string) {
    ignorePortWarnings.value = false
    unchecked.add(name)
    clearTimeout(timer)
    timer = setTimeout(checkOpen, REST_MS)
  }

  /** What had an error may be right by now, because another port has changed. */
  const checkOpen = () => new Set([...unchecked, ...Object.keys(portErrors)]).forEach(validatePortList)

  function validatePortList(name: string) {
    unchecked.delete(name)
    const check = judge(name).finally(() => checks.delete(check))
    checks.add(check)
  }

  async function judge(name: string) {
    const now = ports()
    const fault = findPortFault(name, now, linked()) ?? (await findTaken(name, now))
    if (unchecked.has(name)) return // typed on meanwhile
    if (fault) portErrors[name] = fault
    else delete portErrors[name]
  }

  async function findTaken(name: string, now: ReturnType<typeof ports>): Promise<TextKey | undefined> {
    const reply = await listServers(agent)
    const others = reply.status === 'ok' ? (reply.servers ?? []) : []
    const isTaken = isPortTaken(
      name,
      now,
      others.filter(({ id }) => String(id) !== server),
      linked(),
    )
    return isTaken ? 'ServerSettings.errors.portOccupiedByOtherServer' : undefined
  }

  return {
    portErrors,
    ignorePortWarnings,
    hasPortErrors: computed(() => Object.keys(portErrors).length > 0),
    onPortChanged,
    /** Before a save: also waits for what the agent is still asked about. */
    async checkRest() {
      clearTimeout(timer)
      checkOpen()
      await Promise.all(checks)
    },
  }
}
