import { carryOut } from '#browser/run/one-plan'
import { type Job, look } from '#browser/run/one-run'
import { lvElByRef5 } from '#browser/task/checklist'
import { wishIn } from '#browser/task/quotes'
import type { PlannedStep, Snapshot } from '#browser/task/task-record'
import { isOfWish } from '#browser/task/what-was-ordered'
import { plansDeed } from '#browser/task/what-was-sent'
import { sumIn } from '#rules/money'
import { namesDeed } from '#rules/pages/deed-facts'
import { isIn } from '#rules/pages/question-before-sending'
import { maySayMore, setOn } from '#rules/pages/set-choices'
import { plain, says } from '#rules/pages/site-words'
import { cut } from '#rules/text'
import type { PageElement } from '#rules/wire/live-view-routes'

/**
 * Before some orders stand thirty questions, each with a page of its own, and a slow model takes ten seconds to say “Next”. Once it has left two in a row as they
 * were set, as many further ones are passed without it. The next plan hears what was set there, and may go back. What costs or binds, what has to be typed, and
 * what the user has said anything of waits for a plan, as does whatever would be sent.
 */
export async function goOnAsSet(job: Job, planned: Snapshot, steps: readonly PlannedStep[]): Promise<void> {
  const { task, run } = job
  const [step] = steps
  const way = steps.length === 1 && step!.action === 'click' ? lvElByRef5(planned, step!.element) : null
  const isWay = way !== null && way.text !== '' && !way.href && !namesDeed(way.text) && plansDeed(task)
  const before = way && job.wentOn?.label === way.text ? job.wentOn.times : 0
  job.wentOn = isWay ? { label: way.text, times: before + 1 } : undefined
  if (!isWay || before === 0) return
  const told: string[] = []
  const first = job.note
  let why = ''
  let last = planned
  const all = Math.min(job.wentOn!.times, most.steps - job.wentOn!.times)
  for (let left = all; left > 0 && !run.stopped; left -= 1) {
    const page = await look(job)
    const isWayOn = ({ tag, text, interactable }: PageElement) =>
      tag === way.tag && text === way.text && interactable !== false
    const next = page?.elements.find(isWayOn)
    if (!page || !next || run.stopped || job.isOutdated || page.text === last.text) break
    if (!isLeftAsSet(job, page, next, planned)) break
    const letOut = job.letOut
    if (!(await carryOut(job, page, [{ action: 'click', element: next.i }]))) {
      why = job.note
      break
    }
    told.push(`- ${cut([page.headings?.at(-1) ?? '', ...setOn(page)].filter(Boolean).join(': '), most.line)}`)
    job.wentOn!.times += 1
    last = page
    // It has told its site something, and what comes of that may be another matter.
    if (job.letOut !== letOut) break
  }
  job.note = [first, told.length > 0 && onWhatWasLeft, ...told, why].filter(Boolean).join('\n')
}

/** `steps`: in a row, with those that had a plan. `news`, in letters: what a page says beside that, somebody has to read. */
const most = { steps: 40, line: 160, messages: 12, news: 300 }
const onWhatWasLeft =
  'Then these were passed as they were set. Where the user has said otherwise, go back and change it. Where only they can know, ask:'

/** Something is set there, or nothing can be, and none of it is for the user or a plan to decide. `known`: the page before, for which there was a plan. */
function isLeftAsSet({ chat, task }: Job, page: Snapshot, next: PageElement, known: Snapshot): boolean {
  const said = chat.messages.filter(({ role }) => role === 'user').slice(-most.messages)
  const wish = [wishIn(task), ...said.map(({ content }) => content)].join('\n')
  const own = page.elements.filter((one) => one !== next && !one.href && one.interactable)
  const isField = ({ tag, type = '' }: PageElement) =>
    /^(?:textarea|select)$/.test(tag) || (tag === 'input' && !/^(?:checkbox|radio|button|submit)$/.test(type))
  const tells = ({ text }: PageElement) =>
    says.spans.test(plain(text)) || maySayMore(text) || namesDeed(text) || isOfWish(text, wish)
  // In a list of many pages, the thing that is wanted may stand on this one. A dog is spoken of on each.
  const news = page.text.split('\n').map((line) =>
    line
      .split(/\s+/)
      .filter((word) => !isIn(known.text, word))
      .join(' '),
  )
  const isRead = news.join('').length > most.news || news.some((line) => isOfWish(line, wish))
  const isPriced = page.text.split('\n').some((line) => sumIn(line) !== '' && !known.text.includes(line))
  const isSet = own.length < 2 || setOn({ elements: own }).length > 0
  return isSet && !isRead && !isPriced && !own.some((one) => isField(one) || tells(one))
}
