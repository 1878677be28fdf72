import { Marked, Renderer, type Token, type TokenizerExtension, type Tokens } from 'marked'
import { escapeText } from '#kit/markup'
import { isCalledLikeOther } from '#render/leads-elsewhere'
import { destinationOf, hostOf, isHere, type KnownAddresses, loadsByItself, safeHref } from '#render/links'
import { addressesBelow, asText, lonelyTilde, wideBold } from '#render/marks'
import { inTextOnly, outsideCode } from '#render/outside-code'

export interface ParseOptions extends KnownAddresses {
  /** Written by strangers: pictures and links are shown as plain addresses. */
  outsideText?: boolean | undefined
  /** Behind the words of any other link its address is shown: it may carry away what a model has read. */
  knownLinks?: readonly string[] | undefined
  /** Those that stood in what was read. They carry nothing away, so it is enough to see whose they are. */
  quotedLinks?: readonly string[] | undefined
}

const patienceMs = 200
const started = new WeakMap<object, number>()

/** Each mark is compared with all that follow it. In a text that was made for it, that takes minutes. */
const endlessMarks: TokenizerExtension = {
  name: 'text',
  level: 'inline',
  tokenizer(source) {
    const mark = source[0]!
    if (mark !== '*' && mark !== '_') return
    const start = started.get(this.lexer) ?? performance.now()
    started.set(this.lexer, start)
    return performance.now() - start > patienceMs ? asText(mark) : undefined
  },
}

const mostCells = 20_000
const cellsSoFar = new WeakMap<object, number>()

/**
 * Each short row is filled up to the width of the head, so a few lines can grow into millions of cells. What is too large
 * stays text.
 */
const hugeTable: TokenizerExtension = {
  name: 'paragraph',
  level: 'block',
  tokenizer(source) {
    const head = /^([^\n]+)\n[ \t|:-]+(?:\n|$)/.exec(source)?.[1]
    if (!head?.includes('|')) return
    const end = source.indexOf('\n\n')
    const text = end < 0 ? source : source.slice(0, end)
    const cells = (cellsSoFar.get(this.lexer) ?? 0) + (head.split('|').length - 1) * text.split('\n').length
    if (cells > mostCells) return { type: 'paragraph', raw: text, text, tokens: this.lexer.inline(text) }
    cellsSoFar.set(this.lexer, cells)
    return
  },
}

/** "1989." answers a question, and is no list with nothing in it. */
const numberAlone: TokenizerExtension = {
  name: 'paragraph',
  level: 'block',
  tokenizer(source) {
    const [raw, number] = /^ {0,3}(\d{1,9}[.)])[ \t]*(?:\n+|$)/.exec(source) ?? []
    // What stands below may be the rest of a list that is still being written.
    if (!raw || /^\s*(?:\d{1,9}[.)]|[-*+])(?:\s|$)/.test(source.slice(raw.length))) return
    return { type: 'paragraph', raw, text: number!, tokens: this.lexer.inline(number!) }
  },
}

const markdown = new Marked(
  { gfm: true, breaks: true },
  { extensions: [hugeTable, numberAlone, wideBold, lonelyTilde, endlessMarks] },
  addressesBelow,
)

/** Fifty lists or quotes in one another: nobody writes that, and the parser takes seconds until it gives up. */
const tooDeep = /^(?:[ \t]*(?:>|(?:[-*+]|\d{1,9}[.)])[ \t])){50}/m

/** Markdown as markup. Markup that stands in the text comes out as readable text. Throws where it can't follow. */
export function parseMarkdown(text: string, options: ParseOptions): string {
  if (tooDeep.test(text)) throw new Error('Nested too deeply')
  return markdown.parse(outsideCode(text, closeAddresses), { renderer: new SafeRenderer(options) }) as string
}

/** The pieces of a text, as they are shown. */
export function tokensOf(text: string): Token[] {
  if (tooDeep.test(text)) throw new Error('Nested too deeply')
  return markdown.lexer(text)
}

/** The same for a single line, without a paragraph around it. */
export function parseLine(text: string, options: ParseOptions): string {
  return markdown.parseInline(text, { renderer: new SafeRenderer(options) }) as string
}

/** Not wherever such a mark stands: a command that is copied from here, such as "find . ! -name a", keeps its blanks. */
const besideMark = / (?=[?!](?:\s*$|\s+[\p{Lu}»])|»|:(?:\s|$))|(?<=«) /gu
const shortCell = 24
const leadsOut = /^(?:https?|mailto):/i

class SafeRenderer extends Renderer {
  readonly #options: ParseOptions

  constructor(options: ParseOptions) {
    super()
    this.#options = options
  }

  override html(token: Tokens.HTML | Tokens.Tag): string {
    if (/^<br\s*\/?>$/i.test(token.text)) return '<br>'
    const text = escapeText(token.text)
    return token.block ? `<p>${text.trim().replaceAll('\n', '<br>')}</p>\n` : text
  }

  /** French has a blank before "?", which would otherwise stand alone in the next line. */
  override text(token: Tokens.Text | Tokens.Escape): string {
    const text = super.text(token)
    return 'tokens' in token && token.tokens ? text : text.replace(besideMark, '\u00a0')
  }

