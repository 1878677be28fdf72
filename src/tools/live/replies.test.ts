/*
 * Checks which replies count as denying that there are results, and which as drawing on them.
 */
import { expect, test } from 'vitest'
import { denial16, usesResults16 } from '#tools/live/replies'

const news =
  '[TOOL RESULTS — WEB SEARCH — cite the URLs you use]\n1. The lakes are frozen https://lakes.example/a since Monday'

test('a denial is told from an answer', () => {
  expect(denial16("I don't have any web results for that.")).toBe(true)
  expect(denial16('I don’t have access to results.')).toBe(true)
  expect(denial16('The results are in: the lakes are frozen.')).toBe(false)
  expect(usesResults16('Yes, the lakes are frozen.', news, 'Lakes?')).toBe(true)
  // "Lakes are frozen" stands in the results too, but the question has said it already, so it
  // proves nothing.
  expect(usesResults16('I know nothing of the lakes are frozen.', news, 'Is it true that the lakes are frozen?')).toBe(
    false,
  )
})
