import { lvAct102 } from '#browser/run/act'
import { bindingAmong, isSentence, own as ownLines } from '#browser/run/also-agreed'
import { isGuestAt } from '#browser/run/as-user'
import { bearsOut, isOnlySecond, isSaidBy } from '#browser/run/ask-model'
import { begunBy } from '#browser/run/bound-by-signing-in'
import { type Job, look } from '#browser/run/one-run'
import { withOwn } from '#browser/run/silent-lines'
import { realOf, refusedLast } from '#browser/task/after-a-no'
import { isProven, linesLike, sentencesIn, tokensIn } from '#browser/task/borne-out'
import { lvLine5 } from '#browser/task/narration'
import { lvTaskNeedsResult10 } from '#browser/task/needs-result'
import { lineOf, wordsIn } from '#browser/task/page-lines'
import { confirmationOn, doubtfulIn, passageOn, quotesOn, seenBy, wholeLines, wishIn } from '#browser/task/quotes'
import type { BrowserTask, Came, Performed, PlannedStep, Sent, Snapshot } from '#browser/task/task-record'
import {
  heldBackIn,
  isEndOf,
  isHeldBack,
  linesRead,
  withoutEarlyThanks,
  withoutPretence,
} from '#browser/task/what-was-seen'
import {
  hasGoneOut,
  hasLedOn,
  hasOnlyLooked,
  hasSentSince,
  isMereWay,
  isTaken,
  openBefore,
  plansDeed,
  saidTo,
  sentBy,
  toldOf,
  wantsDeed,
} from '#browser/task/what-was-sent'
import { retrieveFilePassages20 } from '#files/passages'
import { pause } from '#relay/deadline'
import { sumIn } from '#rules/money'
import { bindingOf } from '#rules/pages/binding-labels'
import { isChoice } from '#rules/pages/deed-facts'
import { cut, inPlainDigits, oneLine } from '#rules/text'
import { untrusted } from '#rules/wire/model-calls'

const looks = { byItself: 3, unsent: 6, unsaid: 3, mostTold: 30, gap: 1000 }

/**
 * The planner says that nothing is left to do. Of what it tells, only that is kept which its pages bear out. Gives what speaks against its being
 * done, for the next plan; nothing when all is well, or can't get better.
 */
export async function hearEnd(job: Job, page: Snapshot, step: PlannedStep): Promise<string> {
  const { task, run } = job
  if (task.userNote77) return 'The user has said something new meanwhile.'
  const latest = plansDeed(task) ? await untilHeard(job, page, step) : page
  if (run.stopped) return ''
  Object.assign(task, { isSaidDone: true, answer: '', doubtful: [], isCut: false })
  if (!wantsDeed(task)) return hearAnswer(job, page, latest, step)
  if (isTaken(task)) return hearOrder(job, page, latest, step)
  const now = withoutPretence(withoutEarlyThanks(latest, run), run)
  return hearUnsent(job, now, step, tellFound(job, step, pointedTo(job, now, step)))
}

/** The lines that the planner quotes for what it says. */
const pointedTo = ({ task, run }: Job, page: Snapshot, step: PlannedStep): string[] =>
  wholeLines(page, quotesOn(task, run, page, step))

/** Who only talks may be about to do something: then the lines of the page are no answer yet. */
function tellFound({ message }: Job, { action }: PlannedStep, quotes: string[]): string[] {
  const found = action === 'talk' ? [] : quotes
  for (const quote of found) lvLine5(message, `Found: ${quote}`)
  return found
}

/** An order that its site has taken: what that says to it is the answer. Done is done, and nothing is sent again for the sake of better words. */
async function hearOrder(job: Job, planned: Snapshot, latest: Snapshot, step: PlannedStep): Promise<string> {
  const { task, run } = job
  const now = withoutEarlyThanks(latest, run)
  // The page thanked before the user had said yes. So no line of it comes from its site, and it is only known that the order went out.
  const isEarly = Boolean(run.shownEarly?.size)
  const quotes = isEarly ? [] : pointedTo(job, now, step)
  const found = tellFound(job, step, quotes)
  const last = sentBy(task).at(-1)!
  task.isConfirmed = await isConfirmedBy(job, now, step, last)
  if (!task.isConfirmed)
    return latest.text === planned.text
      ? ''
      : 'It has been sent, and must not be sent again. The page says more by now: read it.'
  // What a site says to an order is told in its own words, and nobody adds to them.
  if (last.shows?.length || last.says || isEarly) return ''
  const said = sentencesOf(step)
  const kept = await borneOut(job, now, said, quotes, [asItIs])
  if (run.stopped) return ''
  keepAnswer(job, now, step, { said, kept, quotes, found })
  task.isGuest = false
  return ''
}

