/*
 * Judges what goes into and comes out of a tool call: secrets in values, the response, declared
 * capabilities, arguments, the policy decision and the reply when something was blocked. The
 * functions don't call one another and share no state; each takes unknown input and answers with a
 * verdict. Only the check of arguments uses an adapter, and it alone may answer with a promise.
 */
import {
  type Adapters,
  adapterOf,
  clean,
  distinct,
  firstOf,
  type Later,
  missing,
  pass,
  refuse,
  result,
  safeCopy,
  type Verdict,
} from '#operations/guard/frame'
import { textFrom, withoutControls } from '#operations/kit/read'
import { isRecord, recordOf } from '#rules/record'
import { cut } from '#rules/text'
import { blockedSentence } from '#tools/guard/calls'
import { findSecrets } from '#tools/guard/secrets'

/** What stands on the way of every call of a tool. These answer at once and ask nobody. */

export function scanSensitiveToolDataR4(value: unknown): Verdict {
  // The search reads the value as it was given; a refusal carries only the copy made by
  // `safeCopy`, never the value itself.
  const findings = findSecrets(value)
  if (findings.length === 0) return pass('clear', { findings })
  const reason = 'Sensitive fields must be removed before the tool call or result is released.'
  return refuse('sensitive-data-found', reason, { findings, redactedValue: safeCopy(value) })
}

export function sanitiseToolResponseR4(response: unknown, options?: unknown): Verdict {
  // Only null and undefined count as no response. An empty text, 0 or false is an answer and goes
  // on.
  if (response === null || response === undefined) return refuse('invalid-response', 'The tool returned no response.')
  const copy = safeCopy(response)
  // A missing or unreadable `maxText` becomes NaN, which is not above 0, so the text keeps its
  // full length, as it does for 0 or -5. With "200" it is cut at 200.
  const most = Number(recordOf(options).maxText)
  // False marks a response that isn't text and is handed on as copied, whatever `maxText` says. An
  // empty text is falsy too, hence the comparison with `false` below.
  const text = typeof copy === 'string' && withoutControls(copy)
  return pass('sanitised', { response: text === false ? copy : cut(text, most > 0 ? most : text.length) })
}

/** What a tool may do is what its schema declares and somebody has reviewed. */
export function deriveToolCapabilityPolicyR4(toolName: unknown, schema: unknown): Verdict {
  const tool = clean(toolName, 100)
  if (!tool || !isRecord(schema) || typeof schema.type !== 'string') return missing('tool name and schema')
  const declared = schema['x-vexora-capabilities']
  // An empty list is a declaration and passes with no capabilities; only a value that is no list
  // is refused.
  if (!Array.isArray(declared)) {
    const reason = 'The tool schema declares no reviewed capabilities.'
    return refuse('deny-by-default', reason, { tool, capabilities: [] })
  }
  // A name has 1 to 80 characters and starts with a letter or digit: "files:read" stays, "-read"
  // and "read files" are dropped without failing the rest.
  const capabilities = distinct(declared).filter((name) => /^[a-z\d][a-z\d:._-]{0,79}$/i.test(name))
  return pass('derived', { tool, capabilities, defaultEffect: 'deny' })
}

/** The relay's own checker of schemas decides, so that page and server hold the same opinion. */
export function validateToolArgumentsR4(args: unknown, schema: unknown, adapters?: Adapters): Later<Verdict> {
  const validate = adapterOf(adapters, 'r1ValidateSchema') as ((value: unknown, schema: unknown) => unknown) | null
  if (!validate) return missing('R1 Relay.ApiSdk164.validateSchema adapter')
  const failed = refuse('validation-failed', 'Tool arguments could not be validated.')
  const judged = (answer: unknown): Verdict => {
    const { valid, issues } = recordOf(answer)
    if (valid === true) return pass('valid', { issues: [] })
    const reason = 'Tool arguments did not satisfy the supplied schema.'
    return refuse('invalid-arguments', reason, { issues: firstOf(issues, 100) })
  }
  try {
    const answer = validate(args, schema)
    // The promise isn't awaited inside the `try`, so a rejection would slip past the `catch`; the
    // second handler turns it into the same refusal.
    if (answer instanceof Promise) return answer.then(judged, () => failed)
    // An answer given at once must say true or false itself. Undefined or "true" is reported as
    // missing, not as invalid arguments.
    if (typeof recordOf(answer).valid === 'boolean') return judged(answer)
    const reason = 'The R1 validator returned no explicit valid/invalid decision; tool execution is denied.'
    return missing('R1 schema validator result', reason)
  } catch {
    return failed
  }
}

export function requireFailClosedPolicyR4(decision: unknown): Verdict {
  const { ok, allow, status, policyId } = recordOf(decision)
  // All three must hold, and only a literal `true` counts: 1 or "true" is denied, and so is a
  // passing decision whose status is "MISSING".
  if (ok === true && allow === true && status !== 'MISSING') {
    return pass('authorised', { allowed: true, policyId: clean(policyId, 100) })
  }
  const reason = 'No explicit passing policy decision was supplied; the action is denied.'
  return result(false, 'MISSING', { allowed: false }, reason)
}

export function buildGuardrailBlockedReplyR4(category?: unknown, config?: unknown): Verdict {
  const { message } = recordOf(config)
  // A message that is no text, or of which `clean` leaves nothing, gives way to the standard
  // sentence.
  const own = typeof message === 'string' ? clean(message) : ''
  return pass('ready', { message: own || blockedSentence, category: clean(textFrom(category) || 'safety', 60) })
}
