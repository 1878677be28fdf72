import { wordsOfUser } from '#chats/others-words'
import { connState76 } from '#connectors/records'
import type { Message } from '#core/records'
import { tongueFor } from '#core/says'
import { state } from '#core/state'
import { isTemporary } from '#core/temporary'
import { timeSays } from '#core/when'
import { thoseMeant } from '#memory/ask-which-is-meant'
import { entriesCalled, entryCalled, entryCorrected, mayBecome } from '#memory/entry-meant'
import { pressureIn, pressureMended } from '#memory/log/blood-pressure'
import { dayFor } from '#memory/log/days'
import { doneOnce } from '#memory/log/done-once'
import {
  answerFrom,
  countedOtherwise,
  type LifeQuestion,
  othersThen,
  spentThen,
  spentUnread,
} from '#memory/log/life-answers'
import { candidateOf, correctLogged, deleteLogged, logEntries } from '#memory/log/life-changes'
import { type Candidate, type LifeEntry, lifeLog98List } from '#memory/log/life-log'
import { amountText, entryNamed, entryText, isState, noteOf, numberIn, unitOf } from '#memory/log/life-sums'
import { dayOfFigure, inMoneySaid, logAsWritten, withIncomeKept } from '#memory/log/log-as-written'
import { logQuestion, questionAsWritten, questionsIn } from '#memory/log/log-questions'
import { endInDigits, logOrder, today, withHalves } from '#memory/log/log-words'
import { ownMoney, unnamedMoney } from '#memory/log/own-money'
import { keptFor } from '#memory/records-for-question'
import { memorySays } from '#memory/says'
import { isUnlisted, tongueOf } from '#rules/language/languages'
import { contentWords104, isInflected, wordsShared } from '#rules/language/titles'
import { wordsOf103 } from '#rules/language/words'
import { type Amount, amountsIn, convert, dimensionOf, namesUnit } from '#rules/records/amounts'
import { measureOf, metricNamed } from '#rules/records/measures'
import { allInFigures } from '#rules/records/spoken-numbers'
import { begunLarge, oneLine } from '#rules/text'
import { dayText } from '#rules/time/calendar'
import { dayNamedIn, isWithin, periodIn, withoutDates } from '#rules/time/periods'
import { settingsSays } from '#settings/says'
import { type Asked, nameOfOrder } from '#talk/given-to-branches'
import { say } from '#talk/say'
import type { Dispatch } from '#talk/turn-record'
import { tickedThen } from '#understand/branches/reminders-told'
import { tendTracked } from '#understand/branches/to-dos'
import { listing, quoted, refuseInTemporary, theOne } from '#understand/branches/which-record'
import { dayAheadIn } from '#understand/days-ahead'
import { placeKept } from '#understand/place-read'
import type { Understanding } from '#wishes/intents'
import { folded, is, said as saidOf } from '#wishes/said'

type Wish = NonNullable<Understanding['life98']>

export async function tendLog(asked: Asked): Promise<Dispatch> {
  const { chat, text, said, understanding } = asked
  const wish: Wish = understanding.life98 ?? {}
  const { action = logQuestion(text) ? 'sum' : 'log', what = '' } = wish
  const refused = await refuseInTemporary(asked, action, ['sum', 'list'])
  if (refused) return refused
  if (action === 'log') return log(asked, what, wish.text)
  if (action === 'sum') return sum(asked, wish.text ?? what)
  const latest = lifeLog98List().toReversed()
  if (latest.length === 0) return say(chat, memorySays(said)('log.empty'))
  if (action === 'list') return list(asked, latest)
  const several = action === 'delete' ? entriesCalled(text) : null
  if (several) return several.gone ? remove(asked, several.gone) : askWhich(asked, several.called)
  const last = entryCalled(text) ?? latest.toSorted((one, other) => other.ts - one.ts)[0]!
  const named = latest.slice(0, 50).map((entry) => ({ id: entry.id, title: lineOf(entry, said), entry }))
  const exact = latest.find(({ id }) => id === what)
  // “4.5 kg” puts right no price, whatever was logged last.
  const fits = (entry: LifeEntry) => action !== 'change' || mayBecome(entry, wish.text ?? '')
  const meant = exact ?? (what ? undefined : last)
  const found =
    meant && fits(meant) ? { record: { entry: meant } } : await theOne(asked, named, (!exact && what) || text, 'entry')
  if ('asked' in found) return found.asked
  const { entry } = found.record
  return action === 'change' ? correct(asked, entry, wish.text) : remove(asked, [entry])
}

