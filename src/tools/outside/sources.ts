import { deadline, pause } from '#relay/deadline'
import { RELAY65 } from '#relay/deployment'
import { state } from '#relay/nodes'
import { deepseekFetch76, relayHeaders65 } from '#relay/request'
import type { OutsideName } from '#rules/wire/outside'

type Ask = (signal: AbortSignal) => Promise<Response>

/** One place where an answer may be found. A tool is a list of them. */
export interface Source<Found> {
  name: string
  /** Null where there is nobody to ask: it is passed over and costs no time. */
  ask: Ask | null
  /** For the whole exchange. */
  ms?: number
  /** What came as text; otherwise it is read as JSON. */
  as?: 'text'
  /** What the answer says. Nothing, also an empty list, leads to the next source, and a throw says that it hasn't answered. */
  read(answer: unknown): Found | null | undefined | '' | Promise<Found | null>
  /** How often a source that fails is asked before the next one is. A refusal is never asked again. */
  tries?: number
}

/**
 * Why a source has given nothing. "used up": it would answer another day, which is something else than "nothing", where
 * it has answered and found nothing.
 */
export interface Miss {
  source: string
  why: 'nothing' | 'refused' | 'used up' | 'timeout' | 'unreachable'
  /** Of the answer, where there was one. */
  status?: number
}

export interface Looked<Found> {
  found: Found | null
  /** The name of the source that knew it. */
  from: string
  misses: Miss[]
  /** How often the last source was asked. */
  attempts: number
}

const usualMs = 12_000

/** Asks one source after another until one knows something. It never throws; a stop ends it without an answer. */
export async function firstAnswer<Found>(
  sources: readonly Source<Found>[],
  signal?: AbortSignal | null,
): Promise<Looked<Found>> {
  const looked: Looked<Found> = { found: null, from: '', misses: [], attempts: 1 }
  for (const source of sources) {
    if (signal?.aborted) break
    if (!source.ask) continue
    const answer = await askSource(source, signal)
    looked.attempts = answer.attempts
    if ('found' in answer) return { ...looked, found: answer.found, from: source.name }
    looked.misses.push(answer.miss)
  }
  return looked
}

/** Whether nobody could be asked: then "nothing found" would be a lie. */
export function nobodyAnswered({ misses }: Pick<Looked<unknown>, 'misses'>): boolean {
  return misses.every(({ why }) => why !== 'nothing')
}

export async function askSource<Found>(
  source: Source<Found>,
  signal?: AbortSignal | null,
): Promise<{ attempts: number } & ({ found: Found } | { miss: Miss })> {
  const { tries = 1 } = source
  for (let attempts = 1; ; attempts += 1) {
    const answer = await askOnce(source, signal)
    const mayRecover = 'miss' in answer && ['timeout', 'unreachable'].includes(answer.miss.why)
    if (!mayRecover || attempts >= tries || signal?.aborted) return { ...answer, attempts }
    await rest(attempts, signal)
  }
}

async function rest(attempts: number, signal?: AbortSignal | null): Promise<void> {
  const ms = (attempts === 1 ? 500 : 1500) + Math.floor(Math.random() * 250)
  await pause(ms, signal).catch(() => undefined)
}

async function askOnce<Found>(
  { name, ask, ms = usualMs, as, read }: Source<Found>,
  caller?: AbortSignal | null,
): Promise<{ found: Found } | { miss: Miss }> {
  const limit = deadline(ms, caller)
  const missed = (why: Miss['why'], status?: number) => ({ miss: { source: name, why, ...(status && { status }) } })
  try {
    const response = await ask!(limit.signal)
    const { status } = response
    if (!response.ok) {
      void response.body?.cancel().catch(() => undefined)
      return missed(limit.timedOut() ? 'timeout' : whyNot(status), status)
    }
    const answer: unknown = await (as === 'text' ? response.text() : response.json())
    const found = await read(answer)
    const isEmpty = !found || (Array.isArray(found) && found.length === 0)
    return isEmpty ? missed('nothing', status) : { found }
  } catch {
    // An answer that can't be read is none.
    return missed(limit.timedOut() ? 'timeout' : 'unreachable')
  } finally {
    limit.met()
  }
}

function whyNot(status: number): Miss['why'] {
  if (status === 429) return 'used up'
  if (status === 504) return 'timeout'
  return status < 500 ? 'refused' : 'unreachable'
}

interface Question {
  query?: Record<string, string | number | boolean>
  /** Makes it a POST. */
  body?: unknown
  accept?: string
}

/** A question to a service of `rules/wire/outside.ts`. It goes out from the server: the page itself asks no foreign host. */
export function outside(service: OutsideName, path: string, { query, body, accept }: Question = {}): Ask | null {
  if (!hasService(service)) return null
  const search = query
    ? `?${new URLSearchParams(Object.entries(query).map(([key, value]) => [key, String(value)]))}`
    : ''
  return (signal) =>
    deepseekFetch76(`/outside/${service}${path}${search}`, {
      signal,
      headers: relayHeaders65({
        ...(accept && { Accept: accept }),
        ...(body !== undefined && { 'Content-Type': 'application/json' }),
      }),
      ...(body !== undefined && { method: 'POST', body: JSON.stringify(body) }),
    })
}

/** As long as the relay hasn't told, it may have it. */
export function hasService(service: OutsideName): boolean {
  return state.health[RELAY65]?.outside?.[service] !== false
}
