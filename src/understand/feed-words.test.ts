/*
 * Runs sentences through feedTurn against a chat of one assistant message, and pins both the feed
 * orders and the near misses that must give no action. Only the second table marks that message as
 * one of the feed, because bare words such as "stop it" mean the feed only right behind it.
 */
import { expect, test } from 'vitest'
import { newChat } from '#chats/new-chat'
import { feedTurn } from '#understand/feed-words'

const read = (text: string, ofFeed?: true) => {
  const chat = newChat()
  // Spreading undefined adds no key, so an unmarked message has no ofFeed at all.
  chat.messages.push({ role: 'assistant', content: 'Time is up', ts: 1, ...(ofFeed && { ofFeed }) })
  return feedTurn(text, chat)?.feed104?.action
}

test.each([
  ['Stop the feed', 'stop'],
  ['please turn my Feed off!', 'stop'],
  ['Schalte den Feed aus', 'stop'],
  ['Schalte bitte den Feed aus', 'stop'],
  ['Desactiva el feed, por favor', 'stop'],
  ['关闭Feed', 'stop'],
  ['Turn on the feed again', 'start'],
  ['Schalte den Feed wieder ein.', 'start'],
  ["What's new in my feed?", 'show'],
  ['Zeig mir meinen Feed', 'show'],
  ['mi feed', 'show'],
  ['stop it', undefined],
  ['stop', undefined],
  ['Stop the feed from scrolling in my app', undefined],
  ['How do I turn off the feed on my phone?', undefined],
  ['feed', undefined],
  ['feed the cat', undefined],
  ['What is in the feed of chickens?', undefined],
])('"%s": %s', (text, action) => {
  expect(read(text)).toBe(action)
})

test.each(['Stop it!', 'stop asking me', 'Hör auf damit', '¡Basta!', '别再问了'])(
  '"%s" stops what the Feed has brought',
  (text) => {
    expect(read(text, true)).toBe('stop')
  },
)
