import { appendChatMessage20 } from '#chats/message'
import { composerField } from '#chats/writing/composer'
import { guard } from '#core/guard'
import { newId } from '#core/ids'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import {
  dropGeneration,
  isAnswering,
  isAnyTurnRunning,
  newestGeneration,
  runningGenerations,
  untilNextTurn,
  untilQuiet,
} from '#core/running'
import { state } from '#core/state'
import { save } from '#core/storage'
import { mayHoldOthers } from '#memory/of-others'
import { shouldQueue } from '#relay/connection'
import { isFailed } from '#render/failure-answers'

declare module '#core/records' {
  interface Message {
    /** The scheduled task that says this, which has rules of its own. */
    ofTask?: string
  }
}

/**
 * Begins what a routine says as a turn of its chat. Many models serve one request at a time, so it waits for the user, and
 * makes room when the user asks something meanwhile. Answers why it has to wait; nothing when it runs. Its message has the
 * id that is given, so that a page that is loaded again knows that it has begun.
 */
export function startRoutine(text: string, chat: Chat, task: string, id20: string): string {
  if (isAnswering(chat.id)) return 'a reply is already running in this chat'
  if (isAnyTurnRunning()) return 'another answer was being written'
  if (composerField()?.value.trim()) return 'you were typing'
  if (shouldQueue()) return 'there was no connection'
  guard('Clearing a former failure', () => forgetFailure(text, chat), undefined)
  if (!sayAsTask(text, chat, task, id20)) return 'could not start just now'
  void guard('Making room for the user', () => makeRoom(chat.id), undefined)
  return ''
}

/** Puts what a task says into its chat, and has it answered there. False when no turn could begin. */
export function sayAsTask(text: string, chat: Chat, task: string, id20: string = newId('task-')): boolean {
  if (!text || !late.sendBackground81) return false
  const about = { id20, origin107: 'scheduled', ofTask: task } as const
  // "Every morning, do what she asks for" says it in her words.
  const whose = mayHoldOthers(text) ? { pasted: [text] } : 'typed'
  appendChatMessage20(chat, { role: 'user', content: text, ts: Date.now(), ...about }, whose)
  if (late.sendBackground81(chat.id, text, id20, [], 'scheduled')) return true
  chat.messages.pop()
  return false
}

/** A service that is down every morning is worth one failure in the chat, and not one for each morning. */
function forgetFailure(text: string, chat: Chat): void {
  const isFormer = ({ role, content, origin107 }: Message) =>
    role === 'user' && origin107 === 'scheduled' && content === text
  const place = chat.messages.findLastIndex(isFormer)
  const reply = chat.messages[place + 1]
  if (place < 0 || reply?.role !== 'assistant' || !isFailed(reply)) return
  chat.messages.splice(place, 2)
  save(chat)
}

async function makeRoom(chatId: string): Promise<void> {
  const generation = newestGeneration(chatId)
  const next = untilNextTurn()
  const id = generation?.messageId20
  if (!generation || !id) return
  await new Promise((go) => next.addEventListener('abort', go, { once: true }))
  if (!runningGenerations().includes(generation)) return
  dropGeneration(generation)
  await untilQuiet()
  const chat = state.chats[chatId]
  const message = chat?.messages.find(({ id20 }) => id20 === id)
  const isAnswered = chat?.messages.some(({ replyTo }) => replyTo === id)
  if (!message || isAnswered || isAnswering(chatId)) return
  if (late.sendBackground81?.(chatId, message.content, id, [], 'scheduled')) await makeRoom(chatId)
}
