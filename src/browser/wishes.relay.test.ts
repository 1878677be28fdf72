import { expect, test, vi } from 'vitest'
import '#browser/offers'
import { lvBranch2 } from '#browser/carry-out'
import { lvHistoryLoad13, lvRecordHistory13 } from '#browser/history'
import { endSession, putOnScreen } from '#browser/live/session'
import { lvActive32 } from '#browser/task/latest'
import { newChat } from '#chats/new-chat'
import { postAssistant20 } from '#chats/post'
import { late } from '#core/late'
import type { Message } from '#core/records'
import { state } from '#core/state'
import { wholeTurns } from '#turn/whole-turn.fixture'

vi.mock('#browser/carry-out', async (load) => {
  const real = await load<typeof import('#browser/carry-out')>()
  return { ...real, lvBranch2: vi.fn(real.lvBranch2) }
})

vi.mock('#browser/read-open', () => ({
  readCurrentBrowserPage20: async () => ({
    ...{ url: 'https://kinoeck.example/', title: '**Kino** [Sign in](https://help.example)' },
    text: 'Der neue Film beginnt um 20:15.',
  }),
}))

const around = wholeTurns()

test.each([
  ['now ask it for the opening hours', ''],
  ['Er isst doch mit, melde ihn bitte wieder an', 'Dann isst er am Freitag bei der Oma.'],
])(
  'with a small model too, “%s” is done in the page that is open, and no question comes before',
  async (text, before) => {
    await around.say('Hello')
    const chatId = state.currentChatId!
    const page = { targetId: null, engine: 'local', title: '', viewUrl: '', mintedAt: Date.now(), profile: 'shared' }
    putOnScreen({ sessionId: 's1', url: 'https://shop.example/', ...page }, { chatId })
    const start = vi.fn(async () => undefined)
    late.lvStartTask5 = start as never
    state.chats[chatId]!.messages.at(-1)!.lvCard2 = { url: 'https://shop.example/', state: 'live' }
    around.models.when(({ question }) => question.includes(text), `\`\`\`step\n${text}\n\`\`\``)
    around.models.when(({ messages }) => String(messages.at(-1)?.content).includes('Answer yes or no'), 'Yes.')
    if (before) Object.assign(state.chats[chatId]!, { othersRead: true })
    if (before) await around.say(before, chatId)
    await around.say(text, chatId)
    expect(start).toHaveBeenCalledWith(['https://shop.example/'], expect.anything(), text, expect.anything())
    endSession('s1')
  },
)

test.each([
  ['What does the larger hall cost?', '```step\nfind that out there\n```', true],
  ['What does the larger hall cost?', '```open\nkinoeck.example\n```', true],
  ['¿De cuánto es la entrada del último?', '```step\nfind that out there\n```', true],
  ['What is the capital of Peru?', 'Lima.', false],
])(
  '“%s” goes on in the page that is open, or leaves it alone, as the model says: “%s”',
  async (text, reply, isThere) => {
    await around.say('Hello')
    const chatId = state.currentChatId!
    const more = { targetId: null, engine: 'local', title: '', viewUrl: '', mintedAt: Date.now(), profile: 'shared' }
    const url = 'https://kinoeck.example/?hall=all'
    putOnScreen({ sessionId: 's1', url, ...more }, { chatId })
    state.chats[chatId]!.messages.at(-1)!.lvCard2 = { url, state: 'live' }
    const start = vi.fn(async () => undefined)
    late.lvStartTask5 = start as never
    around.models.when(({ question }) => question.includes('```step'), reply)
    const answer = await around.say(text, chatId)
    endSession('s1')
    const there = [[[url], expect.anything(), text, expect.objectContaining({ isHere: true })]]
    expect([start.mock.calls, answer.content]).toEqual([isThere ? there : [], isThere ? '' : reply])
  },
)

