import { logChatEvent20 } from '#chats/event-log'
import type { Generation } from '#core/generation'
import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { newestTurn } from '#core/running'
import { openChat, state } from '#core/state'
import { adapters } from '#models/adapters'
import { noteCompactionSkip72 } from '#models/compaction-skip'
import { close, noAnswer, noDocument } from '#models/failure-texts'
import { legs } from '#models/legs'
import { buildPrompt, type Prompt } from '#models/prompt'
import { continueAnswer, recover, waitRetry87 } from '#models/recovery'
import { assembleContext72 } from '#models/turn-context'
import type { Adapters } from '#models/types'
import { handToNode, NODE_TURN_SENTINEL86, runPass, startWalk } from '#models/walk'
import { shouldQueue } from '#relay/connection'
import { cut } from '#rules/text'

export interface Question {
  /** What was read from files: makes it a question about them. */
  fileCtx?: string
  toolCtx?: string
  /** Gets the whole answer so far with each piece. Without it nothing is streamed. */
  onText?: (text: string) => void
  /** The turn that asks; the chat's newest one when it is not given. */
  turn?: Generation | null
  study?: string
}

/** Between one walk and the next, when the failure looks like a passing one. */
const pauses = [2000, 5000]

/**
 * Asks for an answer in the assistant's voice. It always comes to a text: the answer, or a sentence that says why there
 * is none.
 */
export async function chatWithFallbacksFor(
  chatId: string | null,
  prompt: string,
  question: Question = {},
  services: Adapters = adapters,
): Promise<string> {
  const turn = question.turn ?? newestTurn(chatId)
  const chat = (chatId && state.chats[chatId]) || openChat()
  const mayWalkAgain = turn !== null && !turn.hasAsked87
  if (turn) turn.hasAsked87 = true
  const ask = () => chatWithFallbacks(chat, prompt, { ...question, turn }, services)
  let reply = await ask()
  if (!mayWalkAgain) return reply
  for (const ms of pauses) {
    if (shouldQueue() || !isPassing(turn, reply) || !(await waitRetry87(turn, ms))) break
    reply = (await ask()) || reply
  }
  return reply
}

function isPassing({ attempts72 = [] }: Generation, reply: string): boolean {
  const isUnanswered = reply.startsWith(noAnswer) || reply.startsWith(noDocument)
  return isUnanswered && attempts72.some(({ outcome }) => outcome === 'transient')
}

const longestFile = 70_000
const longestMessage = 50_000

async function chatWithFallbacks(
  chat: Chat | null,
  prompt: string,
  { turn = null, fileCtx = '', toolCtx = '', onText, study }: Question,
  services: Adapters,
): Promise<string> {
  const question = capped(prompt, longestMessage, '[…message truncated for length…]')
  const written = buildPrompt({ chat, turn, question })
  if (chat) {
    await foldOldMessages(chat)
    logPrompt(chat, written)
  }
  const context = assembleContext72({
    chat,
    turn,
    userPrompt: question,
    fileCtx: capped(fileCtx, longestFile, '[…file content truncated for length…]'),
    toolCtx,
    systemFull: written.text,
    studyCtx91: study,
  })
  if (chat) guard('Keeping what was sent', () => late.recordLastSent132?.(chat.id, context), undefined)

  const walk = await startWalk({ context, adapters: services, onText })
  if (await handToNode(walk)) return NODE_TURN_SENTINEL86
  if (!walk.missingKey138) walk.result = await runPass(walk, legs)
  await recover(walk)
  await continueAnswer(walk)
  if (walk.result) written.spend()
  return close(walk)
}

function capped(text: string, limit: number, marker: string): string {
  return text.length > limit ? `${cut(text, limit)}\n${marker}` : text
}

/** The newest messages go to the model as they are; older ones as the chat's summary. */
const recent = 14

/** The answer comes also when this fails: it only knows less of the beginning then. */
async function foldOldMessages(chat: Chat): Promise<void> {
  const earlier = chat.messages.slice(0, -1).filter(({ hidden71 }) => !hidden71).length
  if (earlier - recent <= (chat.summarizedUpTo67 ?? 0) || !late.runCompactionFold132) return
  const isSettled = async () => {
    const { ok, reason } = await late.runCompactionFold132!(chat)
    return ok || reason === 'not-due' || reason === 'running'
  }
  if (await guard('Summing up old messages', async () => (await isSettled()) || isSettled(), false)) return
  noteCompactionSkip72(chat)
}

/** Only what changes from turn to turn is kept. Each record replaces the one before it. */
function logPrompt(chat: Chat, { added }: Prompt): void {
  const before = chat.eventLog20?.records.findLast(({ type }) => type === 'system')
  logChatEvent20(chat, 'system', { text: cut(added, 8000), replacesSeq: before?.seq ?? null })
}
