import { bearsOut } from '#browser/run/ask-model'
import type { Job } from '#browser/run/one-run'
import { anyDeed, tellingOf, unreadPresses } from '#browser/run/shown-after-presses'
import { realOf, refusedLast } from '#browser/task/after-a-no'
import { isProven, linesLike } from '#browser/task/borne-out'
import { wishIn } from '#browser/task/quotes'
import type { Snapshot } from '#browser/task/task-record'
import { isHeldBack } from '#browser/task/what-was-seen'
import { wantsDeed } from '#browser/task/what-was-sent'
import { retrieveFilePassages20 } from '#files/passages'

const most = { claims: 8, text: 3000, before: 12 }

/** The ways to ask a model about a sentence. It has to say yes to each that is asked, since whoever errs once hardly errs twice. */
export const asItIs = (sentence: string): string => sentence
export const withNothingElse = (sentence: string): string => `This claims nothing that doesn’t stand there: ${sentence}`
export const withoutDeeds = (sentence: string): string =>
  `This doesn’t say that anything was booked, ordered, sent, saved or changed for the user: ${sentence}`

/**
 * Gives those sentences of the planner that the pages say as well.
 *
 * Some are proven by their words. A model reads the others, and in the same question what the pages have shown after each press, since something may have been
 * booked by a slip. Without its answer, what is in doubt is left out.
 *
 * Once the user has refused something, the page may go on as if it had been done. So the model reads only what can't come of that. It is also asked whether the
 * refused press has done anything: if it says yes, nothing else that it says is believed.
 */
export async function borneOut(
  job: Job,
  page: Snapshot,
  sentences: string[],
  quotes: string[],
  ways: ((sentence: string) => string)[],
): Promise<string[]> {
  const { task, run } = job
  const isStrict = isHeldBack(task, run)
  const refused = wantsDeed(task) ? undefined : refusedLast(task, run)
  const real = refused === undefined ? undefined : realOf(page, run, wishIn(task))
  const open = sentences.filter((one) => !isProven(one, wishIn(task), quotes, isStrict))
  // An order was held back, and nobody knows what its page only pretends. Then words have to prove each sentence.
  const readable = real ? open.filter((one) => !real.isPretence(one)) : isStrict ? [] : open
  const asked = readable.slice(0, most.claims)
  const presses = unreadPresses(task)
  const controls = refused !== undefined && asked.length > 0 ? [refused] : []
  const deeds = [...presses.map(({ label }) => label), ...controls].map(
    (label) => `By “${label}” alone something was ${anyDeed}.`,
  )
  const claims = [...deeds, ...ways.flatMap((way) => asked.map(way))]
  const shown = [
    ...presses.map(({ label, lines }) => `After “${label}” was pressed:\n${tellingOf(lines).join('\n')}`),
    ...controls.map((label) => `The user said no to “${label}”, so it was not done.`),
    ...(asked.length > 0 ? pagesFor(job, asked, page, quotes, real) : []),
  ]
  // Only once in a task, since each question may take half a minute.
  const said = run.hasAskedReader ? null : await bearsOut(job, shown.join('\n\n'), claims)
  if (claims.length > 0) run.hasAskedReader = true
  for (const [place, press] of presses.entries()) if (said) press.hasDone = said[place]!
  const isBelieved = controls.length === 0 || said?.[presses.length] === false
  const isBorneOut = (place: number) =>
    place >= 0 && isBelieved && ways.every((_, turn) => said?.[deeds.length + turn * asked.length + place])
  return sentences.filter((one) => !open.includes(one) || isBorneOut(asked.indexOf(one)))
}

/** What the pages say about these sentences. `real`: after a no, without what they only pretend. */
function pagesFor(
  { task, run }: Job,
  sentences: readonly string[],
  page: Snapshot,
  quotes: readonly string[],
  real: ReturnType<typeof realOf> | undefined,
): string[] {
  const words = [wishIn(task), ...sentences].join('\n')
  const lines = quotes.filter((quote) => !real?.isPretence(quote))
  const { passages } = retrieveFilePassages20(real?.text ?? page.text, words, most.text)
  const before = (real?.before ?? [...(run.past ?? [])]).map((form) => ({ text: form, form }))
  return [
    `The page:\n${[...lines, passages].join('\n')}`,
    `Pages before:\n${linesLike(words, before, most.before).join('\n')}`,
  ]
}
