import { type Adapters, adapterOf, ask } from '#capability/kit/adapters'
import { copier, Refused } from '#capability/kit/copy'
import { withoutFiles, withWholeFiles } from '#capability/kit/files'
import { textFrom } from '#capability/kit/read'
import { isPlainRecord, isRecord } from '#rules/record'
import { cut } from '#rules/text'
import { hidden, hideSecrets } from '#tools/guard/secrets'

export interface Answer {
  ok: boolean
  status: string
  data: unknown
  reason: string
}

export type Operation = (input?: unknown, adapters?: Adapters) => Promise<Answer>

export const answer = (ok: boolean, status: string, data: unknown = null, reason = ''): Answer => ({
  ok,
  status,
  data: data ?? null,
  reason,
})
export const missing = (what: string, reason = `${what} is not available.`) => answer(false, 'MISSING', null, reason)
export const invalid = (reason: string) => answer(false, 'invalid-input', null, cut(reason, 240))

/** Texts are whole: a patch or a plan without its end would be kept as if it were all. */
const copy = copier({
  levels: 24,
  items: 200,
  fields: 200,
  text: hideSecrets,
  secret: hidden,
  refusals: {
    tooDeep: 'Input nesting is too deep.',
    notFinite: 'Non-finite numbers are not accepted.',
    tooManyItems: 'Input list is too large.',
    notPlain: 'Only plain input objects are accepted.',
    tooManyFields: 'Input object has too many fields.',
    unsafeName: 'Unsafe object key.',
  },
})

/** Throws `Refused` with the reason when a value can't come along. */
export const clone = (value: unknown): unknown => copy(value).value

/** The same for a request that speaks of files, which go whole. */
export function cloneWithFiles(value: unknown): unknown {
  const copy = clone(isPlainRecord(value) ? withoutFiles(value) : value)
  if (!isRecord(copy)) return copy
  const whole = withWholeFiles(copy, value)
  if (!whole) throw new Refused('These files are too large.')
  return whole
}

/** What a library's answers are made of, where an adapter says more than `data`. */
type Rest = (answer: Record<string, unknown>) => unknown

/**
 * A take stands for one thing that the builder can do: the adapter of that name gets the cleaned input, and what is
 * known about the take.
 */
export function takesOf(dataOf: Rest) {
  return async (name: string, input: unknown, adapters: unknown, about: object = {}): Promise<Answer> => {
    const adapter = adapterOf(adapters, name)
    if (!adapter) return missing(`The adapter ${name}`)
    const request = cloned(input ?? {})
    if (request instanceof Refused) return invalid(request.message || 'Input rejected.')
    const failed = answer(false, 'adapter-failed', null, 'The operation failed and was not treated as complete.')
    // Nothing is begun before the caller has its promise.
    await null
    return ask(
      adapter,
      [request, { ...about }],
      (given) => readAnswer(given, dataOf),
      () => failed,
    )
  }
}

/** A refusal is handed back, for those who have their own words for it. */
export function cloned(value: unknown): unknown {
  try {
    return cloneWithFiles(value)
  } catch (error) {
    return error instanceof Refused ? error : new Refused('')
  }
}

function readAnswer(given: unknown, dataOf: Rest): Answer {
  if (!isRecord(given) || typeof given.ok !== 'boolean') {
    return answer(false, 'invalid-adapter-result', null, 'The adapter did not return an explicit ok result.')
  }
  const { ok } = given
  const data = cloned(ok ? dataOf(given) : given.data)
  if (data instanceof Refused) {
    return answer(false, 'invalid-adapter-result', null, 'The adapter result could not be safely normalised.')
  }
  const status = cut(textFrom(given.status).trim(), 64) || (ok ? 'completed' : 'denied')
  return answer(ok, status, data, hideSecrets(textFrom(given.reason)) || (ok ? '' : 'The operation was denied.'))
}

export type Take = ReturnType<typeof takesOf>

/** Gives each member the whole type of an operation, also where it needs no adapters. */
export const operations = <Name extends string>(all: Record<Name, Operation>): Record<Name, Operation> => all
