/*
 * Sends texts through the translation route to a scripted model, and checks the instructions it
 * got as well as the reply with its glossary check.
 */
import { expect, onTestFinished, test } from 'vitest'
import { localApp } from '../../../tests/support/local-app'
import { startModels } from '../../../tests/support/model-server'

test('a model translates, and the reply tells whether it kept to the glossary', async () => {
  const models = await startModels()
  onTestFinished(models.close)
  const { ask } = localApp({ MODEL_URL: models.url })
  const glossary = [
    { source: 'Lumen', translated: 'Lumière' },
    { source: 'Orbit', translated: 'Orbite' },
  ]
  const translate = async (body: object) =>
    ask('/relay/deepseek/translate', { body: { text: 'The Lumen sails.', targetLanguage: 'fr', ...body } })
  // Used up in order by the first three calls. The fourth text is one sign too long and is refused
  // with 400.
  models.reply('La Lumière navigue.', 'Le Lumen navigue.', { status: 503 })

  // "Orbit" isn't in the text, so one entry of two counts.
  expect(await (await translate({ glossary, sourceLanguage: 'en', reviewed: true })).json()).toEqual({
    translation: 'La Lumière navigue.',
    reviewed: true,
    check: { ok: true, entries: 1, masked: 1 },
  })
  expect(models.asked[0]).toMatchObject({
    question: 'The Lumen sails.',
    system: expect.stringMatching(/from English into French.*\nLumen = Lumière$/s),
  })
  // The model left "Lumen" as it was, so "Lumière" is missing and the check fails.
  expect(await (await translate({ glossary })).json()).toMatchObject({ reviewed: false, check: { ok: false } })
  expect((await translate({})).status).toBe(503)
  expect((await translate({ text: 'x'.repeat(4001) })).status).toBe(400)
})
