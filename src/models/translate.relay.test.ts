/*
 * Sends one sentence through translateLong74, a local relay and a scripted model server, to show
 * that both model calls are made and joined. The first call yields a raw translation, the second a
 * corrected text with a term, which isOwn lets into the shared glossary.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { state } from '#core/state'
import { translateLong74 } from '#models/translate'
import { says } from '#models/try-ways.fixture'
import { freshState } from '../../tests/support/fresh-state'
import { reachLocalRelay } from '../../tests/support/local-relay'
import { startModels } from '../../tests/support/model-server'

test('a text goes to the relay, and its translation to a model that reads it again', async () => {
  freshState()
  vi.spyOn(console, 'info').mockReturnValue()
  says('A', 'Hello')
  const models = await startModels()
  reachLocalRelay({ MODEL_URL: models.url })
  onTestFinished(async () => {
    vi.unstubAllGlobals()
    await models.close()
  })
  const glossary = [{ source: 'Lumen', translated: 'Lumière' }]
  // The two rules tell the calls apart: one by the system text, the other by the question.
  models.when(({ system }) => system.startsWith('Translate'), 'Le Lumen navigue.')
  models.when(({ question }) => question.includes('Review the translation'), {
    json: { text: 'La Lumière navigue.', glossary },
  })
  expect(await translateLong74('The Lumen sails.', 'fr', 'bing', { isOwn: true })).toMatchObject({
    text: 'La Lumière navigue.',
    reviewed: true,
  })
  expect(state.translationGlossary76).toEqual(glossary)
})
