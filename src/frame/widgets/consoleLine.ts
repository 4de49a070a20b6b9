export interface ConsoleLine {
  message: string
  /** What the game or the agent printed, what the operator typed, and what came back for it. */
  channel: 'stdout' | 'stdin' | 'response'
  /** In lower case. */
  logLevel?: string | null
}
