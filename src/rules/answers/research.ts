import { stretches } from '#rules/answers/fences'
import { replaceTags } from '#rules/html-tags'
import { recordOf } from '#rules/record'
import { cut, oneLine, textOf } from '#rules/text'

export interface PageText {
  title: string
  text: string
}

/** Below this, the chosen part of a page is rather a teaser than its text. */
const TEASER = 200

/**
 * The readable text of a page; also for the server, where there is no DOM. Pages are up to megabytes long and may leave
 * any tag open, so everything here goes forward only and never reads a stretch again.
 */
export function htmlToText(html: string): PageText {
  const source = textOf(html)
  const title = decodeEntities(replaceTags(contentOf(source, 'title'), () => '')).trim()
  const page = withoutFurniture(source)
  const body = contentOf(page, 'article') || contentOf(page, 'main') || contentOf(page, 'body') || page
  const text = fewerLines(decodeEntities(replaceTags(body, lineMark)))
    .replace(/[ \t]{2,}/g, ' ')
    .trim()
  const whole = text.length < TEASER ? fewerLines(decodeEntities(replaceTags(page, () => ' '))).trim() : ''
  return { title: cut(title, 300), text: whole.length > text.length ? whole : text }
}

function fewerLines(text: string): string {
  return text.replace(/\n{3,}/g, '\n\n')
}

const lineMarks = [
  [/^<h[1-6][\s/>]/i, '\n## '],
  [/^<\/h[1-6][\s>]/i, '\n'],
  [/^<li[\s/>]/i, '\n- '],
  [/^<\/li[\s>]/i, ''],
] as const

function lineMark(tag: string): string {
  return lineMarks.find(([pattern]) => pattern.test(tag))?.[1] ?? ' '
}

const entities: Readonly<Record<string, string>> = {
  '&amp;': '&',
  '&lt;': '<',
  '&gt;': '>',
  '&quot;': '"',
  '&#39;': "'",
  '&nbsp;': ' ',
}

/** In one pass, so that text which shows an escaped tag does not become a tag. */
function decodeEntities(text: string): string {
  return text.replace(/&(?:amp|lt|gt|quot|#39|nbsp);/g, (entity) => entities[entity]!)
}

/** What stands in the first element of that name; nothing when it is missing or never closed. */
function contentOf(html: string, name: string): string {
  const start = html.search(new RegExp(`<${name}[\\s/>]`, 'i'))
  const open = start < 0 ? -1 : html.indexOf('>', start)
  const end = open < 0 ? -1 : closingTag(html, name, open)
  return end < 0 ? '' : html.slice(open + 1, end)
}

function closingTag(html: string, name: string, from: number): number {
  const closing = new RegExp(`</${name}[\\s>]`, 'gi')
  closing.lastIndex = from
  return closing.exec(html)?.index ?? -1
}

const furniture = /<(?:(script|style|noscript|svg|nav|footer|header|aside|form|iframe|button)(?=[\s/>])|!--)/gi

/** The page without its scripts, menus and comments. */
export function withoutFurniture(html: string): string {
  const neverClosed = new Set<string>()
  let rest = ''
  let done = 0
  for (const { 0: opening, 1: tag, index } of html.matchAll(furniture)) {
    const name = tag?.toLowerCase() ?? ''
    if (index < done || neverClosed.has(name)) continue
    const from = index + opening.length
    const close = name ? closingTag(html, name, from) : html.indexOf('-->', from)
    const end = close < 0 ? -1 : html.indexOf('>', close)
    if (end < 0) {
      neverClosed.add(name)
      continue
    }
    rest += `${html.slice(done, index)} `
    done = end + 1
  }
  return rest + html.slice(done)
}

/** A text as its words alone, so that quotes match whatever marks, dashes and capitals a page or a model prefers. */
export function normalizeQuote(text: string): string {
  return textOf(text)
    .normalize('NFKC')
    .toLowerCase()
    .replace(/\p{Cf}/gu, '')
    .replace(/[^\p{L}\p{M}\p{N}]+/gu, ' ')
    .trim()
}

export type QuoteVerdict = 'exact' | 'partial' | 'missing' | 'no-quote'

const WINDOW = 6
const STEP = 3

/** Whether a source really says what is quoted from it. A short quote is exact or missing, never partial. */
export function quoteSupport(quote: string, source: string): QuoteVerdict {
  const [phrase, page] = [normalizeQuote(quote), normalizeQuote(source)]
  if (!phrase) return 'no-quote'
  if (page.includes(phrase)) return 'exact'
  const words = phrase.split(' ')
  if (words.length < 8) return 'missing'
  let windows = 0
  let found = 0
  for (let at = 0; at + WINDOW <= words.length; at += STEP) {
    windows += 1
    if (page.includes(words.slice(at, at + WINDOW).join(' '))) found += 1
  }
  return found / windows >= 0.6 ? 'partial' : 'missing'
}

export type Finding =
  | { ok: true; claim: string; quote: string; stance: string; date: string; source_url: string }
  | { ok: false; error: string }

/** Reads what a model proposes as a finding. */
export function validateFinding(finding: unknown): Finding {
  const { claim, quote, stance, date, source_url } = recordOf(finding)
  const said = oneLine(textOf(claim))
  const url = textOf(source_url)
  if (!said || !/^https?:\/\//i.test(url))
    return { ok: false, error: 'needs the claim and the http(s) source_url it came from' }
  return {
    ok: true,
    claim: cut(said, 700),
    quote: cut(textOf(quote), 500),
    stance: cut(textOf(stance), 12),
    date: cut(textOf(date), 40),
    source_url: url,
  }
}

const findingReplies = new Map([
  ['unread', 'The page could not be read, so this finding counts as unverified'],
  [
    'missing',
    'That quote is not on the page. Copy the exact words from the page, or this finding counts as unverified',
  ],
  ['no-quote', 'Without a quote this finding counts as unverified; add the exact words.'],
])

/** What the model is told about a finding that failed its check. */
export function findingReplyForState(state: string): string {
  return findingReplies.get(state) ?? 'This finding counts as unverified'
}

/** Marks each citation that points at no source. In code, "[0]" is no citation. */
export function fixCitations(answer: string, valid: readonly number[]): string {
  const known = new Set(valid)
  return stretches(textOf(answer))
    .map(({ fenced, text }) => {
      if (fenced) return text
      return text.replace(/`[^`\n]*`|\[(\d+)\]/g, (marker, number?: string) =>
        number === undefined || known.has(Number(number)) ? marker : '[?]',
      )
    })
    .join('')
}
