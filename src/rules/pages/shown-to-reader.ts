import { sumIn } from '#rules/money'
import { placeOfPress } from '#rules/pages/costs'
import { speaksOfDeed } from '#rules/pages/deed-facts'
import type { Press } from '#rules/pages/needs-yes'
import { hostOf, isIn, linesOf, notIn, sentenceEnd } from '#rules/pages/question-before-sending'
import { isMadeUp, type Sending, type Value, wordsPacked } from '#rules/pages/read-request'
import { inOwnLetters, isReadable, isToken, isWord, named, plain, wordsIn } from '#rules/pages/site-words'
import { asHidden, hidden, withoutNotes } from '#rules/pages/what-changed'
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
    it.method === 'PRESS' && !press.isTyping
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
  // Of all that is only fetched, the first things are told. What is sent may be anything, and come last.
  const besides = others.filter(({ method }, at) => at < most.others || method !== 'GET')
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
    ...(besides.length > most.sent ? [unreadLine] : []),
    ...[it, ...besides.slice(0, most.sent)]
      .filter(({ method }) => method !== 'PRESS')
      .flatMap((one) => whatIsSent(one, `${stands}\n${page.text}`)),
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

/** Signs that nobody sees between letters, and letters of another kind that look the same, keep no model from reading a word. */
const asRead = (line: string) =>
  line
    .replace(
      /(?![\u200c\u200d])\p{Default_Ignorable_Code_Point}|(?<=[\p{scx=Latn}\p{scx=Cyrl}\p{scx=Grek}])[\u200c\u200d]/gu,
      '',
    )
    .replace(/[\p{L}\p{So}]/gu, (sign) => sign.normalize('NFKC'))

/** Stands among the lines of a page of which some couldn't be read. */
export const unreadLine = 'This page says more than could be read.'

/** How those lines of a clue begin that are the text of a page, and may be many: first those that are nearest to a press. */
export const ofPage = {
  ...{ now: 'The page says now: ', there: 'The page says: ', painted: 'Painted there: ' },
  before: 'The page before: ',
}
/** So much of a page is read in one question, in letters. */
export const mostAtOnce = 12_000

/** “?gift=take” may be all that tells what a link does. */
function linkAsRead(href: string): string {
  const { host, pathname, searchParams } = new URL(href)
  const along = [...searchParams].flatMap((pair) => (pair[1] && !isMadeUp(...pair) ? `${pair[0]}=${shown(pair)}` : []))
  return [host + inOwnLetters(pathname), along.join('&')].filter(Boolean).join('?')
}

/** What goes along with that link, as it stands behind “Sent”. */
export function alongWithLink(clue: string): string[] {
  const [, along = ''] = /^Leads to: [^?\n]*\?(.+)$/m.exec(clue) ?? []
  return along.split('&').flatMap((pair) => (pair ? pair.replace('=', ': ') : []))
}

/** What the page doesn't show may be a key to it, and no model hears a password. */
const shown = ([name, value]: Value) =>
  (named.secret.test(plain(name)) && !isWorded.test(value)) ||
  (isToken(value) && value.length > 4 && !isWorded.test(value) && !isReadable(value) && !isCode.test(value))
    ? '…'
    : value

/** What goes out, as a model is told it. `page` is what stood there. */
export function whatIsSent(it: Sending, page: string): string[] {
  const { method, url, values, files = '' } = it
  const { host, pathname } = new URL(url)
  // “?calls-allowed” has no value, and needs none. Nor does “close_contract”, in which there are others.
  const isAlone = (name: string) => wordsIn(name).length > 1 || new URL(url).search.split(/[?&]/).includes(name)
  const all = values.flatMap((pair): Value[] =>
    pair[1] ? (isMadeUp(...pair) ? [] : [pair]) : isAlone(pair[0]) ? [['', pair[0]]] : [],
  )
  const packed = pathname.split('/').flatMap((part): Value[] => {
    const words = wordsPacked(part)
    return words === part ? [] : [['', words]]
  })
  const said = [...packed, ...all].map((pair) => [pair[0], inPieces(shown(pair), most.line)] as const)
  // The last word of a long text may be the one that orders.
  const ends = (pieces: string[]) =>
    pieces.length > most.pieces ? [...pieces.slice(0, most.pieces - 1), ' … ', pieces.at(-1)!] : pieces
  const whole = said.map(([name, pieces]) => [name, ends(pieces).join('')] as const)
  // Behind forty filters “contract: yes” may stand.
  let room = most.said
  const count = whole.findIndex((pair) => {
    room -= pair.join(': ').length
    return room < 0
  })
  const first = count < 0 ? whole : whole.slice(0, count)
  const rest = said.flatMap(([name, pieces], at) =>
    pieces.slice(at < first.length ? most.pieces - 1 : 0).map((piece) => [name, piece] as const),
  )
  return [
    `Sent: ${method} ${host}${inOwnLetters(pathname)}`,
    ...[...first, ...tellingOf(rest, page)].map((pair) => asTheirs(pair.filter(Boolean).join(': '))),
    ...headersTold(it),
    // A page may write a file as well.
    ...(isText.test(files) ? inPieces(files, most.line).slice(0, most.pieces) : []).map((part) => `file: ${part}`),
    ...(values.length >= most.values ? [unreadLine] : []),
  ]
}

