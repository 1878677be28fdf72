import type { ViewElement } from '#rules/pages/page-view'
import { extractUrls } from '#rules/pages/urls'
import { cut, textOf, withoutAccents } from '#rules/text'

export interface BrowseGoal {
  action: 'browse_and_research'
  /** What the page is to be about; may be empty. */
  topic: string
  /** The first address of the request, or empty. */
  target: string
  requiredFacts: string[]
}

// Names are written with a capital, and that tells "about Nairobi" from "about it".
const topic = /\b(?:about|on|for|search|search for|look up|find)\s+([A-Z][\p{L}\p{M}'’ -]{2,60})/u

const factWords = /\b(?:population|founded|capital|weather|temperature|price|when|who|where)\b/gi

/** Keeps apart where a request wants to go and what it wants to know. */
export function goalFromBrowserRequest(request: string): BrowseGoal {
  const text = textOf(request)
  return {
    action: 'browse_and_research',
    topic: text.match(topic)?.[1]?.trim() ?? '',
    target: extractUrls(text)[0] ?? '',
    requiredFacts: [...new Set((text.match(factWords) ?? []).map((fact) => fact.toLowerCase()))],
  }
}

/** At least half of the topic's longer words stand on the page. A home page is no page about a city. */
export function contentAboutTopic(pageText: string, wanted: string): boolean {
  const page = textOf(pageText).toLowerCase()
  const words = textOf(wanted)
    .toLowerCase()
    .split(/\s+/)
    .filter((word) => word.length > 2)
  return words.filter((word) => page.includes(word)).length >= words.length / 2
}

export interface ShotFacts {
  bytes?: number
  width?: number
  height?: number
  distinctColors?: number
}

export function isBlankShot(facts?: ShotFacts | null): boolean {
  if (!facts) return true
  if (typeof facts.distinctColors === 'number') return facts.distinctColors <= 1
  return typeof facts.bytes === 'number' && facts.bytes <= 0
}

/** Exact beats prefix, prefix beats substring, and of equal ones the smaller element wins. 0 is no match. */
export function elementRank(element: ViewElement, query: string): number {
  const wanted = folded(query)
  const label = folded(element?.name || element?.label || element?.value)
  if (!wanted || !label.includes(wanted)) return 0
  const base = label === wanted ? 100 : label.startsWith(wanted) ? 60 : 30
  const size = Math.floor((element.rect?.w ?? 0) * (element.rect?.h ?? 0))
  const score = base * 1_000_000 - Math.min(size, 999_999)
  return element.interactable === false ? Math.floor(score / 2) + 1 : score
}

function folded(text: unknown): string {
  return withoutAccents(textOf(text)).toLowerCase()
}

export interface CutText {
  text: string
  truncated: boolean
  /** The full length in characters. */
  total: number
}

/** Whoever reads a cut text must know that there was more. */
export function truncateWithNotice(text: unknown, cap: number): CutText {
  const whole = textOf(text)
  const total = whole.length
  if (!(cap > 0) || total <= cap) return { text: whole, truncated: false, total }
  return { text: `${cut(whole, cap)}\n\n[Truncated — ${total} total chars]`, truncated: true, total }
}
