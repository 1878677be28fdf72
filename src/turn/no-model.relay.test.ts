import { expect, test } from 'vitest'
import { openChat } from '#core/state'
import { wholeTurns } from '#turn/whole-turn.fixture'

const around = wholeTurns()

test('how a model is connected is told once in a chat, and then in a line with the way there', async () => {
  await around.connect({ MODEL_URL: '' })
  const answers: string[] = []
  for (const text of ['Good morning', 'thanks love', 'What is the capital of Peru?']) {
    answers.push((await around.say(text, openChat()?.id)).content)
  }
  expect(answers[0]!.split('\n').length).toBeGreaterThan(10)
  expect(answers[1]).toMatch(
    /^Vexora is running, but no language model is connected[^\n]*\[Settings → Models\]\(vexora:\/\/models\)$/,
  )
  expect(answers[2]).toBe(answers[1])
})
