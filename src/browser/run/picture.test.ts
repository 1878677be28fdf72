/*
 * Checks how the picture of the page on screen is kept up to date, with the relay replaced by two
 * mocks: one answers requests for single pictures, the other opens a film. Before each test a page
 * goes on screen under a fake clock, then `followPicture` starts the loop and time is moved on by
 * hand. What comes of it is read from the shared records `lv102` and `bw27`. Those records, and
 * the loop's own state, outlive a single test, so the page is taken off the screen again after
 * each.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { lv102 } from '#browser/live/record'
import { putOnScreen, takeOffScreen } from '#browser/live/session'
import { followPicture, lvMarkCursor13 } from '#browser/run/picture'
import { getSession } from '#browser/sessions'
import { lvRt5 } from '#browser/task/runs'
import { type BrowserTask, newRun } from '#browser/task/task-record'
import { bwPublish27, onWorkspace } from '#browser/workspace/publish'
import { bw27 } from '#browser/workspace/record'
import type { Message } from '#core/records'
import { lvPost5, lvStreamFetch76 } from '#relay/live-view'

// Vitest lifts this call above the imports, so the code under test gets the same two mocks as the
// tests do. A bare `vi.fn()` answers undefined; `beforeEach` gives both their usual answers.
vi.mock('#relay/live-view', () => ({ lvPost5: vi.fn(), lvStreamFetch76: vi.fn() }))
const shot = vi.mocked(lvPost5)
const film = vi.mocked(lvStreamFetch76)

/**
 * At this size a text longer than 1280 * 800 / 80 + 1000 = 13,800 characters counts as a filled
 * picture at once. The short ones used here get the second look, which fails on text that is no
 * real image, so they count as good and are shown without delay.
 */
const picture = (image: string, url = 'https://shop.example/') => ({ image, url, title: '', w: 1280, h: 800 })
/**
 * Has no `sessionId`: each use adds its own, so two pages can differ by that alone.
 */
const session = {
  targetId: 't1',
  engine: '',
  url: 'https://shop.example/',
  title: '',
  viewUrl: '',
  mintedAt: 0,
  profile: 'shared',
}

/** A film whose pieces come as the test sends them. */
function filming(): { send(text: string): void; end(): void } {
  // What is written on one side comes out on the other unchanged, so the test decides where the
  // pieces are cut. The answer holds just the three fields the film reads, hence the cast, and
  // serves one call: a later film gets the usual 501.
  const { readable: body, writable } = new TransformStream<Uint8Array, Uint8Array>()
  film.mockResolvedValueOnce({ ok: true, status: 200, body } as Response)
  const writer = writable.getWriter()
  const encoder = new TextEncoder()
  // Neither call is awaited. A write settles when the reader takes it, so a test that waited
  // before anybody reads would stand still.
  return { send: (text) => void writer.write(encoder.encode(text)), end: () => void writer.close() }
}

beforeEach(() => {
  // The fake clock also moves along with real time, so timers can go off while a test waits for a
  // stream or a promise.
  vi.useFakeTimers({ shouldAdvanceTime: true })
  // The reset also drops the recorded calls and any one-time answers left from the test before.
  shot.mockReset().mockResolvedValue({ ok: true, ...picture('data:shot') })
  // 501 is the status that means there is no film of this page. The loop then asks for single
  // pictures every 800 ms, which is what the tests count on unless they call `filming`.
  film.mockReset().mockResolvedValue({ ok: false, status: 501, body: null } as Response)
  // With a closed workspace and no task at work nobody sees the page, and `followPicture` would
  // return without starting.
  lv102.open = true
  putOnScreen({ sessionId: 's1', ...session })
})

