import { clearRegen177 } from '#chats/messages/answer-anew'
import type { Whose } from '#chats/others-words'
import { postAssistant20 } from '#chats/post'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { newestGeneration } from '#core/running'
import { state } from '#core/state'
import { save } from '#core/storage'
import { isAble } from '#models/abilities'
import { hideTyping, showTyping } from '#talk/progress'
import { isSkill } from '#tools/skill-names'
import { turnSays } from '#turn/says'
import { writeMessage } from '#turn/sending/write-message'

const canvasCall = /^\/canvas(?:\s+(\S+))?\s*$/
const skillCall = /^\/([a-z][a-z\d-]*)(?:\s+(.*))?$/s

/**
 * "/run-script ls" runs that skill, "/canvas" opens the files of the chat's app, and no model is asked. Null when the
 * message is none of these. It may stand in the chat already, when it is run again; else it is told whose words it holds.
 */
export function runGesture(chat: Chat, text: string, message: Message | Whose): Promise<boolean> | null {
  const isStored = typeof message === 'object' && 'role' in message
  const stored = () => (isStored ? message : writeMessage(chat, text, message, { origin107: 'user' }))
  const canvas = canvasCall.exec(text)
  if (canvas) return openCanvas(chat, stored(), canvas[1])
  const [, name = '', words = ''] = skillCall.exec(text) ?? []
  return isSkill(name) ? callSkill(chat, stored(), name, words, !isStored) : null
}

async function openCanvas(chat: Chat, message: Message, path?: string): Promise<true> {
  chat.updated = message.ts
  save(chat)
  if (await late.openCanvas20?.(chat, path)) return true
  await postAssistant20(chat, turnSays(chat)(isAble('apps') ? 'canvas.none' : 'canvas.notYet'))
  return true
}

/** False when the message is to be answered like any other. A new one is then taken out, and the turn writes it anew. */
async function callSkill(chat: Chat, message: Message, name: string, words: string, isNew: boolean): Promise<boolean> {
  chat.updated = Date.now()
  // What it says now stands beside what it said before.
  clearRegen177(chat)
  save(chat)
  const running = late.runSkill20?.(name, words, chat)
  if (state.currentChatId === chat.id) showTyping()
  const done = await running
  if (state.currentChatId === chat.id && !newestGeneration(chat.id)) hideTyping()
  if (done?.handled) return true
  if (isNew) chat.messages = chat.messages.filter((other) => other !== message)
  save(chat)
  return false
}
