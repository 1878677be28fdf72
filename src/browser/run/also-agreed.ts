import { shownBefore } from '#browser/run/notebook'
import type { Job } from '#browser/run/one-run'
import { type AskedAlong, pickAlong, pickLines, piecesOf, timeToRead } from '#browser/run/silent-lines'
import { browserSays } from '#browser/says'
import { wishIn } from '#browser/task/quotes'
import type { Snapshot } from '#browser/task/task-record'
import { plansDeed } from '#browser/task/what-was-sent'
import { sumIn } from '#rules/money'
import { bindingOf } from '#rules/pages/binding-labels'
import { has, namesDeed } from '#rules/pages/deed-facts'
import { amountOf } from '#rules/pages/product-pages'
import { isIn, notIn, onOrOff, sentenceEnd, spaced } from '#rules/pages/question-before-sending'
import { factsUnsaid } from '#rules/pages/sent-unsaid'
import { choicesSeen, tickedOn, withSetChoices } from '#rules/pages/set-choices'
import { ofPage, thingsIn, toldThere } from '#rules/pages/shown-to-reader'
import { plain, says, wordsIn } from '#rules/pages/site-words'
import { counted, withAnyNumbers } from '#rules/pages/what-changed'
import { alongWithLink } from '#rules/pages/what-is-sent'
import { cut, inPieces, inPlainDigits, oneLine } from '#rules/text'
import type { Asked, PageElement } from '#rules/wire/live-view-routes'
import { untrusted } from '#rules/wire/model-calls'

/** So much is read at once, in letters. What stands in the middle of a long line is read, and shown, by itself. */
const most = { letters: 16_000, before: 3000, line: 400, prices: 12, sent: 4 }

export const own = {
  tells: 'With this you also join our club for a year, at 60 a month.',
  isSilent: 'We are open on Sundays.',
}

/**
 * What a page has somebody agree to beside what they order, in its own words: “Each order renews your contract by a year”. Whoever says yes
 * has to have read that, wherever on the page it stands. After a yes to all of a kind (`isAgreed`) only what the page has never said before is
 * read, so that nobody waits for what they know. Its `conditions` may stand on another page.
 */
export async function alsoAgreedTo(
  job: Job,
  { label, lines: shown }: Asked,
  clue = '',
  isAgreed = false,
  conditions: readonly string[] = [],
  along: AskedAlong | null = null,
): Promise<string[]> {
  const seen = job.run.seen?.page
  const page = seen && { ...seen, elements: choicesSeen(seen.elements, clue) as PageElement[] }
  const here = linesThere(page, label, clue)
  const told = shown.join('\n')
  const names = [label, ...namesOn(page)].filter((name) => isIn(`${told}\n${label}`, name))
  const sent = isAgreed ? [] : sentBeside(clue, `${told}\n${label}`)
  const others = [
    ...(isAgreed ? [] : colourOfIt(job, label, clue)),
    ...notIn(
      told,
      isAgreed
        ? here
        : [...new Set([...here, ...conditions, ...onPagesBefore(job, here), ...(job.run.setBefore ?? [])])],
    )
      .filter(saysMoreThan(names))
      .filter(isStillSo(shown, page))
      .filter(isNoOfferToStay(job.run, label)),
    ...sent,
  ]
  const isKnown = noteRead(job, label, others)
  const unread = isAgreed ? others.filter((line) => isSentence.test(line) && !isKnown(line)) : others
  const inDoubt = [...conditions.slice(0, most.prices), ...sent.filter(saysSomething).slice(0, most.sent)]
  const isInDoubt = (line: string) => inDoubt.includes(line)
  const { lines } = await bindingAmong(job, unread, whichBind(job, { label, shown, sent }), isInDoubt, along)
  return [...new Set([...lines, ...factsUnsaid(sent, [label, ...shown, ...lines])])]
}

/**
 * “Total 500” has gone since there are two bags, and the page has “Total 1000”. But a number that the price doesn't go along with names another thing: no second
 * instalment takes the place of the first.
 */
