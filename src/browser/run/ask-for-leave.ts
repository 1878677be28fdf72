import { lvClose102 } from '#browser/live/open-page'
import { lv102 } from '#browser/live/record'
import { lvBrowserPerm107 } from '#browser/permissions'
import type { Consent } from '#browser/run/steps-that-need-a-yes'
import { type BrowserSays, browserSays, quotes, unquoted } from '#browser/says'
import { taskLine } from '#browser/task/line-words'
import { lvLine5 } from '#browser/task/narration'
import { wishIn } from '#browser/task/quotes'
import { chatOf, handTo, hasEndedElsewhere, lvTaskSave5, type Run } from '#browser/task/task-record'
import { isOfWish, isPersonal, placeInOrder } from '#browser/task/what-was-ordered'
import { bringForward } from '#browser/workspace/tabs'
import { askOnce74 } from '#chats/ask-once'
import { type BrowserTask, openQuestion } from '#chats/browser-cards'
import { messageKey } from '#chats/message'
import { pinBottomSettled } from '#chats/messages/scrolling'
import type { PictureBeside } from '#chats/picture-beside'
import { postAssistant20 } from '#chats/post'
import type { Message } from '#core/records'
import { isAnswering } from '#core/running'
import { state } from '#core/state'
import { matches, widths } from '#kit/screen-size'
import { pause } from '#relay/deadline'
import { literal } from '#rules/language/literal'
import { sumIn } from '#rules/money'
import { type BrowserAction, browserPermValue107 } from '#rules/pages/browser-permissions'
import type { Asked } from '#rules/wire/live-view-routes'
import { permsLoad6 } from '#tools/permission-store'

/** What the user has said yes and no to in this run. */
export interface Answers {
  yes: Set<string>
  no: Set<string>
  /** The kinds of things that were said yes to. */
  kinds: Set<string>
  /** Nobody has answered the latest question in time. */
  isSilent?: boolean
}

/**
 * Nothing goes on in the page until the user has answered. Null when they have said something else instead, which is
 * neither yes nor no and may well be meant for the task, or when they come back so late that all may have changed.
 */
export async function mayDo(
  message: Message,
  run: Run,
  answers: Answers,
  { question, name, kind = '', isForAll = false, otherwise, picture }: Consent,
): Promise<boolean | null> {
  if (answers.no.has(name)) return false
  if (answers.yes.has(name) || answers.yes.has(kind)) return true
  const words = browserSays(message.lvTask)
  const buttons = [
    { id: 'allow', label: words('question.yes') },
    { id: 'deny', label: words('question.no') },
    ...(answers.kinds.has(kind) ? [{ id: 'all', label: words('question.all') }] : []),
  ]
  let seen: Promise<PictureBeside | null> = Promise.resolve(null)
  const look = async () => {
    if (!picture) return
    seen = picture()
    // What comes later is shown then.
    await Promise.race([seen, pause(longestLook)])
  }
  const ask = async () => {
    const chat = chatOf(message)
    // It tells in the words of a page what that does.
    const asked = { kind: 'browser-step', text: question, buttons, outsideText: true, of: messageKey(message) } as const
    const answer = await askOnce74(chat, { ...asked, picture: seen })
    if (chat && answer === null) await untilAnswered(chat.id, run)
    return answer
  }
  const answer = await whileAsking(message, run, question, ask, look)
  if (run.stopped) return false
  answers.isSilent = answer === 'expired'
  if (answer === null || answer === 'expired') return null
  const isYes = answer === 'allow' || answer === 'all'
  if (!isYes) answers.no.add(name)
  else if (!kind) answers.yes.add(name)
  else answers[answer === 'all' || isForAll ? 'yes' : 'kinds'].add(kind)
  lvLine5(
    message,
    isYes
      ? 'You approved it — carrying on.'
      : (otherwise ?? 'You decided not to go ahead with that, so it wasn’t done.'),
  )
  return isYes
}

const betweenLooks = 1000
/** In milliseconds. No question waits longer for its picture. */
const longestLook = 300

async function untilAnswered(chatId: string, run: Run): Promise<void> {
  do await pause(betweenLooks, run.stop.signal).catch(() => undefined)
  while (isAnswering(chatId) && !run.stopped)
}

/** Whether the settings allow it, or else the user, who is asked in the chat of the task, unless they have ordered just that. */
export async function hasLeave(
  message: Message,
  run: Run,
  action: BrowserAction,
  host: string | null,
  ask: (words: BrowserSays) => string,
  isOrdered: () => Promise<boolean> = async () => false,
): Promise<boolean> {
  const rule = browserPermValue107(permsLoad6(), action, host)
  if (rule !== 'ask' || (await isOrdered())) return rule !== 'deny'
  const words = browserSays(message.lvTask)
  const question = ask(words)
  const answer = () => lvBrowserPerm107(action, host, chatOf(message), question, words, messageKey(message))
  return (await whileAsking(message, run, question, answer)) === true && !run.stopped
}

