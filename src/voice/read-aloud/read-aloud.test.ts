/*
 * Plays whole readings through the real reader and player bar, with a false Android bridge or
 * false browser speech in place of a voice. Pieces given to the bridge are gathered in said, and
 * tell reports on them as the app would. Time is faked, so the place in a piece follows from the
 * milliseconds that a test lets pass.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Message } from '#core/records'
import { byId } from '#kit/page'
import { ttsSeek20, ttsToggle20 } from '#voice/read-aloud/read-aloud'
import { reader, ttsStop20 } from '#voice/read-aloud/reading'
import { freshState } from '../../../tests/support/fresh-state'
import { openPage } from '../../../tests/support/page'

const said: { text: string; id: string }[] = []
const tell = (type: 'start' | 'done' | 'error', id = said.at(-1)!.id) => window.__vexoraTtsEvent?.({ type, id })
const message = (id20: string, content: string) => ({ id20, role: 'assistant', content }) as Message
/**
 * Each press brings a new button, as a row made anew would; advancing by 0 ms lets waiting
 * promises settle.
 */
const press = async (one: Message) => {
  ttsToggle20(one, document.createElement('button'))
  await vi.advanceTimersByTimeAsync(0)
}
const shown = () => !byId('ttsPlayerBar20').classList.contains('hidden')

beforeEach(() => {
  vi.useFakeTimers()
  freshState()
  openPage()
  said.length = 0
  vi.spyOn(HTMLMediaElement.prototype, 'play').mockResolvedValue()
  vi.spyOn(HTMLMediaElement.prototype, 'pause').mockReturnValue()
  // While the bridge is there, the app is the first engine to be asked.
  window.__vexoraTts = { speakFull: (text, id) => void said.push({ text, id }), stop: () => {} }
})
afterEach(() => {
  // The reader is shared by the whole module, so a reading left over would run on into the next
  // test.
  ttsStop20()
  delete window.__vexoraTts
  vi.unstubAllGlobals()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

test('after a pause it goes on at the word that was sounding, and late news changes nothing', async () => {
  // The 27 words are reckoned at 10 seconds and are 100 characters long. After 5 seconds about 50
  // were heard, which lies within the thirteenth word; that one begins at 48.
  const text = [...Array(20).fill('abc'), ...Array(7).fill('de')].join(' ')
  const one = message('a', text)
  await press(one)
  const first = said[0]!.id
  tell('start')
  await vi.advanceTimersByTimeAsync(5000)
  expect(Number(byId<HTMLInputElement>('ttsPlayerSeek20').value)).toBeGreaterThan(400)
  await press(one)
  expect(said).toHaveLength(1)
  await press(one)
  expect(said[1]!.text).toBe(text.slice(48))
  expect(said[1]!.id).not.toBe(first)
  // The first piece was stopped by the pause, so its late end must not move the second one on.
  tell('done', first)
  await vi.advanceTimersByTimeAsync(0)
  expect([said.length, shown()]).toEqual([2, true])
  tell('done')
  expect([reader.current, shown()]).toEqual([null, false])
})

test('another message takes its place, and the line leads to any part', async () => {
  await press(message('a', 'One is here. Two is here.'))
  await press(message('b', `First of all. ${'It goes on and on. '.repeat(80)}`))
  expect(said.at(-1)!.text).toBe('First of all.')
  const { length } = reader.current!.chunks
  // With n parts, (n - 1) / n leads to the last one. Place 1 lies behind it, where nothing is left
  // to say, and ends the reading.
  ttsSeek20((length - 1) / length)
  await vi.advanceTimersByTimeAsync(0)
  expect(said.at(-1)!.text).toBe(reader.current!.chunks.at(-1)!.text)
  ttsSeek20(1)
  expect(reader.current).toBeNull()
})

test('where nobody can speak, the user hears why, and nothing is left behind', async () => {
  delete window.__vexoraTts
  // The clip is refused and the device has no speech, so both engines are used up and the last
  // failure picks the notice.
  vi.stubGlobal('fetch', vi.fn().mockResolvedValue(new Response('{"ok":false}')))
  await press(message('a', 'Hello there, my friend.'))
  await vi.advanceTimersByTimeAsync(100)
  expect(document.body.textContent).toContain('Speech synthesis is unavailable in this browser/WebView.')
  expect([reader.current, shown()]).toEqual([null, false])
  await press(message('b', '```js\nlet a\n```'))
  expect(document.body.textContent).toContain('There is no readable text in this message.')
})

test('a pause lasts, also when whoever was to speak gives up meanwhile', async () => {
  delete window.__vexoraTts
  let answer: (response: Response) => void = () => {}
  // The clip's answer is held back until the test gives it, so that the pause falls into the wait.
  // English asks for the clip first, even though the device lists a voice.
  vi.stubGlobal(
    'fetch',
    () =>
      new Promise<Response>((given) => {
        answer = given
      }),
  )
  const speak = vi.fn()
  vi.stubGlobal('speechSynthesis', { speak, cancel() {}, getVoices: () => [{ name: 'Ann', lang: 'en-GB' }] })
  vi.stubGlobal('SpeechSynthesisUtterance', class {})
  const one = message('a', 'Hello there, my friend.')
  await press(one)
  await press(one)
  answer(new Response('{"ok":false}'))
  await vi.advanceTimersByTimeAsync(1000)
  expect(speak).not.toHaveBeenCalled()
  // Only now may the device, the next engine in line, begin to speak.
  await press(one)
  await vi.advanceTimersByTimeAsync(1000)
  expect(speak).toHaveBeenCalledOnce()
})
