import { sumIn } from '#rules/money'
import { bindingOf } from '#rules/pages/binding-labels'
import { datesIn, daysNamed, isHour, isMonth, isWeekday, namesDay } from '#rules/pages/calendar-days'
import {
  type Control,
  isWhole,
  placeOfPress,
  pricesOfChange,
  pricesShown,
  tickedIn,
  withBefore,
} from '#rules/pages/costs'
import { isChoice, root } from '#rules/pages/deed-facts'
import type { Press } from '#rules/pages/press'
import type { Sending } from '#rules/pages/read-request'
import { isWord, named, plain, wants, wordsIn } from '#rules/pages/site-words'
import type { Going } from '#rules/pages/tell-sending'
import { isInForm } from '#rules/pages/typed-as-sent'
import { linesIn, oneLine, shorten } from '#rules/text'
import type { Asked } from '#rules/wire/live-view-routes'
import { remembered } from '#rules/worked-out-once'

export interface Rows {
  /** Right beside the press. */
  beside: readonly string[]
  all: readonly string[]
}

/** What the page says of it: its row, its price, its heading, and what was chosen on the way there. */
export function rowsAbout(it: Sending, press: Press, going: Going): Rows {
  const { label, page } = press
  const { around } = going
  const asked = page.isQuestion ? askedBy(page) : ''
  // “Yes” is about what was pressed before, and “10:40 to the island” about itself.
  const isClear = !saysLittle(label) || Boolean(press.about && sumIn(around) && !page.isQuestion)
  const isSent = going.inside.length > 0 || saysAgain(page.isQuestion ? asked : around, press)
  const rowBefore = isSent || (isClear && !sumIn(press.before ?? '')) ? '' : withoutTalk(press)
  const beside = besidePress(press, going)
  const own = [rowBefore, ...(page.isQuestion ? [asked] : beside)]
  const told = [...thingMeant(press, going), ...own, ...pricesAbout(it, press, going, own)]
  const rowOf = (line: string) =>
    line === asked ? shorten(line, most.whole) : shortRow(oneLine(withoutMonths(line, press)), page)
  const rows = told.map(rowOf)
  const isNew = (one: string) => !isIn(plain(label), plain(one)) && !rows.some((line) => isToldBy(line, one))
  const onWay = ledThere(it, press, going, { told, own, isComplete: isSent || isClear })
  // Whatever is written there is agreed to as well.
  const picked = (press.picked ?? []).flatMap(([heading, name]) =>
    isNew(name) ? `◉ ${[heading, name].filter(Boolean).join(': ')}` : [],
  )
  const agreedTo = besides(press).map((line) => shorten(line, most.whole))
  return { beside, all: [...rows, ...onWay.filter(isNew).map(rowOf), ...picked, ...agreedTo] }
}

/** Of a form that was filled in, its fields are told one by one. Where none of them holds anything any more, the page sums up what it will send. */
function besidePress(press: Press, { filled, inside, around }: Going): readonly string[] {
  const { page } = press
  if (inside.length === 0) return [withoutFields(around, filled, page)]
  const isFilledIn = page.elements?.some((one) => isField(one) && isInForm(one, press) && one.value)
  if (isFilledIn && !isApart(press)) return []
  // The last one may be a link such as “Change”. But the things in a cart are links, too.
  return around.split(' · ').filter((part, at, all) => at < all.length - 1 || !isControl(page, part))
}

function thingMeant(press: Press, { inside }: Going): string[] {
  const thing = press.about || (inside.length > 0 ? press.ofRow || headingOf(press) : '')
  return [thing, dateUnder(thing, press.page), thingUnder(thing, press)]
}

function pricesAbout(it: Sending, press: Press, { priced, costs }: Going, own: readonly string[]): readonly string[] {
  if (it.method === 'DELETE' || press.isScrolled) return []
  const { costBefore = [] } = press
  const isOrder = priced.length > 0 || costBefore.length > 0 || costs.length > 0
  const isPriced = [press.label, ...own].some((line) => sumIn(line) && isWhole(line))
  const isChange = /^(?:PUT|PATCH)$/.test(it.method) && bindingOf(press.label) !== 'buy' && costs.length === 0
  const shown = pricesShown(priced, press, isPriced)
  // Whoever ends a subscription doesn't take the offer to stay that stood on the way, but pays the fee for leaving.
  const isEnd = bindingOf(press.label) === 'delete'
  const before = isEnd ? costBefore.filter((line) => !isWhole(line)) : costBefore
  const prices = isChange ? pricesOfChange(shown, press) : withBefore(shown, isPriced ? [] : before)
  return [...(isOrder ? prices.map((line) => withAnswer(line, press.page)) : []), ...tickedIn(press, isOrder)]
}

