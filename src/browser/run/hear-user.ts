import { alsoAgreedTo, cartOn, otherKindIn } from '#browser/run/also-agreed'
import { deedQuestion, mayDo } from '#browser/run/ask-for-leave'
import {
  askedNow,
  dearerNow,
  newsFor,
  pageNow,
  textNow,
  withPricesNow,
  withSetNow,
  withValuesNow,
} from '#browser/run/changed-since-asked'
import { type Conditions, conditionsBeside, costsBehind, isPriceless, termsToRead } from '#browser/run/conditions'
import { inTheirLanguage, type Told } from '#browser/run/in-their-language'
import type { Job } from '#browser/run/one-run'
import { onlyReason, saysAlong, sendingsIn } from '#browser/run/only-in-request'
import { pictureFor } from '#browser/run/picture-for-question'
import type { Reading } from '#browser/run/second-look'
import type { AskedAlong } from '#browser/run/silent-lines'
import type { Consent } from '#browser/run/steps-that-need-a-yes'
import { isPartOfYes, linesBeyond, noteAgreed } from '#browser/run/what-was-agreed'
import { browserSays, quotes, unquoted } from '#browser/says'
import { pricesInFoot, withoutFoot } from '#browser/task/foot-of-site'
import { whileRead } from '#browser/task/narration'
import { wishIn } from '#browser/task/quotes'
import type { Sent, Snapshot } from '#browser/task/task-record'
import { toldMoreOf } from '#browser/task/what-was-ordered'
import { isOnceMore } from '#browser/task/what-was-sent'
import { literal } from '#rules/language/literal'
import { sumIn } from '#rules/money'
import { isNobody } from '#rules/pages/browser-profiles'
import { isChoice } from '#rules/pages/deed-facts'
import { isIn, notIn, onlyGoesOn, questionOf } from '#rules/pages/question-before-sending'
import { choicesSeen, withFewTicked, withoutUnset, withSetChoices } from '#rules/pages/set-choices'
import { plain, says, wants } from '#rules/pages/site-words'
import { toldOnce } from '#rules/pages/told-once'
import { unreadLine } from '#rules/pages/what-changed'
import { cut } from '#rules/text'
import type { Asked, HeldSending } from '#rules/wire/live-view-routes'

/** In milliseconds. After a quicker answer the page isn't read again: the user has seen what stands there. */
const thought = 2000

export interface Heard {
  /** Null: the user has said something else instead, or nothing. */
  may: boolean | null
  /** The price had gone up, and went up again while they were asked about that. Then the order is given up. */
  risenTo?: string
}

/** Something that is held, with all that goes into the question about it. */
interface Matter {
  held: HeldSending
  /** As its page has it by now, and all that the page says. */
  asked: Asked
  text: string
  page: Snapshot | null
  /** Whether the same was sent or refused before, as a sentence for the user. Empty where it wasn't. */
  before: string
  /** The press sends several things, of which one has left already. */
  isNext: boolean
  conditions: Conditions | null
  /** What they agree to besides, in the words of the page. */
  more: string[]
}

/**
 * Asks the user about something that a page wants to send, with all that they have to know for a yes. They aren't asked where an earlier yes covers it.
 */
export async function hearUser(job: Job, held: HeldSending, reading: Reading): Promise<Heard> {
  const { message, run, answers } = job
  const page = held.asked ? await pageNow(job) : null
  const fate = held.before ?? fateBefore(job, held)
  const before = toldOfBefore(job, held, fate)
  // What was sent or refused once already is no other one of its kind.
  const kind = before ? {} : kindOf(held, reading)
  if (!held.asked) {
    const question = [before, held.question].filter(Boolean).join(' ')
    const picture = () => pictureFor(job, held.id)
    return { may: await mayDo(message, run, answers, { question, name: `${held.id}`, picture, ...kind }) }
  }
  const isAgreed = answers.yes.has(kind.kind ?? '')
  const text = page?.text ?? ''
  const asked = asItStands(job, held, held.asked, page)
  const besides = await besidesOf(job, held, asked, text, isAgreed)
  if (isAgreed && !besides.isOther) return { may: true }
  const matter = { held, asked, text, page, before, isNext: fate === 'next', ...besides }
  const whole = { ...asked, lines: linesFor(job, matter, page) }
  // What the site has just said is no name for what comes after it.
  job.toldLast = whole.lines.toSorted((one, other) => Number(isIn(text, one)) - Number(isIn(text, other)))
  if (await isCovered(job, matter, whole)) return { may: true }
  const askedAt = Date.now()
  const may = await ask(job, matter, before, whole, { name: `${held.id}`, ...(!isAgreed && kind) })
  return may ? holdToYes(job, matter, whole, askedAt) : { may }
}

