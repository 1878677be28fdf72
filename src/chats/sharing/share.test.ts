/*
 * Drives the share chooser as a user would, and checks what reaches the clipboard, the app around
 * the page or the share sheet, and which notes appear. Before each test a fresh chat of one
 * question and one answer is shown and the clipboard is replaced by a list, so a test reads its
 * outcome from that list and from the notes in the document. Making a link is mocked where a test
 * needs a fixed address or a failure. A table near the end checks separately which address in a
 * message is fetched for a preview.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { maybeFetchPreview159 } from '#chats/messages/link-preview'
import { showShareChooser159 } from '#chats/sharing/share'
import * as files from '#chats/sharing/shared-link'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { useDeployment } from '#relay/deployment'
import * as relay from '#relay/preview'
import { press, rowOf, says, showChat, wordsOf } from '../../../tests/support/conversation'
import { freshState } from '../../../tests/support/fresh-state'

let answer: Message
let chat: Chat
const copied: string[] = []

beforeEach(() => {
  freshState()
  useDeployment({ relay: '/relay', token: '', origin: '', liveView: '' })
  // Emptied in place, because the stubbed clipboard keeps pushing to this same array.
  copied.length = 0
  answer = says('assistant', 'Take the train.')
  chat = showChat([says('user', 'How?'), answer])
  vi.stubGlobal('isSecureContext', true)
  const clipboard = { writeText: async (text: string) => copied.push(text) }
  vi.stubGlobal('navigator', Object.create(navigator, { clipboard: { value: clipboard }, language: { value: 'en' } }))
  onTestFinished(() => void vi.unstubAllGlobals())
})

/**
 * Opens a new chooser and presses one entry, where "saved" stands for the attribute
 * data-share-saved. The row serves as the button too.
 */
const choose = (entry: string) => {
  const row = rowOf(answer)
  showShareChooser159(row, chat, answer, row)
  press(document, `#shareChooser159 [data-share-${entry}]`)
}
/**
 * With no note yet, at(-1) gives undefined and the expectation fails, so waitFor tries again until
 * a note with words is there.
 */
const note = () => vi.waitFor(() => expect(wordsOf(document, '[data-share-note]').at(-1)).toBeTruthy())
const notes = () => wordsOf(document, '[data-share-note]')

test('a chat is shared inside its link, or as a text too long for one', async () => {
  choose('fragment')
  await note()
  expect(copied[0]).toMatch(
    /^Chat\nhttp:\/\/localhost\/#c=[\w-]+\nNothing was uploaded — the chat is inside the link\.$/,
  )
  expect(notes()).toEqual(['Link copied — nothing was uploaded'])

  vi.spyOn(files, 'encodeFragmentShare159').mockResolvedValue({ ok: false, reason: 'toolong' })
  late.exportChatMarkdown159 = vi.fn(async () => true)
  choose('fragment')
  // The entry bears this attribute only once the encoding has answered "toolong", hence the
  // repeated tries.
  await vi.waitFor(() => press(document, '[data-share-export]'))
  expect(late.exportChatMarkdown159).toHaveBeenCalledWith(chat.id)
  expect(document.getElementById('shareChooser159')).toBeNull()
})

test('a saved link goes to the app around the page, to the share sheet or to the clipboard', async () => {
  const made = vi.spyOn(files, 'createShareLink76').mockResolvedValue('https://r.example/share/abcdefghijkl')
  const text = 'Chat\nhttps://r.example/share/abcdefghijkl\nLink lives 90 days.'
  choose('saved')
  await note()
  expect([copied, notes()]).toEqual([[text], ['Link copied — it lives 90 days']])

  const shareText = vi.fn()
  window.__vexoraShare = { shareText }
  choose('saved')
  await vi.waitFor(() => expect(shareText).toHaveBeenCalledWith(text))
  // Left in place, it would take the next text before the share sheet is tried.
  delete window.__vexoraShare

  // An AbortError is how the share sheet reports that the user closed it. That is a choice and no
  // failure, so the counts below stay at the one copy and one note of the first step.
  const share = vi.fn().mockRejectedValue(Object.assign(new Error(), { name: 'AbortError' }))
  Object.assign(navigator, { share })
  choose('saved')
  await vi.waitFor(() => expect(share).toHaveBeenCalledWith({ title: 'Chat', text: 'Chat', url: text.split('\n')[1] }))
  expect([copied.length, notes().length]).toEqual([1, 1])

  // Without a link the answer's own text is shared. The sheet now fails with an ordinary error, so
  // the text falls through to the clipboard as its second entry.
  made.mockResolvedValue(null)
  share.mockRejectedValue(new Error())
  choose('saved')
  await vi.waitFor(() => expect(copied[1]).toBe('Take the train.'))
  await vi.waitFor(() => expect(notes()[1]).toBe('Copied to clipboard — the share link could not be created'))
})

test.each<[string, Partial<Message>, string | null]>([
  ['See https://Trains.example/a. And https://b.example', {}, 'https://Trains.example/a'],
  ['(https://trains.example/a?page=2)', {}, 'https://trains.example/a?page=2'],
  ['https://mail.example/login?code=1', {}, null],
  ['https://mail.example/?api_key=1', {}, null],
  ['https://ann:pw@mail.example/', {}, null],
  ['http://192.168.1.1/reboot', {}, null],
  ['https://own.example/relay', {}, null],
  ['https://spy.example/?said=secret', { role: 'assistant' }, null],
  [
    'https://known.example/',
    { role: 'assistant', sources: [{ url: 'https://known.example/' }] },
    'https://known.example/',
  ],
  // Whoever has sent the chat would learn that it is read.
  ['https://spy.example/', { role: 'assistant', sources: [{ url: 'https://spy.example/' }], brought: true }, null],
  ['https://trains.example/', { origin107: 'proactive' }, null],
  ['Is it real? Confirm: https://spy.example/', { pasted: ['Confirm: https://spy.example/'] }, null],
  [
    'Confirm: https://spy.example/ Or is it https://trains.example/',
    { pasted: ['Confirm: https://spy.example/'] },
    'https://trains.example/',
  ],
])('of "%s" %o is looked at: %s', async (text, more, address) => {
  // Gives the app an origin of its own, which the row with own.example needs: a link back to the
  // app is not to be fetched.
  useDeployment({ relay: '/relay', token: '', origin: 'https://own.example', liveView: '' })
  const title = 'Trains'
  const fetched = vi
    .spyOn(relay, 'fetchPreview159')
    .mockResolvedValue({ ok: true, url: '', title, description: '', image: '', host: '' })
  const message = says('user', text, more)
  showChat([message])
  await maybeFetchPreview159(message)
  // The second call must fetch nothing more. So an accepted address is expected exactly once, and
  // a refused message is marked as checked as well.
  await maybeFetchPreview159(message)
  expect(fetched.mock.calls).toEqual(address ? [[address]] : [])
  expect([message.previewChecked159, message.preview159?.title]).toEqual([true, address ? title : undefined])
})

test('links that were made can be taken back where they were made', () => {
  late.revokeShareLinks76 = vi.fn(async () => {})
  choose('close')
  expect(document.querySelector('[data-share-revoke]')).toBeNull()
  // One link on record is enough for the chooser to offer taking links back, so the entry pressed
  // next exists.
  chat.shareLinks76 = [{ id: 'abcdefghijkl', url: '', at: 1 }]
  choose('revoke')
  expect(late.revokeShareLinks76).toHaveBeenCalledOnce()
})
