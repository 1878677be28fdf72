/*
 * Takes chats in from files, from shared links and from the address of the page, and checks what
 * is opened, refused or cut on the way. Files go through importChatFile129 as blobs; links go
 * through importChatUrl129 with `fetch` replaced, so that the addresses asked for can be compared.
 * The last tests are about the composer: a link may fill it but sends nothing, and a draft begun
 * in another chat outlives both a link and an import.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { showDraft, switchChat } from '#chats/chat'
import { newChat } from '#chats/new-chat'
import { importChatFile129, importChatUrl129 } from '#chats/sharing/import'
import { draftOf, keepDraft } from '#chats/writing/composer-draft'
import { checkPromptDeepLink129, checkShareDeepLink159 } from '#chats/writing/start-links'
import { late } from '#core/late'
import { openChat, state } from '#core/state'
import { byId } from '#kit/page'
import { useDeployment } from '#relay/deployment'
import { freshState } from '../../../tests/support/fresh-state'
import { openPage } from '../../../tests/support/page'

beforeEach(() => {
  freshState()
  openPage()
})

const shared = {
  title: 'Boats',
  messages: [
    { role: 'user', content: 'Hi' },
    { role: 'assistant', content: 'Hello' },
  ],
}
/**
 * A string goes in as it is, so that broken JSON can be tried too; anything else is written as
 * JSON first.
 */
const fromFile = (data: unknown) =>
  importChatFile129(new Blob([typeof data === 'string' ? data : JSON.stringify(data)]))

// The device transfer is refused here because no `importChats76` is registered: it is then read
// like a single chat, and its format is not that of one. In the last row neither a blank text nor
// a bare number counts as a message.
test.each([
  ['{', 'That file is not valid JSON.'],
  [[shared], 'That is not a Vexora chat file.'],
  [{ ...shared, format: 'vexora-chat-export/2' }, 'That file is not a Vexora chat export.'],
  [{ format: 'vexora-device-transfer', chats: {} }, 'That file is not a Vexora chat export.'],
  [{ messages: [{ content: ' ' }, 7] }, 'That file has no messages to import.'],
])('%j is refused', async (data, error) => {
  expect(await fromFile(data)).toEqual({ ok: false, error })
  expect(Object.keys(state.chats)).toEqual([])
})

test('a chat from a file is opened as history, and says when it was cut', async () => {
  const messages = Array.from({ length: 201 }, (_, place) => ({ role: 'x', content: `Line ${place}` }))
  messages[0]!.content = 'a'.repeat(25_000)
  await fromFile({ format: 'vexora-chat-export/1', title: ' Trip ', messages })
  expect(openChat()).toMatchObject({ title: 'Trip', imported129: true })
  expect(byId('sharedBanner159').className).not.toContain('hidden')
  expect(byId('sharedBannerText159').textContent).toContain('This chat came in a file.')
  expect(openChat()!.messages.at(-1)).toMatchObject({ role: 'user', content: 'Line 199' })
  expect(byId('toastWrap132').textContent).toContain('only its first 200 messages were imported.')
  expect(byId('toastWrap132').textContent).toContain('Very long messages were shortened.')
  expect(openChat()!.messages[0]!.content.length).toBe(20_000)
  // Messages taken in at one go still need names of their own, or replies and copies could not
  // tell them apart.
  expect(new Set(openChat()!.messages.map(({ id20 }) => id20)).size).toBe(200)
})

test('the data of a whole device goes to whoever takes it over', async () => {
  // `{ chats: {} }` has no format, but its `chats` is enough to take it for a whole device. The
  // answer then has no chat in it.
  late.importChats76 = vi.fn(async () => true)
  expect(await fromFile({ chats: {} })).toEqual({ ok: true })
  // A takeover that rejects ends like one that answers false: with an error to show, not with an
  // exception.
  late.importChats76 = async () => Promise.reject(new Error('torn'))
  expect(await fromFile({ chats: {} })).toEqual({ ok: false, error: 'That transfer file could not be imported.' })
})

const link = 'https://relay.example/share/abcDEF123456'

// The second column is what `fetch` does: null where it must not be asked, an error to reject
// with, or a response. The id has to be exactly 12 letters or digits, so one more character is
// refused like one too few.
test.each([
  [' ', null, 'Paste a shared chat link first.'],
  ['https://relay.example/share/abc', null, 'That does not look like a shared chat link.'],
  [`${link}7`, null, 'That does not look like a shared chat link.'],
  [link, new TypeError(), 'That shared chat could not be reached.'],
  [
    link,
    new Response('', { status: 404 }),
    'That shared chat is no longer available. It may have expired or been removed.',
  ],
  [link, new Response('<html>'), 'That shared chat could not be read.'],
  [link, Response.json({ ...shared, ok: false }), 'That shared chat could not be read.'],
])('the link "%s" with %o is refused', async (text, answer, error) => {
  const ask = vi.fn(async () => (answer instanceof Response ? answer : Promise.reject(answer)))
  vi.stubGlobal('fetch', ask)
  expect(await importChatUrl129(text)).toEqual({ ok: false, error })
  // Text that can't be a link is turned away before anything goes over the network.
  expect(ask).toHaveBeenCalledTimes(answer ? 1 : 0)
})

test('a shared chat is opened by its link, and by the address of the page', async () => {
  const asked: string[] = []
  vi.stubGlobal('fetch', async (address: string) => {
    // Only requests for shared chats are noted, so others would not disturb the comparison below.
    if (address.includes('/share/')) asked.push(address)
    return Response.json({ ok: true, ...shared })
  })
  expect(await importChatUrl129(` ${link}?lang=en#top `)).toMatchObject({ ok: true, chat: { title: 'Boats' } })
  // The page's address names just the id, so the server to ask comes from the deployment.
  useDeployment({ relay: 'https://relay.example', token: '', origin: '', liveView: '' })
  history.replaceState(null, '', '/?share=abcDEF123456&model=x')
  await checkShareDeepLink159()
  // Spaces and `#top` are gone, and `format=json` is joined with `&` where there is a query
  // already, otherwise with `?`.
  expect(asked).toEqual([`${link}?lang=en&format=json`, `${link}?format=json`])
  // Only `share` is taken out of the address; the other parameter stays.
  expect([openChat()?.sharedBanner159, location.search]).toEqual(['kv', '?model=x'])
})

test('a link proposes words and sends nothing', () => {
  // Of 5000 characters 4000 reach the composer, and the open chat still has no messages.
  history.replaceState(null, '', `/?prompt=${'a'.repeat(5000)}`)
  checkPromptDeepLink129()
  expect([byId<HTMLTextAreaElement>('promptInput').value.length, openChat()?.messages, location.search]).toEqual([
    4000,
    [],
    '',
  ])
})

test('what the user has begun to write outlives a link and an import', async () => {
  state.chats.a = newChat('New Chat', { id: 'a' })
  state.currentChatId = 'a'
  keepDraft(state.chats.a, 'Liebe Eva,')
  showDraft(state.chats.a)
  history.replaceState(null, '', '/?prompt=Hi')
  checkPromptDeepLink129()
  const written = () => byId<HTMLTextAreaElement>('promptInput').value
  // The words of the link went to a new chat, since the composer of this one was in use.
  expect([openChat()!.id === 'a', written()]).toEqual([false, 'Hi'])
  // The import has to start from the chat with the draft, or it would prove nothing about it.
  switchChat('a')
  await fromFile(shared)
  expect([openChat()!.title, written(), draftOf({ id: 'a', ephemeral: false })]).toEqual(['Boats', '', 'Liebe Eva,'])
})