/** The answer to a question. */
async function hearAnswer(job: Job, planned: Snapshot, latest: Snapshot, step: PlannedStep): Promise<string> {
  const { task, run } = job
  if (step.did) job.toldOfPresses?.(step.did)
  const now = withoutPretence(latest, run)
  const quotes = pointedTo(job, now, step)
  const found = tellFound(job, step, quotes)
  const said = sentencesOf(step)
  const held = heldBackIn(task, run)
  run.answeredWith = held
  const ways = isHeldBack(task, run) ? [asItIs, withNothingElse, withoutDeeds] : [asItIs, withoutDeeds]
  const kept = await borneOut(job, now, said, quotes, ways)
  // A press on the way may have done something by a slip, and the page be about to send that.
  if (!toldOf(task).every(hasGoneOut)) {
    const later = await untilHeard(job, now, step)
    if (!run.stopped && heldBackIn(task, run) !== held) {
      // Only now is it known what the page has pretended, so the answer is read once more.
      delete run.hasAskedReader
      return hearEnd(job, later, step)
    }
  }
  if (run.stopped) return ''
  const hasResult = keepAnswer(job, now, step, { said, kept, quotes, found })
  task.isGuest = hasResult && (await isGuestAt(job, planned, step))
  if (hasResult || !lvTaskNeedsResult10(task.instruction ?? '')) return ''
  task.isSaidDone = false
  return said.length > 0
    ? 'No words of that answer stand on the page. Quote those that it comes from, go on, or be stuck.'
    : '"done" needs its "answer", with what the user wants to know.'
}

const sentencesOf = ({ answer = '' }: PlannedStep) => sentencesIn(cut(answer, 2000))

interface Judged {
  /** The sentences of the planner, and those of them that the pages bear out. */
  said: string[]
  kept: string[]
  /** The lines that it has pointed to, and those that count as found. */
  quotes: string[]
  found: string[]
}

/** The task keeps what is borne out, and quotes its pages for the rest. False where that leaves nothing to tell. */
function keepAnswer(job: Job, page: Snapshot, step: PlannedStep, { said, kept, quotes, found }: Judged): boolean {
  const { task, run } = job
  const answer = [kept.join('').trim(), passageOn(page, step)].filter(Boolean).join('\n\n')
  const others = said.filter((one) => !kept.includes(one))
  const isCut = others.length > 0 || toldOf(task).some(({ hasDone }) => !hasDone)
  Object.assign(task, { answer, isCut, doubtful: doubtfulIn(answer, task, run, page, quotes) })
  const hasLines = (step.action !== 'talk' || answer !== '') && quoteFor(job, page, others, found)
  keepToPages(job)
  return answer !== '' || found.length > 0 || hasLines || Boolean(task.downloads76?.length)
}

async function isConfirmedBy(job: Job, page: Snapshot, step: PlannedStep, last: Sent): Promise<boolean> {
  const line = confirmationOn(job.task, job.run, page, step, last)
  const isTold = saidTo(last).some((one) => isEndOf(one, line) || (one.length > 10 && isEndOf(line, one)))
  if (line && !isTold) last.shows = [line, ...(last.shows ?? [])].slice(0, 5)
  const catches = last.weight === 'deed' ? await catchesIn(job, last, step) : []
  const others = last.shows?.filter((told) => !catches.some((one) => one.startsWith(told.slice(0, 80)))) ?? []
  if (catches.length > 0)
    Object.assign(last, {
      hasCatch: !(await isOnlyDrawn(job, catches)),
      shows: [...others.slice(0, 5 - catches.length), ...catches],
    })
  // Many a switch says nothing when its site has taken it.
  return (line !== '' && catches.length === 0) || !last.shows?.length || isAsWanted(job, last.shows)
}

/**
 * Thanks are long, and what they hang on may stand at their end: “only once you have called us”, or in two words of a receipt: “Status: waiting list”. Without a
 * model they are thanks.
 */
