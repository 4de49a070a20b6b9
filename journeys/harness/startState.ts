import type { SimulatedAgent } from '../../simulator/agent/agent'
import type { StoredConnection } from '../../src/bridge/channels'

/** What the manager finds stored when it starts. */
export interface StartState {
  agents: StoredConnection[]
  /** False for the very first start: the operating region is still to be chosen. */
  isSetUp: boolean
  /** Parts of the manager's settings, by group; the rest keeps its defaults. */
  settings: Record<string, Record<string, unknown>>
  /** Further entries of the page's local storage. */
  localStorage: Record<string, string>
}

/** The label of the agent that every journey has. */
export const AGENT = 'game-host'

/** A manager that was set up before and knows one agent, but for what the test wants otherwise. */
export function startStateFor(agent: SimulatedAgent, wanted: Partial<StartState>): StartState {
  const { settings = {}, localStorage = {}, isSetUp = true } = wanted
  return {
    isSetUp,
    agents: wanted.agents ?? [{ name: AGENT, url: agent.url, ...agent.credentials, autoConnect: true }],
    settings,
    localStorage,
  }
}

/** The entries of the page's local storage that the state stands for. */
export function pageStorage({ isSetUp, settings, localStorage }: StartState): Record<string, string> {
  const region = isSetUp ? { setupCompleted: true, operatingRegion: 'world' } : {}
  return { velmora_manager_settings: JSON.stringify({ ...settings, region }), ...localStorage }
}
