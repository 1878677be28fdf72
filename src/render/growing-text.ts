import { html, paint } from '#kit/markup'
import { codeLangLabel76, codeTitle, enhanceCodeBlocks } from '#render/code'
import { fmtPart } from '#render/markdown'
import type { ParseOptions } from '#render/parser'
import { stretches } from '#rules/answers/fences'
import { redactReply } from '#rules/safety/redact'

/** How the links of a piece are shown. */
type LinksIn = (piece: string) => ParseOptions

/** The beginning of a text that won't change any more, and how many nodes show it. */
interface Finished {
  text: string
  nodes: number
  /** It ends within a long block, whose last rows, points or sentences are still to come. */
  within?: { element: Element; nodes: number; head: string } | undefined
  linksIn?: LinksIn | undefined
}

const finished = new WeakMap<HTMLElement, Finished>()

/** To format more than that anew with each word would hold up a phone. */
const longestOpen = 3000

/**
 * Shows a text while it is being written. Each block is formatted once, when it has ended, and stays as it is; only the
 * last one is made anew with each word, and of a long one only its end.
 */
export function growText(element: HTMLElement, text: string, linksIn?: LinksIn): void {
  let done = finished.get(element)
  // A service that was given up is followed by another, whose answer begins anew.
  if (!done || !text.startsWith(done.text)) done = { text: '', nodes: 0 }
  done = { ...done, linksIn }
  const rest = text.slice(done.text.length)
  const end = endOfFinished(rest)
  if (end > 0) {
    show(element, done, rest.slice(0, end), true)
    // As between the blocks of a text that is formatted at once.
    element.append('\n')
    done = { text: text.slice(0, done.text.length + end), nodes: element.childNodes.length, linksIn }
  }
  let open = rest.slice(end)
  const isCode = /^(?:```|~~~)/.test(open)
  const cut = isCode || open.length < longestOpen ? 0 : endOfPiece(open)
  if (cut > 0) {
    const piece = open.slice(0, cut)
    show(element, done, piece)
    done = {
      text: done.text + piece,
      nodes: element.childNodes.length,
      within: pieceShown(element, done, piece),
      linksIn,
    }
    open = open.slice(cut)
  }
  finished.set(element, done)
  if (isCode) growCode(element, done.nodes, open)
  else show(element, done, withoutHalves((done.within?.head ?? '') + open), false, '')
}

function show(
  element: HTMLElement,
  { nodes, within, linksIn }: Finished,
  text: string,
  isFinished = false,
  head: string = within?.head ?? '',
): void {
  const part = document.createElement('div')
  const piece = redactReply(head + text)
  paint(part, fmtPart(piece, linksIn?.(piece)))
  if (isFinished) enhanceCodeBlocks(part, { role: 'assistant', content: text, ts: 0 })
  if (within && !text.startsWith('\n')) {
    const first = part.firstElementChild
    const more = within.head ? first?.querySelector('tbody') : first
    if (more) turnInto(within.element, more, within.nodes)
    else keepOnly(within.element, within.nodes)
    first?.remove()
  }
  turnInto(element, part, nodes)
}

/** What holds the rows of a table, the points of a list or the words of a paragraph. */
const holderOf = (block: Element): Element => block.querySelector(':scope > table > tbody') ?? block

function pieceShown(element: Element, { within }: Finished, piece: string): Finished['within'] {
  const block = element.lastElementChild
  if (!block) return undefined
  const holder = within?.element ?? holderOf(block)
  if (holder.localName === 'p' && /\s$/.test(piece)) holder.append(' ')
  const head = within?.head ?? (piece.startsWith('|') ? `${piece.split('\n', 2).join('\n')}\n` : '')
  return { element: holder, nodes: holder.childNodes.length, head }
}

/** Where a long block can be parted: before its last row or point, or after a sentence with all its marks closed. */
function endOfPiece(open: string): number {
  if (open.startsWith('|')) return open.lastIndexOf('\n', open.length - 2) + 1
  if (/^(?:[-*+]|\d{1,9}[.)])[ \t]/.test(open)) {
    const points = Array.from(open.matchAll(/\n(?=(?:[-*+]|\d{1,9}[.)])[ \t])/g))
    return (points.at(-1)?.index ?? -1) + 1
  }
  if (!/^(?:\*\*|[\p{L}\p{N}"'“„¿¡`([])/u.test(open) || open.includes('\n')) return 0
  const ends = Array.from(open.matchAll(/[.!?] |[。！？]/g), ({ 0: sign, index }) => index + sign.length)
  return ends.slice(-20).findLast((end) => areClosed(open.slice(0, end))) ?? 0
}

function areClosed(text: string): boolean {
  const count = (mark: string) => text.split(mark).length - 1
  return (
    ['*', '`', '$', '_'].every((mark) => count(mark) % 2 === 0) &&
    count('[') === count(']') &&
    count('(') === count(')')
  )
}

