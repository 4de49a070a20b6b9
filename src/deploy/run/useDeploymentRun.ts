import { effectScope, ref, shallowRef } from 'vue'
import { useRouter, type Router } from 'vue-router'
import { useBusy } from '@/core/asking/useBusy'
import { reasonOf } from '@/core/asking/reasonOf'
import { until } from '@/core/asking/until'
import { notifyFailure } from '@/core/notifications/notifyFailure'
import { notify } from '@/core/notifications/notificationService'
import type { Failure } from '@/core/protocol/envelope'
import { holdWindow } from '@/core/editing/leaveGuard'
import { useFeatureFlagsStore } from '@/core/stores/featureFlags'
import { aboutAgent, aboutServer } from '@/core/servers/about'
import { isAtRest } from '@/core/servers/serverStates'
import { joinSentences } from '@/core/texts/sentences'
import { translate } from '@/core/texts/texts'
import { pause } from '@/core/values/time'
import { canPopUp } from '@/frame/widgets/layers'
import { applyTemplate, type Template } from '../templates/applyTemplate'
import type { ModResults } from '../templates/templateMods'
import { askDuringRun } from './askDuringRun'
import { deploy, type Order, type Result } from './deployment'
import { useDeploymentSteps } from './useDeploymentSteps'

/** How long the outcome stands before the new server's view takes its place. */
const FAREWELL_MS = 3_000

const runs = new Map<string, ReturnType<typeof newRun>>()

/** Makes a new server. What runs goes on when the operator leaves the screen, and is there when they come back. */
export function useDeploymentRun(agent: string) {
  const router = useRouter()
  const known = runs.get(agent) ?? effectScope(true).run(() => newRun(agent, router))!
  runs.set(agent, known)
  return known
}

