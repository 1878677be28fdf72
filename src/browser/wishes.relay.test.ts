import { expect, test, vi } from 'vitest'
import '#browser/offers'
import { endSession, putOnScreen } from '#browser/live/session'
import { late } from '#core/late'
import { state } from '#core/state'
import { wholeTurns } from '#turn/whole-turn.fixture'

const around = wholeTurns()

test('with a small model too, any wording has something done in the page that is open', async () => {
  await around.say('Hello')
  const chatId = state.currentChatId!
  const more = {
    targetId: null,
    engine: 'local',
    title: 'A page',
    viewUrl: '',
    mintedAt: Date.now(),
    profile: 'shared',
  }
  putOnScreen({ sessionId: 's1', url: 'https://shop.example/', ...more }, { chatId })
  const start = vi.fn(async () => undefined)
  late.lvStartTask5 = start as never
  const text = 'now ask it for the opening hours'
  state.chats[chatId]!.messages.at(-1)!.lvCard2 = { url: 'https://shop.example/', state: 'live' }
  around.models.when(
    ({ messages }) => String(messages.at(-1)?.content).includes('```step'),
    '```step\nask for the opening hours\n```',
  )
  await around.say(text, chatId)
  expect(start).toHaveBeenCalledWith(['https://shop.example/'], expect.anything(), text, expect.anything())
  endSession('s1')
})
