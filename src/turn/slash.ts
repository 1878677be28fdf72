import { changed } from '#chats/changed'
import { appendChatMessage20 } from '#chats/message'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { newestGeneration } from '#core/running'
import { state } from '#core/state'
import { isSkill } from '#tools/skill-names'
import { hideTyping, showTyping } from '#turn/progress'

const skillCall = /^\/([a-z][a-z\d-]*)(?:\s+(.*))?$/s

/** "/run-script ls" runs that skill, and no model is asked. Null when the message is none of these. */
export function runGesture(chat: Chat, text: string): Promise<boolean> | null {
  const [, name = '', words = ''] = skillCall.exec(text) ?? []
  return isSkill(name) ? callSkill(chat, text, name, words) : null
}

/** False when the message is to be answered like any other: it is then taken out again, and the turn writes it anew. */
async function callSkill(chat: Chat, text: string, name: string, words: string): Promise<boolean> {
  const message = appendChatMessage20(chat, { role: 'user', content: text, ts: Date.now(), origin107: 'user' })
  chat.updated = Date.now()
  changed(chat)
  late.renderChatList?.()
  const running = late.runSkill20?.(name, words, chat)
  if (state.currentChatId === chat.id) showTyping()
  const done = await running
  if (state.currentChatId === chat.id && !newestGeneration(chat.id)) hideTyping()
  if (done?.handled) return true
  chat.messages = chat.messages.filter((other) => other !== message)
  changed(chat)
  return false
}
