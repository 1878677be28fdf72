/*
 * Feeds a streamed answer to the reader in tiny pieces, with noise, an error event and text after
 * the end mark mixed in. It then compares the collected text, the flags and what was shown along
 * the way.
 */
import { expect, test, vi } from 'vitest'
import { readSseToEnd } from '#agents/runtime/read-to-end'
import { failureLog } from '#core/guard'

const says = (content: string) => `data: ${JSON.stringify({ choices: [{ delta: { content } }] })}`

/** Bytes come as the network cuts them: here after every third. */
function readerOf(text: string): ReadableStreamDefaultReader<Uint8Array> {
  // "ü" takes two bytes and "你" three, so a cut after every third byte can split a letter, which
  // must still come out whole.
  const bytes = new TextEncoder().encode(text)
  return new ReadableStream<Uint8Array>({
    start(stream) {
      for (let place = 0; place < bytes.length; place += 3) stream.enqueue(bytes.slice(place, place + 3))
      stream.close()
    },
  }).getReader()
}

test('an answer is read to its end, past what breaks it and past its own end mark', async () => {
  const lines = [
    says('Grü'),
    'data: {"choices": [',
    ': at work',
    'data: {"vexora_stream_error": true}',
    says('ße 你好'),
  ]
  const shown: string[] = []
  const report = vi.spyOn(failureLog, 'report').mockImplementation(() => undefined)
  const reply = await readSseToEnd(readerOf([...lines, 'data: [DONE]', says('!')].join('\r\n')), (text) => {
    shown.push(text)
    if (shown.length === 1) throw new Error('The screen is gone')
  })
  // Four events count: three with text and the error. The broken JSON, the line starting with a
  // colon and [DONE] do not.
  expect(reply).toEqual({ text: 'Grüße 你好!', sawDone: true, sawError: true, lines: 4 })
  expect(shown).toEqual(['Grü', 'Grüße 你好', 'Grüße 你好!'])
  expect(report).toHaveBeenCalledOnce()
  expect(await readSseToEnd(null)).toMatchObject({ sawError: true, error: 'no-reader' })
  // A missing reader gives a reply with an error in it, but a read that fails must reach the
  // caller as a rejection.
  const broken = { read: () => Promise.reject(new Error('cut off')) }
  await expect(readSseToEnd(broken)).rejects.toThrow('cut off')
})
