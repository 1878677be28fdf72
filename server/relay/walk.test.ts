import { expect, onTestFinished, test } from 'vitest'
import { startModels } from '../../tests/support/model-server'
import { readChatRequest } from './chat-request'
import { connectModels } from './walk'

test('a leg that was down comes last for a minute', async () => {
  const [first, second] = [await startModels(), await startModels()]
  onTestFinished(() => Promise.all([first.close(), second.close()]).then(() => undefined))
  first.when(() => true, { status: 503 })
  let now = 0
  const legs = [first, second].map(({ url }, index) => ({ id: `leg-${index}`, url, key: '', model: 'm' }))
  const models = connectModels(legs, () => now)
  const request = readChatRequest({ messages: [{ role: 'user', content: 'Hi' }] })!
  const ask = () => models.whole(request, new AbortController().signal)

  expect(await ask()).toMatchObject({ leg: 'leg-1' })
  now = 59_000
  expect(await ask()).toMatchObject({ leg: 'leg-1' })
  expect(first.asked).toHaveLength(1)
  now = 61_000
  first.reset()
  expect(await ask()).toMatchObject({ leg: 'leg-0' })
})
