import { beforeEach, expect, test, vi } from 'vitest'
import { expiringImageLinks89 } from '#chats/media-controls'
import { late } from '#core/late'
import { html } from '#kit/markup'
import { press, rowOf, says, showChat, showMessage, wordsOf } from '../../tests/support/conversation'
import { freshState } from '../../tests/support/fresh-state'

beforeEach(() => {
  freshState()
  late.openLightbox = vi.fn()
})

const settled = () => new Promise((done) => setTimeout(done))
const notices = () => wordsOf(document, '#notify20 .notice > span')
const picture = 'https://relay.example/p.png'

test('a picture gets an address that can be shown, keeps it over a repaint, and opens large', async () => {
  late.resolveImageDisplay76 = vi.fn(async () => 'blob:shown')
  const message = says('assistant', 'Look', { imageUrl: picture, imageName: 'p.png' })
  showChat([message])
  const image = () => rowOf(message).querySelector('img[data-image-source76]')!
  expect(image().hasAttribute('src')).toBe(false)
  await settled()
  const first = image()
  expect(first.getAttribute('src')).toBe('blob:shown')
  first.dispatchEvent(new MouseEvent('click', { bubbles: true }))
  expect(late.openLightbox).toHaveBeenCalledWith('blob:shown', 'p.png')
  press(rowOf(message), '[data-up]')
  expect(image()).toBe(first)
})

test('a picture that can’t be had is replaced by a word about it', async () => {
  late.resolveImageDisplay76 = async () => null
  late.imgFallback68 = vi.fn()
  const row = showMessage(says('assistant', 'Look', { imageUrl: picture }))
  await settled()
  expect(late.imgFallback68).toHaveBeenCalledExactlyOnceWith(row.querySelector('.img-card img'))
})

test.each([
  ['saved', { ok: true }, new Blob(['x']), 'Downloaded site.zip.'],
  ['refused', { ok: false }, new Blob(['x']), 'The download did not start — try again.'],
  ['gone', { ok: true }, null, 'That download is no longer available — ask me to make the file again.'],
])('the download of a finished build that is %s', async (_, saved, blob, notice) => {
  late.fileCardHtml76 = () =>
    html`<div data-filecard data-name="site.zip"><button type="button" data-dl76>Download</button></div>`
  late.buildZipBlobDurable20 = async () => ({ blob, reason: '' })
  late.downloadBlob = async () => saved
  late.openFilePreview = vi.fn()
  const row = showMessage(says('assistant', 'Done', { buildDone: true, zipName: 'site.zip' }))
  press(row, '[data-dl76]')
  await settled()
  expect([notices(), row.querySelector<HTMLButtonElement>('[data-dl76]')!.disabled]).toEqual([[notice], false])
  expect(late.openFilePreview).not.toHaveBeenCalled()
})

test('the pictures of a message go along as links that work once, three at most', async () => {
  late.getImageBlob76 = async (source) => new Blob([source.includes('1') ? '' : 'x'])
  late.blobToBase6476 = async () => 'eA=='
  late.createExpiringFileLink76 = async (name) => `https://relay.example/dl/${name}`
  late.downloadBlob = async () => ({ ok: true })
  const imageUrls95 = [0, 1, 2, 3].map((place) => ({ url: `https://p.example/${place}` }))
  const message = says('assistant', 'Look', { imageUrls95 })
  const link = { name: 'image.jpg', url: 'https://relay.example/dl/image.jpg' }
  expect(await expiringImageLinks89(message, showMessage(message))).toEqual([link, link])
})
