/*
 * Tests answers that outlast their reader, with a model driven by hand: it writes a word only when
 * the test calls `says`, so a reader can leave or come back between two words. All reads use the
 * name 'a', and the length of `asked` shows whether a reader has joined the running answer or
 * caused a new request.
 */
import { expect, test, vi } from 'vitest'
import { type LastingAnswers, lastingAnswers } from './lasting-answers'
import type { Piece } from './piece'

/** A model that says a word whenever it is told to. */
function model() {
  const asked: AbortSignal[] = []
  let say: (word: string | null) => void = () => {}
  async function* write(): AsyncGenerator<Piece> {
    for (;;) {
      const word = await new Promise<string | null>((next) => {
        say = next
      })
      if (word === null) return
      yield { content: word }
    }
  }
  const begin = async (signal: AbortSignal) => {
    // The signal is kept so that a test can see whether the request behind an answer was stopped.
    asked.push(signal)
    return { leg: 'local', model: 'm', toolsInWords: false, reply: write() }
  }
  const says = async (word: string | null) => {
    await vi.waitFor(() => expect(asked.length).toBeGreaterThan(0))
    // One turn of the event loop lets `write` take the last word and wait for the next. Without
    // it, `say` could still belong to a promise that is already settled, and the word would be
    // lost.
    await new Promise((next) => setTimeout(next))
    say(word)
  }
  return { asked, begin, says }
}

async function read(answers: LastingAnswers, { begin }: ReturnType<typeof model>, reader = new AbortController()) {
  const outcome = await answers.take('a', begin, reader.signal)
  let text = ''
  if ('reply' in outcome) for await (const { content = '' } of outcome.reply) text += content
  return text
}

test('whoever was away gets the same answer from its beginning, until they have it', async () => {
  const [answers, one] = [lastingAnswers(), model()]
  const reader = new AbortController()
  const first = read(answers, one, reader)
  await one.says('Hel')
  reader.abort()
  await first
  // Nobody is reading now, yet this word is gathered and reaches the second reader along with the
  // first.
  await one.says('lo')
  const second = read(answers, one)
  await one.says(' you')
  await one.says(null)
  expect([await second, one.asked.length, one.asked[0]!.aborted]).toEqual(['Hello you', 1, false])
  answers.forget('a')
  void read(answers, one)
  await vi.waitFor(() => expect(one.asked).toHaveLength(2))
})

test('an answer that nobody comes back for ends, and so does one that is given up', async () => {
  // After 20 ms without a reader the answer is given up, which the first round waits for. The
  // second round calls `forget` instead.
  const [answers, one] = [lastingAnswers(20), model()]
  for (const giveUp of [() => {}, () => answers.forget('a')]) {
    const reader = new AbortController()
    void read(answers, one, reader)
    await one.says('Hel')
    reader.abort()
    giveUp()
    await vi.waitFor(() => expect(one.asked.at(-1)!.aborted).toBe(true))
  }
  expect(one.asked).toHaveLength(2)
})

test('a model that fails is asked anew', async () => {
  const answers = lastingAnswers()
  // An outcome without a `reply` never gets an end, so it is dropped as soon as it is known and
  // the second `take` begins again.
  const begin = vi.fn(async () => ({ failures: [] }))
  for (const _ of [1, 2]) await answers.take('a', begin, new AbortController().signal)
  expect(begin).toHaveBeenCalledTimes(2)
})

test('an answer without a word is not given twice', async () => {
  const [answers, one] = [lastingAnswers(), model()]
  const first = read(answers, one)
  // A blank is a piece, but it is empty once trimmed. So the finished answer isn't worth keeping,
  // and the second reader causes a new request.
  await one.says(' ')
  await one.says(null)
  await first
  const second = read(answers, one)
  await vi.waitFor(() => expect(one.asked).toHaveLength(2))
  await one.says('Hello')
  await one.says(null)
  expect(await second).toBe('Hello')
})
