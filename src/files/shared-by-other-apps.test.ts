/*
 * Checks that what another app shares lands in the composer, and that its files go to
 * late.handleFiles with a count of those taken and refused. Each test starts with a fresh page, no
 * handler and a plain address, since a test would otherwise inherit them from the one before.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { late } from '#core/late'
import { receiveShared, takeSharedAddress } from '#files/shared-by-other-apps'
import { openPage } from '../../tests/support/page'

beforeEach(() => {
  openPage()
  Reflect.deleteProperty(late, 'handleFiles')
  history.replaceState(null, '', '/')
})

const field = () => document.querySelector<HTMLTextAreaElement>('#promptInput')!
const entry = (more = {}) => ({ name: 'a.txt', type: 'text/plain', dataUrl: `data:;base64,${btoa('Hi')}`, ...more })

test('a shared text comes after what has been written', async () => {
  const shared = { title: 'Cats', text: 'Look', url: 'https://cats.example' }
  expect(await receiveShared(shared)).toEqual({ ok: true, text: true, files: 0, refused: 0 })
  expect(field().value).toBe('Cats\nLook\nhttps://cats.example')
  await receiveShared(JSON.stringify({ text: 'More' }))
  expect(field().value).toMatch(/example\nMore$/)
  expect(document.activeElement).toBe(field())
})

// The brace fails to parse, while 7 and null parse but are no records.
test.each(['{', '7', 'null', null, undefined, ['Hi']])('%j is no share', async (payload) => {
  expect(await receiveShared(payload)).toEqual({ ok: false, error: 'That share could not be read.' })
  expect(field().value).toBe('')
})

test('ten files are taken, and one that cannot be read keeps out none of the others', async () => {
  const handleFiles = vi.fn(async (_: File[]) => undefined)
  late.handleFiles = handleFiles
  const files = [
    entry(),
    entry({ dataUrl: 'https://a.example' }),
    entry({ dataUrl: 'data:text/plain;base64' }),
    entry({ dataUrl: 'data:,%%%' }),
    null,
    entry({ name: '', type: '', dataUrl: 'data:image/png;base64,AA==' }),
    entry({ type: '', dataUrl: 'data:,AA==' }),
    ...Array.from({ length: 5 }, () => entry()),
  ]
  // Of twelve entries the last two lie beyond MAX_FILES, and four of the first ten give no file: 6
  // are taken, 2 + 4 refused.
  expect(await receiveShared({ files })).toEqual({ ok: true, text: false, files: 6, refused: 6 })
  const taken = handleFiles.mock.calls[0]![0]
  expect(taken.map(({ name, type, size }) => [name, type, size]).slice(0, 3)).toEqual([
    ['a.txt', 'text/plain', 2],
    ['shared-file', 'image/png', 1],
    ['a.txt', 'application/octet-stream', 1],
  ])
})

test('files that nobody takes are refused, and the text is there all the same', async () => {
  expect(await receiveShared({ text: 'Hi', files: [entry()] })).toMatchObject({ text: true, files: 0, refused: 1 })
  // A handler that rejects counts like none at all.
  late.handleFiles = () => Promise.reject(new Error('full'))
  vi.spyOn(console, 'warn').mockReturnValue()
  expect(await receiveShared({ files: [entry()] })).toMatchObject({ files: 0, refused: 1 })
})

test.each([
  ['/?share101=1&text=hi&x=1#chat=a', 'hi', '/?x=1#chat=a'],
  ['/?title=&text=hi&url=https%3A%2F%2Fa.example', 'hi\nhttps://a.example', '/'],
  ['/?share101=0&text=hi', '', '/?share101=0&text=hi'],
])('opened at %s', (address, text, left) => {
  history.replaceState(null, '', address)
  // Nothing is awaited here: the text is written before receiveShared first waits.
  takeSharedAddress()
  expect([field().value, location.pathname + location.search + location.hash]).toEqual([text, left])
})
