import { codeOf, whyOf } from '#browser/live/worker'
import { lvAct102 } from '#browser/run/act'
import { isMute, isOnlyPart } from '#browser/run/also-agreed'
import { mayDo } from '#browser/run/ask-for-leave'
import { isOnlySecond } from '#browser/run/ask-model'
import { pageNow } from '#browser/run/changed-since-asked'
import { type Heard, hearUser } from '#browser/run/hear-user'
import { noteDone, noteNo, urlNow } from '#browser/run/notebook'
import type { Job } from '#browser/run/one-run'
import { type Reading, readHeld } from '#browser/run/second-look'
import { refusalOf, tellItIsNotAllowed, tellItWasRefused, tellPlanner } from '#browser/run/tell-planner'
import { givesThemAway, noteGiven } from '#browser/run/told-on-the-way'
import { noteSent, untilTaken } from '#browser/run/what-has-left'
import { nameBeside } from '#browser/run/what-was-agreed'
import { browserSays, quotes } from '#browser/says'
import { askedWithoutCodes } from '#browser/task/code-fields'
import { lvLine5, whileRead } from '#browser/task/narration'
import { lvTaskSave5, type Sent } from '#browser/task/task-record'
import { lvRememberSnap21, noteRefusal, noteYes } from '#browser/task/what-was-seen'
import { plansDeed, saidTo, waysTo } from '#browser/task/what-was-sent'
import { literal } from '#rules/language/literal'
import { setOn } from '#rules/pages/set-choices'
import { cut, oneLine } from '#rules/text'
import type { HeldSending } from '#rules/wire/live-view-routes'
import { untrusted } from '#rules/wire/model-calls'
import { accountKey } from '#tools/login-rules'
import { permsLoad6 } from '#tools/permission-store'

/**
 * The browser holds back all that a page wants to send after a press of the assistant. Here each such thing gets its answer:
 *
 * 1. `answerHeld` takes one after another, until nothing is held any more.
 * 2. `decide` says what becomes of it: a model reads whether it is harmless (`readWaiting`), and if not, the user is asked (`hearUser`).
 * 3. `answerSending` passes that on to the browser, which lets it out or drops it, and notes what has come of it.
 *
 * It runs after each press and whenever the page is looked at, since some pages send only after a while. False when something was refused, the user
 * has said something else, or the page has gone: then the plan no longer holds.
 */
export async function answerHeld(job: Job): Promise<boolean> {
  const { run } = job
  let mayGoOn = true
  for (;;) {
    noteSent(job)
    const first = run.pageState?.held?.[0]
    if (!first || run.stopped) return mayGoOn
    const held = askedWithoutCodes(first, run.codes)
    const outcome = held.entry ? await answerEntry(job, held, held.entry) : await answerSending(job, held)
    if (outcome === 'gone') return false
    if (outcome === 'refused') mayGoOn = false
  }
}

/** “gone”: the task was stopped, or its page doesn't answer any more. */
type Outcome = 'answered' | 'refused' | 'gone'

/** Nothing is sent, but the site `entry` would learn who the user is. */
async function answerEntry(job: Job, held: HeldSending, entry: string): Promise<Outcome> {
  const say = (await mayEnter(job, held, entry)) ? 'yes' : 'no'
  return !job.run.stopped && (await passOn(job, held, say)) ? 'answered' : 'gone'
}

/** What the browser is told about something that it holds. `BrowserAct` says what comes of each. */
type Say = 'yes' | 'no' | 'later' | 'look' | 'seen' | 'pass'

const passOn = ({ task }: Job, { id }: HeldSending, say: Say) =>
  lvAct102(task, { action: 'answer', held: id, say }).catch(() => null)

async function answerSending(job: Job, held: HeldSending): Promise<Outcome> {
  const { task, run } = job
  // After a reload the page hasn't been read yet, and what it says after a yes would not be told from what stood there before.
  if (!run.seen) await rememberPage(job)
  const decision = await decide(job, held)
  if (run.stopped) return 'gone'
  // Nobody has said no, so the page may ask for the same again once a model answers.
  if (decision === 'unread') return (await passOn(job, held, 'later')) ? 'answered' : 'gone'
  const isRefused = decision === 'no' || decision === 'later'
  if (decision === 'yes') await noteAgreement(job, held)
  if (isRefused) await noteHeldBack(job, held)
  const where = urlNow(job)
  const answered = await lvAct102(task, { action: 'answer', held: held.id, say: decision }).catch((error) => {
    // A press that was asked about before it was made (`isAhead`) is made only now, and its control may have gone.
    if (codeOf(error) === 'ELEMENT') notePressFailed(job, held.label, whyOf(error))
    return null
  })
  if (!answered) {
    // The page has ended while the user was asked. Whoever looks at it next finds out.
    run.pageState = undefined
    return 'gone'
  }
  await noteWhatCame(job, held, decision, answered.came, where)
  return isRefused ? 'refused' : 'answered'
}

