import { computed, ref } from 'vue'
import { askAgent } from '@/core/asking/askAgent'
import { reasonOf } from '@/core/asking/reasonOf'
import { useBusy } from '@/core/asking/useBusy'
import { useRepeats } from '@/core/asking/useRepeats'
import { useLeaveGuard } from '@/core/editing/leaveGuard'
import { notify } from '@/core/notifications/notificationService'
import type { Answer, Failure } from '@/core/protocol/envelope'
import { aboutAgent } from '@/core/servers/about'
import type { TextKey } from '@/core/texts/keys'
import { translate } from '@/core/texts/texts'

type Change = 'generate' | 'rotate' | 'disable'

const changes = {
  generate: {
    action: 'mcp_token_generate',
    done: 'AgentAccount.mcp.createdNotice',
    failed: 'AgentAccount.mcp.generateFailed',
  },
  rotate: {
    action: 'mcp_token_rotate',
    done: 'AgentAccount.mcp.rotatedNotice',
    failed: 'AgentAccount.mcp.rotateFailed',
  },
  disable: {
    action: 'mcp_token_disable',
    done: 'AgentAccount.mcp.disabledNotice',
    failed: 'AgentAccount.mcp.disableFailed',
  },
} as const satisfies Record<Change, { action: string; done: TextKey; failed: TextKey }>

const NO_TOKEN = { configured: false, prefix: '', createdAt: undefined as number | undefined }

/** The token with which the operator's programs call an agent. The secret lives as long as whoever shows it. */
export function useMcpToken(agent: string) {
  const status = ref({ ...NO_TOKEN })
  const secret = ref<string>()
  /** Why a change failed, or that nobody knows whether it was made. */
  const problem = ref<{ text: string; isDoubt?: boolean }>()
  const isLoading = ref(false)
  const isTurnedOff = ref(false)
  const { busy, run } = useBusy<Change>()
  const mayClose = useLeaveGuard(
    () => secret.value !== undefined || busy.value === 'generate' || busy.value === 'rotate',
    'AgentAccount.mcp.leaveWarning',
    'AgentAccount.mcp.title',
  )
  /** A change that waits for the operator's word. */
  const question = ref<'rotate' | 'disable'>()

  const repeats = useRepeats()

  async function load() {
    isLoading.value = true
    const failure = await readStatus()
    isLoading.value = false
    repeats.noteReply(failure ?? { status: 'ok' }, load)
    if (failure) fail('AgentAccount.mcp.statusFailed', failure)
    else problem.value = undefined
  }

  async function readStatus(): Promise<Failure | undefined> {
    const reply = await askAgent(agent, 'mcp_token_status')
    if (reply.status !== 'ok') return reply
    const { configured, prefix, created_at: createdAt } = reply.parameters ?? {}
    status.value = {
      configured: configured === true,
      prefix: prefix ?? '',
      createdAt: createdAt && createdAt > 0 ? createdAt : undefined,
    }
    return undefined
  }

  function fail(key: TextKey, reply: Failure) {
    const reason = reasonOf(reply)
    if (/mcp disabled/i.test(reason)) {
      isTurnedOff.value = true
      status.value = { ...NO_TOKEN }
      secret.value = problem.value = question.value = undefined
      return
    }
    if (/already exists/i.test(reason)) status.value.configured = true
    problem.value = reply.mayBeDone
      ? { text: reason, isDoubt: true }
      : { text: translate(key, { error: reason }) }
    if (reply.mayBeDone) void readStatus()
  }

  function ask(change: 'rotate' | 'disable') {
    problem.value = undefined
    question.value = change
  }

  const carryOut = (change: Change) =>
    run(change, async () => {
      const { action, done, failed } = changes[change]
      problem.value = question.value = undefined
      repeats.stop()
      const reply: Answer<'mcp_token_generate'> = await askAgent(agent, action)
      if (reply.status === 'ok') {
        const hasToken = change !== 'disable'
        secret.value = hasToken ? reply.parameters?.token : undefined
        status.value = hasToken
          ? { configured: true, prefix: reply.parameters?.prefix ?? '', createdAt: undefined }
          : { ...NO_TOKEN }
        notify({ type: 'success', about: aboutAgent(agent), title: translate(done) })
        await readStatus() // adds the time; without an answer the change stands all the same
      } else fail(failed, reply)
    })

  void load()

  return {
    status,
    secret,
    problem,
    isLoading: computed(() => isLoading.value && !busy.value),
    isTurnedOff,
    busy,
    question,
    ask,
    carryOut,
    /** Asks before a token goes that nobody can read again. */
    mayClose,
  }
}
