/*
 * Covers what surrounds a model's step: failures with a type, whole numbers read from loose input,
 * the step budget, the streamed reply and the context of a step. The stream test feeds real bytes
 * through a reader, while the others call plain functions. Two tests silence the failure log,
 * because they make callbacks throw on purpose.
 */
import { expect, test, vi } from 'vitest'
import { readSseToEnd, resolveStepContext, stepBudget, taggedError, windDownInstruction } from '#agents/runtime/frame'
import { failureLog } from '#core/guard'
import { clampInt } from '#rules/whole-number'

// An unknown type becomes a failed step. An empty id gives a null refId, and only the service
// failures put words in its place, so the chat's brackets stay empty.
test.each([
  ['unheard-of', 7, 'VEXORA_STEP_FAILED', '7', 'Step 7 could not finish — nothing was half-written.'],
  ['model-empty', undefined, 'VEXORA_MODEL_EMPTY', null, 'The answer from the service came back empty'],
  ['chat-not-found', '', 'VEXORA_CHAT_NOT_FOUND', null, 'That chat () is no longer here'],
])('a failure of type %s tells what it is about', (type, id, code, refId, message) => {
  const error = taggedError(type, id)
  expect(error).toMatchObject({ code, refId })
  expect(error.message).toContain(message)
})

// What holds no usable number takes the fallback 5, infinity included, and not the upper bound
// 100. A number below the range is raised to 1.
test.each([
  [12.9, 12],
  [' 12 steps', 12],
  ['many', 5],
  [[7], 5],
  [-3, 1],
  [Number.POSITIVE_INFINITY, 5],
])('%j is read as %j', (value, number) => {
  expect(clampInt(value, 1, 100, 5)).toBe(number)
})

test('a budget is used up at its last step', () => {
  expect(stepBudget(12, 12)).toEqual({ cap: 12, used: 12, remaining: 0, hit: true })
  // Without a limit the cap is 12, so 11 steps leave one.
  expect(stepBudget(11)).toMatchObject({ remaining: 1, hit: false })
  expect(windDownInstruction([], null, ['', 'Try it']).summary.text).toBe(
    'Reached the step limit. Done: nothing yet. Still left: nothing known. Next: Try it.',
  )
})

const says = (content: string) => `data: ${JSON.stringify({ choices: [{ delta: { content } }] })}`

/** Bytes come as the network cuts them: here after every third. */
function readerOf(text: string): ReadableStreamDefaultReader<Uint8Array> {
  const bytes = new TextEncoder().encode(text)
  return new ReadableStream<Uint8Array>({
    start(stream) {
      // Cuts through characters too: the two bytes of 'ü' in the first line fall into different
      // chunks, so decoding each chunk alone would garble it.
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
  // The last line has no line break after it and must still be read. The first call throws, which
  // is reported once and does not stop the reading.
  const reply = await readSseToEnd(readerOf([...lines, 'data: [DONE]', says('!')].join('\r\n')), (text) => {
    shown.push(text)
    if (shown.length === 1) throw new Error('The screen is gone')
  })
  // Four events count: three with text and the error mark. The broken JSON, the line without data
  // and the end mark do not.
  expect(reply).toEqual({ text: 'Grüße 你好!', sawDone: true, sawError: true, lines: 4 })
  expect(shown).toEqual(['Grü', 'Grüße 你好', 'Grüße 你好!'])
  expect(report).toHaveBeenCalledOnce()
  expect(await readSseToEnd(null)).toMatchObject({ sawError: true, error: 'no-reader' })
  // A read that fails rejects for the caller, unlike a missing reader, which is answered with an
  // error mark.
  const broken = { read: () => Promise.reject(new Error('cut off')) }
  await expect(readSseToEnd(broken)).rejects.toThrow('cut off')
})

test('what a step works with is read anew, and one that fails takes nothing else along', () => {
  vi.spyOn(failureLog, 'report').mockImplementation(() => undefined)
  const model = () => {
    throw new Error('no list of models')
  }
  expect(resolveStepContext({ model, teamFiles: (step) => [`team-${step}.md`] }, 3)).toMatchObject({
    step: 3,
    model: null,
    teamFiles: ['team-3.md'],
  })
})
