import { computed, reactive } from 'vue'
import { reasonOf } from '@/core/asking/reasonOf'
import type { Failure } from '@/core/protocol/envelope'
import { translate } from '@/core/texts/texts'
import type { Tell } from './tell'

const ids = ['title_download', 'server_deploy', 'post_process', 'template_process'] as const
type StepId = (typeof ids)[number]

export interface DeploymentStep {
  name: string
  state: 'pending' | 'running' | 'completed' | 'failed'
  description?: string
  /** In percent, once it is known. */
  progress?: number
}

export type DeploymentSteps = ReturnType<typeof useDeploymentSteps>

/** The steps of a run as the operator follows them. */
export function useDeploymentSteps() {
  const steps = reactive(new Map<StepId, DeploymentStep>())

  function reset({ withTemplate }: { withTemplate: boolean }) {
    steps.clear()
    for (const id of ids)
      if (withTemplate || id !== 'template_process')
        steps.set(id, { name: translate(`ServerDeploy.run.steps.${id}`), state: 'pending' })
  }

  /** Carries a step out. What it returns is why it failed. */
  async function carryOut(id: StepId, act: (tell: Tell) => Promise<Failure | undefined>) {
    const step = steps.get(id)!
    step.state = 'running'
    const failure = await act((text, progress) => Object.assign(step, { description: text, progress }))
    step.progress = undefined
    step.state = failure ? 'failed' : 'completed'
    if (failure) step.description = translate('ServerDeploy.run.error', { message: reasonOf(failure) })
    return failure
  }

  const hasCompleted = (id: StepId) => steps.get(id)?.state === 'completed'

  /** The last one on top, so that none ever moves. */
  const shown = computed(() => [...steps.values()].reverse())

  return { shown, reset, carryOut, hasCompleted }
}