/** In a chat, “Add our plan, 9 € a month?” says nothing without “No plan” below it. What can still be pressed there was no answer. */
function withAnswer(line: string, page: Press['page']): string {
  const lines = asksSomething.test(line) ? linesOf(page) : []
  const answer = lines[lines.indexOf(line) + 1] ?? ''
  const isAnswer = lines.includes(line) && answer.length <= most.value && !isControl(page, answer)
  return isAnswer ? oneLine(`${line} ${answer}`) : line
}
const asksSomething = /[?？؟]$/

/** What was chosen or set before the press, and the headings above it. `isComplete`: what stands there already tells all that was chosen. */
function ledThere(
  it: Sending,
  press: Press,
  { filled }: Going,
  { told, own, isComplete }: { told: readonly string[]; own: readonly string[]; isComplete: boolean },
): string[] {
  const { label, isTyping, isScrolled, setBefore = [] } = press
  const isForm = !isTyping && !isScrolled && it.method !== 'DELETE'
  // Of a switch, or of a day that stands alone, only the heading right above it says what or whom that is for.
  const isAlone = own.every((row) => row === '' || row === label) && (isChoice(plain(label)) || isSwitched(press))
  return [
    ...chosenOnWay(it, press, told),
    ...(isForm ? setBefore : []),
    ...(isComplete ? [] : completedBy(press).slice(0, isAlone ? 1 : 2)),
    // What a form is for stands right above it, and may be called like what has opened it.
    ...(isAlone || (isForm && filled.length > 0) ? nearestHeadings(press) : []),
  ]
}

/** A day that was ticked from the start is pressed by nobody, and ordered all the same. */
function chosenOnWay(it: Sending, press: Press, told: readonly string[]): string[] {
  const { text } = press.page
  const words = spaced(text)
  const picked = it.values.flatMap((pair) => (isShownThere(pair, text, words) ? [pair[1]] : []))
  return [
    ...(press.chosen ?? []).filter((one) => !isCounter.test(one)),
    ...picked.slice(0, most.picked),
    // “4” may be the number of a thing.
    ...dateOn(press, [...told, ...it.values.flatMap(([, value]) => (/^\d+$/.test(value) ? [] : value))]),
    ...monthOf(press),
  ]
}

/** "day=Tuesday", where the page says "Tuesday", and no way of showing it. */
function isShownThere([name, value]: readonly [string, string], text: string, words: string): boolean {
  const saysSomething = value.length <= most.value && /\p{L}{3}|\p{Lo}|\d\D+\d/u.test(value)
  return saysSomething && !named.views.test(plain(name)) && text.includes(value) && words.includes(spaced(value))
}

/** "Grätzlmarkt" at graetzlmarkt.example: the question names it already. */
export function isSite(line: string, url: string): boolean {
  const name = root(plain(line))
  return hostOf(url)
    .split('.')
    .some((part) => root(part) === name)
}

/** Whole words, however they are set apart. */
export const isIn = (text: string, part: string): boolean =>
  (text.length > longText ? pageSpaced(text) : spaced(text)).includes(spaced(part))
/** Those of many parts that don't stand in a text, which may be a whole page. */
export function notIn(text: string, parts: readonly string[]): string[] {
  const words = spaced(text)
  return parts.filter((part) => !words.includes(spaced(part)))
}
/** With one blank between two words, whatever stands there. A model has read “1.ª” and “㈜” as “1.a” and “(주)”: see `asRead`. */
export const spaced = (text: string): string =>
  ` ${text
    .replace(/[ªº\p{Lm}\p{So}\uF900-\uFFDC\u{1D400}-\u{1D7FF}]/gu, (sign) => sign.normalize('NFKC'))
    .replace(/(?<=\d)(?=\p{Lo})|(?<=\p{Lo})(?=\d)/gu, ' ')
    .replace(/[^\p{L}\p{N}\p{Sc}]+/gu, ' ')
    .trim()} `
