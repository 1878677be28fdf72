import { extractUrls, normalizeUrl } from '#rules/pages/urls'
import { cut, safely, textOf, withoutAccents } from '#rules/text'

export interface BrowserResult {
  type: 'browser_result'
  url: string
  title: string
  status: string
  summary: string
  screenshot: unknown
  content: string
  verified: boolean
  /** Why the result is not verified; empty when it is. */
  verification: string
}

export function browserResult(fields: Partial<Omit<BrowserResult, 'type'>>): BrowserResult {
  const { url, title, status, summary, screenshot, content, verified, verification } = fields ?? {}
  return {
    type: 'browser_result',
    url: textOf(url),
    title: textOf(title),
    status: textOf(status) || 'failed',
    summary: textOf(summary),
    screenshot: screenshot ?? null,
    content: textOf(content),
    verified: Boolean(verified),
    verification: textOf(verification),
  }
}

export interface NavigationCheck {
  ok: boolean
  /** Empty when ok. */
  reason: string
  redirected?: true
  actualUrl?: string
  title?: string
}

/** What counts is the address that the page reports: a login wall or a hotel's network answers for any other. */
export function verifyNavigation(asked: string, reported: string, title: string): NavigationCheck {
  const actualUrl = textOf(reported)
  if (!actualUrl) return { ok: false, reason: 'no page address came back' }
  const [wanted, reached] = [hostOf(normalizeUrl(asked)), hostOf(actualUrl)]
  if (wanted && reached && wanted !== reached) {
    const reason = `redirected to ${reached} — the requested page did not load`
    return { ok: false, reason, redirected: true, actualUrl }
  }
  return { ok: true, reason: '', actualUrl, title: textOf(title) }
}

function hostOf(url: string): string {
  return safely(() => new URL(url).hostname.toLowerCase(), '')
}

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

export interface ViewElement {
  /** It can be clicked or typed into. */
  interactable?: boolean
  name?: string
  label?: string
  value?: string
  /** In pixels. */
  rect?: { w: number; h: number }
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

export interface PageView {
  elements: readonly ViewElement[]
  /** In pixels, 0 when unknown. */
  width: number
  height: number
}

/** Why a view has too little to click, or null. A small window may well show little. */
export function thinViewReason(view: PageView): string | null {
  const { elements = [], width = 0, height = 0 } = view ?? {}
  const count = elements.filter((element) => element?.interactable).length
  const small = width > 0 && width < 400 && height > 0 && height < 300
  if (small || count >= 3) return null
  return `thin view: only ${count} interactable element(s) — drive the page with the browser tool instead of clicking it`
}

/** What can be clicked is the last to be left out. */
export function keepInteractableFirst<Element extends ViewElement>(
  elements: readonly Element[],
  cap?: number,
): { kept: Element[]; omitted: number } {
  const all = elements ?? []
  const sorted = [...all.filter((element) => element.interactable), ...all.filter((element) => !element.interactable)]
  const kept = sorted.slice(0, cap ?? all.length)
  return { kept, omitted: all.length - kept.length }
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
