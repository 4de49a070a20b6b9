import { computed, ref, shallowRef } from 'vue'
import { askAgent } from '@/core/asking/askAgent'
import { reasonOf } from '@/core/asking/reasonOf'
import { useBusy } from '@/core/asking/useBusy'
import { useLatest } from '@/core/asking/useLatest'
import { isPassing, useRepeats } from '@/core/asking/useRepeats'
import { useReread } from '@/core/asking/useReread'
import { notify } from '@/core/notifications/notificationService'
import { tellFailure } from '@/core/notifications/notifyFailure'
import type { Answer, Failure } from '@/core/protocol/envelope'
import { aboutAgent } from '@/core/servers/about'
import { translate } from '@/core/texts/texts'
import { MINUTE } from '@/core/values/time'
import { interpretSteamReply, type SteamAuthOutcome } from './steamReply'

/** Steam waits that long for the operator to approve the login in its app. */
const SIGN_IN_MS = 250_000

const emptyForm = () => ({ username: '', password: '', two_factor_code: '', auth_code: '' })

/** The Steam account with which an agent downloads, and how the operator signs it in and out. */
export function useSteamAccount(agent: string) {
  /** Undefined until the agent has answered. */
  const outcome = shallowRef<SteamAuthOutcome>()
  /** Why the last attempt failed. */
  const failure = ref('')
  const form = ref(emptyForm())
  const isFormOpen = ref(false)
  const test = shallowRef<{ isPassed: boolean; text: string }>()
  const { busy, run } = useBusy<'status' | 'authorize' | 'forget' | 'test'>()
  const about = aboutAgent(agent)
  const begin = useLatest()
  const repeats = useRepeats()
  /** The agent may have signed in and not been heard: the next status is its answer. */
  let isAnswerLost = false

  const questionOf = (found?: SteamAuthOutcome) => (found?.state === 'challenge' ? found.needs : undefined)
  const challenge = computed(() => questionOf(outcome.value))

  /**
   * Says whether the answer told anything about the account. A late status leaves the form alone in which somebody types,
   * and its fields, which would go with another question. While Steam waits for its app, nobody does.
   */
  function take(reply: Answer<'steam_status' | 'steam_authorize'>) {
    const found = interpretSteamReply(reply)
    const isFilledIn = isFormOpen.value && challenge.value !== 'device_confirmation'
    const isTyping = isFilledIn && busy.value !== 'authorize' && !isAnswerLost
    if (isTyping && questionOf(found) !== challenge.value) return !!found
    if (!found) {
      failure.value = steamReason(reply)
      // Steam's question is gone with it, so the operator begins anew. An agent that wasn't heard has refused nothing.
      const isUnheard = reply.status === 'error' && isPassing(reply)
      if (challenge.value && !isUnheard) outcome.value = undefined
      return false
    }
    outcome.value = found
    failure.value = ''
    if (isTyping) return true
    const isOpenAgain = isAnswerLost && isFormOpen.value && found.state === 'signedOut'
    isAnswerLost = false
    isFormOpen.value = isOpenAgain || found.state === 'challenge' || found.state === 'reauth'
    if (found.state === 'signedOut') return true
    form.value = {
      username: found.account.username || form.value.username,
      // The password goes as soon as Steam has accepted it.
      password: found.state === 'reauth' ? form.value.password : '',
      two_factor_code: found.state === 'challenge' ? form.value.two_factor_code : '',
      auth_code: found.state === 'challenge' ? form.value.auth_code : '',
    }
    return true
  }

  async function readStatus() {
    const isLatest = begin()
    const reply = await askAgent(agent, 'steam_status', {}, MINUTE)
    if (!isLatest()) return
    take(reply)
    repeats.noteReply(reply, readStatus)
  }

  /** Whoever left during the sign-in and came back has a new screen, and only the status tells it how that ended. */
  const reread = useReread(`steam\n${agent}`, readStatus)
  const isScreenOpen = useLatest()()

  /** Without an answer only the status tells. */
  async function fail(reply: { status: 'ok' } | Failure) {
    if (reply.status === 'ok') return notify({ type: 'error', about, title: failure.value })
    tellFailure(failure.value, reply, { about, reason: '' })
    if (reply.mayBeDone || isPassing(reply) || !isScreenOpen()) await reread()
  }

  const authorize = () =>
    run('authorize', async () => {
      begin() // an older status says nothing any more
      repeats.stop()
      test.value = undefined
      const { username, password, two_factor_code, auth_code } = form.value
      const reply = await askAgent(
        agent,
        'steam_authorize',
        filled({
          username: username.trim(),
          password: challenge.value ? '' : password,
          two_factor_code: challenge.value === 'device_code' ? two_factor_code.trim() : '',
          auth_code: challenge.value === 'email_code' ? auth_code.trim() : '',
        }),
        SIGN_IN_MS,
      )
      isAnswerLost = reply.status === 'error' && !!reply.mayBeDone
      if (!take(reply)) return fail(reply)
      if (outcome.value?.state === 'ready')
        notify({ type: 'success', about, title: translate('SettingsSteam.authorize.success') })
      else if (isScreenOpen()) return
      await reread()
    })

  const forget = () =>
    run('forget', async () => {
      const username = outcome.value?.state === 'ready' ? outcome.value.account.username : form.value.username
      const reply = await askAgent(agent, 'steam_forget', filled({ username: username.trim() }), MINUTE)
      if (reply.status === 'error') {
        failure.value = steamReason(reply)
        return fail(reply)
      }
      if (!isFormOpen.value) form.value = emptyForm() // else somebody types in it by now
      outcome.value = undefined // even if the agent can't say what holds now
      test.value = undefined
      void reread() // the next sign-in needn't wait for it
    })

  const selfTest = () =>
    run('test', async () => {
      test.value = undefined
      const reply = await askAgent(agent, 'steam_selftest', {}, MINUTE)
      const isPassed = reply.status === 'ok'
      const text = isPassed ? translate('SettingsSteam.authorize.testOk') : steamReason(reply)
      test.value = { isPassed, text }
      notify({ type: isPassed ? 'success' : 'error', about, title: text })
    })

  void run('status', readStatus)

  return {
    outcome,
    challenge,
    failure,
    form,
    isFormOpen,
    test,
    busy,
    authorize,
    forget,
    selfTest,
    load: () => run('status', readStatus),
  }
}

const filled = (fields: Record<string, string>) =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value))

/** The downloader puts its own words where a result would be. */
function steamReason(reply: Answer<'steam_status'>) {
  const output = (reply.parameters as { output?: unknown } | undefined)?.output
  if (typeof output === 'string' && output.trim()) return output.trim()
  return reply.status === 'error' ? reasonOf(reply) : translate('errors.invalid_response')
}