async function sum(asked: Asked, written: string): Promise<Dispatch> {
  const { chat, text, said } = asked
  // A model that has written what is to be summed up has understood it: "what's on Friday, and what have I spent today?"
  const meant = logQuestion(written || text, said) ?? (written ? questionAsWritten(written, text, said) : null)
  // Who has never logged what they spend, and gets a mail for each payment, is answered from there.
  const isInMail = meant?.metric === 'budget' && !lifeLog98List().some(({ kind }) => kind === 'budget')
  if (isInMail && connState76('gmail') === 'connected') return { handled: false }
  // "I spend 300 a month, is that normal?" asks nothing of what is logged.
  if (!meant) return { handled: false }
  const each = questionsIn(meant, written || text, text)
  const [question = meant, ...more] = each
  if (more.length > 0) return say(chat, each.map((one) => answerFrom(lifeLog98List(), one, said)).join('\n\n'))
  const unread = isUnlisted(text) ? spentUnread(lifeLog98List(), question) : ''
  if (unread) {
    const otherwise = answerFrom(lifeLog98List(), { ...question, about: '' }, said)
    return { handled: false, note: noneSoCalled(unread), otherwise }
  }
  const picked = await pickedFor(question, asked)
  const told = (entries: readonly LifeEntry[]) => answerFrom(entries, { ...question, picked }, said)
  const answer = told(lifeLog98List())
  const isUnlogged = answer === told([])
  const ticked = !question.metric && isUnlogged && tickedThen(question, said)
  if (ticked) return say(chat, ticked)
  const others = othersThen(lifeLog98List(), question)
  // "Have I paid the rent?" may well stand in a note.
  if (!others && isUnlogged && keptFor(text).length > 0) return { handled: false, note: unlogged, otherwise: answer }
  return others
    ? { handled: false, note: noneSoCalled(others), otherwise: answer }
    : say(chat, answer, whenceOf(answer, told, said))
}

/** Whether the pills are taken, somebody else may have written into the file, and what the user weighs, a mail may have said. */
function whenceOf(answer: string, told: (entries: readonly LifeEntry[]) => string, said: string): Partial<Message> {
  if (answer !== told(ownLog())) return whenceOfFile(said)
  const all = lifeLog98List()
  const counted = all
    .filter(({ source }) => source)
    .slice(-mostSources)
    .filter((entry) => answer !== told(all.filter((one) => one !== entry)))
  const sources = new Set(counted.map(({ source = '' }) => source))
  return sources.size > 0 ? { whence: `${begunLarge([...sources].join(', '))}.`, tellsKept: true } : {}
}
const mostSources = 20

const ownLog = (): LifeEntry[] => lifeLog98List().filter(({ isOfFile }) => !(isOfFile && state.hasFileOfOthers))

const whenceOfFile = (said: string) => ({ whence: begunLarge(settingsSays(said)('ofBackup')) })

