import { appendChatMessage20 } from '#chats/message'
import type { SentFile } from '#chats/message-fields'
import { writeDeviceText } from '#core/device-store'
import { guard } from '#core/guard'
import { randomDigits } from '#core/ids'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { genStart } from '#core/running'
import { state } from '#core/state'
import { save } from '#core/storage'
import { type Attachment, vxFileRead20 } from '#files/attachment'
import { downscaleImageDataUrl76 } from '#files/pictures'
import { sessionState20 } from '#kit/notices'
import { clearStaleHold, createRequest } from '#rules/requests'
import { emptyComposer, refreshComposer } from '#turn/composer'
import type { Outcome, PreparedTurn, Turn } from '#turn/context'
import { ensureConversationState20, releaseExpiredHold } from '#turn/conversation'
import { runDecisionTurn158 } from '#turn/decision-turn'
import { addChat } from '#turn/first-chat'
import { watchDeadline } from '#turn/send-deadline'
import { findMessage, lastUserMessage20, markSendState20 } from '#turn/send-label'
import { learnFrom, rememberLanguage, toneRequest } from '#turn/wishes'

declare module '#core/records' {
  interface Chat {
    /** How the user wants to be spoken to in this chat. */
    personaInstruction33?: string
    /** Files were sent here, so what they say may steer later answers. */
    fileTainted?: true
    /** Sorts messages instead of answering them. */
    tree158?: boolean
    draftMerge41?: boolean
  }
  interface Message {
    fileManifest20?: FileNote[]
  }
}

/** What the model is told of a file besides its text. */
export interface FileNote {
  name: string
  type: string
  status: 'read' | 'unread'
  reason: string | null
  truncated: boolean
  attachmentId20: string | null
  storageStatus20: string | null
  contentLength20: number
  readStatus20: '' | 'complete' | 'partial' | 'error'
  pageCount20: number
  readPartial20: boolean
  error20?: true
}

export const filesOnlyText = 'Refer to the following contents'
const loadingMs = 90_000

/** Finds or makes the chat and registers the turn. Nothing on this way may wait. */
export function begin(turn: Turn): Outcome | Promise<Outcome> {
  const chat = (turn.chatId && state.chats[turn.chatId]) || addChat(turn.text)
  turn.chatId = chat.id
  chat.draftMerge41 = /\bmerge\b.{0,60}\bdrafts?\b|\bdrafts?\b.{0,60}\bmerge\b/is.test(turn.text)
  const tone = toneRequest(turn.text)
  if (tone) chat.personaInstruction33 = tone
  guard('Answering the pending question', () => late.r6AnswerQuestion20?.(chat, turn.text), undefined)
  state.onboarded20 = true
  if (!turn.order.fresh) return register(turn, chat)
  const gesture = late.runGesture?.(chat, turn.text, turn.files)
  if (!gesture) return register(turn, chat)
  return gesture.then((done) => (done ? 'ended' : register(turn, chat)))
}

function register(turn: Turn, chat: Chat): Outcome {
  const generation = genStart(chat.id)
  const startedAt = Date.now()
  const runId = `run83-${startedAt.toString(36)}-${randomDigits(4)}`
  Object.assign(generation, { runId83: runId, turnStart83: startedAt })
  Object.assign(turn, { chat, generation, runId, startedAt } satisfies Partial<PreparedTurn>)
  watchDeadline(turn)
  return 'next'
}

/** Waits for files that are still being read, and tells the good from the bad. */
export function takeFiles(turn: Turn): Outcome | Promise<Outcome> {
  const loading = turn.files.filter((file) => file.status === 'loading')
  if (loading.length === 0) return sortFiles(turn as PreparedTurn)
  return waitFor(loading).then(() => sortFiles(turn as PreparedTurn))
}

async function waitFor(loading: Attachment[]): Promise<void> {
  const end = Date.now() + loadingMs
  while (Date.now() < end && loading.some((file) => file.status === 'loading')) {
    await new Promise((wake) => setTimeout(wake, 150))
  }
  for (const file of loading) {
    if (file.status !== 'loading') continue
    file.status = 'error'
    file.error = 'Still loading after 90 seconds — not included in this turn. Try attaching it again.'
  }
}

function sortFiles(turn: PreparedTurn): Outcome {
  const { text, files, chat } = turn
  turn.failed = files.filter((file) => file.status === 'error')
  turn.readable = files.filter((file) => file.status !== 'error')
  const bare = !text.trim() || text.trim().toLowerCase() === filesOnlyText.toLowerCase()
  turn.filesOnly = files.length > 0 && bare
  if (turn.readable.length > 0) chat.fileTainted = true
  return 'next'
}

