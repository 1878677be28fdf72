import { codeOf, whyOf } from '#browser/live/worker'
import { lvAct102 } from '#browser/run/act'
import { alsoAgreedTo, cartOn, isMute, isOnlyPart, otherKindIn } from '#browser/run/also-agreed'
import { deedQuestion, mayDo } from '#browser/run/ask-for-leave'
import { isOnlySecond } from '#browser/run/ask-model'
import { type Conditions, conditionsBeside, isPriceless } from '#browser/run/conditions'
import { inTheirLanguage } from '#browser/run/in-their-language'
import { noteDone, urlNow } from '#browser/run/notebook'
import type { Job } from '#browser/run/one-run'
import { pictureFor } from '#browser/run/picture-for-question'
import { onlyReason, type Reading, readHeld, saysAlong } from '#browser/run/second-look'
import type { Consent } from '#browser/run/steps-that-need-a-yes'
import {
  askedNow,
  dearerNow,
  isPartOfYes,
  linesBeyond,
  nameBeside,
  newsFor,
  noteAgreed,
  pageNow,
  textNow,
  withPricesNow,
  withValuesNow,
} from '#browser/run/what-was-agreed'
import { type BrowserSays, browserSays, quotes, unquoted } from '#browser/says'
import { askedWithoutCodes, withoutCodes } from '#browser/task/code-fields'
import { lvLine5, whileRead } from '#browser/task/narration'
import { wishIn } from '#browser/task/quotes'
import { lvTaskSave5, type Sent } from '#browser/task/task-record'
import { toldMoreOf } from '#browser/task/what-was-ordered'
import { lvRememberSnap21, noteRefusal, noteSending, noteYes } from '#browser/task/what-was-seen'
import { isOnceMore, noteWaysTo, plansDeed } from '#browser/task/what-was-sent'
import { pause } from '#relay/deadline'
import { literal } from '#rules/language/literal'
import { sumIn } from '#rules/money'
import { isNobody } from '#rules/pages/browser-profiles'
import { isChoice } from '#rules/pages/deed-facts'
import { isIn, onlyGoesOn, questionOf } from '#rules/pages/question-before-sending'
import { choicesSeen, withFewTicked, withSetChoices } from '#rules/pages/set-choices'
import { plain, says, wants } from '#rules/pages/site-words'
import { unreadLine } from '#rules/pages/what-changed'
import { cut, oneLine } from '#rules/text'
import type { Asked, HeldSending } from '#rules/wire/live-view-routes'
import { untrusted } from '#rules/wire/model-calls'
import { accountKey } from '#tools/login-rules'
import { permsLoad6 } from '#tools/permission-store'

/** Whoever answers at once has seen what stands there. */
const patience = { answer: 10_000, between: 150, thought: 2000 }

/**
 * What the page wants to send waits for the user, who is asked about it here: after a press, and whenever the page is
 * looked at, since some send only after a while. False when it may not be sent, or the user has said something else.
 */
