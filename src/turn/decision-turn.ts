import { appendChatMessage20 } from '#chats/message'
import { postAssistant20 } from '#chats/post'
import type { Generation } from '#core/generation'
import type { Chat } from '#core/records'
import { save } from '#core/storage'
import { runDecision158 } from '#models/ask-decision'

const nothingToRead = 'Paste the message you want sorted — only text can be, not files.'

/** In a chat that sorts messages, one is judged and not answered. Whatever goes wrong is said in its card's place. */
export async function runDecisionTurn158(chat: Chat, text: string, generation?: Generation | null): Promise<void> {
  const message = text.trim()
  if (!message) {
    await postAssistant20(chat, nothingToRead)
    return
  }
  // One that was being read when the page went would say so for ever.
  chat.messages = chat.messages.filter(({ decision158 }) => !decision158?.pending)
  const card = appendChatMessage20(chat, {
    role: 'assistant',
    content: '',
    ts: Date.now(),
    decision158: { pending: true },
  })
  show(chat)
  const signal = generation?.controller.signal
  try {
    const found = await runDecision158(message, signal)
    if (!found) throw new Error('The reply is no decision.')
    const { decision: questions, elapsedMs } = found
    card.decision158 = { questions, elapsedMs: typeof elapsedMs === 'number' ? elapsedMs : null }
  } catch (error) {
    card.content = signal?.aborted ? 'Stopped before it answered.' : reasonOf(error)
    delete card.decision158
  }
  show(chat)
}

function show(chat: Chat): void {
  chat.updated = Date.now()
  save(chat)
}

const longestReason = 200

function reasonOf(error: unknown): string {
  if (!navigator.onLine) return 'You appear to be offline. Check your connection and try again.'
  const { userMessage = '' } = error as { userMessage?: string }
  return userMessage && userMessage.length < longestReason ? userMessage : 'Messages can’t be sorted right now.'
}
