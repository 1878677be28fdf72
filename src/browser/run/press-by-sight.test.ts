/*
 * Checks how a model's answer about a picture becomes a point on the page, and how screenshots
 * come from a tracked session or from a tab of the user's own Chrome. The relay call, the pause
 * and the blank check are replaced, so each test decides which picture comes back. Chrome is
 * played by an extension that is set up anew before each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { extensionId, type PlayedExtension, playExtension } from '#browser/chrome/extension.fixture'
import { myChrome } from '#browser/chrome/my-chrome'
import { lvScreenshotTool39 } from '#browser/run/kept-pictures'
import { lvDoAction76, type Situation } from '#browser/run/one-step'
import { lvShotBlank20 } from '#browser/run/picture'
import { lvLocateBySight10, readPlace } from '#browser/run/press-by-sight'
import { trackSession } from '#browser/sessions'
import { lvPost5 } from '#relay/live-view'

vi.mock('#relay/live-view', () => ({ lvPost5: vi.fn() }))
// The rest of the module stays real; a wait through `pause` ends at once.
vi.mock('#relay/deadline', async (original) => ({ ...(await original<object>()), pause: async () => undefined }))
vi.mock('#browser/run/picture', () => ({ lvShotBlank20: vi.fn() }))

let extension: PlayedExtension

beforeEach(() => {
  extension = playExtension({ screenshot: { ok: true, dataUrl: 'data:image/jpeg;base64,aGk=' } })
  myChrome.configure(extensionId)
  // A picture counts as blank just when its data is the word “blank”, so the rows below can say
  // which attempt fails.
  vi.mocked(lvShotBlank20).mockImplementation(async ({ image }) => image === 'blank')
})
afterEach(() => vi.unstubAllGlobals())

const none = { found: false, reason: 'vision gave no coordinates' }

// Places are thousandths of the picture: on 1280 by 800, x 500 gives 640 and y 250 gives 200. Both
// ends, 0 and 1000, are valid. 1001 or the string “500” is refused, not clamped or converted, and
// a missing count becomes 1.
test.each<[string, object]>([
  ['There it is: {"found":true,"x":500,"y":250,"count":2} I think.', { found: true, x: 640, y: 200, count: 2 }],
  ['{"found":true,"x":0,"y":1000}', { found: true, x: 0, y: 800, count: 1 }],
  ['{"found":false}', { found: false }],
  ['{"found":true,"x":1001,"y":250}', none],
  ['{"found":true,"x":"500","y":250}', none],
  ['In the middle', none],
])('a place is read from %s', (answer, place) => {
  expect(readPlace(answer, 1280, 800)).toEqual(place)
})

test.each<[string[], string]>([
  [['blank', 'data:image/png;base64,aGk='], 'Screenshot captured.'],
  [['blank', 'blank'], 'The screenshot came back blank.'],
  [[''], 'The screenshot came back empty.'],
  [[`data:image/png;base64,${'a'.repeat(4_000_000)}`], 'The screenshot could not be stored.'],
])('a page whose pictures are %.20s: %s', async (images, said) => {
  const id = trackSession({ id: 's1', url: 'https://a.example/' })
  // Each request takes the next picture off the row, so a blank first one followed by a good one
  // succeeds, while two blanks fail.
  vi.mocked(lvPost5).mockImplementation((async () => ({ ok: true, image: images.shift(), w: 1280, h: 800 })) as never)
  const { ok, message, error, frame } = await lvScreenshotTool39(id)
  expect(error?.detail ?? message).toBe(said)
  expect([ok, frame?.mime]).toEqual(ok ? [true, 'image/png'] : [false, undefined])
})

test('in the user’s own Chrome a picture is taken of the tab, and nothing is pressed where its size is unknown', async () => {
  const task = { mcMode19: true, mcTabId19: 7, sessionId: 'mc-7' }
  const look = async () => '{"found":true,"x":500,"y":500}'
  const seen = (w: number) => lvLocateBySight10(task, 'the disc', { viewport: { w, h: w } }, look)
  // A width of 0 makes the code fall back to the picture's own size. That is missing here too, so
  // it gives up before `look` is called.
  expect([await seen(1000), await seen(0)]).toEqual([
    { found: true, x: 500, y: 500, count: 1 },
    { found: false, reason: 'no page size' },
  ])
  expect(extension.sent.at(-1)).toMatchObject({ action: 'screenshot', params: { tabId: 7 } })
  trackSession({ id: 'mc-7', url: 'https://a.example/', origin: 'mychrome' })
  expect((await lvScreenshotTool39('mc-7', null, { mcTabId: -1 })).error?.detail).toBe('No Chrome tab for this task.')
  expect((await lvScreenshotTool39('mc-7', null, { mcTabId: 7 })).ok).toBe(true)
})

test('a step that wants a picture of the page takes one, and one that fails is told as such', async () => {
  const sessionId = trackSession({ id: 's2', url: 'https://a.example/' })
  const images = ['data:image/png;base64,aGk=', '']
  vi.mocked(lvPost5).mockImplementation((async () => ({ ok: true, image: images.shift(), w: 1280, h: 800 })) as never)
  const run = { performed: [] }
  const step = () => lvDoAction76({ sessionId }, { action: 'screenshot' }, { run } as unknown as Situation)
  expect(await step()).toBe('Took a screenshot')
  await expect(step()).rejects.toThrow('The screenshot came back empty.')
  // The failed second step leaves no entry: only the picture that was taken counts as performed.
  expect(run.performed).toEqual([{ kind: 'screenshot', text: 'Screenshot captured', tag: '' }])
})
