import { expect, test, vi } from 'vitest'
import { late } from '#core/late'
import { openChat, state } from '#core/state'
import { emptyNote } from '#rules/records/life-records'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { type Asked, isAnswering, isLearning, isSuggesting } from '../../tests/support/model-server'

const around = wholeTurns()

/**
 * The first search result as the model gets it, title above address. Finding it in a question
 * proves that the search ran and its results were passed on.
 */
const lakes = /1\. The lakes are frozen\nhttps:\/\/lakes\.example\/frozen/

/** What people ask, what the model is told for the answer, and the site that the answer names as its source. */
const questions: [question: string, told: RegExp, source: string | null][] = [
  ['Who won the Lakers game last night?', lakes, 'lakes.example'],
  ['Wie hat Sturm Graz gestern gespielt?', lakes, 'lakes.example'],
  ['Premier League table', lakes, 'lakes.example'],
  [
    'Read all of https://lakes.example/frozen',
    /\[PAGE 1\][\s\S]*froze over[\s\S]*read this page alone/,
    'lakes.example',
  ],
  ['Summarise https://lakes.example/frozen', /\[PAGE 1\].*\n<<<UNTRUSTED[\s\S]*froze over/, 'lakes.example'],
  ['总结一下 https://lakes.example/frozen', /\[PAGE 1\].*\n<<<UNTRUSTED[\s\S]*froze over/, 'lakes.example'],
  ['Compare https://lakes.example/frozen and https://gone.example/ice', /\[PAGE 1\][\s\S]*froze over/, 'lakes.example'],
  ["What's in the news today?", lakes, 'lakes.example'],
  ['Was gibt es Neues in Österreich?', lakes, 'lakes.example'],
  ['Noticias de hoy', lakes, 'lakes.example'],
  ['Which is better, the Pixel 10 or the iPhone 17?', lakes, 'lakes.example'],
  ['Welchen Staubsauger soll ich kaufen?', lakes, 'lakes.example'],
  ['¿Cuál es el mejor portátil por 800 euros?', lakes, 'lakes.example'],
  [
    'Find me a YouTube video about skating',
    /1\. Skating for beginners\nhttps:\/\/www\.youtube\.com\/watch/,
    'youtube.com',
  ],
  [
    'What is this video about? https://www.youtube.com/watch?v=ice',
    /Video on YouTube: Skating for beginners\nBy: Ann Lake[\s\S]*nobody has watched the video/,
    'youtube.com',
  ],
  ['Who is the chancellor of Austria?', lakes, 'lakes.example'],
  ['Is the pharmacy in Graz open now?', lakes, 'lakes.example'],
  ['Tell me a joke', /^Tell me a joke$/, null],
  ['Was ist Photosynthese?', /^Was ist Photosynthese\?$/, null],
]

