import { appendChatMessage20 } from '#chats/message'
import { turnAlreadyReplied81 } from '#chats/messages/is-answered'
import { forModels, noteKept } from '#chats/writing/secrets.soon'
import { guard } from '#core/guard'
import { newId } from '#core/ids'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { isAnswering } from '#core/running'
import { save, stored } from '#core/storage'
import { isAnsweredElsewhere } from '#core/tabs'
import { wholeChat } from '#core/whole-chats'
import type { ModelMessage } from '#models/types'
import { getState } from '#relay/connection'
import { pause } from '#relay/deadline'
import { jobFetch, jobPath } from '#relay/jobs'
import { noteNodeDown76 } from '#relay/nodes'
import { neverTwice } from '#rules/never-twice'
import { cut, textOf, withoutSilent } from '#rules/text'
import { announceResult150 } from '#schedule/announce'
import { chatTitle102, quoted102, recordBg102 } from '#schedule/is-posted'
import { type PendingJob, pendingJobs, turnsOf } from '#schedule/pending-jobs'

declare module '#core/records' {
  interface Message {
    /** A node has written it, perhaps while the app was closed. */
    nodeTurn86?: true
  }
}

export interface NodeTurn {
  messages: readonly ModelMessage[]
  model: string
  pin: boolean
}

const longestTurn = 95_000
const nodeMs = 10_000
const everyMs = 2000
/** In view of the user. */
const watchedMs = 1000
/** After so long without a sign of progress the question is answered here. */
const patienceMs = 120_000

/**
 * Gives a question to a node, which goes on when this page is closed. One that hasn't said yes in time hears that nobody
 * waits any more and doesn't begin, so that no two models are paid for one question; it isn't asked in another way either.
 */
export async function submitNodeTurn86(
  { messages, model, pin }: NodeTurn,
  chatId: string,
  userMsgId20: string,
  nodeBase: string,
  signal: AbortSignal | null = null,
): Promise<{ ok: true } | { error: true }> {
  noteKept()
  const read = messages.map((message) => ({ ...message, content: forModels(message.content) }))
  const payload = { messages: read, model: model || null, pin, chatId, userMsgId20 }
  const id = newId('job_')
  const body = { type: 'turn', payload, idempotency_key: id }
  if (!nodeBase || JSON.stringify(body).length > longestTurn) return { error: true }
  const answer = await jobFetch('/jobs', { method: 'POST', base: nodeBase, ms: nodeMs, body, signal })
  if (!answer && !signal?.aborted) noteNodeDown76(nodeBase)
  const jobId = answer?.isFine && textOf(answer.body.id)
  if (!jobId) return { error: true }
  const job = { id, jobId, type: 'turn', chatId, userMsgId20, nodeBase, status: 'submitted', createdAt: Date.now() }
  if (!pendingJobs.put({ ...job, prompt: cut(textOf(messages.at(-1)?.content), 120) })) {
    void drop(job)
    return { error: true }
  }
  return { ok: true }
}

/** A question that a node answers in view of the user. Null when it's to be answered here after all. */
export async function answerAtNode86(
  turn: NodeTurn & { node: string },
  chatId: string,
  messageId: string,
  { stop, onText }: { stop: AbortSignal | null; onText?: ((text: string) => void) | undefined },
): Promise<string | null> {
  if ('error' in (await submitNodeTurn86(turn, chatId, messageId, turn.node, stop))) return null
  for (;;) {
    await pause(watchedMs, stop).catch(() => undefined)
    const [job] = turnsOf(chatId, messageId)
    const found = job && !stop?.aborted ? await look(job) : 'nothing'
    if (typeof found === 'object') {
      if (found.soFar) onText?.(found.soFar)
      if (!found.isWhole) continue
    }
    if (job) void drop(job)
    return typeof found === 'object' ? found.soFar : null
  }
}

/** The user has gone on. True when a node was at work for the message. */
export async function cancelNodeTurn86(chatId: string, userMsgId20: string): Promise<boolean> {
  const turns = turnsOf(chatId, userMsgId20)
  for (const turn of turns) await drop(turn)
  return turns.length > 0
}

async function drop({ id, jobId, nodeBase }: PendingJob): Promise<void> {
  pendingJobs.remove(id)
  if (jobId && nodeBase) await jobFetch(jobPath(jobId), { method: 'DELETE', base: nodeBase, ms: nodeMs })
}

