/*
 * Reads simple HTML and CSS with patterns alone, without building a tree. One half turns a page
 * into a flat list of blocks with decoded text, the other turns style rules into values for five
 * selectors. The two share no state and can be called in either order.
 */
import { decodeHTML } from 'entities'

export type PageBlock =
  | { type: 'h1' | 'h2' | 'h3' | 'p' | 'quote'; text: string }
  | { type: 'li'; ordered: boolean; text: string }
  | { type: 'hr' }
  | { type: 'table'; rows: string[][] }
  | { type: 'img'; src: string; alt: string }

/**
 * The lookahead keeps a tag like "<p-card>" from passing as "<p>". A match takes in its whole
 * content, so a paragraph within a quote is only part of the quote's text.
 */
const element = /<(h[1-3]|p|ul|ol|table|blockquote)\b(?![\w-])[^>]*>([\s\S]*?)<\/\1\s*>|<(img|hr)\b([^>]*)>/gi

/** What of a page can be laid out, from top to bottom. Whatever stands outside these elements is passed over. */
export function parseHtmlBlocks116(html: string): PageBlock[] {
  return [...html.matchAll(element)].flatMap(([, tag = '', content = '', single, attributes = '']): PageBlock[] => {
    if (single?.toLowerCase() === 'hr') return [{ type: 'hr' }]
    if (single) return [{ type: 'img', src: attribute(attributes, 'src'), alt: attribute(attributes, 'alt') }]
    const name = tag.toLowerCase()
    if (name === 'ul' || name === 'ol') {
      return inside(content, 'li').map((text) => ({ type: 'li', ordered: name === 'ol', text: textOf(text) }))
    }
    if (name === 'table') {
      const rows = inside(content, 'tr').map((row) => inside(row, 't[dh]').map(textOf))
      // Rows without cells are dropped, and a table with no rows left gives no block.
      const filled = rows.filter(({ length }) => length > 0)
      return filled.length > 0 ? [{ type: 'table', rows: filled }] : []
    }
    const text = textOf(content)
    // An empty paragraph vanishes, while an empty heading or quote stays as a block without text.
    if (name === 'p') return text ? [{ type: 'p', text }] : []
    return [{ type: name === 'blockquote' ? 'quote' : (name as 'h1' | 'h2' | 'h3'), text }]
  })
}

function inside(html: string, name: string): string[] {
  // `name` may be a pattern, as "t[dh]" is; "\1" then asks for the same closing tag that was
  // opened.
  return Array.from(html.matchAll(new RegExp(`<(${name})\\b[^>]*>([\\s\\S]*?)</\\1\\s*>`, 'gi')), ([, , text]) => text!)
}

function attribute(attributes: string, name: string): string {
  // Only quoted values are read; a missing one gives an empty text.
  const [, quoted, single] = new RegExp(`\\b${name}\\s*=\\s*(?:"([^"]*)"|'([^']*)')`, 'i').exec(attributes) ?? []
  return decodeHTML(quoted ?? single ?? '')
}

function textOf(html: string): string {
  // Breaks must be turned before the tags go, and references decoded after, or "&lt;b&gt;" would
  // be removed as a tag.
  return decodeHTML(html.replace(/<br\s*\/?\s*>/gi, '\n').replace(/<[^>]*>/g, '')).trim()
}

export interface BlockStyle {
  /** In points. */
  size?: number
  color?: string
  align?: 'left' | 'center' | 'right'
}

type Selector = 'h1' | 'h2' | 'h3' | 'p' | 'body'
export type PageStyle = Record<Selector, BlockStyle> & { ignored: string[] }

export function parseCss116(css: string): PageStyle {
  const style: PageStyle = { h1: {}, h2: {}, h3: {}, p: {}, body: {}, ignored: [] }
  for (const [, selector = '', body = ''] of css.matchAll(/([^{}]*)\{([^}]*)\}/g)) {
    const name = selector.trim().toLowerCase()
    // A later rule for the same selector replaces only the values it names, since `valuesOf`
    // leaves out the others. A group like "h1, h2" is ignored as a whole.
    if (/^(?:h[1-3]|p|body)$/.test(name)) Object.assign(style[name as Selector], valuesOf(body))
    else style.ignored.push(name)
  }
  return style
}

function valuesOf(body: string): BlockStyle {
  const [, number, unit] = /(?<![\w-])font-size\s*:\s*([\d.]+)\s*(px)?/i.exec(body) ?? []
  // Pixels become points: 16px gives 12. Without a size this is NaN, which fails `size > 0` and is
  // left out.
  const size = Number(number) * (unit ? 0.75 : 1)
  // The lookbehind keeps "background-color" from being read as the color of the text.
  const color = /(?<![\w-])color\s*:\s*(#(?:[\da-f]{6}|[\da-f]{3}))/i.exec(body)?.[1]
  const align = /(?<![\w-])text-align\s*:\s*(left|center|right)/i.exec(body)?.[1]?.toLowerCase()
  return { ...(size > 0 && { size }), ...(color && { color }), ...(align && { align: align as 'left' }) }
}