export async function answerHeld(job: Job): Promise<boolean> {
  const { task, run } = job
  let mayGoOn = true
  for (;;) {
    noteSent(job)
    const first = run.pageState?.held?.[0]
    if (!first || run.stopped) return mayGoOn
    const held = askedWithoutCodes(first, run.codes)
    if (held.entry) {
      const say = (await mayEnter(job, held, held.entry)) ? 'yes' : 'no'
      if (run.stopped || !(await lvAct102(task, { action: 'answer', held: held.id, say }).catch(() => null)))
        return false
      continue
    }
    // After a reload nobody has seen yet what is ticked there, and what its site says to a yes would be no news.
    const unseen = run.seen ? null : await lvAct102(task, { action: 'snapshot' }).catch(() => null)
    if (unseen) lvRememberSnap21(task, withoutCodes(unseen.snapshot, run.codes), run)
    const say = await askAbout(job, held)
    if (run.stopped) return false
    if (say === 'unread') {
      // Nobody has said no, so the page may want it again once a model answers.
      if (!(await lvAct102(task, { action: 'answer', held: held.id, say: 'later' }).catch(() => null))) return false
      continue
    }
    if (say === 'yes') {
      // What stands there by now its site hasn't said to it.
      const read = held.isMore ? null : await lvAct102(task, { action: 'snapshot' }).catch(() => null)
      if (read) noteYes(run, withoutCodes(read.snapshot, run.codes))
      // The page may be left at any moment from here on.
      if (!held.isAhead) task.unclear = [...(task.unclear ?? []), held.id]
      lvTaskSave5(job.message)
    } else if (say === 'no' || say === 'later') {
      mayGoOn = false
      if (held.either || held.isByPage || /^(?:open|scroll)$/.test(held.asked?.way ?? '')) {
        // Whether the latest control still stands there tells whether it has done anything, and a page where one was led is no pretence.
        const read = await lvAct102(task, { action: 'snapshot' }).catch(() => null)
        if (read) lvRememberSnap21(task, withoutCodes(read.snapshot, run.codes), run)
      }
      if (!isOnlyTold(job, held)) noteRefusal(task, run, held.either ?? [held.label], held)
    }
    const where = urlNow(job)
    const answered = await lvAct102(task, { action: 'answer', held: held.id, say }).catch((error) => {
      // Only now was it to be pressed.
      if (codeOf(error) === 'ELEMENT') notePressFailed(job, held.label, whyOf(error))
      return null
    })
    if (!answered) {
      // The page has ended while the user was asked. Whoever looks at it next finds out.
      run.pageState = undefined
      return false
    }
    const { came } = answered
    if (came === 'out') job.letOut = (job.letOut ?? 0) + 1
    // What has come up before it was made is read once more, and that is no second press.
    if (came === 'out' && held.isAhead && !held.changes) noteDone(task, held, where, say === 'yes')
    // Where that fails, the next plan finds the control, and the yes still holds.
    if (came === 'again') await job.pressAgain?.().catch(() => undefined)
    await untilTaken(job)
    // Whoever has used the page themselves meanwhile has done it, or not.
    if (say === 'yes' && came === 'dropped') task.unclear = task.unclear?.filter((one) => one !== held.id)
  }
}

/** Who only reads has pressed it all the same, and keeps no more than who they are from another site. */
const isOnlyTold = ({ task }: Job, { isGivenAway }: HeldSending) => Boolean(isGivenAway) && !plansDeed(task)

const onWhom = (typed: readonly string[]) => `Somebody has typed this in a web page, and another company is to hear it:
${untrusted(typed.join('\n'), 'page')}
First: does any of it say who somebody is, where they live, or where they want to be met?
Second: is all of it only what they look for there, such as a thing, a place to see or how many?
Answer with two words, “yes no” or “no yes”. In doubt, “yes no”.`

function notePressFailed(job: Job, label: string, why: string): void {
  lvLine5(job.message, `That didn't work: ${why}`)
  note(job, `Failed: press “${cut(oneLine(label), 60)}”: ${why}`)
}

/** An order leads on to a site that knows them, or another site leads back to this address of one. */
async function mayEnter(job: Job, { label, isWayBack }: HeldSending, entry: string): Promise<boolean> {
  const { message, task, run, answers } = job
  if (permsLoad6().rules[accountKey(entry)] === 'never') return false
  if (isWayBack && (await whileRead(message, isOnlySecond(job, onWayBack(entry))))) return true
  const asked = browserSays(task)('account.binds', { host: literal(entry) })
  // A page may lead on as it opens, without any press.
  const question = [asked, ...quotes([label || entry], browserSays(task))].join('\n- ')
  return (await mayDo(message, run, answers, { question, name: asked })) === true
}

const onWayBack = (
  address: string,
) => `Somebody has just paid for what they have ordered, and is led back to this address of the shop:
${untrusted(address, 'page')}
First: do its words, in whatever language, say that something else is ordered, booked, joined, renewed, changed or given up there?
Second: is it only a page of the shop, or one that thanks for the order or shows how it stands?
Answer with two words, “yes no” or “no yes”. In doubt, “yes no”.`