async function ask(
  job: Job,
  { held, conditions, more }: Matter,
  first: string,
  about: Asked,
  { isAnew = false, ...consent }: Pick<Consent, 'name' | 'kind' | 'isForAll'> & { isAnew?: boolean },
): Promise<boolean | null> {
  const told = await inTheirLanguage(job, { ...about, lines: toldOnce(withFewTicked(about.lines, more), more) })
  const question = [first, withNotes(told, about.lines, conditions, job, held)].filter(Boolean).join(' ')
  const picture = () => pictureFor(job, held.id, isAnew)
  return mayDo(job.message, job.run, job.answers, { ...consent, question, picture })
}

/** A yes is for what the user has read: where the page says something else by the time they answer, they are asked once more. */
async function holdToYes(job: Job, matter: Matter, whole: Asked, askedAt: number): Promise<Heard> {
  const { held, asked } = matter
  const changed = await changedSince(job, matter, whole, askedAt)
  job.askedAnew = new Map(job.askedAnew).set(held.id, questionOf(changed?.anew ?? withMore(job, matter)))
  if (changed) {
    const first = browserSays(job.task)('question.changed')
    const may = await ask(job, matter, first, changed.anew, { name: `${held.id} anew`, isAnew: true })
    if (!may) return { may }
    const risenTo = await dearerThan(job, changed.anew, changed.text)
    if (risenTo) return { may: false, risenTo }
    if (held.isAhead && matter.page) job.setAnew = { label: held.label, before: matter.page, now: changed.now }
  }
  noteAgreed(job, changed?.anew ?? whole, held)
  // One yes lets out each of them once.
  const [, ...others] = severalIn(held.clue).length > 0 ? sendingsIn(held.clue) : []
  job.namedAlong = others.map((lines) => lines.join('\n'))
  job.agreedRows = [...(job.agreedRows ?? []), asked]
  return { may: true }
}

/** What has become of the same before, as the question begins with it. */
function toldOfBefore({ task }: Job, { declined }: HeldSending, fate: HeldSending['before']): string {
  const words = browserSays(task)
  if (fate && fate !== 'denied') return words(`question.before.${fate}`)
  return declined ? words('question.declined', { what: literal(cut(declined, 60)) }) : ''
}

/**
 * A page that was opened in place of one that has ended doesn't know what had left that one, and no page knows it of a press that isn't made yet. But the task
 * does: whoever has ordered a bag has to hear that the next one would be the second.
 */
function fateBefore({ task, run }: Job, { question, label, isAhead }: HeldSending): HeldSending['before'] {
  const isNewPage = run.failoverTried || run.remints76 !== undefined
  const isSame = (one: Sent) =>
    (isNewPage && one.question === question) ||
    (isAhead === true && !onlyGoesOn(label) && isOnceMore(one, { label, question }, task.sent))
  const same = task.sent?.findLast((one) => one.weight === 'deed' && isSame(one))
  return same && (same.isTaken ? 'taken' : same.status ? 'refused' : 'unclear')
}

/**
 * “Yes, and the others like it” is for what has the same name, goes to the same place and costs as much. Where a model has read that it does something, the
 * first yes is for that one alone. “Next” is of no kind, since the one after it may be what orders.
 */
function kindOf({ label, kind, isForAll, asked }: HeldSending, reading: Reading): Pick<Consent, 'kind' | 'isForAll'> {
  const name = plain(label)
  if (wants.toGoOn.test(name)) return {}
  const prices = asked?.lines.flatMap((line) => [sumIn(line), pointsIn(line)]) ?? []
  return {
    kind: [isChoice(name) ? '' : name, kind, ...prices].filter(Boolean).join(' '),
    isForAll: isForAll === true && (asked?.way === 'typing' || reading === 'unknown'),
  }
}

/** “500 points” are a price, too. */
const pointsIn = (line: string) => says.points.exec(plain(line))?.[0] ?? ''

