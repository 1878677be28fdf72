import { sha256hex20 } from '#rules/hash'
import { sumIn } from '#rules/money'
import { type Control, costly } from '#rules/pages/costs'
import { has } from '#rules/pages/deed-facts'
import { plain, says, wants, wordsIn } from '#rules/pages/site-words'
import { counted } from '#rules/pages/what-changed'
import { oneLine, shorten } from '#rules/text'
import type { PageElement, PageSnapshot } from '#rules/wire/live-view-routes'

type Choice = Pick<Control, 'text' | 'value' | 'type' | 'role'> &
  Pick<PageElement, 'looks'> &
  Partial<Pick<PageElement, 'tag'>>
interface Choices {
  elements: readonly Choice[]
}

const isSaying = /(?:\p{L}+\P{L}+){2}\p{L}|\p{Lo}{4}/u

/** What is ticked from the start comes along, and many a box has only a name. */
export const tickedOn = ({ elements }: Choices): string[] =>
  elements.flatMap((one) => (isBox(one) && one.value === 'checked' ? `☑ ${one.text}` : []))

/** What else goes along as it is set: of several things one, or an entry of a list. It can't merely be unticked. */
const chosenOn = ({ elements }: Choices): string[] =>
  elements.flatMap((one) => {
    const { text, type, value = '' } = one
    if (type === 'select-one') return value ? [text, value].filter(Boolean).join(': ') : []
    // Many a page has plain buttons to choose from, and shows by their looks alone which one is set.
    const isSet = value === 'checked' || /^(?:set|one)$/.test(one.looks ?? '')
    // “Next” is filled beside “Back”.
    return isSet && !isBox(one) && text && !wants.toGoOn.test(plain(text)) ? `◉ ${text}` : []
  })

/**
 * All that a page says and has set, but for its mere names, as short as it goes: each line by a number, whatever clocks are in it. What has none
 * of these somebody has to read.
 */
export const printsOn = (page: Pick<PageSnapshot, 'elements' | 'text' | 'painted'>): string[] => [
  ...setOn(page).map(printOf),
  ...[...page.text.split('\n'), ...(page.painted?.split('\n') ?? []), ...page.elements.map(({ text }) => text)].flatMap(
    (line) => (isSaying.test(line) || sumIn(line) !== '' ? printOf(line) : []),
  ),
]
export const printOf = (line: string): string => sha256hex20(counted(oneLine(line))).slice(0, 24)
export const setOn = (page: Choices): string[] => [...tickedOn(page), ...chosenOn(page)]

/**
 * What is set there as somebody sees it, by the lines of the page as it is drawn (`shown-to-reader.ts`): a switch may have its name beside it, a box be painted
 * for another one, and the markup call something chosen that doesn't look so.
 */
export function choicesSeen<One extends Choice>(elements: readonly One[] = [], clue = ''): (One | Choice)[] {
  const seen = new Map<string, Set<string>>()
  const note = (name: string, state: string) => {
    const value = state === '☑' ? 'checked' : state && 'unchecked'
    if (/\p{L}/u.test(name)) seen.set(oneLine(name), (seen.get(oneLine(name)) ?? new Set()).add(value))
  }
  // What lies above a button is told once more in a note of ours, and what was agreed to is how it stood before.
  const drawn = `\n${clue}`.replace(/^(?:\{[^}]* HERE|Agreed to before): .*$/gm, '')
  for (const part of drawn.split(/\n(?:[A-Z][a-z ]+: )?| [|/] /)) {
    const areByLooks = isFilled.test(part)
    for (const [, state = '', name = '', marks = ''] of part.matchAll(named))
      note(name, areByLooks ? (isFilled.test(`{${marks}}`) ? '☑' : '☐') : state)
    const [before = '', ...behind] = part.replace(/ ?\{[^}]*\}/g, '').split(alone)
    const states = behind.filter((_, at) => at % 2 === 0)
    const names = behind.filter((_, at) => at % 2 === 1)
    // Its name may stand on either side of it. Before the first of several, each with its name behind it, stands what is asked.
    const isAsked = states.length > 1 && names.every((name) => name.trim())
    const own = before.trim() && !isAsked ? [before, ...names] : names
    for (const [at, state] of states.entries()) if (!own[at]!.includes('[')) note(own[at]!, state)
  }
  const stateOf = (name: string) => {
    const [value, ...others] = seen.get(oneLine(name)) ?? []
    return others.length > 0 ? undefined : value
  }
  const isChoice = ({ value = '' }: Choice) => /^(?:un)?checked$/.test(value)
  const own = elements.map((one) => (isChoice(one) ? { ...one, value: stateOf(one.text) || (one.value ?? '') } : one))
  const isNamed = (one: Choice) => isChoice(one) || one.tag === 'a' || Boolean(one.role)
  const known = new Set(own.flatMap((one) => (isNamed(one) ? oneLine(one.text) : [])))
  const others = [...seen.keys()].filter((name) => stateOf(name) && !known.has(name))
  return [...own, ...others.map((text) => ({ text, type: 'checkbox', role: '', value: stateOf(text)! }))]
}
const isFilled = /\{[^}]*\bfilled\b/
const named = /\[(?:([☑☐]) )?([^[\]{}☑☐]+)(?:\{([^{}]*)\})?\]/g
const alone = /(?:\[(?=[☑☐]\])|(?<!\[))([☑☐])\]?/

