/*
 * Tells the chat which sentences are about the Library and what they ask for. Signs and patterns
 * pick out a sentence, `isSure` weighs whether it really means an app, and `wayOf` boils the found
 * marks down to one way. `act` then hands that way to `tend`, with either the build at hand or the
 * name that was said.
 */
import { isToldLast } from '#builder/finished/project-at-hand'
import { builds, isNamedByOthers } from '#builder/plan/apps-named'
import type { Chat } from '#core/records'
import { called } from '#library/names'
import { begunLarge } from '#rules/text'
import { saysOnly } from '#wishes/answers'
import { folded, type Mark, said, says } from '#wishes/said'
import type { Found, Wish } from '#wishes/wish'

/** The first one counts: "take it off the web" deletes nothing. */
const ways = {
  ...{ asks: 'share', open: 'open', pass: 'share', fetch: 'download', zip: 'download', rename: 'rename' },
  ...{ pin: 'pin', unpin: 'unpin', unpublish: 'take offline', offWeb: 'take offline' },
  ...{ publish: 'put online', toWeb: 'put online', take: 'delete' },
} as const

/** Some models leave out the name, and write in its place what is to be done: "take offline". */
function settles(found: Found): Found {
  // With `what` as "take offline" and no way, the words move to `way` and the name becomes empty.
  // If they come down to "show" or "delete", everything stays as found, so a deletion is not read
  // out of a mere name.
  const { what = '', way } = found
  const meant = { ...found, what: '', way: what }
  return !way &&
    saysOnly(what, 'unpublish', 'publish', 'offWeb', 'toWeb', 'take', 'little') &&
    !notByItself.includes(wayOf(meant))
    ? meant
    : found
}

/** Without a name, "take offline" means what was built just now. Nothing is deleted that nobody has named. */
function isOfBuild(found: Found, chat: Chat): boolean {
  const { what = '', way } = found
  // Needs a way that was given outright. Without one, just `isHere` can make it the build at hand.
  const isUnnamed = way !== undefined && (!what || saysOnly(what, 'it', 'little', 'app'))
  return isHere(found, chat) || (isUnnamed && !notByItself.includes(wayOf(found)) && isToldLast(chat))
}
const notByItself = ['show', 'delete']

/** A model may call it by another word than it was told. */
export function wayOf(found: Found): string {
  // Marks count whether they were found in the sentence or stand in the words of `way`. The order
  // of `ways` decides: with both `take` and `offWeb` found, `offWeb` comes first and gives "take
  // offline". No mark at all gives "show".
  const { marks } = said(found.way ?? '')
  const isNamed = (mark: string) => found[mark] !== undefined || marks.has(mark as Mark)
  return Object.entries(ways).find(([mark]) => isNamed(mark))?.[1] ?? 'show'
}

/** Right behind a build, "it" is that build. */
const isHere = ({ it, publish, unpublish, what }: Found, chat?: Chat): boolean =>
  (it ?? publish ?? unpublish) !== undefined && !what && chat !== undefined && isToldLast(chat)

const verbsOf: Readonly<Record<string, readonly Mark[]>> = {
  'put online': ['publish', 'toWeb', 'bring'],
  'take offline': ['unpublish', 'offWeb', 'take'],
  ...{ delete: ['take', 'drop'], rename: ['rename'], pin: ['pin'], unpin: ['unpin'] },
}

const endings: Readonly<Record<string, readonly string[]>> = {
  'put online': ['publish', 'bring toWeb', 'put toWeb'],
  'take offline': ['unpublish', 'take offWeb', 'bring offWeb'],
  delete: ['take'],
}

const mostNamed = 12

export const wishes: Wish[] = [
  {
    name: 'library',
    brief: 'what was made or sent',
    told: {
      what: 'name of an app, picture or file that was made or sent before',
      way: 'show, open, share, download, rename, pin, unpin, put online, take offline or delete',
      name: 'new name',
    },
    settles,
    pointsTo: 'what',
    isAtHand: isOfBuild,
    quotes: () => ['name'],
    // "Open my diary" puts it online for nobody.
    verbs: (found) => verbsOf[wayOf(found)] ?? ['show', 'open', 'pass', 'fetch'],
    ends(found) {
      // Ways that are not in `endings` give undefined.
      const by = endings[wayOf(found)]
      return by && { by, of: 'what' }
    },
    names: () =>
      builds()
        .flatMap(({ title }) => title || [])
        .slice(0, mostNamed),
    offer: (found) => begunLarge(wayOf(found)),
    isFinal: (found) => wayOf(found) === 'delete',
    isNear: (_, message) => {
      const text = folded(message)
      // Titles of three letters or fewer are left out, as they would turn up inside other words.
      return builds().some(({ title }) => title.length > 3 && text.includes(folded(title)))
    },
    signs: [
      ...['app own', 'app open', 'app pass', 'app rename', 'app fetch', 'unpublish', 'publish', 'bring toWeb'],
      ...['take offWeb', 'stored show', 'stored open', 'stored search', 'stored fetch', 'stored pass', 'stored asks'],
      'stored take',
    ],
    sure: [
      ...['rename what onto name', 'unpublish what', 'what unpublish', 'take what offWeb', 'unpin what', 'pin what'],
      ...['publish what toWeb?', 'what publish', 'bring what toWeb', 'bring toWeb what', 'asks what toWeb'],
      ...['asks/words? pass pass? what', 'fetch/words/pass what again? onto? zip', 'fetch what again?'],
      ...['fetch again? what', 'open what', 'take what', 'show? app!', 'built when?'],
      ...[
        'rename it onto? name',
        'unpublish it?',
        'take it offWeb',
        'publish it? again?',
        'bring it toWeb',
        'unpin it',
        'pin it',
      ],
      ...['pass it', 'fetch it again? fetch?'],
    ],
    isSure(found, clause, chat) {
      const { what = '', take, offWeb, built, it, publish, unpublish } = found
      // "It", or a bare "publish", counts if a build was the last thing told in this chat.
      if (it || (!what && (publish ?? unpublish))) return isHere(found, chat)
      if (!what) return built !== undefined || (says(clause, 'own') && says(clause, 'app'))
      // "Delete the weather" and "show me the weather" may mean anything.
      const isOfApp = (found.pin ?? found.unpin ?? offWeb ?? publish ?? unpublish) !== undefined || says(what, 'app')
      // Some build must go by that name, and unless the words clearly mean an app, it must be one
      // that `isNamedByOthers` does not claim. Deleting also needs the word for an app: "delete
      // the weather" is not sure, "delete the weather app" can be.
      return (
        called(what, isOfApp).some((build) => isOfApp || !isNamedByOthers(build)) &&
        (offWeb !== undefined || take === undefined || says(what, 'app'))
      )
    },
    reads: (found) => ['show', 'open', 'share', 'download'].includes(wayOf(found)),
    makes: (found) => ['share', 'download'].includes(wayOf(found)),
    isOwnAnswer: true,
    act: async (found, chat) => {
      const { tend } = await import('#library/carry-out')
      // "Benenne es in Budget um."
      const name = (found.name ?? '').replace(/\s+um$/, '')
      // Left empty if nothing was named, which makes `tend` answer with the list. For the build at
      // hand the job itself goes along instead, so no name has to be matched.
      const what = found.what ?? (found.app || found.built ? 'apps' : '')
      return tend(wayOf(found), isOfBuild(found, chat) ? chat.buildJob! : what, name, chat)
    },
  },
]
