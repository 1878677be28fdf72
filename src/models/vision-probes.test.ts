/*
 * Checks that a refusal is remembered for one model in localStorage, and under which name each
 * route is remembered.
 */
import { expect, test } from 'vitest'
import { visionModelId20, visionSkipped20 } from '#models/vision-probes'
import { recordVisionCap } from '#rules/media/model-sees'

test('a model that has refused a picture is passed over, and no other one of its leg', () => {
  const route = (model: string) => ['openrouter', 'openrouter', model] as const
  recordVisionCap(localStorage, visionModelId20(route('blind')), false, Date.now())
  recordVisionCap(localStorage, visionModelId20(route('seeing')), true, Date.now())
  expect(['blind', 'seeing', 'unknown'].map((model) => visionSkipped20(route(model)))).toEqual([true, false, false])
})

test.each([
  ['gemini', 'gemini-2.5-flash'],
  ['workersai', '@cf/meta/llama-3.2-11b-vision-instruct'],
  ['openrouter', 'own'],
  ['pollinations', 'openai'],
])('the route %s is remembered as %s', (id, model) => {
  // The leg plays no part in the name, so the id fills its place. Only openrouter keeps the
  // route's own model.
  expect(visionModelId20([id, id, 'own'])).toBe(model)
})
