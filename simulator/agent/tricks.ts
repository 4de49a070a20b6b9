import type { Parameters } from './actions'
import { Refusal } from './refusal'

interface TrickOptions {
  /** How often the trick works; without it, until `stopTricks`. */
  times?: number
  /** Only for requests like this. */
  when?: (parameters: Parameters) => boolean
}

type Act = (parameters: Parameters, carryOut: () => Promise<object>) => Promise<object>

interface Trick extends TrickOptions {
  action: string
  act: Act
}

/** An answer that waits for the test. */
interface HeldAnswer {
  release(): void
}

/** What a test can make an agent do in place of its usual answers. The newest trick for a request counts. */
export abstract class Tricks {
  private tricks: Trick[] = []

  /** Breaks every open socket; new ones are welcome. */
  abstract hangUp(): void

  /** Answers with an error and does nothing. */
  refuse(action: string, error: string, details?: string, options: TrickOptions = {}) {
    this.add(action, options, async () => {
      throw new Refusal(error, details)
    })
  }

  /** Never answers and does nothing. */
  ignore(action: string, options: TrickOptions = {}) {
    this.add(action, options, () => new Promise(() => {}))
  }

  /** Carries the request out, then answers late. */
  delay(action: string, delayMs: number, options: TrickOptions = {}) {
    this.add(action, options, async (_, carryOut) => {
      const answer = await carryOut()
      await new Promise(done => setTimeout(done, delayMs))
      return answer
    })
  }

  /** Carries the request out, but the connection breaks before the answer. */
  loseAnswer(action: string, options: TrickOptions = { times: 1 }) {
    this.add(action, options, async (_, carryOut) => {
      await carryOut().catch(() => {}) // a refusal isn't heard either
      this.hangUp()
      return new Promise(() => {})
    })
  }

  /** Waits with the request until the test releases it; with `onlyAnswer` it is carried out before. */
  hold(action: string, { onlyAnswer, ...options }: TrickOptions & { onlyAnswer?: boolean } = {}): HeldAnswer {
    let release = () => {}
    const released = new Promise<void>(done => (release = done))
    this.add(action, options, async (_, carryOut) => {
      if (!onlyAnswer) await released
      const answer = await carryOut()
      await released
      return answer
    })
    return { release }
  }

  /** Answers with the given reply. */
  answer(action: string, reply: object | ((parameters: Parameters) => object), options: TrickOptions = {}) {
    this.add(action, options, async parameters => (typeof reply === 'function' ? reply(parameters) : reply))
  }

  /** Ends the tricks for one action, or all. */
  stopTricks(action?: string) {
    this.tricks = this.tricks.filter(trick => action !== undefined && trick.action !== action)
  }

  /** Carries out the request, or what a trick wants in its place. */
  async play(action: string, parameters: Parameters, carryOut: () => Promise<object>): Promise<object> {
    const trick = this.tricks.findLast(
      ({ action: name, when, times = Infinity }) =>
        name === action && times > 0 && (when?.(parameters) ?? true),
    )
    if (!trick) return carryOut()
    if (trick.times !== undefined) trick.times--
    return trick.act(parameters, carryOut)
  }

  private add(action: string, options: TrickOptions, act: Act) {
    this.tricks.push({ action, act, ...options })
  }
}
