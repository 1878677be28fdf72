import { logChatEvent20 } from '#chats/event-log'
import { noteOthersWords } from '#chats/others-words'
import type { Generation } from '#core/generation'
import { guard } from '#core/guard'
import { inQuiet } from '#core/in-quiet'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { untilQuiet } from '#core/running'
import { state } from '#core/state'
import { adapters } from '#models/ask-by-way'
import { assembleContext72, noteRead, questionPlace } from '#models/earlier-messages'
import { close } from '#models/failure-texts'
import { noteCompactionSkip72 } from '#models/long-talks/note-of-summary'
import { isSummaryDue, staying, waitingForSummary } from '#models/long-talks/old-messages'
import { longestMessage, noteFirstWord, USUAL_ROOM } from '#models/long-talks/room-for-talk'
import { mayGoOn } from '#models/one-try'
import { buildPrompt, type Prompt } from '#models/prompt'
import { continueAnswer, recover, waitRetry87 } from '#models/retries'
import { noteTalk } from '#models/small-calls'
import { askNode, runPass, startWalk } from '#models/try-ways'
import type { Adapters, ModelMessage, Reply, Walk } from '#models/types'
import { legs, relayOptions } from '#models/ways'
import { shouldQueue } from '#relay/connection'
import { cut } from '#rules/text'

export interface Question {
  /** What was read from files: makes it a question about them. */
  fileCtx?: string
  /** They were told whole, and the next question will come with them in the same words. */
  filesStay?: boolean
  toolCtx?: string
  /** Gets the whole answer so far with each piece. Without it nothing is streamed. */
  onText?: (text: string) => void
  /** The turn that asks, which gets its thoughts, tool calls and attempts. Without one, no running turn is touched. */
  generation?: Generation | null
  /** Ends a question that no turn asks. */
  stop?: AbortSignal
  study?: string
  /** Stands below the message, and is never cut off with the end of a long one. */
  correction?: string
}

/** Between one walk and the next, when the failure looks like a passing one. */
const pauses = [2000, 5000]

/**
 * Asks for an answer in the assistant's voice. Without a chat, or with one that is gone, nothing of any conversation is
 * told. It never throws: what went wrong stands in the reply.
 */
export async function chatWithFallbacksFor(
  chatId: string | null,
  prompt: string,
  question: Question = {},
  services: Adapters = adapters,
): Promise<Reply> {
  const { generation = null } = question
  const chat = (chatId && state.chats[chatId]) || null
  const mayWalkAgain = generation !== null && !generation.hasAsked87
  if (generation) generation.hasAsked87 = true
  if (chat)
    noteOthersWords(
      chat,
      prompt,
      question.correction ?? '',
      question.toolCtx ?? '',
      question.fileCtx ?? '',
      question.study ?? '',
    )
  const ask = () => chatWithFallbacks(chat, prompt, question, services)
  let reply = await ask()
  if (!mayWalkAgain) return reply
  for (const ms of pauses) {
    if (shouldQueue() || !isPassing(generation, reply) || !(await waitRetry87(generation, ms))) break
    reply = await ask()
  }
  return reply
}

/**
 * Asks beside a chat: the model reads it with the question at its end, and nothing of either stays there. It never
 * throws either.
 */
export function askBeside(
  chat: Chat,
  prompt: string,
  question: Pick<Question, 'onText' | 'stop'> = {},
  services: Adapters = adapters,
): Promise<Reply> {
  const copy = { ...chat, messages: [...chat.messages, { role: 'user' as const, content: prompt, ts: Date.now() }] }
  return chatWithFallbacks(copy, prompt, question, services)
}

function isPassing({ attempts72 = [], spent }: Generation, { failure }: Reply): boolean {
  const isUnanswered = failure?.kind === 'unanswered' || failure?.kind === 'document'
  return isUnanswered && mayGoOn(spent) && attempts72.some(({ outcome }) => outcome === 'transient')
}

const longestFile = 70_000
const longestLine = 1000

async function chatWithFallbacks(
  chat: Chat | null,
  prompt: string,
  { generation = null, fileCtx = '', filesStay, toolCtx = '', onText, study, stop, correction }: Question,
  services: Adapters,
): Promise<Reply> {
  const message = capped(prompt, longestMessage, '[…message truncated for length…]') + askedBelow(prompt)
  const question = correction ? `${message}\n\n${correction}` : message
  const written = buildPrompt({ chat, generation, question })
  if (chat) logPrompt(chat, written)
  const context = assembleContext72({
    chat,
    generation,
    userPrompt: question,
    fileCtx: capped(fileCtx, longestFile, '[…file content truncated for length…]'),
    filesStay,
    toolCtx,
    pictures: generation?.pictures,
    systemFull: written.text,
    wishes: written.wishes,
    studyCtx91: study,
  })

  const walk = await startWalk({ context, adapters: services, onText, stop })
  const fromNode = await askNode(walk)
  if (fromNode) {
    if (chat) noteTalk(chat, null)
  } else {
    if (!walk.missingKey138) walk.result = await runPass(walk, legs)
    await recover(walk)
    await continueAnswer(walk)
    keepTalk(walk)
  }
  if (fromNode || walk.result) written.spend()
  if (chat) void foldOldMessages(chat, context.room)
  return fromNode ? { text: fromNode } : close(walk)
}

