import {
  hasInjectionContext,
  inject,
  nextTick,
  onScopeDispose,
  provide,
  toValue,
  type InjectionKey,
  type MaybeRefOrGetter,
} from 'vue'
import { holdAgent } from '../connections/agentWork'
import { translate } from '../texts/texts'
import type { TextKey } from '../texts/keys'
import { holdIn } from '../values/holdIn'

/** What would be lost when its screen goes. */
interface Edits {
  areThere: () => unknown
  question: TextKey
  heading?: TextKey
  /** They stay when their screen is left. */
  goWithWindow?: boolean
}

type Ask = (question: string, heading: string) => Promise<boolean>

const edits = new Set<Edits>()
/** With the label of the agent on which each works. */
const runs = new Map<Promise<unknown>, string>()
const runsOfBrowser = new Map<Promise<unknown>, string>()
let ask: Ask = async () => true

/**
 * While `areThere` holds, the operator is asked before the tab, the screen or the window is left. Call it in `setup`.
 * What it returns asks the same, for whatever else drops these edits alone.
 */
export function useLeaveGuard(
  areThere: () => boolean,
  question: TextKey = 'ServerSettings.messages.unsavedChangesWarning',
  heading?: TextKey,
) {
  const entry = { areThere, question, heading }
  guard(entry)
  return () => mayLose(entry)
}

/** The same for edits that can be lost only with the window. */
export const useWindowGuard = (areThere: () => unknown) =>
  guard({ areThere, question: 'ServerSettings.messages.unsavedChangesWarning', goWithWindow: true })

/** For a form. Its save goes on when the screen is left, but ends with the window. */
export function useFormGuard(
  isUnsaved: MaybeRefOrGetter<boolean>,
  isSaving: MaybeRefOrGetter<unknown>,
  question?: TextKey,
) {
  useLeaveGuard(() => toValue(isUnsaved) && !toValue(isSaving), question)
  useWindowGuard(() => toValue(isUnsaved))
}

const editsOfDialog: InjectionKey<Set<Edits>> = Symbol('edits of the dialog')

/** For a dialog that closes alone: tells whether its parts hold edits that it doesn't know of, such as a text half typed. */
export function useInnerEdits() {
  const inner = new Set<Edits>()
  provide(editsOfDialog, inner)
  return () => [...inner].some(({ areThere, goWithWindow }) => !goWithWindow && areThere())
}

function guard(entry: Edits) {
  const holders = [edits, hasInjectionContext() ? inject(editsOfDialog, undefined) : undefined]
  for (const holder of holders) holder?.add(entry)
  onScopeDispose(() => holders.forEach(holder => holder?.delete(entry)))
}

/** Where something was typed that hasn't counted yet: some fields count only when they are left. */
let typedIn: EventTarget | null = null

/**
 * Makes it count, as if the field had been left. The field keeps the focus, because the operator may yet stay: some
 * fields save or close when they lose it.
 */
export function countTyped(within: Node | null = document) {
  if (typedIn && typedIn === document.activeElement && within?.contains(document.activeElement))
    typedIn.dispatchEvent(new Event('change', { bubbles: true }))
}

/** What would be lost now. Neither a key nor the closing of the window leaves the field that has the focus. */
function findEdits() {
  countTyped()
  return [...edits].filter(({ areThere }) => areThere())
}

/** Tells whether edits go with what the next drawing takes off the screen. Nobody could be asked about it. */
export async function areEditsDropped() {
  const atStake = findEdits().filter(({ goWithWindow }) => !goWithWindow)
  await nextTick()
  return atStake.some(entry => !edits.has(entry))
}

/** Whether what is open may go; asks when edits would go with it. */
export async function mayLeave(): Promise<boolean> {
  const lost = findEdits().find(({ goWithWindow }) => !goWithWindow)
  return !lost || mayLose(lost)
}

const mayLose = async ({ areThere, question, heading = 'modals.unsaved_changes' }: Edits) =>
  !areThere() || ask(translate(question), translate(heading))

/** The same before the manager ends itself: one question for all of its windows. */
export async function mayEndManager(): Promise<boolean> {
  const { edits, work } = await globalThis.desktopAPI!.findLosses()
  const facts = [
    ...(edits ? [translate('modals.restart_loses_edits')] : []),
    ...(work ? [translate('modals.restart_ends_work')] : []),
  ]
  const heading = translate(edits ? 'modals.unsaved_changes' : 'modals.work_in_progress')
  return !facts.length || ask(facts.join(' '), heading)
}

/** Asks before a part of the screen goes with edits that it alone holds. */
export const mayDropEdits = () =>
  ask(translate('ServerSettings.messages.unsavedChangesWarning'), translate('modals.unsaved_changes'))

/**
 * For work on an agent that goes on wherever the operator goes, but ends with the window: closing that asks until it is
 * done, if the browser doesn't ask by itself. So does removing the agent.
 */
export function holdWindow<Result>(
  agent: string,
  work: Promise<Result>,
  { browserAsks = false } = {},
): Promise<Result> {
  return holdAgent(agent, holdIn(browserAsks ? runsOfBrowser : runs, work, agent))
}

/** Work on the agent is under way that would break off without this window. */
export const isWindowHeld = (agent: string) => [...runs.values(), ...runsOfBrowser.values()].includes(agent)

const mayTouchWork = async (agent: string, question: TextKey) =>
  !isWindowHeld(agent) || ask(translate(question), translate('modals.work_in_progress'))

/** Whether an agent may leave the manager; asks when work on it would break off. */
export const mayRemoveAgent = (agent: string) => mayTouchWork(agent, 'modals.removal_ends_work')

/** Whether an agent may get another address or user; asks when work on it would go on there, or as that user. */
export const mayMoveAgent = (agent: string) => mayTouchWork(agent, 'modals.move_takes_work')

/** The page's root shows the question. For the window the browser asks, in its own words. */
export function startLeaveGuard(showQuestion: Ask) {
  ask = showQuestion
  globalThis.lossesOfWindow = () => ({
    edits: findEdits().length > 0,
    work: runs.size + runsOfBrowser.size > 0,
  })
  addEventListener('input', ({ target }) => (typedIn = target), { capture: true })
  addEventListener('change', () => (typedIn = null), { capture: true })
  addEventListener('beforeunload', event => {
    if (runs.size || lossesOfWindow!().edits) event.preventDefault()
  })
}
