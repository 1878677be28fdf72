/*
 * Checks the way of files in both directions: lvDeliverDownloads76 brings what a page has
 * downloaded into the chat, and giveFile puts a file of the chat into a page. The browser is
 * replaced by a mocked lvAct102, which answers by the action it is asked for. Where the user has
 * to agree, the call is started without awaiting it, its card is looked for in the chat and
 * answered through resolveAsk74, and only then is the result awaited. The tests share the mock and
 * the global state, so each begins with freshState().
 */
import { afterEach, expect, test, vi } from 'vitest'
import { lvAct102 } from '#browser/run/act'
import { giveFile, lvDeliverDownloads76, noteFiles } from '#browser/run/files'
import { goalOf, saying, taskOf } from '#browser/task/judging.fixture'
import { newRun, type TaskGoal } from '#browser/task/task-record'
import { resolveAsk74 } from '#chats/ask-once'
import { createChat } from '#chats/chat'
import { appendChatMessage20 } from '#chats/message'
import { late } from '#core/late'
import { state } from '#core/state'
import { postLocalImage724 } from '#talk/local-image'
import { freshState } from '../../../tests/support/fresh-state'

vi.mock('#browser/run/act', () => ({ lvAct102: vi.fn() }))

// The stubbed `fetch` would otherwise stay in place for the tests that follow.
afterEach(() => void vi.unstubAllGlobals())

test('a file that came into the chat before the page was loaded anew does not come again', async () => {
  freshState()
  const file = { url: 'https://shop.example/bill.pdf', name: 'bill.pdf', at: 5 }
  vi.mocked(lvAct102).mockResolvedValue({ downloads: [{ ...file, state: 'done' }] } as never)
  // The task already lists the same file, with the same address, name and time, as the browser
  // reports.
  const lvTask = { sessionId: 's1', downloads76: [file] }
  const run = { ...newRun(), pageState: { url: file.url, title: '', downloaded: 1 } }
  expect(await lvDeliverDownloads76(lvTask, { role: 'assistant', content: '', ts: 1, lvTask }, run as never)).toBe('')
  // The one call asks for the list; a second would mean that the file was fetched again.
  expect(lvAct102).toHaveBeenCalledTimes(1)
})

test.each([
  ['bill.csv', 'text/csv', { fileName: 'bill.csv', fileSize: 5 }],
  ['boat.png', 'image/png', { localImage40: { name: 'boat.png' } }],
])('what a page has sent stands in the chat: %s', async (name, type, fields) => {
  freshState()
  vi.stubGlobal('fetch', async () => ({ ok: true, blob: async () => new Blob(['lamps']) }))
  late.postLocalImage724 = postLocalImage724
  // Two answers in turn: the list of downloads, then where the fetched file lies. The 5 bytes are
  // those of 'lamps', and come back as `fileSize`.
  vi.mocked(lvAct102).mockImplementation((async (_: object, { action }: { action: string }) =>
    action === 'downloads'
      ? { downloads: [{ url: `https://shop.example/${name}`, name, at: 5, state: 'done' }] }
      : { url: `/live-view/files/${name}`, bytes: 5, type }) as never)
  const chat = state.chats[createChat()]!
  const lvTask = { sessionId: `s-${name}`, instruction: 'Lade die Liste herunter' }
  const message = appendChatMessage20(chat, { role: 'assistant', content: '', ts: 1, lvTask })
  const run = { ...newRun(), pageState: { url: '', title: '', downloaded: 1 } }
  const delivering = lvDeliverDownloads76(lvTask, message, run as never)
  // Until the card is there, no answer is accepted and the poll goes on.
  await vi.waitUntil(() => resolveAsk74(chat.messages.find(({ confirm74 }) => confirm74)?.confirm74?.id ?? '', 'allow'))
  await delivering
  expect(chat.messages.at(-1)).toMatchObject({ content: `„${name}“ ist heruntergeladen.`, ...fields })
})

/**
 * With 'done' the order has been met already, so a further file is one that nobody has ordered.
 */
const wanted = (name: string, state: 'pending' | 'done' = 'pending') =>
  goalOf('Download the price list', { type: 'download', name }, state)

