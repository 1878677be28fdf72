import type { Job } from '#browser/run/one-run'
import { yesesAndNos } from '#browser/run/reader'
import { plansDeed } from '#browser/task/what-was-seen'
import { isLastChoice } from '#rules/pages/deed-facts'
import { plain } from '#rules/pages/site-words'
import { cut, oneLine } from '#rules/text'
import type { HeldSending } from '#rules/wire/live-view-routes'
import { untrusted } from '#rules/wire/model-calls'

/**
 * Whether what a page wants to send only looks something up, as far as the model can tell that plans the task. It is asked
 * only where nothing speaks for a deed, and hears what was ordered, since that may be done by it. Two questions in one have
 * opposite answers, so a model that always says yes, or no, has the user asked, as has any doubt.
 */
export async function onlyLooks(job: Job, { label, clue }: HeldSending): Promise<boolean> {
  if (!clue) return false
  const { task } = job
  const isOrder = plansDeed(task)
  // It may well be what was ordered, and a model errs now and then.
  if (isOrder && isLastChoice(plain(label))) return false
  // Whoever has ordered a thing wants it in the cart, and is asked when it is paid.
  const more = isOrder ? ', fill a cart or keep a seat for some minutes' : ''
  const order = isOrder ? `do what the user has ordered (“${cut(oneLine(task.instruction ?? ''), 200)}”), or ` : ''
  const question = `In a web page, “${cut(oneLine(label), 60)}” was pressed. This is what the page says there, and what it now wants to send:
${untrusted(clue, 'page')}
First: could that ${order}order, pay, book, sign up, send, save, change or delete anything, or tell somebody something? A mere day, hour, name or number does so too where the page lets people book, take or choose something by it, in whatever language, and names no further step.
Second: does it only show or look up something, or keep in touch with the site${more}?
Answer with two words, “yes no” or “no yes”. In doubt, “yes no”.`
  return (await yesesAndNos(job, question, 'Answer with two words.')).join() === 'false,true'
}
