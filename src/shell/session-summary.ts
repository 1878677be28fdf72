import { holdsOthersWords } from '#chats/others-words'
import { readDevice, writeDevice } from '#core/device-store'
import { state } from '#core/state'
import { chatToRead } from '#core/whole-chats'
import { sessionSummaryText } from '#rules/answers/session-summary'

const key = 'vexora-sessions20'

interface Summary {
  text: string
  at: number
}

let current = ''

/** One line on the chat that was last talked in, for the first model call of this session. */
export async function rememberLastSession(): Promise<void> {
  const talked = Object.values(state.chats).filter((chat) => chat.messages.length > 0)
  const last = talked.sort((one, other) => other.updated - one.updated)[0]
  const chat = last && (await chatToRead(last.id))
  // In a new chat, an answer that quotes a mail would pass for what the user wants. What was said tells whether others have.
  if (!chat || holdsOthersWords(chat)) return
  const text = sessionSummaryText(chat)
  if (!text) return
  current = text
  writeDevice(key, [{ text, at: Date.now() }, ...summaries()].slice(0, 3))
}

export function sessionSummary(): string {
  return current
}

/** Later calls of the session have a history of their own. */
export function spendSessionSummary(): void {
  if (current) writeDevice(key, summaries().slice(1))
  current = ''
}

function summaries(): Summary[] {
  return readDevice(key, (value) => (Array.isArray(value) ? value : []))
}