  override checkbox({ checked }: Tokens.Checkbox): string {
    const state = checked ? 'checked aria-label="Done"' : 'aria-label="To do"'
    return `<input type="checkbox" disabled ${state}> `
  }

  /** A list in Arabic has its numbers on the right. */
  override list(token: Tokens.List): string {
    return withDirection(super.list(token))
  }

  override blockquote(token: Tokens.Blockquote): string {
    return withDirection(super.blockquote(token))
  }

  override table(token: Tokens.Table): string {
    return `<div class="tbl-scroll">${withDirection(super.table(token))}</div>`
  }

  /** Beside short ones, a phone would press a long text into a column one word wide. */
  override tablecell(token: Tokens.TableCell): string {
    const cell = inTextOnly(super.tablecell(token), (text) => text.replace(amount, '<span class="amount">$&</span>'))
    return token.text.length > shortCell ? cell.replace(/^<t[dh]/, '$& class="long"') : cell
  }

  override link(token: Tokens.Link): string {
    const href = destinationOf(token.href)
    const words = this.parser.parseInline(token.tokens)
    if (href === null) return withoutTags(words)
    const { outsideText, knownLinks, quotedLinks = [] } = this.#options
    // The app itself lists what a search has found.
    if (outsideText && (token.autolink || !quotedLinks.includes(href))) {
      return token.autolink ? withoutTags(words) : `${withoutTags(words)} (${escapeText(href)})`
    }
    const attributes = /^vexora:/i.test(href) ? 'data-vexora-connect74=""' : 'target="_blank" rel="noopener noreferrer"'
    const isKnown = !knownLinks || !leadsOut.test(href) || knownLinks.includes(href)
    const whose = ((isKnown || quotedLinks.includes(href)) && hostOf(href)) || inPlainLetters(href)
    const isNamed = isKnown || [whose, inPlainLetters(href)].some((place) => namesPlace(token.text, place))
    const isInView = token.text === whose || (isNamed && !isCalledLikeOther(token.text, href))
    const shown = isInView ? '' : ` (${escapeText(whose)})`
    const title = token.title ? ` title="${escapeText(token.title)}"` : ''
    const link = `<a ${attributes} href="${escapeText(href)}"${title}>${words}</a>${shown}`
    // A button can't stand in a link: those for pictures follow it.
    return link.replace(waitingPicture, '$1') + (link.match(waitingPicture) ?? []).join('')
  }

  override image({ href, tokens }: Tokens.Image): string {
    if (this.#options.outsideText) return escapeText(href)
    const words = escapeText(this.parser.parseInline(tokens, this.parser.textRenderer))
    // A bare name, such as that of a picture in a document, leads nowhere.
    if (!/^(?:https?:|data:|blob:|\/)/i.test(href)) return words
    const address = escapeText(href)
    if (loadsByItself(href, this.#options))
      return `<img ${isHere(href) ? 'src' : 'data-from'}="${address}" alt="${words}" loading="lazy">`
    const host = safeHref(href) && escapeText(hostOf(href))
    if (!host) return words
    const button = `<button type="button" data-picture="${address}">Show picture from ${host}</button>`
    return `<span class="picture-waits">${words} ${button}</span>`
  }
}

/** "аpple.example" has a letter of another script, which only its plain form shows. */
function inPlainLetters(address: string): string {
  const [host = ''] = /^https?:\/\/[^/?#]*/i.exec(address) ?? []
  return /(?!\p{Script=Latin})\p{L}/u.test(host) ? new URL(address).href : address.replace(/^mailto:/i, '')
}

/** "Book at lake.example" says itself where it leads, and so does an address. */
const namesPlace = (text: string, place: string) =>
  text
    .split(/[\s()]+/)
    .map(bareAddress)
    .includes(bareAddress(place))
const bareAddress = (address: string) => address.replace(/^(?:https?:\/\/)?(?:www\.)?|[/.,;:!?]+$/gi, '')

const waitingPicture = /<span class="picture-waits">([^<]*) <button [^>]*>[^<]*<\/button><\/span>/g

function withDirection(markup: string): string {
  return markup.replace(/^<\w+/, '$& dir="auto"')
}

function withoutTags(markup: string): string {
  return markup.replace(/<(?:"[^"]*"|[^">])*>/g, '')
}

/** "12.50 €", "CHF 80", "3 km", "IC 2034" and "January 2025" */
const amount =
  /(?<![\p{L}&;])\p{L}{3,9}\.? (?:19|20)\d\d(?![\p{L}\d.,])|(?<![\p{L}\d&;])(?:\p{Sc}|[A-Z]{1,4}) \d[\d.,]{0,20}|\d[\d.,]{0,20} (?:\p{Sc}|[\p{L}%°²³]{1,3}(?![\p{L};]))/gu

/** The address would take the rest of such a sentence along. */
function closeAddresses(text: string): string {
  return text.replace(/(?<![("'=[<\w/])https?:\/\/[^\s<>]+/gi, (run) => {
    const end = run.search(/[“”「」『』《》【】（）、。，！？；：…]/)
    return end < 0 ? run : `<${run.slice(0, end)}>${run.slice(end)}`
  })
}