async function catchesIn(job: Job, last: Sent, { catches = '' }: PlannedStep): Promise<string[]> {
  const said = job.run.answers?.get(last.id) ?? []
  // Its planner has just been asked, unless the page has said more since.
  const named = job.thanks?.said === said.join('\n') ? job.thanks.read(catches) : null
  if (named) return said.filter((line) => named.has(line)).slice(0, 4)
  const which = (numbered: string) => `${onThanks(job, last, numbered)}
Which of them say ${aCatch}
Answer with their numbers alone, such as “3, 17”, or with “none”.`
  return said.length > 0 ? (await bindingAmong(job, said, which)).lines.slice(0, 4) : []
}

/** “Green: the seat is yours. Yellow: you are on the list.” is said to everybody. */
const isOnlyDrawn = (job: Job, lines: readonly string[]) =>
  isOnlySecond(
    job,
    `A web page says this to an order:
${untrusted(lines.join('\n'), 'page')}
First: do these words alone tell what has come of it?
Second: do they name several things that may have come of it, so that only a colour, a lamp or a sign on the page tells which?
Answer with two words, “yes no” or “no yes”. In doubt, “yes no”.`,
  )

const onThanks = ({ task }: Job, { question }: Sent, numbered: string) =>
  `A user has ordered “${cut(oneLine(wishIn(task)), 300)}” in a web page, and was asked about this:
${untrusted(question, 'page')}
These are the lines that its site has shown since, in whatever language:
${untrusted(numbered, 'page')}`
const aCatch =
  'that it was refused, that they only wait for it on a list, that they lose it or it doesn’t hold unless they do something more, that they have also joined, ordered or paid something else than they were asked about, or that one of several things has come of it, where only a colour or a sign there tells which? Thanks don’t count, nor does what comes to them by itself, or is only offered.'

/** For the plan behind an order, which as a rule is the last: to ask for the same by itself takes a slow model as long again. */
export function thanksToRead(job: Job): string {
  const last = wantsDeed(job.task) && isTaken(job.task) ? sentBy(job.task).at(-1) : undefined
  const said = (last?.weight === 'deed' && job.run.answers?.get(last.id)) || []
  job.thanks = undefined
  if (!last || said.length === 0 || said.join('').length > most.text) return ''
  const { numbered, read } = withOwn(said, ownLines)
  job.thanks = { said: said.join('\n'), read }
  return `${onThanks(job, last, numbered)}
Which of them say ${aCatch} “done” names their numbers as well: "catches":"3, 17".`
}

/**
 * The same for who only asks: by one of its presses something may have been booked. Where the last plan tells, its answer needs no question more, or a
 * shorter one.
 */
export function pressesToRead(job: Job): string {
  const { task, run } = job
  job.toldOfPresses = undefined
  const open = wantsDeed(task) || isHeldBack(task, run) ? [] : unreadPresses(task)
  const rows = open.map((press) => `After “${press.label}” was pressed: ${oneLine(tellingOf(press.lines).join(' / '))}`)
  if (open.length === 0 || rows.join('').length > most.text) return ''
  const { numbered, read } = withOwn(rows, ownPresses)
  job.toldOfPresses = (answer) => {
    const done = read(answer)
    const isSame = (press: Came, at: number) => rows[at]!.endsWith(oneLine(tellingOf(press.lines).join(' / ')))
    if (done && open.every((press) => task.came?.includes(press)) && open.every(isSame))
      for (const [at, press] of open.entries()) press.hasDone = done.has(rows[at]!)
  }
  return `This is what pages have shown after each press:
${untrusted(numbered, 'page')}
By which of these presses alone was something ${anyDeed} for the user? “done” names their numbers as well: "did":"3, 17".`
}
const unreadPresses = ({ came = [] }: BrowserTask) => came.filter(({ hasDone }) => hasDone === undefined)
const ownPresses = {
  tells: 'After “Send” was pressed: Thank you, your message has been sent.',
  isSilent: 'After “Prices” was pressed: Adults pay £4.',
}

/** What was left out may be true all the same: then it comes from these lines, each of which has more of it. */
function quoteFor(
  { message, task, run }: Job,
  page: Snapshot,
  sentences: string[],
  quotes: readonly string[],
): boolean {
  const lines = linesRead(page, run)
  const words = [...tokensIn(lineOf(sentences.join(' ')).form)]
  const found: string[] = []
  while (found.length < most.lines) {
    const known = lineOf([wishIn(task), ...quotes, ...found].join(' ')).form
    const figures = tokensIn(known)
    const isNew = (word: string) => !(/\d/.test(word) ? figures.has(word) : known.includes(word))
    const [line] = linesLike(new Set(words.filter(isNew)), lines, 1)
    if (!line) break
    found.push(line)
  }
  // Hours and seats read best in their order.
  const placeOf = (one: string) => lines.findIndex(({ text }) => text.startsWith(one.slice(0, 80)))
  for (const line of found.sort((one, other) => placeOf(one) - placeOf(other))) lvLine5(message, `Found: ${line}`)
  return found.length > 0
}

