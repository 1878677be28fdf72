import { nameByMessage } from '#chats/lists/titles'
import { renderMessages } from '#chats/messages/message-list'
import { unreadIn } from '#chats/others-words'
import { chatsSays } from '#chats/says'
import { ofOthersNow } from '#chats/writing/composer'
import type { Generation } from '#core/generation'
import { guard } from '#core/guard'
import { randomDigits } from '#core/ids'
import { late, NotLoaded } from '#core/late'
import type { Message } from '#core/records'
import { genStart } from '#core/running'
import { state } from '#core/state'
import { save } from '#core/storage'
import { holdTurn } from '#core/tabs'
import { type Attachment, reading } from '#files/attachment'
import { forgetUnread, keepSent } from '#files/unread-files'
import { whenShown } from '#kit/page'
import { isTakenUpLater, stampPending } from '#talk/pending-mark'
import { showTyping } from '#talk/progress'
import { findMessage, lastUserMessage20 } from '#talk/send-label'
import type { After, RunningTurn, Turn, TurnInChat, TurnWithFiles } from '#talk/turn-record'
import { addChat } from '#turn/first-chat'
import { keepFiles } from '#turn/keep-sent-files'
import { isGesture } from '#turn/of-user'
import { emptyComposer, emptyText, refreshComposer } from '#turn/sending/empty-composer'
import { watchDeadline } from '#turn/sending/send-deadline'
import { runGesture } from '#turn/sending/slash'
import { writeMessage } from '#turn/sending/write-message'
import { isLive43 } from '#voice/call/state'

declare module '#core/records' {
  interface Chat {
    /** Files were sent here, so what they say may steer later answers. */
    fileTainted?: true
    /** Sorts messages instead of answering them. */
    tree158?: boolean
  }
}

const loadingMs = 90_000

/** Finds or makes the chat. Until the user's words stand in it, nothing on this way may wait. */
export function findChat(turn: Turn): TurnInChat {
  const chat = (turn.chatId && state.chats[turn.chatId]) || addChat(turn.text)
  state.onboarded20 = true
  return Object.assign(turn, { chat, chatId: chat.id })
}

/** A model may have asked the user something. A routine or another chat answers none of that. */
export function answerModel(turn: TurnInChat): TurnInChat {
  const { chat, text, order } = turn
  if ((order.origin ?? 'user') === 'user') {
    guard('Answering the pending question', () => late.r6AnswerQuestion20?.(chat, text), undefined)
  }
  return turn
}

/** "/canvas" and skills are carried out on the device. They are no turn, unless the message is to be answered as well. */
export function obeySlash(turn: TurnInChat): After<TurnInChat> {
  const { chat, text, order } = turn
  const { fresh, messageId, background, fromQueue, fromComposer } = order
  // Sent, edited or repeated by the user, and not taken up by itself.
  const unread = () => unreadIn(answered(turn) ?? { content: text, ...ofOthersNow(text, order.whose) }).length > 0
  const isByHand = (fresh || (messageId && !background && !fromQueue)) && !(isGesture(text) && unread())
  const gesture = isByHand ? runGesture(chat, text, answered(turn) ?? order.whose) : null
  if (!gesture) return turn
  nameByMessage(chat, text)
  if (fromComposer) emptyText(chat)
  return gesture.then((done) => (done ? 'ended' : turn))
}

/** From here on the chat counts as answering, and Stop ends the turn. */
export function register(turn: TurnInChat): RunningTurn {
  const generation = genStart(turn.chat.id)
  const startedAt = Date.now()
  const runId = `run83-${startedAt.toString(36)}-${randomDigits(4)}`
  Object.assign(generation, { runId83: runId, turnStart83: startedAt, writtenAt: turn.order.writtenAt ?? startedAt })
  return Object.assign(turn, { generation, runId, startedAt })
}

/**
 * The user's words are in the chat, on the screen and stored before anything is waited for: also before the files that
 * come with them have been read.
 */
export function record(turn: RunningTurn): After<RunningTurn> {
  const { chat, text, generation, order } = turn
  const stored = answered(turn)
  const message = stored ?? write(turn)
  turn.message = message
  generation.messageId20 = message.id20
  if (order.fromPanel) message.panelOrigin78 = true
  message.origin107 ??= order.origin ?? 'user'
  // It was answered since.
  if (!message.sendState20) delete message.readSoFar
  generation.readBefore = message.readSoFar
  message.sendState20 = 'sending'
  // In a call, nobody looks at the chat.
  const shown = state.currentChatId === chat.id && !document.hidden && !isLive43() && whenShown()
  // No other tab can take up a message that isn't stored yet.
  holdTurn(turn, (!stored && shown) || undefined)
  // What a gesture does is not to be done again by itself.
  if (!isGesture(text)) stampPending(turn)
  nameByMessage(chat, text)
  chat.updated = Date.now()
  if (order.fromComposer) emptyComposer(chat)
  else refreshComposer()
  watchDeadline(turn)
  if (!shown) {
    save()
    return turn
  }
  renderMessages()
  // All else keeps the page busy, so the browser may show the message first. A page that is left or loaded again before
  // its next frame stores everything on its way out.
  return shown.then(() => {
    if (state.currentChatId === chat.id && !generation.stopped) showTyping()
    save()
    return turn
  })
}

