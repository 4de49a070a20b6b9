import { getConnection } from '@/core/connections/registry'
import type { Failure } from '@/core/protocol/envelope'
import type { ServerPorts } from '@/core/protocol/serverUpkeep'
import { listServers } from '@/core/servers/listServers'
import { translate } from '@/core/texts/texts'
import { hasFeature } from '@/core/titles/titles'
import { awakeMs, HOUR, MINUTE, pause } from '@/core/values/time'
import { occupiedPorts } from '../form/ports'
import { askDuringRun, askOnceDuringRun } from './askDuringRun'
import { failure } from './failures'
import { dayzConfiguration, firstConfiguration } from './firstConfiguration'
import { provideTitle } from './provideTitle'
import type { Tell } from './tell'
import type { DeploymentSteps } from './useDeploymentSteps'

/** What was asked for, whatever the form and the manager show later. */
export type Order = Readonly<{ agent: string; id: string; ports: ServerPorts; maySharePorts?: boolean }> &
  (Readonly<{ title: string; branch: string; archive?: undefined }> | Readonly<{ archive: string }>)

export interface Result {
  failure?: Failure
  /** The agent has answered that it made the server. */
  isCreated: boolean
  /** The agent didn't say in time whether it made the server; it may still be at it. The operator knows that. */
  isDelayed: boolean
}

/** Says that the agent takes its time with the server, or that it has come after all. */
type TellDelay = (isDelayed: boolean) => void

/** A busy host copies a large game for long. */
const CREATION_MS = HOUR
/** By then the operator hears that it takes long, and a server whose answer was lost must have appeared. */
const LATE_MS = 10 * MINUTE
const LOOK_MS = 5_000
/** An agent that is back and doesn't know the server for so long makes the operator wait for more than a moment. */
const DELAY_MS = 60_000

/** Downloads the title if need be, has the agent make the server, and sets it up. */
export async function deploy(order: Order, steps: DeploymentSteps, tellDelay: TellDelay): Promise<Result> {
  const result: Result = { isCreated: false, isDelayed: false }
  result.failure =
    (await steps.carryOut('title_download', tell => provideSource(order, tell))) ??
    (await steps.carryOut('server_deploy', tell => createServer(order, result, tell, tellDelay))) ??
    (await steps.carryOut('post_process', tell => setUpServer(order, tell)))
  return result
}

async function provideSource(order: Order, tell: Tell) {
  if (order.archive === undefined) return provideTitle(order.agent, order.title, order.branch, tell)
  tell(translate('ServerDeploy.run.archiveNeedsNoTitle'))
  return undefined
}

async function createServer(
  order: Order,
  result: Result,
  tell: Tell,
  tellDelay: TellDelay,
): Promise<Failure | undefined> {
  const { agent, id, ports, archive, maySharePorts } = order
  const taken = maySharePorts ? undefined : await findTaken(agent, ports)
  if (taken) return failure(translate('ServerDeploy.errors.portOccupied', { port: String(taken) }))
  const isImport = archive !== undefined
  tell(translate(isImport ? 'ServerDeploy.run.importing' : 'ServerDeploy.run.creating'))
  let isLate = false
  const telling = setTimeout(() => {
    isLate = true
    tellDelay(true)
  }, LATE_MS)
  const reply = isImport
    ? await askOnceDuringRun(agent, 'server_import', { archive, id, ports }, CREATION_MS)
    : await askOnceDuringRun(
        agent,
        'server_deploy',
        { id, title: order.title, branch: order.branch, configuration: { ports } },
        CREATION_MS,
      )
  clearTimeout(telling)
  if (isLate) tellDelay(false) // how it ended is told now

  if (reply === 'lost') {
    const isThere = await appears(order, tellDelay)
    result.isDelayed = !isThere
    if (!isThere) return failure('expired')
  } else if (reply.status !== 'ok') {
    result.isDelayed = reply.error === 'expired'
    if (result.isDelayed) tellDelay(true)
    const words = isImport ? 'ServerDeploy.run.importFailed' : 'ServerDeploy.run.creationFailed'
    return reply.error ? reply : failure(translate(words), reply.details)
  } else {
    result.isCreated = true
  }
  tell(translate(isImport ? 'ServerDeploy.run.imported' : 'ServerDeploy.run.created'))
  return undefined
}

/** Another server may have got the ports while the title was being downloaded. */
async function findTaken(agent: string, { game, query, rcon }: ServerPorts) {
  const reply = await listServers(agent)
  if (reply.status !== 'ok') return undefined // then the agent itself judges them
  const taken = occupiedPorts(reply.servers ?? [], getConnection(agent)?.port)
  return [game, query, rcon].find(port => port !== undefined && taken.has(port))
}

/**
 * Where the answer went down with the connection, the agent's own record says that the server is there. Somebody else's
 * server of that name has other ports.
 */
async function appears({ agent, id, ports }: Order, tellDelay: TellDelay) {
  const deadline = awakeMs() + LATE_MS
  let unknownSince: number | undefined
  let isTold = false
  while (awakeMs() < deadline) {
    const askedAt = awakeMs()
    const reply = await askDuringRun(agent, 'server', { server: id })
    const { process, internal_state } = (reply.status === 'ok' && reply.server) || {}
    if (process?.ports?.game === ports.game && !internal_state?.busy) {
      if (isTold) tellDelay(false)
      return true
    }
    // While the agent is away, nobody can know it.
    const isUnknown = reply.status === 'error' && reply.error === 'unknown-server'
    unknownSince = isUnknown && awakeMs() - askedAt < LOOK_MS ? (unknownSince ?? askedAt) : undefined
    if (!isTold && unknownSince !== undefined && awakeMs() - unknownSince >= DELAY_MS) {
      tellDelay(true)
      isTold = true
    }
    await pause(LOOK_MS)
  }
  if (!isTold) tellDelay(true)
  return false
}

async function setUpServer(order: Order, tell: Tell): Promise<Failure | undefined> {
  if (order.archive !== undefined) {
    tell(translate('ServerDeploy.run.archivedConfiguration'))
    return undefined
  }
  const { agent, id, title } = order
  tell(translate('ServerDeploy.run.configuring'))
  const reply = await askDuringRun(agent, 'server', { server: id })
  if (reply.status !== 'ok') return reply
  if (!reply.server) return failure(translate('ServerDeploy.run.noRecord'))
  let configuration = firstConfiguration(reply.server, getConnection(agent)?.systemInfo?.agent?.version)

  if (hasFeature(title, 'postDeployProcessor') === 'dayz') {
    const refusal = await nameConsoleLog(agent, id)
    if (refusal) return refusal
    configuration = dayzConfiguration(configuration)
  }
  const update = await askDuringRun(agent, 'server_update', { server: id, configuration })
  if (update.status !== 'ok') return update
  tell(translate('ServerDeploy.run.configured'))
  return undefined
}

/** DayZ writes its console to a file only when its configuration names one. */
async function nameConsoleLog(agent: string, server: string): Promise<Failure | undefined> {
  const reply = await askDuringRun(agent, 'server_gameconfig_read', { server })
  if (reply.status !== 'ok') return reply
  const content = reply.parameters?.content
  if (!content) return failure(translate('ServerDeploy.run.noConfiguration'))
  const written = await askDuringRun(agent, 'server_gameconfig_write', {
    server,
    content: { ...content, logFile: 'server_console.log' },
  })
  return written.status === 'ok' ? undefined : written
}
