import { isAsking } from '#chats/ask-once'
import type { Generation } from '#core/generation'
import type { Chat, Message } from '#core/records'
import { newestGeneration, runningGenerations } from '#core/running'
import type { RunningWork } from '#core/running-work'
import { state } from '#core/state'
import { answersElsewhere } from '#core/tabs'
import { _readQueue, forgetUnsent, type QueueEntry, removeQueued20 } from '#relay/offline-queue'
import { isRecord } from '#rules/record'
import { cut, quoted } from '#rules/text'
import { thinksOrWaits } from '#talk/doing-words'
import { markSendState20 } from '#talk/send-label'
import { stopTurn } from '#turn/stop'

const longestText = 120
const stalled = 'Connection quiet for 30 seconds — trying the next way to reach the service.'

/** Answers that are being made, and messages that wait for a connection. */
export function runningNow(): RunningWork[] {
  const generations = runningGenerations()
  // The newest turn of a chat stands for it: that is the one that Stop ends.
  const answers = generations.filter((turn) => newestGeneration(turn.chatId) === turn).map(answering)
  const waiting = _readQueue().flatMap((entry) => {
    const chat = entry.chatId === null ? undefined : state.chats[entry.chatId]
    const message = chat?.messages.findLast(({ queueId20 }) => queueId20 === entry.id)
    // It leaves the queue only when its answer is there.
    const isUnderWay = generations.some(({ messageId20 }) => messageId20 && messageId20 === message?.id20)
    return isUnderWay ? [] : [toBeSent(entry, chat, message)]
  })
  const jobs = new Set(state.r6SubagentJobs20.map((job) => (job as { id?: string }).id))
  const elsewhere = answersElsewhere().filter(({ messageId }) => !jobs.has(messageId))
  return [...answers, ...elsewhere.map(inAnotherTab), ...waiting]
}

function answering(generation: Generation): RunningWork {
  const { chatId, t0, runId83 } = generation
  const chat = state.chats[chatId]
  const title = `Answering in "${quoted(titleOf(chat))}"`
  // Nothing is done there until the user has said it.
  const isAsked = isAsking(chatId)
  const step = isAsked ? 'waits for your answer' : latestStep(chat, runId83)
  return {
    id: `gen:${chatId}`,
    kind: isAsked ? 'waiting' : 'generation',
    title,
    said: chat,
    about: isAsked ? 'Waits for your answer' : 'Generation running',
    startedAt: t0,
    lastActivityAt: Math.max(t0, lastRecord(chat, runId83)?.at ?? 0),
    headline: `${title} — ${step || thinksOrWaits(generation)}`,
    ...(generation.stall?.stalled && { trouble: stalled }),
    stop: () => stopTurn(chatId),
  }
}

/** Nobody looks through all messages once a second: a message stays in its chat. */
const chatOf = new Map<string, string | undefined>()

/** Only its own tab can end it. */
function inAnotherTab({ messageId, at }: { messageId: string; at: number }): RunningWork {
  if (!chatOf.has(messageId)) {
    const chat = Object.values(state.chats).find(({ messages }) => messages.some(({ id20 }) => id20 === messageId))
    chatOf.set(messageId, chat?.id)
  }
  const chat = state.chats[chatOf.get(messageId) ?? '']
  return {
    id: `tab:${messageId}`,
    kind: 'generation',
    title: `Answering in "${quoted(titleOf(chat))}"`,
    said: chat,
    about: 'In another tab',
    startedAt: 0,
    lastActivityAt: at,
  }
}

function toBeSent(entry: QueueEntry, chat: Chat | undefined, message: Message | undefined): RunningWork {
  return {
    id: `queue:${entry.id}`,
    kind: 'waiting',
    title: `Waiting for a connection in "${quoted(titleOf(chat))}"`,
    said: chat,
    about: cut(entry.text, longestText),
    startedAt: entry.ts,
    stopName: 'Don’t send',
    stop() {
      removeQueued20(entry.id)
      if (!chat || !message) return
      forgetUnsent(chat, message)
      // It stays where it stands, and can be sent again from there.
      markSendState20(chat, message, 'failed')
    },
  }
}

const titleOf = (chat: Chat | undefined) => chat?.title || 'Chat'

/** What the turn has done last, without the mark before it. Of a build, its own row tells. */
function latestStep(chat: Chat | undefined, runId: string | undefined): string {
  const step = recordsOf(chat, runId).find(({ type, data }) => data.title && !(type === 'work' && data.jobId))
  return typeof step?.data.title === 'string' ? step.data.title.replace(/^[✓✕›]\s*/, '') : ''
}

const lastRecord = (chat: Chat | undefined, runId: string | undefined) => recordsOf(chat, runId)[0]

/** The newest first. There are two hundred at most. */
function recordsOf(chat: Chat | undefined, runId: string | undefined) {
  return (chat?.eventLog20?.records ?? []).toReversed().flatMap(({ type, at, data }) => {
    const isOfRun = isRecord(data) && (!runId || data.runId === runId)
    return isOfRun ? [{ type, at, data }] : []
  })
}