/** The user's words are in the chat and stored before anything is asked of the network. */
export async function record(turn: Turn): Promise<Outcome> {
  const ready = turn as PreparedTurn
  const { chat, text, generation, order } = ready
  const stored = findMessage(chat, order.messageId) ?? (order.messageId ? lastUserMessage20(chat) : null)
  ready.message = stored ?? (await write(ready))
  if (order.fromPanel) ready.message.panelOrigin78 = true
  ready.message.origin107 ??= order.origin ?? 'user'
  markSendState20(chat, ready.message, 'sending')

  guard('Learning from a message', () => learnFrom(chat, text, ready.message!), undefined)
  generation.recall = guard('Recalling what is known', () => late.recallFacts?.(text) ?? [], [])
  title(chat, text)
  chat.updated = Date.now()
  writeDeviceText('vexora-last-active20', String(Date.now()))
  guard('Remembering the language', rememberLanguage, undefined)
  sessionState20().set('connecting')
  releaseExpiredHold(chat)
  void guard('Acknowledging reminders', async () => void (await late.pendingAckDrain20?.(chat)), undefined)
  save()
  late.renderChatList?.()
  if (order.fromComposer) emptyComposer(chat)
  else refreshComposer()
  return 'next'
}

async function write(turn: PreparedTurn): Promise<Message> {
  const message: Message = { role: 'user', content: turn.text || filesOnlyText, ts: Date.now() }
  await keepFiles(message, turn.readable, turn.failed)
  return appendChatMessage20(turn.chat, message)
}

/** Puts on a message what stays of its files: small copies, and notes of what could be read. */
export async function keepFiles(
  message: Partial<Message>,
  readable: Attachment[],
  failed: Attachment[],
): Promise<void> {
  const notes = [...readable.map(note), ...failed.map(noteFailed)]
  if (notes.length > 0) message.fileManifest20 = notes
  if (readable.length > 0) message.files = readable.map(small)
  const pictures = (message.files ?? []).filter((file) => /^data:image\//i.test(file.dataUrl ?? ''))
  if (pictures.length > 0) await Promise.all(pictures.map(shrink))
}

function title(chat: Chat, text: string): void {
  if (chat.ephemeral || !['New Chat', 'New Build'].includes(chat.title)) return
  const line = text.replace(/\s+/g, ' ').trim()
  chat.title = line.length > 63 ? `${line.slice(0, 63)}…` : line || 'Untitled chat'
}

function note(file: Attachment): FileNote {
  const complete = file.text || file.zipText ? 'complete' : ''
  return {
    name: file.name || 'unnamed file',
    type: file.type ?? '',
    status: vxFileRead20(file) ? 'read' : 'unread',
    reason: file.readError20 ?? null,
    truncated: Boolean(file.truncated),
    attachmentId20: file.attachmentId20 ?? null,
    storageStatus20: file.storageStatus20 ?? null,
    contentLength20: file.contentLength20 ?? 0,
    readStatus20: file.readPartial20 ? 'partial' : complete,
    pageCount20: file.pageCount20 ?? 0,
    readPartial20: Boolean(file.readPartial20),
  }
}

function noteFailed(file: Attachment): FileNote {
  const reason = file.error ?? file.readError20 ?? null
  return { ...note(file), status: 'unread', reason, readStatus20: 'error', error20: true }
}

/** What stays on the message: the saved state has no room for whole files. */
function small(file: Attachment): SentFile {
  const { name, size, type, dataUrl = null, attachmentId20, storageStatus20, contentLength20, pageCount20 } = file
  return {
    name,
    size,
    type,
    dataUrl,
    attachmentId20,
    storageStatus20,
    contentLength20,
    pageCount20,
    ...(file.readPartial20 && { readPartial20: true }),
    ...(file.videoFrames?.length && {
      videoFrames: file.videoFrames.slice(0, 4),
      videoDuration: file.videoDuration ?? 0,
    }),
    ...(file.zipManifest && { zipManifest: file.zipManifest.slice(0, 300), zipKey: file.zipKey }),
  }
}

async function shrink(file: SentFile): Promise<void> {
  const smaller = await guard('Making a picture smaller', () => downscaleImageDataUrl76(file.dataUrl!), null)
  if (!smaller) return
  file.dataUrl = smaller
  file.size = Math.max(1, Math.round(smaller.length * 0.75))
}

/** Turns that are answered without being understood, and the record of what is asked now. */
export async function gestures(turn: Turn): Promise<Outcome> {
  const ready = turn as PreparedTurn
  const { chat, text, generation } = ready
  if (chat.tree158) {
    await guard('Sorting a message', () => runDecisionTurn158(chat, text, generation), undefined)
    return 'ended'
  }
  if (await late.runBackgroundGesture?.(ready)) return 'ended'
  const conversation = ensureConversationState20(chat)
  conversation.currentRequest20 = createRequest(Date.now(), Math.random)
  clearStaleHold(conversation)
  ready.documentPlan = guard(
    'Planning a document',
    () => late.buildTurnPlan100?.(chat, text, ready.readable) ?? null,
    null,
  )
  return 'next'
}