function newRun(agent: string, router: Router) {
  const flags = useFeatureFlagsStore()
  const { busy, run } = useBusy()
  const steps = useDeploymentSteps()
  /** The agent didn't say in time whether the server was made. */
  const isDelayed = ref(false)
  const modResults = shallowRef<ModResults>()

  const begin = (work: () => Promise<boolean>) => run('deploying', () => holdWindow(agent, work()))

  /** Like the other, answers whether the run failed so late that the agent may know the id by now. */
  const deployServer = (order: Order) =>
    begin(async () => {
      steps.reset({ withTemplate: false })
      const result = await deploy(order, steps, isLate => tellDelay(order, isLate))
      if (result.failure) tellFailure(order, result, result.failure)
      else await openServer(order, 'deployed', 'desktop')
      return !!result.failure && steps.hasCompleted('title_download')
    })

  const deployFromTemplate = (order: Order & { title: string }, template: Template) =>
    begin(async () => {
      steps.reset({ withTemplate: true })
      // Nobody is promised a server that may come without its template.
      const result = await deploy(order, steps, () => {})
      const failure = result.failure ?? (await carryOutTemplate(order, template))
      if (failure) await tellTemplateFailure(order, result, failure)
      else await openServer(order, 'restoredFromTemplate', 'templateDesktop')
      return !!failure && steps.hasCompleted('title_download')
    })

  async function carryOutTemplate(order: Order & { title: string }, template: Template) {
    let results: ModResults | undefined
    const failure = await steps.carryOut('template_process', async tell => {
      const outcome = await applyTemplate(order, template, tell)
      if ('error' in outcome) return outcome
      results = outcome
      tell(translate('ServerDeploy.run.templateApplied'))
      return undefined
    })
    if (results?.failed.length) modResults.value = results
    return failure
  }

  /** Whoever is elsewhere by the end of a run stays there, and gets a message that waits. */
  function isWatched() {
    const { name, params } = router.currentRoute.value
    return name === 'agent_server_deploy' && params.label === agent
  }

  async function openServer(
    { id }: Order,
    outcome: 'deployed' | 'restoredFromTemplate',
    desktop: 'desktop' | 'templateDesktop',
  ) {
    showOnDesktop(`${desktop}Title`, translate(`ServerDeploy.run.${desktop}Text`, { id }), 'normal')
    const title = translate(`ServerDeploy.notifications.${outcome}`, { id })
    if (!isWatched()) return tellLater(title)
    notify({ type: 'success', about: aboutAgent(agent), title })
    await pause(FAREWELL_MS)
    // The results hold a code that exists nowhere else, so they are read first.
    await until(() => !modResults.value || !isWatched())
    if (isWatched()) await router.push({ name: 'agent_server_view', params: { label: agent, id } })
  }

  function tellLater(title: string) {
    const about = aboutAgent(agent)
    if (!modResults.value) return notify({ type: 'success', about, title, duration: 0 })
    const text = translate('ServerDeploy.run.resultsKept', { screen: translate('ServerDeploy.title') })
    notify({ type: 'warning', about, title, text, duration: 0 })
  }

  function tellDelay({ id }: Order, isLate: boolean) {
    isDelayed.value = isLate && isWatched() && canPopUp()
    if (!isLate || isDelayed.value) return
    const title = translate('ServerDeploy.modal.serverCreationDelayed')
    const text = translate('ServerDeploy.modal.serverCreationDelayedMessage')
    notify({ type: 'warning', about: aboutServer(agent, id), title, text, duration: 0 })
  }

  function tellFailure({ id }: Order, { isDelayed: isTold }: Result, failure: Failure) {
    if (isTold) return
    const isThere = steps.hasCompleted('server_deploy')
    const message = joinSentences(
      reasonOf(failure),
      isThere ? translate('ServerDeploy.run.unfinished') : undefined,
    )
    const text = translate('ServerDeploy.run.desktopFailedText', { id, message })
    showOnDesktop('desktopFailedTitle', text, 'critical')
    const key = isThere ? 'ServerDeploy.run.unfinished' : 'ServerDeploy.notifications.deploymentFailed'
    notifyFailure(key, failure, { about: aboutServer(agent, id), duration: 0 })
  }

  /** A server without its template is no use. Only one that this run has made is removed, and none that runs by now. */
  async function tellTemplateFailure({ id }: Order, { isCreated }: Result, failure: Failure) {
    const found = isCreated ? await askDuringRun(agent, 'server', { server: id }) : undefined
    const isInUse = found?.status === 'ok' && !isAtRest(found.server?.state)
    const mayRemove = isCreated && !isInUse
    const removal = mayRemove ? await askDuringRun(agent, 'server_remove', { server: id }) : undefined
    // The agent may have removed it before a lost connection, or for somebody else.
    const isGone = removal?.status === 'ok' || removal?.error === 'unknown-server'
    const isLeft = !removal && steps.hasCompleted('server_deploy')
    const fate = removal ? (isGone ? 'removed' : 'notRemoved') : isLeft ? 'unfinished' : undefined
    const fateText = fate && translate(`ServerDeploy.run.${fate}`)
    const text = translate('ServerDeploy.run.templateDesktopFailedText', { id })
    showOnDesktop('templateDesktopFailedTitle', joinSentences(text, fateText), 'critical')
    notify({
      type: 'error',
      about: aboutAgent(agent),
      title: translate('ServerDeploy.notifications.templateRestoreFailed', { id }),
      text: joinSentences(reasonOf(failure), fateText),
      duration: 0,
    })
  }

  function showOnDesktop(
    title: `${'desktop' | 'templateDesktop'}${'' | 'Failed'}Title`,
    body: string,
    urgency: 'normal' | 'critical',
  ) {
    if (!flags.isEnabled('desktop_notifications')) return
    const notification = { title: translate(`ServerDeploy.run.${title}`), body, urgency }
    exfunctions.showNotification?.(notification).catch(cause => console.warn('[Deploy]', cause))
  }

  return {
    isRunning: busy,
    steps: steps.shown,
    isDelayed,
    modResults,
    deployServer,
    deployFromTemplate,
    closeModResults: () => (modResults.value = undefined),
  }
}