/** Where something was held back after the planner's last word, only that is still told which stands on the page. */
export function keepToPages(job: Job): void {
  const { task, run } = job
  if (!task.answer || !run.seen || !isHeldBack(task, run) || run.answeredWith === heldBackIn(task, run)) return
  const { page } = run.seen
  const texts = linesRead(page, run).map(({ text }) => text)
  const said = sentencesIn(task.answer)
  const kept = said.filter((one) => isProven(one, wishIn(task), texts, true))
  if (kept.length === said.length) return
  Object.assign(task, { answer: kept.join('').trim(), isCut: true })
  quoteFor(
    job,
    page,
    said.filter((one) => !kept.includes(one)),
    task.found14 ?? [],
  )
}

/** An order of which nothing was seen to leave. A mere link may have done it, and then the next page of the site says so. */
async function hearUnsent(job: Job, page: Snapshot, step: PlannedStep, quotes: readonly string[]): Promise<string> {
  const { task, run } = job
  if (task.doneBefore || run.refusedAfter !== undefined || !hasOnlyLooked(task)) return ''
  const [last] = sentBy(task)
  if (last) {
    // A helmet that lies in the cart may be all that was wanted.
    const isDone = last.isTaken && Boolean(last.shows?.length) && (await isAsWanted(job, last.shows!))
    task.isConfirmed = isDone || (await isUncalledFor(job, quotes))
    return ''
  }
  if (confirmationOn(task, run, page, step)) await borneOut(job, page, [], [], [])
  const told = toldOf(task).findLast(hasLedOn)
  task.isConfirmed = told?.hasDone === true || (await isUncalledFor(job, quotes))
  if (task.isConfirmed) return ''
  // Who is told to press once more would do it twice.
  return told
    ? 'Only a link was followed. Does the page say that all is done? Then say so again, and press nothing twice. Else press what sends it, or be stuck.'
    : 'Nothing has left the page, so its site knows nothing of it, whatever the page says. Press what sends it, or be stuck.'
}

/**
 * Why a planner gives up, as far as it tells of nothing that nobody has seen. Some do so on a page that says that all is done:
 * then there is no reason.
 */
export async function hearWhy(job: Job, page: Snapshot, why: string): Promise<string> {
  const { task, run } = job
  // What has only led to an order that was refused says nothing of it.
  const own = sentBy(task).filter(({ weight }) => weight === 'deed' || !task.declined?.length)
  const shows = wantsDeed(task) && isTaken(task) ? own.flatMap((one) => one.shows ?? []) : []
  if (shows.length > 0 && (await isAsWanted(job, shows))) {
    Object.assign(task, { isSaidDone: true, isConfirmed: true })
    return ''
  }
  const sentences = sentencesIn(cut(why, 200))
  const kept = await borneOut(job, page, sentences, [], [withNothingElse, withoutDeeds])
  const known = lineOf([seenBy(task, run, page), wishIn(task)].join(' ')).form
  // Half a sentence of a page may be a deed: "C4 is reserved", where it says "Reserve C4".
  const stands = (one: string) => [...wordsIn(lineOf(one).form)].every((word) => known.includes(word))
  const others = isHeldBack(task, run) ? [] : sentences.filter(stands)
  return (kept.length > 0 ? kept : others).join('').trim()
}

/** Where a task ends in the middle, nobody has read yet what its presses have done. */
export async function hearPresses(job: Job): Promise<void> {
  const { task, run } = job
  await hearOutcomes(job)
  if (run.seen && !task.isSaidDone && toldOf(task).some(hasGoneOut)) await borneOut(job, run.seen.page, [], [], [])
  if (wantsDeed(task)) return
  // “You have 120 points. Your card has been renewed just now, 12 €.”
  for (const press of toldOf(task))
    if (press.hasDone && isMereWay(press, task))
      press.begun = await (press.sentAs ? doneBy(job, press) : begunBy(job, press.lines))
}

