import { sumIn } from '#rules/money'
import { datesIn, isHour, isMonth, isWeekday, namesDay } from '#rules/pages/calendar-days'
import {
  asPaid,
  type Control,
  costly,
  isMoney,
  isWhole,
  placeOfPress,
  pricesIn,
  pricesShown,
  tickedIn,
  withBefore,
  withoutExtras,
} from '#rules/pages/costs'
import { formOf, isChoice, root } from '#rules/pages/deed-facts'
import type { Press } from '#rules/pages/press'
import { aPress, holds, isOfKit, letters, type Sending } from '#rules/pages/read-request'
import { isWord, named, plain, wants, wordsIn } from '#rules/pages/site-words'
import { asSent, isInForm } from '#rules/pages/typed-as-sent'
import { cut, oneLine, shorten } from '#rules/text'
import type { Asked } from '#rules/wire/live-view-routes'

/**
 * What the user reads: all that was typed, and all that costs, also what the page adds by itself. Where nothing that was typed
 * is in it, it stands for what was typed before, or for its row.
 */
export function tell(it: Sending, press: Press): Asked {
  const { kind, label, isTyping, page } = press
  const [to, from] = [it.url, page.url].map((url) => hostOf(url).replace(/^www\./, ''))
  const going = whatGoes(it, press)
  return {
    way: press.isScrolled ? 'scroll' : kind === 'open' ? 'open' : isTyping ? 'typing' : 'press',
    label: kind === 'open' ? '' : shorten(oneLine(label), 60),
    does: it.method === 'DELETE' ? 'deletes' : going.inside.length > 0 ? 'sends' : 'acts',
    to: to ?? '',
    from: from && to !== from ? from : '',
    lines: linesOn(it, press, going, rowsAbout(it, press, going)),
  }
}

type Pair = readonly [name: string, value: string]

interface Going {
  /** All that was typed, and what of that is in it, as its fields are called. */
  filled: Press['filled']
  inside: Press['filled']
  /** The prices of the page, and what stands around the press without the extras that aren't taken. */
  priced: readonly string[]
  around: string
  /** What is sent along that costs something or was chosen in a list, and what it turns on or off. */
  costs: readonly Pair[]
  switches: readonly Pair[]
}

function whatGoes(it: Sending, press: Press): Going {
  const { label, isTyping, page } = press
  const filled = press.filled
    .filter((pair) => !isOfOtherForm(pair, it, press))
    .flatMap((pair) => asSent(pair, it, press))
  const isSent = filled.some(([, text]) => holds(it, text, isTyping))
  const inside = filled
    .filter(([name, text]) => holds(it, text, isTyping) || (isSent && standsThere(name, text, press)))
    .map(([name, text]) => [isTag.test(name) ? fieldOf(it, text) : name, text] as const)
  const row = inLineWith(press) || withoutTaken(press)
  const priced = [...new Set(pricesIn(page, label).map((line) => asInRow(line, row)))]
  const around = withoutExtras(row, priced)
  // What isn't ticked is told in the words of the page, then.
  const isSwitch = around === row ? onOrOff : /^true$/
  const switches = it.values.filter(([name, value]) => isSwitch.test(value) && isWord.test(name) && !isOfKit(name))
  const besidePrices = new Set(priced.flatMap(wordsIn))
  // "plan=gold", "giftwrap=1", or anything else that the page names beside a price.
  const isChosen = ([name, value]: Pair) =>
    (/^1$|\p{L}/u.test(value) && !isOff.test(value) && costly.test(plain(name))) ||
    (isWord.test(value) && besidePrices.has(plain(value)))
  const isKnown = (value: string) => inside.some(([, text]) => text === value)
  const listOf = (value: string) =>
    isKnown(value) || !isWord.test(value)
      ? undefined
      : page.elements?.find((one) => one.type === 'select-one' && one.value === value && isInForm(one, press))
  const costs = it.values.flatMap((pair) => {
    const list = listOf(pair[1])
    return list ? [[list.text || pair[0], pair[1]] as const] : isMoney(pair) || isChosen(pair) ? [pair] : []
  })
  return { filled, inside, priced, around, costs, switches }
}

/** The page has “14.90 € 11.90 €”, and the row of the button only what is paid by now. */
function asInRow(line: string, row: string): string {
  const old = sumIn(line)
  const next = sumIn(line.replace(old, ''))
  const rests = next ? [old, next].map((sum) => oneLine(line.replace(sum, ''))) : []
  return row.split(' · ').find((part) => rests.includes(part)) ?? line
}

interface Rows {
  /** Right beside the press. */
  beside: readonly string[]
  all: readonly string[]
}

