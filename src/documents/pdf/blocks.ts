/*
 * Turns plain text or Markdown into one flat list of blocks, from top to bottom, that carry their
 * own indent. Markdown is first rewritten as text, for formulas, notes and rules, and only then
 * split into tokens. Block tokens go through `blockOf`, which calls itself by way of `blocksOf`
 * for quotes and lists and hands the indent down. Words go through `spansOf`, which hands bold,
 * italic and links down in the same way, so nothing nested is left in the result.
 */
import { Marked, type Tokens } from 'marked'
import type { Face } from '#documents/pdf/letters'
import { pageBreak } from '#files/pdf/layout'
import { extractFootnotes68 } from '#render/callouts-and-footnotes'
import { addressesBelow, lonelyTilde, wideBold } from '#render/marks'
import { plainFormulas } from '#render/maths'
import { outsideCode } from '#render/outside-code'
import { largestOf } from '#rules/largest'

export interface Span extends Face {
  /**
   * A forced line break is a span of its own whose text is exactly "\n"; `paragraphOf` knows it by
   * that.
   */
  text: string
  href?: string
  /** It no longer holds: an old price, a “not”. */
  struck?: boolean
}

/** What stands in a document, from top to bottom. */
export type Block =
  | { kind: 'text'; spans: Span[]; level?: number; indent: number; marker?: string; isQuote?: boolean }
  | { kind: 'code'; text: string; indent: number }
  | { kind: 'table'; rows: Span[][][]; isHeadless?: true }
  | { kind: 'picture'; name: string; said: string }
  | { kind: 'rule' }
  | { kind: 'page' }

/** Each line as it stands there, with the blanks before it. */
export function plainBlocks(text: string): Block[] {
  return tidy(text)
    .split('\n')
    .map((line) => ({ kind: 'text', spans: [{ text: line }], indent: 0 }))
}

/** Breaks and blanks in one form, and letters in one piece with their accents. */
export function tidy(text: string): string {
  // The order matters: "\r" and tabs are control characters themselves, so they must be turned
  // into breaks and blanks before the third step removes what is left of that kind.
  return text
    .replace(/\r\n?/g, '\n')
    .replaceAll('\t', '    ')
    .replace(/[^\P{Cc}\n]|[\u200B\u2028\u2029\uFEFF]/gu, '')
    .normalize('NFC')
}

/**
 * An instance of its own keeps these extensions out of the `marked` that other code may share.
 */
const markdown = new Marked({ gfm: true }, { extensions: [wideBold, lonelyTilde] }, addressesBelow)

export function markdownBlocks(text: string): Block[] {
  return blocksOf(markdown.lexer(withRules(withNotes(outsideCode(tidy(text), plainFormulas)))), { indent: 0 })
}

/** Notes stand below the text, each by its number. */
function withNotes(text: string): string {
  const { text: body, notes } = extractFootnotes68(text)
  if (notes.size === 0) return text
  // Numbers follow the order in which the notes are listed, from 1, and not the order of their
  // marks in the text.
  const places = new Map(Array.from(notes.keys(), (id, at) => [id, at + 1]))
  // The brackets are escaped so that Markdown shows them and makes no link of them. With notes "a"
  // and "b", "[^b]" becomes "\[2\]"; a mark without a note stays as it was typed.
  const marked = outsideCode(body, (prose) =>
    prose.replace(/\[\^([\w-]{1,20})\]/g, (mark, id) => (places.has(id) ? `\\[${places.get(id)}\\]` : mark)),
  )
  const list = Array.from(notes, ([id, note]) => `\\[${places.get(id)}\\] ${note}`)
  return `${marked.trimEnd()}\n\n---\n\n${list.join('\n\n')}`
}

