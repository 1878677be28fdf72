import { beforeEach, describe, expect, test } from 'vitest'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { connContextLine64, lastDeliveredCode143, termsToKeep } from '#models/told-of-surroundings'
import { freshState } from '../../tests/support/fresh-state'

beforeEach(freshState)

describe('connected services and keys', () => {
  /** Without the rules, which stand in brackets. */
  const lines = () =>
    connContextLine64()
      .split('\n')
      .filter((line) => !line.startsWith('['))

  test('with nothing set up a model still learns where keys go', () => {
    expect(connContextLine64()).toMatch(/^\[API keys — /)
    expect(lines()).toEqual([
      'Custom model: not set up yet (no endpoint, no key saved)',
      'Vaulted models: none saved yet',
    ])
  })

  test('a service is named with what it permits, once it is connected', () => {
    state.connectors76 = {
      gmail: {
        state: 'connected',
        email: 'ann@a.test',
        scopeLevel: 'read',
        perms: { 'Read mail': 'allow', 'Find mail': 'allow', 'Send mail': 'deny', 'Delete mail': 'ask' },
        needsReauth: true,
      },
      gcal: { state: 'disconnected' },
      other: { state: 'connected' },
    }
    expect(connContextLine64()).toMatch(/^\[Connected services — /)
    expect(lines().slice(0, 2)).toEqual([
      'Gmail (connected as ann@a.test, read access; allowed: Read mail; Find mail; denied: Send mail; needs sign-in again)',
      'other (connected)',
    ])
  })

  test('no address brings a key along', () => {
    Object.assign(state, { customEndpoint85: ' https://me:key@own.test/v1?key=1#k ', customModelName85: 'own' })
    expect(lines()).toEqual([
      'Custom model: endpoint https://own.test/v1, model own, key not saved yet',
      'Vaulted models: none saved yet',
    ])
  })

  test('a long list of models ends with a number', () => {
    late.vaultModels87List = () =>
      Array.from({ length: 11 }, (_, at) => ({ ref: `r${at}`, modelId: `m${at}`, serviceName: 'Groq' }))
    const models = lines().filter((line) => line.startsWith('Vaulted'))
    expect(models).toHaveLength(11)
    expect(models[0]).toBe('Vaulted model: m0 (m0) via Groq, not verified yet')
    expect(models[10]).toBe('Vaulted models: 1 more saved')
  })
})

describe('the code that was delivered last', () => {
  const said = (content: string, more: Partial<Message> = {}): Message => ({
    role: 'assistant',
    content,
    ts: 1,
    ...more,
  })
  const chat = (messages: Message[], files?: object) => ({ messages, buildJob: files && { files } }) as unknown as Chat

  test('is the last whole block of the newest message that has any', () => {
    const messages = [
      said('```js\nold()\n```'),
      said('First\n```c++\nint a;\n```\nthen\n```py\na = 1\nb = 2\n\n```\nDone.', { id20: 'm2' }),
      said('Here:\n```js\n\n```'),
      said('```js\nhidden()\n```', { hidden71: true }),
      said('```js\nasked()\n```', { role: 'user' }),
      said('It begins with ```js\ncut off'),
    ]
    expect(lastDeliveredCode143(chat(messages))).toEqual({
      code: 'a = 1\nb = 2\n\n',
      lang: 'py',
      lines: 2,
      msgId: 'm2',
      source: 'message',
    })
  })

  test('comes from the build when no message has any', () => {
    const files = { 'a.js': 'a()', 'b.js': { content: 'b()\nb()' }, 'c.js': ' ' }
    expect(lastDeliveredCode143(chat([said('Done.')], files))).toMatchObject({
      code: 'b()\nb()',
      lines: 2,
      path: 'b.js',
    })
    expect(lastDeliveredCode143(chat([said('Done.')]))).toBeNull()
    expect(lastDeliveredCode143(null)).toBeNull()
  })
})

test('a message that asks for a translation brings the terms that stand in it', () => {
  state.translationGlossary76 = [
    { source: 'Field Runner', translated: 'Feldläufer' },
    { source: 'kettle', translated: 'Kessel' },
  ]
  expect(termsToKeep('Translate into German: the field runner is quick')).toMatch(/\n“Field Runner” = “Feldläufer”$/)
  expect(termsToKeep('Übersetz das: Der Kessel pfeift')).toMatch(/\n“kettle” = “Kessel”$/)
  expect(termsToKeep('Put this into German please: the kettle is hot')).toMatch(/\n“kettle” = “Kessel”$/)
  expect(termsToKeep('Who invented the kettle?') + termsToKeep('Translate “good morning”')).toBe('')
})
