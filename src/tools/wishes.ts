import { said } from '#wishes/said'
import type { Wish } from '#wishes/wish'

/** "Who invented the umbrella?" and "The weather was awful" want no forecast. */
function asksForWeather(message: string): boolean {
  const { marks, known } = said(message)
  const isOfNow = marks.has('when') || marks.has('time')
  if (known < 0.5) return true
  return marks.has('sky') ? isOfNow || /[?？]/.test(message) : marks.has('wear') && (isOfNow || marks.has('own'))
}

export const wishes: Wish[] = [
  {
    name: 'weather',
    told: { place: 'place, or nothing', time: 'day' },
    isCommon: true,
    signs: ['sky when', 'sky time', 'sky asks', 'wear when', 'wear time', 'wear own'],
    sure: ['= sky when time place ?', '= wear when time ?', 'sky when', 'sky time'],
    isMeant: (_, message) => asksForWeather(message),
    reads: () => true,
    order: ({ place }, clause) => ({
      intent: 'question',
      search: { query: clause },
      live: [{ type: 'weather', city: place }],
    }),
  },
]
