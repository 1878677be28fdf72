import { watchTaskCard } from '#browser/compact-card'
import { isForUser } from '#browser/errands'
import { lvProfile77, savedProfile } from '#browser/live/open-page'
import { isKeptFromRunning, lvBrowserPerm107 } from '#browser/permissions'
import { lvRunTask5 } from '#browser/run/stages'
import { browserSays } from '#browser/says'
import { lvAskWaitForChat76 } from '#browser/task/latest'
import { lvLine5 } from '#browser/task/narration'
import { lvReportResult14 } from '#browser/task/report'
import {
  chatOf,
  enterTask,
  invalidateLiveviewTask20,
  lvStatusFinish30,
  lvStatusRestart30,
  lvTaskSave5,
  newRun,
} from '#browser/task/task-record'
import { allTaken, lastTaken, wantsDeed } from '#browser/task/what-was-sent'
import { newJobId107 } from '#browser/task/who-began'
import { lvTaskRecord78 } from '#browser/task-history'
import type { BrowserTask } from '#chats/browser-cards'
import { sitesOfOthers } from '#chats/known-addresses'
import { messageKey } from '#chats/message'
import { withoutSecrets } from '#chats/writing/secrets.soon'
import { isStop } from '#core/guard'
import type { Chat, Message } from '#core/records'
import { writtenTongue } from '#core/says'
import { state } from '#core/state'
import { bare } from '#rules/asks/order-words'
import { lvHost102, lvNormUrl102 } from '#rules/pages/browser-address'
import { profileSaid } from '#rules/pages/browser-profiles'
import { displayTitle107 } from '#rules/pages/browser-titles'
import { sitesIn } from '#rules/safety/reach'
import { cut } from '#rules/text'
import { gateOpen20 } from '#tools/may-run'

interface Options {
  /** Where the message stands, whatever the user looks at meanwhile. */
  chat: Chat
  /** No address was named: this one was chosen. */
  fallbackStart?: boolean
  browserChoice?: 'mychrome' | 'cloud'
  /** Why the browser is asked, as the card tells it first. */
  because?: string
  /** It's about the price of a product, or whether it can be had. */
  liveCheck?: boolean
  /** Whose sign-ins its page has, as the user has named them. */
  profile?: string
  /** It is to be done in the page that is open, and no other was named. */
  isHere?: boolean
  /** "Try again": what the chat's last task has ordered already is not ordered once more. */
  isAgain?: boolean
  /** A routine wants it, and the user may be away. */
  origin?: 'scheduled'
}

/**
 * Does in the browser what the user has asked for. The message in the chat becomes the card of the task at once; the
 * run goes on by itself, and tells there how it ends.
 */
export async function lvStartTask5(
  addresses: string | readonly string[],
  message: Message,
  asked: string,
  options: Options,
): Promise<void> {
  const { chat, profile } = options
  // Planners would look for that profile on the page.
  const wish = profile ? profileSaid(asked, state.browserProfiles107)?.rest : ''
  const instruction = withoutSecrets(wish || asked)
  const isTold = chat.messages.some(({ role }) => role === 'user')
  const tongue = writtenTongue(isTold ? chat : instruction)
  const words = browserSays({ tongue })
  const refuse = (why: string) => {
    delete message.lvTask
    message.content = why
    lvTaskSave5(message)
  }
  const named = [addresses].flat().flatMap((address) => lvNormUrl102(address) || [])
  const allowed = named.filter((address) => gateOpen20(address).decision !== 'BLOCK')
  const [url] = allowed
  if (!url) return refuse(words('addressRefused'))
  const asking = lvAskWaitForChat76(chat.id)
  // The answer would be taken for that of the new one.
  if (asking) {
    const question = cut(asking.ask76!.question, 200)
    return refuse(words('asksFirst', { host: asking.lvTask?.host ?? '', question }))
  }

  const host = lvHost102(url)
  message.content = ''
  const task: BrowserTask = {
    ...newTask(message, instruction, allowed, options),
    ...{ url, host, tongue, failedUrls170: named.filter((address) => !allowed.includes(address)) },
  }
  message.lvTask = task
  lvTaskSave5(message)
  const { gen32 } = task
  const isAllowed =
    isKeptFromRunning(task) ||
    (await lvBrowserPerm107('visit', host, chat, words('question.visit', { host }), words, messageKey(message)))
  // Stopped while the question stood there, which takes it back.
  if (message.lvTask?.ended || message.lvTask?.gen32 !== gen32) return
  if (!isAllowed) return refuse(words('visitRefused', { host }))
  runTask(message)
}