/** Whoever looks for a hundred lines looks for each in the same page. */
const pageSpaced = remembered(spaced, 10)
/** In letters. */
const longText = 2000
/** "18 木" is told by "2月18日(木)", and "Wed 30" by "Wednesday 30 December", but no 30th by "19:30". */
function isToldBy(text: string, one: string): boolean {
  const said = spaced(text)
  const isSaid = (word: string) =>
    said.includes(` ${word} `) ||
    (/^\p{Lo}/u.test(word) ? said.includes(word) : /^\p{L}{2}/u.test(word) && said.includes(` ${word}`))
  const isAlone = () => new RegExp(`(?<!\\p{Nd}|\\p{Nd}\\P{Nd})${one}(?!\\p{Nd}|\\P{Nd}\\p{Nd})`, 'u').test(text)
  return spaced(one).trim().split(' ').every(isSaid) && (!/^\p{Nd}+$/u.test(one) || isAlone())
}

/**
 * All that was chosen on the way there, and what it costs: then nothing that stood there before has to tell it. Of "See the bench 18.30"
 * the hour is enough.
 */
function saysAgain(row: string, { chosen = [] }: Press): boolean {
  const hourIn = (one: string) => one.split(' ').find(isHour) ?? ''
  const isSaid = (one: string) => isToldBy(row, one) || (hourIn(one) !== '' && isIn(row, hourIn(one)))
  return chosen.length > 0 && sumIn(row) !== '' && chosen.every(isSaid)
}

/** "Ice today: 14 cm, open. Days:" stands above days, and names no thing. A message that is to go may well be a sentence. */
function withoutTalk({ before = '', after = '' }: Press): string {
  const isTalk = (part: string) =>
    /[.!:。！：]$/.test(part) && part.split(' ').length > 3 && !sumIn(part) && !namesDay(part)
  const parts = before.split(' · ')
  return isChoice(plain(after)) ? parts.filter((part) => !isTalk(part)).join(' · ') : before
}

/**
 * "Guests 2 Name", where both were filled in: they are told one by one. So is "Email · ann@lee.example" in a summary, which has a link to
 * "Change" behind each answer.
 */
function withoutFields(row: string, filled: Press['filled'], page: Press['page']): string {
  const parts = row.split(' · ').map((part) => withoutChange(part, page))
  const isTyped = (part = '') => {
    const left = filled.flat().reduce((rest, text) => rest.replace(text, ''), part)
    return left !== part && !/[\p{L}\p{N}\p{Sc}]/u.test(left)
  }
  const isName = (part: string) => filled.some(([name]) => isIn(plain(name), plain(part)))
  return parts.filter((part, at) => !isTyped(part) && !(isTyped(parts[at + 1]) && isName(part))).join(' · ')
}
function withoutChange(part: string, { elements = [] }: Press['page']): string {
  const link = elements.find(({ text, href }) => href && part.endsWith(` ${text}`) && wants.toCorrect.test(plain(text)))
  return link ? part.slice(0, -link.text.length - 1) : part
}

/** However long a row is, what it is about is in it, and all that has a price, a day or another number. */
function shortRow(line: string, page: Press['page']): string {
  if (line.length <= most.row) return line
  const parts = line.split(' · ')
  // “Magazine: no” in a summary is an answer, too.
  const named = parts.filter((part) => /^[^:]{2,60}: \S/.test(part))
  const answers = named.length > 2 && named.join(' · ').length <= most.whole ? named : []
  const isAnswer = (part: string, asked = '') =>
    answers.includes(part) || (asksSomething.test(asked) && sumIn(asked) !== '' && !isControl(page, part))
  const isShort = (part: string) => part.length <= most.value
  return parts
    .filter(
      (part, at) =>
        at === 0 || sumIn(part) || (isShort(part) && (isAnswer(part, parts[at - 1]) || /\p{Nd}/u.test(part))),
    )
    .map(shortPart)
    .join(' · ')
}

