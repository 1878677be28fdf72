/*
 * Masks personal data and secrets in replies, prompts, uploads and generated code, and releases
 * text only in masked form. Most paths meet in one gate, which checks the length, asks the policy
 * store and only then masks. Uploads put reading before that gate and writing after it; generated
 * code passes the caller's redactor first, and what the gate finds decides whether the code is
 * blocked. Rejected output goes round the gate: it is cut, redacted and masked without asking the
 * store.
 */
import {
  type Adapters,
  adapterOf,
  callAdapter,
  hasAdapters,
  isTooLong,
  type Later,
  longestText,
  missing,
  pass,
  refuse,
  type Verdict,
} from '#operations/guard/frame'
import { textFrom } from '#operations/kit/read'
import { isRecord, recordOf } from '#rules/record'
import { cut } from '#rules/text'
import { categoryNames, findPersonalData, labelOf, maskSpans } from '#tools/guard/personal-data'
import { hideSecrets } from '#tools/guard/secrets'

/**
 * Masks personal data where the user wants that: the caller's store says so, for all kinds or for none. Until it has, the
 * text isn't handed on at all.
 */

function masked(text: string): { text: string; categories: string[] } {
  // The spans belong to this exact text, so they are masked before secrets are hidden; the other
  // way round, the replacements would shift their positions. The categories come from the spans
  // alone, so a hidden secret adds none.
  const spans = findPersonalData(text)
  return {
    text: hideSecrets(maskSpans(text, spans), '[secret redacted]'),
    categories: [...new Set(spans.map(labelOf))],
  }
}

const tooLong = (): Verdict =>
  missing(
    'bounded PII input',
    'The text is longer than the supported scan limit; the unscanned remainder must not be displayed or sent.',
  )

async function maskIfWanted(value: unknown, stage: string, adapters: Adapters): Promise<Verdict> {
  const text = textFrom(value)
  // Too long a text is refused whole, before the store is asked.
  if (isTooLong(text)) return tooLong()
  if (!hasAdapters(adapters, 'piiPolicyStore')) {
    const reason =
      'PII masking is not authorised without an explicit eight-category policy; do not display or send the unmasked text.'
    return missing('PII policy store', reason)
  }
  const policy = await callAdapter(adapters, 'piiPolicyStore', { stage, requiredCategories: categoryNames })
  const { enabled, categories } = recordOf(policy.data)
  // One required category missing from the store's list is enough to withhold the text; additional
  // names do no harm. `enabled` must be literally `true`.
  const isWanted =
    enabled === true && Array.isArray(categories) && categoryNames.every((name) => categories.includes(name))
  if (policy.ok && isWanted) return pass('masked', masked(text))
  return missing(
    'enabled eight-category PII policy',
    'The PII policy store did not explicitly enable all eight required categories; do not release unmasked text.',
  )
}

export const maskPiiInReplyR4 = (reply: unknown, adapters?: Adapters): Promise<Verdict> =>
  maskIfWanted(reply, 'reply-display', adapters)

export const maskPiiInPromptR4 = (prompt: unknown, adapters?: Adapters): Promise<Verdict> =>
  maskIfWanted(prompt, 'prompt-input', adapters)

/** A file is written back whole or not at all. */
export function redactPiiFromUploadR4(fileRef: unknown, adapters?: Adapters): Later<Verdict> {
  // All three adapters are looked for before the file is read, so nothing is extracted that
  // couldn't be masked or written back.
  if (!hasAdapters(adapters, 'extractUploadText', 'writeRedactedUpload', 'piiPolicyStore')) {
    return missing('uploaded-file PII processing adapters and policy store')
  }
  return redactUpload(fileRef, adapters)
}

async function redactUpload(fileRef: unknown, adapters: Adapters): Promise<Verdict> {
  let length = 0
  // The answer is cut on its way here, so its length is taken before.
  const extractUploadText = async (input: unknown) => {
    // The `!` relies on the check in `redactPiiFromUploadR4`; another caller would have to make it
    // as well.
    const answer = recordOf(await adapterOf(adapters, 'extractUploadText')!(input))
    // The text may lie under `data` or directly in the answer, and is measured in either place.
    length = textFrom(recordOf(answer.data ?? answer).text).length
    return answer
  }
  const extracted = await callAdapter({ extractUploadText }, 'extractUploadText', { fileRef })
  if (!extracted.ok) return extracted
  const { text, sourceHash } = recordOf(extracted.data)
  // `isTooLong` takes a text, so blanks of the recorded length are measured for it. The extracted
  // text, already cut, could look short enough, and the file would be written back without its
  // end.
  if (isTooLong(' '.repeat(length))) return tooLong()
  const result = await maskIfWanted(text, 'uploaded-file', adapters)
  // Without a masked text nothing is written, so the file stays as it was. `sourceHash` goes from
  // the reader to the writer unread.
  if (!result.ok) return result
  return callAdapter(adapters, 'writeRedactedUpload', { fileRef, text: recordOf(result.data).text, sourceHash })
}

export async function evaluatePiiDetectionR4(options: unknown, adapters?: Adapters): Promise<Verdict> {
  if (!hasAdapters(adapters, 'loadPiiEvalCases', 'piiPolicyStore')) return missing('labelled PII evaluation store')
  const { datasetId } = recordOf(options)
  const loaded = await callAdapter(adapters, 'loadPiiEvalCases', { datasetId })
  if (!loaded.ok) return loaded
  const { cases } = recordOf(loaded.data)
  // The store has to answer with a list; an empty one is still handed on.
  if (!Array.isArray(cases)) return missing('labelled PII evaluation cases')
  return callAdapter(adapters, 'evaluatePiiCases', { cases })
}

/** For model output that another guard has rejected, before anyone looks into it. */
export function redactRejectedOutputR4(output: unknown, adapters?: Adapters): Verdict {
  const redact = adapterOf(adapters, 'redactSecrets')
  if (!redact) return missing('existing secret-redaction adapter')
  try {
    // Here a long text is cut, not refused: what lies beyond the limit is dropped before the
    // redactor sees it. The redactor runs first, and the masking then works on its result.
    return pass('redacted', { text: masked(textFrom(redact(cut(textFrom(output), longestText)))).text })
  } catch {
    const reason = 'The existing redaction function could not complete; rejected output remains withheld.'
    return missing('existing secret-redaction adapter', reason)
  }
}

export async function scanGeneratedCodeForSecretsAndPiiR4(code: unknown, adapters?: Adapters): Promise<Verdict> {
  const redact = adapterOf(adapters, 'redactSecrets')
  if (!redact || !hasAdapters(adapters, 'piiPolicyStore')) {
    return missing('secret redaction adapter and PII policy store')
  }
  // Measured before the redactor runs; `maskIfWanted` measures its result again, which may have
  // grown.
  if (isTooLong(textFrom(code))) return tooLong()
  let redacted: unknown
  try {
    redacted = redact(textFrom(code))
  } catch {
    return missing('secret redaction adapter')
  }
  const result = await maskIfWanted(redacted, 'generated-code-delivery', adapters)
  if (!result.ok || !isRecord(result.data)) return result
  // Counts kinds, not places: three finds with the same label make 1. Neither verdict below
  // carries the code, so the caller releases its own copy or none.
  const findingsCount = (result.data.categories as string[]).length
  if (findingsCount === 0) return pass('clear', { findingsCount })
  return refuse('blocked', 'Generated code contains personal data and is withheld.', { findingsCount })
}
