import { addNamedProject, longestName } from '#chats/projects'
import { chatsSays } from '#chats/says'
import { state } from '#core/state'
import { save } from '#core/storage'
import { noteUndo } from '#kit/undo'
import { cut } from '#rules/text'
import { is, said, says } from '#wishes/said'
import { bareThing } from '#wishes/things'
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
  {
    name: 'space',
    told: { about: 'what the chats of a new space are about' },
    signs: ['space'],
    sure: ['aim? make space what'],
    // "Make a space about 2 cm wide" is said of a drawing.
    isSure: ({ what = '' }) => !says(what, 'amount'),
    // "I want to make …"
    needsNoOrder: ({ aim }) => aim !== undefined,
    makes: () => true,
    act({ about, what = about }, chat) {
      const name = cut(bareThing(what), longestName)
      const id = addNamedProject(name)
      const { projectId } = chat
      chat.projectId = id
      save(chat)
      noteUndo(`“${name}”`, () => {
        delete state.projects[id]
        chat.projectId = projectId
        save(chat)
      })
      return chatsSays(chat)('space.made', { name })
    },
  },
]
