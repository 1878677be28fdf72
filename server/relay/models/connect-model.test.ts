/*
 * These tests drive the `/relay/model` routes of a whole local app against a scripted model
 * server, and look at both what the page is told and what that server was asked. A restart is
 * played by a second app on the first one's `DATA_DIR`, so what it knows of the connection must
 * come from what was kept there. Every server from `model()` is closed when its test ends.
 */
import { expect, onTestFinished, test } from 'vitest'
import { type LocalApp, localApp } from '../../../tests/support/local-app'
import { type ScriptedModels, startModels } from '../../../tests/support/model-server'

const nowhere = 'http://127.0.0.1:10/v1'

async function model(): Promise<ScriptedModels> {
  const started = await startModels()
  onTestFinished(started.close)
  return started
}

async function answerOf({ ask }: LocalApp): Promise<string> {
  const response = await ask('/relay/chat', { body: { messages: [{ role: 'user', content: 'Hi' }] } })
  return (await response.json()).choices?.[0].message.content
}

test('a model that is connected on the page answers from then on, also after a restart', async () => {
  const own = await model()
  const app = localApp()
  const connected = {
    ok: true,
    from: 'page',
    url: own.url,
    name: 'small',
    hasKey: true,
    mayChange: true,
    isThere: true,
  }
  expect(await (await app.ask('/relay/model')).json()).toMatchObject({ from: 'nowhere', hasKey: false })
  const body = { url: own.url.replace(/^http:..|.v1$/g, ''), key: ' sk-\u200Btyped\n', name: 'small' }
  expect(await (await app.ask('/relay/model', { body })).json()).toEqual(connected)
  expect(own.asked[0]?.headers.authorization).toBe('Bearer sk-typed')

  // Another model of the same server needs no key again.
  expect(await (await app.ask('/relay/model/offered')).json()).toEqual({ ok: true, models: ['scripted-model'] })
  // Without a `url` the route starts from the server in use, key included, and changes just the
  // name.
  expect(await (await app.ask('/relay/model', { body: { name: 'other' } })).json()).toEqual({
    ...connected,
    name: 'other',
  })
  expect(own.asked.at(-1)).toMatchObject({ model: 'other', headers: { authorization: 'Bearer sk-typed' } })
  // Back to the first name, so that the restarted app can be held against `connected` as it
  // stands.
  await app.ask('/relay/model', { body: { name: 'small' } })

  const again = localApp({ DATA_DIR: app.dataDir })
  expect(await (await again.ask('/relay/model')).json()).toEqual(connected)
  for (const running of [app, again]) expect(await answerOf(running)).toBe('This is the scripted model.')
  // What whoever runs the server has set comes first, and is never replaced from the page.
  const set = localApp({ DATA_DIR: app.dataDir, MODEL_URL: nowhere })
  expect(await (await set.ask('/relay/model')).json()).toMatchObject({ from: 'environment', url: nowhere })
  // The refusal comes before the typed address is tried, though that server is running and would
  // pass.
  expect((await set.ask('/relay/model', { body })).status).toBe(403)

  expect(await (await app.ask('/relay/model', { method: 'DELETE' })).json()).toMatchObject({ from: 'nowhere' })
})

test('what is meant for a connected model goes to no provider while that is away after a restart', async () => {
  // `own` is started without the clean-up in `model()`, because the test closes it itself halfway
  // through.
  const [own, provider] = [await startModels(), await model()]
  const app = localApp()
  await app.ask('/relay/model', { body: { url: own.url } })
  await own.close()
  const again = localApp({ DATA_DIR: app.dataDir, OPENAI_URL: provider.url, OPENAI_KEY: 'o-key' })
  await again.ask('/relay/deepseek/translate', { body: { text: 'Guten Morgen', targetLanguage: 'en' } })
  // The answer to the translation doesn't matter here. What counts is that the provider, which is
  // set and running, has received nothing.
  expect(provider.asked).toEqual([])
})

// Each row gives what is typed over a valid address, the status with which the server answers, and
// the code expected. In the first three rows and the one with the long dash, the refusal comes
// before `own` is asked anything, so their 200 plays no part.
test.each([
  [{ url: 'models.example' }, 200, 'ADDRESS'],
  [{ url: 'https://models.example/v1?key=sk-1' }, 200, 'ADDRESS'],
  [{ url: nowhere }, 200, 'ADDRESS'],
  [{ key: 'sk-wrong' }, 401, 'KEY'],
  [{ key: 'sk–wrong' }, 200, 'KEY'],
  [{ name: 'smal' }, 404, 'NAME'],
  [{}, 429, 'NO_ANSWER'],
  [{}, 500, 'NO_ANSWER'],
])('%o at a server that says %i is refused as %s, and nothing is kept', async (typed, status, code) => {
  const own = await model()
  own.when(() => true, { status })
  const { ask } = localApp()
  const response = await ask('/relay/model', { body: { url: own.url, ...typed } })
  const refused = await response.json()
  expect([response.status, refused.code]).toEqual([422, code])
  // This covers the key in its own field as well as the one typed into an address in the second
  // row.
  expect(JSON.stringify(refused)).not.toContain('sk-')
  if (code === 'NAME') expect(refused.models).toEqual(['scripted-model'])
  expect(await (await ask('/relay/model')).json()).toMatchObject({ from: 'nowhere' })
})

test.each<Record<string, string>>([{ HOST: '0.0.0.0' }, { APP_ORIGIN: 'https://vexora.example' }])(
  'nobody else may say where the words go: %o',
  async (settings) => {
    const { ask } = localApp(settings)
    const response = await ask('/relay/model', { body: { url: nowhere } })
    // No `MODEL_URL` is set here, so the 403 comes from `isAtHome` and not from a server that was
    // named at the start.
    expect([response.status, (await response.json()).code]).toEqual([403, 'SET_ELSEWHERE'])
    expect(await (await ask('/relay/model')).json()).toMatchObject({ mayChange: false })
  },
)
