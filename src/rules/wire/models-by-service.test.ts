/*
 * Guards the rule that no model stands twice: 45 names must still be 45 in a set.
 */
import { expect, test } from 'vitest'
import { legOfModel, MODEL_LEGS } from '#rules/wire/models-by-service'

test('each model names one leg', () => {
  const models = MODEL_LEGS.flatMap(({ models }) => models)
  expect(models).toHaveLength(45)
  expect(new Set(models).size).toBe(45)
  expect(legOfModel('openai/gpt-oss-20b')).toBe('groq')
  expect(legOfModel('llama3')).toBeNull()
})