function newTask(
  message: Message,
  instruction: string,
  addresses: string[],
  { chat, fallbackStart = false, browserChoice, because, liveCheck, origin, profile, isAgain, isHere }: Options,
): BrowserTask {
  const { profile107, line } = profileFor(profile)
  const sites = addresses.map(lvHost102)
  const strangers = sitesOfOthers([...(fallbackStart ? [] : sites), ...sitesIn(instruction)], chat)
  const before = isAgain ? chat.messages.findLast((other) => other !== message && other.lvTask?.jobId107) : undefined
  return {
    status: 'working',
    urls170: addresses,
    instruction: cut(instruction, 300),
    startPage143: fallbackStart,
    goals: [],
    lines: [because, line, 'Opening the browser…'].filter((line) => line !== undefined),
    sessionId: null,
    startedAt: Date.now(),
    origin107: origin ?? 'user',
    jobId107: newJobId107(),
    displayTitle107: displayTitle107(instruction),
    browserChoice19: browserChoice ?? null,
    ...(liveCheck && { liveCheck106: true }),
    ...(strangers.length > 0 && { strangers }),
    ...takenAlready(before?.lvTask, chat, sites[0] ?? '', instruction),
    ...(profile107 && { profile107 }),
    ...(isForUser(instruction) && { isForUser: true as const }),
    ...(isHere && { isHere }),
  }
}

/** What the site has taken of the task that is tried again, or else of the same order. */
function takenAlready(
  before: BrowserTask | undefined,
  chat: Chat,
  host: string,
  instruction: string,
): Pick<BrowserTask, 'takenBefore' | 'doneBefore'> {
  const takenBefore = before ? allTaken(before) : []
  const doneBefore = before ? undefined : sameOrder(chat, host, instruction)
  return { ...(takenBefore.length > 0 && { takenBefore }), ...(doneBefore && { doneBefore }) }
}

/** What came of it the last time that the user gave this order here, if the site took it. */
function sameOrder({ messages }: Chat, host: string, instruction: string): BrowserTask['doneBefore'] {
  const order = bare(cut(instruction, 300))
  const { lvTask: task } =
    messages.findLast(({ lvTask }) => lvTask?.host === host && bare(lvTask.instruction ?? '') === order) ?? {}
  const last = task && wantsDeed(task) ? lastTaken(task) : undefined
  // An order that has found itself done already says nothing new.
  if (!task || !last) return task?.doneBefore
  return { at: task.endedAt14 ?? task.startedAt ?? 0, ...last }
}

/** One that was named and isn't there is told of: the page would have other sign-ins than the user thinks. */
function profileFor(named = ''): { profile107?: string; line?: string } {
  if (!named.trim()) return {}
  const profile107 = savedProfile(named)
  if (profile107) return { profile107 }
  const line = `I don't have a browser profile called "${cut(named.trim(), 32)}" saved — using "${lvProfile77()}" instead. Add it in Settings under Browser if you want it.`
  return { line }
}

/** Also for a task that was under way when the page was loaded anew: what is done stays done. */
export function runTask(message: Message): void {
  const task = message.lvTask!
  const run = newRun()
  Object.assign(task, { status: 'working', wallKind77: '' })
  lvStatusRestart30(task)
  watchTaskCard()
  enterTask(message, run)
  const { url, jobId107, displayTitle107: title } = task
  const entry = { id: messageKey(message), url, jobId107, displayTitle107: title, title, status: 'working' } as const
  lvTaskRecord78(entry, chatOf(message))
  lvTaskSave5(message)
  void lvRunTask5(message, run).catch((error) => (run.stopped || isStop(error) ? undefined : crashed(message, error)))
}

async function crashed(message: Message, error: unknown): Promise<void> {
  console.warn('[Vexora] A task in the browser failed:', error)
  Object.assign(message.lvTask!, { status: 'failed', failReason: 'crashed' })
  lvLine5(message, 'The browser task stopped unexpectedly — nothing after this point ran.')
  lvStatusFinish30(message.lvTask!)
  await lvReportResult14(message)
  invalidateLiveviewTask20(message)
  lvTaskSave5(message)
}
