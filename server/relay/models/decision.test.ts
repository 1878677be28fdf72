/*
 * Runs the judging route of a local app against a scripted model server, from a whole judgement to
 * a blank message.
 */
import { expect, onTestFinished, test } from 'vitest'
import { localApp } from '../../../tests/support/local-app'
import { startModels } from '../../../tests/support/model-server'

const judged = {
  reply: { yes: 0.9, no: 0.1 },
  kind: { question: 1, instruction: 0, statement: 0, greeting: 0 },
  urgency: { low: 0.2, medium: 0.6, high: 0.2 },
  private: { yes: 0, no: 1 },
}

test('a message is judged, and a judgement that lacks a question is none', async () => {
  const models = await startModels()
  onTestFinished(models.close)
  const { ask } = localApp({ MODEL_URL: models.url })
  const about = async (message: string) => ask('/relay/decision', { body: { message } })
  // One reply for each question, in this order: a whole judgement, one with a single question
  // answered, and a server that is too busy. The blank message at the end needs no fourth, as it
  // is turned away before a model is asked.
  models.reply({ json: judged }, { json: { reply: judged.reply } }, { status: 429 })

  const answer = await (await about('Are you coming?')).json()
  expect(answer).toEqual({ decision: judged, elapsedMs: expect.any(Number) })
  expect(models.asked[0]?.question).toBe('Are you coming?')
  expect(await (await about('Are you coming?')).json()).toEqual({ elapsedMs: expect.any(Number) })

  const refused = await about('Are you coming?')
  expect([refused.status, (await refused.json()).userMessage]).toEqual([429, expect.stringContaining('try again')])
  expect((await about(' ')).status).toBe(400)
})