/** What the page says of it: its row, its price, its heading, and what was chosen on the way there. */
function rowsAbout(it: Sending, press: Press, { filled, inside, priced, around, costs }: Going): Rows {
  const { label, isTyping, before = '', costBefore = [], page } = press
  const isDeletion = it.method === 'DELETE'
  // "Yes" is about what was pressed before, and “10:40 to the island” about itself.
  const isClear = !saysLittle(label) || (press.about && sumIn(around) && !page.isQuestion)
  const asked = page.isQuestion ? askedBy(page) : ''
  const isAllSaid = saysAgain(page.isQuestion ? asked : around, press)
  const rowBefore = inside.length > 0 || isAllSaid || (isClear && !sumIn(before)) ? '' : withoutTalk(press)
  // Where no field holds anything any more, the page sums up what it will send.
  const isFilledIn = page.elements?.some((one) => isField(one) && isInForm(one, press) && one.value)
  // "Change" stands right beside the button. The things in a cart are links, too.
  const summedUp = around.split(' · ').filter((part, at, all) => at < all.length - 1 || !isControl(page, part))
  const beside =
    inside.length === 0 ? [withoutFields(around, filled, page)] : isFilledIn && !isApart(press) ? [] : summedUp
  const own = [rowBefore, ...(page.isQuestion ? [asked] : beside)]
  const isPriced = [label, ...own].some((line) => sumIn(line) && isWhole(line))
  const isOrder = !isDeletion && !press.isScrolled && (priced.length > 0 || costBefore.length > 0 || costs.length > 0)
  const shown = withBefore(pricesShown(priced, press, isPriced), isPriced ? [] : costBefore)
  const prices = [...(isOrder ? shown : []), ...(isDeletion || press.isScrolled ? [] : tickedIn(press, isOrder))]
  const thing = press.about || (inside.length > 0 ? press.ofRow || headingOf(press) : '')
  // Of a switch, or of a day that stands alone, only the heading right above it says what or whom that is for.
  const isAlone = own.every((row) => row === '' || row === label) && (isChoice(plain(label)) || isSwitched(press))
  const isSentForm = !isTyping && !press.isScrolled && !isDeletion && filled.length > 0
  const told = [thing, dateUnder(thing, page), thingUnder(thing, press), ...own, ...prices]
  const onWay = [
    ...chosenOnWay(it, press, told),
    ...(isDeletion || isTyping || press.isScrolled ? [] : (press.setBefore ?? [])),
    ...(inside.length > 0 || isClear || isAllSaid ? [] : completedBy(press).slice(0, isAlone ? 1 : 2)),
    // What a form is for stands right above it, and may be called like what has opened it.
    ...(isAlone || isSentForm ? nearestHeadings(press) : []),
  ]
  const rowOf = (line: string) => (line === asked ? shorten(line, most.whole) : shortRow(oneLine(line)))
  const toldRows = told.map(rowOf)
  const isNew = (one: string) => !isIn(plain(label), plain(one)) && !toldRows.some((line) => isToldBy(line, one))
  // Whatever is written there is agreed to as well.
  const agreedTo = besides(press).map((line) => shorten(line, most.whole))
  return { beside, all: [...toldRows, ...onWay.filter(isNew).map(rowOf), ...agreedTo] }
}

/** A day that was ticked from the start is pressed by nobody, and ordered all the same. */
function chosenOnWay(it: Sending, press: Press, told: readonly string[]): string[] {
  const { text } = press.page
  const words = spaced(text)
  const picked = it.values.flatMap((pair) => (isShownThere(pair, text, words) ? [pair[1]] : []))
  return [
    ...(press.chosen ?? []).filter((one) => !isCounter.test(one)),
    ...picked.slice(0, most.picked),
    ...dateOn(press, [...told, ...picked]),
    ...monthOf(press),
  ]
}

