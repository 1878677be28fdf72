/*
 * Checks what provenIn lets through when a model's answer claims a fact with a quote from the
 * message. The quotes come from their messages, so the cases turn on whose fact it is, whether it
 * is a fact at all, and what it replaces. Cases go through one helper that builds the answer and
 * flattens the result into pairs of a fact and the texts it replaces.
 */
import { expect, test } from 'vitest'
import type { Known } from '#memory/known'
import { provenIn } from '#memory/proof'

/**
 * The numbers in replaces count from one: [1] means the first known text. A null from provenIn
 * becomes undefined here, so it can't pass for an empty list.
 */
const learnt = (message: string, fact: string, quote: string, known: string[] = [], replaces: number[] = []) =>
  provenIn(
    JSON.stringify([{ fact, quote, replaces }]),
    message,
    known.map((text) => ({ text, hide: () => () => {} }) as unknown as Known),
  )?.map((one) => [one.fact, one.replaced.map(({ text }) => text)])

test.each([
  ["my mate Dave can't eat gluten, what could I bake?", 'The user cannot eat gluten', "can't eat gluten"],
  ["What could I bake for Dave, who can't eat gluten?", 'The user cannot eat gluten', "can't eat gluten"],
  ['Dave is allergic to nuts', 'The user is allergic to nuts', 'allergic to nuts'],
  ['mia moglie è celiaca', "L'utente è celiaco", 'è celiaca'],
  ['mon beau-frère est végétarien', "L'utilisateur est végétarien", 'est végétarien'],
  ['mein Kumpel hat eine Katzenallergie', 'Der Nutzer hat eine Katzenallergie', 'hat eine Katzenallergie'],
  ['mi nieto vive en Lugo', 'El usuario vive en Lugo', 'vive en Lugo'],
  ["my brother's birthday is on 3 May", "The user's birthday is on 3 May", 'birthday is on 3 May'],
])('“%s” tells nothing of the user’s own: “%s”', (message, fact, quote) => {
  expect(learnt(message, fact, quote)?.flat()).not.toContain(fact)
})

test.each([
  ['I wish I had a dog', 'The user has a dog', 'I had a dog'],
  ['Wenn ich noch einen Elternabend habe, wandere ich aus', 'Der Nutzer wandert aus', 'wandere ich aus'],
])('“%s” is no fact at all', (message, fact, quote) => {
  // An empty list, not undefined: the answer was read, and its one item was dropped.
  expect(learnt(message, fact, quote)).toEqual([])
})

test.each([
  ["I can't eat gluten", 'The user cannot eat gluten', "can't eat gluten"],
  ['My wife and I are vegan', 'The user is vegan', 'are vegan'],
  ['Ich bin Vegetarier', 'Der Nutzer ist Vegetarier', 'bin Vegetarier'],
  ['Sono celiaco', "L'utente è celiaco", 'Sono celiaco'],
  ["j'ai deux chats", "L'utilisateur a deux chats", 'deux chats'],
  ['我对花生过敏', '用户对花生过敏', '对花生过敏'],
  ['my birthday is on 3 May', "The user's birthday is on 3 May", 'birthday is on 3 May'],
])('“%s” is the user’s own', (message, fact, quote) => {
  expect(learnt(message, fact, quote)).toEqual([[fact, []]])
})

test('a plain correction replaces what was known', () => {
  const home = ['The user lives in Leeds']
  expect(learnt('sorry not Leeds, Bradford', 'The user lives in Bradford', 'Bradford', home, [1])).toEqual([
    ['The user lives in Bradford', home],
  ])
  // The quote stands in this message too, yet nothing is learnt and Leeds isn't replaced: a place
  // to travel to is no home.
  expect(learnt('Book a train to Bradford', 'The user lives in Bradford', 'Bradford', home, [1])).toEqual([])
})