async function rememberPage(job: Job): Promise<void> {
  const page = await pageNow(job)
  if (page) lvRememberSnap21(job.task, page, job.run)
}

/** The user has said yes. From now on the page may be left at any moment, so all is saved before it is let out. */
async function noteAgreement(job: Job, held: HeldSending): Promise<void> {
  const { message, task, run } = job
  // What the page shows already can't be what its site answers.
  const page = held.isMore ? null : await pageNow(job)
  if (page) noteYes(run, page)
  // What else is ordered there later comes with none of it.
  run.setAgreed = [...(run.setAgreed ?? []), ...(run.setBefore ?? []), ...(page ? setOn(page) : [])]
  delete run.setBefore
  if (!held.isAhead) task.unclear = [...(task.unclear ?? []), held.id]
  lvTaskSave5(message)
}

/** What the page has shown since the press isn't true then: many a page says “Thank you” before anything has left it. */
async function noteHeldBack(job: Job, held: HeldSending): Promise<void> {
  const { task, run } = job
  // `noteRefusal` has to know whether the latest control is still there, or where the page has led.
  if (held.either || held.isByPage || /^(?:open|scroll)$/.test(held.asked?.way ?? '')) await rememberPage(job)
  if (!isOnlyTold(job, held)) noteRefusal(task, run, held.either ?? [held.label], held)
}

/** The task only reads, and has done so: held back was only who the user is. */
const isOnlyTold = ({ task, givenAway }: Job, { id, isGivenAway }: HeldSending) =>
  (Boolean(isGivenAway) || givenAway === id) && !plansDeed(task)

function notePressFailed(job: Job, label: string, why: string): void {
  lvLine5(job.message, `That didn't work: ${why}`)
  tellPlanner(job, `Failed: press “${cut(oneLine(label), 60)}”: ${why}`)
}

async function noteWhatCame(
  job: Job,
  held: HeldSending,
  decision: Say,
  came: 'out' | 'again' | 'dropped',
  where: string,
): Promise<void> {
  const { task } = job
  if (came === 'out') job.letOut = (job.letOut ?? 0) + 1
  if (came === 'out') noteGiven(job, held, decision === 'yes')
  // With `changes` the same press was only read once more.
  if (decision === 'yes' && held.mayHangUp) task.hasSaidMore = true
  if (decision === 'no' && !held.isAhead && !held.isGivenAway) {
    noteNo(task, held)
    job.refusedAt = where
  }
  // What its page sends from now on belongs to that.
  if (decision === 'yes' && !held.isGivenAway) delete job.refusedAt
  if (came === 'out' && held.isAhead && !held.changes) noteDone(task, held, where, decision === 'yes')
  // The page had given up waiting. If this fails, the next plan presses it, and the yes still holds.
  if (came === 'again') await job.pressAgain?.().catch(() => undefined)
  await untilTaken(job)
  // The user has used the page themselves meanwhile, and knows whether it is done.
  if (decision === 'yes' && came === 'dropped') task.unclear = task.unclear?.filter((one) => one !== held.id)
}

/** “unread”: no model has answered, and the user needn't be asked for what a page does by itself. */
async function decide(job: Job, held: HeldSending): Promise<Say | 'unread'> {
  if (held.before === 'denied') {
    tellItWasRefused(job)
    return 'no'
  }
  const isGiven = await whileRead(job.message, givesThemAway(job, held))
  if (isGiven) job.givenAway = held.id
  const reading = isGiven ? 'deed' : await readWaiting(job, held)
  if (reading !== 'deed' && reading !== 'unknown') return reading
  if (reading === 'unknown' && held.isByPage && held.isShown) return 'unread'
  // The page goes on from there with what they have refused.
  if (held.isByPage && !held.isGivenAway && job.refusedAt === urlNow(job)) {
    tellItWasRefused(job)
    return 'no'
  }
  job.toldLast = undefined
  const heard = await hearUser(job, held, reading)
  return job.run.stopped ? 'no' : sayAsHeard(job, held, heard)
}

/** Notes for the planner and for the report what the user has said. */
async function sayAsHeard(job: Job, held: HeldSending, { may, risenTo }: Heard): Promise<'yes' | 'no' | 'later'> {
  const { question, asked, label, either } = held
  const { task } = job
  const name = nameInReport(job, held)
  if (risenTo) {
    Object.assign(task, { risen: { what: name, price: risenTo }, declined: [...(task.declined ?? []), name] })
    job.isOver = true
    return 'later'
  }
  const press = label ? `press “${cut(oneLine(label), 60)}”` : 'send that'
  // One of the two presses has nothing to do with it, and may be done again.
  const what = either ? `send what came of “${label}”` : press
  if (may) {
    if (task.invalidCompletionReason14 === refusalOf(what)) task.invalidCompletionReason14 = ''
    if (task.stayed === label) delete task.stayed
    return 'yes'
  }
  if (may === false && asked && isOnlyTold(job, held)) {
    tellPlanner(
      job,
      `The user wants ${asked.to} to hear nothing of them. What the page itself has found holds all the same.`,
    )
    // What was pressed has nothing to do with what the site would have heard of them by it.
    if (job.givenAway !== held.id) task.declined = [...(task.declined ?? []), name]
  } else {
    await noteWaysTo(job, held)
    tellItIsNotAllowed(job, may, what, name || question)
  }
  return may === null ? 'later' : 'no'
}