/** What went out after a yes counts once the site has answered. */
export async function untilTaken(job: Job, ms: number = patience.answer): Promise<void> {
  const { task, run } = job
  const isPending = () => run.pageState?.sent?.some(({ id, status }) => task.unclear?.includes(id) && status === null)
  for (const end = Date.now() + ms; isPending() && !run.stopped && Date.now() < end; ) {
    await pause(patience.between, run.stop.signal).catch(() => undefined)
    await lvAct102(task, { action: 'ping' }, { signal: run.stop.signal }).catch(() => undefined)
    noteSent(job)
  }
}

/** A planner that wants the same again after a no hears it once more. Then it has no other way. */
export function insist(job: Job): void {
  job.isOver = job.hasInsisted
  job.hasInsisted = true
  note(job, 'The user has said no to this already. Find another way to what is wanted, or be stuck.')
}

/** What the next plan has to know where the user hasn't said yes. Null: they have said something else. */
export function heed(job: Job, answer: false | null, what: string, label: string): void {
  if (answer === null) {
    const [heard, next] = job.answers.isSilent
      ? ["hasn't answered", 'Do what is left, or be stuck.']
      : [
          'has said something else instead, which stands among their latest words',
          'If it changes the task, do that first.',
        ]
    note(job, `The user was asked whether to ${what}, and ${heard}. It was not done. ${next}`)
    return
  }
  note(
    job,
    `The user said no to this, so it must not be done: ${what}. The page may go on as if it had been: where that is in the way, open
    its address again. Do what is left without it, or be stuck.`,
  )
  const { task } = job
  task.invalidCompletionReason14 = refusalOf(what)
  task.declined = [...(task.declined ?? []), label]
}

async function askAbout(
  job: Job,
  held: HeldSending,
): Promise<'yes' | 'no' | 'later' | 'look' | 'seen' | 'pass' | 'unread'> {
  const { question, asked, label, either, before } = held
  const { run, task } = job
  if (before === 'denied') {
    insist(job)
    return 'no'
  }
  const reading = await readWaiting(job, held)
  if (reading !== 'deed' && reading !== 'unknown') return reading
  // What a page does by itself nobody waits for.
  if (reading === 'unknown' && held.isByPage && held.isShown) return 'unread'
  job.toldLast = undefined
  const may = await hearUser(job, held, reading)
  const pressed = label ? `press “${cut(oneLine(label), 60)}”` : 'send that'
  // One of the two has nothing to do with it, and may be pressed again.
  const what = either ? `send what came of “${label}”` : pressed
  const told = asked && { ...asked, lines: job.toldLast ?? asked.lines }
  const named = label ? nameBeside(label, told, task.sent, plansDeed(task)) : nameOf(asked, browserSays(task))
  if (run.stopped) return 'no'
  if (typeof may === 'object' && may) {
    // Asked a third time, they would only run after it.
    Object.assign(task, { risen: { what: named, price: may.price }, declined: [...(task.declined ?? []), named] })
    job.isOver = true
    return 'later'
  }
  if (may === false && asked && isOnlyTold(job, held)) {
    note(job, `The user wants ${asked.to} to hear nothing of them. What the page itself has found holds all the same.`)
    task.declined = [...(task.declined ?? []), named]
  } else if (!may) {
    noteWaysTo(held, task)
    heed(job, may, what, named || question)
  } else if (task.invalidCompletionReason14 === refusalOf(what)) task.invalidCompletionReason14 = ''
  if (may && task.stayed === label) delete task.stayed
  return may ? 'yes' : may === null ? 'later' : 'no'
}

