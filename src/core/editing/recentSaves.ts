import { MINUTE } from '../values/time'
import { mergeEdits } from './differences'

interface Save<Values> {
  time: number
  /** What the agent showed before it, and what was saved. */
  before: Values
  after: Values
}

/**
 * Agents may confirm a save and show the old record for some seconds more. For a minute, each single value that is still
 * shown as before counts as saved: no field jumps back, and no later save writes the old value.
 *
 *     const saves = rememberSaves<Settings>()
 *     saves.add(server, shown, sent) // once the agent has said "ok"
 *     const settings = saves.correct(server, answer)
 */
export function rememberSaves<Values extends object>() {
  const saves = new Map<string, Save<Values>[]>()
  const recent = (record: string) =>
    (saves.get(record) ?? []).filter(({ time }) => Date.now() - time < MINUTE)

  return {
    /** Whether there is anything to correct. */
    isRecent: (record: string) => recent(record).length > 0,

    add: (record: string, before: Values, after: Values) =>
      saves.set(record, [...recent(record), { time: Date.now(), before, after }]),

    correct<Shown extends Values>(record: string, shown: Shown): Shown {
      let values: Values = shown
      for (const save of recent(record)) {
        const corrected = mergeEdits({ base: save.before, mine: values, theirs: save.after })
        // What is no longer shown as before has arrived, and can be changed back by others.
        Object.assign(save, { before: values, after: corrected })
        values = corrected
      }
      return values as Shown
    },
  }
}