/** A line right below a paragraph is meant as one, and would else make a heading of it. */
function withRules(text: string): string {
  let isCode = false
  let before = ''
  const lines = text.split('\n').map((line) => {
    if (/^ {0,3}(?:```|~~~)/.test(line)) isCode = !isCode
    // Dashes count as a rule only below a line with something besides blanks, pipes and dashes.
    // "Total" above "---" gets an empty line between them, while dashes inside fenced code stay
    // untouched.
    const isRule = !isCode && /^-{3,}$/.test(line) && /[^\s|-]/.test(before)
    before = line
    return isRule ? `\n${line}` : line
  })
  return lines.join('\n')
}

interface Where {
  indent: number
  isQuote?: boolean
}

/**
 * Added for each level: a list inside a quote stands at 18 + 18 = 36.
 */
const step = 18

function blocksOf(tokens: readonly Tokens.Generic[], where: Where): Block[] {
  return tokens.flatMap((token) => blockOf(token, where))
}

function blockOf(token: Tokens.Generic, where: Where): Block[] {
  switch (token.type) {
    case 'heading':
      return [{ kind: 'text', spans: spansOf(token.tokens), level: Math.min(token.depth, 4), ...where }]
    case 'paragraph':
    case 'text':
      return paragraphOf(token, where)
    case 'code':
      return [{ kind: 'code', text: token.text, indent: where.indent }]
    case 'blockquote':
      // Everything inside starts from this new place, so paragraphs and lists in the quote inherit
      // `isQuote`.
      return blocksOf(token.tokens ?? [], { indent: where.indent + step, isQuote: true })
    case 'list':
      return listOf(token as Tokens.List, where)
    case 'table': {
      const { header, rows } = token as Tokens.Table
      // Markdown knows no table without a head, so whoever wants none leaves it empty.
      const isHeadless = rows.length > 0 && header.every(({ text }) => !text.trim())
      // An empty head without rows below it is kept, so a table has at least one row.
      const shown = isHeadless ? rows : [header, ...rows]
      const cells = shown.map((row) => row.map((cell) => spansOf(cell.tokens)))
      return [{ kind: 'table', rows: cells, ...(isHeadless && { isHeadless }) }]
    }
    case 'hr':
      // A line to write on stands alone below a letter.
      return /^\s*_/.test(token.raw) ? [{ kind: 'text', spans: [{ text: '____' }], ...where }] : [{ kind: 'rule' }]
    case 'html': {
      // Compared before the tags are taken out, while the text is still whole.
      if (token.text.trim() === pageBreak) return [{ kind: 'page' }]
      const text = withoutTags(token.text).trim()
      return text ? [{ kind: 'text', spans: [{ text }], ...where }] : []
    }
    default:
      return []
  }
}

/**
 * Broken wherever the next word had no room, as in an e-mail: then a break means nothing. That in an address or between
 * two clauses does.
 */
function isWrapped(text: string): boolean {
  const lines = text.split('\n')
  const widest = largestOf(lines.map(({ length }) => length))
  // A line is full if the next word would have made it longer than the widest. With a widest line
  // of 70, one of 66 before "should" is full (66 + 1 + 6 = 73), and one of 40 is not. A single
  // line that isn't full keeps all breaks of the paragraph.
  const isFull = (line: string, next: string) => line.length + 1 + next.split(' ', 1)[0]!.length > widest
  return widest > 60 && lines.slice(1).every((next, place) => isFull(lines[place]!, next))
}

function paragraphOf(token: Tokens.Generic, where: Where): Block[] {
  const tokens = token.tokens ?? [token]
  const pictures = tokens.filter(({ type }) => type === 'image')
  // Pictures become blocks only if nothing but breaks and blanks stands beside them. Among words,
  // `spansOf` puts their description in their place.
  if (pictures.length > 0 && tokens.every(({ type, raw }) => type === 'image' || type === 'br' || !raw.trim())) {
    return (pictures as Tokens.Image[]).map(({ href, text }) => ({ kind: 'picture', name: href, said: text }))
  }
  const spans = spansOf(tokens)
  const isBreak = ({ text }: Span) => text === '\n'
  // Only breaks inside a span's text turn into blanks; forced ones stay even in wrapped text.
  const joined = isWrapped(token.raw.trimEnd())
    ? spans.map((span) => (isBreak(span) ? span : { ...span, text: span.text.replaceAll('\n', ' ') }))
    : spans
  return [{ kind: 'text', spans: joined, ...where }]
}

function listOf({ items, ordered, start }: Tokens.List, where: Where): Block[] {
  return items.flatMap((item, place) => {
    const box = item.task ? (item.checked ? '☑' : '☐') : '•'
    // A list that starts at 3 numbers its third item 3 + 2, "5.".
    const marker = ordered ? `${Number(start || 1) + place}.` : box
    const inner = blocksOf(item.tokens, { ...where, indent: where.indent + step })
    const [first] = inner
    // The marker goes onto the item's first text. Where the item begins with code, a table or a
    // nested list whose text already has a marker, an empty text carries it instead.
    if (first?.kind === 'text' && !first.marker) return [{ ...first, marker }, ...inner.slice(1)]
    return [{ kind: 'text', spans: [], ...where, indent: where.indent + step, marker }, ...inner]
  })
}

function spansOf(tokens: readonly Tokens.Generic[] = [], face: Omit<Span, 'text'> = {}): Span[] {
  return tokens.flatMap((token): Span[] => {
    // What is added here joins what came from outside, so italic words within bold ones are both.
    const inner = (more: Omit<Span, 'text'> = {}) => spansOf(token.tokens, { ...face, ...more })
    switch (token.type) {
      case 'strong':
        return inner({ bold: true })
      case 'em':
        return inner({ italic: true })
      case 'del':
        return inner({ struck: true })
      case 'codespan':
        return [{ ...face, code: true, text: token.text }]
      case 'link':
        // Other addresses, such as relative ones, lose the link and keep their words.
        return inner(/^(?:https?|mailto):/i.test(token.href) ? { href: token.href } : {})
      case 'br':
        return [{ ...face, text: '\n' }]
      case 'html':
        return /^<br\b/i.test(token.text) ? [{ ...face, text: '\n' }] : []
      case 'image':
        return [{ ...face, text: token.text }]
      // `listOf` has already made the marker of it.
      case 'checkbox':
        return []
      default:
        // References are decoded only at the leaves, where no tokens lie deeper; code skips this
        // and keeps "&amp;" or "[x]" as its token has it.
        return token.tokens ? inner() : [{ ...face, text: withBoxes(plain(token.text ?? token.raw)) }]
    }
  })
}

/** Boxes to tick, as they are drawn on a keyboard. */
const withBoxes = (text: string) => text.replace(/\[ ?\](?!\()/g, '☐').replace(/\[[xX]\](?!\()/g, '☑')

const references: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'", nbsp: '\u00A0' }

function plain(text: string): string {
  // One pass decodes each reference once: "&amp;lt;" becomes "&lt;" and not "<".
  return text.replace(/&(?:(\w+)|#(\d{1,6}));/g, (whole, name?: string, code?: string) => {
    if (code) return String.fromCodePoint(Math.min(Number(code), 0x10ffff))
    // `hasOwn` keeps a name like "constructor" from finding what each object inherits; unknown
    // names stay as typed.
    return name && Object.hasOwn(references, name) ? references[name]! : whole
  })
}

function withoutTags(text: string): string {
  // Tags go first, so that a written "&lt;b&gt;" survives as the text "<b>".
  return plain(text.replace(/<[^<>]*>/g, ''))
}
