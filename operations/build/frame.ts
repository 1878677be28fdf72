import { type Adapters, adapterOf, ask } from '#operations/kit/adapters'
import { type Copy, type CopyRules, copier, endless, Refused } from '#operations/kit/copy'
import { withoutFiles, withWholeFiles } from '#operations/kit/files'
import { textFrom } from '#operations/kit/read'
import { eachOf } from '#operations/kit/row'
import { isPlainRecord, isRecord, recordOf } from '#rules/record'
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
const rules: CopyRules = {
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
}
const asked = copier(rules)
/** A project has as many findings as it has. */
const found = copier({ ...rules, ...endless })

/** Files go whole. Throws `Refused` with the reason when a value can't come along. */
function clone(value: unknown, copy: (value: unknown) => Copy): unknown {
  const { value: cleaned } = copy(isPlainRecord(value) ? withoutFiles(value) : value)
  if (!isRecord(cleaned)) return cleaned
  const whole = withWholeFiles(cleaned, value)
  if (!whole) throw new Refused('These files are too large.')
  return whole
}

/** What a library's answers are made of, where an adapter says more than `data`. */
type Rest = (answer: Record<string, unknown>) => unknown

/**
 * A take stands for one thing that the builder can do: the adapter of that name gets the cleaned input with what others
 * have found for it, and what is known about the take.
 */
export function takesOf(dataOf: Rest) {
  return async (name: string, input: unknown, adapters: unknown, about = {}, findings = {}): Promise<Answer> => {
    const adapter = adapterOf(adapters, name)
    if (!adapter) return missing(`The adapter ${name}`)
    const [request, known] = [cloned(input ?? {}), clonedFindings(findings)]
    const refusal = [request, known].find((given) => given instanceof Refused)
    if (refusal) return invalid(refusal.message || 'Input rejected.')
    const failed = answer(false, 'adapter-failed', null, 'The operation failed and was not treated as complete.')
    // Nothing is begun before the caller has its promise.
    await null
    return ask(
      adapter,
      [isRecord(request) ? { ...request, ...recordOf(known) } : request, { ...about }],
      (given) => readAnswer(given, dataOf),
      () => failed,
    )
  }
}

/** A refusal is handed back, for those who have their own words for it. */
export function cloned(value: unknown, copy = asked): unknown {
  try {
    return clone(value, copy)
  } catch (error) {
    return error instanceof Refused ? error : new Refused('')
  }
}

export const clonedFindings = (value: unknown): unknown => cloned(value, found)

function readAnswer(given: unknown, dataOf: Rest): Answer {
  if (!isRecord(given) || typeof given.ok !== 'boolean') {
    return answer(false, 'invalid-adapter-result', null, 'The adapter did not return an explicit ok result.')
  }
  const { ok } = given
  const data = clonedFindings(ok ? dataOf(given) : given.data)
  if (data instanceof Refused) {
    return answer(false, 'invalid-adapter-result', null, 'The adapter result could not be safely normalised.')
  }
  const status = cut(textFrom(given.status).trim(), 64) || (ok ? 'completed' : 'denied')
  return answer(ok, status, data, hideSecrets(textFrom(given.reason)) || (ok ? '' : 'The operation was denied.'))
}

/** Operations of which nothing is known but their names: what they do is wholly their adapter's affair. */
export const plainOf =
  (take: ReturnType<typeof takesOf>) =>
  <Name extends string>(section: string, names: readonly Name[]): Record<Name, Operation> =>
    eachOf(names, (name) => (input, adapters) => take(name, input, adapters, { section, take: name, label: name }))

/** Gives each member the whole type of an operation, also where it needs no adapters. */
export const operations = <Name extends string>(all: Record<Name, Operation>): Record<Name, Operation> => all
