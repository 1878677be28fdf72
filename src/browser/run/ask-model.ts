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
  return answerFrom(job, question, 'Answer with “yes” or “no” alone.', (answer) => {
    const said = yesesIn(answer)
    return said.length === all.length && !said.includes(null) && !said.pop() ? (said as boolean[]) : null
  })
}

/** Whether these lines say so. */
export async function isSaidBy(job: Job, lines: readonly string[], claim: string): Promise<boolean> {
  return (await bearsOut(job, lines.join('\n'), [claim]))?.[0] === true
}

/**
 * What `read` finds in the answer of the model that plans the task. Any small one says something else now and then, and the user would be asked in its
 * place: so it is asked once more. For who mostly errs then as well, each question would only take twice as long.
 */
export async function answerFrom<Read>(
  { chat, run }: Pick<Job, 'chat' | 'run'>,
  question: string,
  form: string,
  read: (answer: string) => Read | null,
): Promise<Read | null> {
  const ask = async (more = '') => {
    // The same model plans the task, and has that in mind by now, and no talk.
    const said = () => late.askAfterTalk?.(chat, question + more, form, patience, run.stop.signal, undefined, true)
    return (await guard('Asking a model about a page', said, '')) ?? ''
  }
  const first = await ask()
  const found = read(first)
  if (found !== null || !first.trim() || run.stopped || (run.vain?.get(form) ?? 0) >= mostVain) return found
  const next = read(await ask(`\n${onError}`))
  run.vain ??= new Map()
  run.vain.set(form, (run.vain.get(form) ?? 0) + (next === null ? 1 : -1))
  return next
}
const mostVain = 2
const onError = 'Your last answer to this can’t be right. Read it again, and answer in just that form.'

export const yesesIn = (answer: string): (boolean | null)[] => (answer.match(/\p{L}+/gu) ?? []).map(yesOrNo)

/** Of two questions in one, which can't both be so, whether the second is. Null for who says yes or no to both, and so doesn't know. */
export function isSecond(answer: string): boolean | null {
  const [first = null, second = null, ...more] = yesesIn(answer)
  return first === null || second === null || first === second || more.length > 0 ? null : second
}
export const saysNeither = (answer: string): boolean => yesesIn(answer).join() === 'false,false'
export const isOnlySecond = async (job: Pick<Job, 'chat' | 'run'>, question: string): Promise<boolean> =>
  (await answerFrom(job, question, 'Answer with two words.', isSecond)) === true
