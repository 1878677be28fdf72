import { markChatNew76 } from '#chats/lists/unseen'
import { appendChatMessage20 } from '#chats/message'
import { readDevice, writeDevice } from '#core/device-store'
import { guard } from '#core/guard'
import { isMainTab } from '#core/main-tab'
import { rowsLike } from '#core/readers'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { isOfTemporary } from '#core/temporary'
import { wholeChat } from '#core/whole-chats'
import { filesSays } from '#files/says'
import { answerWithVision, type VisionImage, type VisionResult } from '#photos/ask-a-model'
import { shouldQueue } from '#relay/connection'
import { isFailed } from '#render/failure-answers'
import { DAY_MS } from '#rules/time/calendar'

/** A question about pictures that nobody could look at. It is asked again, and its answer lands in its chat. */
export interface KeptQuestion {
  id: string
  chatId: string
  /** The user's message, which may have got its answer meanwhile. */
  messageId?: string
  images: VisionImage[]
  question: string
  createdAt: number
  attempts: number
  nextTryAt: number
}

export const VISION_QUEUE_KEY61 = 'vexora_vision_queue61'
const minute = 60_000
export const VISION_QUEUE_BACKOFF61: readonly number[] = [5 * minute, 15 * minute, 60 * minute, 240 * minute]
const mostRetries = 12
const mostImages = 4
/** In characters, of one question and of all: the store also holds what the app can't do without. */
const longest = { question: 450_000, all: 900_000 }

const readList = rowsLike(
  (): KeptQuestion => ({ id: '', chatId: '', images: [], question: '', createdAt: 0, attempts: 0, nextTryAt: 0 }),
  ['images'],
)

export function readVisionQueue61(): KeptQuestion[] {
  return readDevice(VISION_QUEUE_KEY61, (value) => readList(value) ?? [])
}

export function writeVisionQueue61(list: readonly KeptQuestion[]): boolean {
  return writeDevice(VISION_QUEUE_KEY61, list)
}

/** True when the question was kept, and only then may the user be told so. */
export function enqueueVision61(
  images: readonly VisionImage[],
  question: string,
  chatId: string,
  messageId?: string,
): boolean {
  const kept = images.slice(0, mostImages)
  if (JSON.stringify(kept).length >= longest.question || isOfTemporary(chatId)) return false
  const now = Date.now()
  const list = readVisionQueue61().filter((one) => !messageId || one.messageId !== messageId)
  list.push({
    id: `vq61_${now}_${Math.random().toString(36).slice(2, 6).padEnd(4, '0')}`,
    chatId,
    ...(messageId && { messageId }),
    images: kept,
    question,
    createdAt: now,
    attempts: 0,
    nextTryAt: now + VISION_QUEUE_BACKOFF61[0]!,
  })
  const isKept = JSON.stringify(list).length <= longest.all && writeVisionQueue61(list)
  if (isKept) wakeInTime()
  return isKept
}

/** Waiting helps only where somebody who can see was just not to be had. */
export function visionQueueHasOnlineFail61(result: VisionResult): boolean {
  return !result.ok && !result.visionUnsupported && result.failed52.some(({ route }) => route !== 'offline model')
}

export function visionQueueWaitingLine61(): string {
  return " I'll keep this photo and answer here once I can see it again."
}

export function visionQueueActive61(): boolean {
  return readVisionQueue61().length > 0
}

let ticking: Promise<void> | null = null

/** Asks what is due once more. Two at once would answer twice. */
export function tickVisionQueue61(): Promise<void> {
  ticking ??= guard('Looking at kept pictures', tick, undefined).then(() => {
    ticking = null
    wakeInTime()
  })
  return ticking
}

let timer: ReturnType<typeof setTimeout> | undefined

/** Another tab, or the clock of a device that has slept, may be ahead: it is looked again at least this often. */
const longestSleep = 10 * minute

function wakeInTime(): void {
  clearTimeout(timer)
  const next = Math.min(...readVisionQueue61().map(({ nextTryAt }) => nextTryAt))
  if (!Number.isFinite(next) || !isMainTab()) return
  timer = setTimeout(() => void tickVisionQueue61(), Math.min(longestSleep, Math.max(1000, next - Date.now())))
}

async function tick(): Promise<void> {
  if (!isMainTab() || shouldQueue()) return
  for (const { id } of readVisionQueue61()) {
    // It may have changed while the one before was asked.
    const item = readVisionQueue61().find((one) => one.id === id)
    if (!item) continue
    const next = await retried(item)
    if (next === item) continue
    const now = readVisionQueue61()
    writeVisionQueue61(now.flatMap((one) => (one.id === id ? (next ?? []) : one)))
  }
}

const retryMs = 120_000

/** What is left of the question: itself while it waits, or nothing when it is settled. */
async function retried(item: KeptQuestion): Promise<KeptQuestion | null> {
  const { chatId, images, question, createdAt, nextTryAt } = item
  if (!chatId || !Array.isArray(images) || images.length === 0) return null
  if (nextTryAt > Date.now()) return item
  const chat = await wholeChat(chatId)
  if (!chat || isAnswered(chat, item)) return null
  const attempts = item.attempts + 1
  const limit = AbortSignal.timeout(retryMs)
  const result = await answerWithVision(images, question, { chat, signal: limit }).catch(() => null)
  const delay = VISION_QUEUE_BACKOFF61[Math.min(attempts, VISION_QUEUE_BACKOFF61.length) - 1]!
  const later = { ...item, attempts, nextTryAt: Date.now() + delay }
  const isThere = () => state.chats[chatId] === chat
  if (!isThere()) return null
  if (result?.ok) {
    if (isAnswered(chat, item)) return null
    // A model has written it, of a photo on which others may have written something.
    tell(chat, `${filesSays(chat)('sight.now')}\n\n${result.text}`)
    return null
  }
  if (Date.now() - createdAt <= DAY_MS && attempts < mostRetries) return later
  tell(chat, filesSays(chat)('sight.givenUp'), 'app')
  return null
}

function tell(chat: Chat, content: string, by?: 'app'): void {
  appendChatMessage20(chat, { role: 'assistant', content, ts: Date.now() }, by)
  chat.updated = Date.now()
  save(chat)
  markChatNew76(chat.id)
}

/** The user has asked again meanwhile, and got the answer. */
function isAnswered({ messages }: Chat, { messageId }: KeptQuestion): boolean {
  return messages.some(
    (message) => messageId && message.turnId177 === messageId && !isFailed(message) && !message.hidden71,
  )
}

/** Called once, in the tab that does such work. */
export function watchVisionQueue(): void {
  window.addEventListener('vexora:reconnected', () => void tickVisionQueue61())
  window.addEventListener('storage', ({ key }) => {
    if (key === VISION_QUEUE_KEY61) wakeInTime()
  })
  void tickVisionQueue61()
}
