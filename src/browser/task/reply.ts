import { sentBy, wantsDeed } from '#browser/task/facts'
import { reasonIn, taskLine } from '#browser/task/line-words'
import type { BrowserTask, Sent } from '#browser/task/record'
import { type ReportWords, reportWordsTo } from '#browser/task/report-words'
import { literal } from '#rules/language/literal'
import { lvHost102 } from '#rules/pages/browser-address'
import { lvScrub14 } from '#rules/pages/engine-names'
import { oneLine } from '#rules/text'

/**
 * What the chat is told at the end of a task: first what was wanted, an answer or what a site has said to an order, and then
 * what is to be known of it. Where a site has taken something, nobody is asked to try again.
 */
export function replyOf(task: BrowserTask): string {
  const { status, instruction = '', answer = '', isInOwnWords, doubtful = [], onlyShown, takenBefore = [] } = task
  const words = reportWordsTo(instruction)
  const isDeed = wantsDeed(task)
  const shown = answer && !isInOwnWords ? '' : pageWords(task, words)
  // What a link has shown is what the answer is made of, or was only the way to the next press.
  const isTold = !isDeed && (answer || shown)
  const left = sentBy(task)
  const isWay = (one: Sent) => one.isLink && (isTold || one !== left.at(-1))
  const sent = left.flatMap((one) => (isWay(one) ? [] : sendingOf(one, words)))
  const told = isDeed ? [...sent, answer] : [answer, shown, ...sent]
  const done = told.filter(Boolean)
  if (status === 'completed' && done.length === 0) return words.opened(instruction, addressOf(task))
  const isOver = status === 'failed' || done.length === 0
  const hasLeft = left.some((one) => one.isTaken || !one.status)
  const mayRetry = isOver && !hasLeft && !onlyShown && takenBefore.length === 0
  const why = status === 'completed' ? '' : reasonOf(task, words, done.length === 0)
  return [
    ...done,
    isOver && [words.failed(instruction), why].filter(Boolean).join(' '),
    (isDeed || (isInOwnWords && doubtful.length === 0)) && left.length === 0 && nothingSent(task, words),
    !isOver && status === 'partly' && words.partly(why || (isDeed ? words.unconfirmed : words.unfinished)),
    status !== 'completed' &&
      takenBefore.length > 0 &&
      words.before(takenBefore.map((one) => namedIn(one, words)).join(', ')),
    mayRetry && nextStep(task, words),
    answer && !isDeed && sourceOf(task),
  ]
    .filter(Boolean)
    .join('\n\n')
}

const quoted = (lines: readonly string[], { quote }: ReportWords) => lines.map((line) => quote(literal(line))).join(' ')

function sendingOf({ to, status, isTaken, isLink, says, shows = [] }: Sent, words: ReportWords): string {
  const lines = shows.length > 0 ? shows : says.split('\n').filter(Boolean)
  if (isLink && isTaken) return lines.length > 0 ? words.pageSays(to, quoted(lines, words)) : ''
  const outcome = isTaken ? words.sent(to) : status ? words.refused(to) : words.silent(to)
  return lines.length > 0 ? `${outcome} ${words.says(quoted(lines, words))}` : outcome
}

/** Where no answer of the planner's holds, there are still the words that it has pointed to. */
function pageWords(task: BrowserTask, words: ReportWords): string {
  const { found14 = [], host = '' } = task
  return found14.length > 0
    ? words.pageSays(lvHost102(task.finalSnapUrl21 ?? '') || host, quoted(found14.slice(-3), words))
    : ''
}

/** A list that lives in the page alone is as it should be, and an order that was thanked for isn't: the user knows which. */
function nothingSent({ host = '', onlyShown = '' }: BrowserTask, words: ReportWords): string {
  const line = onlyShown && words.onlyShown(words.quote(literal(onlyShown)))
  return [words.nothingSent(host), line].filter(Boolean).join(' ')
}

/** “Order”, of the question about it, or else the first of what it lists. */
const namedIn = (question: string, { quote }: ReportWords) =>
  quote(literal((/^“([^”]+)”/.exec(question) ?? /\n- (.+)/.exec(question))?.[1] ?? question))

const troubles = /couldn|failed|stuck|not answering|busy|stopped unexpectedly/i
/** What the page said is no reason of ours. */
const ofPage = /^(?:Found: |✓ )/

function reasonOf(task: BrowserTask, words: ReportWords, isAll: boolean): string {
  const { declined = [], doubtful = [], invalidCompletionReason14: known = '', failReason, lines = [] } = task
  if (doubtful.length > 0) return words.doubtful(doubtful.join(', '))
  if (declined.length > 0) return words.declined(declined.map((label) => words.quote(literal(label))).join(', '))
  // The planner gives its reason in the user's language.
  if (known) return literal(taskLine(task, oneLine(known))).replace(/([^.!?。！？])$/, '$1.')
  const line =
    isAll && failReason !== 'not verified' && lines.findLast((one) => troubles.test(one) && !ofPage.test(one))
  return line ? reasonIn(task, lvScrub14(oneLine(line))) : ''
}

const nextSteps: [RegExp, keyof ReportWords][] = [
  [/^blocked$/, 'otherAddress'],
  [/^mychrome$/, 'extension'],
  [/budget spent/i, 'tomorrow'],
  [/^(?:no session|crashed)$/, 'anew'],
]

/** What the user can do after a failure. */
function nextStep({ failReason }: BrowserTask, words: ReportWords): string {
  const [, name = 'again'] = nextSteps.find(([reason]) => reason.test(failReason ?? '')) ?? []
  return words[name] as string
}

function addressOf({ finalSnapUrl21, url = '', host = '' }: BrowserTask): string {
  return (finalSnapUrl21 || url).replace(/^https?:\/\//, '').replace(/\/$/, '') || host
}

/** Where it stands, to look it up. */
function sourceOf(task: BrowserTask): string {
  const url = task.finalSnapUrl21 || task.url || ''
  return /^https?:/.test(url)
    ? `[${literal(addressOf(task)).slice(0, 80)}](${url.replace(/[()\s]/g, encodeURIComponent)})`
    : ''
}
