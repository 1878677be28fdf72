import { expect, test } from 'vitest'
import { guardArgs, guardResult } from '#tools/guard/calls'

const token = 'Bearer a1B2c3D4e5F6'

test('the guards of the tools let ordinary words through and keep secrets back', () => {
  expect(guardArgs({ type: 'web_search', q: 'the bearer of bad news', hasPassword: true })).toEqual({ ok: true })
  expect(guardArgs({ type: 'web_search', q: `why does ${token} not work` })).toEqual({
    ok: false,
    reason: 'I can’t help with that request.',
  })
  const page = `The answer is 42. ${'x'.repeat(30_000)}`
  expect(guardResult(page).value).toBe(page)
  expect(guardResult(`${page} ${token}`).value).toBe(`${page} [redacted]`)
})
