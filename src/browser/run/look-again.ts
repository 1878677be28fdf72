import { myChrome } from '#browser/chrome/my-chrome'
import { isInUse } from '#browser/live/session'
import { lvAct102 } from '#browser/run/act'
import { readWaiting } from '#browser/run/ask-before-sending'
import { bearsOut } from '#browser/run/ask-model'
import { beginJob, type Job } from '#browser/run/one-run'
import { browserSays } from '#browser/says'
import { getSession } from '#browser/sessions'
import { askedWithoutCodes, withoutCodes } from '#browser/task/code-fields'
import { isLive } from '#browser/task/latest'
import { lvLine5 } from '#browser/task/narration'
import { wishIn } from '#browser/task/quotes'
import { quoted } from '#browser/task/reply'
import { chatOf, lvTaskSave5, newRun, type Snapshot } from '#browser/task/task-record'
import { formOf, formsOn, newsSince, withBehind, withoutFigures } from '#browser/task/what-was-seen'
import { lastTaken, saidTo, sentBy } from '#browser/task/what-was-sent'
import { lvTaskRecord78 } from '#browser/task-history'
import { markChatNew76 } from '#chats/lists/unseen'
import { messageKey } from '#chats/message'
import { postAssistant20 } from '#chats/post'
import type { Message } from '#core/records'
import { state } from '#core/state'
import { pause } from '#relay/deadline'
import { lvHost102 } from '#rules/pages/browser-address'
import { siteOf } from '#rules/pages/site-of'

/**
 * A card is declined, a permit refused and a lock jams when the page has thanked already, and its task is over. So the page of an order stays watched for
 * some minutes, also over a reload of the app, and where what the chat was told is no longer so, the chat is put right. Only a page that says something new
 * needs a model. In their own Chrome that ends as soon as the user does something there, or is at another site: they see it themselves then.
 */

declare module '#chats/browser-cards' {
  interface BrowserTask {
    /** As long as the page of its order is watched: since when, after how many looks, what it has said by the last of them, and whether it waits for the user. */
    watched?: { since: number; looks: number; text: string; site: string; isHeld?: boolean }
  }
}

/** In milliseconds, one after another. */
const waits = [6000, 12_000, 15_000, 25_000, 45_000, 75_000, 120_000]
/** By then a clock has gone on. */
const tick = 1100
const most = { text: 20_000, told: 3, sameShape: 2, questions: 3 }

export async function watchOrder(job: Job): Promise<void> {
  const { run } = job
  if (!run.seen || !hasOrdered(job)) return
  await watch(job, withBehind(run.seen.page), 0)
}

/** After a reload: what has changed meanwhile is told as well. */
export async function goOnWatching(message: Message): Promise<void> {
  const { lvTask: task } = message
  const chat = chatOf(message)
  if (!chat || !task?.watched) return
  // Nothing else may have asked for it since.
  if (task.mcMode19) myChrome.configure(state.myChromeExtId19)
  const job = beginJob(message, chat, newRun())
  const { text, looks } = task.watched
  const now = await readNow(job)
  if (!now) return endWatch(job)
  job.run.seen = { page: now, deeds: 0, steps: 0 }
  // Of a very long page nobody knows the end any more.
  const before = text.length < most.text ? { ...now, text, elements: [] } : now
  await watch(job, before, looks)
}

/** Also what no site has answered to. */
const hasOrdered = ({ task }: Job) =>
  lastTaken(task) !== undefined || sentBy(task).some(({ weight, status }) => weight === 'deed' && !status)

async function watch(job: Job, first: Snapshot, looks: number): Promise<void> {
  const { task, message } = job
  const since = Date.now()
  /** What has changed and meant nothing. */
  const idle: string[] = []
  /** What has come since somebody was asked last, and the page as it was then. */
  let news: string[] = []
  let read = first
  let before = first
  let told = 0
  /** True where it has meant nothing. */
  const tell = async (now: Snapshot) => {
    const isTold = await tellChange(job, now, news)
    // No model has answered: it is asked again at the next look.
    if (isTold === null) return false
    if (isTold) told += 1
    else idle.push(...news.map(shapeOf))
    news = []
    read = now
    return !isTold
  }
  /** Many a page shows something else each time. So after what meant nothing, two looks are read as one. */
  let mayWait = false
  for (const [at, wait] of waits.entries()) {
    if (at < looks) continue
    const text = read.text.slice(0, most.text)
    task.watched = { since, looks: at, text, site: siteOf(first.url), isHeld: Boolean(job.leftWaiting?.size) }
    lvTaskSave5(message)
    await pause(wait)
    // Another tab has taken it over.
    if (task.watched?.since !== since) return
    const now = await readNow(job)
    if (!now) break
    // It is just being loaded anew.
    if (!now.text) continue
    const more = (await newsFrom(job, before, now)).filter((line) => timesIn(idle, line) < most.sameShape)
    news = [...new Set([...news, ...more])]
    before = now
    if (news.length > 0 && !mayWait) mayWait = await tell(now)
    else mayWait = false
    if (told === most.told) break
  }
  if (news.length > 0) await tell(before)
  endWatch(job)
}

function endWatch({ task, message }: Job): void {
  delete task.watched
  lvTaskSave5(message)
}

