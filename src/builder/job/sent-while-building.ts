import { r6DoorbellDrain20 } from '#agents/builds-in-step'
import { InboxRows } from '#agents/runtime/claims'
import { createDoorbell, createInterrupt } from '#agents/runtime/doorbell'
import { type AdmittedItem, createBuildInbox, type Scope } from '#agents/runtime/inbox'
import { type ChatFlow, r6Flow20 } from '#agents/runtime-state'
import type { BuildJob } from '#builder/job/job-record'
import { waitsToBegin } from '#builder/job/lock'
import { othersNamed } from '#builder/plan/apps-named'
import { builderSays } from '#builder/says'
import { surelyOwn } from '#chats/others-words'
import { postAssistant20 } from '#chats/post'
import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { isAnswering } from '#core/running'
import { state } from '#core/state'
import { stored } from '#core/storage'
import { isOfTemporary, isTemporary } from '#core/temporary'
import { wholeChat } from '#core/whole-chats'
import { isRecord, listOf } from '#rules/record'
import { textOf } from '#rules/text'
import { isQuestion, saysYes } from '#wishes/answers'
import { eachSayingOf, sayingOf, signsOf } from '#wishes/patterns'
import { said } from '#wishes/said'
import { isToldAsOrder } from '#wishes/told'

/** What comes in for a chat while it builds. What an earlier page was sent is back before the first of it is let in. */
export function r6FlowFor20(chatId: string): ChatFlow | null {
  if (!chatId) return null
  const known = r6Flow20.get(chatId)
  if (known) return known
  const flow: ChatFlow = {
    interrupt: createInterrupt(),
    // What is said in a temporary chat is never stored.
    inbox: createBuildInbox(isOfTemporary(chatId) ? '' : chatId),
    bell: createDoorbell((scope) => r6DoorbellDrain20(chatId, scope)),
    buildBusy: false,
  }
  r6Flow20.set(chatId, flow)
  flow.inboxRehydrated132 = rehydrateInbox132(chatId)
  return flow
}

export type Rehydrated = { rehydrated: true; count: number } | { rehydrated: false; reason: 'no-inbox' | 'error' }

export async function rehydrateInbox132(chatId: string): Promise<Rehydrated> {
  const read = async (): Promise<Rehydrated> => {
    const rows = await InboxRows.list(chatId)
    const inbox = r6Flow20.get(chatId)?.inbox
    return inbox ? { rehydrated: true, count: inbox.rehydrate(rows) } : { rehydrated: false, reason: 'no-inbox' }
  }
  return guard('Taking back what waited for a build', read, { rehydrated: false, reason: 'error' })
}

/** "Actually …", "Warte, …" and "No, …", unlike "No problem". */
function beginsToMend(text: string): boolean {
  const [first, second] = said(text).pieces
  return Boolean(first?.marks.has('mend') || (first?.marks.has('no') && second && /^[,，、]/.test(second.text)))
}

/** Alone: "How far is the login page, and can it be blue?" is read after the build. */
const asksHowFar = new RegExp(`^\\P{L}*(?:${eachSayingOf('howFar')})\\P{L}*$`, 'iu')

const asksForChange = new RegExp(`(?<!\\p{L})(?:${sayingOf('couldItBe')})(?!\\p{L}{3})|${signsOf('couldItBe')}`, 'iu')

/** Whether a message corrects the build that runs; else it is a request for afterwards. */
export function r6IsSteer20(text: string, job: BuildJob): boolean {
  const message = textOf(text).trim().toLowerCase()
  // "Actually, is that true?" changes nothing, unlike "Actually, could it be blue?"
  if (!message || (isQuestion(message) && !isToldAsOrder(message) && !asksForChange.test(message))) return false
  if (beginsToMend(textOf(text))) return true
  const planned = listOf(job.manifest).map((entry) => (isRecord(entry) ? textOf(entry.path) : ''))
  return [textOf(job.current), ...planned].some((path) => path !== '' && message.includes(path.toLowerCase()))
}

/**
 * Keeps what the user sends while the chat builds, and says what becomes of it: a correction goes into the files that are
 * still to be written, everything else is answered after the build. False when there is nothing to wait for.
 */
export async function keepForBuild(chat: Chat, text: string, message: Message): Promise<boolean> {
  const { id20 } = message
  const flow = r6FlowFor20(chat.id)
  // Until these are back, the message would take the number of an older one.
  await flow?.inboxRehydrated132
  const { buildJob: job } = chat
  if (!flow || !job || !id20 || !(flow.buildBusy || waitsToBegin(job))) return false
  const replies = builderSays(chat)
  // It is being done already, and no model need be asked for it afterwards.
  if (saysYes(text)) {
    await postAssistant20(chat, replies('isRunning'))
    return true
  }
  const written = writtenOf(job)
  if (asksHowFar.test(text)) {
    await postAssistant20(chat, written ? replies('filesSoFar', written) : replies('isRunning'))
    return true
  }
  // Whoever writes the files would take a letter for the user's wish. After the build all of it is read as what it is.
  const isOwn = surelyOwn(message) === message.content.trim()
  const isOfThis = isOwn && othersNamed(text, job).length === 0
  const left = isOfThis && r6IsSteer20(text, job) ? filesLeftFor(text, job, replies('allFiles')) : []
  if (left.length > 0) flow.inbox.steer(text, { resume: true, msgId20: id20 })
  else flow.inbox.enqueue(text, { resume: true, msgId20: id20 })
  // It answers nothing, so that the message still counts as one that waits.
  const answer = left.length > 0 ? replies('takes', { files: named(left) }) : replies('waits', written)
  await postAssistant20(chat, answer, { narration76: true })
  // The build may have ended while this turn still held the chat.
  setTimeout(r6DoorbellDrain20, 0, chat.id)
  return true
}

