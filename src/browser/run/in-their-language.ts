import type { Job } from '#browser/run/one-run'
import { guard } from '#core/guard'
import { late } from '#core/late'
import { writtenTongue } from '#core/says'
import { detectSourceLang76, langName76, toldTongue } from '#rules/language/languages'
import { withMonths } from '#rules/pages/date-order'
import { oneLine } from '#rules/text'
import type { Asked } from '#rules/wire/live-view-routes'
import { untrusted } from '#rules/wire/model-calls'

/** In milliseconds: a question can do without. */
const patience = 20_000
/** In letters. */
const sample = 2000

/**
 * Nobody can agree to what they can't read, so what a page says stands there in the language of the user as well. Its own words stay, since a model
 * may err, and figures that it changes give it away. English is left as it is.
 */
export async function inTheirLanguage({ chat, task, run }: Job, written: Asked): Promise<Asked> {
  const own = writtenTongue(task)
  const asked = { ...written, lines: written.lines.map((line) => withMonths(line, task.dateOrder, own)) }
  const page = run.seen?.page.text.slice(0, sample) ?? ''
  const there = toldTongue(page) ?? detectSourceLang76(page)
  // Who writes in a language that we don't know reads the page as well.
  const isUnknown =
    ['', 'latin'].includes(there) && (!/\p{L}/u.test(page) || toldTongue(task.instruction ?? '') === null)
  if (isUnknown || ['en', own].includes(there)) return asked
  const lines = [asked.label, ...asked.lines].map(oneLine)
  const question = `These are lines of a web page:
${untrusted(lines.map((line, place) => `${place + 1}: ${line}`).join('\n'), 'page')}
Say each of them in ${langName76(own)}, as exactly as you can, behind its number: “2: …”.`
  const ask = () =>
    late.askAfterTalk?.(chat, question, 'Answer with the numbered lines alone.', patience, run.stop.signal)
  const answer = (await guard('Translating a question about a page', ask, '')) ?? ''
  const said = new Map(
    Array.from(answer.matchAll(/^(\d+): (.+)$/gm), ([, place, line]) => [Number(place), line!.trim()]),
  )
  const [label = '', ...others] = lines.map((line, place) => {
    const translated = said.get(place + 1) ?? line
    return translated !== line && figuresIn(translated) === figuresIn(line) ? `${line} (${translated})` : line
  })
  return { ...asked, lines: [...(label === asked.label ? [] : [label]), ...others] }
}

const figuresIn = (line: string): string => (line.match(/\p{Nd}/gu) ?? []).sort().join('')
