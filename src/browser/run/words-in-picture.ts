import type { Job } from '#browser/run/one-run'
import { pictureOf } from '#browser/run/shot'
import { guard } from '#core/guard'
import { late } from '#core/late'
import { oneLine } from '#rules/text'

const question = `This is a picture of a web page. Read out, word for word and line by line, what stands in its pictures and drawings and speaks of what something costs, of ordering, booking, paying, joining or agreeing, or of what happens when something there is pressed, touched or opened. Answer with these lines alone, or with “none”.`

/** What a model answers that sees the page as it is now. Empty where none does. */
export async function saidBySight(job: Job, question: string): Promise<string> {
  const { task, chat, run } = job
  const look = async () => {
    const picture = await pictureOf(task, run.stop.signal)
    if (typeof picture === 'string') return null
    return late.answerWithVision?.([{ url: picture.image }], question, { chat, signal: run.stop.signal })
  }
  const seen = (job.failedToSee ?? 0) > 1 ? null : await guard('Having a model look at a page', look, null)
  if (!seen?.ok) job.failedToSee = (job.failedToSee ?? 0) + 1
  return seen?.ok ? seen.text : ''
}

/**
 * What a page says in a picture alone, on which its controls lie. A model that sees reads it once, as long as the page stays as it is and where it
 * is: further down lies another one.
 */
export async function wordsInPicture(job: Job, clue = ''): Promise<readonly string[]> {
  const { run } = job
  const { url = '', text = '', elements = [] } = run.seen?.page ?? {}
  // Whatever lies last moves along when somebody reads on.
  const page = [url, text, elements.at(-1)?.y].join('\n')
  if (job.pictured?.page === page && !/^Scrolled/m.test(clue)) return job.pictured.lines
  const said = (await saidBySight(job, question)).split('\n').map(oneLine)
  const lines = said.filter((line) => line && !/^none\W*$/i.test(line))
  job.pictured = { page, lines }
  return lines
}
