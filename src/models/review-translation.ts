/*
 * Has a model check a translation against its source and returns the corrected text with a
 * glossary for the next part, or throws when the reply holds no usable text.
 */
import { isRecord } from '#core/readers'
import { chatWithFallbacksFor } from '#models/ask'
import { parseModelJson } from '#rules/answers/replies'
import { cleanTerms, type Term } from '#rules/language/glossary'

const instructions = (target: string) => `Review the translation below into ${target}.
- Correct what is mistranslated, and keep names and terms as the earlier glossary has them.
- Add no facts and leave nothing out.
- In the glossary return names and terms that will help with the parts of the text still to come, at most 20 in all.
Return only JSON of this form:
{"text":"corrected translation","glossary":[{"source":"term","translated":"term"}]}`

const longestReview = 12_000

/** Has a model read a translation again. It answers with the corrected text and the terms it has settled on. */
export async function vexoraReviewTranslation76(
  source: string,
  translated: string,
  target: string,
  glossary: Term[],
): Promise<{ text: string; glossary: Term[] }> {
  const earlier = cleanTerms(glossary)
  // The model sees at most 3800 characters of the source and 4000 of the translation, so longer
  // texts have to come in pieces.
  const prompt = [
    instructions(target ? `the language "${target}"` : 'the requested language'),
    `Earlier glossary:\n${JSON.stringify(earlier)}`,
    `Source text:\n${source.slice(0, 3800)}`,
    `First translation:\n${translated.slice(0, 4000)}`,
  ].join('\n\n')
  const reply = await chatWithFallbacksFor(null, prompt)
  // A failed reply carries text as well, so the failure is checked before anything is parsed.
  const found = reply.failure ? null : parseModelJson(reply.text)
  const { text, glossary: terms } = isRecord(found) ? found : {}
  const corrected = typeof text === 'string' ? text.trim() : ''
  if (!corrected || corrected.length > longestReview) throw new Error('Translation review was unavailable.')
  // Without a list in the reply the earlier terms live on; an empty list replaces them.
  return { text: corrected, glossary: Array.isArray(terms) ? cleanTerms(terms) : earlier }
}
