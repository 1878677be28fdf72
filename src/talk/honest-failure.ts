import { postAssistant20 } from '#chats/post'
import type { Generation } from '#core/generation'
import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { vxUserAttachmentBlock20, vxUserAttachmentEntry20 } from '#files/for-model'
import { sessionState20 } from '#kit/notices'
import { chatWithFallbacksFor } from '#models/ask'
import { mayGoOn } from '#models/attempt'
import { lastTurnNetworkFailed20 } from '#models/failures'
import { usableRecoveryAnswer724, waitRetry87 } from '#models/recovery'
import type { Reply } from '#models/types'
import { getState, hasUsableNetwork } from '#relay/connection'
import { claimsDeed, notDone } from '#rules/answers/deed-claims'
import type { SessionStateName } from '#rules/answers/stall'
import { intentTextOf } from '#rules/asks/turn-text'
import type { Dispatch } from '#talk/context'
import { unfinished } from '#talk/failure-lines'
import { markPending } from '#talk/pending-mark'
import { streamPainter } from '#talk/progress'
import type { UnderstandDiagnostics } from '#talk/reading'
import { nothingDone } from '#talk/say'
import { lastUserMessage20, leaveQueue, markSendState20 } from '#talk/send-label'
import { detectTools } from '#tools/detect'
import type { ToolRequest } from '#tools/offers'
import { READ_ONLY_ALLOWLIST34 } from '#wishes/intents'

declare module '#core/generation' {
  interface Generation {
    /** The turn has had its one recovery. */
    recoveryToken724?: string | null
    /** How the models failed in it. */
    failed?: typeof unfinished
  }
}

/** How the connection was when a message could not be understood: it may be back before the user is told. */
export interface FailureState {
  offline: boolean
  session: SessionStateName
  /** Every attempt failed on the way to the service. */
  netFailed: boolean
}

const outage: typeof unfinished = {
  content: "I'm temporarily unable to reach my AI services.",
  failure: { kind: 'unanswered' },
}

/**
 * What a message may still get that no model has understood: an answer from tools that only read. Null when its words
 * call for none.
 */
export function failedFallthrough34(text: string): { tools: ToolRequest[] | null } | null {
  const wanted = guard('Looking for tools', () => detectTools(intentTextOf(text)), [])
  const tools = wanted.filter(({ type }) => READ_ONLY_ALLOWLIST34.includes(type))
  return tools.length > 0 ? { tools } : null
}

export function captureFailureState120(diag?: Pick<UnderstandDiagnostics, 'attempts32'>): FailureState {
  const attempts = diag?.attempts32 ?? []
  const failedOnTheWay = ({ outcome, net20 }: (typeof attempts)[number]) =>
    (outcome === 'PROVIDER_ERROR' || outcome === 'ROUTER_ERROR') && net20 === true
  return {
    offline: ['no_network', 'server_unavailable', 'captive_portal'].includes(getState()) || !hasUsableNetwork(),
    session: sessionState20().state,
    netFailed: attempts.length > 0 && attempts.every(failedOnTheWay),
  }
}

const isInterrupted = (session: SessionStateName) => session === 'reconnecting' || session === 'interrupted'

/** Only what is proven is called an outage. */
export function provenOutage114(state?: FailureState): boolean {
  if (state?.offline) return true
  if ((state && isInterrupted(state.session)) || isInterrupted(sessionState20().state)) return false
  return ['no_network', 'server_unavailable'].includes(getState()) || !navigator.onLine
}

/**
 * Ends a turn whose message no model has understood: it waits for the connection, or gets an answer in words alone, or
 * the user is told in one line what is the matter.
 */
export async function understandingTerminal724(
  text: string,
  chat: Chat,
  generation: Generation,
  state: FailureState,
): Promise<Dispatch> {
  const message = lastUserMessage20(chat)
  const wait = (): Dispatch => {
    markPending({ chat, message, text })
    return { handled: true, waiting81: true }
  }
  const isCut = isInterrupted(state.session) || isInterrupted(sessionState20().state)
  if (state.offline || state.netFailed || isCut) return wait()

  if (message?.id20 && message.id20 === chat.terminalFor724) return { handled: true }
  chat.terminalFor724 = message?.id20

  const answer = generation.recoveryToken724 ? '' : await recoverInWords(text, chat, generation)
  if (generation.stopped) return { handled: true }
  if (answer) {
    await postAssistant20(chat, answer)
    leaveQueue(message)
    markSendState20(chat, message)
    return { handled: true }
  }
  if (message?.queueId20 && lastTurnNetworkFailed20(generation)) return wait()

  const isOutage = provenOutage114(state)
  const { content, failure } = isOutage ? outage : (generation.failed ?? unfinished)
  const line = await postAssistant20(chat, content, { failure })
  if (!isOutage) guard('Offering the next stage of a build', () => late.attachStageAction32?.(chat, line), undefined)
  leaveQueue(message)
  markSendState20(chat, message, 'failed')
  return { handled: true }
}

/** Between one try and the next, while the failures look like passing ones. */
const pauses = [0, 2000, 5000]

async function recoverInWords(text: string, chat: Chat, generation: Generation): Promise<string> {
  generation.recoveryToken724 = `r724_${Date.now().toString(36)}`
  // The pauses are ours: the walk is not to make its own on top.
  generation.hasAsked87 = true
  for (const ms of pauses) {
    if (ms > 0) {
      const isPassing = generation.attempts72?.some(({ outcome }) => outcome === 'transient')
      if (!isPassing || !mayGoOn(generation.spent) || !(await waitRetry87(generation, ms))) return ''
    }
    // Nobody has read what the message wants, so a model could take it for done.
    const { text: answer, failure } = await chatOnlyFallback76(`${text}\n\n${nothingDone.note}`, chat, generation)
    if (!failure && usableRecoveryAnswer724(answer)) return claimsDeed(text, answer) ? notDone : answer.trim()
    if (failure?.kind === 'unanswered') generation.failed = { content: answer, failure }
  }
  return ''
}

/** The model answers in words, with no tool at hand and nothing done. */
export function chatOnlyFallback76(text: string, chat: Chat, generation: Generation): Promise<Reply> {
  const ask = async () => {
    const fileCtx = await fileTextForChatFallback76(chat, text)
    return chatWithFallbacksFor(chat.id, text, { fileCtx, generation, onText: streamPainter(generation) })
  }
  return guard('Answering in words alone', ask, { text: '', failure: { kind: 'fault' } })
}

/** An earlier file counts when it came just now, or when the question names it. */
export function fileTextForChatFallback76(chat: Chat, question: string): Promise<string> {
  const named = question.toLowerCase()
  const read = async () => {
    const messages = chat.messages.filter(({ role }) => role === 'user').reverse()
    for (const [index, { fileManifest20: notes = [], fileText }] of messages.entries()) {
      const isRecent = index < 2
      const meant = notes.filter(({ name }) => isRecent || named.includes(name.toLowerCase()))
      const texts = await Promise.all(meant.map((note) => vxUserAttachmentEntry20(note, question)))
      const found = texts.filter(Boolean).join('\n\n')
      if (found) return vxUserAttachmentBlock20(found)
      if (isRecent && fileText?.trim()) return vxUserAttachmentBlock20(framed(fileText))
    }
    return ''
  }
  return guard('Finding the file that a question is about', read, '')
}

const framed = (text: string) =>
  `[Previously attached file content — use this as the source for questions about that file.]\n${text}\n[End of previously attached file content.]`
