/*
 * Runs the reader named in a message and posts back its result, or the text of its error.
 */
import { readers, type Job, type Outcome } from './readers'

addEventListener('message', ({ data: { reader, parameters } }: MessageEvent<Job>) => {
  let outcome: Outcome
  try {
    outcome = { result: (readers[reader] as (...parameters: unknown[]) => unknown)(...parameters) }
  } catch (cause) {
    outcome = { error: (cause as Error).message }
  }
  postMessage(outcome)
})