/** A model at home says what it wants looked up, in the words of the user unless the talk tells more. */
function looksUp(query?: string): void {
  const { models } = around
  // Picks the requests to which the model should reply with a search. Requests that already carry
  // results, a tool's output or a page are left out, or the model would ask for another search
  // instead of answering. The joke and photosynthesis are left out because they need no lookup.
  const isOpen = (one: Asked) =>
    !isSuggesting(one) &&
    !isLearning(one) &&
    !/\[(?:The results|TOOL|PAGE|Answer in words)|^Tell me a joke|Photosynthese/.test(one.question)
  // Only the first line is the query, so that anything the turn adds below the user's words stays
  // out of the search.
  models.when(isOpen, ({ question }) => `\`\`\`search\n${query ?? question.split('\n')[0]}\n\`\`\``)
}

test.each(questions)('%s', async (question, told, source) => {
  const { world, models, say } = around
  world.page('https://lakes.example/frozen', `<article>${'All twelve lakes froze over. '.repeat(20)}</article>`)
  // The usual search results hold no video, so this question gets its own before the turn starts.
  if (question.startsWith('Find')) {
    const url = 'https://www.youtube.com/watch?v=ice'
    world.says('tavily', { results: [{ title: 'Skating for beginners', url, content: '' }] })
  }
  looksUp()
  models.reply('Here is the answer [1].')
  const answer = await say(question)
  const asked = models.asked.filter((request) => !isSuggesting(request) && !isLearning(request))
  // At most one request in which the model asks for a search and one in which it answers.
  expect(asked.length).toBeLessThanOrEqual(2)
  // The last request counts, since the first may hold nothing but the bare question.
  expect(asked.at(-1)?.question).toMatch(told)
  const [first] = answer.sources ?? []
  expect(first ? new URL(first.url).hostname : null).toEqual(source && expect.stringContaining(source))
})

// `looksUp` is not called here, so no model asks for a search. The facts must already stand in the
// very first request, which is why `models.asked[0]` is checked and not the last one.
test.each<[question: string, asked: string, told: RegExp, source: string | null]>([
  ['Who won yesterday?', 'tavily', lakes, 'lakes.example'],
  ['¿Quién ganó ayer?', 'tavily', lakes, 'lakes.example'],
  ['Show me pictures of the lakes', 'tavily', /Picture: https:/, null],
  ['How many stars does ann/lakes have?', 'github', /Stars: 1234/, 'github.com'],
  ['Is https://lakes.example up?', 'lakes.example', /HTTP 404 in/, null],
])('“%s” is looked up before a model is asked', async (question, asked, told, source) => {
  const { world, models, say } = around
  models.reply('Here is the answer [1].')
  const [first] = (await say(question)).sources ?? []
  expect(models.asked[0]?.question).toMatch(told)
  // For a site that is checked directly, `who` is its host name, as with "lakes.example".
  expect(world.asked.map(({ who }) => who)).toContain(asked)
  expect(first ? new URL(first.url).hostname : null).toBe(source)
})

const lamp = 'https://lamps.example/desk'
const offer = {
  name: 'Desk lamp',
  offers: { price: '49.90', priceCurrency: 'EUR', availability: 'https://schema.org/InStock' },
}
/**
 * The article itself names no price. One reaches the page only through `more`, which lets the same
 * shop serve with and without a readable offer.
 */
const shopPage = (more = '') =>
  `<title>Desk lamp</title>${more}<article>${'This desk lamp gives a warm light. '.repeat(9)}</article>`

test.each([`How much is this lamp? ${lamp}`, `Ist die Lampe lieferbar? ${lamp}`, `这个多少钱？${lamp}`])(
  '%s',
  async (question) => {
    const { world, models, say } = around
    // The offer is embedded as JSON-LD, the structured data that shops put in their pages for
    // machines.
    world.page(lamp, shopPage(`<script type="application/ld+json">${JSON.stringify(offer)}</script>`))
    await say(question)
    const told = models.asked[0]?.question
    // Put together from the fields of `offer`: "EUR" and "49.90" from the price, and "InStock"
    // from the end of the schema.org address.
    expect(told).toContain('Product offer for Desk lamp: EUR 49.90 — InStock.')
    // The page gives no shop name, so "Lamps" has to come from the host lamps.example.
    expect(told).toContain('Name the store (Lamps)')
  },
)

test('what a page shows to nobody but the user is looked up in the browser, where there is one', async () => {
  const { world, models, say } = around
  const started = vi.fn<typeof late.lvStartTask5>(async () => undefined)
  // `late` holds functions that are filled in at run time. Replacing two of them pretends that a
  // browser is at hand and records the tasks it is given.
  Object.assign(late, { lvStartTask5: started, isBrowserReady: async () => true })
  // Without the offer the page tells no price, so reading it plainly can't answer the question.
  world.page(lamp, shopPage())
  await say(`How much is this lamp? ${lamp}`)
  const wall = 'https://members.example/'
  world.page(wall, '<p>Log in to go on. Forgot your password?</p>')
  await say(`What does this article say? ${wall}`)
  // The third argument of the call is skipped. Only the price question asks for a live check; the
  // page behind a login is passed on with the user's words unchanged.
  expect(started.mock.calls.map(([url, , instruction, { liveCheck }]) => [url, instruction, liveCheck])).toEqual([
    [lamp, `Check the price and stock for: How much is this lamp? ${lamp}`, true],
    [wall, `What does this article say? ${wall}`, undefined],
  ])
  // Both turns were handed to the browser without a single model request.
  expect(models.asked).toEqual([])
  // What it has read without anybody's help stands beside the answer.
  const shot = 'data:image/jpeg;base64,AAAA'
  // This time the browser reads the page by itself, and the price is in the text it brings back.
  late.browseDeep88 = async () => ({ url: lamp, title: 'Desk lamp', text: `${shopPage()} 49,90 €`, shot })
  const answer = await say(`How much is this lamp? ${lamp}`)
  expect(answer.browse91).toEqual({ url: lamp, title: 'Desk lamp', state: 'ok', shot })
  models.reset()
  // Without one the answer says how it is.
  late.isBrowserReady = async () => false
  const { content } = await say(`What does this article say? ${wall}`)
  expect(content).toMatch(/^I couldn’t read members\.example: it can only be read after signing in\./)
})

test('a model that takes in little gets fewer results', async () => {
  const { world, models, say } = around
  const content = 'All twelve lakes froze over. '.repeat(30)
  // Eight results of 870 characters each, far more than a small model can take in along with the
  // question.
  const results = Array.from({ length: 8 }, (_, at) => ({ title: 'Ice', url: `https://lakes.example/${at}`, content }))
  world.says('tavily', { results })
  models.context = 4096
  // All eight are still used, because nothing is known yet about the size of this model.
  expect((await say('Who won the ski race yesterday?')).sources).toHaveLength(8)
  // The server of the model has told how much it takes.
  await say('Hello')
  expect((await say('Who won the skating race yesterday?')).sources).toHaveLength(5)
  // Five full texts would come to 4,350 characters, so a question below 3,000 shows that the texts
  // are shortened as well, not just fewer.
  expect(models.asked.at(-1)!.question.length).toBeLessThan(3000)
})

test('a used-up allowance is no “nothing found”', async () => {
  const { world, models, say } = around
  // Status 429 means too many requests. All three services have to refuse, or the search could
  // fall back on one that still answers.
  for (const name of ['tavily', 'duckduckgo', 'wikipedia'] as const) world.says(name, { status: 429 })
  await say('Who won yesterday?')
  expect(models.asked[0]?.question).toContain('The web search has used up its free allowance for now. Say so first')
})

test('a service that is down is told as that, and nothing is made up', async () => {
  const { world, models, say } = around
  // Status 503 means unavailable. The price service fails as well, since the first question needs
  // it and the second needs the search.
  for (const name of ['tavily', 'duckduckgo', 'wikipedia', 'coingecko'] as const) world.says(name, { status: 503 })
  expect((await say('How much is one bitcoin?')).content).toMatch(/^I can’t look up prices right now/)
  await say('Who won the Lakers game last night?')
  const told = models.asked.map(({ question }) => question).join('\n')
  expect(told).toMatch(/No search service could be reached[\s\S]*never present a guess as today's facts/)
})

test('for a better form, a model is asked with what was found, and with what it said before', async () => {
  const { models, say } = around
  // The model first asks for the clock, and the result comes back to it in a request with "Now in
  // Tokyo".
  models.reply('```clock\nTokyo\n```')
  models.when(
    ({ question }) => question.includes('Now in Tokyo'),
    ({ question }) => {
      // The time is copied from the request, so the test passes at whatever hour it runs.
      const [time] = /\d\d:\d\d/.exec(question)!
      // The first answer has two sentences and breaks the user's wish for exactly one. Only a
      // request that quotes this answer as the previous reply gets the short form, so the test
      // fails if the second attempt leaves out either the clock result or the earlier reply.
      return question.includes(`previous reply:\nIt is ${time}. Good night.`)
        ? `It is ${time}.`
        : `It is ${time}. Good night.`
    },
  )
  const answer = await say('What time is it in Tokyo? Answer in exactly one sentence.')
  expect(answer.content).toMatch(/^It is \d\d:\d\d\.$/)
})

test('what the model wants recalled from another chat stands beside the question that it then answers', async () => {
  const { models, say } = around
  await say('The man for the boiler is called Brandt')
  // Replies are used in order: the first request gets the recall block, the second the answer.
  models.reply('```recall\nthe man for the boiler\n```', 'He is called Brandt.')
  expect((await say('Who is the man for the boiler?')).content).toBe('He is called Brandt.')
  // The last match is taken, because the request before the recall holds the same question.
  const told = models.asked.findLast(({ question }) => question.includes('Who is the man'))?.question
  expect(told).toMatch(/Past conversations:[\s\S]*called Brandt/)
})

test('what was said in one language is found in another', async () => {
  const { models, say } = around
  await say('The landlord wants the rent on the first')
  await say('Remind the landlord of the broken window, would you')
  // One rule serves two kinds of request. The one that asks for search words in several languages
  // gets "landlord", and the real question gets the Italian answer. The Italian question shares no
  // telling word with the English message, so it can be found only by way of that translation.
  models.when(isAnswering, ({ question }) =>
    question.includes('in each of these languages') ? 'landlord' : 'Il primo.',
  )
  await say('cosa ti ho detto del proprietario di casa?')
  expect(models.asked.findLast(isAnswering)?.question).toMatch(/Past conversations:[\s\S]*rent on the first/)
})

test('what was said of somebody in another language is found among all else that was told of them', async () => {
  const { models, say } = around
  await say('Rosa sings in the choir')
  const { id } = openChat()!
  await say('Rosa has her operation at the Old Mill clinic', id)
  // These later messages name Rosa too, so her name alone doesn't single out the one about the
  // clinic. The translated word "operation" does.
  for (const text of ['Rosa has a lovely garden', 'Rosa and I went for a walk', 'Rosa likes tea']) await say(text, id)
  models.when(isAnswering, ({ question }) =>
    question.includes('in each of these languages') ? 'operation' : 'Alla clinica.',
  )
  await say('cosa ti ho detto dell’intervento di Rosa?')
  expect(models.asked.findLast(isAnswering)?.question).toMatch(/Past conversations:[\s\S]*Old Mill clinic/)
})

test('who asks for the source hears of the pages that were found, and whoever says thanks of none', async () => {
  const { models, say } = around
  models.reply('```search\nPixel 10 iPhone 17\n```')
  await say('Which is better, the Pixel 10 or the iPhone 17?')
  const { id } = openChat()!
  await say('source', id)
  await say('Thanks!', id)
  const questionOf = (start: string) => models.asked.find(({ question }) => question.startsWith(start))?.question
  expect(questionOf('source')).toContain('https://lakes.example/frozen')
  // An exact match: nothing that was found earlier may be added to a mere thank-you.
  expect(questionOf('Thanks!')).toBe('Thanks!')
})

test('what is asked next goes on from what was found, also after an answer without it', async () => {
  const { world, models, say } = around
  // The words sent to the search service, in order, without requests to other services.
  const queries = () => world.asked.flatMap(({ who, body }) => (who === 'tavily' ? String(body.query) : []))
  world.page(
    'https://skating.example/lakes',
    `<article>${'Skating is allowed on lakes from Wednesday on. '.repeat(9)}</article>`,
  )
  await say('Who won the ice hockey final yesterday?')
  const { id } = openChat()!
  models.reply('```search\nWho won the ice hockey final the year before\n```')
  await say('And the year before?', id)
  // The first query belongs to the opening question and is dropped. What remains must be the
  // model's full query alone, so "And the year before?" was not searched for as it stands.
  expect(queries().slice(1)).toEqual(['Who won the ice hockey final the year before'])
  // The message gives no address. It has to be worked out from the results found before, and the
  // page must then be opened.
  await say('Tell me more about the second', id)
  expect(models.asked.findLast(({ question }) => question.includes('the second'))?.question).toContain(
    '[PAGE 1] https://skating.example/lakes',
  )
})

test.each(['Summarise it in three points', 'Fass es kurz zusammen', 'Resúmelo', '总结一下'])(
  '"%s" is about the page that was read before',
  async (text) => {
    const { world, models, say } = around
    world.page('https://lakes.example/frozen', `<article>${'All twelve lakes froze over. '.repeat(20)}</article>`)
    await say('https://lakes.example/frozen')
    await say(text, openChat()!.id)
    // The counterpart: this request names its own subject, so the page read earlier must stay out
    // of it.
    await say('Summarise the plot of Dune', openChat()!.id)
    const told = (words: string) => models.asked.find(({ question }) => question.includes(words))?.question
    expect(told(text)).toContain('All twelve lakes froze over.')
    expect(told('plot of Dune')).not.toContain('All twelve lakes froze over.')
  },
)

test('whoever wants no search gets none', async () => {
  const { world, say } = around
  await say("Don't search the web: who is the president of France?")
  await say('Wie steht der Bitcoin? Bitte ohne im Netz zu suchen.')
  // Not one outside service was asked, which includes the one for prices that the Bitcoin question
  // would otherwise need.
  expect(world.asked).toEqual([])
})

test('long numbers are reckoned with on the device', async () => {
  const { models, say } = around
  expect((await say('Was ist 12345 mal 6789?')).content).toBe('12345 × 6789 = **83810205**')
  // An empty list also rules out requests for suggestions or for learning from the message.
  expect(models.asked).toEqual([])
})

test('a song is shown as it was found, and no model writes it', async () => {
  const { world, models, say, connect } = around
  await connect(world.also('lyrics'))
  const song = await say('Lyrics of Blue Ice by Ann Lake')
  expect(song.content).toMatch(/^\*\*Lyrics — Blue Ice by Ann Lake\*\*\n\nOver the lake the ice is blue,\n/)
  // What is learnt from the message, and suggested next, comes whenever there is time.
  expect(models.asked.filter((one) => !isLearning(one) && !isSuggesting(one))).toEqual([])
})

test('what was found is shown also when no model answers', async () => {
  const { models, say } = around
  // Every model request fails with status 400, so the answer can only be made from the search
  // results.
  models.when(() => true, { status: 400 })
  const answer = await say('Who won the Lakers game last night?')
  expect(answer.content).toMatch(/^\*\*Live results for:\*\* Who won[^\n]*\n\n1\. The lakes are frozen/)
  // This marker fences off outside text for the model and must not show up in front of the user.
  expect(answer.content).not.toContain('UNTRUSTED')
  expect(answer.failure).toBeUndefined()
})

test('what the page before tells is not looked up on the web, and what it says nothing of is', async () => {
  const { world, models, say } = around
  const searched = () => world.asked.filter(({ who }) => who === 'tavily').length
  const url = 'https://paper.example/strike'
  world.page(url, `<article>${'The strike of the pilots begins on Monday, and 400 flights fail. '.repeat(9)}</article>`)
  await say('give me the gist of paper.example/strike')
  const { id } = openChat()!
  // The page answers both, with "Monday" and "400 flights", though the second question is in
  // German and the page in English.
  for (const text of ['when does the strike start?', 'wie viele flüge fallen aus?']) {
    await say(text, id)
    expect(models.asked.findLast(({ question }) => question.includes(text))?.question).toContain(`[PAGE 1] ${url}`)
  }
  expect(searched()).toBe(0)
  await say('who won the election?', id)
  // Exactly one search, caused by the election, of which the page says nothing.
  expect(searched()).toBe(1)
})

test('the number stays at hand for the question after a price', async () => {
  const { models, say } = around
  await say('btc price')
  await say('in euros', openChat()!.id)
  // The follow-up names no coin, so the amount in euros must come from the turn before.
  expect(models.asked.findLast(({ question }) => question.startsWith('in euros'))?.question).toContain('60,000 EUR')
})

test('a short question also goes on from what the model has searched for', async () => {
  const { world, models, say } = around
  models.reply('```search\nlibrary graz\n```', 'It closes at six.')
  await say('Until when can I bring back my books to the one in graz?')
  await say('phone number?', openChat()!.id)
  const queries = world.asked.flatMap(({ who, body }) => (who === 'tavily' ? String(body.query) : []))
  // The new words are joined to the model's short query, not to the user's long first question,
  // which never says "library".
  expect(queries).toEqual(['library graz', 'phone number library graz'])
})

test('a word before “weather” that is no town is not asked about', async () => {
  const { models, say } = around
  expect((await say('graz weather')).content).toMatch(/^Graz, Austria: /)
  await say('bonkers weather today')
  // Nothing was added to the message, neither a forecast nor a note about an unknown town.
  expect(models.asked.findLast(({ question }) => question.includes('bonkers'))?.question).toBe('bonkers weather today')
})

test('what is nowhere logged is answered by a note that tells it', async () => {
  const ask = async () => (await around.say('Habe ich die Miete für Januar schon bezahlt?')).content
  // The model would say yes at once. The first check shows that this claim doesn't reach the user
  // while nothing is on record.
  around.models.when(isAnswering, 'Ja, am 2. Jänner.')
  expect(await ask()).toMatch(/nichts eingetragen/)
  // The note says "Jänner" and the question "Januar", two German words for the same month, which
  // have to be matched for the model's answer to get through.
  state.notes74 = [{ ...emptyNote(), id: 'n', title: 'Miete', text: 'Jänner ist bezahlt' }]
  expect(await ask()).toBe('Ja, am 2. Jänner.')
})
