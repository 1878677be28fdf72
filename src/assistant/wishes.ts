import { said } from '#wishes/said'
import type { Wish } from '#wishes/wish'

export const wishes: Wish[] = [
  {
    name: 'rename',
    told: { name: 'new name that the user gives you' },
    signs: ['callsYou', 'callYou'],
    sure: ['callsYou name'],
    // "Change your name to something nicer" names none.
    isSure: ({ name = '' }) =>
      /^(?:\S+|\p{Lu}\S*(?: \p{Lu}\S*){1,2})$/u.test(name) && said(name).pieces.every(({ marks }) => marks.size === 0),
    isPossible: ({ name = '' }, message) => name !== '' && message.toLowerCase().includes(name.toLowerCase()),
    offer: 'Take that name',
    order: ({ name }) => ({ intent: 'rename_assistant', rename: { name } }),
  },
]
