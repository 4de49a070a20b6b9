/*
 * Runs four tests against a server and exposes their progress as reactive steps for a view.
 * `startDiagnosis` builds fresh steps and runs the procedures strictly in turn, handing each a
 * `write` function that appends messages to its step while it works. The verdict a procedure
 * returns becomes the step's result. Once the owning scope is disposed, `isGone` stops the polling
 * loops and keeps further procedures from starting.
 */
import { onScopeDispose, ref } from 'vue'
import { askAgent } from '@/core/asking/askAgent'
import { reasonOf } from '@/core/asking/reasonOf'
import type { Failure } from '@/core/protocol/envelope'
import type { ServerRecord } from '@/core/protocol/servers'
import { translate as t } from '@/core/texts/texts'
import { formatBytes } from '@/core/values/bytes'
import { writeExactJson } from '@/core/values/exactNumbers'
import { MINUTE, pause } from '@/core/values/time'
import { publicAddressOf, queryServerList } from '../launcher/askServerList'
import type { LauncherReply } from '../launcher/launcherReply'
import { isReachableFromOutside } from './outsideAddress'
import { countLines, findRconAnswers } from './rconAnswers'

/**
 * 'default' marks a step without a verdict yet, and a message that only reports progress.
 */
export type Verdict = 'default' | 'success' | 'warning' | 'error'

interface DiagnosisStep {
  id: number
  name: string
  result: Verdict
  details: { message: string; result: Verdict }[]
  completed: boolean
  loading: boolean
}

/**
 * With the pause before each poll, 60 polls of 1,100 ms watch the server for at least 66 s.
 */
const POLLS = 60
const POLL_MS = 1_100
const PAUSE_MS = 500
const A2S_ROUNDS = 3
/** Larger answers don't fit into one packet, and some networks lose the rest. */
const RULES_LIMIT = 1_450
/** So far the host's clock may be behind the operator's. */
const CLOCKS_APART_MS = 10 * MINUTE

type Write = (message: string, result?: Verdict) => void