/** What is called otherwise in the log, and found by a model to be meant as well. */
async function pickedFor(question: LifeQuestion, { chat, said }: Asked): Promise<string[]> {
  const tongue = tongueFor(said)
  // Whoever writes in two languages may have logged "gasolina", and asks for the fuel.
  const typed = wordsOfUser(chat.messages).slice(-mostWeighed)
  const isOtherTongue = !navigator.language.startsWith(tongue) || typed.some((one) => tongueOf(one, tongue) !== tongue)
  // "What has this thing cost me?": "van" is the model's own word for it, and whoever has read the talk knows that the fan was for it, too.
  const latest = typed.at(-1) ?? ''
  const isUnsaid = wordsShared(question.about, latest) === 0 && !is(saidOf(latest).pieces[0], 'and')
  const spent = spentThen(lifeLog98List(), question, isOtherTongue || isUnsaid).slice(-mostWeighed)
  const { meant } = await thoseMeant(chat, question.about, spent, (entry) => lineOf(entry, said))
  const names = countedOtherwise(lifeLog98List(), question, tongue, isOtherTongue)
  const { meant: same } = await thoseMeant(chat, question.about, names, begunLarge)
  const isSame = (entry: LifeEntry) => entry.kind === 'health' && same.includes(entry.metric)
  return [...meant, ...lifeLog98List().filter(isSame)].map(({ id }) => id)
}

/** A list that a model reads at a glance. */
const mostWeighed = 60

const unlogged =
  '[The user has logged nothing of that. What they keep may tell it all the same: then answer by that, and say where it stands. Otherwise say in one sentence that nothing is logged for it.]'

const noneSoCalled = (others: string) =>
  `[The user's log of these days holds:\n${others}\nAnswer from these numbers where the question means them, by whatever name. Otherwise say in one sentence that nothing is logged for it.]`

function list({ chat, text, said }: Asked, latest: readonly LifeEntry[]): Promise<Dispatch> {
  const says = memorySays(said)
  const period = periodIn(text, today(), timeSays(text))
  const wanted = latest.filter(({ date }) => isWithin(date, period))
  if (wanted.length === 0) return say(chat, says('log.emptyIn', { when: period!.name }))
  const lines = wanted.map((entry) => lineOf(entry, said))
  const answer = listing(said, 'entry', says('log.list', { when: period?.name }), lines)
  const isOfFile = state.hasFileOfOthers && wanted.some((entry) => entry.isOfFile)
  return say(chat, answer, isOfFile ? whenceOfFile(said) : {})
}

const lineOf = (entry: LifeEntry, said: string) =>
  `${entryText(entry, said)}, ${dayFor(said, entry.date)}${noteOf(entry) && ` — ${noteOf(entry)}`}`

async function log(asked: Asked, what: string, order = ''): Promise<Dispatch> {
  const { chat, text, said } = asked
  const { written, place } = placeApart(order, asked)
  const says = memorySays(said)
  const once = doneOnce(written, text)
  // What has its hour is none of the other figures in the message.
  const isOnce = once?.note !== undefined
  const found = logAsWritten(written, text) ?? (isOnce ? null : logOrder(text, what)) ?? (once && { entries: [once] })
  if (!found) return say(chat, says('log.how'))
  const due = found.entries.every(({ kind }) => kind === 'budget') ? dueToPay(text) : ''
  if (due) {
    const tracked104 = { action: 'create' as const, item: begunLarge(oneLine(text)), due }
    return tendTracked({ ...asked, understanding: { ...asked.understanding, intent: 'tracked_action', tracked104 } })
  }
  // A quick model has written “46 euro” for "äh 46", and only the message puts the last one right.
  const message = chat.messages.findLast(({ role }) => role === 'user')?.content ?? ''
  const typed = amountsIn(withoutDates(message)).length === 1 ? message : text
  const corrected = found.entries.length === 1 ? entryCorrected(found.entries[0]!, typed) : null
  if (corrected) return correct(asked, corrected, written)
  const candidates = found.entries.map((entry) => withSource(entry, place))
  const { entries, error } = logEntries(ordered(asked, candidates, written), said)
  if (error) return say(chat, `${says.retell('notLogged', error)} ${says('log.notLogged')}`)
  const told = entries.map((entry) => {
    const what = entryNamed(entry, said)
    return entry.date === dayText(today()) ? what : says('log.on', { what, day: dayFor(said, entry.date) })
  })
  return say(chat, says('log.logged', { what: told.join('; '), sum: weekOf(entries[0]!, said) }))
}