/** On a phone the browser lies over the chat, and nobody would see what is asked there. */
export function showChat(message: Message): void {
  if (lv102.taskMsg === message && !matches(`(min-width: ${widths.lists}px)`)) lvClose102()
}

/** What the card of a task asks is of no use where it has moved out of sight: then it's said once more, below the talk. */
export function showQuestion(message: Message, first: string = ''): void {
  bringForward(message)
  showChat(message)
  const chat = chatOf(message)
  const last = chat?.messages.findLast(({ hidden71 }) => !hidden71)
  const { lvTask: task } = message
  const question = task && taskLine(task, task.lines?.at(-1) ?? '')
  // A page may have had it asked, with a link in it.
  const site = openQuestion(message)?.site
  if (chat && question && last && messageKey(last) !== messageKey(message))
    void postAssistant20(chat, [site, `${first}${literal(question)}`].filter(Boolean).join(': '))
  showButtons(message)
}

/** They stand at the end of its card, which has grown since the user's message went to the top. */
export function showButtons(message: Message): void {
  if (chatOf(message)?.id === state.currentChatId) pinBottomSettled()
}

/** The last question of each chat's tasks. The next one waits for its answer, or a "yes" could be for either. */
const questions = new Map<string, Promise<unknown>>()

/** Null when the task was stopped before it could ask. */
function whileAsking<Answer>(
  message: Message,
  run: Run,
  question: string,
  ask: () => Promise<Answer>,
  getReady: () => Promise<void> = async () => undefined,
): Promise<Answer | null> {
  const chatId = chatOf(message)?.id ?? ''
  const before = questions.get(chatId) ?? Promise.resolve()
  const mine = before.then(getReady).then(() => (run.stopped ? null : askNow(message, run, question, ask)))
  questions.set(
    chatId,
    mine.catch(() => undefined),
  )
  return mine
}

/** The page stands still meanwhile, and the card says for what. */
async function askNow<Answer>(
  message: Message,
  run: Run,
  question: string,
  ask: () => Promise<Answer>,
): Promise<Answer> {
  const task = message.lvTask!
  run.question = question
  Object.assign(task, { status: 'needs-you', wallKind77: 'question' })
  handTo(run, 'paused')
  lvLine5(message, 'I have a question for you in the chat.')
  bringForward(message)
  showChat(message)
  const answering = ask()
  showButtons(message)
  const answer = await answering
  run.question = ''
  if (hasEndedElsewhere(task, run)) return answer
  Object.assign(task, { status: 'working', wallKind77: '' })
  // Meanwhile the user may have taken the page.
  if (run.owner === 'paused') handTo(run, 'ai')
  lvTaskSave5(message)
  return answer
}

/** "“Send” sends this to shop.example: shall I go ahead?", with what goes out below it, in the words of its page, and then what we have to say of that. */
export function deedQuestion(
  says: BrowserSays,
  { lines, ...asked }: Asked,
  notes: readonly string[] = [],
  task: BrowserTask = {},
): string {
  // Of a button called "[Go on](x 'for 49 euros')", Markdown would show two words.
  const label = literal(unquoted(asked.label))
  const told = quotes(asOneTells(lines.map(asCalled), task), says)
  return [says('question.deed', { ...asked, label }), ...told, ...notes].join('\n- ')
}

/** “ctl00$main$btnRenew: Renew” of an old site is “Renew” to whoever reads it, and “ctl00$main$txtGuests: 4” “Guests: 4”. */
function asCalled(line: string): string {
  const plainly = line.replace(/(?:\b[a-z]\w*\$)+(?:[a-z]{2,3}(?=[A-Z]))?([A-Za-z]\w*)/g, (_, name: string) =>
    name.replace(/(?<=\p{Ll})(?=\p{Lu}|\d)/gu, ' '),
  )
  return plainly === line ? line : plainly.replace(/^__\w+: /, '').replace(/^(.+): \1$/, '$1')
}

/**
 * First the thing that was wished for, its day and its hour, as one tells it. Of ten lines nobody reads the seventh: what it costs comes right behind, and
 * what was filled in for the user is one line. Last comes what isn't ordered.
 */
function asOneTells(lines: readonly string[], task: BrowserTask): string[] {
  const { filled = [] } = task
  const isLeftOut = (line: string) => line.startsWith('☐ ')
  const isPriced = (line: string) => sumIn(line) !== '' && !isLeftOut(line)
  const isFilledIn = (line: string) =>
    !isPriced(line) && line.length <= longestField && filled.some(([, text]) => text && line.endsWith(`: ${text}`))
  const wish = wishIn(task)
  const wished = lines
    .filter((line) => !isPersonal(line, wish) && isOfWish(line, wish) && !isLeftOut(line))
    .toSorted((one, other) => placeInOrder(one) - placeInOrder(other))
    .slice(0, mostWished)
  const others = lines.filter((line) => !wished.includes(line))
  const fields = others.filter(isFilledIn).join(' · ')
  const left = others.filter((line) => !isPriced(line) && !isFilledIn(line))
  return [...wished, ...others.filter(isPriced), fields, ...left].filter(Boolean)
}
const longestField = 80
const mostWished = 3
