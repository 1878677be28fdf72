/*
 * Asks whether a model sees pictures, against a model server started for the test and reached
 * through a local relay. `connect` has to come first, since it tells the relay the server's
 * address. The table's cases ask twice, which tells a remembered verdict from an open one.
 */
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { seesPictures } from '#models/sees-pictures'
import { freshState } from '../../tests/support/fresh-state'
import { reachLocalRelay } from '../../tests/support/local-relay'
import { isSightTrial, type Reply, startModels } from '../../tests/support/model-server'

beforeEach(freshState)

async function connect(reply: Reply) {
  const models = await startModels()
  onTestFinished(models.close)
  models.when(isSightTrial, reply)
  reachLocalRelay({ MODEL_URL: models.url })
  return models
}

test.each<[string, Reply, boolean, boolean]>([
  ['reads the number', 'It is 7294.', true, false],
  ['sees nothing', 'I see a 5.', false, false],
  ['takes no pictures', { status: 400 }, false, false],
  // Nobody knows more than before, so the question itself is tried with its pictures.
  ['gives no answer', { text: '' }, true, true],
])('a model that %s is shown a picture once', async (_, reply, sees, isTriedAgain) => {
  const models = await connect(reply)
  expect(await seesPictures(null)).toBe(sees)
  const { length } = models.asked
  expect(await seesPictures(null)).toBe(sees)
  // A yes or no is kept in `localStorage`, so the second call sends nothing. An empty reply
  // settles nothing: `true` is then just the default, and the trial runs again.
  expect(models.asked.length > length).toBe(isTriedAgain)
  expect(JSON.stringify(models.asked[0]?.messages)).toContain('data:image/png;base64,')
})

test('where its server tells, the model is not asked', async () => {
  const models = await connect('7294')
  models.sees = false
  expect(await seesPictures(null)).toBe(false)
  expect(models.asked).toEqual([])
})
