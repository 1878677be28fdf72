/*
 * Checks that a provider's models enter the list while the relay reports its key, and leave it
 * when the key is gone. `relaySays` replaces `fetch`, and the one test goes through both answers
 * in turn, looking at the list and at what is said of a model chosen from it.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { modelLine } from '#assistant/chat-model'
import { askForModels, forgetKnownModels, whyMissing } from '#assistant/known-models'
import { modelList } from '#assistant/model-list'
import { probeNodes76 } from '#relay/nodes'
import { freshState } from '../../tests/support/fresh-state'

beforeEach(() => {
  forgetKnownModels()
  freshState()
})

function relaySays(providers: object): void {
  // 'claude-embed' is offered as well, but must not be among the rows.
  const models = ['claude-sonnet-4-5', 'claude-new', 'claude-embed'].map((id) => ({ id }))
  vi.stubGlobal('fetch', async (address: string) => {
    if (address.endsWith('/anthropic/models')) return Response.json({ ok: true, models })
    return Response.json({ ok: true, providers })
  })
}

test('what a provider offers can be chosen under its name, as long as the server has its key', async () => {
  relaySays({ local: true, anthropic: true, openai: false })
  await askForModels(() => undefined)
  // A function, so that the list is built again at each look.
  const group = () => modelList(null).groups.find(({ title }) => title === 'Anthropic')
  expect(group()?.rows.map(({ id, name }) => [id, name])).toEqual([
    ['provider:anthropic/claude-sonnet-4-5', 'claude-sonnet-4-5'],
    ['provider:anthropic/claude-new', 'claude-new'],
  ])
  const chosen = 'provider:anthropic/claude-new'
  expect([modelLine(chosen), whyMissing(chosen)]).toEqual(['claude-new · Anthropic', ''])

  relaySays({ local: true, anthropic: false })
  // The probe alone is enough for the model to count as missing; the group is looked at after the
  // models are asked for again.
  await probeNodes76()
  expect(whyMissing(chosen)).toBe('without a key on the server')
  await askForModels(() => undefined)
  expect(group()).toBeUndefined()
})