/** With the prices and the values of its fields that the page has by now: both may have changed since the press. */
function asItStands({ run, task, setAnew }: Job, held: HeldSending, asked: Asked, page: Snapshot | null): Asked {
  const own = withoutUnset(withoutFoot(asked, run), run.seen?.page.elements, held.clue)
  const isSetAnew = !held.isAhead && setAnew?.label === held.label
  const set = isSetAnew ? withSetNow(own, setAnew.before, setAnew.now) : own
  const lines = withPricesNow(set, run.seen?.page.text, page?.text ?? '')
  return { ...asked, lines: withValuesNow(lines, task, page ?? {}, comingIn(held, task)) }
}

/** What is only about to be typed, or chosen in a list, and doesn't stand in its field yet. */
function comingIn({ isAhead, asked, label }: HeldSending, { filled = [] }: Job['task']): string {
  const [, text = ''] = filled.at(-1) ?? []
  return isAhead && (asked?.way === 'typing' || label === text) ? text : ''
}

/**
 * What the user agrees to beside what stands at the control, anywhere on the page or behind its links. After a yes to all of a kind only what is new counts
 * (`isOther`): what the page has never said before, or that this is another kind of thing.
 */
async function besidesOf(
  job: Job,
  { clue = '' }: HeldSending,
  asked: Asked,
  text: string,
  isAgreed: boolean,
): Promise<Pick<Matter, 'conditions' | 'more'> & { isOther: boolean }> {
  // A page may say only after the press that something else comes with it.
  const said = [newsFor(job.run.seen?.page.text, text), clue].filter(Boolean).join('\n')
  // Who reads the rest has to know just what the user will see.
  const shown = { ...asked, lines: toldOnce(withFewTicked(asked.lines)) }
  const foot = pricesInFoot(job.run, asked.label)
  const find = (beside: readonly string[] = [], along?: AskedAlong) =>
    whileRead(job.message, alsoAgreedTo(job, shown, said, isAgreed, [...foot, ...beside], along))
  // Where terms lie behind a control, all is read once more together with them.
  const along = isAgreed ? null : termsToRead(job, asked)
  const early = along && (await find([], along))
  const terms = isAgreed ? null : await conditionsBeside(job, asked, clue)
  const first = early && terms?.lines.length === 0 ? early : await find(terms?.lines)
  // Only what they agree to tells behind which other link its price may stand.
  const costs = terms ? await costsBehind(job, asked, first) : []
  const conditions = terms && { ...terms, lines: [...new Set([...terms.lines, ...costs])] }
  const found = costs.length > 0 ? [...new Set([...(await find(conditions?.lines)), ...first])] : first
  // It may have been read a second before, and say the same with an older price.
  const more = notIn(shown.lines.join('\n'), withPricesNow(found, job.run.seen?.page.text, text))
  const others = isAgreed ? await otherKindIn(job, asked) : []
  return { conditions, more, isOther: more.length > 0 || others.length > 0 }
}

/** All lines of the question. */
function linesFor(job: Job, { held, asked, before, isNext, more }: Matter, now: Snapshot | null): string[] {
  const { clue, isMore, isSince } = held
  const seen = job.run.seen?.page
  const addresses = more.length === 0 ? onlyReason(job, held) : []
  const lines = [
    ...asked.lines,
    ...more,
    ...(isNext ? [] : severalIn(clue)),
    ...(isNext || (addresses.length > 0 && !isMore) ? saysAlong(clue, isNext) : []),
    ...addresses,
    ...(seen ? cartOn(seen, asked.label) : []),
    ...(clue?.includes(unreadLine) ? [unreadLine] : []),
  ]
  // After a yes to the same press, only what that didn't tell.
  const told = !before && (isMore || isSince) ? linesBeyond(job, asked, lines) : lines
  // The page may have ticked something by itself since the press.
  const page = isSince ? now : seen
  return withSetChoices(told, choicesSeen(page?.elements, clue), asked.label)
}

/** Whether the user has agreed to all of it already, with another press of the same order. */
async function isCovered(job: Job, { held, before, isNext, more }: Matter, whole: Asked): Promise<boolean> {
  const [own = []] = sendingsIn(held.clue)
  const isNamed = !before && (job.namedAlong?.includes(own.join('\n')) ?? false)
  if ((isNext || isNamed) && wasToldOf(job, whole, saysAlong(held.clue, true))) {
    job.namedAlong = job.namedAlong?.filter((one) => one !== own.join('\n'))
    return true
  }
  return !before && isPartOfYes(job, held, whole, more)
}

