import { sumIn } from '#rules/money'
import { placeOfPress } from '#rules/pages/costs'
import type { Press } from '#rules/pages/needs-yes'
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
    it.method === aPress && !press.isTyping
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
    ...(now ? toldAsDrawn(now, press) : []).map((line) => `${ofPage.now}${line}`),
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
 * that are alike the last one may tell what this costs. Only of what is too long for one question some is left out.
 */
export function toldThere(press: Press): string[] {
  if (press.shown) return toldAsDrawn(press.shown, press)
  const lines = shortLinesOf(press.page)
  const isTold = saysMoreOn(press.page)
  const withPrice = (at: number) => {
    const above = lines.slice(Math.max(0, at - 3), at).reverse()
    const isOfOther = isTold(above.find((line) => isWord.test(line)) ?? '')
    return [isOfOther ? '' : priceIn(above), lines[at], priceIn(lines.slice(at + 1, at + 3))].filter(Boolean).join(' ')
  }
  const letters = lines.reduce((sum, line) => sum + ofPage.there.length + line.length, 0)
  if (letters > mostAtOnce) return [...new Set(mostTelling(lines, press, isTold).map(withPrice))]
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

/** The same where it is told as it lies there. Of a longer page that is all around the control, its headings, and what more than names something. */
function toldAsDrawn(shown: string, press: Press): string[] {
  const lines = shown
    .split('\n')
    .filter((line) => !isNote(line))
    .flatMap(piecesOfLine)
  if (lines.reduce((sum, line) => sum + line.length + 3, 0) <= mostAtOnce) return lines
  const here = lines.findIndex((line) => line.includes('HERE}'))
  const isNear = (at: number) => here >= 0 && Math.abs(at - here) <= most.near
  const isTold = (line: string) => {
    // What is switched on may say in two words what a touch does.
    const isOn = (name: string) => name.startsWith('☑')
    const besides = line.replace(/\[([^\]]*)\]/g, (_, name: string) => (isPhrase.test(name) || isOn(name) ? name : ' '))
    return isSaidBySigns.test(line) || isWord.test(besides.replace(/\{[^}]*\}/g, ' '))
  }
  const told = new Set(mostTelling(lines, press, isTold))
  return lines.filter((line, at) => told.has(at) || isNear(at) || line.startsWith('# '))
}

/** Without the mere names of controls, and of rows that are alike but for their numbers only those next to the control. */
function mostTelling(lines: readonly string[], press: Press, isTold: (line: string) => boolean): number[] {
  const here = lines.findIndex((line) => line.includes('HERE}'))
  const place = here < 0 ? placeOfControl(lines, press) : here
  const distance = (at: number) => (place < 0 ? at : Math.abs(at - place))
  const alike = new Map<string, number[]>()
  for (const [at, line] of lines.entries()) {
    const form = line.replace(/\p{Nd}+/gu, '0')
    if (isTold(line)) alike.set(form, [...(alike.get(form) ?? []), at])
  }
  // In a list of prices it is the number that was typed, or stands beside the control, which costs something.
  const beside = press.around.split(' · ').flatMap((part) => (sumIn(part) ? [] : (part.match(/\p{Nd}+/gu) ?? [])))
  const names = [press.label, press.filled.at(-1)?.[1] ?? '', ...beside].filter((name) => /\p{Nd}/u.test(name))
  const isNamed = (at: number) => names.some((name) => isIn(lines[at]!, name))
  const far = (at: number) => (isNamed(at) ? -1 : distance(at))
  const nearest = (places: number[]) =>
    places.length > most.alike ? places.toSorted((one, other) => far(one) - far(other)) : places
  const numbers = names.flatMap(numbersIn).map(Number)
  const told = [...alike.values()].flatMap((places) => {
    const ranked = nearest(places)
    return [...ranked.slice(0, most.alike), ...othersAmong(ranked, lines, numbers)]
  })
  return [...new Set(told)].sort((one, other) => one - other)
}

/**
 * Of rows that are alike but for their numbers, one for each that only few of them have: in a tariff of a hundred rows one may cost something, and whom it is for
 * nobody knows by looking for what was typed. “7350” stands in no row, but between “7300” and “7399”, so what is next to a number that is meant is told as well.
 * Where nobody knows which is meant, and each may have another price, the lowest and the highest one are.
 */
function othersAmong(places: readonly number[], lines: readonly string[], meant: readonly number[]): number[] {
  if (places.length <= most.alike) return []
  const rows = places.map((at) => ({ at, numbers: numbersIn(lines[at]!) }))
  return rows[0]!.numbers.flatMap((_, place) => {
    const first = new Map<string, number>()
    for (const { at, numbers } of rows) if (!first.has(numbers[place]!)) first.set(numbers[place]!, at)
    const ranked = [...first].map(([number, at]) => [Number(number), at] as const).sort(([one], [other]) => one - other)
    const beside = meant.flatMap((number) => [
      ranked.findLast(([one]) => one <= number),
      ranked.find(([one]) => one >= number),
    ])
    const isFew = first.size <= most.kinds && first.size * 2 <= rows.length
    const others = isFew ? ranked : meant.length > 0 ? [] : [ranked[0], ranked.at(-1)]
    return [...others, ...beside].flatMap((one) => (one ? one[1] : []))
  })
}
/** “2.650” is one, and “35,00” two. */
const numbersIn = (text: string): string[] =>
  (text.match(/\p{Nd}{1,3}(?:[.,'’\s]\p{Nd}{3})+(?!\p{Nd})|\p{Nd}+/gu) ?? []).map((one) => one.replace(/\P{Nd}+/gu, ''))

/** The same of a page by itself, or beside a control of that name. */
export function toldOn(page: Press['page'], label = ''): string[] {
  return toldThere({ kind: 'press', label, around: '', filled: [], page })
}

/** "Each opened file" says little without the "12.00 €" that stands in a line of its own. Its currency may have another one. */
function priceIn(beside: readonly string[]): string {
  const end = beside.findIndex((line) => isWord.test(line))
  const [first = '', second = ''] = end < 0 ? beside : beside.slice(0, end)
  return [first, `${first} ${second}`].find(sumIn) ?? ''
}
/** “Tap buys” may be what a list is set to. */
const isPhrase = /\p{L}\P{L}+\p{L}|\p{L}{8}|\p{Lo}{4}/u
const isSaying = /\p{L}+\P{L}+\p{L}+\P{L}+\p{L}|\p{Lo}{4}/u
/** A long one in its sentences, or else in pieces: not every language has capitals, and some sentences have no end. */
const shortLinesOf = (page: Press['page']): string[] =>
  linesOf(page).flatMap((line) =>
    line.length > most.line ? line.split(sentenceEnd).flatMap((one) => inPieces(one, most.line)) : line,
  )

/** Where each row has the same button, its row tells. "Enter" was pressed in the field that was filled in last. */
function placeOfControl(lines: readonly string[], press: Press): number {
  const { label, filled } = press
  const isRepeated = lines.filter((line) => isIn(line, label)).length > 1
  const place = placeOfPress(lines, isRepeated && press.around ? { ...press, label: '' } : press)
  const field = filled.at(-1)?.[0] ?? ''
  return place < 0 && field ? lines.findIndex((line) => isIn(line, field)) : place
}

const most = {
  headings: 3,
  line: 400,
  row: 1200,
  whole: 1300,
  alike: 3,
  kinds: 8,
  near: 15,
}