/** "Pay the rent by Friday, 620": a small model takes it for spent, and nobody would be told of it. Empty where nothing is to be paid on a later day. */
function dueToPay(text: string): string {
  const pieces = saidOf(text).pieces.filter((piece) => !is(piece, 'little', 'urges', 'please', 'end'))
  // "Miete überweisen bis Freitag" has its verb behind.
  const isToDo = pieces.some((piece, at) => is(piece, 'chore') && (at === 0 || /\p{Ll}{3}en$/u.test(piece.text)))
  const { date } = isToDo ? dayAheadIn(text) : { date: '' }
  return date > dayText(today()) ? date : ''
}

/** “Spent 400 on the boat (ben@lake.example)”: where it was read belongs to what is noted of it, and is no part of its name. */
function placeApart(order: string, { chat, text }: Asked): { written: string; place: string } {
  const [whole = '', place = ''] = /\s*\(([^()]+)\)\s*$/.exec(order) ?? []
  const isPlace =
    chat.messages.some((message) => placeKept(message, chat, order.slice(0, -whole.length)) === place) ||
    amountsIn(place).length === 0
  return place && isPlace && !text.includes(place)
    ? { written: order.slice(0, -whole.length), place }
    : { written: order, place: '' }
}

/** The note of a blood pressure is its lower number. */
function withSource(entry: Candidate, place: string): Candidate {
  if (!place) return entry
  const note = entry.metric === 'pressure' ? entry.note : [entry.note, place].filter(Boolean).join(', ')
  return { ...entry, ...(note && { note }), source: place }
}

/** What it comes to with the others of that week; empty where there are none, or where no sum tells anything. */
function weekOf(entry: LifeEntry, said: string): string {
  const metric = entry.kind === 'budget' ? 'budget' : entry.metric
  const question = { metric, about: entry.of ?? '', period: periodIn('this week', today(), timeSays(said)) }
  const [sum = '', ...each] = answerFrom(ownLog(), question, said).split('\n')
  return each.length > 0 && !isState(entry) ? sum : ''
}

declare module '#core/generation' {
  interface Generation {
    /** What this message has had written into the log, by the names of the orders. */
    logged?: string[]
  }
}

/** "45, 45 and 60" are three, where the message says so: many a small model only orders the same once more. */
function orderNamed(asked: Asked, written: string, message: string): string {
  const name = nameOfOrder(asked, written)
  const { generation } = asked
  if (!name || !generation) return name
  const before = (generation.logged ?? []).filter((one) => one === name).length
  const [amount] = amountsIn(withoutDates(written))
  // "20 euros of petrol, 20 litres" is one, and so is "12 on lunch, yes 12".
  const isThat = ({ value, unit }: Amount) => value === amount?.value && (!unit || !amount.unit || unit === amount.unit)
  const tells = (from?: number, to?: number) => contentWords104(message.slice(from, to)).size > 0
  const isOther = ({ start, end }: Amount, at: number, all: readonly Amount[]) =>
    at === 0 || !tells(all[at - 1]!.end, start) || tells(end)
  const isSaidAgain = amountsIn(message).filter(isThat).filter(isOther).length > before
  generation.logged = [...(generation.logged ?? []), name]
  return before > 0 && isSaidAgain ? `${name}-${before}` : name
}

/** A model may order two amounts of one message in turn: each is another one. */
const ordered = (asked: Asked, entries: readonly Candidate[], written = '') => {
  // A good model's order is carried out as it stands, and "128 euro fuffzig" has its currency in the message alone.
  const message = asked.chat.messages.findLast(({ role }) => role === 'user')?.content ?? ''
  const name = orderNamed(asked, written, message)
  return entries.map((entry, place) => ({
    ...withCurrency(
      {
        ...inMoneySaid(withIncomeKept(entry, message, written), message),
        ...(entry.metric && { metric: calledBefore(entry.metric) }),
      },
      `${asked.text} ${written}`,
    ),
    ...(name && { askedBy: `${name}-${place}` }),
  }))
}

