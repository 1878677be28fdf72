/*
 * Checks which stored facts `knownAs` picks for a phrase such as "everything about my wife". Four
 * facts are stored anew before each case, and the phrases name one thing, nothing that is known,
 * or all there is, in several languages.
 */
import { beforeEach, expect, test } from 'vitest'
import { addFact } from '#memory/facts'
import { knownAs } from '#memory/known-as'
import { freshState } from '../../tests/support/fresh-state'

const facts = ["My wife's name is Ann", 'My wife sings in a choir', 'I am allergic to nuts', '我住在北京市']

beforeEach(() => {
  freshState()
  for (const fact of facts) addFact(fact, { source: 'user', chatId: null })
})

/**
 * The cast is not checked when it runs: these names have to follow the order of `facts`.
 */
const [wife, choir, nuts, beijing] = facts as [string, string, string, string]

// What is forgotten is gone from all copies, so a word too many costs the user what they have told for years.
test.each([
  ['everything about my wife', [wife, choir]],
  ['alles über nuts', [nuts]],
  ['all about the choir', [choir]],
  ['allergic to nuts', [nuts]],
  ['allergies', [nuts]],
  ['关于北京的一切', [beijing]],
  ['everything about my boat', []],
  ['all of it', []],
  ['everything we talked about', []],
  ...[
    'everything',
    'all',
    'everything you know about me',
    'everything I have told you',
    'all that you have stored about me',
    'alles, was du über mich weißt',
    'todo lo que sabes de mí',
    'tout ce que tu sais de moi',
    'tutto quello che sai di me',
    '关于我的一切',
  ].map((what): [string, string[]] => [what, facts]),
])('“%s” is what the user has told of it', (what, known) => {
  // `toEqual` compares the order too, so the facts must come back as they were stored.
  expect(knownAs(what).map(({ text }) => text)).toEqual(known)
})
