/*
 * Checks that an expensive model leaves the chat to Auto at its cap, that a chat follows a move to
 * another model, and that the banner's button sends the last question again. The functions are
 * called directly with a finished generation, so no model is asked. Each test gets a fresh state
 * and page, since the banner is read from the page's elements.
 */
import { beforeEach, expect, test } from 'vitest'
import { newChat } from '#chats/new-chat'
import { late } from '#core/late'
import type { Message } from '#core/records'
import { genEnd81, genStart } from '#core/running'
import { state } from '#core/state'
import { findId } from '#kit/page'
import { afterChatTurn156, wireCapBanner } from '#turn/expensive-models'
import { freshState } from '../../tests/support/fresh-state'
import { openPage } from '../../tests/support/page'

beforeEach(() => {
  freshState()
  openPage()
})

const expensive = 'moonshotai/kimi-k3.1-pro'

/**
 * Without movedTo the generation counts as answered by the chosen model, and the chat has no move
 * to follow.
 */
function answeredBy(model: string, movedTo?: string) {
  const generation = genStart('a')
  genEnd81(generation)
  return Object.assign(generation, { answeredBy: { model, movedTo } })
}

test('after its tenth answer an expensive model leaves the chat to Auto', () => {
  // Starting from 8, the first answer makes 9. The blank one must not count, or the cap of 10
  // would be reached before the first check. The third makes 10, which sets the model to null,
  // meaning Auto.
  const chat = newChat('Chat', { id: 'a', model76: expensive, capCount156: { [expensive]: 8 } })
  afterChatTurn156(chat, answeredBy(expensive), 'Yes.')
  afterChatTurn156(chat, answeredBy(expensive), '  ')
  expect([chat.model76, findId('capBanner156')!.classList.contains('hidden')]).toEqual([expensive, true])
  afterChatTurn156(chat, answeredBy(expensive), 'Yes.')
  expect([chat.model76, findId('capBanner156')!.classList.contains('hidden')]).toEqual([null, false])
  expect(findId('capBannerText156')!.textContent).toBe(
    'kimi-k3.1-pro is limited to 10 messages per chat: it costs many times more to run than the rest, and this page is free. Auto took over from here. Start a new chat to use kimi-k3.1-pro again.',
  )
})

test('a chat follows the model that it was moved to, where that one may be picked', () => {
  const chat = newChat('Chat', { id: 'a', model76: 'openai' })
  afterChatTurn156(chat, answeredBy('openai-fast', 'openai-fast'), 'Yes.')
  expect(chat.model76).toBe('openai-fast')
  afterChatTurn156(chat, answeredBy('nobody', 'nobody'), 'Yes.')
  expect(chat.model76).toBe('openai-fast')
})

test('the banner tries with Auto', () => {
  const question: Message = { role: 'user', content: 'Why?', ts: 1, id20: 'm1', id: 'm1' }
  const chat = newChat('Chat', { id: 'a', model76: 'openai', messages: [question] })
  // The banner was not filled by showCapBanner156 here, so its button falls back on the open chat,
  // which therefore has to be set.
  Object.assign(state, { chats: { a: chat }, currentChatId: 'a' })
  const tried: Message[] = []
  late.retrySend20 = (message) => void tried.push(message)
  wireCapBanner()
  findId('capBannerTry156')!.click()
  expect([chat.model76, tried]).toEqual([null, [question]])
})