/** "Glass of water", beside "Glasses of water", is one more of them. */
function calledBefore(metric: string): string {
  if (measureOf(metric)) return metric
  const words = wordsOf103(folded(metric))
  const isSame = (name: string) => {
    const others = wordsOf103(folded(name))
    return others.length === words.length && words.every((word, at) => isInflected(word, others[at]!))
  }
  const known = lifeLog98List().findLast((one) => one.kind === 'health' && !measureOf(one.metric) && isSame(one.metric))
  return known?.kind === 'health' ? known.metric : metric
}

/** The one that is named, or else the one they use. */
function withCurrency(given: Candidate, text: string): Candidate {
  const codeOf = (named: unknown) => (named ? ownMoney(String(named), text) : unnamedMoney(text))
  if (given.kind === 'budget') return { ...given, currency: codeOf(given.currency) }
  return given.metric === 'income' ? { ...given, unit: codeOf(given.unit) } : given
}

/** With the number that was said, or that a model has written where the message has several: "Change to 21 euros". */
async function correct({ chat, said: spoken, ...asked }: Asked, entry: LifeEntry, order = ''): Promise<Dispatch> {
  const [text, written] = [withHalves(asked.text), withHalves(endInDigits(order))]
  const says = memorySays(spoken)
  const given = candidateOf(entry)
  // "Scrap my run, was a walk" says in another clause what it was.
  const message = chat.messages.findLast(({ role }) => role === 'user')?.content ?? ''
  const whole = withHalves(`${text} ; ${message}`)
  const then = dayApart(written, text)
  if (then) return corrected(chat, entry, { ...given, date: then }, spoken)
  const other = otherWay(entry, written || text) ?? otherThing(entry, written, whole)
  if (other) return corrected(chat, entry, withCurrency({ ...given, ...other, date: entry.date }, whole), spoken)
  const isSpent = entry.kind === 'budget'
  const known = [numberIn(entry), ...timesIn(entry).map(({ value }) => value)]
  // "It was miles" leaves the 8.
  const isNewUnit = ({ unit }: Amount) =>
    unit !== '' &&
    unit !== unitOf(entry) &&
    wordsOf103(text).some((word) => amountsIn(`2 ${word}`, isSpent)[0]?.unit === unit)
  const numbersIn = (text: string) =>
    amountsIn(withoutDates(text), isSpent).filter(
      // "Only two hours" tells why the parking was less.
      (amount) =>
        (!known.includes(amount.value) || isNewUnit(amount)) && !(isSpent && amount.unit && amount.of !== 'money'),
    )
  const isPressure = entry.kind === 'health' && entry.metric === 'pressure'
  const mended = isPressure ? (pressureIn(text) ?? pressureIn(written) ?? pressureMended(entry.note, text)) : null
  // “118/70, lying” was measured so all the same.
  const both = mended && { ...mended, note: [mended.note, noteOf(entry)].filter(Boolean).join(', ') }
  const said = numbersIn(both ? String(both.value) : text)
  const numbers = amountsIn(allInFigures(whole), isSpent).map(({ value }) => value)
  // "18 e 50" are 18.50, and "fünf zwanzig" 5.20.
  const heard = isSpent ? numbers.flatMap((value, at) => [value, value + (numbers[at + 1] ?? 0) / 100]) : numbers
  // "Add 15 to that" and "half of it" have a model work it out.
  const follows = (value: number) =>
    said.length === 0 ||
    said.some(({ value: by }) => workedOut(numberIn(entry), by).some((one) => Math.abs(one - value) < 0.01))
  const picked = numbersIn(written).filter(
    ({ value }, at) => (heard.includes(value) || follows(value)) && (at === 0 || isSport(entry)),
  )
  const amounts = picked.length > 0 ? picked : said
  const day = dayOfFigure(text)
  const isOpen = amounts.length > 1 && picked.length === 0
  if (!both && (isOpen || (amounts.length === 0 && !day)))
    return say(chat, says('log.instead', { what: entryText(entry, spoken) }))
  let now = entry
  for (const amount of both ? [] : amounts) now = { ...now, ...withNumber(now, amount) } as LifeEntry
  const note = isSpent && amounts.length > 0 ? partLeft(entry.note, written, text) : ''
  const right = { ...candidateOf(now), ...both, ...(note && { note }), ...(day && { date: dayText(day) }) }
  return corrected(chat, entry, withCurrency(right, `${text} ${written}`), spoken)
}