/** “The price has changed, and nothing is booked yet” isn't told beside the booking, and of two tickets the first is. */
async function hearOutcomes(job: Job): Promise<void> {
  const open = openBefore(job.task).slice(-most.presses)
  const shown = open.map(({ label, shows = [] }, at) => `After press ${at + 1}, of “${label}”:\n${shows.join('\n')}`)
  const claims = open.flatMap((_, at) => [
    `After press ${at + 1} nothing was done yet: it was still to be confirmed, paid or filled in.`,
    `After press ${at + 1} something was ordered, booked or sent for good.`,
  ])
  const said = await bearsOut(job, shown.join('\n\n'), claims)
  for (const [at, one] of open.entries()) {
    const [isOpen, isDone] = said?.slice(2 * at) ?? []
    if (isOpen !== isDone) one.outcome = isDone ? 'done' : 'open'
  }
}

/** Its site was told something by that press, which was read as harmless. In doubt all that its page says now is told. */
async function doneBy(job: Job, { label, lines }: Came): Promise<string[]> {
  const told = tellingOf(lines)
  const claims = told.map((line) => `“${line}” says that something has just been ${anyDeed} for the user.`)
  const said = await bearsOut(job, `After “${label}” was pressed:\n${told.join('\n')}`, claims)
  return told.filter((_, place) => said?.[place] !== false)
}
const anyDeed = 'booked, ordered, sent, signed up, saved, changed or cancelled'

/** Whether a site has taken an order, where it says so in words that nobody has foreseen. */
const isAsWanted = (job: Job, lines: readonly string[]): Promise<boolean> =>
  isSaidBy(
    job,
    lines,
    `This went through, and is neither refused nor still to be confirmed by the user: what they have ordered with “${wishIn(job.task)}”`,
  )

/** “If there is a place left, book it”: its planner shows the line by which nothing is to be done. */
const isUncalledFor = async (job: Job, lines: readonly string[]): Promise<boolean> =>
  lines.length > 0 &&
  isSaidBy(
    job,
    lines,
    `This was ordered for a certain case alone, and by what stands there it isn’t so: “${wishIn(job.task)}”`,
  )

const most = { claims: 8, text: 3000, before: 12, lines: 6, ofPress: 8, presses: 4 }

/** What the model is asked about a sentence. Whoever errs once doesn't say yes to two of them. */
const asItIs = (sentence: string) => sentence
const withNothingElse = (sentence: string) => `This claims nothing that doesn’t stand there: ${sentence}`
const withoutDeeds = (sentence: string) =>
  `This doesn’t say that anything was booked, ordered, sent, saved or changed for the user: ${sentence}`

/**
 * Those sentences that the pages say. Words alone prove few of them, so a model reads the others, and on the way what the pages have said to each press:
 * something may have been booked by a slip. Where it gives no answer, what is in doubt is left out. Where something was refused, it reads only what can't be
 * pretence, and is asked about the refused press too: if it believes that this has done something, it isn't believed.
 */
async function borneOut(
  job: Job,
  page: Snapshot,
  sentences: string[],
  quotes: string[],
  ways: ((sentence: string) => string)[],
): Promise<string[]> {
  const { task, run } = job
  const isStrict = isHeldBack(task, run)
  const refused = wantsDeed(task) ? undefined : refusedLast(task, run)
  const real = refused === undefined ? undefined : realOf(page, run, wishIn(task))
  const open = sentences.filter((one) => !isProven(one, wishIn(task), quotes, isStrict))
  // Of an order that was held back nothing is believed that only a model finds.
  const readable = real ? open.filter((one) => !real.isPretence(one)) : isStrict ? [] : open
  const asked = readable.slice(0, most.claims)
  const presses = unreadPresses(task)
  const controls = refused !== undefined && asked.length > 0 ? [refused] : []
  const deeds = [...presses.map(({ label }) => label), ...controls].map(
    (label) => `By “${label}” alone something was ${anyDeed}.`,
  )
  const claims = [...deeds, ...ways.flatMap((way) => asked.map(way))]
  const shown = [
    ...presses.map(({ label, lines }) => `After “${label}” was pressed:\n${tellingOf(lines).join('\n')}`),
    ...controls.map((label) => `The user said no to “${label}”, so it was not done.`),
    ...(asked.length > 0 ? pagesFor(job, asked, page, quotes, real) : []),
  ]
  // Once in a task, since each question may take half a minute.
  const said = run.hasAskedReader ? null : await bearsOut(job, shown.join('\n\n'), claims)
  if (claims.length > 0) run.hasAskedReader = true
  for (const [place, press] of presses.entries()) if (said) press.hasDone = said[place]!
  const isBelieved = controls.length === 0 || said?.[presses.length] === false
  const isBorneOut = (place: number) =>
    place >= 0 && isBelieved && ways.every((_, turn) => said?.[deeds.length + turn * asked.length + place])
  return sentences.filter((one) => !open.includes(one) || isBorneOut(asked.indexOf(one)))
}

