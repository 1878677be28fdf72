import type { Chat } from '#core/records'
import { builds, called } from '#library/names'
import { folded, says } from '#wishes/said'
import type { Found, Wish } from '#wishes/wish'

const ways = {
  ...{ open: 'open', pass: 'share', fetch: 'download', zip: 'download', rename: 'rename', pin: 'pin', unpin: 'unpin' },
  ...{ unpublish: 'take offline', up: 'take offline', take: 'delete' },
} as const

const wayOf = (found: Found): string =>
  Object.entries(ways).find(([mark]) => found[mark as keyof typeof ways] !== undefined)?.[1] ?? (found.way || 'show')

/** Right behind a build, "it" is that build. */
const isHere = ({ it, what }: Found, chat?: Chat): boolean =>
  it !== undefined && !what && chat?.messages.findLast(({ role }) => role === 'assistant')?.buildDone === true

export const wishes: Wish[] = [
  {
    name: 'library',
    told: {
      what: 'name of an app, picture or file that was made or sent before',
      way: 'show, open, share, download, rename, pin, unpin, take offline or delete',
      name: 'new name',
    },
    isNear: (_, message) => {
      const text = folded(message)
      return builds().some(({ title }) => title.length > 3 && text.includes(folded(title)))
    },
    signs: [
      ...['app own', 'app open', 'app pass', 'app rename', 'app fetch', 'unpublish'],
      ...['stored show', 'stored open', 'stored search', 'stored fetch', 'stored pass', 'stored asks'],
    ],
    sure: [
      ...['rename what onto name', 'take what up', 'what up take', 'unpublish what', 'unpin what', 'pin what'],
      ...['pass what', 'fetch what again?', 'fetch/words/pass what again? onto? zip', 'fetch again? what'],
      ...['open what', 'take what', 'show? app!', 'built when?'],
      ...[
        'rename it onto? name',
        'take it up',
        'unpublish it',
        'unpin it',
        'pin it',
        'pass it',
        'fetch it again? fetch?',
      ],
    ],
    isSure(found, clause, chat) {
      const { what = '', take, up, built, it } = found
      if (it) return isHere(found, chat)
      if (!what) return built !== undefined || (says(clause, 'own') && says(clause, 'app'))
      // "Delete the weather" and "show me the weather" may mean anything.
      return called(what).length > 0 && (up !== undefined || take === undefined || says(what, 'app'))
    },
    reads: (found) => ['show', 'open', 'share', 'download'].includes(wayOf(found)),
    act: async (found, chat) => {
      const { tend } = await import('#library/orders')
      // "Benenne es in Budget um."
      const name = (found.name ?? '').replace(/\s+um$/, '')
      return tend(wayOf(found), isHere(found, chat) ? chat.buildJob! : (found.what ?? ''), name, chat)
    },
  },
]
