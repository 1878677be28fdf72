import { linesLike, sentencesIn } from '#browser/task/borne-out'
import { linesOf } from '#browser/task/page-lines'
import type { BrowserTask, PlannedStep, Run, Sent, Snapshot } from '#browser/task/task-record'
import { formOf, formsOn, pastOf } from '#browser/task/what-was-seen'
import { hasLeftSite, isTaken, saidTo, wantsDeed } from '#browser/task/what-was-sent'
import { isWorkedOut } from '#browser/task/worked-out'
import { literal } from '#rules/language/literal'
import { lvHost102 } from '#rules/pages/browser-address'
import { cut, inPlainDigits } from '#rules/text'

const longest = { line: 200, quote: 300, passage: 12_000 }

/**
 * The sentence with which the site bears out the end of a task: it has come since something was sent, and it is quoted, or
 * was expected. Who quotes "Your message" out of "Your message could not be sent" has left out most of it.
 */
export function confirmationOn(
  task: BrowserTask,
  run: Run,
  page: Snapshot,
  { proofs = [] }: PlannedStep,
  sent?: Sent,
): string {
  const isElsewhere = sent !== undefined && hasLeftSite(sent, run, page)
  const past = isElsewhere ? new Set() : (run.sending?.past ?? pastOf(run))
  const expected = (task.goals ?? []).flatMap(({ check }) => (check?.type !== 'url' && check?.pattern) || [])
  const words = [...proofs.map(({ quote }) => quote), ...expected].map(formOf).filter(Boolean)
  const said = isElsewhere ? saidTo(sent) : [...page.text.split('\n'), ...page.elements.map(({ text }) => text)]
  for (const line of said) {
    if (past.has(formOf(line))) continue
    const sentences = [line, ...sentencesIn(line)]
    const isMeant = (sentence: string) => {
      const form = formOf(sentence)
      return words.some((quote) => quote.includes(form) || (form.includes(quote) && quote.length * 2 >= form.length))
    }
    if (line.trim() && sentences.some(isMeant)) return cut(line.trim(), longest.line)
  }
  return ''
}

/**
 * What the planner quotes, as far as it stands on the page, or else all the lines that the plan was after, or the one that its
 * answer is most like. A title answers nothing, unless it has come with the latest deed.
 */
export function quotesOn(task: BrowserTask, run: Run, page: Snapshot, step: PlannedStep): string[] {
  const { proofs = [], answer = '' } = step
  const { form, lines } = linesOf(page, page.text)
  const past = pastOf(run)
  // Nor does the menu say anything to an order.
  const menu = wantsDeed(task) && isTaken(task) ? page.elements.flatMap(({ href, text }) => (href ? [text] : [])) : []
  const titles = new Set([page.title, ...(page.headings ?? []), ...menu].map(formOf))
  const says = (words: string) => !titles.has(words) || (past.size > 0 && !past.has(words))
  const quotes = proofs
    .map(({ quote }) => quote.trim())
    .filter((quote) => {
      const words = formOf(quote)
      return words.length > 1 && form.includes(words) && says(words)
    })
  const wanted = (task.goals ?? []).flatMap(
    ({ check }) => (check?.type === 'text' && formOf(check.pattern ?? '')) || [],
  )
  const found = wanted.map((words) => lines.find((line) => line.form.includes(words) && says(line.form))?.text ?? '')
  const isFound = found.length > 0 && found.every(Boolean)
  const told =
    quotes.length > 0
      ? quotes
      : isFound
        ? found
        : linesLike(
            answer,
            lines.filter((line) => says(line.form)),
            1,
          )
  return [...new Set(told)].map((text) => cut(text, longest.quote))
}

/** The lines in which these words stand: half a sentence may say the opposite of the whole. */
export function wholeLines(page: Snapshot, quotes: readonly string[]): string[] {
  const { lines } = linesOf(page, page.text)
  const found = quotes.map((quote) => lines.find(({ form }) => form.includes(formOf(quote)))?.text ?? quote)
  return [...new Set(found)].map((text) => cut(text, longest.quote))
}

/** The text that the planner wants to have shown whole, as it stands on the page. */
export function passageOn(page: Snapshot, { from = '', to = '' }: PlannedStep): string {
  const { lines } = linesOf(page, page.text)
  const [first, last] = [formOf(from), formOf(to)]
  // A question may have the same words as its answer, which stands behind it.
  const start = first ? lines.findLastIndex(({ form }) => form.includes(first)) : -1
  const end = last && start >= 0 ? lines.findIndex(({ form }, place) => place >= start && form.includes(last)) : -1
  const texts = end < 0 ? [] : lines.slice(start, end + 1).map(({ text }) => literal(cut(text, longest.passage)))
  return cut(texts.join('\n\n'), longest.passage)
}

const allSeen = (run: Run, page: Snapshot): string => [...pastOf(run), ...formsOn(page), lvHost102(page.url)].join('\n')

/** All that was shown; after an order, only what came of it. */
export function seenBy(task: BrowserTask, run: Run, page: Snapshot): string {
  const after = wantsDeed(task) && isTaken(task) ? run.sending?.past : undefined
  if (!after) return allSeen(run, page)
  return [...formsOn(page).filter((form) => !after.has(form)), lvHost102(page.url)].join('\n')
}

export const wishIn = ({ instruction, instructions145 = [] }: BrowserTask): string =>
  [instruction, ...instructions145.map(({ text }) => text)].join('\n')

/** Small numbers may be counts, unless they are money. */
const checked =
  /\d+(?:[.,:’'\u00a0\u202f]\d+)+|\d{2,}|(?<=[$€£¥]\s?)\d|\d(?=\s?(?:[$€£¥%元円]|(?:euros?|eur|dollars?|usd|pounds?|chf|francs?)(?![a-z])))/i

/** "3.30 pm" may be told as "15:30". */
const afternoon =
  /(?:午後|午后|下午|오후) ?(\d{1,2})(?:[^\d\n]{1,4}(\d{1,2})[時时點点시])?|(\d{1,2})(?:[.:]\d\d)? ?p\.? ?m(?!\p{L})/giu

/** Figures that stand on no page, that the user hasn't said, and of which nothing there shows how they were worked out. `lines` are what the answer comes from. */
export function doubtfulIn(
  answer: string,
  task: BrowserTask,
  run: Run,
  page: Snapshot,
  lines: readonly string[] = [],
): string[] {
  const typed = run.performed.flatMap(({ kind, text }) => (kind === 'type' ? text : []))
  const wish = wishIn(task)
  // What an order has cost stood there before it went out.
  const known = [allSeen(run, page), formOf([wish, ...typed].join('\n'))].join('\n')
  const groups = new Set(known.replace(/(?<=[時时點点])半/gu, '30').match(/\d+/g))
  for (const [, ...hours] of known.matchAll(afternoon))
    for (const hour of hours) if (hour) groups.add(`${Number(hour) + 12}`)
  const joined = known.replace(/(?<=\d)[.,:’'\s](?=\d)/g, '')
  // "10 pm" stands there as "22:00".
  const isKnown = (group: string) =>
    [group, `0${group}`, Number(group) < 12 && `${Number(group) + 12}`].some((form) => form && groups.has(form))
  const stands = (figure: string) => figure.split(/\D/).every(isKnown) || joined.includes(figure.replace(/\D/g, ''))
  const said = inPlainDigits(answer)
  const news = [...new Set(said.match(new RegExp(checked, 'gi')))].filter((figure) => !stands(figure))
  return news.filter((figure) => !isWorkedOut(figure, said, [wish, ...lines].map(inPlainDigits), stands))
}
