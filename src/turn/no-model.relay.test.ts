/*
 * Runs whole turns with no model connected, checking the hint on how to connect one and the
 * answers the app can give by itself.
 */
import { expect, test } from 'vitest'
import { openChat } from '#core/state'
import { wholeTurns } from '#turn/whole-turn.fixture'

const around = wholeTurns()

test('how a model is connected is told once in a chat, and then in a line with the way there', async () => {
  await around.connect({ MODEL_URL: '' })
  const answers: string[] = []
  // Every message goes to the chat that is open, as the long hint is given once per chat.
  for (const text of ['Good morning', 'thanks love', 'What is the capital of Peru?']) {
    answers.push((await around.say(text, openChat()?.id)).content)
  }
  expect(answers[0]).toMatch(/connected to it yet\.\n\nOpen \[[^\n]*\(vexora:\/\/models\)[\s\S]*11434/)
  expect(answers[1]).toMatch(
    /^Vexora is running, but no language model is connected[^\n]*\[Settings → Models\]\(vexora:\/\/models\)$/,
  )
  // A thank-you and a real question get the very same short line.
  expect(answers[2]).toBe(answers[1])
})

test('what the app knows of the user it tells without a model', async () => {
  await around.connect({ MODEL_URL: '' })
  // Both facts are told first, in the same chat, so the questions below have something to draw on.
  for (const text of ["I'm called Priya", 'remember that my dog is called Balu']) await around.say(text, openChat()?.id)
  const ask = async (text: string) => (await around.say(text, openChat()?.id)).content
  expect(await ask("what's my name")).toBe('Your name is Priya.')
  // The reply follows the language of the question, though the name was given in English.
  expect(await ask('wie heiße ich nochmal?')).toBe('Du heißt Priya.')
  expect(await ask("what's my dog called?")).toContain('Balu')
  // What the app can't know still ends in the hint, even after it has answered other questions.
  expect(await ask('what is the capital of Peru?')).toContain('no language model is connected')
})
