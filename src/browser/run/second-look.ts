import type { Job } from '#browser/run/job'
import { plansDeed } from '#browser/task/facts'
import { guard } from '#core/guard'
import { late } from '#core/late'
import { yesOrNo } from '#rules/answers/yes-or-no'
import { cut, oneLine } from '#rules/text'
import type { HeldSending } from '#rules/wire/live-view-routes'
import { untrusted } from '#rules/wire/model-calls'

const patience = 30_000

/**
 * Whether what a page wants to send only looks something up, as far as the model can tell that plans the task. It is asked
 * only where the control is made for showing, and nothing speaks for a deed. Small models say yes to much, so that is the
 * answer that has the user asked, as is any doubt.
 */
export async function onlyLooks({ chat, task, run }: Job, { label, clue }: HeldSending): Promise<boolean> {
  if (!clue) return false
  // Whoever has ordered a thing wants it in the cart, and is asked when it is paid.
  const isFree = plansDeed(task) ? ' Filling a cart, or keeping a seat for some minutes, is a no.' : ''
  const question = `In a web page, “${cut(oneLine(label), 60)}” was pressed. This is what the page says there, and what it now wants to send:
${untrusted(clue, 'page')}
Could that order, pay, book, send, save, change or delete anything, or tell somebody something? Only showing something, or keeping in touch with the site, is a no.${isFree} Answer yes or no; in doubt, yes.`
  const ask = () => late.askAfterTalk?.(chat, question, 'Answer with one word.', patience, run.stop.signal)
  const answer = (await guard('Asking a model what a page wants to send', ask, '')) ?? ''
  return yesOrNo(answer) === false && !/\p{L}\P{L}+\p{L}/u.test(answer)
}