/** Where a correction can still go. None when it names a file that is there, or being written: that is changed later. */
function filesLeftFor(text: string, { manifest = [], r6Todos20 = [], status }: BuildJob, all: string): string[] {
  if (manifest.length === 0) return status === 'planning' ? [all] : []
  const begun = new Set(r6Todos20.flatMap((item) => (item.status === 'pending' ? [] : item.text)))
  const message = text.toLowerCase()
  const paths = manifest.map(({ path }) => path)
  if (paths.some((path) => begun.has(path) && message.includes(path.toLowerCase()))) return []
  return paths.filter((path) => !begun.has(path))
}

function writtenOf({ r6Todos20: files = [], status }: BuildJob): { done: number; all: number } | undefined {
  if (files.length === 0 || status === 'planning') return undefined
  return { done: files.filter((file) => file.status === 'completed').length, all: files.length }
}

const named = (files: readonly string[]) =>
  files.length > 3 ? `${files.slice(0, 3).join(', ')} + ${files.length - 3}` : files.join(', ')

/** Whether something that was said meanwhile has yet to be answered. */
export const hasWaiting = (chatId: string): boolean => (r6Flow20.get(chatId)?.inbox.pending().queued ?? 0) > 0

export type Drained =
  | { drained: true; kind: Scope }
  | {
      drained: false
      reason:
        | 'no-chat'
        | 'temporary'
        | 'build-running'
        | 'build-stopped'
        | 'turn-running'
        | 'other-chat'
        | 'empty'
        | 'error'
    }

/** A little longer than a tab that was killed keeps the others off what it had begun to take. */
const laterMs = 6000

/** Runs the next of the messages that have waited, as a turn of its own, once the chat is free. */
export async function r6DrainInbox20(chatId: string, scope: Scope): Promise<Drained> {
  const flow = state.chats[chatId] && r6FlowFor20(chatId)
  if (!flow) return { drained: false, reason: 'no-chat' }
  const drain = async (): Promise<Drained> => {
    // Other tabs have been sent messages too, and may be closed by now.
    await rehydrateInbox132(chatId)
    await wholeChat(chatId)
    while (true) {
      const reason = whyNot(chatId, flow)
      if (reason) return { drained: false, reason }
      let hasBegun = false
      const item = await flow.inbox.takeOne(scope, async (taken) => {
        hasBegun = await begin(chatId, taken)
      })
      if (item && hasBegun) return { drained: true, kind: item.kind }
      if (item) continue
      const { steers, queued } = flow.inbox.pending()
      if (steers > 0 || (scope === 'input' && queued > 0)) setTimeout(r6DoorbellDrain20, laterMs, chatId, scope)
      return { drained: false, reason: 'empty' }
    }
  }
  return guard('Letting in what waits', drain, { drained: false, reason: 'error' })
}

function whyNot(chatId: string, { buildBusy }: ChatFlow): Extract<Drained, { drained: false }>['reason'] | null {
  const chat = state.chats[chatId]
  if (!chat) return 'no-chat'
  const { buildJob: job } = chat
  const { status = '', stop, authorised20, hiddenFromChat20 } = job ?? {}
  if (isTemporary(chat)) return 'temporary'
  if (buildBusy || (job && waitsToBegin(job)) || ['building', 'planning', 'verifying'].includes(status))
    return 'build-running'
  // One that was dropped never goes on, and what was promised an answer gets it now.
  const isDropped = authorised20 === false || hiddenFromChat20
  if ((status === 'paused' || stop) && !isDropped) return 'build-stopped'
  // One that was cut off is taken up first, and its end lets in the next.
  if (isAnswering(chatId) || chat.pendingGen57) return 'turn-running'
  return state.currentChatId === chatId ? null : 'other-chat'
}

/**
 * The message stands in the chat since it was sent. Whoever has deleted it since wants no answer, and a page that was
 * killed may have left one. True once it is stored that the turn runs: from then on a reload takes up that.
 */
async function begin(chatId: string, { text, msgId20 }: AdmittedItem): Promise<boolean> {
  const chat = state.chats[chatId]
  const message = chat?.messages.find(({ id20 }) => id20 === msgId20)
  if (!chat || !message?.id20 || !text.trim()) return false
  if (chat.messages.some(({ turnId177 }) => turnId177 === message.id20)) return false
  if (!late.sendBackground81(chatId, text, message.id20)) throw new Error('The turn did not begin')
  await stored(chat)
  return true
}