/** First what is sent, then what the page says of it, and nothing twice. */
function linesOn(it: Sending, press: Press, going: Going, { beside, all: rows }: Rows): string[] {
  const { kind, label, page } = press
  const { filled, inside, priced, costs, switches } = going
  const typedBefore = filled.map(([name, text]) => [isTag.test(name) ? '' : name, text] as const)
  const isInIt = inside.length > 0 || it.method === 'DELETE'
  const typed = isInIt ? [...inside, ...filledBeside(it, press, inside)] : typedBefore
  // "thing=Carpet cleaner" is the page's own way of saying it. What is insured or subscribed to has to be called so, and of several
  // prices in one line the one that is paid.
  const parts = [label, ...rows]
    .flatMap((row) => row.split(' · '))
    .filter((part) => !sumIn(part.replace(sumIn(part), '')))
  const isSaid = ([name, value]: Pair, where: readonly string[] = parts) =>
    !costly.test(plain(name)) &&
    /\p{L}{3}|\p{Lo}|\d\d/u.test(value) &&
    where.some((part) => isIn(plain(part), plain(asPaid([name, value], it, priced))))
  const toldAs = ([name, value]: Pair) =>
    [shorten(oneLine(name), 40), shorten(oneLine(asPaid([name, value], it, priced)), most.sent)]
      .filter(Boolean)
      .join(': ')
  const sent = [
    ...typed.filter((pair) => !isSaid(pair, beside)),
    ...costs.filter((pair) => !isSaid(pair)).slice(0, mostCosts),
    ...(switches.length <= 2 ? switches : []),
  ]
  const lines = new Map(
    sent.map(([name, value]) => [
      onOrOff.test(value) ? name : value,
      onOrOff.test(value) ? switchTold([name, value], press) : toldAs([name, value]),
    ]),
  )
  const turned = it.method === aPress ? turnedTo(press) : ''
  if (turned) lines.set(turned, turned)
  if (kind === 'open') lines.set(it.url, shorten(it.url.replace(/^https?:\/\/(?:www\.)?/, ''), 120))
  const saysAll = (row: string, other: string) => other.split(' · ').every((part) => isIn(row, part))
  const saysMore = (line: string) => !rows.some((other) => saysAll(other, line) && !saysAll(line, other))
  const isNamed = (line: string) => line === '' || line === oneLine(label) || isSite(line, page.url)
  for (const line of rows.filter(saysMore))
    if (!isNamed(line) && ![...lines].flat().some((other) => isIn(other, line))) lines.set(line, line)
  return [...lines.values()]
}

/** "offers" is what the page calls “Email me with news and offers”, or whatever its only box is called. What is ticked is told by its row. */
function switchTold([name, value]: Pair, press: Press): string {
  if (value === 'true') return `☑ ${shorten(oneLine(name), 40)}`
  const isBox = ({ type, role, text }: Control) => /^(?:checkbox|switch)$/.test(role || type || '') && text !== ''
  const boxes = press.page.elements?.filter((one) => isBox(one) && isInForm(one, press)) ?? []
  const called = boxes.filter(({ text }) => isIn(plain(text), plain(name)))
  const [box, other] = called.length > 0 ? called : boxes
  const isIt = box && !other && box.value === 'unchecked'
  return `☐ ${isIt ? shorten(oneLine(box.text), most.row) : shorten(oneLine(name), 40)}`
}

/** A list is sent by a number of its own, and the page shows what was chosen there. */
const standsThere = (name: string, value: string, press: Press) =>
  press.page.elements?.some(
    (one) => one.value === value && cut(oneLine(one.text), 60) === name && isInForm(one, press),
  ) === true

/** What stood in the form already goes along with what was typed, as the site gets it: “Bottles” may stand at 1, and 6 are sent. */
function filledBeside(it: Sending, press: Press, inside: Press['filled']): Press['filled'] {
  const { form, isTyping, page } = press
  const isKnown = (text: string) => inside.some(([name]) => name === cut(oneLine(text), 60))
  const own = page.elements?.filter((one) => form && !isTyping && one.form === form && isField(one) && one.value) ?? []
  // “Kies” is a Dutch order, and “Kiesling” somebody's name.
  const isOpen = ({ type, value = '' }: Control) => type === 'select-one' && isNoChoice.test(plain(value))
  return own.flatMap((one) => {
    if (!one.text || isKnown(one.text) || isOpen(one)) return []
    const pair = [cut(oneLine(one.text), 60), one.value ?? ''] as const
    const [sent] = asSent(pair, it, press).filter(([name]) => isIn(plain(pair[0]), plain(name)))
    return [sent ? ([pair[0], sent[1]] as const) : pair]
  })
}
/** “Please choose” */
const isNoChoice =
  /^(?:[-–—.…]|please|choose|select|bitte|wahlen|auswahlen|eli[gj]|seleccion|sceg|selezion|choisi|selectionn|escolh|kies|wybierz|valj|velg|vælg|valitse|请选择|選択)/

/** "day=Tuesday", where the page says "Tuesday", and no way of showing it. */
function isShownThere([name, value]: readonly [string, string], text: string, words: string): boolean {
  const saysSomething = value.length <= most.value && /\p{L}{3}|\p{Lo}|\d\D+\d/u.test(value)
  return saysSomething && !named.views.test(plain(name)) && text.includes(value) && words.includes(spaced(value))
}

