/*
 * Turns the pending question of a chat into a row of answer buttons at the end of the message
 * list, and sends what is pressed back into the same chat as text. With one answer allowed, a
 * press sends at once. With several, presses only fill a set, which the button for the chosen ones
 * then sends as one text.
 */
import { chatsSays } from '#chats/says'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { html, paint } from '#kit/markup'
import { findId, onPress } from '#kit/page'

/** The answers to choose from, below the question that a model has asked. What is picked lives in the row alone. */
export function renderQuestionChips130(chat: Chat): void {
  const { options = [], multiple, dismissible } = chat.r6PendingQuestion20 ?? {}
  const list = findId('messages')
  if (!list || options.length === 0) return
  const row = document.createElement('div')
  row.className = 'message assistant question-chips130'
  const says = chatsSays(chat)
  const picked = new Set<string>()
  paint(
    row,
    html`<div class="content"><div class="chips" role="group" aria-label="Answers">${options.map(
      ({ label, value }, place) =>
        html`<button type="button" class="chip" data-answer="${place}"${multiple && html` aria-pressed="false"`}>${label || value}</button>`,
    )}${multiple && html`<button type="button" class="chip" data-answer-done>${says('chosen')}</button>`}${
      dismissible && html`<button type="button" class="chip" data-answer-skip>${says('skip')}</button>`
    }</div></div>`,
  )
  const answer = (text: string) => void late.sendText?.(text, chat.id)
  onPress(row, {
    'data-answer': (place, chip) => {
      // The button holds the place of its option in the list, so "1" leads to the second one.
      const { label, value } = options[Number(place)]!
      if (!multiple) return answer(label || value)
      const key = value || label
      // `delete` tells whether the key was there, so a second press takes the choice back.
      if (!picked.delete(key)) picked.add(key)
      chip.classList.toggle('selected', picked.has(key))
      chip.setAttribute('aria-pressed', String(picked.has(key)))
    },
    'data-answer-done': () => {
      // Going through the options, not the set, keeps their order: B picked before A is still sent
      // as "A, B".
      const chosen = options.filter(({ label, value }) => picked.has(value || label))
      if (chosen.length > 0) answer(chosen.map(({ label, value }) => label || value).join(', '))
    },
    'data-answer-skip': () => answer('skip'),
  })
  list.append(row)
}