const isBox = ({ type = '', role = '', text }: Choice) => /^(?:checkbox|switch)$/.test(role || type) && text !== ''

/**
 * Where a line names several things to choose from, it says which of them is set: "1 tin 20 € ☑ 12 tins 228 €". A page often shows that by its looks alone. And
 * “☐ Send me your newsletter” was left out, or would pass for agreed.
 */
export function withSetChoices(lines: readonly string[], elements: readonly Choice[] = [], label = ''): string[] {
  const isChoice = ({ text, value = '' }: Choice) => text !== '' && /^(?:un)?checked$/.test(value)
  const told = elements.filter(isChoice)
  // What is pressed now takes the place of what was set.
  if (told.some(({ text }) => text === label)) return [...lines]
  const choices = [...told, ...byLooks(elements, label)]
  const names = choices.map(({ text }) => oneLine(text))
  const set = choices.flatMap(({ text, value }) => (value === 'checked' ? [oneLine(text)] : []))
  const left = told.flatMap((one) => (one.value === 'unchecked' && isBox(one) ? [oneLine(one.text)] : []))
  // A large button has several lines.
  const isStartOf = (line: string, name: string) => line.length > 2 && name.startsWith(`${line} `)
  const markIn = (whole: string) => {
    const there = new Set(names.filter((name) => placeIn(whole, name) >= 0))
    return (line: string, name: string) => {
      if (isStartOf(line, name) && names.filter((other) => isStartOf(line, other)).length === 1) return `☑ ${line}`
      const place = placeIn(line, name)
      const isStart = place === 0 || line.slice(0, place).endsWith(' · ')
      const isMeant = (isStart && name.length > 2) || there.size > 1 || isSaying.test(name)
      return place >= 0 && isMeant ? `${line.slice(0, place)}☑ ${line.slice(place)}` : line
    }
  }
  // A mere word may be anything else there, such as a filter beside a thing that is called so.
  const markLeft = (line: string, name: string) => {
    const place = isSaying.test(name) ? placeIn(line, name) : -1
    return place >= 0 ? `${line.slice(0, place)}☐ ${line.slice(place)}` : line
  }
  // “☑ North 65 € South 55 €” would read as if both were set.
  const others = choices.flatMap((one) => (one.value === 'unchecked' && !isBox(one) ? [oneLine(one.text)] : []))
  const markOther = (part: string, name: string) => {
    const place = part.includes('☑ ') ? placeIn(part, name) : -1
    return place >= 0 ? `${part.slice(0, place)}○ ${part.slice(place)}` : part
  }
  const withOthers = (line: string) =>
    line
      .split(' · ')
      .map((part) => others.reduce(markOther, part))
      .join(' · ')
  // A drawn switch stands behind its name, “Second adult ☑”, and would be told twice.
  const markFirst = (line: string) =>
    line.replace(/^(.+) ([☑☐])$/, (whole, name, mark) => (names.includes(name) ? `${mark} ${name}` : whole))
  const marked = lines.map(markFirst).map((line) => withOthers(set.reduce(markIn(line), line)))
  return [...new Set(marked.map((line) => left.reduce(markLeft, line)))]
}