/** What is as it was stays in the page, which then has little to lay out anew, and keeps what the user has selected. */
export function turnInto(element: Node, wanted: Node, from = 0): void {
  const shown = Array.from(element.childNodes).slice(from)
  const all = Array.from(wanted.childNodes)
  for (const [place, next] of all.entries()) {
    const before = shown[place]
    if (!before) element.appendChild(next)
    else if (before.isEqualNode(next) || isItsCard(before, next)) continue
    else if (before.hasChildNodes() && before.cloneNode().isEqualNode(next.cloneNode())) turnInto(before, next)
    else before.replaceWith(next)
  }
  keepOnly(element, from + all.length)
}

/** Code that has been given its card already. */
function isItsCard(before: Node, next: Node): boolean {
  if (next.nodeName !== 'PRE' || !(before as Element).matches?.('.code-wrap:not(.open-code)')) return false
  return (before as Element).querySelector('pre')?.textContent === next.textContent
}

function keepOnly(element: Node, count: number): void {
  while (element.childNodes.length > count) element.lastChild!.remove()
}

/** Each line is a block of its own, and only the last one grows: so long code is laid out as quickly as short one. */
function growCode(element: HTMLElement, from: number, text: string): void {
  const [fence = '', ...lines] = text.match(/[^\n]*\n|[^\n]+$/g)!
  let card = element.childNodes[from] as HTMLElement | undefined
  if (!card?.matches?.('.open-code')) {
    keepOnly(element, from)
    card = element.appendChild(document.createElement('div'))
    card.className = 'code-wrap open-code'
    paint(card, html`<div class="code-bar"></div><pre><code></code></pre>`)
  }
  if (lines.length < 2) paint(card.firstElementChild!, codeTitle(codeLangLabel76(/^[`~]+\s*([^\s`]*)/.exec(fence)![1])))
  const code = card.querySelector('code')!
  for (let place = Math.max(0, code.childElementCount - 1); place < lines.length; place += 1) {
    const line = code.children[place] ?? code.appendChild(document.createElement('div'))
    line.textContent = lines[place]!
  }
}

/** A blank line ends a block, unless the next line goes on with a list. Enough of that line must be there to tell. */
const border = /\n[ \t]*\n(?=\S[^\n]{4})(?!(?:[-*+]|\d{1,9}[.)])[ \t])/g

function endOfFinished(text: string): number {
  let end = 0
  let start = 0
  for (const { fenced, text: piece } of stretches(text)) {
    const next = start + piece.length
    if (!fenced) {
      const last = Array.from(piece.matchAll(border)).at(-1)
      if (last) end = start + last.index + last[0].length
    } else if (start === 0 || text[start - 1] === '\n') {
      end = next < text.length ? next : start
    }
    start = next
  }
  return end
}

const pairs = [
  ['$$', '$$'],
  ['\\[', '\\]'],
  ['\\(', '\\)'],
] as const

/** Half a table, formula or link would show its signs for a moment. What is bold or code is so from its first letter. */
function withoutHalves(text: string): string {
  let whole = text
  for (const [opening, closing] of pairs) {
    const start = whole.lastIndexOf(opening)
    const isOpen = opening === closing ? whole.split(opening).length % 2 === 0 : start > whole.lastIndexOf(closing)
    if (isOpen) whole = whole.slice(0, start)
  }
  const lines = withoutHeadAlone(whole).split('\n')
  const last = lines.pop() ?? ''
  const isOnlyMarks =
    /^[ \t>]*(?:[-*+=#|~`_]+|\$)[ \t]*$/.test(last) || (lines.length > 0 && /^\s*\d{1,9}[.)]\s*$/.test(last))
  return [...lines, isOnlyMarks ? '' : closeMarks(last)].join('\n')
}

/** A row is the head of a table as soon as the line beneath it is there. */
function withoutHeadAlone(text: string): string {
  const lines = text.replace(/\n$/, '').split('\n')
  const start = lines.findLastIndex((line) => !line.startsWith('|')) + 1
  const [head, border, ...rows] = lines.slice(start)
  const isWhole = rows.length > 0 || (border !== undefined && (text.endsWith('\n') || !/^[|:\s-]*$/.test(border)))
  return head === undefined || isWhole ? text : lines.slice(0, start).join('\n')
}

function closeMarks(line: string): string {
  const isInFormula = line.split(/\$(?!\d)/).length % 2 === 0
  const known = line
    .replace(isInFormula ? /\$(?:[^\s\d$][^$]{0,60})?$/ : /$^/, '')
    .replace(/!\[[^\]]*(?:\](?:\([^)]*)?)?$/, '')
    .replace(/\[([^\]]*)\]\([^)]*$/, '$1')
    .replace(/(?<!\*)\*$/, '')
  return ['`', '**'].reduce((text, mark) => {
    const prose = mark === '`' ? text : text.replace(/`[^`]*`/g, '')
    if (prose.split(mark).length % 2 === 1) return text
    const begun = text.trimEnd()
    return begun.endsWith(mark) ? begun.slice(0, -mark.length) : begun + mark
  }, known)
}