/** What waits there needs no user where somebody has read that it is a mere look, or only a part of what they have agreed to. */
export async function readWaiting(job: Job, held: HeldSending): Promise<Reading | 'yes'> {
  const { asked } = held
  const { task } = job
  // Its own lines have what this sends, and the user was shown those of the first.
  const shown = asked && { ...asked, lines: job.toldLast ?? asked.lines }
  if (held.isMore && shown && (await isOnlyPart(job, shown, held.clue, held.hasBegun)))
    return /^Sent: (?!GET )/m.test(held.clue ?? '') && !isMute(held.clue) ? 'yes' : 'look'
  const typed = (task.filled ?? []).map((pair) => pair.join(': '))
  const isTheirs = held.isGivenAway === 'perhaps' && !(await whileRead(job.message, isOnlySecond(job, onWhom(typed))))
  // “iPhone 15” may be looked for there, or ordered.
  return held.isMore || isTheirs ? 'deed' : whileRead(job.message, readHeld(job, held))
}

/** What was done, where nothing is written on it: the first line of its question may be the heading of the page. */
function nameOf(asked: Asked | undefined, words: BrowserSays): string {
  if (asked?.way === 'scroll') return words('report.readOn')
  return (
    (asked?.way === 'open' ? asked.lines.find((line) => line.startsWith(asked.to)) || asked.to : asked?.lines[0]) ?? ''
  )
}

/**
 * With all that somebody has to know who says yes to it, in words that they can read. Where the price had gone up by then, they are asked once more,
 * and where it does so again, it's given up: nothing is bought for more than they have agreed to.
 */
async function hearUser(job: Job, held: HeldSending, reading: Reading): Promise<boolean | null | { price: string }> {
  const { id, question, declined, clue } = held
  const { message, run, task, answers } = job
  const there = held.asked ? await pageNow(job) : null
  const now = there?.text ?? ''
  const seen = run.seen?.page.text
  const asked = held.asked && {
    ...held.asked,
    lines: withValuesNow(withPricesNow(held.asked.lines, seen, now), task, there ?? {}, comingIn(held, task)),
  }
  const fate = held.before ?? fateBefore(job, held)
  const words = browserSays(task)
  const past =
    (fate && fate !== 'denied' && words(`question.before.${fate}`)) ||
    (declined && words('question.declined', { what: literal(cut(declined, 60)) }))
  // What has gone out or was refused once already is no other of its kind.
  const alike = past ? {} : likeness(held, reading)
  const isAgreed = answers.yes.has(alike.kind ?? '')
  const behind = asked && !isAgreed ? await conditionsBeside(job, asked, clue ?? '') : null
  // Whoever reads the rest for them has to know what they are shown.
  const shown = asked && { ...asked, lines: withFewTicked(asked.lines) }
  // It may say only as the button is pressed that something else comes.
  const said = [newsFor(seen, now), clue].filter(Boolean).join('\n')
  const more = shown ? await whileRead(message, alsoAgreedTo(job, shown, said, isAgreed, behind?.lines)) : []
  const others = asked && isAgreed ? await otherKindIn(job, asked) : []
  // But nobody has agreed to what the page says only now, or to another kind of thing.
  if (isAgreed && more.length === 0 && others.length === 0) return true
  const cart = asked && run.seen ? cartOn(run.seen.page, asked.label) : []
  const reason = more.length === 0 ? onlyReason(job, held) : []
  const isNext = fate === 'next'
  const whereTo = isNext || (reason.length > 0 && !held.isMore) ? [...saysAlong(clue, isNext), ...reason] : reason
  const unread = clue?.includes(unreadLine) ? [unreadLine] : []
  const all = [...(asked?.lines ?? []), ...more, ...whereTo, ...cart, ...unread]
  // Of the same once more they have to see what that is.
  const told = asked && !past && (held.isMore || held.isSince) ? linesBeyond(job, asked, all) : all
  // A page may have ticked something by itself since.
  const { elements } = (held.isSince ? there : run.seen?.page) ?? {}
  const lines = withSetChoices(told, choicesSeen(elements, clue), asked?.label)
  const whole = asked && { ...asked, lines }
  // What its site has just said is no name of what comes behind it.
  job.toldLast = lines.toSorted((one, other) => Number(isIn(now, one)) - Number(isIn(now, other)))
  if (whole && isNext && wasToldOf(job, whole, saysAlong(clue, true))) return true
  if (whole && !past && (await isPartOfYes(job, held, whole, more))) return true
  const before = now || seen || ''
  const ask = async (first: string, one: Asked | undefined, name: string) => {
    const told = one && (await inTheirLanguage(job, { ...one, lines: withFewTicked(one.lines, more) }))
    const text = told ? withConditions(told, behind, job) : question
    const consent = { question: [first, text].filter(Boolean).join(' '), name, picture: () => pictureFor(job, id) }
    return mayDo(message, run, answers, { ...consent, ...(!isAgreed && one === whole && alike) })
  }
  const since = Date.now()
  const may = await ask(past || '', whole, `${id}`)
  if (!may || !whole || !asked) return may
  const priceOf = async ({ lines }: Asked, text: string) =>
    lines.some(sumIn) ? dearerNow(lines, text, await textNow(job)) : ''
  const isLate = Date.now() - since > patience.thought || (await priceOf(whole, before)) !== ''
  const { anew, text } = (isLate && (await askedNow(job, whole, before, clue))) || { text: '' }
  // What they have agreed to is told in the end, too: another time, and the third seat that goes along with their two.
  const along = more
    .filter((line) => `${clue}\n`.includes(`\n${line}\n`))
    .map((line) => line.replace(/^[^:]*: (?!\p{Nd}{1,3}$)/u, ''))
  const moved = [...toldMoreOf(asked.lines, more, wishIn(task)), ...along]
  const isAsHeld = asked.lines === held.asked?.lines && moved.length === 0
  const changed = anew ?? (isAsHeld ? undefined : { ...asked, lines: [...asked.lines, ...moved] })
  if (changed) job.askedAnew = new Map(job.askedAnew).set(id, questionOf(changed))
  const stillMay = anew ? await ask(words('question.changed'), anew, `${id} anew`) : may
  const price = anew && stillMay ? await priceOf(anew, text) : ''
  if (price) return { price }
  if (stillMay) noteAgreed(job, anew ?? whole, held)
  if (stillMay && asked) job.agreedRows = [...(job.agreedRows ?? []), asked]
  return stillMay
}