/** Takes up what an earlier page has left with a node, and asks again after a moment while there is anything to come. */
export const syncNodeTurns86: () => Promise<void> = neverTwice(async () => {
  const turns = () => pendingJobs.all().filter(({ type, jobId, nodeBase }) => type === 'turn' && jobId && nodeBase)
  for (const turn of turns()) await guard('Asking a node for its answer', () => settle(turn), undefined)
  if (turns().length > 0) setTimeout(syncNodeTurns86, everyMs)
})

/** By job: when it was last heard that somebody works on it, and how often the node was not there since. */
const signs = new Map<string, { at: number; mark: unknown; misses: number }>()
const mostMisses = 3

async function settle(turn: PendingJob): Promise<void> {
  const { chatId, userMsgId20 } = turn
  // Somebody watches it being written, here or in another tab.
  if (isAnswering(chatId) || isAnsweredElsewhere(userMsgId20)) return
  const found = await look(turn)
  if (found === 'nothing') await answerHere(turn)
  else if (found.isWhole) await land(turn, found.soFar)
}

/** What stands there by now; "nothing" when nothing will come any more. */
async function look(turn: PendingJob): Promise<{ soFar: string; isWhole: boolean } | 'nothing'> {
  const answer = await jobFetch(jobPath(turn.jobId!, 'result'), { base: turn.nodeBase!, ms: nodeMs })
  const sign = signs.get(turn.id) ?? { at: turn.createdAt ?? 0, mark: undefined, misses: 0 }
  signs.set(turn.id, sign)
  const { status, result, soFar, signs: mark } = answer?.body ?? {}
  const text = withoutSilent(textOf(status === 'completed' ? result : soFar))
  if (answer?.status === 404 || status === 'failed' || status === 'expired') return 'nothing'
  if (answer?.isFine && status === 'completed') return text.trim() ? { soFar: text, isWhole: true } : 'nothing'
  if (answer?.isFine && mark !== sign.mark) Object.assign(sign, { at: Date.now(), mark })
  // Without a connection of our own nobody can be reached, and the node goes on.
  if (answer) sign.misses = 0
  else if (getState() === 'connected') sign.misses += 1
  const isLost = sign.misses >= mostMisses || (answer && Date.now() - sign.at > patienceMs)
  return isLost ? 'nothing' : { soFar: text, isWhole: false }
}

async function land(turn: PendingJob, text: string): Promise<void> {
  const { chatId, userMsgId20, prompt } = turn
  const chat = await wholeChat(chatId)
  const message = chat?.messages.findLast(({ role }) => role === 'user')
  // Answered otherwise, or the user has gone on.
  if (!chat || !message || message.id20 !== userMsgId20 || turnAlreadyReplied81(chat, userMsgId20)) return drop(turn)
  const about = { nodeTurn86: true, id20: `answer-${turn.id}`, ...(userMsgId20 && { turnId177: userMsgId20 }) } as const
  appendChatMessage20(chat, { role: 'assistant', content: text, ts: Date.now(), ...about })
  settleLabel(chat, message)
  if (!(await stored(chat))) return
  void drop(turn)
  announceResult150(chat.id, 'success')
  const what = prompt ? `: ${quoted102(prompt)}` : ''
  const line = `Finished the turn you sent while offline${what} — the reply is in "${chatTitle102(chat)}"`
  if (document.visibilityState !== 'visible') recordBg102('offline-turn', line, chat.id)
}

/** Nothing comes from the node, so the page does what it would have done without one. */
async function answerHere(turn: PendingJob): Promise<void> {
  const { chatId, userMsgId20 } = turn
  void drop(turn)
  const chat = await wholeChat(chatId)
  const message = chat?.messages.findLast(({ id20 }) => id20 === userMsgId20)
  if (!chat || !message || turnAlreadyReplied81(chat, userMsgId20)) return
  chat.pendingGen57 = { t: Date.now(), tries: 0, text: message.content, msgId20: userMsgId20! }
  save(chat)
  late.resumePending57?.()
}

function settleLabel(chat: Chat, message: Message): void {
  if (message.sendState20 === 'sending') delete message.sendState20
  delete chat.pendingGen57
  chat.updated = Date.now()
  save(chat)
}