/**
 * The name of one dot may belong to another one. Which day is set tells only where that is drawn. But “Insurance: Yes” is told whatever else there has a “Yes” that
 * isn't set.
 */
export function withoutUnset(lines: readonly string[], elements: readonly Choice[] = [], clue = ''): string[] {
  const seen = choicesSeen(elements, clue)
  const isUnset = ({ value }: Choice, at: number) => value === 'checked' && seen[at]?.value === 'unchecked'
  const unset = elements.filter(isUnset).map(({ text }) => oneLine(text))
  return lines.filter((line) => !unset.includes(/^◉ (?:[^:]*: )?(.+)$/.exec(line)?.[1] ?? ''))
}

/**
 * Of 214 friends nobody reads each name, but how many there are. What may cost or bind is told by itself, and so is what a reader has `named`: “All of
 * Lakeville” may stand among them. What isn't written like the others comes first.
 */
export function withFewTicked(lines: readonly string[], named: readonly string[] = []): string[] {
  const isMereName = (line: string) =>
    line.startsWith('☑ ') && sumIn(line) === '' && !isSentence.test(line) && !maySayMore(line.slice(2))
  const all = lines.filter(isMereName)
  const apart = all.filter((line) => named.includes(line))
  // Whoever names them all has found none that is unlike the others.
  const names = apart.length > most.ticked ? all : all.filter((line) => !apart.includes(line))
  if (names.length <= most.ticked) return [...lines]
  const forms = names.map(formOf)
  const alike = [...new Set(forms)].map((form) => names.filter((_, place) => forms[place] === form))
  const unusualFirst = alike.toSorted((one, other) => one.length - other.length).flat()
  const whole = `☑ ${names.length}: ${unusualFirst.map((line) => line.slice(2)).join(', ')}`
  return [...lines.filter((line) => !names.includes(line)), shorten(whole, most.named)]
}
const isSentence = /(?:\p{L}+\P{L}+){3}\p{L}|\p{Lo}{6}/u
const most = { ticked: 6, named: 300 }
/** Whether small words, figures or signs are in it. */
const formOf = (line: string) =>
  [/(?<!\p{L})\p{Ll}/u, /\d/, /[^\p{L}\p{M}\d\s☑.'’-]/u].map((kind) => kind.test(line)).join()

/** “Protection” and “Membership” are more than a name. */
export const maySayMore = (name: string): boolean =>
  costly.test(plain(name)) || has(wordsIn(name), says.contracts, says.atOnce)

const isBehindWord = /(?:[\p{L}\p{N}]|[☑☐○] ?)$/u
const goesOn = /^[\p{L}\p{N}]/u

/** Where a line names it as a whole, and it isn't marked yet. Many a page has hundreds of boxes, for which a pattern each would take seconds. */
function placeIn(line: string, name: string): number {
  let at = name ? line.indexOf(name) : -1
  const end = () => at + name.length
  while (
    at >= 0 &&
    (isBehindWord.test(line.slice(Math.max(0, at - 2), at)) || goesOn.test(line.slice(end(), end() + 2)))
  )
    at = line.indexOf(name, at + 1)
  return at
}

/** Whoever chooses does so before they press what takes it. Of “Share” and “Follow” one is filled as well, but both are deeds. */
function byLooks(elements: readonly Choice[], label: string): Choice[] {
  const end = elements.findLastIndex(({ text }) => text === label)
  const before = elements.slice(0, Math.max(0, end))
  const pairs = before.filter(({ looks = '' }) => /^(?:set|left)$/.test(looks))
  const isDeed = ({ text }: Choice) =>
    has(wordsIn(text), says.atOnce, says.orders, says.cart, says.signIn, says.consent)
  const alone = before.flatMap((one) =>
    one.looks === 'one' && one.text && !isDeed(one) ? { text: one.text, value: 'checked' } : [],
  )
  const ofTwo = pairs.flatMap((one, place) => {
    const other = pairs[place % 2 ? place - 1 : place + 1]
    if (!one.text || !other?.text || (isDeed(one) && isDeed(other))) return []
    return [{ text: one.text, value: one.looks === 'set' ? 'checked' : 'unchecked' }]
  })
  return [...ofTwo, ...alone]
}