const shapeOf = (line: string) => withoutFigures(formOf(line))
const timesIn = (shapes: readonly string[], line: string) => shapes.filter((one) => one === shapeOf(line)).length

/** Without the clocks that stand there. */
async function newsFrom(job: Job, before: Snapshot, now: Snapshot): Promise<string[]> {
  const news = newsSince(job.run, before, now)
  if (!news.some((line) => /\p{Nd}/u.test(line))) return news
  await pause(tick)
  const later = await snapshotOf(job)
  const forms = later ? formsOn(later) : formsOn(now)
  const hasGoneOn = (line: string) => !forms.includes(formOf(line)) && forms.map(withoutFigures).includes(shapeOf(line))
  return news.filter((line) => !hasGoneOn(line))
}

/** Null once the page has gone, or somebody else is at work there. */
async function readNow(job: Job): Promise<Snapshot | null> {
  const { task, message } = job
  const isGone = !isLive(task) || !chatOf(message) || getSession(task.sessionId!)?.state === 'closed'
  if (isGone || isInUse(task.sessionId!, message) || isTakenOver(job)) return null
  await letAsk(job)
  const now = await snapshotOf(job)
  return now && isTheirs(job, now) ? null : now
}

/** In the tab of their own Chrome they may be reading something else by now. */
const isTheirs = ({ task }: Job, { url, userAt = 0 }: Snapshot) =>
  task.mcMode19 === true && (userAt > (task.endedAt14 ?? 0) || siteOf(url) !== task.watched?.site)

/** A later task has been there since. */
const isTakenOver = ({ task }: Job) =>
  Object.values(state.chats).some(({ messages }) =>
    messages.some(({ lvTask: other }) => {
      const isThere = other !== task && other?.sessionId === task.sessionId
      return isThere && (other?.startedAt ?? 0) > (task.endedAt14 ?? 0)
    }),
  )

const snapshotOf = async ({ task, run }: Job): Promise<Snapshot | null> => {
  const read = await lvAct102(task, { action: 'snapshot' }).catch(() => null)
  return read && withBehind(withoutCodes(read.snapshot, run.codes))
}

/** Many a page asks its site how things stand. That waits until somebody has read it, and nobody is asked about it any more: what may be a deed stays there. */
async function letAsk(job: Job): Promise<void> {
  const { task, run } = job
  for (let times = 0; times < most.questions; times += 1) {
    const { state: page } = (await lvAct102(task, { action: 'waitready', timeoutMs: 1000 }).catch(() => null)) ?? {}
    run.pageState = page
    const held = page?.held?.find(({ id, entry, isAhead }) => !entry && !isAhead && !job.leftWaiting?.has(id))
    if (!held) return
    const reading = await readWaiting(job, askedWithoutCodes(held, run.codes))
    if (reading === 'look' || reading === 'seen')
      await lvAct102(task, { action: 'answer', held: held.id, say: reading }).catch(() => null)
    else job.leftWaiting = new Set(job.leftWaiting).add(held.id)
  }
}

/** True where the chat has heard of it. Null: nobody knows what it means. */
async function tellChange(job: Job, { url, behind }: Snapshot, news: string[]): Promise<boolean | null> {
  const { message, task } = job
  const order = sentBy(task).findLast(({ weight }) => weight === 'deed')
  const before = (order ? saidTo(order) : (lastTaken(task)?.says ?? [])).join(' ')
  const judged = await bearsOut(job, news.join('\n'), [
    `This says that it has failed, was declined or undone, or isn’t so after all: “${wishIn(task)}”`,
    `By this they get something else than they were told, or at another time, price or number, or have to do something more for it. That it merely goes on doesn’t count. They were told: “${before || wishIn(task)}”`,
  ])
  if (!judged) return null
  const [hasFailed, hasChanged] = judged
  const chat = chatOf(message)
  if (!chat || !(hasFailed || hasChanged)) return false
  const lines = await linesAbout(job, news)
  if (order) Object.assign(order, { shows: lines, ...(hasFailed && { isTaken: false }) })
  if (hasFailed) {
    Object.assign(task, { status: 'partly', isConfirmed: false })
    lvTaskRecord78({ id: messageKey(message), status: 'partly' })
  }
  const words = browserSays(task)
  const sayer = behind?.find(({ text }) => text.includes(lines[0]!))?.host ?? lvHost102(url)
  lvLine5(message, `Found: ${lines.join(' ')}`)
  lvTaskSave5(message)
  const changed = words('report.changed', { to: sayer, words: quoted(lines, words) })
  // “We add a treatment in 3 seconds” sounds as if it had come about.
  const told = job.leftWaiting?.size ? `${changed} ${words('report.heldBack')}` : changed
  await postAssistant20(chat, told, { ofTask: messageKey(message) })
  if (chat.id !== state.currentChatId) markChatNew76(chat.id)
  return true
}

/** Beside it the page may have shown a new advertisement. */
async function linesAbout(job: Job, news: string[]): Promise<string[]> {
  const claims = news.map((line) => `This is about “${wishIn(job.task)}”, and not about anything else: “${line}”`)
  const areSo = news.length > 1 ? await bearsOut(job, news.join('\n'), claims) : null
  const lines = news.filter((_, at) => areSo?.[at])
  return lines.length > 0 ? lines : news
}
