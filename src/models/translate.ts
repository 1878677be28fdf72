import { isRecord, shape } from '#core/readers'
import { genSignal } from '#core/running'
import { state } from '#core/state'
import { save } from '#core/storage'
import { isTemporary } from '#core/temporary'
import { notePasted } from '#memory/of-others'
import { jsonRequest } from '#models/adapter-services'
import { vexoraReviewTranslation76 } from '#models/review-translation'
import { deepseekFetch76, relayHeaders65 } from '#relay/request'
import { cleanTerms, newTerms, type Term } from '#rules/language/glossary'
import { shortCode } from '#rules/language/short-code'
import { cut, messageOf } from '#rules/text'
import { dsErr } from '#rules/wire/provider-routes'

export interface Translation {
  text: string
  /** A model has read it again. */
  reviewed: boolean
  /** How the relay has found it to keep to the glossary. */
  check: { ok: boolean; entries: number; masked: number } | null
}

export interface LongTranslation extends Translation {
  check: NonNullable<Translation['check']>
  glossary: Term[]
}

export interface TranslationOptions {
  /** The code of the text's own language. */
  from?: string
  glossary?: Term[]
  reviewed?: boolean
  signal?: AbortSignal
  sessionId?: string
}

const mostAtOnce = 4000
const nothing = (): LongTranslation => ({
  text: '',
  glossary: [],
  reviewed: false,
  check: { ok: true, entries: 0, masked: 0 },
})
const unavailable = () => dsErr('TRANSLATION_UNAVAILABLE', 'Translation is unavailable right now.')

/** Has the relay translate what fits into one request. Its failures can be shown to the user as they are. */
export function translateText(
  text: string,
  target: string | undefined,
  provider: string | undefined,
  options: TranslationOptions & { returnMeta: true },
): Promise<Translation>
export function translateText(
  text: string,
  target?: string,
  provider?: string,
  options?: TranslationOptions,
): Promise<string>
export async function translateText(
  text: string,
  target: string = 'en',
  provider: string = 'bing',
  options: TranslationOptions & { returnMeta?: true } = {},
): Promise<string | Translation> {
  const translation = text.trim() ? await translate(text, target, provider, options) : nothing()
  const { reviewed, check } = translation
  return options.returnMeta ? { text: translation.text, reviewed, check } : translation.text
}

async function translate(
  text: string,
  targetLanguage: string,
  provider: string,
  { from, glossary, reviewed, signal, sessionId }: TranslationOptions,
): Promise<Translation> {
  if (text.length > mostAtOnce) throw dsErr('TRANSLATION_TOO_LONG', 'Translate at most 4000 characters at a time.')
  checkProvider(provider, sessionId)
  const body = {
    text,
    targetLanguage,
    provider,
    purpose: 'translate',
    sourceLanguage: from || undefined,
    glossary: glossary?.length ? glossary : undefined,
    reviewed: reviewed === true || undefined,
  }
  const response = await send(body, signal)
  if (!response.ok) throw unavailable()
  const reply: unknown = await response.json().catch((error: Error) => {
    throw error.name === 'SyntaxError' ? unavailable() : error
  })
  const { translation, check, reviewed: wasReviewed } = isRecord(reply) ? reply : {}
  return {
    text: typeof translation === 'string' ? translation : '',
    reviewed: wasReviewed === true,
    check: readCheck(check) ?? null,
  }
}

const readCheck = shape(() => ({ ok: true, entries: 0, masked: 0 }))

function checkProvider(provider: string, sessionId?: string): void {
  if (provider === 'bing' || provider === 'google') return
  if (provider !== 'deepseek') {
    throw dsErr('INVALID_REQUEST', `Unknown translation provider: ${provider}. The providers are bing and google.`)
  }
  const why = sessionId ? 'Paid translation is not live yet.' : 'Paid translation needs a live DeepSeek session.'
  throw dsErr('TRANSLATION_SESSION_INACTIVE', why)
}

const patience = 60_000

/** Once more when the first request took too long, unless the caller has a clock of its own. */
async function send(body: object, signal?: AbortSignal): Promise<Response> {
  const once = () =>
    deepseekFetch76('/deepseek/translate', jsonRequest(body, { relayHeaders65 }, signal ?? genSignal(patience)))
  return once().catch((error) => {
    if (signal || !tookTooLong(error)) throw error
    return once()
  })
}

export function tookTooLong(error: unknown): boolean {
  const { name = '' } = error instanceof Error ? error : {}
  return /^(?:Abort|Timeout)Error$/.test(name) || /time ?out|timed ?out|abort/i.test(messageOf(error))
}

/**
 * Translates a text of any length, piece by piece. What is learnt about its names and terms in one piece is kept to in
 * the next, and in later translations where `isOwn`: a letter may want a word to be the name of a stranger from now on.
 */
export async function translateLong74(
  text: string,
  target?: string,
  provider: string = 'bing',
  { from, review = true, isOwn = false }: { from?: string; review?: boolean; isOwn?: boolean } = {},
): Promise<LongTranslation> {
  const result = nothing()
  if (!text.trim()) return result
  const language = shortCode(target)
  result.glossary = cleanTerms(state.translationGlossary76)
  result.check.entries = result.glossary.length
  result.reviewed = review
  const translated: string[] = []
  for (const piece of pieces(text)) {
    const { text: first, check } = await translateText(piece, language, provider, {
      from: from === 'latin' ? undefined : from,
      glossary: result.glossary,
      returnMeta: true,
    })
    if (!first.trim()) throw new Error('Translation came back empty.')
    if (check?.ok === false) result.check.ok = false
    if (typeof check?.masked === 'number') result.check.masked += check.masked
    translated.push(review ? await reviewed(piece, first.trim(), language, result) : first)
  }
  if (isOwn) keepTerms(result.glossary)
  result.text = translated.join('\n\n')
  return result
}

const longestPiece = 3800
const shortestPiece = 1800

/** Cut at a blank, unless that would leave too little. */
function* pieces(text: string): Generator<string> {
  let rest = text
  while (rest) {
    const blank = rest.length > longestPiece ? rest.lastIndexOf(' ', longestPiece) : -1
    const piece = cut(rest, blank > shortestPiece ? blank : longestPiece)
    yield piece
    rest = rest.slice(piece.length).trimStart()
  }
}

/** A translation that nobody could review is still a translation. */
async function reviewed(piece: string, first: string, target: string, result: LongTranslation): Promise<string> {
  try {
    const { text, glossary } = await vexoraReviewTranslation76(piece, first, target, result.glossary)
    result.glossary.push(...newTerms(result.glossary, glossary))
    return text
  } catch {
    result.reviewed = false
    return first
  }
}

/** A temporary chat leaves nothing behind. */
function keepTerms(found: readonly Term[]): void {
  const fresh = isTemporary() ? [] : newTerms(state.translationGlossary76, found)
  if (fresh.length === 0) return
  state.translationGlossary76.push(...fresh)
  // A translator has put them so, and whatever is longer than a name could be an order.
  notePasted(fresh.map(({ translated }) => translated))
  save()
}