/** "That was yesterday, today it's 131": the day of what was logged, and the figure is another one. Empty where both are said of the same. */
function dayApart(written: string, text: string): string {
  const isBare = amountsIn(withoutDates(written)).length === 0
  const day = isBare ? dayNamedIn(written, today()) : null
  const ofFigure = text.split(/[,;!?]\s+/).find((part) => amountsIn(withoutDates(part)).length > 0)
  const other = ofFigure && dayNamedIn(ofFigure, today())
  return day && other && dayText(other) !== dayText(day) ? dayText(day) : ''
}

/** "The bun was his treat, just 1.80 for the tea", of "tea and a bun". Empty where all of it stays. */
function partLeft(note: string, written: string, text: string): string {
  const things = note.split(/,\s+|\s+(?:and|und|y|et|e)\s+/iu)
  const left = things.filter((thing) => wordsShared(thing, written) > 0)
  const isSaid = things.every((thing) => wordsShared(thing, text) > 0)
  return isSaid && left.length < things.length ? left.join(', ') : ''
}

const workedOut = (old: number, by: number): number[] => [old + by, old - by, old * by, old / by]

/** "In 47 min", beside 8 km: what else was measured. */
const timesIn = (entry: LifeEntry): Amount[] =>
  isSport(entry) ? amountsIn(entry.note).filter(({ of }) => ['time', 'distance', 'count'].includes(of)) : []

const isSport = (entry: LifeEntry): boolean =>
  entry.kind === 'health' && measureOf(entry.metric)?.of.includes('distance') === true

/** "The watch says 46" puts the 47 minutes right, and leaves the 8 km. */
function withNumber(entry: LifeEntry, { value, unit, of }: Amount): Candidate {
  if (entry.kind === 'budget') return { amount: value, currency: unit || entry.currency }
  const noteWith = (upper: number) => (noteOf(entry) ? entry.note : entry.note.replace(/^\d+/, String(upper)))
  const own = { value, unit: unit || unitOf(entry), note: noteWith(value) }
  const farFrom = (other: number) => Math.abs(Math.log(value / other))
  const time = timesIn(entry).find((one) =>
    unit ? one.of === of && dimensionOf(unitOf(entry)) !== of : farFrom(one.value) < farFrom(numberIn(entry)),
  )
  if (time) {
    const now = amountText(unit ? convert(value, unit, time.unit) : value, time.unit)
    return { note: entry.note.slice(0, time.start) + now + entry.note.slice(time.end) }
  }
  // "In 30 min" tells more of the 5 km, and takes the place of nothing.
  if (!isSport(entry) || !unit || dimensionOf(unitOf(entry)) === of || (of !== 'time' && of !== 'distance')) return own
  const minutes = of === 'time' ? amountText(value, unit) : amountText(numberIn(entry), unitOf(entry))
  const note = [entry.note, minutes].filter(Boolean).join(', ')
  return of === 'time' ? { note } : { value, unit, note }
}

