/*
 * Checks the code, the reference and the sentence that taggedError makes from a type and an id.
 */
import { expect, test } from 'vitest'
import { taggedError } from '#agents/runtime/failures'

// An unknown type falls back to "step-failed". An empty id gives null.
test.each([
  ['unheard-of', 7, 'VEXORA_STEP_FAILED', '7', 'Step 7 could not finish — nothing was half-written.'],
  ['model-empty', undefined, 'VEXORA_MODEL_EMPTY', null, 'The answer from the service came back empty'],
  ['chat-not-found', '', 'VEXORA_CHAT_NOT_FOUND', null, 'That chat () is no longer here'],
])('a failure of type %s tells what it is about', (type, id, code, refId, message) => {
  const error = taggedError(type, id)
  expect(error).toMatchObject({ code, refId })
  expect(error.message).toContain(message)
})
