import type { Later } from '#operations/kit/connection'
import { copier } from '#operations/kit/copy'
import { cleanText, textFrom } from '#operations/kit/read'
import type { Result } from '#operations/kit/result'
import { isRecord, recordOf } from '#rules/record'
import { cut } from '#rules/text'
import { hidden, hideSecrets, isSecretName } from '#tools/guard/secrets'

/** How every guard answers. Whoever reads anything but `ok` exactly true as a yes has no guard. */
export type Verdict = Result

/** Functions that the caller brings: what isn't there denies. */
export type Adapters = unknown

export type { Later }

export const longestText = 24_000
const mostItems = 500

/** Beyond this, a text is refused instead of being read in part. */
export const isTooLong = (text: string): boolean => text.length > longestText

export function result(ok: boolean, status: string, data: unknown = null, reason = ''): Verdict {
  return { ok, status: clean(status, 64), data: data ?? null, reason: clean(reason, 400) }
}

export const pass = (status: string, data?: unknown): Verdict => result(true, status, data)

export const refuse = (status: string, reason: string, data?: unknown): Verdict => result(false, status, data, reason)

/** Something that the check needs isn't there, so nothing passes it. */
export function missing(name: string, reason?: string): Verdict {
  const what = clean(name, 100)
  const sentence = `${what} is not available. The check is denied until its verified adapter or store is supplied.`
  return refuse('MISSING', reason || sentence, { missing: what })
}

export const clean = (value: unknown, most = 500): string => cleanText(value, most)

const copied = copier({
  levels: 18,
  items: mostItems,
  fields: mostItems,
  // Masked before it is cut, or half a key would be left at the end.
  text: (text) => cut(hideSecrets(text), longestText),
  secret: hidden,
  isSecret: isSecretName,
  isData: isRecord,
  below: '[depth-limited]',
  other: (value) => (typeof value === 'bigint' ? value : null),
})

/** What an adapter is given, and what of its answer is handed on: plain, of a limited size and without secrets. */
export const safeCopy = (value: unknown): unknown => copied(value).value

type Adapter = (input: unknown) => unknown

export function adapterOf(adapters: Adapters, name: string): Adapter | null {
  const adapter = isRecord(adapters) && Object.hasOwn(adapters, name) ? adapters[name] : null
  return typeof adapter === 'function' ? (adapter as Adapter) : null
}

export const hasAdapters = (adapters: Adapters, ...names: string[]): boolean =>
  names.every((name) => adapterOf(adapters, name))

export interface CallOptions {
  /** The adapter belongs to a server that is still to be connected, which is told apart from a caller's mistake. */
  onServer?: boolean
  /** A list in the answer that is handed on whole, however long. */
  wholeList?: string
}

/** Asks an adapter of the caller. Only `ok` exactly true passes; whatever it throws is a refusal. It never fails. */
export async function callAdapter(
  adapters: Adapters,
  name: string,
  input: object = {},
  { onServer, wholeList }: CallOptions = {},
): Promise<Verdict> {
  const adapter = adapterOf(adapters, name)
  if (!adapter && onServer) {
    const reason = `${name} requires a verified Worker contract. No route or Worker code is supplied here.`
    return refuse('NEEDS-BUILDER-REBASE', reason, { missing: name })
  }
  if (!adapter) return missing(name)
  try {
    const answer = recordOf(await adapter(safeCopy(input)))
    const { ok, status, reason, error } = answer
    if (typeof ok !== 'boolean') {
      return refuse('invalid-adapter-result', 'The check returned no explicit passing decision.')
    }
    const given = 'data' in answer || !ok ? answer.data : answer
    const data = safeCopy(given)
    if (wholeList && isRecord(data)) data[wholeList] = recordOf(given)[wholeList]
    const word = textFrom(status) || (ok ? 'checked' : 'blocked')
    return result(ok, word, data, textFrom(reason) || (ok ? '' : textFrom(error) || 'The check did not pass.'))
  } catch {
    return refuse('check-failed', 'The check could not be completed.')
  }
}

/** Up to 200 distinct texts of a list, in their order. */
export function distinct(list: unknown): string[] {
  const texts = firstOf(list, 200).map((item) => clean(item, 200))
  return [...new Set(texts)].filter(Boolean)
}

export function firstOf(list: unknown, most: number = mostItems): unknown[] {
  return Array.isArray(list) ? list.slice(0, most) : []
}

/** What of the first list stands in the second one as well, in the order of the first. */
export function common(list: unknown, other: unknown): unknown[] {
  const texts = new Set(firstOf(other, 200).map(textFrom))
  return firstOf(list, 200).filter((item) => texts.has(textFrom(item)))
}