/** Of several sentences those that have a price, or else the first. */
function shortPart(part: string): string {
  if (part.length <= most.row) return part
  const sentences = part.split(sentenceEnd)
  const priced = sentences.filter((one) => sumIn(one))
  const said = priced.length > 0 ? priced.join(' ') : sentences[0]!
  const [short, sum] = [shorten(said, most.row), sumIn(said)]
  return short.includes(sum) ? short : `${shorten(said, most.row - 30)} ${sum}`
}
/** And no "9. Januar" or "Fr. 60.–". */
export const sentenceEnd = /(?<=[.!?])(?<!(?:\d|(?<!\p{L})\p{L}{1,2})\.)\s+(?=[\p{Lu}¿¡“„«"])|(?<=[。！？])/u

export const isField = ({ type = '', role = '' }) =>
  !/^(?:|submit|button|reset|image|checkbox|radio)$/.test(type) || /^(?:text|search|combo)box$/.test(role)
/** "Basket (2)" */
const isCounter = /\p{L} ?\(\d+\)$/u

/** What stands beside the button has nothing of the form that was filled in: it is a row of what came of that. */
const isApart = ({ form, around, page }: Press): boolean =>
  !form && !page.elements?.some((one) => isField(one) && one.text && isIn(around, one.text))

/** In a window of the browser nothing else stands than who asks, what, and how it can be answered. */
const askedBy = (page: Press['page']): string =>
  linesOf(page)
    .filter((line) => !page.headings?.includes(line) && !isControl(page, line))
    .join(' ')

/** "A ticket can't be given back" stands right above the button or right below it. What is farther away is about something else. */
function besides({ label, around, page }: Press): string[] {
  const lines = linesOf(page)
  const isButton = (line: string) => isIn(line, label)
  const place = lines.findIndex(isButton)
  if (isChoice(plain(label)) || place < 0 || place !== lines.findLastIndex(isButton)) return []
  const saysMore = (line: string) =>
    isWord.test(page.elements?.reduce((left, { text }) => left.replace(text, ''), line) ?? line)
  const found = [lines.slice(0, place).findLast(saysMore) ?? '', lines[place + 1] ?? ''].filter(
    (line) => saysMore(line) && isIn(around, line) && !page.headings?.includes(line),
  )
  // In a list stand other things there, and they are written alike.
  const [one, other] = found.map((line) => (/[.!。！]$/.test(line) ? line : sumIn(line) !== ''))
  return one === other ? [] : found
}
export const linesOf = ({ text }: Press['page']) => linesIn(text)

/** “9 February 2027” was pressed in one of the months of a calendar. The others are none of the order. */
function withoutMonths(row: string, { chosen = [] }: Press): string {
  const parts = row.split(' · ')
  return chosen.some((one) => daysNamed(one).length > 0) ? parts.filter((part) => !isMonth(part)).join(' · ') : row
}

/** A mere “9” is that of the only month in view, whatever month was ordered. */
function monthOf({ chosen = [], label, page }: Press): string[] {
  const hasDay = [...chosen, label].some((one) => /^\p{Nd}{1,2}$/u.test(one))
  const shown = hasDay ? [...new Set(linesOf(page).filter((line) => line.length < most.value && isMonth(line)))] : []
  return shown.length === 1 ? shown : []
}

/** Where nothing else says for when it is, and the page has one date. */
function dateOn(press: Press, told: readonly string[]): string[] {
  const { label, around, chosen = [], page } = press
  if ([label, ...chosen, ...told].some(namesDay)) return []
  const lines = linesOf(page)
  // Another row has a day of its own.
  const isOneOf = isOfRow(press)
  const isOfOther = (line: string) => isOneOf && isIn(line, label) && !isIn(around, line.replace(label, ''))
  // A headline among the news leads to something else.
  const leadsOn = (line: string) => page.elements?.some(({ text, href = '' }) => text === line && /^https?:/.test(href))
  const dated = lines.filter((line) => datesIn(line) > 0 && !isOfOther(line) && !leadsOn(line))
  return dated.length === 1 && datesIn(dated[0]!) === 1 && dated[0]!.length <= most.row ? dated : []
}

/** "Your slot", and below it for when it is. */
function dateUnder(heading: string, page: Press['page']): string {
  const line = lineUnder(heading, page)
  // “Saturday, 11:00”, but not when a shop is open: “Saturday, 9:00–13:00”.
  const isDay = (word: string) => word.length > 2 && isWeekday(word)
  const isWhen = datesIn(line) === 1 || (line.match(clock)?.length === 1 && wordsIn(line).some(isDay))
  // What can still be pressed there isn't what was chosen. A mere "5" is a day of the calendar above.
  const holdsControl = page.elements?.some(({ text }) => /\D/.test(text) && isIn(line, text)) === true
  return isWhen && !holdsControl ? line : ''
}

const clock = /(?<![\d.:])\d{1,2}[:.h]\d\d(?![\d.:]?\d)/g

/** "Reserve" above a form is only what has led there: the book stands right below that. */
function thingUnder(heading: string, { after = '', page }: Press): string {
  const line = plain(heading) === plain(after) ? lineUnder(heading, page) : ''
  const isName = !/[.!?:。！？：]$/.test(line) && isWord.test(line)
  const holdsControl = page.elements?.some(({ text }) => text && isIn(line, text)) === true
  return isName && !holdsControl ? line : ''
}

/** Empty where that is no heading, or what follows is a whole paragraph. */
function lineUnder(heading: string, page: Press['page']): string {
  const lines = linesOf(page)
  const place = heading !== '' && page.headings?.includes(heading) ? lines.lastIndexOf(heading) : -1
  const line = place < 0 ? '' : (lines[place + 1] ?? '')
  return line.length <= most.row ? line : ''
}

/** What a form is about stands above it. */
export const headingOf = (press: Press): string => {
  const { page } = press
  const isThing = (one: string) => !isControl(page, one) && !isSite(one, page.url) && !/[?？]$/.test(one)
  const [first = '', second = first] = headingsOver(press).filter(isThing)
  return second !== first && isOverMenu(first, page) ? second : first
}
function headingsOver(press: Press): readonly string[] {
  const { page } = press
  // That of a window of the browser only says who asks.
  if (page.isQuestion) return []
  const lines = linesOf(page)
  const place = placeOfPress(lines, press)
  return page.headings?.filter((one) => place < 0 || lines.indexOf(one) < place) ?? []
}
const isSwitched = (press: Press) => turnedTo(press) !== ''
/** How the box stands once it was pressed: "☐ Friday". */
export function turnedTo({ label, page }: Pick<Press, 'label' | 'page'>): string {
  const isBox = ({ text, type, role }: Control) => text === label && /^(?:checkbox|switch)$/.test(role || type || '')
  const box = page.elements?.find(isBox)
  return box ? `${box.value === 'checked' ? '☐' : '☑'} ${shorten(oneLine(label), 60)}` : ''
}

/** “Saturday 2 January, 18.00” only says when it is, and the one above what. */
export function nearestHeadings(press: Press): string[] {
  const lines = linesOf(press.page)
  const placeOf = (heading: string) => lines.lastIndexOf(heading, Math.max(0, placeOfPress(lines, press)))
  const near = headingsOver(press).toSorted((one, other) => placeOf(other) - placeOf(one))
  return near.slice(0, near[0] && namesDay(near[0]) ? 2 : 1)
}
/** There a site has its name, and not that of the thing. */
function isOverMenu(heading: string, page: Press['page']): boolean {
  const { elements = [], headings = [] } = page
  const [top, ...lines] = linesOf(page).slice(0, most.top)
  if (top !== heading) return false
  const links = elements.flatMap(({ href, text }) => (href && text ? [text] : []))
  const next = lines.findIndex((line) => headings.includes(line))
  const above = next < 0 ? lines : lines.slice(0, next)
  return above.some((line) => links.filter((link) => line.includes(link)).length > 1)
}
export const isControl = ({ elements = [] }: Press['page'], label: string): boolean =>
  elements.some(({ text }) => text === label)

/** "Finish" says nothing of what comes to its end: the heading does, or what was pressed to get there. */
function completedBy(press: Press): string[] {
  const { kind, label, after = '', thing = '' } = press
  if (kind !== 'press' || isOfRow(press)) return []
  // A day says nothing of what it is for.
  return [
    !after || isChoice(plain(after)) ? thing || after : after,
    headingsOver(press).find((heading) => heading !== label) ?? '',
  ]
}

/** Each of several rows has a button of the same name. */
const isOfRow = ({ label, page }: Press) => (page.elements ?? []).filter(({ text }) => text === label).length > 1

const saysLittle = (label: string) => !/\p{L}\P{L}+\p{L}|\p{scx=Han}{5}/u.test(label) || onlyGoesOn(label)

/** "Next" and "Yes" say nothing of what they go on with. */
export const onlyGoesOn = (label: string): boolean =>
  label === '' || wants.toAnswer.test(plain(label)) || wants.toGoOn.test(plain(label))

const whats = {
  ...{ open: 'This address', scroll: 'Reading on', typing: 'What is typed', press: 'This button' },
  page: 'The page itself',
}
const deeds = { deletes: 'deletes something at', sends: 'sends this to', acts: 'does something at' }

/** In English, as it is kept in the records. */
export function questionOf({ way, label, does, to, from, lines }: Asked): string {
  const where = from ? `${to}, another site than ${from}` : to
  const question = `${label ? `“${label}”` : whats[way]} ${deeds[does]} ${where}. Shall I let it go out?`
  return [question, ...lines].join('\n- ')
}

/** What such a question lists, and the single things in that. */
export const rowsOf = (question: string): string[] => question.split('\n- ').slice(1)
export const partsOf = (question: string): string[] => rowsOf(question).flatMap((row) => row.split(' · '))

const most = { whole: 300, picked: 4, value: 40, row: 120, top: 10 }

export const onOrOff = /^(?:true|false)$/

export const hostOf = (url: string) => (URL.canParse(url) ? new URL(url).host : '')
