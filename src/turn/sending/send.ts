import { signInWaitIn, taskAtWork } from '#browser/task/latest'
import { cancelPendingAsks74, isAsking } from '#chats/ask-once'
import { nameByMessage } from '#chats/lists/titles'
import { turnAlreadyReplied81 } from '#chats/messages/is-answered'
import { readableNow } from '#chats/messages/latest-answer'
import { typedText } from '#chats/writing/composer'
import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { newestGeneration } from '#core/running'
import { soon } from '#core/soon'
import { state } from '#core/state'
import { save } from '#core/storage'
import { isAnsweredElsewhere } from '#core/tabs'
import { attachedFiles, clearAttachments } from '#files/attachment'
import { isProven, shouldQueue } from '#relay/connection'
import { _readQueue, isQueued, queueMessage } from '#relay/offline-queue'
import { pendingTurn177 } from '#render/failure-answers'
import { isAtNode86 } from '#schedule/pending-jobs'
import { lastUserMessage20, leaveQueue } from '#talk/send-label'
import type { Order } from '#talk/turn-record'
import { addChat } from '#turn/first-chat'
import { isGesture } from '#turn/of-user'
import { disambiguatePaste105 } from '#turn/others/what-is-pasted'
import { runTurn } from '#turn/run-stages'
import { emptyComposer } from '#turn/sending/empty-composer'
import { letWait, mustWait } from '#turn/sending/sent-during-answer'
import { writeMessage } from '#turn/sending/write-message'
import { stopTurn } from '#turn/stop'
import { restOfDictation } from '#voice/dictation/now'

/** Finds the passwords in a message: without it, none enters a chat. */
const secrets = soon(() => import('#chats/writing/secrets.soon'))

/**
 * Asked for along with the page itself, so that a connection that is lost right after the first screen has come doesn't keep
 * anybody from sending a message.
 */
export function readyToSend(): void {
  // What hasn't come is asked for again with the message.
  void secrets.come().catch(() => undefined)
}

/** Sends what stands in the composer. Nobody needs to wait for it. */
export function send(): Promise<void> {
  const rest = restOfDictation() ?? (secrets.now ? null : secrets.come().then(() => true))
  const chatId = state.currentChatId
  // Whoever has gone to another chat meanwhile finds it all there as a draft.
  if (rest === null) return sendWritten()
  return rest.then((isThere) => (isThere && chatId === state.currentChatId ? sendWritten() : undefined))
}

function sendWritten(): Promise<void> {
  const order = {
    text: typedText(),
    whose: 'typed' as const,
    files: [...attachedFiles],
    fresh: true,
    fromComposer: true,
    chatId: state.currentChatId,
  }
  return start(order)
}

/** Sends a text that was chosen or typed elsewhere; what stands in the composer stays there. */
export function sendText(text: string, chatId: string | null = state.currentChatId): Promise<void> {
  return start({ text: text.trim(), whose: 'typed', files: [], fresh: true, chatId })
}

/** What was said in a call. Files that wait in the composer go along, and its text stays. */
export function sendSpoken(text: string): Promise<void> {
  const files = [...attachedFiles]
  clearAttachments()
  return start({ text, whose: 'typed', files, fresh: true, chatId: state.currentChatId })
}

/** True when the message has been taken, and becomes no turn now. */
type Gate = (order: Order, chat: Chat | undefined) => boolean | Promise<boolean>

/** What a message passes before it is a turn, from top to bottom. */
const gates: readonly Gate[] = [answerQuestion, waitForAnswer, settlePaste, endFormer, waitForConnection]

/**
 * The one way into a turn. A turn that answers a stored message, and the first one of a new chat, is registered
 * as running when this returns: whoever takes up interrupted turns looks there right after the call.
 */
export async function start(order: Order): Promise<void> {
  if (!order.text && order.files.length === 0) return
  const { mendedAfter, withoutConfided } = secrets.now ?? (await secrets.come())
  const chat = chatOf(order)
  // An app that is being built may need the password that it is to ask for.
  if (!chat?.build) {
    const { content: before = '' } = chat?.messages.findLast(({ role }) => role === 'user') ?? {}
    const mended = mendedAfter(before, order.text)
    const anew = 'then' in mended ? await mended.catch(() => []) : mended
    order.text = withoutConfided(order.text, chat ? signInWaitIn(chat.id) !== null : false, anew)
  }
  // What was to go on by itself has nowhere to go when its chat has been deleted.
  if (!order.fresh && !chat) return
  for (const gate of gates) {
    const isTaken = gate(order, chat)
    if (isTaken instanceof Promise ? await isTaken : isTaken) return
  }
  await runTurn(order)
}

/** What is typed below a question with buttons may be the answer. */
function answerQuestion(order: Order, chat?: Chat): boolean | Promise<boolean> {
  const { fromComposer, files, text } = order
  if (!fromComposer || !chat || files.length > 0 || !isAsking(chat.id)) return false
  return readAnswer(chat.id, text).then((answer) => {
    if (answer === true) emptyComposer(chat)
    order.isThanks = answer === 'thanks'
    return answer === true || answer === 'unread'
  })
}

/** Most chats ask nothing, so the start does without what reads answers. */
async function readAnswer(chatId: string, text: string): Promise<boolean | 'thanks' | 'unread'> {
  const reader = await guard('Loading what reads answers', () => import('#chats/answer-in-words'), null)
  return reader?.answerInWords(chatId, text) ?? false
}

