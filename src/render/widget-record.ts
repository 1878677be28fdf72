/*
 * Turns loosely typed input into widget records and looks after the state kept for them.
 * `createWidget104` picks a kind, trims and cuts the texts, and gives back either a widget or an
 * error code, with `validateHtml104` deciding about HTML. State lives apart from the widget, in a
 * record keyed by widget id that the caller passes in. It is read there, and a filtered copy takes
 * the place of one entry; toggling a list item goes through both. Refusals come back as values
 * with an `error`.
 */
import { newId } from '#core/ids'
import { isRecord } from '#core/readers'
import type { WidgetState } from '#core/records'
import { cut, textOf } from '#rules/text'

/**
 * Merged into the shared types, so the `WidgetState` imported above gets its shape from here.
 */
declare module '#core/records' {
  interface Message {
    widget104?: Widget
  }
  /** What the user did in a widget, under the names that the widget gave it. */
  interface WidgetState {
    [name: string]: unknown
  }
}

/** A card within an answer that the user can work with. */
export interface Widget {
  id: string
  kind: 'html' | 'list' | 'agenda' | 'letter'
  title: string
  /** Stands where the widget can't be shown. */
  fallback: string
  createdAt: number
  html?: string
  /** Markdown. */
  body?: string
  signoff?: string
  items?: WidgetItem[]
}

export interface WidgetItem {
  id: string
  text: string
  /** When it is, in words. */
  at: string
  /** As it was supplied; the ticks that are shown come from the stored state. */
  done: boolean
}

type HtmlError = 'no-html' | 'too-big' | 'has-form' | 'expiring-url'
export type HtmlCheck = { ok: true; error?: undefined } | { ok?: undefined; error: HtmlError; reason: string }
export type WidgetResult =
  | { widget: Widget; error?: undefined }
  | { widget?: undefined; error: HtmlError | 'bad-kind' | 'no-body' | 'no-items' | 'no-file'; reason?: string }

/**
 * In bytes, unlike the limits below, which are handed to `cut`.
 */
export const MAX_HTML104: number = 1024 * 1024
export const MAX_FALLBACK104 = 120
export const MAX_TITLE104 = 120
export const MAX_ITEMS104 = 50
export const MAX_ITEM_TEXT104 = 500
const longestBody = 8000
const longestSignoff = 200

/** Addresses that are gone soon after they were made. */
export const EXPIRING_URL104: readonly RegExp[] = [
  /cdninstagram/i,
  /x-amz-(?:signature|expires)/i,
  /[?&](?:token=|signature=|expires=\d)/i,
]

/**
 * Keyed by the error type, so a new code doesn't compile until it has its sentence.
 */
const reasons: Record<HtmlError, string> = {
  'no-html': 'The widget has no HTML.',
  'too-big': 'The widget is over 1 MB.',
  'has-form': 'A widget never uses a form element.',
  'expiring-url': 'An image link in the widget looks like an expiring signed link. Use a stable public URL instead.',
}

/**
 * Counts encoded bytes, not characters: "é" has length 1 but counts 2. Null and undefined count 0.
 */
export function utf8Bytes104(text?: string | null): number {
  return new TextEncoder().encode(text ?? '').length
}

export function validateHtml104(html: unknown): HtmlCheck {
  const error = errorOf(html)
  return error ? { error, reason: reasons[error] } : { ok: true }
}

/**
 * The order matters: the later checks need a string, and the size check keeps the patterns from
 * running over more than 1 MB. Exactly 1,048,576 bytes still pass.
 */
function errorOf(html: unknown): HtmlError | undefined {
  if (typeof html !== 'string' || !html.trim()) return 'no-html'
  if (utf8Bytes104(html) > MAX_HTML104) return 'too-big'
  // The character after the name keeps other tags out: "<form>" and "<form id" match, "<format>"
  // doesn't.
  if (/<form[\s>]/i.test(html)) return 'has-form'
  const sources = Array.from(html.matchAll(/src\s*=\s*["']([^"']*)["']/gi), ([, source]) => source!)
  return sources.some(isFleeting) ? 'expiring-url' : undefined
}

/**
 * The shared patterns have no `g` flag, so `test` remembers no position from one source to the
 * next. "?expires=17" matches, "?expires=soon" doesn't.
 */
function isFleeting(source: string): boolean {
  return /^data:(?:audio|video)\//i.test(source) || EXPIRING_URL104.some((pattern) => pattern.test(source))
}

/** What a producer gives, which may come from a model. */
export interface WidgetInput {
  kind?: unknown
  title?: unknown
  fallback?: unknown
  html?: unknown
  body?: unknown
  signoff?: unknown
  items?: unknown
}