/** The stored message that this turn answers; the chat's latest one when that has been deleted meanwhile. */
function answered({ order, chat }: TurnInChat): Message | null {
  return order.messageId ? (findMessage(chat, order.messageId) ?? lastUserMessage20(chat)) : null
}

function write({ chat, text, files, order }: RunningTurn): Message {
  const named = files.map(({ name, size, type }) => ({ name, size, type }))
  const said = text || chatsSays(chat)('filesAlone')
  const { whose, readByThen } = order
  const more = { ...(named.length > 0 && { files: named }), ...(readByThen !== undefined && { readByThen }) }
  return writeMessage(chat, said, text ? whose : 'typed', more)
}

/** Waits for files that are still being read, and puts on the message what stays of them. */
export function takeFiles(turn: RunningTurn): After<TurnWithFiles> {
  if (turn.files.length > 0) return readFiles(turn)
  return Object.assign(turn, { readable: [], failed: [], filesOnly: false })
}

async function readFiles(turn: RunningTurn): Promise<TurnWithFiles> {
  const { text, files, chat, generation } = turn
  // Of one that can't be read, a model is still told what somebody has called it.
  chat.othersRead = true
  if (!turn.order.fresh && unkept(turn).length > 0) await (await import('#files/read-files')).readLeft(unkept(turn))
  const isLeft = isTakenUpLater(turn)
  if (isLeft) void keepSent(files.filter(({ status }) => status === 'loading'))
  if (!(await untilLoaded(files, generation, isLeft))) {
    void guard('Keeping the files of a stopped turn', () => keepOnceRead(turn), undefined)
    return Object.assign(turn, { readable: [], failed: [], filesOnly: false })
  }
  // The message waits with them, and is answered once they are read.
  const unread = isLeft ? files.filter(({ awaitsConnection }) => awaitsConnection) : []
  for (const file of unread) file.removed20 = true
  if (unread.length > 0) throw new NotLoaded('read')
  const { readable, failed } = sorted(files)
  const filesOnly = !text.trim() || chatsSays.heard(text.trim(), 'filesAlone') !== null
  if (readable.length > 0) chat.fileTainted = true
  await keepOnMessage(turn, unkept(turn))
  void forgetUnread(files)
  return Object.assign(turn, { readable, failed, filesOnly })
}

/** A message that was stopped may have kept some of its files, and go on with others. */
function unkept({ message, files }: RunningTurn): Attachment[] {
  const notes = message?.fileManifest20 ?? []
  return files.filter(({ name }) => !notes.some((note) => note.name === name))
}

function sorted(files: Attachment[]): Pick<TurnWithFiles, 'readable' | 'failed'> {
  return {
    readable: files.filter(({ status }) => status !== 'error'),
    failed: files.filter(({ status }) => status === 'error'),
  }
}

/** Stop ends the answer alone: the message can be sent again, and has its files then. */
async function keepOnceRead(turn: RunningTurn): Promise<void> {
  const files = unkept(turn)
  // Writing one down takes minutes. It is begun anew if the message is sent again, which needs its bare name there.
  const recordings = files.filter(({ type }) => type?.startsWith('audio/'))
  for (const file of recordings) reading.get(file)?.abort()
  const others = files.filter((file) => !recordings.includes(file))
  await untilLoaded(others)
  await keepOnMessage(turn, others)
}

/** The message's other files stay on it as they are, each in its place. */
async function keepOnMessage(turn: RunningTurn, files: Attachment[]): Promise<void> {
  if (files.length === 0) return
  const { readable, failed } = sorted(files)
  const kept: Partial<Message> = {}
  await keepFiles(kept, readable, failed)
  const message = findMessage(turn.chat, turn.message?.id20)
  if (!message) return
  const { files: before = [], fileManifest20: notes = [] } = message
  message.files = turn.files.flatMap((file, place) => {
    return (files.includes(file) ? kept.files?.[readable.indexOf(file)] : before[place]) ?? []
  })
  const others = notes.filter((note) => !files.some(({ name }) => name === note.name))
  message.fileManifest20 = [...others, ...(kept.fileManifest20 ?? [])]
  save(turn.chat)
}

/** False when the turn was stopped before. */
async function untilLoaded(files: Attachment[], generation?: Generation, isTakenUpLater = false): Promise<boolean> {
  const isLoading = (file: Attachment) => file.status === 'loading' && !(isTakenUpLater && file.awaitsConnection)
  const stages = () => files.map(({ stage }) => stage).join()
  let end = Date.now() + loadingMs
  let before = stages()
  while (Date.now() < end && files.some(isLoading)) {
    if (generation?.stopped) return false
    if (generation) generation.doing = files.find(isLoading)?.stage ?? ''
    await new Promise((wake) => setTimeout(wake, 150))
    // A long recording takes its minutes, and tells how far it is.
    if (stages() !== before) end = Date.now() + loadingMs
    before = stages()
  }
  delete generation?.doing
  for (const file of files.filter(isLoading)) {
    file.status = 'error'
    file.error = 'Still loading after 90 seconds — not included in this turn. Try attaching it again.'
    reading.get(file)?.abort()
  }
  return true
}
