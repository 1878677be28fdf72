import { chatsSays } from '#chats/says'
import { is, said, says } from '#wishes/said'
import type { Found, Wish } from '#wishes/wish'

/** The new name, as in "to Holiday" and "in Urlaub um": "Rename the chat window to …" is about something else. */
const isName = (name: string) =>
  name === '' || /^["“„«\p{Lu}\p{Script=Han}]/u.test(name) || is(said(name).pieces[0], 'onto', 'becomes', 'within')

/** "Delete all my chats" */
const isOfAll = (text: string) => says(text, 'chats', 'all')

export const wishes: Wish[] = [
  {
    name: 'chat',
    told: { way: 'rename, pin, archive or delete', which: 'this chat, or all chats' },
    signs: ['talk rename', 'talk pin', 'talk unpin', 'talk shelve', 'talk take', 'chats take', 'chats shelve'],
    sure: [
      ...['rename talk what?', 'take talk', 'pin talk', 'unpin talk', 'shelve talk', 'take chats', 'shelve chats'],
      ...['= talk take asks', '= talk rename asks', '= talk shelve asks', '= talk pin asks'],
    ],
    isSure: ({ what = '', place }, clause) =>
      isName(what) && (place === undefined || says(clause, 'take', 'rename', 'shelve', 'pin')),
    // It only tells the way, and nothing is lost.
    needsNoOrder: ({ place }) => place !== undefined,
    reads: ({ way }: Found) => way !== undefined,
    act({ which = '' }, { messages }) {
      const asked = messages.findLast(({ role }) => role === 'user')?.content ?? ''
      return chatsSays({ messages })(isOfAll(`${which} ${asked}`) ? 'way.all' : 'way.one')
    },
  },
]
