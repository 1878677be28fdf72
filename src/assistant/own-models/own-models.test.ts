import { beforeEach, expect, test } from 'vitest'
import { vaultModelIdentify87, vaultModelMatch87 } from '#assistant/own-models/add-by-talking'
import { vaultRefusalFix176 } from '#assistant/own-models/offer-to-add'
import * as own from '#assistant/own-models/own-models'
import { wishes } from '#assistant/wishes'
import { state } from '#core/state'
import type { Understanding } from '#wishes/intents'
import { freshState } from '../../../tests/support/fresh-state'

beforeEach(freshState)

test('a model has the same name in the vault however it is written, and only so long a one', () => {
  const ref = own.vaultModelRef87('https://models.example.test/v1', 'Org/Model_V2.5')
  expect(ref).toBe('models-example-test_org-model-v2-5')
  expect(own.vaultModelRef87('https://models.example.test', 'org model v2 5')).toBe(ref)
  expect(own.vaultModelRef87(`https://${'a'.repeat(60)}.test`, 'b'.repeat(90))).toHaveLength(100)
})

test.each([
  ['deepseek-flash', '', 'identified', 'DeepSeek'],
  ['GPT OSS 120B', 'groq', 'identified', 'Groq'],
  ['llama-4', 'Groq', 'identified', 'Groq'],
  ['Llama 4', 'Groq', 'model', 'Groq'],
  ['Llama 4', '', 'service', undefined],
  ['Llama 4', 'Acme', 'blocked', undefined],
])('"%s" of "%s" is %s', (model, service, outcome, label) => {
  const found = vaultModelIdentify87(model, service)
  expect([found.outcome, found.row?.label]).toEqual([outcome, label])
})

test('a saved model goes by more or less than its name, and only a verified one can be chosen', () => {
  const nova = { ref: 'n', displayName: 'Nova 5 mini', modelId: 'nova-5-mini', serviceName: 'Groq' }
  const matches = [
    ['nova', ''],
    ['nova 5 mini by groq', 'Groq'],
    ['', ''],
    ['nova', 'NVIDIA'],
    ['other', ''],
  ].map(([model, service]) => vaultModelMatch87(nova, model!, service!))
  expect(matches).toEqual([true, true, true, false, false])
  state.vaultModels87 = [nova, { displayName: 'x' }]
  expect(own.vaultModels87List()).toEqual([nova])
  expect(own.vaultModelVerified87('n')).toBe(false)
})

const asks = (service: string, action: 'use' | 'remove' = 'use') =>
  ({ intent: 'chat', modelAsk87: { action, model: 'GPT-OSS', service } }) as Understanding

test.each([
  ["I can't access that service.", asks('Groq'), true],
  ["I can't say. Which model do you mean?", asks('Groq'), false],
  ["I can't access that service.", asks('Acme'), false],
  ["I can't access that service.", asks('Groq', 'remove'), false],
  [`Sure. ${'Long. '.repeat(80)} If you don't have a key, get one.`, asks('Groq'), false],
])('after “%.40s” the way with a key is offered: %#', (reply, understanding, isOffered) => {
  const text = vaultRefusalFix176(reply, understanding, { handled: false })
  expect(text.startsWith('I can add GPT-OSS from Groq')).toBe(isOffered)
  if (!isOffered) expect(text).toBe(reply)
})

test.each([
  [{ way: 'use', model: 'nova-5', service: 'Groq' }, 'use', 'nova-5', 'Groq'],
  [{ way: 'use', model: 'mein Modell nova-5', service: 'von Groq' }, 'use', 'nova-5', 'Groq'],
  [{ way: 'use nova-5 from Groq' }, 'use', 'nova-5', 'Groq'],
  [{ way: 'remove', model: 'GPT-OSS 120B' }, 'remove', 'GPT-OSS 120B', null],
  [{ way: 'use' }, 'use', null, null],
])('a model is heard though it is written as %j', (found, action, model, service) => {
  const order = wishes.find(({ name }) => name === 'model')!.order!(found, '')
  expect(order.modelAsk87).toEqual({ action, model, service })
})