/** What the pages have that is about these sentences. After a no, without what they only pretend (`real`). */
function pagesFor(
  { task, run }: Job,
  sentences: readonly string[],
  page: Snapshot,
  quotes: readonly string[],
  real: ReturnType<typeof realOf> | undefined,
): string[] {
  const words = [wishIn(task), ...sentences].join('\n')
  const lines = quotes.filter((quote) => !real?.isPretence(quote))
  const { passages } = retrieveFilePassages20(real?.text ?? page.text, words, most.text)
  const before = (real?.before ?? [...(run.past ?? [])]).map((form) => ({ text: form, form }))
  return [
    `The page:\n${[...lines, passages].join('\n')}`,
    `Pages before:\n${linesLike(words, before, most.before).join('\n')}`,
  ]
}

const isTelling = (line: string) => isSentence.test(line) || sumIn(line) !== ''
/** Of many lines first those that say something, or name a price: the answer needs its room beside them. */
function tellingOf(lines: readonly string[]): string[] {
  const told = [...new Set([...lines.filter(isTelling), ...lines])].slice(0, most.ofPress)
  return lines.filter((line) => told.includes(line))
}

/**
 * Some pages tell their server only when they are left. What they say until then is true of this browser alone. But a test may be handed in by that, so it
 * takes a press of which nothing has come so far, and that is more than a choice such as an answer.
 */
async function hearLastWord({ task, run }: Job): Promise<void> {
  const { performed } = run
  // Whatever was pressed before was said when that page was left.
  const since = performed.findLastIndex(({ kind, href = '' }) => kind === 'navigate' || /^https?:/.test(href))
  const isOpen = (one: Performed, at: number) => at > since && mayBeDeed(one) && !hasSentSince(task, run, at)
  if (!task.mcMode19 && performed.some(isOpen))
    await lvAct102(task, { action: 'lookaway' }, { signal: run.stop.signal }).catch(() => undefined)
}

/** “Count me in” and “Save”, but neither “112” nor a box that is ticked */
const mayBeDeed = ({ kind, text, tag }: Performed): boolean =>
  kind === 'click' && (bindingOf(text) !== null || (tag !== 'input' && !isChoice(text)))

/** “It leaves in 10 seconds. Undo”: until then it can be taken back, and a moment later it has left. */
function secondsTold({ came = [] }: BrowserTask): number {
  const told =
    came
      .at(-1)
      ?.lines.join('\n')
      .match(/(?<![\p{Nd}.,:/])\p{Nd}{1,2}(?![.,:/]?\p{Nd})/gu) ?? []
  const seconds = told.map((one) => Number(inPlainDigits(one))).filter((one) => one <= looks.mostTold)
  return seconds.length > 0 ? Math.max(...seconds) + looks.unsaid : 0
}

/**
 * What a page may be about to send has left it then, or waits for the user. Some pages send only after a while, and some sites take their time with a word
 * about it.
 */
export async function untilHeard(job: Job, page: Snapshot, step: PlannedStep): Promise<Snapshot> {
  const { message, task, run } = job
  const deeds = run.performed.length
  // It was waited for already, and nothing was done since.
  if (run.restedAfter === deeds) return page
  // What has come of it may ride in what was put off.
  if (!isTaken(task)) run.hearsAllAt = page.url
  let now = page
  let said = ''
  let last = Math.max(looks.unsent, secondsTold(task))
  let isOut = false
  for (let times = 0; !run.stopped; times += 1) {
    // What was sent before, such as a consent, tells nothing of the latest press.
    const hasSent = hasSentSince(task, run)
    // However late it was sent, its site has the same time for a word.
    if (hasSent && !isOut) last = times + looks.unsaid
    isOut ||= hasSent
    // Many a page thanks first, and says a moment later what it depends on.
    if (hasSent && isTaken(task) && confirmationOn(task, run, now, step)) {
      if (said === now.text) return now
      said = now.text
    }
    if (run.refusedAfter !== undefined || times >= last) break
    if (times === 1) lvLine5(message, 'Waiting for the answer to appear…')
    if (times === looks.byItself && !isOut) await hearLastWord(job)
    await pause(looks.gap, run.stop.signal).catch(() => undefined)
    now = (await look(job)) ?? now
  }
  run.restedAfter = deeds
  return now
}
