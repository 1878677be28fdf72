import type { Job } from '#browser/run/one-run'
import type { BrowserTask } from '#browser/task/task-record'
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

/** `called`: the label with what it means. */
export type Told = Asked & { called?: string }

/**
 * Nobody can agree to what they can't read, so what a page says stands there in the language of the user as well. Its own words stay, since a model
 * may err, and figures that it changes give it away. English is left as it is.
 */
export async function inTheirLanguage({ chat, task, run }: Job, written: Asked): Promise<Told> {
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
    late.askAfterTalk?.(
      chat,
      question,
      'Answer with the numbered lines alone.',
      patience,
      run.stop.signal,
      undefined,
      true,
    )
  const answer = (await guard('Translating a question about a page', ask, '')) ?? ''
  const said = new Map(
    Array.from(answer.matchAll(/^(\d+): (.+)$/gm), ([, place, line]) => [Number(place), line!.trim()]),
  )
  const [called = '', ...others] = lines.map((line, place) => {
    const translated = said.get(place + 1) ?? line
    if (translated === line || figuresIn(translated) !== figuresIn(line)) return line
    const [, field, name] = filledIn(line, translated, task.filled) ?? []
    return field ? `${field} (${name})${line.slice(field.length)}` : `${line} (${translated})`
  })
  return { ...asked, ...(called !== asked.label && { called }), lines: others }
}

/** Of “Nom: Ann Lee” only the name of its field is in another language. */
function filledIn(line: string, translated: string, filled: BrowserTask['filled'] = []): string[] | null {
  const value = filled
    .map(([, text]) => `: ${oneLine(text)}`)
    .find((one) => line.endsWith(one) && translated.endsWith(one))
  return value ? [value, line.slice(0, -value.length), translated.slice(0, -value.length)] : null
}

const figuresIn = (line: string): string => (line.match(/\p{Nd}/gu) ?? []).sort().join('')
