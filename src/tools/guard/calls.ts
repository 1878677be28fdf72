import { guard } from '#core/guard'
import { findSecrets, isFlag, withoutSecrets } from '#tools/guard/secrets'

/** What every call of a tool passes, on its way there and back. */

type Guarded<Value> = { ok: true } & Value

export const blockedSentence = 'I can’t help with that request.'

/** Nothing that holds a secret goes to a tool. "hasPassword: true" is none. */
export function guardArgs(input: unknown): Guarded<object> | { ok: false; reason: string } {
  const findings = guard('Looking for secrets in what a tool is given', () => findSecrets(input, isFlag), [])
  return findings.length > 0 ? { ok: false, reason: blockedSentence } : { ok: true }
}

/** The result itself; where it holds secrets, a copy in which they are masked and nothing else is changed. */
export function guardResult<Value>(value: Value): Guarded<{ value: Value | null }> {
  return { ok: true, value: guard('Masking the secrets of a result', () => withoutSecrets(value), null) }
}
