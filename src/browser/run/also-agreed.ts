import type { Job } from '#browser/run/one-run'
import { pickLines, piecesOf } from '#browser/run/silent-lines'
import { notIn, ofPage, toldOn } from '#rules/pages/question-before-sending'
import { shorten } from '#rules/text'
import type { Asked } from '#rules/wire/live-view-routes'
import { untrusted } from '#rules/wire/model-calls'

const most = { letters: 16_000, lines: 3, line: 300 }

const own = {
  tells: 'With this you also join our club for a year, at 60 a month.',
  isSilent: 'We are open on Sundays.',
}

/**
 * What a page has somebody agree to beside what they order, in its own words: “Each order renews your contract by a year”. Whoever says yes
 * has to have read that, wherever on the page it stands.
 */
export async function alsoAgreedTo(job: Job, { label, lines: shown }: Asked, clue = ''): Promise<string[]> {
  const page = job.run.seen?.page
  const there = page ? toldOn(page, label) : []
  const said = [...new Set([...toldIn(clue), ...there])]
  const others = notIn(shown.join('\n'), said)
  const question = (
    numbered: string,
  ) => `A user is asked whether “${label || 'this'}” may be done in a web page, and is shown this:
${untrusted(shown.join('\n'), 'page')}
These are other lines of that page, in whatever language:
${untrusted(numbered, 'page')}
Which of them say what the user agrees to by that, beside what they are shown: that this is enough to order, book or take something, a contract or a subscription that begins or goes on, another thing or fee that is added, a right that they give up?
Answer with their numbers alone, such as “3, 17”, or with “none”.`
  return bindingAmong(job, others, question)
}

/** Those lines of a page that somebody agrees to besides, as the question asks for them, and no more than can be shown to a user. */
export async function bindingAmong(
  job: Pick<Job, 'chat' | 'run'>,
  lines: readonly string[],
  questionOn: (numbered: string) => string,
): Promise<string[]> {
  const [first] = piecesOf(lines, most.letters)
  const found = first && (await pickLines(job, first, own, questionOn))
  return [...(found ?? [])].slice(0, most.lines).map((line) => shorten(line, most.line))
}

/** Each line of a page by itself, also those that are only drawn, or have gone by now. */
const toldIn = (clue: string): string[] =>
  clue.split('\n').flatMap((line) => {
    const start = Object.values(ofPage).find((one) => line.startsWith(one))
    return start ? [line.slice(start.length)] : []
  })