function keepTalk(walk: Walk): void {
  const { chat, isAlone, result, context } = walk
  if (!chat || !result) return
  // Whoever answered before doesn't know of this, and may no longer be the one that the user has chosen.
  noteTalk(chat, null)
  if (!isAlone || !result.provider.startsWith('unified') || !Array.isArray(result.payload)) return
  const { model = '', pin, fileTurn } = relayOptions(walk)
  // The first word of a short talk may have waited for the model to be loaded.
  const isLong = result.payload.reduce((length, { content }) => length + content.length, 0) > 2 * USUAL_ROOM
  if (isLong) noteFirstWord(model, waitedForWords(walk))
  const messages: ModelMessage[] = [...result.payload, { role: 'assistant', content: result.value }]
  // A provider would bill all of it for each small call.
  if (!late.answeringRoute?.(model)) noteTalk(chat, { messages, options: { model, pin, fileTurn } })
  const question = chat.messages[questionPlace(chat, walk.generation)]
  if ((!context.fileCtx || context.filesStay) && !context.toolCtx) noteRead(question, result.payload.at(-1)!.content)
}

function waitedForWords({ generation, attempts }: Walk): number {
  const asked = Date.now() - (attempts.at(-1)?.durationMs ?? 0)
  return (generation?.firstToken20 ?? asked) - asked
}

/** Whoever pastes a long text often asks about it in a last line of their own, and that is what wants an answer. */
function askedBelow(text: string): string {
  const whole = text.trimEnd()
  const start = whole.lastIndexOf('\n')
  const isLost = start >= 0 && whole.length > longestMessage && whole.length - start <= longestLine
  return isLost ? whole.slice(start) : ''
}

function capped(text: string, limit: number, marker: string): string {
  return text.length > limit ? `${cut(text, limit)}\n${marker}` : text
}

/** By chat, with the room that its latest model has for the talk. */
const folding = new Map<string, number>()
/** Longer than what waits until nobody has gone on. */
const pauseBeforeFold = 1500
/** After a failure. A slow model would else work on it after each reply. */
const restMs = 10 * 60_000

/**
 * Old messages go to the model as the chat's summary. It is written when the reply stands there and nothing else is to
 * be done, so no answer ever waits for it; until then they go as they are.
 */
async function foldOldMessages(chat: Chat, roomNow: number = USUAL_ROOM): Promise<void> {
  const { runCompactionFold132: fold } = late
  const rests = Date.now() < (chat.compactionSkipped67?.last ?? 0) + restMs
  const isUnderWay = folding.has(chat.id)
  if (!fold || rests) return
  folding.set(chat.id, roomNow)
  if (isUnderWay) return
  const room = () => folding.get(chat.id) ?? roomNow
  const isDue = () => state.chats[chat.id] === chat && isSummaryDue(chat, room())
  const isSettled = async (stop: AbortSignal) => {
    const { ok, reason } = await fold(chat, stop, { staying: staying(chat, room()), room: room() })
    return ok || reason === 'not-due' || reason === 'running'
  }
  const twice = async (stop: AbortSignal) => (await isSettled(stop)) || (!stop.aborted && (await isSettled(stop)))
  // Until then the reply isn't in the chat. What else follows it goes first: a model at home still has the talk in mind.
  await untilQuiet()
  await new Promise((wake) => setTimeout(wake, pauseBeforeFold))
  await untilQuiet()
  // A chat that was brought in may hold more than can be summed up at once.
  for (let before = Number.POSITIVE_INFINITY; isDue() && waitingForSummary(chat, 0) < before; ) {
    before = waitingForSummary(chat, 0)
    const done = await guard('Summing up old messages', () => inQuiet('Summing up old messages', twice, isDue), false)
    if (done === false) noteCompactionSkip72(chat)
    if (!done) break
  }
  folding.delete(chat.id)
}

/** Only what changes from turn to turn is kept. Each record replaces the one before it. */
function logPrompt(chat: Chat, { added }: Prompt): void {
  const before = chat.eventLog20?.records.findLast(({ type }) => type === 'system')
  logChatEvent20(chat, 'system', { text: cut(added, 8000), replacesSeq: before?.seq ?? null })
}