/** “badge: 8813 · badge: 8814”: a press that sends the same several times says by this alone for what. */
function severalIn(clue?: string): string[] {
  const sent = sendingsIn(clue)
  const isAlike = sent.every(([address]) => address === sent[0]?.[0])
  const own = sent.flatMap((lines) => lines.filter((line) => !sent.every((other) => other.includes(line))))
  return isAlike && own.length > 0 ? [own.join(' · ')] : []
}

/** One press has sent several things, and the question about the first has named this one as well. */
function wasToldOf({ agreedTo = [] }: Job, { label, lines }: Asked, own: readonly string[]): boolean {
  const told =
    agreedTo.findLast((one) => one.label === label)?.lines.flatMap((line) => [line, ...line.split(' · ')]) ?? []
  return own.length > 0 && [...own, ...lines].every((line) => told.includes(line))
}

/** The question with our own notes below the lines of the page. */
function withNotes(
  told: Told,
  all: readonly string[],
  conditions: Conditions | null,
  { task, run }: Job,
  { isRepeated, isByPage, isSince }: HeldSending,
): string {
  const words = browserSays(task)
  const { lines = [], unread, unpriced } = conditions ?? {}
  // These were read without the user's account, and somebody who is known there may be offered something else.
  const isForNobody = (line: string) => !isNobody(task.profile77) && lines.some((one) => line.startsWith(one))
  const isEarly = (line: string) => !sumIn(line) && told.early?.some((one) => line.startsWith(one)) === true
  const own = told.lines.filter((line) => !isForNobody(line) && !isEarly(line))
  const early = quotes(told.lines.filter(isEarly), words).join(' ')
  const replaced = (run.replaced ?? []).filter(([field]) => all.some((line) => line.startsWith(`${field}: `)))
  const notes = [
    ...replaced.map(([, old]) => words('question.replaces', { words: literal(unquoted(old)) })),
    ...quotes(told.lines.filter(isForNobody), words).map((line) => words('question.asNobody', { words: line })),
    ...(early ? [words('question.early', { words: early })] : []),
    ...(isRepeated ? [words('question.repeated')] : []),
    ...(unread ? [words('question.unread', { what: literal(unquoted(unread)) })] : []),
    ...(unpriced ? [words('question.unpriced', { what: literal(unquoted(unpriced)) })] : []),
    ...(!unread && !unpriced && isPriceless(told) ? [words('question.priceless')] : []),
  ]
  const asked = { ...told, label: told.called ?? told.label, lines: own }
  // They have said yes to the press before: under its name this would look like the same once more.
  if (isByPage && isSince)
    Object.assign(asked, { label: '', way: 'page', does: told.does === 'deletes' ? 'deletes' : 'sends' })
  return deedQuestion(words, asked, notes, task)
}

/** What the user would have been asked by the time they answered, and all that the page says then. Null where that is the same. */
async function changedSince(
  job: Job,
  { held, text, page }: Matter,
  whole: Asked,
  askedAt: number,
): ReturnType<typeof askedNow> {
  const before = text ? page : job.run.seen?.page
  if (!before) return null
  const isLate = Date.now() - askedAt > thought || (await dearerThan(job, whole, before.text)) !== ''
  return isLate ? askedNow(job, whole, before, held.clue) : null
}

/** The price by now, where it is higher than `before`. */
const dearerThan = async (job: Job, { lines }: Asked, before: string): Promise<string> =>
  lines.some(sumIn) ? dearerNow(lines, before, await textNow(job)) : ''

/** For the report, with what they have agreed to besides: another time, or the third seat that goes along with their two. */
function withMore({ task }: Job, { held, asked, more }: Matter): Asked {
  const along = more
    .filter((line) => `${held.clue}\n`.includes(`\n${line}\n`))
    .map((line) => line.replace(/^[^:]*: (?!\p{Nd}{1,3}$)/u, ''))
  return { ...asked, lines: [...asked.lines, ...toldMoreOf(asked.lines, more, wishIn(task)), ...along] }
}