export function createWidget104(input: WidgetInput): WidgetResult {
  const kind = (['html', 'list', 'agenda', 'letter'] as const).find((one) => one === input.kind)
  if (!kind) return { error: 'bad-kind' }
  // Trimmed before it is cut, so blanks at the ends don't count towards the limit. A blank title
  // becomes "Widget", and a blank fallback takes the title.
  const title = cut(textOf(input.title).trim(), MAX_TITLE104) || 'Widget'
  const fallback = cut(textOf(input.fallback).trim(), MAX_FALLBACK104) || title
  const widget: Widget = { id: newId('w104-'), kind, title, fallback, createdAt: Date.now() }
  if (kind === 'html') {
    const check = validateHtml104(input.html)
    // The cast holds because only strings pass the check. A failed check is itself a valid result
    // and carries its reason along.
    return check.ok ? { widget: { ...widget, html: input.html as string } } : check
  }
  if (kind === 'letter') {
    const body = cut(textOf(input.body).trim(), longestBody)
    const signoff = cut(textOf(input.signoff), longestSignoff)
    return body ? { widget: { ...widget, body, signoff } } : { error: 'no-body' }
  }
  // Unusable items go before the limit is applied: of 60 entries with 15 blank ones, 45 stay.
  const items = (Array.isArray(input.items) ? input.items : []).flatMap(readItem).slice(0, MAX_ITEMS104)
  return items.length > 0 ? { widget: { ...widget, items } } : { error: 'no-items' }
}

/**
 * Gives a list of one or none, so that `flatMap` drops what is no record or has no text.
 */
function readItem(raw: unknown): WidgetItem[] {
  const text = isRecord(raw) && cut(textOf(raw.text).trim(), MAX_ITEM_TEXT104)
  if (!text) return []
  return [{ id: textOf(raw.id) || newId('wi104-'), text, at: textOf(raw.at), done: Boolean(raw.done) }]
}

export function fallback104({ fallback, title }: Partial<Widget>): string {
  return cut(textOf(fallback).trim() || textOf(title) || 'Widget', MAX_FALLBACK104)
}

type States = Record<string, WidgetState>
export type StateResult = { state: WidgetState; error?: undefined } | { error: 'no-store' | 'bad-state' | 'too-big' }

const mostKeys = 100
const longestValue = 2000
/** One widget must not fill the store that everything else lives in too. */
const largestState = 100_000

/**
 * The own-property check keeps an id such as "constructor" from finding something inherited. The
 * stored object itself is handed out, not a copy; the empty one for an unknown id isn't put into
 * the store.
 */
export function getWidgetState104(states: States | null | undefined, id: string): WidgetState {
  return (states && Object.hasOwn(states, id) && states[id]) || {}
}

/** Takes the place of the widget's whole state. */
export function setWidgetState104(states: unknown, id: string, next: unknown): StateResult {
  if (!isRecord(states)) return { error: 'no-store' }
  if (typeof next !== 'object' || next === null) return { error: 'bad-state' }
  // Keeps two levels: `{ a: { b: { c: 1 } } }` becomes `{ a: {} }`. Arrays turn into records,
  // `['x']` into `{ 0: 'x' }`, and null is dropped.
  const state = keep(next, (value) => (typeof value === 'object' && value !== null ? keep(value, plain) : plain(value)))
  // Needed beside the limits for single values, since 100 texts of 2000 characters would already
  // make 200,000. On refusal the former state stays.
  if (JSON.stringify(state).length > largestState) return { error: 'too-big' }
  states[id] = state
  return { state }
}

/**
 * Entries are counted before unreadable ones are dropped, so those use up places too.
 */
function keep(record: object, read: (value: unknown) => unknown): WidgetState {
  const entries = Object.entries(record).slice(0, mostKeys)
  return Object.fromEntries(
    entries.map(([name, value]) => [name, read(value)]).filter(([, value]) => value !== undefined),
  )
}

function plain(value: unknown): unknown {
  if (typeof value === 'string') return cut(value, longestValue)
  return typeof value === 'number' || typeof value === 'boolean' ? value : undefined
}

export function isTicked(states: States | null | undefined, id: string, item: string): boolean {
  return Boolean(ticksOf(states, id)[item])
}

/**
 * Writes a whole new state that holds `checked` alone. An item without an entry counts as not
 * ticked, so its first toggle gives true. Without a store this ends in "no-store".
 */
export function toggleListItem104(states: States | null | undefined, id: string, item: string): StateResult {
  const checked = ticksOf(states, id)
  return setWidgetState104(states, id, { checked: { ...checked, [item]: !checked[item] } })
}

/**
 * Makes a fresh record of booleans, whatever was stored under `checked`, so callers may change it
 * without touching the store.
 */
function ticksOf(states: States | null | undefined, id: string): Record<string, boolean> {
  const { checked } = getWidgetState104(states, id)
  return Object.fromEntries(Object.entries(isRecord(checked) ? checked : {}).map(([item, is]) => [item, Boolean(is)]))
}
