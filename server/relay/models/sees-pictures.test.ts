/*
 * Plays several kinds of model server through a false `fetch`, and checks that `seesPictures`
 * finds yes, no or null in the words of each.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { seesPictures } from './sees-pictures'

afterEach(() => vi.unstubAllGlobals())

/**
 * The second model says nothing about itself, so the right entry has to be picked by its id.
 */
const listed = (more: object) => ({ '/v1/models': { data: [{ id: 'm', ...more }, { id: 'other' }] } })

test.each<[string, Record<string, object>, boolean | null]>([
  ['OpenRouter', listed({ architecture: { input_modalities: ['text', 'image'] } }), true],
  ['Mistral', listed({ capabilities: { vision: false } }), false],
  ['Ollama', { ...listed({}), '/api/show': { capabilities: ['completion', 'vision'] } }, true],
  ['Ollama without eyes', { ...listed({}), '/api/show': { capabilities: ['completion'] } }, false],
  ['llama.cpp', { ...listed({}), '/props': { modalities: { vision: true, audio: false } } }, true],
  ['LM Studio', { ...listed({}), '/api/v0/models': { data: [{ id: 'm', type: 'vlm' }] } }, true],
  ['a server that does not tell', listed({}), null],
])('%s is asked whether its model sees', async (_, answers, sees) => {
  // Only the path decides the answer. Any path missing from the case gives 404, as a server of
  // another kind would.
  vi.stubGlobal('fetch', async (address: string) => {
    const answer = answers[new URL(address).pathname]
    return answer ? Response.json(answer) : new Response('', { status: 404 })
  })
  // With the id 'local', the further addresses are tried when the list tells nothing.
  const leg = { id: 'local', url: 'http://127.0.0.1:1/v1', key: '', model: '' }
  expect(await seesPictures(leg, 'm', new AbortController().signal)).toBe(sees)
})