// `asked` names the files that need a card. A strange name alone is no reason for one: 'PL-26.csv'
// comes unasked when it is the only file, but 'toolbar.csv' beside 'price-list.csv' is asked
// about.
test.each<[what: string, goals: TaskGoal[], files: string[], asked: string[]]>([
  ['what was ordered', [wanted('price list')], ['price-list.csv'], []],
  ['what was ordered, whatever its site calls it', [wanted('price list')], ['PL-26.csv'], []],
  ['all that was ordered', [wanted('prices')], ['prices-2025.csv', 'prices-2026.csv'], []],
  ['what nobody has ordered', [goalOf('Find the price', saying('39 euros'))], ['toolbar.csv'], ['toolbar.csv']],
  ['what comes beside it', [wanted('price list')], ['toolbar.csv', 'price-list.csv'], ['toolbar.csv']],
  ['what comes after it', [wanted('price list', 'done')], ['toolbar.csv'], ['toolbar.csv']],
])('only what nobody has ordered is asked about, and left after a no: %s', async (what, goals, names, asked) => {
  freshState()
  vi.stubGlobal('fetch', async () => ({ ok: true, blob: async () => new Blob(['lamps']) }))
  const downloads = names.map((name) => ({
    ...{ url: `https://shop.example/${name}`, name, at: 5, state: 'done', isPressed: true },
  }))
  vi.mocked(lvAct102).mockImplementation((async (_: object, { action }: { action: string }) =>
    action === 'downloads' ? { downloads } : { url: '/live-view/files/1', bytes: 5, type: 'text/csv' }) as never)
  const chat = state.chats[createChat()]!
  const lvTask = taskOf('Download the price list', goals, { sessionId: what })
  const message = appendChatMessage20(chat, { role: 'assistant', content: '', ts: 1, lvTask })
  const run = { ...newRun(), pageState: { url: '', title: '', downloaded: names.length } }
  let isOver = false
  const delivering = lvDeliverDownloads76(lvTask, message, run as never).then(() => (isOver = true))
  const questions: string[] = []
  // Each round says no to an open card and notes its text. It ends with the delivery and not with
  // a card, since three of the cases have none.
  await vi.waitUntil(() => {
    const card = chat.messages.find(({ confirm74 }) => confirm74 && !confirm74.resolved)
    if (card && resolveAsk74(card.confirm74!.id, 'deny')) questions.push(card.content)
    return isOver
  })
  await delivering
  expect(questions).toEqual(asked.map((name) => `Bring the downloaded file "${name}" into the chat?`))
  const come = chat.messages.flatMap(({ fileName }) => fileName ?? [])
  // A refused file must leave no message, and the others keep their order.
  expect(come).toEqual(names.filter((name) => !asked.includes(name)))
})

test('in the user’s own Chrome a file goes from the chat into the page, and past the server', async () => {
  freshState()
  const chat = state.chats[createChat()]!
  const files = [{ name: 'cv.txt', type: 'text/plain', dataUrl: 'data:text/plain;base64,aGk=' }]
  appendChatMessage20(chat, { role: 'user', content: 'Apply there', ts: 1, files }, 'typed')
  const lvTask = { mcMode19: true, url: 'https://jobs.example/' }
  const message = appendChatMessage20(chat, { role: 'assistant', content: '', ts: 2, lvTask })
  noteFiles(message)
  // Drops the calls of earlier tests, which the two checks on lvAct102 below would count.
  vi.mocked(lvAct102).mockClear()
  const field = { i: 0, tag: 'input', type: 'file', text: '', x: 0, y: 0, w: 0, h: 0 }
  const step = { action: 'setfile', element: 0, uploadId: 'cv.txt' } as const
  const around = { message, run: newRun(), page: { elements: [field] } as never }
  const giving = giveFile(message.lvTask!, step, field as never, around)
  const card = () => chat.messages.find(({ confirm74 }) => confirm74)?.confirm74
  await vi.waitUntil(card)
  // Nothing may reach the page while the question is open.
  expect(lvAct102).not.toHaveBeenCalled()
  await vi.waitUntil(() => resolveAsk74(card()!.id, 'allow'))
  expect(await giving).toBe('cv.txt')
  const deed = { action: 'dropfile', into: { selector: 'input[type=file]' }, name: 'cv.txt', base64: 'aGk=' }
  // The content travels inside the one call, as the base64 part of the `dataUrl`, with no second
  // call to store it first.
  expect(vi.mocked(lvAct102).mock.calls).toEqual([[message.lvTask, expect.objectContaining(deed), expect.anything()]])
})