/** Four tests of a running DayZ server, one after the other. */
export function useDiagnosis(agent: string, server: string, record: () => ServerRecord) {
  // Looked at between requests only: one that is already under way isn't cancelled.
  let isGone = false
  onScopeDispose(() => (isGone = true))

  const failed = (write: Write, failure: Failure): Verdict => {
    write(reasonOf(failure), 'error')
    return 'error'
  }

  // Any state other than running, or a new start time, ends the watch at once with a warning.
  // Failed polls alone don't end it.
  async function observeStability(write: Write): Promise<Verdict> {
    write(t('specialized.troubleshooter.dayz.monitoring_state'))
    // Taken once before the loop, because `record()` may return a newer start later and would then
    // hide a restart.
    const startedAt = record().runtime_since
    let last: Failure | undefined
    for (let poll = 0; poll < POLLS && !isGone; poll++) {
      await pause(POLL_MS)
      const reply = await askAgent(agent, 'server', { server })
      // A good reply clears an earlier failure, so only a failure of the last poll counts after
      // the loop.
      last = reply.status === 'ok' ? undefined : reply
      const seen = reply.status === 'ok' ? reply.server : undefined
      // A reply without a start time isn't taken for a restart.
      const isRestarted = !!seen?.runtime_since && seen.runtime_since !== startedAt
      if (seen && (seen.state !== 'server.running' || isRestarted)) {
        write(t('specialized.troubleshooter.dayz.state_changed'), 'warning')
        return 'warning'
      }
    }
    if (last) return failed(write, last)
    write(t('specialized.troubleshooter.dayz.server_stable'), 'success')
    return 'success'
  }

  // Sends three queries in each of three rounds, nine in all. A single failure among them makes
  // the verdict an error, while an oversized answer only adds a warning message.
  async function verifyA2S(write: Write): Promise<Verdict> {
    write(t('specialized.troubleshooter.dayz.querying_a2s'))
    const count = { fail: 0, success: 0 }
    let isLarge = false
    for (let round = 0; round < A2S_ROUNDS && !isGone; round++) {
      await pause(PAUSE_MS)
      for (const query of ['server_info', 'rules_info', 'player_info'] as const) {
        const reply = await askAgent(agent, 'server_a2s', { server, query })
        count[reply.status === 'ok' ? 'success' : 'fail']++
        // Once a large answer was seen, later ones are skipped, so the warning appears at most
        // once.
        if (reply.status !== 'ok' || query !== 'rules_info' || isLarge) continue
        // The length of the rules as JSON text serves as the measure: 1,450 passes, 1,451 warns.
        const { length } = writeExactJson(reply.parameters?.response?.Rules ?? {})
        isLarge = length > RULES_LIMIT
        const size = formatBytes(length)
        if (isLarge) write(t('specialized.troubleshooter.dayz.a2s_response_large', { size }), 'warning')
      }
    }
    const result = count.fail ? 'error' : 'success'
    write(t('specialized.troubleshooter.dayz.a2s_responding', count), result)
    return result
  }

  async function verifyRCon(write: Write): Promise<Verdict> {
    write(t('specialized.troubleshooter.dayz.querying_rcon'))
    // In seconds, ten minutes back. The log may therefore hold entries of earlier runs, which
    // `findRconAnswers` has to leave out.
    const since = (Date.now() - CLOCKS_APART_MS) / 1_000
    const sent = []
    // Sent one after the other, since the answers are matched to the commands by their order in
    // the log.
    for (const payload of ['version', 'commands'])
      sent.push(await askAgent(agent, 'server_rcon_send', { server, payload }))
    // One command that got through is enough to go on and read the log.
    if (sent.every(({ status }) => status === 'error')) {
      write(t('specialized.troubleshooter.dayz.rcon_test_failed'), 'error')
      return 'error'
    }
    await pause(PAUSE_MS) // the game answers on a way of its own
    const reply = await askAgent(agent, 'server_rcon_read', { server, since })
    if (reply.status !== 'ok') {
      write(t('specialized.troubleshooter.dayz.rcon_retrieve_failed'), 'error')
      return 'error'
    }

    const found = new Map<string, string>()
    // If "version" surely wasn't sent, the search starts at the newest "commands"; otherwise an
    // older "version" in the log could pass for this run's.
    const first = sent[0]?.status === 'ok' || sent[0]?.mayBeDone ? 'version' : 'commands'
    for (const { command, answer } of findRconAnswers(reply.parameters?.rcon_logs ?? [], first)) {
      await pause(PAUSE_MS)
      found.set(command, answer)
      write(
        command === 'version'
          ? `RCon version v${answer}`
          : `Received command list (${countLines(answer)} commands)`,
      )
    }
    // An empty answer counts as none, so both commands need a text.
    if (found.get('version') && found.get('commands')) {
      write('RCon fully functional', 'success')
      return 'success'
    }
    write('Incorrectly received/parsed RCon results', 'error')
    return 'warning'
  }

  async function verifyExternal(write: Write): Promise<Verdict> {
    write('Querying DZSALauncher API...')
    const { ip, ports } = record().process ?? {}
    const address = isReachableFromOutside(ip) ? ip : publicAddressOf(agent)
    if (!address || !ports?.query) {
      write(t('ServerViewBase.dzsaQuery.missingPrereq'), 'error')
      return 'error'
    }
    const { httpStatus, payload, failure } = await queryServerList(address, ports.query)
    if (httpStatus !== undefined) write('Evaluating response...')
    if (failure) {
      write('DZSALauncher query resulted in an error', 'error')
      // A response with a status other than 200 is only a warning. No status at all, or a failure
      // despite 200, is an error.
      return httpStatus !== undefined && httpStatus !== 200 ? 'warning' : 'error'
    }
    const { status, error } = payload as LauncherReply
    if (status === 0) {
      write('DZSALauncher verified', 'success')
      return 'success'
    }
    write(`DZSALauncher responded with an error: ${error}`, 'warning')
    // Only this exact text is held against the server's reachability; other launcher errors stay a
    // warning.
    if (error !== 'Timeout has occurred') return 'warning'
    write('Server is not externally queryable! Revise provider level firewall rules.', 'error')
    return 'error'
  }

  // The order here is the order of both running and display; the ids count from 1.
  const procedures = [
    { name: 'Observe server stability', run: observeStability },
    { name: 'Verify A2S interface', run: verifyA2S },
    { name: 'Verify RCon interface', run: verifyRCon },
    { name: 'External reachability', run: verifyExternal },
  ]
  // New objects on each call, so a repeated diagnosis doesn't start with the messages of the one
  // before.
  const freshSteps = () =>
    procedures.map(({ name }, place): DiagnosisStep => ({
      id: place + 1,
      name,
      result: 'default',
      details: [],
      completed: false,
      loading: false,
    }))

  const steps = ref(freshSteps())
  const diagnosisInProgress = ref(false)
  const wasInitiatedOnce = ref(false)

  async function startDiagnosis() {
    wasInitiatedOnce.value = diagnosisInProgress.value = true
    steps.value = freshSteps()
    for (const [place, { run }] of procedures.entries()) {
      if (isGone) return
      // Fetched through the ref to get the reactive proxy; changes to the plain object would not
      // update the view.
      const step = steps.value[place]!
      step.loading = true
      step.result = await run((message, result = 'default') => step.details.push({ message, result }))
      step.loading = false
      step.completed = true
    }
    await pause(1_000)
    diagnosisInProgress.value = false
  }

  return { steps, diagnosisInProgress, wasInitiatedOnce, startDiagnosis }
}
