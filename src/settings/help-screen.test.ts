/*
 * Presses the help screen's handlers and reads what the drawn markup then says, element by
 * element. The network is a `fetch` stub that hands each call to `answer`, which every status case
 * sets for itself. The clock is fake, so that long silences pass at once and the printed time is
 * known.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { paint } from '#kit/markup'
import { draw, presses } from '#settings/help-screen'

let answer: (address: string, request: RequestInit) => Promise<Response>

beforeEach(() => {
  // Local time, so the screen prints 14:05 in any zone, and the 15 seconds that pass below stay
  // within that minute.
  vi.useFakeTimers({ now: new Date(2026, 0, 5, 14, 5) })
  document.body.innerHTML = '<main></main>'
  vi.stubGlobal(
    'fetch',
    vi.fn((address: string, request: RequestInit) => answer(address, request)),
  )
})

function shown(id: string): string {
  const main = document.querySelector('main')!
  paint(main, draw())
  return main.querySelector(`#${id}`)!.textContent!
}

const isRelay = (address: string) => address.includes('/health')
/**
 * Settles only when the request's signal aborts, so nothing but the caller's own time limit can
 * end it.
 */
const silent = (_: string, { signal }: RequestInit) =>
  new Promise<Response>((_, fail) => signal!.addEventListener('abort', () => fail(signal!.reason)))
const stillWorks = ' — chat and online features are down for now. Your chats and settings on this device still work.'

test.each([
  ['the relay answers', async () => Response.json({ ok: true }), 'Vexora service is responding.'],
  ['the relay is not well', async () => Response.json({ ok: false }), `The relay did not answer${stillWorks}`],
  ['the relay gives no JSON', async () => new Response('<html>'), `The relay did not answer${stillWorks}`],
  [
    'the relay is silent',
    (address: string, request: RequestInit) =>
      isRelay(address) ? silent(address, request) : Promise.resolve(new Response()),
    `The relay did not answer in 15 seconds${stillWorks}`,
  ],
  ['nobody is there', async () => Promise.reject(new TypeError('gone')), 'Vexora service is unavailable right now.'],
])('when %s, the help says so', async (_, given, said) => {
  answer = given
  // Not awaited yet, so that the text shown during the check can be read first.
  const checking = presses.check()
  expect(shown('helpStatus76')).toBe('Checking…')
  await vi.advanceTimersByTimeAsync(15_000)
  await checking
  expect([shown('helpStatus76'), shown('helpLastChecked76')]).toEqual([said, 'Last checked 14:05'])
})

test('feedback goes nowhere by itself, and an empty one is not copied', async () => {
  // The message lives in the module, and the status cases above leave it empty.
  expect(shown('helpFeedbackMsg76')).toBe('')
  await presses.copyFeedback()
  expect(shown('helpFeedbackMsg76')).toBe('Write feedback first.')
  presses.sendFeedback()
  expect(shown('helpFeedbackMsg76')).toBe('No feedback destination is set yet — copy it to share wherever you choose.')
  expect(fetch).not.toHaveBeenCalled()
})
