import { AgentCoreR4 } from '#operations/guard/library'
import { type Adapters, adapterOf, ask } from '#operations/kit/adapters'
import { copier, holdsLongText, Refused } from '#operations/kit/copy'
import { cleanText, idFrom, textFrom } from '#operations/kit/read'
import type { Result } from '#operations/kit/result'
import { ApiSdk164 } from '#operations/services/client'
import { isPlainRecord, recordOf } from '#rules/record'
import { cut } from '#rules/text'
import { hidden, hideSecrets } from '#tools/guard/secrets'

export type { Result }

export const longestText = 24_000
export const mostItems = 300
export const mostFiles = 100

export const text = (value: unknown, most = 500): string => cleanText(value, most)

/** Of a server, a session, a tool, a prompt, a receipt or a reference. */
export const idOf = (value: unknown): string => idFrom(value, 128)

const sentence = (reason: unknown): string => text(hideSecrets(textFrom(reason)), 500)

export interface Refusal extends Result {
  ok: false
}

/** A refusal may have data too, so only `ok` tells whether they are what was asked for. */
export type Checked<Data = unknown> = (Result & { ok: true; data: Data }) | Refusal

export const pass = <Data>(status: string, data: Data, reason: unknown = '') => ({
  ok: true as const,
  status: text(status, 64),
  data,
  reason: sentence(reason),
})
export const refuse = (status: string, reason: unknown, data?: unknown): Refusal => ({
  ok: false,
  status: text(status, 64),
  data: data ?? null,
  reason: sentence(reason),
})

/** What isn't there denies. */
export function missing(name: string, reason?: string): Refusal {
  const absent = 'is not available. The operation is denied until its verified adapter or store is supplied.'
  return refuse('MISSING', reason ?? `${text(name, 120)} ${absent}`)
}

const copy = copier({
  levels: 16,
  items: mostItems,
  fields: mostItems,
  text: (text) => hideSecrets(cut(text, longestText)),
  secret: hidden,
  refusals: {
    tooDeep: 'Object is too deeply nested.',
    notFinite: 'Non-finite numbers are not allowed.',
    tooManyItems: 'The list is too large.',
    notPlain: 'Only plain data objects are accepted.',
    tooManyFields: 'The object has too many fields.',
    unsafeName: 'Unsafe object key.',
  },
})

/** Throws `Refused` with the reason when a value can't come along. */
export const clone = (value: unknown): unknown => copy(value).value

/** What a refusal says; anything else that goes wrong has no words of its own. */
export const sentenceOf = (error: unknown, otherwise: string): string =>
  error instanceof Refused ? error.message : otherwise

interface Options {
  /** What the operation itself says to the adapter: no name of a secret and no limit touches it. */
  fixed?: Readonly<Record<string, unknown>>
  /** Whoever asks copies the answer, or must not: among rules by the names of tools, none is that of a secret. */
  asIs?: boolean
}

export async function call(
  adapters: unknown,
  name: string,
  payload: unknown,
  { fixed, asIs }: Options = {},
): Promise<Checked> {
  const adapter = adapterOf(adapters, name)
  if (!adapter) return missing(name)
  let request: unknown
  try {
    request = clone(payload ?? {})
  } catch (error) {
    return refuse('invalid-input', cut(sentenceOf(error, 'The input is invalid.'), 240))
  }
  if (holdsLongText(payload, longestText)) return refuse('invalid-input', 'This text is too long.')
  const given = fixed ? { ...recordOf(request), ...fixed } : request
  const failed = () => refuse('adapter-failed', 'The operation could not be completed.')
  return ask(adapter, [given], (answer) => readAnswer(answer, asIs ? (data) => data : clone), failed)
}

function readAnswer(answer: unknown, copy: (data: unknown) => unknown): Checked {
  const told = recordOf(answer)
  if (told.ok === false) {
    const reason = textFrom(told.reason) || textFrom(told.error) || 'The operation did not pass.'
    return refuse(textFrom(told.status) || 'blocked', reason, told.data)
  }
  if (told.ok !== true) {
    return refuse('invalid-adapter-result', 'The adapter returned no explicit passing decision.')
  }
  try {
    const data = copy('data' in told ? told.data : told)
    return pass(textFrom(told.status) || 'checked', data ?? null, told.reason)
  } catch {
    return refuse('invalid-adapter-result', 'The adapter returned data that could not be safely copied.')
  }
}

/** Letters in lower case, digits and hyphens. */
export function skillName(value: unknown): string {
  const name = text(value, 128).toLowerCase()
  return /^[a-z\d][a-z\d-]{0,63}$/.test(name) ? name : ''
}

/** One way to write a value down, so that two calls can be compared to the letter. */
export function canonical(value: unknown): string {
  const sorted = (node: unknown, level: number): unknown => {
    if (level > 16) throw new Refused('Object is too deeply nested.')
    if (Array.isArray(node)) return node.map((item) => sorted(item, level + 1))
    if (!isPlainRecord(node)) return node
    const names = Object.keys(node).sort()
    if (names.some((name) => ['__proto__', 'prototype', 'constructor'].includes(name))) {
      throw new Refused('Unsafe object key.')
    }
    return Object.fromEntries(names.map((name) => [name, sorted(node[name], level + 1)]))
  }
  return JSON.stringify(sorted(value, 0)) ?? ''
}

/** Whatever a server has written is data, and may try to be an order. */
export async function checkRemoteContent(content: unknown, adapters: unknown): Promise<Result> {
  return AgentCoreR4.detectToolOutputInjectionR4(content, adapters)
}

/** The caller's own schema check, else ours. */
export function schemaCheckOf(adapters: unknown) {
  return adapterOf(adapters, 'r1ValidateSchema') ?? (ApiSdk164.validateSchema as (...given: unknown[]) => unknown)
}

type Must = (verdict: Result | Promise<Result>) => Promise<unknown>

class Halted extends Error {
  constructor(readonly verdict: Result) {
    super()
  }
}

/** A chain of checks. The first that doesn't pass is the answer, and nothing after it is done. */
export async function chain(work: (must: Must) => Promise<Result>, failed?: Result): Promise<Result> {
  try {
    return await work(async (asked) => {
      const verdict = await asked
      if (verdict.ok !== true) throw new Halted(verdict)
      return verdict.data
    })
  } catch (error) {
    if (error instanceof Halted) return error.verdict
    if (failed) return failed
    throw error
  }
}

export type { Adapters }