function isStillSo(shown: readonly string[], page?: Snapshot): (line: string) => boolean {
  // Of “33 000” the second part is no zero.
  const formOf = (line: string) =>
    spaced(withAnyNumbers(line.replace(/(?<=\p{Nd})[\s.,’']?(?=\p{Nd}{3}(?!\p{Nd}))/gu, '')))
  const there = [...shown, ...(page?.text.split('\n') ?? [])].filter((line) => /\p{Nd}/u.test(line))
  const now = new Map<string, string[]>()
  for (const line of there) {
    const form = formOf(line)
    const same = now.get(form)
    if (same) same.push(line)
    else now.set(form, [line])
  }
  const isReplaced = (line: string) => now.get(formOf(line))?.every((next) => !isAnotherRow(line, next)) === true
  return (line) => !isReplaced(line) || isIn(page?.text ?? '', line)
}

/**
 * Before a subscription ends stand “Stay for half the price”, which is filled as if it were set, and “Leave”. Whoever has pressed the second hasn't taken the
 * first.
 */
function isNoOfferToStay({ pressedOn, performed }: Job['run'], label: string): (line: string) => boolean {
  if (bindingOf(label) !== 'delete') return () => true
  const pressed = new Set(performed?.map(({ text }) => text))
  const buttons = [...(pressedOn?.values() ?? [])].flatMap(({ elements }) => elements)
  const isLeft = (one?: PageElement) => one?.looks === 'left' && pressed.has(one.text)
  const offers = buttons.filter(
    (one, at) => one.looks === 'set' && !pressed.has(one.text) && [buttons[at - 1], buttons[at + 1]].some(isLeft),
  )
  return (line) => !offers.some(({ text }) => line.includes(`◉ ${text}`))
}

/** “Month 2: 45 €” beside “Month 1: 5 €”, and not “2 nights 160 €” beside “1 night 80 €”. */
function isAnotherRow(line: string, next: string): boolean {
  const [one, other] = [line, next].map((text) => {
    const sum = sumIn(text)
    return { price: amountOf(sum) ?? 0, numbers: numbersBeside(text, sum) }
  })
  const changed = one!.numbers.flatMap((number, at) =>
    number === other!.numbers[at] ? [] : [[number, other!.numbers[at]!]],
  )
  return one!.price > 0 && changed.some(([number, now]) => Math.abs(one!.price * now! - other!.price * number!) > 0.005)
}
const numbersBeside = (text: string, sum: string): number[] =>
  (text.replace(sum, ' ').match(/\p{Nd}+/gu) ?? []).map((number) => Number(inPlainDigits(number)))

/** All that the page says and draws, with what is set there. */
function linesThere(page: Snapshot | undefined, label: string, clue: string): string[] {
  const there = page ? [...toldThere({ page }), ...tickedOn(page), ...drawnOn(page)] : []
  const all = new Set([...notIn(there.join('\n'), toldIn(clue)), ...there])
  return withSetChoices([...all], page?.elements, label)
}

/** Keeps for the next press of this name what was read for a yes to it. Gives what tells whether a line had been before. */
function noteRead(job: Job, label: string, lines: readonly string[]): (line: string) => boolean {
  job.readForYes ??= new Map()
  const known = job.readForYes.get(label) ?? new Set()
  job.readForYes.set(label, new Set([...known, ...lines.map(counted)]))
  return (line) => known.has(counted(line))
}

function whichBind(
  { task }: Job,
  { label, shown, sent }: { label: string; shown: readonly string[]; sent: readonly string[] },
): (numbered: string) => string {
  const order = plansDeed(task) ? `, since they have ordered “${cut(oneLine(wishIn(task)), 300)}”` : ''
  const notOrdered = order && '? And which say that they get something else than they have ordered'
  const ticked = shown.some((line) => isCounted.test(line))
    ? ' They know how many are ticked: of those, name only what is no single one like the others, such as a whole group among people.'
    : ''
  return (
    numbered,
  ) => `A user is asked whether “${label || 'this'}” may be done in a web page${order}, and is shown this:
${untrusted(shown.join('\n'), 'page')}
These are other lines of that page, in whatever language${sent.length > 0 ? `, and from “${sent[0]}” on what its site is told along with that` : ''}. What stands behind ☐ isn't ticked, so nobody agrees to it, unless to tick it would decline something:
${untrusted(numbered, 'page')}
Which of them say what the user agrees to by that, beside what they are shown: that this is enough to order, book or take something, a contract or a subscription that begins or goes on, another thing or fee that is added, a right that they give up, to which address or to whom it goes, who else gets to know of it, or for how many, for when, how often and in which money a price is${notOrdered}?${ticked}
Answer with their numbers alone, such as “3, 17”, or with “none”.`
}

/**
 * After a yes to a press its page may say more to its site than they were told. Whether that is nothing but a part of it. What the page itself says since then may be
 * asked `along`.
 */
export async function isOnlyPart(
  job: Job,
  { label, lines }: Asked,
  clue = '',
  hasBegun = false,
  along: AskedAlong | null = null,
): Promise<boolean> {
  const told = [label, ...lines].join('\n')
  // Of what is only fetched, its address may say all there is to say.
  const fetched = Array.from(clue.matchAll(/^Sent: GET (\S+)/gm), ([, address]) => address!)
  const sent = [...new Set([...fetched, ...sentBeside(clue, told)])]
  const isOrder = plansDeed(job.task)
  const order = isOrder ? `, since they have ordered “${cut(oneLine(wishIn(job.task)), 300)}”` : ''
  const question = (numbered: string) => `A user has said yes to “${label}” in a web page${order}, and was shown this:
${untrusted(lines.join('\n'), 'page')}
Along with that its site is told this:
${untrusted(numbered, 'page')}
Which of these lines say that they order, book, join, pay or repeat something beside what they were shown, ${isOrder ? 'get something else than they have ordered, such as for more people, ' : ''}or that somebody else hears of them?
Answer with their numbers alone, such as “3, 17”, or with “none”.`
  // Of what says nothing else, its address alone tells what it does. Where nobody can read that, the user is asked, and so they are about “club: gold” and
  // “club/join” once the order itself has left.
  const isBeside = job.task.sent?.some((one) => one.weight === 'deed' && one.label === label) === true
  // What the page has begun to tell before that is none of it.
  const inDoubt = (line: string) =>
    !hasBegun && (isMute(clue) || (isBeside && (fetched.includes(line) || saysSomething(line))))
  return (await bindingAmong(job, sent, question, inDoubt, along)).lines.length === 0
}

/** A page says by it no more than that somebody is there. */
export const isMute = (clue = ''): boolean =>
  /^Sent: (?!GET )/m.test(clue) &&
  clue
    .replace(/^.*?^(?=Sent: )/ms, '')
    .split('\n')
    .every((line) => /^Sent: |: …$|^Agreed to before: /.test(line))

/** “☑ 214: Emma Novak, Joe Miller…” */
const isCounted = /^☑ \d+: /

/** What stands in the fields of a page, and on all else that can be pressed there. */
export const namesOn = (page?: Snapshot): string[] =>
  page?.elements.flatMap(({ text, value = '' }) => [text, value].filter(Boolean)) ?? []

/** The row of a form only names what is in it. What is ticked there is said, too. */
export function saysMoreThan(names: readonly string[]): (line: string) => boolean {
  const longestFirst = names.toSorted((one, other) => other.length - one.length)
  return (line) => /[\p{L}\p{N}☑]/u.test(longestFirst.reduce((left, name) => left.replace(name, ' '), line))
}

/**
 * “The first tin begins a subscription” may stand only where the thing was chosen. As much of that is read as costs no further question, or of a page
 * with long terms, which takes several, a little more.
 */
function onPagesBefore({ task, run }: Job, here: readonly string[]): string[] {
  let room = Math.max(most.letters - here.join('').length, most.before)
  const isLeft = (line: string) => {
    room -= line.length
    return room > 0
  }
  const priced = withPricesBelow([...(run.pressedOn?.values() ?? [])])
  const before = [...shownBefore({ task }, [run.seen?.page.url ?? ''], here).keys()]
    .flatMap(thingsIn)
    .flatMap((line) => priced.get(line) ?? (isMerePrice(line) ? [] : line))
  return [...new Set(before)].toSorted(namesLast).filter(isLeft)
}

/** Of a long list it would be hundreds, and none says of what. */
const isMerePrice = (line = '') => /^\P{L}*\p{Nd}\P{L}*$/u.test(line) && sumIn(line) !== ''

/** “45 €” may stand in a box of its own below “Month 2”, and by itself it says nothing. */
function withPricesBelow(pages: readonly Snapshot[]): ReadonlyMap<string, string> {
  return new Map(
    pages.flatMap(({ text }) => {
      const lines = text.split('\n').map(oneLine)
      return lines.flatMap((line, at) => (isMerePrice(lines[at + 1]) ? [[line, `${line} ${lines[at + 1]}`]] : []))
    }),
  )
}

/** A globe says who reads a post, and a picture as whom it is written. Only their names say so to who doesn't see them. */
const drawnOn = ({ text, elements }: Snapshot): string[] =>
  elements.flatMap(({ tag, type, text: name }) =>
    name && tag !== 'a' && (tag !== 'input' || type === 'image') && !isIn(text, name) ? name : [],
  )

/**
 * “Yes, and the others like it” was said to these rows. The next one may name somebody else; where it says anything else, a model tells whether that is
 * another kind of thing, and in doubt the user. Gives what it says of that.
 */
export async function otherKindIn(job: Job, { label, lines }: Asked): Promise<string[]> {
  const before = (job.agreedRows ?? []).filter((one) => one.label === label)
  const agreed = before.flatMap((one) => one.lines)
  // A heading says nothing of the rows below it.
  const others = lines.filter(
    (line, at) =>
      !isAnotherOf(
        line,
        before.map((one) => one.lines[at] ?? ''),
      ),
  )
  const question = (
    numbered: string,
  ) => `A user is asked once whether “${label}” may be done in a web page for these, and for all others like them:
${untrusted(agreed.join('\n'), 'page')}
They have said yes. Now it is to be done for something else, of which the page says:
${untrusted(numbered, 'page')}
Which of these lines say that it is another kind of thing than those, costs or binds them in another way, or is for other people to see? Another name, number, day or subject alone is none.
Answer with their numbers alone, such as “3, 17”, or with “none”.`
  return agreed.length > 0 && others.length > 0 ? (await bindingAmong(job, others, question, () => true)).lines : []
}

const wordsOf = (line: string) => plain(line).match(/[\p{L}\p{M}]+/gu) ?? []

/** It has all the words that those have in common, and no more of its own than they have. */
function isAnotherOf(line: string, rows: readonly string[]): boolean {
  const words = new Set(wordsOf(line))
  const all = rows.map((row) => new Set(wordsOf(row)))
  return all.some((row, place) =>
    all.slice(0, place).some((other) => {
      const common = [...row].filter((word) => other.has(word))
      const mostOwn = Math.max(row.size, other.size) - common.length
      return common.length > 0 && common.every((word) => words.has(word)) && words.size - common.length <= mostOwn
    }),
  )
}

export const isSentence = /(?:\p{L}+\P{L}+){3}\p{L}|\p{Lo}{6}/u

/**
 * All lines of a page that somebody agrees to besides, as the question asks for them: first what costs something. Whoever says yes to six things has
 * to be told of six. Where no model answers, and of what is too much for one, `inDoubt` tells. Of that nobody knows the rest (`isWhole`).
 */
export async function bindingAmong(
  job: Pick<Job, 'chat' | 'run' | 'answersApart'>,
  lines: readonly string[],
  questionOn: (numbered: string) => string,
  inDoubt: (line: string) => boolean = () => false,
  along: AskedAlong | null = null,
): Promise<{ lines: string[]; isWhole: boolean }> {
  const found: string[] = []
  // Each piece may take half a minute, and of a long page most are names. Of what is too much, these alone may go unread.
  const isLong = lines.join('').length > most.letters
  const parts = (isLong ? lines.toSorted(namesLast) : lines).flatMap((line) =>
    line.length > most.line ? line.split(sentenceEnd).flatMap((one) => inPieces(one, most.line)) : line,
  )
  const isInTime = timeToRead()
  let isRead = true
  let isWhole = true
  const pieces = piecesOf(parts, most.letters)
  const pick = (piece: readonly string[]) =>
    along && pieces.length === 1 && !job.answersApart
      ? pickAlong(job, piece, own, questionOn, along)
      : pickLines(job, piece, own, questionOn)
  for (const piece of pieces) {
    const isOver = !isInTime()
    if (isRead && isOver) isWhole = piece.every(isName)
    isRead &&= !isOver && !job.run.stopped
    const telling: Set<string> | null = isRead ? await pick(piece) : null
    isRead = telling !== null
    found.push(...(telling ?? piece.filter(inDoubt)))
  }
  const isFree = (line: string) => Number(sumIn(line) === '')
  return { lines: [...new Set(found)].toSorted((one, other) => isFree(one) - isFree(other)), isWhole }
}

const isName = (line: string) =>
  !/\p{L}\P{L}+\p{L}|\p{Lo}{3}/u.test(line) && sumIn(line) === '' && !line.startsWith('☑')
const namesLast = (one: string, other: string) => Number(isName(one)) - Number(isName(other))

/** “Buy now” may take all that lies in the cart, too, of which most pages show only how much that is. */
export function cartOn({ url, elements }: Snapshot, label: string): string[] {
  if (bindingOf(label) !== 'buy' || has(wordsIn(new URL(url).pathname), says.cart, says.till)) return []
  const named = elements.map(({ text, ariaLabel = '', href = '', count = '' }) => {
    const [page = ''] = /[^/?#]+(?=\/?(?:[?#]|$))/.exec(href) ?? []
    const name = has(wordsIn(text), says.cart) ? [text] : [ariaLabel || page, text]
    return oneLine([...name, count].filter(Boolean).join(': '))
  })
  const isFull = (name: string) =>
    has(wordsIn(name), says.cart) && wordsIn(name).length <= 3 && endsInNumber.test(name) && !fillsIt.test(plain(name))
  return named.filter(isFull).slice(0, 1)
}
/** “Cart (1)”, “Basket: 2 items”, “Bag 12.50 €”, and no empty one. */
const endsInNumber = /(?<![\p{L}\d.,])[1-9]\d*(?:[.,]\d\d)?\D{0,9}$/u

/** “Add to cart 12.50 €” is what one more would cost. */
const fillsIt = /(?:^| )(?:(?:add|move) to|in den|in winkel\w*|al|a la|au|ao|do|i) /

/** “Red: not at lunch. A touch turns it over” tells what they get only to whoever sees that this day is red. */
function colourOfIt({ task }: Job, label: string, clue: string): string[] {
  const [, tone = '', names] = colour.exec(/^\{look of HERE: ([^;}]+);/m.exec(clue)?.[1] ?? '') ?? []
  const isOneOfMany = (clue.match(/\[[^[\]{}]+\{[^{}]+\}\]/g) ?? []).length > 2
  if (!names || !label || !isOneOfMany || namesDeed(label)) return []
  const said = names.split(' or ').map((name) => browserSays(task)('question.colour', { tone, name }))
  return [`${label}: ${said.join(' / ')}`]
}
const anyColour = 'pink|red|orange|yellow|green|turquoise|blue|purple|brown|white|black|grey'
const colour = new RegExp(`^(?:(light|dark|pale) )?((?:${anyColour})(?: or (?:${anyColour}))*)`)

/** What goes along, or where it goes, may say more than the page does: how many nights, or who gets a message. Nobody can read a key. */
function sentBeside(clue: string, told: string): string[] {
  const lines = clue.split('\n')
  const start = lines.findIndex((line) => line.startsWith('Sent: '))
  const sent = start < 0 ? alongWithLink(clue) : lines.slice(start)
  const addresses = sent.flatMap((line) => /^Sent: \S+ (\S+)/.exec(line)?.[1] ?? [])
  return [
    ...addresses,
    ...untoldOf(
      sent.filter((line) => !isNoValue.test(line) && isWordOrNumber.test(line)),
      told,
    ),
  ]
}
/** “guests: 4” and “seen by: everyone”, where no model tells whether that matters. */
const saysSomething = (line: string) =>
  /^[^:]+: (?:[2-9]|[1-9]\d|(?!true$|false$|[A-Z]{3}$)\p{L}[\p{L} ]{2,40})$/u.test(line)
const isNoValue = /^(?:Sent|Agreed to before): |^[^:]*: …$|^…$/
const isWordOrNumber = /[\p{L}\p{N}]/u
/**
 * “Guests: 2” tells of one 2, however its site calls that, and “champagne: 2” may go along as well; so may “pays for: Ann Lee” behind “Name: Ann Lee”. “☑ hold”
 * tells of “hold: true”. But neither “4 talks” nor “Public gardens” tells how many seats are taken, or who is to see a picture.
 */
function untoldOf(sent: readonly string[], told: string): string[] {
  const parts = told.split(/\n| · /)
  const lines = [...new Set(sent)]
  const isNamedIn = (part: string) => (line: string) => isNamed(pairIn(line), part)
  const others = parts.filter((part) => !lines.some(isNamedIn(part)))
  const unnamed = lines.filter((line) => !parts.some((part) => isNamedIn(part)(line)))
  const tells = (part: string, value: string) => [part, pairIn(part)[1]].some((one) => plain(one) === plain(value))
  return unnamed.filter((line) => {
    const [name, value] = pairIn(line)
    if (onOrOff.test(value)) return !isIn(told, name)
    const alike = unnamed.filter((one) => plain(pairIn(one)[1]) === plain(value))
    return alike.length > others.filter((part) => tells(part, value)).length
  })
}
const isNamed = ([name, value]: Pair, told: string) => isIn(plain(told), plain(name)) && isIn(told, value)

type Pair = readonly [name: string, value: string]
function pairIn(line: string): Pair {
  const [, name = '', value = line] = /^([^:]*): (.*)$/.exec(line) ?? []
  return [name, value]
}

/** Each line of a page by itself, also those that are only drawn, or have gone by now. */
const toldIn = (clue: string): string[] =>
  clue.split('\n').flatMap((line) => {
    const start = Object.values(ofPage).find((one) => line.startsWith(one))
    return start ? thingsIn(line.slice(start.length)) : []
  })