// The loop runs until its page is left or unseen, so leaving the page keeps it from running on
// into the next test.
afterEach(() => {
  takeOffScreen()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('the film shows the latest picture, cut into pieces as it may come, and says where the page is', async () => {
  const { send, end } = filming()
  followPicture()
  // The second call must change nothing, as the page is followed already; the count of one film
  // below depends on it.
  followPicture()
  // Only the middle event is a picture. The first has no data line and the last is no JSON; both
  // are read as null and passed over, without ending the film.
  const first = `: still there\n\ndata: ${JSON.stringify(picture('data:1'))}\n\ndata: nonsense\n\n`
  // The `slice` applies to the second event alone. Its first 40 characters end inside the address,
  // so this half has to wait as the unfinished rest until the next piece completes it.
  send(first + `data: ${JSON.stringify(picture('data:2', 'https://shop.example/cart'))}`.slice(0, 40))
  await vi.waitFor(() => expect(bw27.shot).toBe('data:1'))
  send(`${`data: ${JSON.stringify(picture('data:2', 'https://shop.example/cart'))}`.slice(40)}\n\n`)
  await vi.waitFor(() => expect(bw27.shot).toBe('data:2'))
  // Needs a wait of its own: the address is noted after the picture has been published.
  await vi.waitFor(() => expect(lv102).toMatchObject({ url: 'https://shop.example/cart', shotW: 1280, shotH: 800 }))
  expect(film).toHaveBeenCalledTimes(1)
  expect(film.mock.calls[0]![0]).toBe('/stream?sessionId=s1&targetId=t1')
  end()
  // No single picture is asked for while the film runs, so this one shows that the loop went on
  // after the film ended.
  await vi.waitFor(() => expect(bw27.shot).toBe('data:shot'))
  // A film that merely ended is tried again after 10,000 ms. The loop looks every 1,600 ms, so the
  // seventh pause, at about 11,200 ms, brings the second call. That one gets 501, and no third
  // follows.
  await vi.advanceTimersByTimeAsync(12_000)
  expect(film).toHaveBeenCalledTimes(2)
})

test('without a film one picture follows another; behind a closed workspace only while a task is at work', async () => {
  const pictures = async () => {
    // The first second lets a pause that is still running end, so that the loop can notice the
    // change. Only the 5,000 ms after it are counted.
    await vi.advanceTimersByTimeAsync(1000)
    shot.mockClear()
    await vi.advanceTimersByTimeAsync(5000)
    return shot.mock.calls.length
  }
  const show = (open: boolean, status?: 'working' | 'completed') => {
    const taskMsg = status && { role: 'assistant', content: '', ts: 1, lvTask: { jobId107: 'job107-a-1', status } }
    Object.assign(lv102, { open, taskMsg: taskMsg ?? null })
    // Changing the record alone tells nobody. The first `followPicture` signed up for this notice,
    // and it is what starts a new loop once the old one has ended.
    bwPublish27()
  }
  followPicture()
  expect(await pictures()).toBeGreaterThan(1)
  // After the 501 this loop doesn't ask for a film again, however many pictures it takes.
  expect(film).toHaveBeenCalledTimes(1)
  show(false)
  expect(await pictures()).toBe(0)
  // The loop has really ended, and isn't just waiting for the workspace to open.
  expect(vi.getTimerCount()).toBe(0)
  show(false, 'working')
  // A new loop expects a film but wants none behind a closed workspace, so it keeps the longer
  // pause of 1,600 ms: pictures at 1,600, 3,200 and 4,800 ms, three within the counted time.
  expect(await pictures()).toBeGreaterThan(1)
  show(false, 'completed')
  expect(await pictures()).toBe(0)
  show(true)
  expect(await pictures()).toBeGreaterThan(1)
})

test('a picture that stays the same after a click of the task is told of once, until it moves again', async () => {
  const task: BrowserTask = { jobId107: 'job107-a-1', status: 'working', lines: [] }
  // Holds the same `task` object, so lines added to the task on screen can be read from `task`
  // below.
  const message: Message = { role: 'assistant', content: '', ts: 1, lvTask: task }
  const run = newRun()
  // Runs are found by the message object itself, so the same object has to be put on screen.
  lvRt5.set(message, run)
  lv102.taskMsg = message
  const said: string[] = []
  // Notes a status only when it differs from the last one, since every publish calls this, new
  // pictures included.
  const unhear = onWorkspace(({ statusText }) => void (said.at(-1) !== statusText && said.push(statusText)))
  followPicture()
  // Lets the first picture come before the click, so there is one to compare the later ones with.
  await vi.advanceTimersByTimeAsync(100)
  run.performed.push({ kind: 'click', text: 'Next', tag: 'button' })
  // Three equal pictures after the click are not enough; the fourth, one pause later, brings the
  // notice.
  await vi.advanceTimersByTimeAsync(3 * 800)
  expect(task.lines).toEqual([])
  await vi.advanceTimersByTimeAsync(800)
  const frozen = "The live picture has frozen — what you see isn't updating, though the browser may still be working."
  expect([task.lines, said]).toEqual([[frozen], expect.arrayContaining([frozen])])
  await vi.advanceTimersByTimeAsync(5 * 800)
  shot.mockResolvedValue({ ok: true, ...picture('data:other') })
  await vi.advanceTimersByTimeAsync(800)
  // That the picture moves again is said in the status alone. The task keeps its one line, even
  // after five more equal pictures.
  expect([task.lines, said.at(-1)]).toEqual([[frozen], 'The live picture is moving again.'])
  unhear()
  lvRt5.delete(message)
})

test('after three failures the picture counts as lost, until the next one', async () => {
  shot.mockRejectedValue(new Error('timeout'))
  followPicture()
  // Requests go out at 0, 800 and 1,600 ms. After 1,000 ms two have failed, after 2,000 ms three,
  // which is the limit. The good one at 2,400 ms clears the mark.
  await vi.advanceTimersByTimeAsync(1000)
  expect(lv102.lost).toBe(false)
  await vi.advanceTimersByTimeAsync(1000)
  expect(lv102.lost).toBe(true)
  shot.mockResolvedValue({ ok: true, ...picture('data:back') })
  await vi.advanceTimersByTimeAsync(1000)
  expect(lv102.lost).toBe(false)
})

// Both codes stop the requests, with different ends: a session that is gone is forgotten and
// closed, while a page that can't be pictured stays on screen, ready, without the picture mode.
test.each([
  ['SESSION_GONE', { sessionId: null }],
  ['UNSUPPORTED', { sessionId: 's1', frameMode: false }],
])('after %s nobody asks for pictures any more', async (code, view) => {
  shot.mockRejectedValue(Object.assign(new Error('No.'), { code }))
  followPicture()
  await vi.advanceTimersByTimeAsync(5000)
  // Counts this path alone, as other requests may pass through the same mock.
  expect(shot.mock.calls.filter(([path]) => path === '/shot')).toHaveLength(1)
  expect(lv102).toMatchObject(view)
  expect(getSession('s1')?.state).toBe(view.sessionId ? 'ready' : 'closed')
})

test('an empty picture is shown once no other follows', async () => {
  // All 48 * 48 points, four bytes each, are zero and so of one colour: whatever gets the second
  // look counts as empty.
  const canvas = { drawImage() {}, getImageData: () => ({ data: new Uint8ClampedArray(48 * 48 * 4) }) }
  vi.stubGlobal('fetch', async () => new Response(''))
  vi.stubGlobal('createImageBitmap', async () => ({}))
  // Has to be a `function`, as an arrow function can't be called with `new`.
  vi.stubGlobal('OffscreenCanvas', function OffscreenCanvas() {
    return { getContext: () => canvas }
  })
  const { send } = filming()
  followPicture()
  const film = (image: string) => send(`data: ${JSON.stringify(picture(image))}\n\n`)
  // Longer than 13,800 characters, so it counts as filled before the stubbed canvas is asked.
  const full = 'x'.repeat(20_000)
  for (const image of ['data:empty', full]) film(image)
  await vi.waitFor(() => expect(bw27.shot).toBe(full))
  film('data:empty')
  // An empty picture is held back for 700 ms. After 300 ms the one before still stands; after
  // 1,300 ms, with nothing new, the empty one takes its place.
  await vi.advanceTimersByTimeAsync(300)
  expect(bw27.shot).toBe(full)
  await vi.advanceTimersByTimeAsync(1000)
  expect(bw27.shot).toBe('data:empty')
})

test('a picture that comes late never covers the next page', async () => {
  let come = (_: object) => {}
  // Leaves the first request open until the test calls `come`, by which time another page is on
  // screen.
  shot.mockReturnValueOnce(new Promise((done) => (come = done)) as never)
  followPicture()
  // Time for the refused film and for the request itself to go out, so that it belongs to the
  // first page.
  await vi.advanceTimersByTimeAsync(10)
  putOnScreen({ sessionId: 's2', ...session })
  come({ ok: true, ...picture('data:old') })
  await vi.advanceTimersByTimeAsync(10)
  // The answer did arrive, but `publish` drops it because the signal of its page has been aborted.
  expect(bw27.shot).toBe('')
  // Without a picture of the new page its size is unknown, so there is nothing to place the mark
  // on and the call does nothing.
  lvMarkCursor13(5, 5)
  expect(bw27.cursor).toBeNull()
})
