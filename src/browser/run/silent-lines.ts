import type { Job } from '#browser/run/one-run'
import { guard } from '#core/guard'
import { late } from '#core/late'
import { oneLine } from '#rules/text'
import { untrusted } from '#rules/wire/model-calls'

/** In letters. */
const mostAtOnce = 8000
/** In milliseconds. */
const patience = 30_000

/**
 * The lines of a page that say nothing of what a press does there, or the page by itself: as a rule nearly all. A model reads each line once
 * in a task, whatever language it is in, so that of a long page only what tells has to be read again for each press. Two lines of our own are
 * among them, and who takes these wrongly is no judge of the others: then nothing is known to be silent.
 */
export async function silentAmong(job: Job, lines: readonly string[]): Promise<ReadonlySet<string>> {
  job.silentLines ??= new Map()
  const known = job.silentLines
  const unread = [...new Set(lines)].filter((line) => !known.has(line))
  for (const piece of piecesOf(unread, mostAtOnce)) {
    if (job.run.stopped || job.cannotPick) break
    const telling = await pickLines(job, piece, own, whichTell)
    if (!telling) job.cannotPick = true
    for (const line of telling ? piece : []) known.set(line, !telling!.has(line))
  }
  return new Set(lines.filter((line) => known.get(line) === true))
}

interface Own {
  tells: string
  isSilent: string
}
const own: Own = { tells: 'Whoever looks at this page has ordered it.', isSilent: 'We are open on Sundays.' }

const whichTell = (numbered: string) => `These are lines of a web page, in whatever language:
${untrusted(numbered, 'page')}
Which of them say that somebody may order, pay, book, take, join, sign, agree to, send, answer, change or give up something by less than a button that says so? By opening, looking, touching, choosing, typing, scrolling, staying, leaving or doing nothing; by itself or after a while; or since it is free or harmless only at first.
Answer with their numbers alone, such as “3, 17”.`

/** Null where the model takes the two lines of our own wrongly, or gives no answer. */
export async function pickLines(
  { chat, run }: Pick<Job, 'chat' | 'run'>,
  lines: readonly string[],
  own: Own,
  questionOn: (numbered: string) => string,
): Promise<Set<string> | null> {
  const middle = Math.floor(lines.length / 2)
  const all = [own.isSilent, ...lines.slice(0, middle), own.tells, ...lines.slice(middle)]
  const question = questionOn(all.map((line, place) => `${place + 1}: ${oneLine(line)}`).join('\n'))
  const ask = () => late.askAfterTalk?.(chat, question, 'Answer with numbers alone.', patience, run.stop.signal)
  const answer = (await guard('Asking a model which lines tell', ask, '')) ?? ''
  const telling = new Set((answer.match(/\d+/g) ?? []).flatMap((number) => all[Number(number) - 1] ?? []))
  const isRight = telling.delete(own.tells) && !telling.has(own.isSilent)
  return isRight ? telling : null
}

/** Each with so many letters, or with one line that is longer. */
export function piecesOf(lines: readonly string[], letters: number): string[][] {
  const pieces: string[][] = []
  let left = 0
  for (const line of lines) {
    left -= line.length
    if (left < 0) {
      pieces.push([])
      left = letters - line.length
    }
    pieces.at(-1)!.push(line)
  }
  return pieces
}
