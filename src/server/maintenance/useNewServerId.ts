import { computed, ref, watch } from 'vue'
import { askAgent } from '@/core/asking/askAgent'
import { reasonOf } from '@/core/asking/reasonOf'
import { notify } from '@/core/notifications/notificationService'
import { aboutServer } from '@/core/servers/about'
import { useI18n } from '@/core/texts/texts'
import { serverIdIssue } from './serverIds'
import { useMaintenance } from './useMaintenance'

const LOOK_UP_MS = 30_000

type Allocation = { state: 'free' | 'taken' | 'mistyped' } | { state: 'unknown'; error: string }

/** A typed id for the server or its copy: judged at once on the screen, and by the agent before anything happens. */
export function useNewServerId(known: { value: string[] }) {
  const { t } = useI18n()
  const { agent, server, isWindows } = useMaintenance()
  const about = aboutServer(agent, server)

  const typed = ref('')
  const isChecking = ref(false)
  /** The agent said so; what it lists may be older. */
  const isAllocated = ref(false)
  watch(typed, () => (isAllocated.value = false))

  const id = computed(() => typed.value.trim())
  const issueOf = (text: string) => serverIdIssue(text, server, known.value, isWindows.value)
  const issue = computed(() => issueOf(typed.value) ?? (isAllocated.value ? 'taken' : undefined))
  const line = computed(() => {
    if (isChecking.value) return t('ServerMaintenance.messages.idChecking')
    if (issue.value === 'format') return t('ServerMaintenance.messages.idInvalid')
    if (issue.value === 'unchanged') return t('ServerMaintenance.messages.idUnchanged')
    return issue.value === 'taken' ? t('ServerMaintenance.messages.idExists', { id: id.value }) : undefined
  })

  async function lookupIdentityAllocation(wanted: string): Promise<Allocation> {
    const listed = await askAgent(agent, 'servers', {}, LOOK_UP_MS)
    const records = listed.status === 'ok' ? listed.servers : undefined
    if (records) known.value = records.map(({ id }) => String(id ?? '').trim()).filter(Boolean)
    const found = issueOf(wanted)
    if (found) return { state: found === 'taken' ? 'taken' : 'mistyped' }
    if (!records) return { state: 'unknown', error: 'Could not read the servers on this agent' }

    const reply = await askAgent(agent, 'server', { server: wanted }, LOOK_UP_MS)
    if (reply.status === 'ok') return { state: 'taken' }
    return reply.error === 'unknown-server' ? { state: 'free' } : { state: 'unknown', error: reasonOf(reply) }
  }

  /** Whether the agent has no such server; says why not. */
  async function isFree(wanted: string) {
    const allocation = await lookupIdentityAllocation(wanted)
    if (allocation.state === 'free') return true
    if (allocation.state === 'taken') {
      isAllocated.value = true
      notify({ type: 'error', about, title: t('ServerMaintenance.messages.idExists', { id: wanted }) })
    } else if (allocation.state === 'unknown') {
      const { error } = allocation
      notify({
        type: 'error',
        about,
        title: t('ServerMaintenance.messages.idCheckFailed', { id: wanted, error }),
      })
    }
    return false
  }

  /** The first check, while the page can still be used. */
  async function check(wanted: string) {
    isChecking.value = true
    const free = await isFree(wanted)
    isChecking.value = false
    return free && id.value === wanted
  }

  return { typed, id, issue, line, isChecking, isFree, check }
}
