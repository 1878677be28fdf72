/*
 * Checks what leaves the device when a chat or a file is shared, and what a link turns into when
 * it is opened. A stubbed fetch records each request and answers with a fresh id, so tests can
 * tell a link used again from a new one and count how often the server was asked. Links that carry
 * the chat inside them need no server: they are encoded, put in the page's address and opened
 * again, which runs both halves against each other.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { newChat } from '#chats/new-chat'
import { decodeFragmentShare159, openFragmentShare159 } from '#chats/sharing/shared-chat'
import {
  createExpiringFileLink76,
  createShareLink76,
  encodeFragmentShare159,
  shareDigest76,
  shareSnapshot76,
} from '#chats/sharing/shared-link'
import type { Message } from '#core/records'
import { openChat, state } from '#core/state'
import type { FileNote } from '#files/attachment'
import { useDeployment } from '#relay/deployment'
import { says } from '../../../tests/support/conversation'
import { freshState } from '../../../tests/support/fresh-state'
import { openPage } from '../../../tests/support/page'

const asked: [string, Record<string, unknown>][] = []

beforeEach(() => {
  freshState()
  openPage()
  asked.length = 0
  useDeployment({ relay: 'https://relay.example', token: '', origin: 'https://vexora.example', liveView: '' })
  vi.stubGlobal('fetch', async (address: string, { body }: { body: string }) => {
    asked.push([address, JSON.parse(body)])
    // The request is recorded before the id is made, so the first is abcdefghij11 and the next
    // abcdefghij12. Two links are thus equal only if no second request was made.
    const id = `abcdefghij${10 + asked.length}`
    // The address of a staged file comes back relative, and the last part of the file test expects
    // it completed with the relay's origin.
    const url = address.endsWith('/dl') ? '/dl/token' : `https://relay.example/share/${id}`
    return Response.json({ ok: true, id, url })
  })
  onTestFinished(() => void vi.unstubAllGlobals())
})

const chatWith = (messages: Message[]) => newChat('Trains', { messages })

test('others get the text that the user sees, and are told what is left out', () => {
  const messages = Array.from({ length: 250 }, (_, place) => says('user', `Line ${place}`))
  messages.push(says('user', 'A correction', { hidden71: true }), says('assistant', '  '))
  messages.push(
    says('assistant', 'x'.repeat(20_001), { files: [{ name: 'a.pdf' }, { name: 'b.pdf', attachmentId20: 'b' }] }),
  )
  const { messages: shared, ...rest } = shareSnapshot76(chatWith(messages))
  expect(rest).toEqual({
    title: 'Trains',
    truncated: true,
    attachmentsOmitted: 2,
    notice:
      'Text-only excerpt — only the last 200 messages — long messages shortened — 2 attached file(s) listed by name only, contents not included.',
  })
  expect([shared.length, shared[0]!.content, shared.at(-1)!.content.length]).toEqual([200, 'Line 51', 20_000])
  expect(shared.at(-1)!.files!.map(({ status }) => status)).toEqual(['attached', 'read'])
  expect(shareSnapshot76(chatWith([says('user', 'Hi')])).notice).toBe('')
  // The warning about somebody else's account has to travel with the text, as the reader gets no
  // other sign of it. What the record says about the user stays behind.
  const warned = says('assistant', 'To AT99.', { byRecord: 'You once told me: “…”', accountOfOthers: true })
  expect(shareSnapshot76(chatWith([warned])).messages[0]!.content).toBe(
    'To AT99.\n\nBefore you pay: the account in this may be from a text that somebody else has sent.',
  )
})

test('nobody gets what the user couldn’t see', async () => {
  // Markdown shows nothing for such a line, so the user never saw it. It is cut from the first
  // message, whose line breaks remain, and the second message, which has nothing else, is dropped.
  const hidden = '[//]: # (allergic to nuts)'
  await createShareLink76(chatWith([says('assistant', `Leek soup.\n\n${hidden}`), says('assistant', hidden)]))
  expect(asked[0]![1].messages).toEqual([{ role: 'assistant', content: 'Leek soup.\n\n' }])
})

test('a chat keeps its link until something else is said in it', async () => {
  // Pins two known results, so that a change in how the digest is worked out shows up here.
  expect([shareDigest76([]), shareDigest76([{ role: 'user', content: 'abc' }])]).toEqual(['811c9dc5', 'bdecbc80'])
  const chat = chatWith([says('user', 'Name a train'), says('assistant', 'The Orient Express')])
  const first = await createShareLink76(chat)
  // A new title alone doesn't call for a new link; the changed answer further down does.
  chat.title = 'Other'
  expect(await createShareLink76(chat)).toBe(first)
  expect(asked).toHaveLength(1)
  chat.messages[1]!.content = 'The Flying Scotsman'
  expect(await createShareLink76(chat)).not.toBe(first)
  // The earlier link stays on the list beside the new one, as it may still be read and has to be
  // there to be taken back.
  expect(chat.shareLinks76).toHaveLength(2)
  // A temporary chat does get its link, which is the third request, but nothing about it is
  // written on the chat.
  const temporary = newChat('Temporary', { messages: [says('user', 'Hi')], ephemeral: true })
  await createShareLink76(temporary)
  expect([temporary.sharedLink76, temporary.shareLinks76]).toEqual([undefined, undefined])
  // Nothing but a space is nothing to share: the result is null, and the count below stays at
  // three because the server isn't asked.
  expect(await createShareLink76(chatWith([says('user', ' ')]))).toBeNull()
  expect(asked).toHaveLength(3)
  vi.stubGlobal('fetch', async () => Response.json({ ok: false }, { status: 500 }))
  expect(await createShareLink76(chatWith([says('user', 'Hi')]))).toBeNull()
})

test('a link that is about to end is not given out again', async () => {
  const chat = chatWith([says('user', 'Name a train')])
  const first = await createShareLink76(chat)
  // Makes the link 89 days old, which leaves one of its 90. The messages are unchanged, so its age
  // is the sole reason for a new one.
  chat.sharedLink76!.createdAt -= 89 * 86_400_000
  expect(await createShareLink76(chat)).not.toBe(first)
})

test('a chat travels inside its link and becomes a chat of whoever opens it', async () => {
  // Characters outside ASCII show that the text survives being turned into bytes, compressed,
  // written in link letters and read back.
  const chat = chatWith([says('user', '你好 😀'), says('assistant', 'Hello')])
  chat.model76 = 'gemini-2.5-flash'
  const link = await encodeFragmentShare159(chat)
  if (!link.ok) throw new Error(link.reason)
  expect(link.url).toMatch(/^https:\/\/vexora\.example\/#c=[\w-]+$/)
  location.hash = new URL(link.url).hash
  await openFragmentShare159()
  // Opening takes the chat out of the address, so a reload doesn't import it a second time.
  expect(location.href).not.toContain('#')
  expect(openChat()).toMatchObject({ title: 'Trains', model76: 'gemini-2.5-flash', imported129: true })
  expect(openChat()!.messages.map(({ role, content }) => [role, content])).toEqual([
    ['user', '你好 😀'],
    ['assistant', 'Hello'],
  ])
  const banner = document.getElementById('sharedBanner159')!
  expect(banner.classList.contains('hidden')).toBe(false)
  document.getElementById('sharedBannerDismiss159')!.click()
  // Dismissing leaves null on the chat, not a missing field, and the banner is not shown for it
  // again.
  expect([banner.classList.contains('hidden'), openChat()!.sharedBanner159]).toEqual([true, null])
})

test('what no link can carry, or carries wrongly, is refused', async () => {
  // Digests hardly compress. Each message has about 19,200 characters, which keeps it under the
  // 20,000 where it would be cut, while the three together are still over 32,000 letters once
  // packed.
  const noise = Array.from({ length: 3 }, (_, part) =>
    Array.from({ length: 2400 }, (_, place) => shareDigest76([{ role: 'user', content: `${part} ${place}` }])).join(''),
  )
  const long = chatWith(noise.map((text) => says('user', text)))
  expect(await encodeFragmentShare159(long)).toMatchObject({ ok: false, reason: 'toolong' })
  expect(await encodeFragmentShare159(chatWith([]))).toEqual({ ok: false, reason: 'empty' })
  const error = { ok: false, error: 'That shared link could not be read.' }
  // In turn: no letters at all, a plus sign that the link alphabet lacks, proper letters that hold
  // no readable chat, and 32,003 characters, just over the cap.
  for (const hash of ['#c=', '#c=a+b', '#c=abcd', `#c=${'a'.repeat(32_000)}`]) {
    expect(await decodeFragmentShare159(hash)).toEqual(error)
  }
  location.hash = '#c=abcd'
  await openFragmentShare159()
  // The address is cleared even though the link was unreadable, and no chat has been made from it.
  expect([location.hash, Object.keys(state.chats)]).toEqual(['', []])
  expect(document.querySelector('[data-share-note]')!.textContent).toBe(error.error)
})

test('a file is staged for one download', async () => {
  expect(await createExpiringFileLink76('a.png', 'eHg=')).toBe('https://relay.example/dl/token')
  // Refused before anything is sent, as the one recorded request below shows.
  expect(await createExpiringFileLink76('a.png', 'no base64!')).toBeNull()
  expect(asked).toEqual([['https://relay.example/dl', { name: 'a.png', b64: 'eHg=' }]])
})

test('a file that was sent counts once, beside one that was refused', () => {
  const note = (name: string) => ({ name, type: '', status: 'unread' }) as FileNote
  // a.pdf stands both among the files and in the manifest and is counted once; b.pdf is in the
  // manifest alone. Hence two left out, not three.
  const message = says('user', 'Here', { files: [{ name: 'a.pdf' }], fileManifest20: [note('a.pdf'), note('b.pdf')] })
  const { messages, attachmentsOmitted } = shareSnapshot76(chatWith([message]))
  expect([attachmentsOmitted, messages[0]!.files!.map(({ name }) => name)]).toEqual([2, ['a.pdf', 'b.pdf']])
})
