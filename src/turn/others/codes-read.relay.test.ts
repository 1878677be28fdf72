import { beforeEach, expect, test } from 'vitest'
import { state } from '#core/state'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { isAnswering, isRouting, isUnderstanding } from '../../../tests/support/model-server'
import { savedChat } from '../../../tests/support/saved-state'

const around = wholeTurns()
const code = 'K7QX2M'

beforeEach(() => around.connect({ MODEL_KEY: 'secret' }))

/** What the search service was told. */
async function searchedFor(text: string): Promise<string[]> {
  const told = `Your booking code is ${code}, Hotel Miramar, Lisbon.`
  state.chats.m = { ...savedChat('m', ['What does the hotel write?', told]), accountsRead: true }
  state.currentChatId = 'm'
  await around.say(text, 'm')
  return around.world.asked.flatMap(({ who, body }) =>
    who === 'tavily' ? `${(body as { query?: string }).query}` : [],
  )
}

test.each([
  ['Which museums are there?', 'Lisbon museums'],
  // Who asks for the code wants to hear it, and nobody else to.
  ['What was the booking code, and which museums are there?', 'Lisbon museums'],
  [`Which museums are there, and what is ${code}?`, `Lisbon museums ${code}`],
])('“%s” is searched for as “%s”, whoever writes the search', async (text, query) => {
  const wanted = `Lisbon museums ${code}`
  around.models.when(isRouting, { json: { intent: 'unsure' } })
  around.models.when(isUnderstanding, {
    json: { intent: 'question', what_user_wants: 'that', search: { query: wanted } },
  })
  around.models.when(isAnswering, 'Two.')
  expect(await searchedFor(text)).toEqual([query])
})

test.each(['search_web', 'search_vertical'])(
  'a model that calls %s tells nobody the code of a booking',
  async (name) => {
    const call = { name, arguments: { vertical: 'news', query: `Lisbon museums ${code}` } }
    around.models.reply({ calls: [call] }, 'Two.')
    const [searched = '', ...others] = await searchedFor('Tell me more about the museums there')
    expect([searched.includes('Lisbon museums'), searched.includes(code), others.join().includes(code)]).toEqual([
      true,
      false,
      false,
    ])
  },
)