/** "No, I earned that", of what was kept as spent, and the other way round */
function otherWay(entry: LifeEntry, written: string): Candidate | null {
  const { note = '' } = entry
  const [way, value] = [metricNamed(written), amountsIn(written, true)[0]?.value ?? numberIn(entry)]
  // The "income tax" was paid.
  if (metricNamed(note) === way) return null
  if (entry.kind === 'budget' && way === 'income')
    return { kind: 'health', metric: way, value, unit: entry.currency, note }
  const isEarned = entry.kind === 'health' && entry.metric === 'income'
  return isEarned && way === 'budget' ? { kind: way, amount: value, currency: unitOf(entry), note } : null
}

/** "That last one was tea": it gets another name, and its number where that was said, too. */
function otherThing(entry: LifeEntry, written: string, message: string): Candidate | null {
  // "Change to yesterday" names a day.
  const thing = withoutDates(written.replace(/^(?:change|correct|set|rename)(?:d| it)? (?:in)?to\s+/i, '')).trim()
  const [only, ...others] = logAsWritten(thing, message)?.entries ?? []
  const isNumbered = /\d/.test(thing)
  if (!isNumbered && dayNamedIn(thing, today())) return null
  if (isNumbered && (!only || others.length > 0)) return null
  const metric = metricNamed(thing)
  const renamed = entry.kind === 'budget' ? { note: thing } : { metric: metric || thing }
  const next: Candidate = isNumbered ? only! : renamed
  const wordsOf = (text: string): string[] => text.toLowerCase().match(/\p{L}{3,}/gu) ?? []
  const before = wordsOf(entry.kind === 'budget' ? entry.note : `${entry.metric} ${entry.note}`)
  const said = wordsOf(message)
  const isMeasured = measureOf(next.metric ?? '') !== undefined
  // "Vélo" is called cycling there.
  const named = wordsOf(isMeasured ? thing : `${next.metric ?? ''} ${next.note ?? ''}`).filter(
    (word) => !namesUnit(word),
  )
  const isNew = named.some((word) => said.includes(word) && !before.includes(word))
  const isSame = isMeasured && entry.kind === 'health' && next.metric === entry.metric
  return isNew && !isSame ? next : null
}

async function corrected(chat: Asked['chat'], entry: LifeEntry, given: Candidate, spoken: string): Promise<Dispatch> {
  const says = memorySays(spoken)
  const error = correctLogged(entry, given, spoken)
  if (error) return say(chat, `${says.retell('notLogged', error)} ${says('log.notChanged')}`)
  const now = lifeLog98List().find(({ id }) => id === entry.id)!
  return say(chat, says('log.changed', { what: lineOf(now, spoken) }))
}

/** Nothing goes by a guess. */
function askWhich({ chat, said }: Asked, entries: readonly LifeEntry[]): Promise<Dispatch> {
  const says = memorySays(said)
  const named = entries.map((entry) => ({ id: entry.id, title: lineOf(entry, said) }))
  return say(chat, `${says('which', { kind: 'entry' })} ${says('are', { kind: 'entry' })} ${quoted(named, says)}.`)
}

/** Which one it was is told, and one tap brings it back. */
function remove({ chat, said }: Asked, entries: readonly LifeEntry[]): Promise<Dispatch> {
  const title = entries.map((entry) => lineOf(entry, said)).join('; ')
  deleteLogged(
    entries.map(({ id }) => id),
    said,
  )
  return say(chat, memorySays(said)('deleted', { kind: 'entry', title }))
}

/** Progress of a goal counts among the kilometres as well. The message may come back with the goal that was meant. */
export function logBeside(asked: Asked): void {
  const { chat, text, said } = asked
  const order = isTemporary(chat) || text.includes(' — I mean "') ? null : logOrder(text)
  if (order?.isOrdered && order.entries.every(({ metric, kind }) => kind === 'budget' || metricNamed(metric ?? ''))) {
    logEntries(ordered(asked, order.entries), said)
  }
}