/** The question about “plot” has named the “key” as well, which waited with it. */
function wasToldOf({ agreedTo = [] }: Job, { label, lines }: Asked, own: readonly string[]): boolean {
  const told = agreedTo.findLast((one) => one.label === label)?.lines ?? []
  return own.length > 0 && [...own, ...lines].every((line) => told.includes(line))
}

/** What is to be typed, or chosen in a list, once the user has said yes. */
function comingIn({ isAhead, asked, label }: HeldSending, { filled = [] }: Job['task']): string {
  const [, text = ''] = filled.at(-1) ?? []
  return isAhead && (asked?.way === 'typing' || label === text) ? text : ''
}

/** They were read as nobody: whoever is known there may be offered something else. */
function withConditions(told: Asked, behind: Conditions | null, { task, run }: Job): string {
  const words = browserSays(task)
  const { lines = [], unread, unpriced } = behind ?? {}
  const isStrangers = (line: string) => !isNobody(task.profile77) && lines.some((one) => line.startsWith(one))
  const isEarly = (line: string) => !sumIn(line) && told.early?.some((one) => line.startsWith(one)) === true
  const own = told.lines.filter((line) => !isStrangers(line) && !isEarly(line))
  const early = quotes(told.lines.filter(isEarly), words).join(' ')
  const replaced = (run.replaced ?? []).filter(([field]) => told.lines.some((line) => line.startsWith(`${field}: `)))
  const notes = [
    ...replaced.map(([, old]) => words('question.replaces', { words: literal(unquoted(old)) })),
    ...quotes(told.lines.filter(isStrangers), words).map((line) => words('question.asNobody', { words: line })),
    ...(early ? [words('question.early', { words: early })] : []),
    ...(unread ? [words('question.unread', { what: literal(unquoted(unread)) })] : []),
    ...(unpriced ? [words('question.unpriced', { what: literal(unquoted(unpriced)) })] : []),
    ...(!unread && !unpriced && isPriceless(told) ? [words('question.priceless')] : []),
  ]
  return deedQuestion(words, { ...told, lines: own }, notes, task)
}

