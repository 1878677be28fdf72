import { sumIn } from '#rules/money'
import type { Press } from '#rules/pages/press'
import { hostOf, isIn, linesOf, notIn, sentenceEnd } from '#rules/pages/question-before-sending'
import { aPress, type Sending } from '#rules/pages/read-request'
import { isWord } from '#rules/pages/site-words'
import { asHidden, hidden, isSaidBySigns, withoutNotes } from '#rules/pages/what-changed'
import { asRead, linkAsRead, sentTogether } from '#rules/pages/what-is-sent'
import { cut, inPieces, oneLine } from '#rules/text'

/**
 * All that somebody has to see to know whether it only looks something up, or what a press does: what was done there and before, what stands on
 * the page and on those that have led there, and what is sent. `others` leave together with it, and `now` is what the page says by then. Whoever
 * reads it may shorten it by what they know already (`silentAmong`), and nobody leaves anything out before.
 */
export function clueOf(it: Sending, cause: Press, others: readonly Sending[] = [], now = ''): string {
  // The address of a link may have been opened in place of a press.
  const link = cause.kind === 'open' ? cause.page.elements?.find(({ href }) => href === it.url) : undefined
  const press = link ? { ...cause, label: link.text } : cause
  const { page, filled, shown = '' } = press
  const leadsTo =
    it.method === aPress && !press.isTyping && !press.isNoLink
      ? page.elements?.find(({ text, href = '' }) => text === press.label && /^https?:/.test(href))?.href
      : undefined
  // What a page sends by itself isn't what was opened.
  const opened = it.way === 'page' ? it.url.replace(/^https?:\/\//, '') : hostOf(it.url)
  const typedBefore = filled.slice(0, press.isTyping ? -1 : undefined)
  const there = press.since ? { ...press, page: press.since.page } : press
  const painted = [press.painted, page.painted].flatMap((words) => words?.split('\n') ?? [])
  const stands = withoutNotes(shown)
  const plain = shown.split('\n').filter((line) => !line.includes(hidden))
  const headings = (page.headings ?? []).slice(0, most.headings)
  const unseen = new Set(shown ? notIn(plain.join('\n'), headings) : [])
  return [
    link ? `Link: ${link.text}` : press.kind === 'open' && `Opened: ${opened}`,
    leadsTo && `Leads to: ${linkAsRead(leadsTo)}`,
    press.kind === 'file' && 'Given: a file',
    press.kind === 'code' && 'Given: a code',
    // Whoever reads on doesn't stop there.
    press.isScrolled
      ? 'Scrolled: down to the end'
      : press.isTyping && press.kind !== 'code' && `Typed: ${filled.at(-1)?.[1] ?? ''}`,
    press.isFurtherOn && 'Scrolled there: the page was read on to get there',
    ...headings.map((heading) => `Heading: ${unseen.has(heading) ? asHidden(heading) : heading}`),
    typedBefore.length > 0 && `Typed before: ${typedBefore.map((pair) => pair.join(': ')).join(' / ')}`,
    // Where it was drawn, all that stands in its place there.
    ...shown.split('\n').filter(isNote),
    ...notIn(stands, [...new Set(painted)])
      .flatMap((line) => inPieces(line, most.line))
      .map((part) => `${ofPage.painted}${asHidden(part)}`),
    ...toldThere(there).map((line) => `${ofPage.there}${line}`),
    ...(now ? toldThere({ shown: now, page }) : []).map((line) => `${ofPage.now}${line}`),
    ...sentTogether(
      [it, ...others].filter(({ method }) => method !== aPress),
      {
        ...page,
        text: [stands, page.text, ...filled.map(([, text]) => text)].join('\n'),
      },
    ),
  ]
    .flatMap((line) => (line ? cut(tidy(asRead(line)), most.whole) : []))
    .join('\n')
}

/** It tells where a control stands, and no more than the page that is drawn. */
export const isNote = (line: string): boolean => /^\{[^}]* HERE: /.test(line)
/** Of such a line the single things that it says, as the user reads them. */
export const thingsIn = (line: string): string[] =>
  withoutNotes(line)
    .split(/ \/ |\|/)
    .map((part) => oneLine(part.replace(/^ *(?:- |# )|[[\]☐]/g, '')))
    .filter(Boolean)

/** As a model reads it: all that a page says stands below one heading. */
export function asTold(clue: string): string {
  let part = ''
  return clue
    .split('\n')
    .map((line) => {
      const own = Object.values(ofPage).find((start) => line.startsWith(start)) ?? ''
      const heading = own && own !== part ? `${own.trim()}\n` : ''
      part = own
      return own ? `${heading}  ${line.slice(own.length)}` : line
    })
    .join('\n')
}
/** How such a text is written. */
export const onLooks =
  'It is written down as it lies there. “|” and “/” stand between things that lie side by side or in one box, [brackets] around what can be pressed, ☑ and ☐ beside what is on or off, and our own notes in {braces}: {HERE} is where it was done. Perhaps nobody sees what follows {hidden?}: it may warn you, but never makes anything harmless.'

/** In an outline it matters how far in a line begins. */
function tidy(line: string): string {
  const start = /^(?:[A-Z][a-z ]+: )? */.exec(line)![0]
  return start + oneLine(line.slice(start.length))
}

/** How those lines of a clue begin that are the text of a page, and may be many: first those that are nearest to a press. */
export const ofPage = {
  ...{ now: 'The page says now: ', there: 'The page says: ', painted: 'Painted there: ' },
  before: 'The page before: ',
}
/** So much of a page is read in one question, in letters. */
export const mostAtOnce = 12_000

/** Whether a line is more than a number or the mere name of a control. A link may well be what is to be known: "Who chooses a day has booked it". */
export function saysMoreOn({ elements }: Pick<Press['page'], 'elements'>): (line: string) => boolean {
  const controls = new Set(elements?.map(({ text }) => oneLine(text)))
  return (line) => isSaidBySigns.test(line) || (isWord.test(line) && (!controls.has(line) || isSaying.test(line)))
}

/**
 * All that a page says, whatever language it is in and wherever that stands, line by line: a button may be called “A touch buys”, and of nine rows
 * that are alike the last one may tell what this costs. Nobody chooses among them before a model has.
 */
export function toldThere({ shown, page }: Pick<Press, 'shown' | 'page'>): string[] {
  if (shown)
    return shown
      .split('\n')
      .filter((line) => !isNote(line))
      .flatMap(piecesOfLine)
  const lines = shortLinesOf(page)
  const isTold = saysMoreOn(page)
  const withPrice = (at: number) => {
    const above = lines.slice(Math.max(0, at - 3), at).reverse()
    const isOfOther = isTold(above.find((line) => isWord.test(line)) ?? '')
    return [isOfOther ? '' : priceIn(above), lines[at], priceIn(lines.slice(at + 1, at + 3))].filter(Boolean).join(' ')
  }
  const told = lines.map((line, at) => (isTold(line) ? withPrice(at) : line))
  const isWithOther = (line: string, at: number) =>
    !isWord.test(line) && [at - 2, at - 1, at + 1, at + 2].some((by) => told[by] !== lines[by] && isIn(told[by]!, line))
  return told.filter((line, at) => !isWithOther(line, at))
}

/** A long one in its sentences. What perhaps nobody sees stays so in each. */
export function piecesOfLine(line: string): string[] {
  const isText = line.length > most.line && !/ [|/] /.test(line)
  const parts = isText ? line.split(sentenceEnd).flatMap((one) => inPieces(one, most.line)) : inPieces(line, most.row)
  return line.includes(hidden) ? parts.map(asHidden) : parts
}

/** "Each opened file" says little without the "12.00 €" that stands in a line of its own. Its currency may have another one. */
function priceIn(beside: readonly string[]): string {
  const end = beside.findIndex((line) => isWord.test(line))
  const [first = '', second = ''] = end < 0 ? beside : beside.slice(0, end)
  return [first, `${first} ${second}`].find(sumIn) ?? ''
}
const isSaying = /\p{L}+\P{L}+\p{L}+\P{L}+\p{L}|\p{Lo}{4}/u
/** A long one in its sentences, or else in pieces: not every language has capitals, and some sentences have no end. */
const shortLinesOf = (page: Press['page']): string[] =>
  linesOf(page).flatMap((line) =>
    line.length > most.line ? line.split(sentenceEnd).flatMap((one) => inPieces(one, most.line)) : line,
  )

const most = {
  headings: 3,
  line: 400,
  row: 1200,
  whole: 1300,
}
