import { recordOf } from '#rules/record'

/** What Facebook, Instagram and Threads mean with a refusal: their status is 400 for nearly all of them. */
export function metaCode(said: Record<string, unknown>): string | undefined {
  const { code, error_subcode: part } = recordOf(said.error)
  if (code === 100 && part === 33) return 'not_found'
  return codes.find(([numbers]) => numbers.includes(Number(code)))?.[1]
}

const codes: readonly [number[], string][] = [
  [[102, 190], 'token_invalid'],
  [[3, 10, 200, 210, 299], 'scope_missing'],
  [[4, 17, 32, 613], 'provider_rate_limited'],
]