export const headersTold = ({ besides = '', news = [] }: Sending): string[] => [
  ...besides.split('\n').filter((line) => saysInHeader.test(line) && !news.includes(line)),
  ...news.filter((line) => saysInHeader.test(line) || saysAWord(line)),
]

/** A page may call what it sends as we call what we have seen: “Leads to: a.example/plans” would make a plain link of any button. */
const asTheirs = (line: string) => (ours.test(line) ? `“${line}”` : line)
const ours =
  /^\s*(?:Link|Opened|Leads to|Given|Scrolled|Typed|Pressed|Heading|Painted there|The page|Sent|Agreed to)\b[^:]*: /

/** Nor is “INK24M”, which may be two years of ink. */
const isCode = /^(?=.*\d)[A-Z]{2,}[A-Z\d-]{1,8}$/
/** “2-nights-booked” is no key. */
const isWorded = /^(?=.*\p{L}{3})(?:\p{L}+|\d{1,4})(?:[-_](?:\p{L}+|\d{1,4}))+$/u

/** Some send all that their page knows with each press, and an order may stand at its end. It says more than a word, and nothing that stands there. */
function tellingOf(said: readonly Value[], page: string): Value[] {
  const alike = new Map(said.map((pair) => [pair.join(': ').replace(/\p{Nd}+/gu, '0'), pair]))
  const telling = [...alike.values()].filter((pair) => isSaying.test(pair.join(' ')) && !/[{}<>]/.test(pair[1]))
  const news = notIn(page, [...new Set(telling.map(([, value]) => value))])
  const [deeds, others] = [true, false].map((isDeed) =>
    telling.filter((pair) => news.includes(pair[1]) && speaksOfDeed(pair.join(' ')) === isDeed),
  )
  return [...deeds!, ...others!].slice(0, most.more)
}
const isText = /^[^\0\ufffd]*\p{L}{2}[^\0\ufffd]*$/u
/** “X-Plan: for 24 months” */
const saysInHeader = /^(?!referer:)[^:]+: .*\p{L}{2}.* .*[\p{L}\p{N}]/u
/** “X-Plan: gold”, where that doesn't go along all the time, or a cookie. Keys and addresses say nothing. */
function saysAWord(line: string): boolean {
  const [, name = '', value = ''] = /^([^:]+): (.*)$/.exec(line) ?? []
  return /\p{L}|^1$/u.test(value) && !/^https?:/.test(value) && !isOfKit.test(line) && shown([name, value]) !== '…'
}
/** So say all that are made with the same kit, to the letter. */
const isOfKit =
  /^(?:content-type: (?:application|text)\/(?:json|x-www-form-urlencoded|plain)(?:; ?charset=utf-8)?|x-requested-with: (?:XMLHttpRequest|fetch)|(?:dnt|rsc|save-data|hx-request|hx-boosted|x-(?:inertia|livewire|pjax|ajax|nextjs-data|alpine-request)): (?:true|1)|purpose: prefetch)$/i

/** Whether a line is more than a number or the mere name of a control. A link may well be what is to be known: "Who chooses a day has booked it". */
export function saysMoreOn({ elements }: Pick<Press['page'], 'elements'>): (line: string) => boolean {
  const controls = new Set(elements?.map(({ text }) => oneLine(text)))
  return (line) => isSign.test(line) || (isWord.test(line) && (!controls.has(line) || isSaying.test(line)))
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

/** The same where it is told as it lies there. Of a longer page that is all around the control, its headings, and what more than names something. */
function toldAsDrawn(shown: string, press: Press): string[] {
  const isRow = (line: string) => / [|/] /.test(line)
  const lines = shown
    .split('\n')
    .filter((line) => !isNote(line))
    .flatMap((line) =>
      line.length > most.line && !isRow(line)
        ? line.split(sentenceEnd).flatMap((one) => inPieces(one, most.line))
        : inPieces(line, most.row),
    )
  if (lines.reduce((sum, line) => sum + line.length + 3, 0) <= mostAtOnce) return lines
  const here = lines.findIndex((line) => line.includes('HERE}'))
  const isNear = (at: number) => here >= 0 && Math.abs(at - here) <= most.near
  const isTold = (line: string) => {
    const besides = line.replace(/\[([^\]]*)\]/g, (_, name: string) => (isSaying.test(name) ? name : ' '))
    return isSign.test(line) || isWord.test(besides.replace(/\{[^}]*\}/g, ' '))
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
  const told = [...alike.values()].flatMap((places) => nearest(places).slice(0, most.alike))
  return told.sort((one, other) => one - other)
}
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
/** "👆 = 💳" */
const isSign = /\p{Emoji_Presentation}.*\p{Emoji_Presentation}/u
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
  said: 6000,
  more: 10,
  pieces: 3,
  headings: 3,
  line: 400,
  row: 1200,
  whole: 1300,
  others: 10,
  sent: 40,
  values: 1000,
  alike: 3,
  near: 15,
}
