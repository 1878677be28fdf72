/*
 * Plays whole chats against a stubbed web and model server, to see when a later message is
 * answered from a page read earlier in the chat. The shared helper has the page summed up, sends
 * what comes in between, empties the logs of requests and only then sends the message under test.
 * What it returns therefore tells of that last message alone: whether the page reached a model,
 * how many searches ran and which source came first.
 */
import { expect, test } from 'vitest'
import { openChat } from '#core/state'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { isRouting, isUnderstanding } from '../../../tests/support/model-server'

const around = wholeTurns()
const url = 'https://paper.example/strike'
const page = 'The pilots of Grey Air go on strike from Monday to Wednesday. Passengers may claim a refund. '

/** What comes of a message after the page was read, and after what was said in between. */
async function ask(text: string, ...between: string[]) {
  const { world, models, say } = around
  world.page(url, `<title>Strike</title><article>${page.repeat(4)}</article>`)
  models.reply('The pilots of Grey Air are on strike.')
  await say(`give me the gist of ${url}`)
  const { id } = openChat()!
  for (const message of between) await say(message, id)
  // Without emptying both logs, the request for the gist, which had the page in it, could pass for
  // the answer's own.
  models.asked = []
  world.asked.length = 0
  models.reply('From Monday to Wednesday.')
  const { sources = [] } = await say(text, id)
  return {
    isTold: models.asked.some(({ question }) => question.includes(text) && question.includes(page.trim())),
    searched: world.asked.filter(({ who }) => who === 'tavily').length,
    source: sources[0]?.url,
  }
}

// The first text in a row is the one under test, and the others are sent before it, so the page
// may lie two turns further back.
test.each([
  ['how long does it last'],
  ['is there a phone number'],
  ['wie lange dauert das', 'danke dir'],
  ['cuánto dura', 'ok gracias'],
  ['how long is the strike', 'tell me a joke', 'ok thanks'],
])('“%s” is answered from the page that was read before', async (text, ...between) => {
  expect(await ask(text, ...between)).toEqual({ isTold: true, searched: 0, source: url })
})

test.each(['who invented the umbrella', 'weather in graz', 'btc price', 'add milk to my list', 'thanks'])(
  '“%s” is not',
  async (text) => {
    expect(await ask(text)).toMatchObject({ isTold: false, searched: 0 })
  },
)

test('news of something else are looked up, also where the words could mean the page', async () => {
  expect(await ask('who won the election')).toMatchObject({ isTold: false, searched: 1 })
  // Whether the page is shown to a model as well is left open here.
  expect(await ask('when is the next train')).toMatchObject({ searched: 1 })
})

test('a question that a quick model would send to the web stays with the page', async () => {
  const { models, connect } = around
  await connect({ MODEL_KEY: 'key' })
  models.when(isRouting, { json: { intent: 'unsure' } })
  const search = { query: 'strike duration' }
  // The model's reading asks for a search, and still none may run.
  models.when(isUnderstanding, { json: { intent: 'question', what_user_wants: 'to know', search } })
  expect(await ask('how long does it last')).toMatchObject({ isTold: true, searched: 0 })
})

test('the page is no source of an answer that has taken nothing from it', async () => {
  const { models, say } = around
  // Its result is dropped: the call is here to leave a chat that has the page in it.
  await ask('how long does it last')
  models.reply('Very well, thank you!')
  expect((await say('how are you', openChat()!.id)).sources).toBeUndefined()
})
