import { bindingAmong, isSentence } from '#browser/run/also-agreed'
import { deedQuestion, mayDo } from '#browser/run/ask-for-leave'
import { shownBefore } from '#browser/run/notebook'
import type { Job } from '#browser/run/one-run'
import { browserSays } from '#browser/says'
import type { BrowserTask, Snapshot } from '#browser/task/task-record'
import { sumIn } from '#rules/money'
import { toldOn } from '#rules/pages/shown-to-reader'
import { cut } from '#rules/text'
import type { Asked } from '#rules/wire/live-view-routes'
import { untrusted } from '#rules/wire/model-calls'

/**
 * Whoever has somebody sign in for them wants to be signed in, and nothing else: “By signing in you agree to the new contract” is
 * for them alone to decide. False where they don't want that.
 */
export async function maySignIn(job: Job, page: Snapshot): Promise<boolean> {
  const { message, run, task, answers } = job
  const { host } = new URL(page.url)
  const name = `sign-in ${host}`
  if (answers?.no.has(name)) return false
  const lines = await boundBy(job, page, task)
  if (run.stopped) return false
  if (lines.length === 0) return true
  const place = page.elements.findIndex(({ type }) => type === 'password')
  const button = page.elements.slice(place + 1).find(({ type }) => type === 'submit')
  const asked: Asked = { way: 'press', label: button?.text ?? '', does: 'acts', to: host, from: '', lines }
  const question = deedQuestion(browserSays(task.instruction), asked)
  // A yes is for what this page says, and a no for the site.
  const may = await mayDo(message, run, answers, { question, name: [name, ...lines].join('\n') })
  if (may === false) answers.no.add(name)
  return may === true
}

/** In letters. */
const mostBefore = 10_000

/** What the page says of that, in its own words, and the pages before have said. */
export function boundBy(job: Pick<Job, 'chat' | 'run'>, page: Snapshot, task?: BrowserTask): Promise<string[]> {
  const own = toldOn(page)
  const before = task ? [...shownBefore({ task, run: job.run }, [page.url], own).keys()].join('\n') : ''
  const said = [...own, ...cut(before, mostBefore).split('\n')].filter((line) => isSentence.test(line))
  return bindingAmong(job, said, whichBind, (line) => sumIn(line) !== '')
}

const whichBind = (numbered: string) => `These are lines of a web page where somebody signs in, in whatever language:
${untrusted(numbered, 'page')}
Which of them say that whoever signs in agrees to more by that: a contract or a subscription that begins or goes on, a price or a fee, an order, a right that they give up? The usual terms of use, privacy and cookies don't count, nor does what is only offered there.
Answer with their numbers alone, such as “3, 17”, or with “none”.`
