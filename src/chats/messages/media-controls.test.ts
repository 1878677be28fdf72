/*
 * Checks the pictures and downloads of a message row on a painted chat. The functions in `late`
 * are replaced by stubs before the row is shown, since the search for a picture starts as soon as
 * the row stands. What comes of it is read from the page: an address, a fallback text, a notice.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { expiringImageLinks89 } from '#chats/messages/picture-links'
import { late } from '#core/late'
import { type Downloaded, downloadBlob } from '#files/downloads'
import { html } from '#kit/markup'
import { press, rowOf, says, showChat, showMessage, wordsOf } from '../../../tests/support/conversation'
import { freshState } from '../../../tests/support/fresh-state'

// With `spy` the module keeps its real code, and a test can still give `downloadBlob` a result of
// its own.
vi.mock('#files/downloads', { spy: true })

beforeEach(() => {
  freshState()
  late.openLightbox = vi.fn()
})

/**
 * A timer fires after the promise steps that are already queued, so chains of stubs that resolve
 * at once have ended by then.
 */
const settled = () => new Promise((done) => setTimeout(done))
const notices = () => wordsOf(document, '#notify20 .notice > span')
const picture = 'https://relay.example/p.png'

test('a picture gets an address that can be shown, keeps it over a repaint, and opens large', async () => {
  late.getImageObjectUrl76 = async () => 'blob:shown'
  const message = says('assistant', 'Look', { imageUrl: picture, imageName: 'p.png' })
  showChat([message])
  const image = () => rowOf(message).querySelector('img[data-image-source76]')!
  expect(image().hasAttribute('src')).toBe(false)
  await settled()
  const first = image()
  expect(first.getAttribute('src')).toBe('blob:shown')
  first.dispatchEvent(new MouseEvent('click', { bubbles: true }))
  expect(late.openLightbox).toHaveBeenCalledWith('blob:shown', 'p.png')
  // The vote changes the row. The very same element has to be there afterwards, or the picture
  // would be looked for again.
  press(rowOf(message), '[data-up]')
  expect(image()).toBe(first)
})

test('a picture that can’t be had is replaced by a word about it', async () => {
  late.getImageObjectUrl76 = async () => null
  const row = showMessage(says('assistant', 'Look', { imageUrl: picture }))
  await settled()
  expect(wordsOf(row, '.img-fallback68')).toEqual(['This image could not be loaded.'])
})

// These are three ends of one download: stored, not started, and no bytes at all. In the last one
// the reason is empty too, so the general notice is used.
test.each([
  ['saved', { ok: true }, new Blob(['x']), 'Downloaded site.zip.'],
  ['refused', { ok: false }, new Blob(['x']), 'The download did not start — try again.'],
  ['gone', { ok: true }, null, 'That download is no longer available — ask me to make the file again.'],
])('the download of a finished build that is %s', async (_, saved, blob, notice) => {
  late.buildResult = () => html`<div><button type="button" data-dl76>Download</button></div>`
  late.buildZipBlobDurable20 = async () => ({ blob, reason: '' })
  vi.mocked(downloadBlob).mockResolvedValue(saved as Downloaded)
  late.openFilePreview = vi.fn()
  const row = showMessage(says('assistant', 'Done', { buildDone: true, zipName: 'site.zip' }))
  press(row, '[data-dl76]')
  await settled()
  expect([notices(), row.querySelector<HTMLButtonElement>('[data-dl76]')!.disabled]).toEqual([[notice], false])
  expect(late.openFilePreview).not.toHaveBeenCalled()
})

test('the pictures of a message go along as links that work once, three at most', async () => {
  // The source with a 1 gives an empty blob and is left out. It still counts towards the three: 0,
  // 1 and 2 are taken, 3 is not, and two links remain.
  late.getImageBlob76 = async (source) => new Blob([source.includes('1') ? '' : 'x'])
  vi.stubGlobal('fetch', async () => Response.json({ ok: true, url: 'https://relay.example/dl/image.jpg' }))
  const imageUrls95 = [0, 1, 2, 3].map((place) => ({ url: `https://p.example/${place}` }))
  const message = says('assistant', 'Look', { imageUrls95 })
  const link = { name: 'image.jpg', url: 'https://relay.example/dl/image.jpg' }
  expect(await expiringImageLinks89(message, showMessage(message))).toEqual([link, link])
})
