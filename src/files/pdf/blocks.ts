/*
 * Turns plain text or Markdown into a flat list of blocks. Both ways begin with tidy; Markdown
 * then goes through the lexer of marked, whose nested tokens blocksOf and spansOf walk down.
 * Nesting of lists and quotes survives only as indent, marker and isQuote, and nesting of inline
 * styles as flags on each span.
 */
import { Marked, type Tokens } from 'marked'
import type { Face } from '#files/pdf/letters'

export interface Span extends Face {
  text: string
  href?: string
}

/** What stands in a document, from top to bottom. */
export type Block =
  | { kind: 'text'; spans: Span[]; level?: number; indent: number; marker?: string; isQuote?: boolean }
  | { kind: 'code'; text: string; indent: number }
  | { kind: 'table'; rows: Span[][][] }
  | { kind: 'rule' }

/** Each line as it stands there, with the blanks before it. */
export function plainBlocks(text: string): Block[] {
  // An empty line becomes a block too, with an empty span, so the distances between lines are
  // kept.
  return tidy(text)
    .split('\n')
    .map((line) => ({ kind: 'text', spans: [{ text: line }], indent: 0 }))
}

/** Breaks and blanks in one form, and letters in one piece with their accents. */
export function tidy(text: string): string {
  // The order matters: carriage returns and tabs are control characters themselves, so they have
  // to be replaced before the third step removes all of those but the line feed. Otherwise lines
  // would run together and indents vanish.
  return text
    .replace(/\r\n?/g, '\n')
    .replaceAll('\t', '    ')
    .replace(/[^\P{Cc}\n]|[\u200B\u2028\u2029\uFEFF]/gu, '')
    .normalize('NFC')
}

/**
 * An instance of its own, so options set on the shared one of marked don't reach it.
 */
const markdown = new Marked({ gfm: true })

export function markdownBlocks(text: string): Block[] {
  return blocksOf(markdown.lexer(tidy(text)), { indent: 0 })
}

interface Where {
  indent: number
  isQuote?: boolean
}

/**
 * Added to the indent for each level of a list or quote: an item in a list within a quote stands
 * at 36.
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
      // A text token may come without inner tokens; then it is handed on itself as the only one.
      return [{ kind: 'text', spans: spansOf(token.tokens ?? [token]), ...where }]
    case 'code':
      return [{ kind: 'code', text: token.text, indent: where.indent }]
    case 'blockquote':
      // A list inside keeps isQuote, since listOf passes on all of where and changes only the
      // indent.
      return blocksOf(token.tokens ?? [], { indent: where.indent + step, isQuote: true })
    case 'list':
      return listOf(token as Tokens.List, where)
    case 'table': {
      const { header, rows } = token as Tokens.Table
      // The names of the columns are simply the first row; nothing else sets them apart.
      return [{ kind: 'table', rows: [header, ...rows].map((row) => row.map((cell) => spansOf(cell.tokens))) }]
    }
    case 'hr':
      return [{ kind: 'rule' }]
    case 'html': {
      const text = withoutTags(token.text).trim()
      return text ? [{ kind: 'text', spans: [{ text }], ...where }] : []
    }
    default:
      // Blank space between blocks and definitions of links end here and leave nothing.
      return []
  }
}

function listOf({ items, ordered, start }: Tokens.List, where: Where): Block[] {
  return items.flatMap((item, place) => {
    const box = item.task ? (item.checked ? '☑' : '☐') : '•'
    // A list that starts at 3 marks its second item, at place 1, with "4.".
    const marker = ordered ? `${Number(start || 1) + place}.` : box
    const inner = blocksOf(item.tokens, { ...where, indent: where.indent + step })
    const [first] = inner
    // The marker goes onto the item's first text. Where the item begins with code, or with a
    // nested list whose first text has a marker already, an empty text block carries it instead.
    if (first?.kind === 'text' && !first.marker) return [{ ...first, marker }, ...inner.slice(1)]
    return [{ kind: 'text', spans: [], ...where, indent: where.indent + step, marker }, ...inner]
  })
}

/**
 * The face is handed down and added to, so an italic word within a bold phrase ends up as one span
 * with both flags.
 */
function spansOf(tokens: readonly Tokens.Generic[] = [], face: Omit<Span, 'text'> = {}): Span[] {
  return tokens.flatMap((token): Span[] => {
    const inner = (more: Omit<Span, 'text'> = {}) => spansOf(token.tokens, { ...face, ...more })
    switch (token.type) {
      case 'strong':
        return inner({ bold: true })
      case 'em':
        return inner({ italic: true })
      case 'codespan':
        return [{ ...face, code: true, text: token.text }]
      case 'link':
        // A link of another kind, such as a relative one, keeps its words but loses its target.
        return inner(/^(?:https?|mailto):/i.test(token.href) ? { href: token.href } : {})
      case 'br':
        return [{ ...face, text: '\n' }]
      case 'html':
        // Other inline tags go, while the words between them are tokens of their own and stay.
        return /^<br\b/i.test(token.text) ? [{ ...face, text: '\n' }] : []
      case 'image':
        return [{ ...face, text: token.text }]
      default:
        // A break inside a paragraph is none.
        return token.tokens ? inner() : [{ ...face, text: plain(token.text ?? token.raw).replaceAll('\n', ' ') }]
    }
  })
}

const references: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'", nbsp: '\u00A0' }

/**
 * One pass only, so "&amp;lt;" becomes "&lt;" and not "<". A name that isn't in the list stays as
 * it was written.
 */
function plain(text: string): string {
  return text.replace(/&(?:(\w+)|#(\d{1,6}));/g, (whole, name?: string, code?: string) => {
    if (code) return String.fromCodePoint(Math.min(Number(code), 0x10ffff))
    // Without hasOwn, a name such as "constructor" would find what every object inherits.
    return name && Object.hasOwn(references, name) ? references[name]! : whole
  })
}

function withoutTags(text: string): string {
  // Tags go before references are resolved, so a written "&lt;b&gt;" is still there as "<b>".
  return plain(text.replace(/<[^<>]*>/g, ''))
}
