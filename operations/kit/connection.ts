import { adapterOf } from '#operations/kit/adapters'
import { recordOf } from '#rules/record'
import { safely } from '#rules/text'

export type Later<Answer> = Answer | Promise<Answer>

function isLater(answer: unknown): answer is Promise<unknown> {
  return safely(() => typeof recordOf(answer).then === 'function', false)
}

/**
 * For libraries whose operations answer at once, and later only where an adapter does. `absent` and `failed` are their
 * answers for an adapter that isn't there, and for one that throws.
 */
export function connection<Failure>(absent: (name: string) => Failure, failed: (name?: string) => Failure) {
  return {
    /** The adapter's own answer, now or later. */
    ask: (adapters: unknown, name: string, ...given: unknown[]): unknown => {
      const adapter = adapterOf(adapters, name)
      return adapter ? safely(() => adapter(...given), failed(name)) : absent(name)
    },

    /** Like an async function with `yield` for `await`, which waits only for what isn't there yet. */
    inSteps: <Result>(steps: () => Generator<unknown, Later<Result>, unknown>): Later<Result | Failure> => {
      const running = steps()
      const go = (answer?: unknown): Later<Result | Failure> => {
        const { done, value } = running.next(answer)
        if (done) return value
        return isLater(value) ? value.then(go, () => failed()) : go(value)
      }
      return go()
    },
  }
}

/** The answer; `otherwise` where it comes later and fails. */
export function settled(answer: unknown, otherwise: unknown): unknown {
  return isLater(answer) ? answer.then(null, () => otherwise) : answer
}
