/*
 * Checks which stored facts a user's own words for them pick out, so that forgetting takes what
 * was meant and nothing beside it. Facts go in through addFact, a phrase goes to knownAs, and the
 * texts or their number are compared; no model takes part. The first table shares four facts,
 * while each row of the second brings one of its own.
 */
import { beforeEach, expect, test } from 'vitest'
import { addFact } from '#memory/facts/facts'
import { knownAs } from '#memory/facts/known-as'
import { freshState } from '../../../tests/support/fresh-state'

const facts = ["My wife's name is Ann", 'My wife sings in a choir', 'I am allergic to nuts', '我住在北京市']

beforeEach(() => {
  freshState()
  for (const fact of facts) addFact(fact, { source: 'user', chatId: null })
})

/**
 * The names follow the order of the list above. The cast to a tuple of four gives each of them the
 * type string.
 */
const [wife, choir, nuts, beijing] = facts as [string, string, string, string]

// What is forgotten is gone from all copies, so a word too many costs the user what they have told for years.
test.each([
  ['everything about my wife', [wife, choir]],
  ['alles über nuts', [nuts]],
  ['all about the choir', [choir]],
  ['allergic to nuts', [nuts]],
  ['what I told you about Ann', [wife]],
  ['allergies', [nuts]],
  ['关于北京的一切', [beijing]],
  ['everything about my boat', []],
  ['all of it', []],
  ['everything we talked about', []],
  // None of these speaks of what is known of the user.
  ...['everything', 'all that', 'alles, was ich gesagt hab', '忘掉我说的一切'].map((what): [string, string[]] => [
    what,
    [],
  ]),
  ...[
    'everything you know about me',
    'all that you have stored about me',
    'alles, was du über mich weißt',
    'todo lo que sabes de mí',
    'tout ce que tu sais de moi',
    'tutto quello che sai di me',
    '关于我的一切',
  ].map((what): [string, string[]] => [what, facts]),
])('“%s” is what the user has told of it', (what, known) => {
  expect(knownAs(what).map(({ text }) => text)).toEqual(known)
})

test.each([
  ["Anna's birthday is June 4", 'my birthday', "Anna's birthday"],
  ['Anna hat am 4. Juni Geburtstag', 'meinen Geburtstag', 'Annas Geburtstag'],
  ["Tom's address is Mill Lane 4", 'my address', "Tom's address"],
  ['My sister is a vegetarian', "that I'm a vegetarian", 'that my sister is a vegetarian'],
  ["My dog's name is Rex", 'my name', "the dog's name"],
  ['El cumpleaños de la abuela es el 3 de mayo', 'mi cumpleaños', 'el cumpleaños de la abuela'],
  ['Adresse von der Oma: Seeweg 3', 'meine Adresse', 'die Adresse der Oma'],
  ['我女儿对花生过敏', '我对花生过敏', '女儿对花生过敏'],
  ['ユーザーはベジタリアン', 'ベジタリアンの娘', '私がベジタリアンだということ'],
  ['ユーザーは京都に住んでいる', '東京のこと', '京都'],
])('“%s” stays after “forget %s”, and goes after “forget %s”', (fact, own, theirs) => {
  // The four shared facts are already stored by now. They are cleared, so that the lengths below
  // count this row's fact alone.
  freshState()
  addFact(fact, { source: 'user', chatId: null })
  // “My birthday” shares a word with the fact about Anna but doesn't name her, so 0; “Anna's
  // birthday” does, so 1.
  expect([knownAs(own).length, knownAs(theirs).length]).toEqual([0, 1])
})
