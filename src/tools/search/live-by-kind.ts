/*
 * Answers a request for live data by its kind and hands it to the matching source from
 * `VerticalSources`. `verticalSearch106` cleans the name of the kind and refuses an unknown one,
 * then `ask` does the lookup within `guard`. A lookup that throws gives the prepared "did not
 * answer" text, with the same shape as an answer.
 */
import { guard } from '#core/guard'
import { textOf } from '#rules/text'

/** What can be asked for by its kind, without knowing who has it. */
export const VERTICALS106 = ['news', 'sports', 'weather', 'finance', 'datetime'] as const
type Vertical = (typeof VERTICALS106)[number]

export interface VerticalAnswer {
  ok: boolean
  vertical: string
  text: string
}

type Told = string | Promise<string>

/** Who answers for each kind. */
export interface VerticalSources {
  news(query: string): Told
  sports(): Told
  weather(query: string): Told
  finance?(query: string): Promise<{ ok: boolean; text: string }>
  datetime?(day: 'now' | 'tomorrow' | 'yesterday'): Told
}

const nothing = {
  news: 'No news returned.',
  sports: 'No sports results returned.',
  weather: 'No weather returned.',
  finance: 'Live finance prices are not available right now.',
  datetime: 'The date and time come from this device — ask again in a moment.',
}

/** Asks for one kind of live data. It never throws, and a kind that nobody knows is never searched for instead. */
export async function verticalSearch106(
  asked: string,
  query: string,
  sources: VerticalSources,
): Promise<VerticalAnswer> {
  // " News " is thus found as `news`, and the cleaned name is also what the answer reports back.
  const vertical = textOf(asked).trim().toLowerCase()
  const answer = (ok: boolean, text: string) => ({ ok, vertical, text })
  const kind = VERTICALS106.find((name) => name === vertical)
  if (!kind) return answer(false, 'That vertical is not available — use news, sports, weather, finance or datetime.')
  const missed = answer(false, `The ${kind} lookup did not answer just now — try again in a moment.`)
  const words = textOf(query)
  return guard(`Asking for ${kind}`, async () => ({ vertical, ...(await ask(kind, words, sources)) }), missed)
}

async function ask(kind: Vertical, query: string, sources: VerticalSources): Promise<Omit<VerticalAnswer, 'vertical'>> {
  // This source and `datetime` may be missing, so they are handled before the common line at the
  // end, which calls without asking. Finance also decides itself whether its answer is `ok`.
  if (kind === 'finance') {
    const quote = await sources.finance?.(query)
    return quote ? { ok: quote.ok, text: quote.text } : { ok: false, text: nothing.finance }
  }
  if (kind === 'datetime') {
    // The first word that is found wins: "yesterday or tomorrow" asks for tomorrow, and a question
    // with neither asks for now.
    const day = (['tomorrow', 'yesterday'] as const).find((word) => query.toLowerCase().includes(word)) ?? 'now'
    const text = await sources.datetime?.(day)
    return { ok: text !== undefined, text: text ?? nothing.datetime }
  }
  // An empty text is replaced by the sentence for its kind but stays `ok`, since the source did
  // answer.
  return { ok: true, text: (await sources[kind](query)) || nothing[kind] }
}
