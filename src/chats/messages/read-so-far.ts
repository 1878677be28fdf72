import { messageKey } from '#chats/message'
import { chatsSays, stepIn } from '#chats/says'
import type { Chat, Message } from '#core/records'
import { runningGenerations } from '#core/running'
import type { KeyedRow } from '#kit/keyed-rows'
import { html } from '#kit/markup'
import { growText } from '#render/growing-text'

declare module '#core/records' {
  interface Message {
    /** What had come of its answer when the connection went. */
    readSoFar?: string
  }
}

/**
 * Whoever was reading an answer when the connection went keeps what was there, also after a reload. It is no message yet:
 * the answer is written anew later, and takes its place as soon as as much of it has come.
 */
export function readSoFar(question: Message, chat: Chat): KeyedRow[] {
  const { readSoFar: text, sendState20: state } = question
  if (!text || !state) return []
  const running = runningGenerations().find(({ messageId20 }) => messageId20 === question.id20)
  if (running?.partial) return []
  const note =
    state === 'sending' ? chatsSays(chat)('restFollows') : stepIn(question, chat)('The answer broke off here.')
  const key = `so-far-${messageKey(question)}-${text.length}`
  return [
    [
      key,
      html`<div class="message assistant" data-so-far="${messageKey(question)}"><div class="avatar"><img src="assets/icon.png" alt="V"></div><div class="content"><h2 class="role visually-hidden">Vexora</h2><div class="text reading" dir="auto"></div>${
        !running && html`<p class="card-note" role="status">${note}</p>`
      }</div></div>`,
    ],
  ]
}

export const isReadSoFar = ({ dataset }: HTMLElement): boolean => dataset.soFar !== undefined

/** It looks as it did while it was being written. */
export function fillReadSoFar(list: HTMLElement, messages: readonly Message[]): void {
  for (const row of list.querySelectorAll<HTMLElement>(':scope > [data-so-far]')) {
    const question = messages.find((message) => messageKey(message) === row.dataset.soFar)
    const text = row.querySelector<HTMLElement>('.text')
    if (text && !text.hasChildNodes()) growText(text, question?.readSoFar ?? '')
  }
}