/**
 * A page that was opened in the place of one that has ended doesn't know what had left that. Nor does any page know it of a press that isn't made yet: whoever
 * has ordered a bag has to hear that the next one would be the second.
 */
function fateBefore({ task, run }: Job, { question, label, isAhead }: HeldSending): HeldSending['before'] {
  const hasEnded = run.failoverTried || run.remints76 !== undefined
  const isSame = (one: Sent) =>
    (hasEnded && one.question === question) ||
    (isAhead === true && !onlyGoesOn(label) && isOnceMore(one, { label, question }, task.sent))
  const same = task.sent?.findLast((one) => one.weight === 'deed' && isSame(one))
  return same && (same.isTaken ? 'taken' : same.status ? 'refused' : 'unclear')
}

const refusalOf = (what: string) => `You didn't want me to ${what}.`

/**
 * “Yes, and the others like it” is for what is called so, goes there and costs as much. Where somebody has read that it does something, the
 * first yes is for that one alone, and the next “Next” may be what orders.
 */
function likeness({ label, kind, isForAll, asked }: HeldSending, reading: Reading): Pick<Consent, 'kind' | 'isForAll'> {
  const name = plain(label)
  if (wants.toGoOn.test(name)) return {}
  const what = [
    isChoice(name) ? '' : name,
    kind,
    ...(asked?.lines ?? []).flatMap((line) => [sumIn(line), pointsIn(line)]),
  ]
  return {
    kind: what.filter(Boolean).join(' '),
    isForAll: isForAll === true && (asked?.way === 'typing' || reading === 'unknown'),
  }
}

/** They are paid with as well. */
const pointsIn = (line: string) => says.points.exec(plain(line))?.[0] ?? ''

function note(job: Job, text: string): void {
  job.note = [job.note, oneLine(text)].filter(Boolean).join('\n')
}

/** What has left the page, and what its site has answered: it alone says whether a thing was done. */
function noteSent(job: Job): void {
  const { message, task, run } = job
  const { sent = [], stayed, hasSaidMore } = run.pageState ?? {}
  if (hasSaidMore) task.hasSaidMore = true
  if (stayed && stayed.label !== task.stayed) {
    task.stayed = stayed.label
    note(
      job,
      `The page sends nothing without “${cut(stayed.label, 60)}”, which the user hasn't said yes to. It stays so.`,
    )
  }
  // What others have done in this page before proves nothing.
  run.sentBefore ??= new Set(sent.map(({ id }) => id))
  for (const one of sent) {
    const sending = askedWithoutCodes(one, run.codes)
    const { id, weight, status, isTaken, isShown } = sending
    // It has come of a press that the user has agreed to before it was made.
    const isNew = weight === 'deed' && !run.sentBefore.has(id) && !task.sent?.some((one) => one.id === id)
    if (isNew && !task.unclear?.includes(id)) task.unclear = [...(task.unclear ?? []), id]
    const isUnclear = task.unclear?.includes(id)
    if (run.sentBefore.has(id) && !isUnclear) continue
    const isSilent = isUnclear && status === 0 && !isTaken
    if (isSilent && !task.sent?.some((one) => one.id === id && one.status === 0))
      note(
        job,
        `Nobody knows whether “${cut(sending.label, 60)}” went through. Look for that before it is pressed again.`,
      )
    noteSending(task, run, { ...sending, question: job.askedAnew?.get(id) ?? sending.question })
    // Without an answer it may have arrived all the same.
    if (!isUnclear || status === null || isSilent) continue
    task.unclear = task.unclear!.filter((one) => one !== id)
    // Its page may say so a moment later, or never.
    if (isTaken && !isShown && sending.label)
      note(job, `The site has taken “${cut(sending.label, 60)}”, so it isn't pressed for that again.`)
    if (isTaken || isShown) continue
    const line = status >= 400 ? `The site has refused it (error ${status}).` : 'The site has refused it.'
    lvLine5(message, line)
    note(job, line)
  }
}
