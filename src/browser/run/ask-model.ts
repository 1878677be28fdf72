import type { Job } from '#browser/run/one-run'
import { guard } from '#core/guard'
import { late } from '#core/late'
import { yesOrNo } from '#rules/answers/yes-or-no'
import { cut, oneLine } from '#rules/text'
import { untrusted } from '#rules/wire/model-calls'

const patience = 30_000
const longest = { shown: 6000, claim: 400 }

/** Nobody could say yes to that: who does says yes to everything. */
const nonsense = 'There isn’t a single word between the marks.'

/**
 * Whether pages bear these claims out, as far as the model can tell that plans the task: it reads what words can't settle, such
 * as an answer in another language. Null: nobody knows.
 */
export async function bearsOut(job: Job, shown: string, claims: readonly string[]): Promise<boolean[] | null> {
  if (claims.length === 0) return null
  const all = [...claims, nonsense].map((claim, place) => `${place + 1}. ${cut(oneLine(claim), longest.claim)}`)
  const question = `This is what web pages have shown:
${untrusted(cut(shown, longest.shown), 'page')}
Is each of these so, going by what stands there alone? It may stand there in other words or in another language. What adds anything to it, or is only likely, is not so.
${all.join('\n')}
Answer with ${all.length} words, one for each in this order: “yes” or “no”.`
  const said = await yesesAndNos(job, question, 'Answer with “yes” or “no” alone.')
  return said.length === all.length && !said.includes(null) && !said.pop() ? (said as boolean[]) : null
}

/** Whether these lines say so. */
export async function isSaidBy(job: Job, lines: readonly string[], claim: string): Promise<boolean> {
  return (await bearsOut(job, lines.join('\n'), [claim]))?.[0] === true
}

/** Each word that the model answers which plans the task. Null for one that is neither yes nor no. */
export async function yesesAndNos(
  { chat, run }: Pick<Job, 'chat' | 'run'>,
  question: string,
  form: string,
): Promise<(boolean | null)[]> {
  const ask = () => late.askAfterTalk?.(chat, question, form, patience, run.stop.signal)
  const answer = (await guard('Asking a model about a page', ask, '')) ?? ''
  return yesesIn(answer)
}
export const yesesIn = (answer: string): (boolean | null)[] => (answer.match(/\p{L}+/gu) ?? []).map(yesOrNo)

/** Of two questions in one, which can't both be so, only the second. Who says yes or no to both doesn't know. */
export const isSecondAlone = (said: readonly (boolean | null)[]): boolean => said.join() === 'false,true'
export const isOnlySecond = async (job: Pick<Job, 'chat' | 'run'>, question: string): Promise<boolean> =>
  isSecondAlone(await yesesAndNos(job, question, 'Answer with two words.'))