/** Who says no to the payment may have booked all the same, by the “Next” before it: then the report has to tell it. */
async function noteWaysTo(job: Job, refused: HeldSending): Promise<void> {
  const ways = waysTo(refused, job.task)
  if (ways.length === 0) return
  const isLeft = !(await whileRead(job.message, isOnlySecond(job, isOver(ways, refused))))
  for (const one of ways) Object.assign(one, isLeft ? { outcome: 'done' } : { hasLedToNo: true })
}

const isOver = (ways: readonly Sent[], refused: HeldSending) => `This was done for a user in a web page:
${untrusted(ways.map(({ question, label }) => question || label).join('\n'), 'page')}
That was sent, and its site says now:
${untrusted(ways.flatMap(saidTo).join('\n'), 'page')}
There they have said no to “${cut(oneLine(refused.label), 60)}”, so that was never sent.
First: have they ordered, booked or reserved something by the first one all the same, or do they owe something for it?
Second: was it only a step to what they have refused, so that nothing holds now?
Answer with two words, “yes no” or “no yes”. In doubt, “yes no”.`

/** A press by its label. What was opened, typed or scrolled has none, and its first line may be the heading of the page. */
function nameInReport({ task, toldLast }: Job, { label, asked }: HeldSending): string {
  if (label) return nameBeside(label, asked && { ...asked, lines: toldLast ?? asked.lines }, task.sent, plansDeed(task))
  if (asked?.way === 'scroll') return browserSays(task)('report.readOn')
  const address = asked?.way === 'open' && (asked.lines.find((line) => line.startsWith(asked.to)) || asked.to)
  // Many a form is saved with each field, and its site has the others already.
  const [, text = ''] = (asked?.way === 'typing' && task.filled?.at(-1)) || []
  const typed = text && asked?.lines.findLast((line) => line.endsWith(`: ${text}`))
  return address || typed || (asked?.lines[0] ?? '')
}

/**
 * What a model reads in something that is held. Only where this gives “deed” or “unknown” does it need the user: all else is a mere look, or a part of what
 * they have agreed to.
 */
export async function readWaiting(job: Job, held: HeldSending): Promise<Reading | 'yes'> {
  const { message, task } = job
  const { asked, clue } = held
  if (held.isMore) {
    // The question before this one has told more than stands at the control.
    const told = asked && { ...asked, lines: job.toldLast ?? asked.lines }
    if (!told || !(await isOnlyPart(job, told, clue, held.hasBegun))) return 'deed'
    const isSentToSite = /^Sent: (?!GET )/m.test(clue ?? '') && !isMute(clue)
    return isSentToSite ? 'yes' : 'look'
  }
  if (held.isGivenAway === 'perhaps') {
    const typed = (task.filled ?? []).map((pair) => pair.join(': '))
    if (!(await whileRead(message, isOnlySecond(job, isOnlySearched(typed))))) return 'deed'
  }
  return whileRead(message, readHeld(job, held))
}

const isOnlySearched = (
  typed: readonly string[],
) => `Somebody has typed this in a web page, and another company is to hear it:
${untrusted(typed.join('\n'), 'page')}
First: does any of it say who somebody is, where they live, or where they want to be met?
Second: is all of it only what they look for there, such as a thing, a place to see or how many?
Answer with two words, “yes no” or “no yes”. In doubt, “yes no”.`

/** Whether a site that an order leads on to, or a link back from there, may know who the user is. */
async function mayEnter(job: Job, { label, isWayBack }: HeldSending, entry: string): Promise<boolean> {
  const { message, task, run, answers } = job
  if (permsLoad6().rules[accountKey(entry)] === 'never') return false
  if (isWayBack && (await whileRead(message, isOnlySecond(job, isMereWayBack(entry))))) return true
  const words = browserSays(task)
  const asked = words('account.binds', { host: literal(entry) })
  // A page may lead on as it opens, without any press.
  const question = [asked, ...quotes([label || entry], words)].join('\n- ')
  return (await mayDo(message, run, answers, { question, name: asked })) === true
}

const isMereWayBack = (
  address: string,
) => `Somebody has just paid for what they have ordered, and is led back to this address of the shop:
${untrusted(address, 'page')}
First: do its words, in whatever language, say that something else is ordered, booked, joined, renewed, changed or given up there?
Second: is it only a page of the shop, or one that thanks for the order or shows how it stands?
Answer with two words, “yes no” or “no yes”. In doubt, “yes no”.`
