import type { Wish } from '#wishes/wish'

export const wishes: Wish[] = [
  {
    name: 'weather',
    told: { place: 'place, or nothing', time: 'day' },
    isCommon: true,
    signs: ['sky', 'wear', 'sky when', 'sky time', 'wear when', 'wear time'],
    sure: ['= sky when time place ?', '= wear when time ?', 'sky when', 'sky time'],
    order: ({ place }, clause) => ({
      intent: 'question',
      search: { query: clause },
      live: [{ type: 'weather', city: place }],
    }),
  },
]
