import { sumIn } from '#rules/money'
import { isHour } from '#rules/pages/calendar-days'
import { asPaid, type Control, costly, isMoney, isSum, pricesIn, withoutExtras } from '#rules/pages/costs'
import { formOf } from '#rules/pages/deed-facts'
import type { Press } from '#rules/pages/press'
import {
  hostOf,
  isField,
  isIn,
  isSite,
  onOrOff,
  type Rows,
  rowsAbout,
  turnedTo,
} from '#rules/pages/question-before-sending'
import { aPress, holds, isOfKit, letters, type Sending } from '#rules/pages/read-request'
import { isWord, plain, wordsIn } from '#rules/pages/site-words'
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

export interface Going {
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
    .filter(
      ([name, text]) =>
        holds(it, text, isTyping) || (isSent && (standsThere(name, text, press) || isCountSent(it, text))),
    )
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
    ...costs.filter((pair) => !isSaid(pair)).slice(0, most.costs),
    ...(switches.length <= 2 ? switches : []),
  ]
  // “Repeat your e-mail” says nothing new, but who pays may have the same number as who is called.
  const isAgain = ([name, value]: Pair, at: number) =>
    !onOrOff.test(value) &&
    sent.some(([other, same], before) => before < at && same === value && isIn(plain(name), plain(other)))
  const lines = new Map(
    sent
      .filter((pair, at) => !isAgain(pair, at))
      .map(([name, value]) => [
        onOrOff.test(value) ? name : `${name}: ${value}`,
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
  const there = page.text.split('\n').flatMap((line) => withoutControl(oneLine(line), press) || [])
  return Array.from(lines.values(), (line) => asOften(line, there, press))
}

/** Two rides of one name and price are two, though many a basket only has a row for each of them. Two that one can choose from are none. */
function asOften(row: string, there: readonly string[], press: Press): string {
  const isThing = (part: string) =>
    sumIn(part) !== '' && !isSum(part) && /\p{L}{4}|\p{Lo}{2}/u.test(part) && !namesControl(part, press)
  const parts = row.split(' · ')
  return parts
    .filter((part, at) => part !== parts[at - 1] || sumIn(part) === '')
    .map((part) => {
      const own = withoutControl(part, press)
      const times = isThing(own) ? Math.max(inARow(part, parts), inARow(own, there)) : 1
      return times > 1 ? `${times} × ${own}` : part
    })
    .join(' · ')
}
const namesControl = (part: string, press: Press) =>
  press.page.elements?.some(({ text }) => oneLine(text) === part) === true ||
  pressedIn(press).some((name) => endsIn(part, name))
const pressedIn = ({ label, after = '', thing = '' }: Press) => [label, after, thing].filter(Boolean)
const endsIn = (line: string, name: string) => ` ${line}`.endsWith(` ${oneLine(name)}`)

/** Each row of a basket has its own “Remove”, behind it or below. What was pressed to choose a row is no such button. */
function withoutControl(line: string, press: Press): string {
  const pressed = pressedIn(press)
  const isOfRow = (one: Control) => !isField(one) && one.text !== '' && !pressed.includes(one.text)
  const name = press.page.elements?.find((one) => isOfRow(one) && endsIn(line, one.text))?.text
  const rest = name ? line.slice(0, line.length - oneLine(name).length).trim() : line
  return sumIn(line) === '' || sumIn(rest) !== '' ? rest : line
}

/** How often it stands there at most, with nothing else between. */
function inARow(part: string, all: readonly string[]): number {
  let [most, now] = [0, 0]
  for (const one of all) {
    now = one === part ? now + 1 : 0
    most = Math.max(most, now)
  }
  return most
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

/** “5 people” was chosen in an earlier step, and only its number is sent. */
const isCountSent = (it: Sending, text: string) => {
  const [count, other] = text.match(/\d+/g) ?? []
  return count !== undefined && other === undefined && count.length < 4 && text.length < 20 && holds(it, count)
}

/** What stood in the form already goes along with what was typed, as the site gets it: “Bottles” may stand at 1, and 6 are sent. */
function filledBeside(it: Sending, press: Press, inside: Press['filled']): Press['filled'] {
  const { form, isTyping, page } = press
  const names = new Set(page.elements?.map((one) => cut(oneLine(one.text), 60)))
  // “Note, 0 of 500 letters” is called “Note, 58 of 500 letters” by now.
  const isCalledSo = (name: string, now: string) => name === now || (!names.has(name) && counted(name) === counted(now))
  const isKnown = (text: string) => inside.some(([name]) => isCalledSo(name, cut(oneLine(text), 60)))
  const own = page.elements?.filter((one) => form && !isTyping && one.form === form && isField(one) && one.value) ?? []
  // “Kies” is a Dutch order, and “Kiesling” somebody's name.
  const isOpen = ({ type, value = '' }: Control) => type === 'select-one' && isNoChoice.test(plain(value))
  return own.flatMap((one) => {
    if (!one.text || isKnown(one.text) || isOpen(one)) return []
    const pair = [cut(oneLine(one.text), 60), one.value ?? ''] as const
    const sent = asSent(pair, it, press).filter(([name]) => isIn(plain(pair[0]), plain(name)))
    return sent.length > 0 ? sent.map(([, value]) => [pair[0], value] as const) : [pair]
  })
}
/** “Please choose” */
const isNoChoice =
  /^(?:[-–—.…]|please|choose|select|bitte|wahlen|auswahlen|eli[gj]|seleccion|sceg|selezion|choisi|selectionn|escolh|kies|wybierz|valj|velg|vælg|valitse|请选择|選択)/

/** Whoever presses “Go” beside a medicine sends nothing of the search above it, though the same word may stand in both. */
function isOfOtherForm([name, text]: Press['filled'][number], it: Sending, press: Press): boolean {
  const fields = press.page.elements?.filter((one) => cut(oneLine(one.text), 60) === name) ?? []
  if (fields.length === 0 || fields.some((one) => isInForm(one, press))) return false
  // Scripts may send what stands elsewhere, too: it is left out only where a field of its own says the same.
  const isOwn = ({ form, value = '' }: { form?: string; value?: string }) =>
    form === press.form && letters(value).includes(letters(text))
  return !holds(it, text) || press.page.elements?.some(isOwn) === true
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

const counted = (name: string) => name.replace(/\p{Nd}+/gu, '0')

/** A field without a name of its own is called by what it is. */
const isTag = /^(?:input|select|textarea|)$/
const fieldOf = (it: Sending, text: string) =>
  it.values.find(([, value]) => letters(value) === letters(text))?.[0] ?? ''

const most = { sent: 4000, row: 120, costs: 8 }
const isOff = /^(?:false|no|off|none|null|nein|non)$/i