/** Whoever presses “Go” beside a medicine sends nothing of the search above it, though the same word may stand in both. */
function isOfOtherForm([name, text]: Press['filled'][number], it: Sending, press: Press): boolean {
  const fields = press.page.elements?.filter((one) => cut(oneLine(one.text), 60) === name) ?? []
  if (fields.length === 0 || fields.some((one) => isInForm(one, press))) return false
  // Scripts may send what stands elsewhere, too: it is left out only where a field of its own says the same.
  const isOwn = ({ form, value = '' }: { form?: string; value?: string }) =>
    form === press.form && letters(value).includes(letters(text))
  return !holds(it, text) || press.page.elements?.some(isOwn) === true
}

/** "Grätzlmarkt" at graetzlmarkt.example: the question names it already. */
function isSite(line: string, url: string): boolean {
  const name = root(plain(line))
  return hostOf(url)
    .split('.')
    .some((part) => root(part) === name)
}

/** Whole words, however they are set apart. */
export const isIn = (text: string, part: string): boolean => spaced(text).includes(spaced(part))
/** Those of many parts that don't stand in a text, which may be a whole page. */
export function notIn(text: string, parts: readonly string[]): string[] {
  const words = spaced(text)
  return parts.filter((part) => !words.includes(spaced(part)))
}
const spaced = (text: string) =>
  ` ${text
    .replace(/(?<=\d)(?=\p{Lo})|(?<=\p{Lo})(?=\d)/gu, ' ')
    .replace(/[^\p{L}\p{N}\p{Sc}]+/gu, ' ')
    .trim()} `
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

/** Where the names and the buttons of several things have a column each, what lies in one line belongs together, whatever order its markup has. */
function inLineWith({ label, around, shown = '', page }: Press): string {
  const parts = around.split(' · ')
  const rows = shown.split('\n').filter((line) => line.includes(`[${label}`))
  const buttons = page.elements?.filter(({ text }) => text === label).length
  const inRow = (row: string) => parts.filter((part) => isIn(row, part))
  const own = inRow(rows.find((row) => row.includes('HERE}')) ?? '')
  const isTable = rows.length > 1 && rows.length === buttons && rows.every((row) => inRow(row).length > 0)
  return isTable && new Set(rows.flatMap(inRow)).size === parts.length && own.length < parts.length
    ? own.join(' · ')
    : ''
}

/** Between the hours that can be had stand those that others have: "7:00 · Ann · 11:00 · Tom". */
function withoutTaken({ label, around }: Press): string {
  const [own = ''] = label.split(' ')
  const parts = around.split(' · ')
  const first = isHour(own)
    ? parts.findIndex((part) => part !== own && isHour(part) && formOf(part) === formOf(own))
    : -1
  return first < 0 ? around : parts.slice(0, first).join(' · ')
}

/** However long a row is, what it is about is in it, and all that has a price, a day or another number. */
function shortRow(line: string): string {
  if (line.length <= most.row) return line
  const parts = line.split(' · ')
  return parts
    .filter((part, place) => place === 0 || sumIn(part) || (part.length <= most.value && /\p{Nd}/u.test(part)))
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

const isField = ({ type = '', role = '' }) =>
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
export const linesOf = ({ text }: Press['page']) => text.split('\n').map(oneLine).filter(Boolean)

/** A field without a name of its own is called by what it is. */
const isTag = /^(?:input|select|textarea|)$/
const fieldOf = (it: Sending, text: string) =>
  it.values.find(([, value]) => letters(value) === letters(text))?.[0] ?? ''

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
function turnedTo({ label, page }: Pick<Press, 'label' | 'page'>): string {
  const isBox = ({ text, type, role }: Control) => text === label && /^(?:checkbox|switch)$/.test(role || type || '')
  const box = page.elements?.find(isBox)
  return box ? `${box.value === 'checked' ? '☐' : '☑'} ${shorten(oneLine(label), 60)}` : ''
}

/** “Saturday 2 January, 18.00” only says when it is, and the one above what. */
function nearestHeadings(press: Press): string[] {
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

const whats = { open: 'This address', scroll: 'Reading on', typing: 'What is typed', press: 'This button' }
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

const most = { sent: 4000, whole: 300, picked: 4, value: 40, row: 120, top: 10 }
const mostCosts = 8
const isOff = /^(?:false|no|off|none|null|nein|non)$/i

export const onOrOff = /^(?:true|false)$/

export const hostOf = (url: string) => (URL.canParse(url) ? new URL(url).host : '')
