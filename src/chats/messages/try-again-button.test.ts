/*
 * Runs `rescue87` on one failed-answer notice in different places: at the end of chat B, beside a
 * run for another message, in no chat, and at the very start of chat A. Every test begins with
 * fresh state, one question in each of two chats and a mocked `late.retrySend20`, so a retry shows
 * as a call to that mock and a refusal as words on the page.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { rescue87 } from '#chats/messages/try-again-button'
import { late } from '#core/late'
import type { Message } from '#core/records'
import { genEnd81, genStart } from '#core/running'
import { state } from '#core/state'
import { says } from '#models/try-ways.fixture'
import { freshState } from '../../../tests/support/fresh-state'

beforeEach(() => {
  freshState()
})

describe('Try again', () => {
  const notice: Message = { role: 'assistant', content: 'That answer could not come through', ts: 2 }
  let button: HTMLButtonElement

  beforeEach(() => {
    document.body.innerHTML = '<div id="notify20"></div>'
    button = document.createElement('button')
    button.textContent = 'Try again'
    late.retrySend20 = vi.fn()
    says('A', 'First')
    says('B', 'Second')
  })

  test('removes the notice alone, goes to its chat, and hands on the message as it stands', () => {
    const [question] = state.chats.B!.messages
    state.chats.B!.messages.push(notice)
    rescue87(button, notice)
    expect(state.currentChatId).toBe('B')
    expect(state.chats.B!.messages).toEqual([question])
    expect(late.retrySend20).toHaveBeenCalledWith(question)
    expect(button.disabled).toBe(true)
    // The first press has disabled the button, so this one returns at once and the mock still
    // counts a single call.
    rescue87(button, notice)
    expect(late.retrySend20).toHaveBeenCalledOnce()
    expect(document.getElementById('notify20')!.textContent).toBe('')
  })

  test('leaves the answer to another message alone', () => {
    const chat = state.chats.B!
    chat.messages.push(notice)
    const generation = genStart('B')
    // This is not the key of B's question, so the run counts as belonging to another message and
    // the press is refused before anything is stopped or removed.
    generation.messageId20 = 'another'
    rescue87(button, notice)
    genEnd81(generation)
    expect([generation.stopped, chat.messages.at(-1)]).toEqual([false, notice])
    expect(document.body.textContent).toContain('Already answering in this chat')
    expect(late.retrySend20).not.toHaveBeenCalled()
  })

  test.each([
    ['nowhere', 'That reply could not be found in any chat'],
    ['first', 'There is no message of yours before that reply'],
  ])('says so when the notice stands %s', (place, words) => {
    // At index 0 the notice has no question before it. In the other case it is put into no chat,
    // so its place stays -1 and the other wording is chosen.
    if (place === 'first') state.chats.A!.messages.unshift(notice)
    // A copy, because `rescue87` splices the array in place and a mere reference would always
    // equal itself.
    const before = [...state.chats.A!.messages]
    rescue87(button, notice)
    expect(document.body.textContent).toContain(words)
    expect(button).toMatchObject({ disabled: false, textContent: 'Try again' })
    expect(state.chats.A!.messages).toEqual(before)
    expect(late.retrySend20).not.toHaveBeenCalled()
  })
})