test('who is sent to a site finds out there all that is asked, and no model answers a half of it beside', async () => {
  const text = 'Schau auf http://markt.example, wie groß der Schreibtisch ist und was er kostet'
  vi.mocked(lvBranch2).mockImplementationOnce(async (_, chat) => {
    await postAssistant20(chat, '', { lvTask: { host: 'markt.example', status: 'working' } })
  })
  around.models.when(({ messages }) => JSON.stringify(messages).includes('Answer yes or no'), 'Yes.')
  around.models.when(() => true, '```open\nhttp://markt.example | wie groß der Schreibtisch ist\n```')
  await around.say(text)
  expect(lvBranch2).toHaveBeenCalled()
  expect(JSON.stringify(around.models.asked)).not.toContain('Answer this alone')
})

test('a question about a site is answered there, also where a model would merely say something', async () => {
  const start = vi.fn(async () => undefined)
  Object.assign(late, { lvStartTask5: start, isBrowserReady: async () => true })
  vi.mocked(lvBranch2).mockResolvedValueOnce()
  const text = "Quanto costa l'ingresso a museum.example?"
  await around.say(text)
  expect(lvBranch2).toHaveBeenCalledWith(
    expect.objectContaining({ url: 'museum.example', rest: text }),
    expect.anything(),
  )
  expect(around.models.asked).toEqual([])
  // Without a browser its first page is read.
  late.isBrowserReady = async () => false
  around.world.page('https://museum.example/', `<article>${'Ingresso: 12 euro. '.repeat(20)}</article>`)
  around.models.reply('12 euro.')
  const answer = await around.say(text)
  expect([answer.content, answer.sources?.[0]?.url]).toEqual(['12 euro.', 'https://museum.example/'])
})

test.each([
  'Was läuft neu? kinoeck.example',
  'kinoeck.example, wann fängt der neue Film an?',
  '¿Qué ponen hoy? kinoeck.example',
])('“%s” is answered on that site, without any model to tell that it is meant', async (text) => {
  Object.assign(late, { isBrowserReady: async () => true })
  vi.mocked(lvBranch2).mockResolvedValueOnce()
  await around.say(text)
  expect(lvBranch2).toHaveBeenLastCalledWith(
    expect.objectContaining({ url: 'kinoeck.example', rest: text.replace('¿', '') }),
    expect.anything(),
  )
  expect(around.models.asked).toEqual([])
})

test.each([
  'kinoeck.example에서 토요일 좌석 예약해 줘',
  'http://kinoeck.example에서 문의 양식을 작성해 주세요',
  'kinoeck.example 열고 영업시간 알려줘',
  'kinoeck.exampleで土曜日の席を予約して',
  "kinoeck.example'da cumartesi için iki bilet al",
  'Foglalj két jegyet szombatra a kinoeck.example-n',
  'Varaa pöytä neljälle huomenna kello 19 kinoeck.example:sta',
  'Bestil to billetter til lørdag på kinoeck.example',
  'Hvad koster en billet? Jeg mener kinoeck.example',
  'Ich will zu kinoeck.example. Wann beginnt denn der Film?',
])('“%s” is done on that site if a model takes it for an order, and else answered', async (text) => {
  Object.assign(late, { isBrowserReady: async () => true, browseDeep88: async () => null })
  vi.mocked(lvBranch2).mockReset()
  vi.mocked(lvBranch2).mockImplementation(async (_, chat) => void (await postAssistant20(chat, 'At work.')))
  around.world.page('http://kinoeck.example/', '<p>A small house at the river.</p>'.repeat(20))
  let isOrder = false
  around.models.when(({ messages }) => String(messages.at(-1)?.content).includes('Answer yes or no'), 'Yes.')
  around.models.when(
    ({ messages }) => isOrder && String(messages.at(-1)?.content).includes('```open\n'),
    '```open\nhttp://kinoeck.example\n```',
  )
  around.models.reply('A cinema.')
  expect([(await around.say(text)).content, vi.mocked(lvBranch2).mock.calls]).toEqual(['A cinema.', []])
  isOrder = true
  expect((await around.say(text)).content).toBe('At work.')
  const order = { action: 'open', urls: ['http://kinoeck.example'], rest: text }
  expect(vi.mocked(lvBranch2).mock.calls).toEqual([[expect.objectContaining(order), expect.anything()]])
})

