/*
 * Runs the relay's one-service routes against scripted model servers and checks both ends: what
 * the service was asked and what the caller got back. A test starts its servers, scripts replies,
 * sends a request through a local app and then reads the server's record in `asked`. The settings
 * handed to `localApp` decide which services that app can reach.
 */
import { expect, onTestFinished, test } from 'vitest'
import { localApp } from '../../../tests/support/local-app'
import { type ScriptedModels, startModels } from '../../../tests/support/model-server'

async function models(): Promise<ScriptedModels> {
  const started = await startModels()
  onTestFinished(started.close)
  return started
}

const messages = [{ role: 'user', content: 'Hi' }]

test.each([
  ['/pollinations/openai', 'POLLINATIONS', 'openai-fast'],
  ['/tokenharbor/chat/completions', 'TOKENHARBOR', 'deepseek-v4.1-flash:free'],
  ['/zai/chat/completions', 'ZAI', 'glm-4.5-flash'],
])('%s asks its own service and no other', async (route, name, model) => {
  const [local, own] = [await models(), await models()]
  const body = { model, messages, purpose: 'chat', thinking: { type: 'disabled' } }
  // For `ZAI` this sets `ZAI_URL` and `ZAI_KEY`. The local model is connected as well, so that a
  // fallback to it would show up in `local.asked`.
  const { ask } = localApp({ MODEL_URL: local.url, [`${name}_URL`]: own.url, [`${name}_KEY`]: 'secret' })
  // Replies are used up in order: the first request gets the text, the second the error 500.
  own.reply({ text: 'Hello', thoughts: 'Hm', finish: 'length' }, { status: 500 })
  expect(await (await ask(`/relay${route}`, { body })).json()).toEqual({
    choices: [{ message: { role: 'assistant', content: 'Hello', reasoning_content: 'Hm' }, finish_reason: 'length' }],
  })
  expect(own.asked[0]?.headers.authorization).toBe('Bearer secret')
  // `thinking` arrives as `reasoning_effort: 'none'`, and `purpose` stays in the relay.
  expect(own.asked[0]?.body).toEqual({ model, messages, stream: false, reasoning_effort: 'none' })

  const down = await ask(`/relay${route}`, { body })
  expect([down.status, (await down.json()).code]).toEqual([503, 'PROVIDER_DOWN'])
  // Without the service's own URL its route still exists, but has nothing to ask.
  const missing = await localApp({ MODEL_URL: local.url }).ask(`/relay${route}`, { body })
  expect([missing.status, (await missing.json()).code]).toEqual([404, 'MODEL_NOT_ALLOWED'])
  expect(local.asked).toEqual([])
})

test('Gemini is asked and answers in its own form', async () => {
  const own = await models()
  own.reply({ text: 'Blue', finish: 'length' })
  const response = await localApp({ GEMINI_URL: own.url }).ask(
    '/relay/gemini/v1beta/models/gemini-2.5-flash:generateContent',
    {
      body: {
        contents: [
          { role: 'user', parts: [{ text: 'Which ' }, { text: 'colour?' }] },
          { role: 'model', parts: [{ text: 'Whose?' }] },
          { role: 'user', parts: [{ text: 'The sky' }] },
        ],
        systemInstruction: { parts: [{ text: 'Be brief' }] },
        generationConfig: { maxOutputTokens: 2048 },
      },
    },
  )
  expect(await response.json()).toEqual({
    candidates: [{ content: { role: 'model', parts: [{ text: 'Blue' }] }, finishReason: 'MAX_TOKENS' }],
  })
  expect(own.asked[0]?.body).toMatchObject({ model: 'gemini-2.5-flash', max_tokens: 2048 })
  // Parts of one turn are joined without a separator, so the space after "Which" has to come from
  // the part itself.
  expect(own.asked[0]?.messages.map(({ role, content }) => `${role}: ${content}`)).toEqual([
    'system: Be brief',
    'user: Which colour?',
    'assistant: Whose?',
    'user: The sky',
  ])
})
