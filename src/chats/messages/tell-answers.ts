import { openQuestion } from '#chats/browser-cards'
import { messageKey } from '#chats/message'
import type { Chat, Message } from '#core/records'
import { toldTongue } from '#core/says'
import { announce } from '#kit/announce'

/** In messages: what another device has added further up is no news. */
const latest = 4

/** What has been told of the open chat, or stood there when it was opened. */
const told = new Set<string>()

/** Whoever opens a chat reads it at leisure: only what comes from now on is told. */
export function beginToTell({ messages }: Chat): void {
  told.clear()
  for (const message of messages) for (const { name } of partsOf(message)) told.add(name)
}

/** Tells those who can't see the conversation what has come into it. */
export function tellAnswers(list: HTMLElement, messages: readonly Message[]): void {
  const rows = Array.from(list.children as HTMLCollectionOf<HTMLElement>)
  for (const message of messages.slice(-latest)) {
    for (const { name, places } of message.role === 'assistant' ? partsOf(message) : []) {
      if (told.has(name)) continue
      const row = rows.findLast(({ dataset }) => dataset.msgId74 === messageKey(message))
      const words = Array.from(row?.querySelectorAll(places) ?? [], wordsOf).join(' ')
      // It may have its words only later.
      if (!words.trim()) continue
      told.add(name)
      announce(words, toldTongue(words) ?? 'en')
    }
  }
}

/** What comes by itself: an answer, another one in its place, and what a task asks while it goes on. */
function partsOf(message: Message): { name: string; places: string }[] {
  const { answerVersionIdx71: version = 0, codeWait74: code } = message
  const key = messageKey(message)
  const question = openQuestion(message)
  return [
    { name: `${key} ${version}`, places: '.content > .text, .content > .cards' },
    ...(question ? [{ name: question.id, places: '.task-question' }] : []),
    ...(code && !code.done ? [{ name: `${key} code`, places: '.code-wait' }] : []),
  ]
}

/** With its buttons, which are answers to choose from. Those of code only copy or fold it. */
function wordsOf(part: Element): string {
  const heard = part.cloneNode(true) as Element
  for (const unheard of heard.querySelectorAll('[aria-hidden="true"], .code-bar, .code-wrap button')) unheard.remove()
  for (const end of heard.querySelectorAll('p, li, td, th, strong, button'))
    end.append(end.matches('button') ? '. ' : ' ')
  return heard.textContent.replace(/\s+/g, ' ').trim()
}