/** While an answer is being written, the next message waits, or stops it. */
function waitForAnswer(order: Order, chat?: Chat): boolean | Promise<boolean> {
  if (!order.fresh || !chat || order.isNext || !mustWait(chat)) return false
  if (!order.isThanks) cancelPendingAsks74(chat.id)
  if (order.fromComposer) emptyComposer(chat)
  return whatStops(order, chat).then(async (what) => {
    if (what === 'nothing') await letWait(chat, order)
    else await stopTurn(chat.id)
    // What stops the task in the browser is said to that, and answered.
    order.fromComposer = false
    return what !== 'task'
  })
}

/** Said while an answer is being written, a bare "stop" means that answer. "Stop the browser" can't wait for it. */
async function whatStops({ text, files }: Order, { id }: Chat): Promise<'answer' | 'task' | 'nothing'> {
  if (files.length > 0 || text.length > 80) return 'nothing'
  const look = async () => {
    if (text.length <= 20 && (await import('#wishes/answers')).saysOnly(text, 'stop')) return 'answer'
    return taskAtWork(id) && (await import('#browser/stop-orders')).stopsTask(text) ? 'task' : 'nothing'
  }
  return guard('Looking for a stop', look, 'nothing')
}

function chatOf({ chatId }: Order): Chat | undefined {
  return chatId ? state.chats[chatId] : undefined
}

/** A long paste may belong to another piece of work, which is asked first. */
function settlePaste(order: Order, chat?: Chat): boolean | Promise<boolean> {
  return order.fresh && chat ? isHeld(order, chat) : false
}

async function isHeld(order: Order, chat: Chat): Promise<boolean> {
  const answer = await disambiguatePaste105(chat, order.text, order.files, order.whose)
  if (answer.action === 'hold') return true
  if (answer.action === 'resume') {
    // It still stands in the composer as well, unless something else has been typed since.
    const fromComposer = order.fromComposer || typedText() === answer.text
    Object.assign(order, { text: answer.text, whose: answer.whose, files: answer.files, fromComposer })
  }
  if (answer.restate) {
    chat.pendingRestate105 = answer.restate
    if (answer.thread) chat.pendingThread105 = answer.thread.id
  }
  return false
}

/** Whoever goes on has left the questions that wait, and what was cut off. */
function endFormer({ fresh, isThanks }: Order, chat?: Chat): boolean {
  if (!chat) return false
  if (!isThanks) guard('Ending questions that wait in the chat', () => cancelPendingAsks74(chat.id), undefined)
  if (fresh && !newestGeneration(chat.id)) supersede(chat)
  return false
}

/** A new message takes the place of one that was cut off, also where a node was to answer it. */
function supersede(chat: Chat): void {
  const message = lastUserMessage20(chat)
  if (isAnsweredElsewhere(message?.id20) || keepsItsTurn(chat, message)) return
  if (chat.pendingGen57 || message?.queueId20 || message?.sendState20 === 'sending') {
    delete chat.pendingGen57
    leaveQueue(message)
    if (message?.sendState20 === 'sending') delete message.sendState20
    save(chat)
  }
  if (message?.id20) void late.cancelNodeTurn86?.(chat.id, message.id20)?.catch(() => undefined)
}

/** Whoever writes three messages on a train wants three answers. What was cut off there gets in line before the next. */
function keepsItsTurn(chat: Chat, message: Message | null): boolean {
  if (!message || turnAlreadyReplied81(chat, message.id20)) return false
  if (isQueued(message.queueId20)) return true
  // It takes a while until a connection counts as lost.
  if (isProven() || pendingTurn177(chat) !== message || isAtNode86(chat.id, message.id20!)) return false
  const entry = queueMessage(message.content, chat.id)
  if (!entry) return false
  delete chat.pendingGen57
  Object.assign(message, { queueId20: entry.id, sendState20: 'sending' })
  save(chat)
  return true
}

/** Gestures run on the device, and files would not fit into the queue. */
function waitForConnection(order: Order, chat?: Chat): boolean | Promise<boolean> {
  const { fresh, text, files } = order
  if (!fresh || files.length > 0 || isGesture(text) || !shouldQueue()) return false
  return isAnsweredHere(text, chat).then((isHere) => !isHere && queue(order))
}

/** "What's on my shopping list?" needs no connection, unless something that waits for one may change it. */
async function isAnsweredHere(text: string, chat?: Chat): Promise<boolean> {
  if (text.length > 200 || _readQueue().length > 0) return false
  const look = async () => {
    const { sure } = (await import('#wishes/read')).read(text, chat)
    return sure.length > 0 && sure.every(({ wish, found }) => ofDevice.includes(wish.name) && wish.reads?.(found))
  }
  return guard('Looking whether the device can answer', look, false)
}
const ofDevice: readonly string[] = ['list', 'log', 'records']

/** False when the queue could not be written: the turn then runs, and its own end reports the dead network. */
function queue(order: Order): boolean {
  const chat = chatOf(order) ?? addChat(order.text)
  nameByMessage(chat, order.text)
  order.chatId = chat.id
  const entry = queueMessage(order.text, chat.id)
  if (!entry) return false
  const queued = { sendState20: 'sending', queueId20: entry.id, readByThen: readableNow(chat) } as const
  writeMessage(chat, order.text, order.whose, queued)
  chat.updated = Date.now()
  save(chat)
  if (order.fromComposer) emptyComposer(chat)
  return true
}
