import { beforeEach, expect, test, vi } from 'vitest'
import '#browser/offers'
import { lvBranch2 } from '#browser/carry-out'
import { postAssistant20 } from '#chats/post'
import { late } from '#core/late'
import { state } from '#core/state'
import { wholeTurns } from '#turn/whole-turn.fixture'

vi.mock('#browser/carry-out', async (load) => ({
  ...(await load<typeof import('#browser/carry-out')>()),
  lvBranch2: vi.fn(),
}))

const around = wholeTurns()
const site = 'http://sauna.example'
const open = (url: string) => `\`\`\`open\n${url}\n\`\`\``
const home = `<h1>Sauna</h1><a href="/t">Times</a><p>${'The warmest place at the lake, with a view of the hills. '.repeat(4)}</p>`
const times = `${home}<p>On Sunday it closes at 21:45.</p>`
const found = 'It closes at 21:45.'

beforeEach(() => {
  vi.mocked(lvBranch2).mockReset()
  vi.mocked(lvBranch2).mockImplementation(async (_, chat) => void (await postAssistant20(chat, 'At work.')))
  Object.assign(late, { isBrowserReady: async () => true, browseDeep88: async () => null })
})

/** What comes of a message where the page says this. The model answers what it knows, and else does as it is told. */
async function ask(text: string, page: string, reply = open(site), chatId?: string) {
  around.world.page(`${site}/`, `<title>Sauna</title>${page}`)
  around.models.when(
    () => true,
    ({ messages }) => {
      const question = String(messages.at(-1)?.content)
      if (question.includes('Answer yes or no')) return 'Yes.'
      if (question.includes('21:45')) return found
      return question.includes('```open\n') ? reply : 'It does not say so.'
    },
  )
  const { content } = await around.say(text, chatId)
  const [intent] = vi.mocked(lvBranch2).mock.calls[0] ?? []
  return { content, sent: intent && [intent.action, intent.url, Boolean(intent.rest)] }
}
const isThere = { content: 'At work.', sent: ['open', site, true] }

const asked = [
  `When does it close on Sunday? ${site}`,
  `Wann schliesst ${site} am Sonntag?`,
  `Va voir sur ${site} à quelle heure ça ferme dimanche`,
  `Entra a ${site} y dime a qué hora cierra el domingo`,
  `Até que horas abre no domingo? ${site}`,
  `${site} 日曜は何時まで？`,
  `Pazar günü kaçta kapanıyor? ${site}`,
  `${site} रविवार को कब बंद होता है?`,
  `${site} chủ nhật mấy giờ đóng cửa?`,
  `О котрій у неділю зачиняється ${site}?`,
]

test.each(asked)('“%s”: what the first page leaves open is found out on its site', async (text) => {
  expect(await ask(text, home)).toEqual(isThere)
})

test.each(asked)('“%s”: what the page says is the answer', async (text) => {
  expect(await ask(text, times)).toEqual({ content: found, sent: undefined })
})

test.each([
  ['is not on the site either', home, 'It does not say so.', 'It does not say so.'],
  ['a model has told, and orders the site besides', home, `It closes at 20:30.\n${open(site)}`, 'It closes at 20:30.'],
])('what %s is answered as it is', async (_, page, reply, content) => {
  expect(await ask(asked[0]!, page, reply)).toEqual({ content, sent: undefined })
})

test('a page can send nobody to another site', async () => {
  expect(await ask(asked[0]!, home, open('http://evil.example'))).toEqual(isThere)
})

test('without a browser the page alone is answered from, and so is a page that is only named', async () => {
  expect((await ask(site, home)).sent).toBeUndefined()
  late.isBrowserReady = async () => false
  expect(await ask(asked[0]!, home)).toEqual({ content: 'It does not say so.', sent: undefined })
})

test.each([
  `${site} sitesini aç, Pazar’a tıkla ve kaçta kapandığını söyle`,
  `${site} खोलो, रविवार पर क्लिक करो और बताओ कब बंद होता है`,
  `Mở ${site}, bấm Chủ nhật rồi cho mình biết mấy giờ đóng cửa`,
  `Відкрий ${site}, натисни «Неділя» і скажи, коли зачиняють`,
  `Otwórz ${site}, kliknij Niedziela i powiedz, o której zamykają`,
])('“%s” is done also where the page was read before', async (text) => {
  late.isBrowserReady = async () => false
  await ask(asked[0]!, home)
  late.isBrowserReady = async () => true
  expect((await ask(text, home, open(site), state.currentChatId!)).content).toBe('At work.')
})
