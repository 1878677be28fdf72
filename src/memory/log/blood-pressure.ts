import { amountsIn } from '#rules/records/amounts'
import { LIFE98_METRICS } from '#rules/records/measures'
import { withoutDates } from '#rules/time/periods'
import { sayingOf, signsOf } from '#wishes/patterns'

export const pressure = new RegExp(
  `(?<!\\d)(\\d{2,3})\\s?(?:/|${sayingOf('over')}|${signsOf('over')})\\s?(\\d{2,3})(?!\\d)`,
  'iu',
)

/** "13 por 8", "13/8": so people say 130/80 in Brazil and in France. */
const inTens = new RegExp(
  `(?<![\\d.,])(\\d{1,2}(?:[.,]\\d)?)\\s?(?:/|x|${sayingOf('over')})\\s?(\\d{1,2}(?:[.,]\\d)?)(?![\\d.,]?\\d)`,
  'iu',
)
export function withoutTens(text: string): string {
  const tens = (number: string) => Math.round(Number(number.replace(',', '.')) * 10)
  return text.replace(inTens, (said, upper: string, lower: string) =>
    tens(upper) >= 80 && tens(upper) <= 250 && tens(lower) < tens(upper) ? `${tens(upper)}/${tens(lower)}` : said,
  )
}

/** "138 over 84" is one reading, which is kept by its upper number. */
export function pressureIn(text: string): { value: number; note: string } | null {
  const [, upper, lower] = pressure.exec(text) ?? []
  return upper ? { value: Number(upper), note: `${upper}/${lower}` } : null
}

/**
 * "118/70 lying and 96/60 standing", "lying 118/70, standing 96/60": two readings, each with what tells it from the other one behind it. Empty for one
 * alone, and for "pulse 60, 118/70".
 */
export function eachPressure(text: string): string[] {
  const [first, ...more] = text.matchAll(new RegExp(pressure, 'giu'))
  const all = first && more.length > 0 ? [first, ...more] : []
  const endOf = (at: number) => (all[at] ? all[at].index + all[at][0].length : 0)
  if (all.length === 0 || /\p{L}/u.test(text.slice(endOf(all.length - 1))))
    return all.map(({ index }, at) => text.slice(0, first!.index) + text.slice(index, all[at + 1]?.index))
  const named = [LIFE98_METRICS.get('pressure')!.words, shortPressure, justPressure].flatMap((name) => {
    const { 0: word = '', index = 0 } = name.exec(text.slice(0, first!.index)) ?? {}
    return word ? index + word.length : []
  })
  const from = Math.max(0, ...named)
  return all.map(({ 0: both, index }, at) => {
    const told = text.slice(at === 0 ? from : endOf(at - 1), index).match(/[\p{L}\p{M}'’]+/gu) ?? []
    return `${text.slice(0, from)} ${both} ${told.join(' ')}`.trim()
  })
}

/** "Blutdruck liegend 128/80", which a model orders apart from the other one */
export const toldBefore = (text: string): string => {
  const [both = ''] = pressure.exec(text) ?? []
  return both && !/\p{L}/u.test(text.slice(text.indexOf(both) + both.length)) ? text.slice(0, text.indexOf(both)) : ''
}

/** "Bp 138 over 85", where two numbers stand beside it: alone it may be the petrol station. */
export const shortPressure = /(?<!\p{L})(?:bp|rr)(?!\p{L})/iu

export const justPressure = /(?<!\p{L})(?:pressure|tensi[oó]n|presi[oó]n|pressione|pressão|tensão)(?!\p{L})/iu

/** "Pressione 135/85", by what it looks like: in many a language the word alone may speak of tyres. */
export function isPressure(text: string): boolean {
  const [, upper, lower] = /(?<![\d/.,])(\d{2,3})\/(\d{2,3})(?![\d/.,])/.exec(text) ?? []
  return Number(upper) >= 80 && Number(upper) <= 250 && Number(lower) >= 40 && Number(lower) < Number(upper)
}

/** "Bp", "tension": so it is called where it's known to be in the log. */
export const namesPressure = (text: string): boolean => shortPressure.test(text) || justPressure.test(text)

/** "Upper one was 138", "82 la baja", of “135/79, lying”: the number that it is closest to is the one that was wrong. */
export function pressureMended(note: string, text: string): { value: number; note: string } | null {
  const both = pressureIn(note)?.note.split('/').map(Number)
  const [now, ...others] = amountsIn(withoutDates(text)).filter(({ value }) => !both?.includes(value))
  if (!both || !now || others.length > 0 || now.unit) return null
  const [upper, lower] = both as [number, number]
  const farFrom = (number: number) => Math.abs(Math.log(now.value / number))
  if (Math.min(farFrom(upper), farFrom(lower)) > mostMended) return null
  return pressureIn(farFrom(upper) < farFrom(lower) ? `${now.value}/${lower}` : `${upper}/${now.value}`)
}
const mostMended = 0.3