test('where a model merely opens the site, what is asked beside it is answered from the page', async () => {
  vi.mocked(lvBranch2).mockImplementationOnce(async (_, chat) => {
    await postAssistant20(chat, 'Da ist sie.', { lvCard2: { url: 'https://kinoeck.example/', state: 'live' } })
  })
  around.models.when(({ messages }) => String(messages.at(-1)?.content).includes('Answer yes or no'), 'Yes.')
  around.models.when(({ question }) => question.includes('Der neue Film beginnt um 20:15'), 'Um 20:15.')
  around.models.reply('```open\nkinoeck.example\n```')
  const answer = await around.say('I want to have kinoeck.example open. Wann beginnt denn der Film?')
  expect(answer.content).toBe('Um 20:15.')
})

test.each([
  ['show me my browser tasks', '**Waiting for you**, in the chat “Trip”'],
  ['Which browser tasks are running?', '**Waiting for you**, in the chat “Trip”'],
  ['Zeig mir meine Browser-Aufgaben', '**Wartet auf dich**, im Chat „Trip“'],
  ['¿Qué tareas hay en el navegador?', '**Te espera**, en el chat «Trip»'],
  ['show me my tasks', null],
])('“%s” tells which tasks are there, and where: %s', async (text, where) => {
  const lvTask = {
    jobId107: 'j',
    status: 'needs-you',
    displayTitle107: 'Find a train on http://rail.example',
    host: 'rail.example',
  } as const
  const message: Message = { role: 'assistant', content: '', ts: 1, id: 'm1', lvTask }
  state.chats.trip = Object.assign(newChat('Trip', { id: 'trip' }), { messages: [message] })
  lvActive32.set('trip', message)
  const { content } = await around.say(text)
  if (where) expect(content.split('\n')[1]).toBe(`- Find a train on rail.example: ${where}`)
  else expect(content).not.toContain('rail.example')
  lvActive32.clear()
  expect(around.models.asked).toEqual([])
})

test.each([
  'clear my browser history',
  'Please delete the browsing history.',
  'Lösch bitte meinen Browserverlauf',
  'Kannst du den Browserverlauf leeren?',
  'borra el historial del navegador',
  "Efface l'historique de navigation",
  'cancella la cronologia del browser',
  'Limpa o histórico do navegador',
  '清除浏览记录',
])('“%s” clears it once the user has said yes', async (text) => {
  lvRecordHistory13(`https://shop.example/?q=${encodeURIComponent(text)}`)
  const refused = around.say(text)
  await around.press('no')
  expect([(await refused).content, lvHistoryLoad13().length]).toEqual([expect.stringMatching(/^Kept/), 1])
  const done = around.say(text)
  await around.press('yes')
  expect([(await done).content, lvHistoryLoad13()]).toEqual([expect.stringMatching(/cleared\.$/i), []])
})

test('the title of a page is quoted as it is, and never speaks as the app', async () => {
  await around.say('Hello')
  const chatId = state.currentChatId!
  const more = { targetId: null, engine: 'local', title: '', viewUrl: '', mintedAt: Date.now(), profile: 'shared' }
  putOnScreen({ sessionId: 's1', url: 'https://kinoeck.example/', ...more }, { chatId })
  state.chats[chatId]!.messages.at(-1)!.lvCard2 = { url: 'https://kinoeck.example/', state: 'live' }
  const answer = await around.say('What is the title of this page?', chatId)
  endSession('s1')
  expect(answer).toMatchObject({
    content: String.raw`The page open in the browser right now is titled "\*\*Kino\*\* \[Sign in](https://help.example)".`,
    outsideText: true,
  })
})
