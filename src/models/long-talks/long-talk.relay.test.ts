/*
 * Holds a talk of eleven turns with a scripted model server that takes few tokens, and checks at
 * each turn that the doors named so far still reach the model. Requests are told apart by their
 * wording: summaries hand on the doors, while answers are filler that uses up the room. Each turn
 * waits for a due summary before the next question.
 */
import { expect, test, vi } from 'vitest'
import { openChat } from '#core/state'
import { isSummaryDue } from '#models/long-talks/old-messages'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { type Asked, isRouting } from '../../../tests/support/model-server'

const around = wholeTurns()

const isFold = ({ question }: Asked) => question.includes('as a STRUCTURED STATE')
const doorsIn = (text: string) => [...new Set(text.match(/Door \d+ opens with \w+/g) ?? [])]

/** As long as answers are, and no two sentences alike. */
function answerTo(seed: number): string {
  const words = 'oak pine brass hinge latch paint frame glass draught carpenter winter floor lock key wall'.split(' ')
  const word = (at: number) => words[at % words.length]
  // With 25 sentences to an answer, costs of different seeds never meet: seed 2 gives 62 to 86,
  // seed 3 starts at 93.
  const sentence = (_: unknown, at: number) =>
    `A ${word(seed * 3 + at * 7)} and a ${word(seed + at * 5)} cost ${seed * 31 + at} in ${1900 + at}.`
  return Array.from({ length: 25 }, sentence).join(' ')
}

test('a small model at home knows at each moment of a long talk what was said first', async () => {
  const { models, say } = around
  models.context = 4096
  // The request holds the previous summary and the new part, so a door lost once would be missing
  // from later summaries too.
  models.when(isFold, ({ question }) => `FACTS & NUMBERS:\n${doorsIn(question).join('\n')}\nDECISIONS:\nnone`)
  models.when(
    ({ question }) => question.endsWith('for us?'),
    () => answerTo(models.asked.length),
  )
  let id: string | undefined
  for (let turn = 0; turn < 11; turn += 1) {
    const question = `Door ${turn} opens with key${turn * 7}. Is that one for us?`
    const { content } = await say(question, id)
    expect(content).toMatch(/^A /)
    const chat = openChat()!
    id = chat.id
    const asked = models.asked.find((one) => one.question === question && !isRouting(one))!
    expect(doorsIn(JSON.stringify(asked.messages))).toHaveLength(turn + 1)
    // 4096 tokens at 1.5 letters each make a room of 6144.
    await vi.waitFor(() => expect(isSummaryDue(chat, 6144)).toBe(false))
  }
  const folds = models.asked.filter(isFold)
  // A turn takes about 1,100 of the 5,222 letters (0.85 of the room) that may stand open, and a
  // summary leaves two turns as they were. So one falls due after turns five, eight and eleven,
  // the last with no answer after it.
  expect(folds).toHaveLength(3)
  // With four letters to a token, there is room for an answer too.
  for (const { messages } of models.asked) expect(JSON.stringify(messages).length).toBeLessThan(11_000)
  expect(openChat()!.messages.filter(({ summedUp }) => summedUp)).toHaveLength(2)
  expect(openChat()!.messages).toHaveLength(22)
})
