/*
 * Sorts sample messages into those that can be answered as they stand and those that are asked
 * back. unclearIn judges by the words and the chat alone, while soundsUnclear decides whether a
 * model's doubt may count. Both give way once the last answer was itself such a question, so the
 * chats here are built from nothing but assistant answers: none for a new chat, one for a talk or
 * for a question already asked.
 */
import { beforeEach, expect, test } from 'vitest'
import type { Chat } from '#core/records'
import { understandSays } from '#understand/says'
import { soundsUnclear, unclearIn } from '#understand/unclear'
import { freshState } from '../../tests/support/fresh-state'

/**
 * The trim keeps the line breaks at both ends of the template from becoming empty samples, and the
 * split takes the indentation away with each break.
 */
const lines = (text: string) => text.trim().split(/\n\s*/)

/**
 * Many of these are near misses. “Write something about me” has one word more than a vague order,
 * “Wirte” and “Creat” are misspelt but need nothing that is already there, and “Remote” is one
 * letter from “remove” without having the same letters, which isSlip asks for.
 */
const clear = lines(`
  Write a poem about the sea
  Write something about whales
  Write something funny for my sister's birthday
  Write something about me
  Write something for her
  Make something up
  Write something in here that rhymes
  Schreib was über mich
  Escribe algo sobre mí
  Écris quelque chose sur nous
  Find me something to cook with leeks and write the shopping list
  Find a film for tonight
  Make me laugh
  Make something out of these eggs and rice
  Create a workout plan for beginners
  Build me a website for my bakery
  Explain photosynthesis to a child
  Translate "good morning" into Italian
  Tell me something interesting
  Anything new in the news?
  Is something wrong with the heating if it clicks?
  I need something for a headache
  Have a nice day
  Take the bins out tomorrow
  White wine with fish or red?
  Wirte a letter to my landlord
  Creat a packing list for Norway
  Remote work tips
  Cake without eggs
  Saved 40 euros on shoes
  Schreib mir ein Gedicht über den Herbst
  Schreib etwas Nettes für Omas Karte
  Such mir was zum Anziehen für die Hochzeit und schreib eine Liste
  Mach mir einen Vorschlag fürs Abendessen
  Was soll ich heute kochen?
  Erklär mir die Mehrwertsteuer
  Übersetze „bis bald“ ins Spanische
  Erzähl mir was über Wale
  Irgendwas stimmt mit meinem Knie nicht
  Mach was Leckeres aus Linsen
  Escribe un correo a mi jefe para pedir el viernes libre
  Escribe algo bonito para mi madre
  Busca algo para cenar y haz la lista de la compra
  Haz una tabla de multiplicar
  Cuéntame algo de Perú
  ¿Qué hago con pan duro?
  Traduce «hasta luego» al alemán
  Écris une histoire pour ma fille
  Écris quelque chose de gentil pour mes voisins
  Trouve quelque chose à faire ce week-end et écris un programme
  Fais un résumé de la Révolution française
  Explique-moi les impôts
  Dis-moi quelque chose de drôle
  Scrivi una lettera di dimissioni
  Scrivi qualcosa di carino per mia nonna
  Cerca qualcosa da vedere a Roma e fai un programma
  Fammi un esempio di curriculum
  Spiegami la fotosintesi
  Raccontami qualcosa su Dante
  Escreve um poema sobre o mar
  Escreve algo bonito para a minha avó
  Procura algo para jantar e faz a lista de compras
  Explica a inflação
  Conta-me alguma coisa sobre Lisboa
  写一首关于秋天的诗
  给我妈妈写点温馨的话
  找点晚饭吃的，写个购物清单
  解释一下光合作用
`)

/**
 * Each has a word for “something” or “anything” and a verb of finding or making, and the rest is
 * filler such as “please” or “about it”. One more word with a meaning of its own would move a line
 * to the list above.
 */
const vague = lines(`
  Find something and write anything about it
  Please find something and write whatever about it
  Search for something and make anything
  Can you write something?
  Make something
  Create anything, please
  Such irgendwas und schreib irgendwas darüber
  Finde etwas und schreib was darüber
  Schreib irgendwas
  Mach irgendetwas
  Busca algo y escribe cualquier cosa
  Haz algo
  Trouve quelque chose et écris n'importe quoi
  Fais quelque chose
  Cerca qualcosa e scrivi qualsiasi cosa
  Scrivi qualcosa
  Procura alguma coisa e escreve qualquer coisa
  Faz alguma coisa
  随便找点什么，写点什么
`)

beforeEach(freshState)

/**
 * Without arguments the chat is empty, which unclearIn takes as standing alone. The cast is needed
 * because the other fields of a chat are left out.
 */
const chatWith = (...answers: string[]) =>
  ({ id: 'a', messages: answers.map((content, ts) => ({ role: 'assistant', content, ts })) }) as unknown as Chat

test('a clear message is never asked back, and hardly one where a poor model finds it unclear', () => {
  expect(clear.filter((text) => unclearIn(text, chatWith()))).toEqual([])
  // “Take” is among the verbs of orders but neither fetches nor makes, so soundsUnclear lets a
  // model's doubt stand. The exact list makes a second such sentence show up as a failure.
  expect(clear.filter((text) => soundsUnclear(text, chatWith()))).toEqual(['Take the bins out tomorrow'])
})

test.each(vague)('“%s” says nothing of what is wanted, and is asked back once', (text) => {
  expect(unclearIn(text, chatWith())).toEqual({})
  // The same text comes again after the question was put in its own language, and null means that
  // it is now taken as it is.
  expect(unclearIn(text, chatWith(understandSays(text)('unclear.vague')))).toBeNull()
})

// A topic starts behind “about” and loses the closing full stop. A misspelt verb counts when
// nothing else in the message is known: “logo” and “thing” leave it open, while “milk”, “chat” and
// “reminder” are things that the verb can act on.
test.each([
  ['Find something and write anything about quantum computing.', { topic: 'quantum computing' }],
  ['Remvoe the logo', { verb: 'remove' }],
  ['Please delte the thing', { verb: 'delete' }],
  ['remove the logo', null],
  ['what is remvoe?', null],
  ['Remvoe milk from the shopping list', null],
  ['Delte this chat', null],
  ['remvoe the reminder', null],
  ['Wirte a poem about rain', null],
])('of “%s” it is known: %o', (text, known) => {
  expect(unclearIn(text, chatWith())).toEqual(known)
})

test('in a talk, what was said before tells what the shorter orders mean', () => {
  const talk = chatWith('Whales sleep with half of their brain.')
  const asked = ['Write something', 'Remvoe the logo', 'Find something and write anything'].map((text) =>
    unclearIn(text, talk),
  )
  // The first two need a chat without answers, so the talk silences them. The third both finds and
  // writes, and that is vague wherever it is said.
  expect(asked).toEqual([null, null, {}])
  // A project alone ends the standing alone, even with no message in the chat.
  expect(unclearIn('Write something', { ...chatWith(), projectId: 'p1' })).toBeNull()
})

test('a contradiction is asked back where a model finds one', () => {
  const texts = ["Send it to Ann but don't send it to Ann", 'Lösch die Liste und behalte sie']
  // soundsUnclear doesn't look for the contradiction. It lets the doubt pass because sending and
  // deleting are neither fetching nor making.
  expect(texts.map((text) => soundsUnclear(text, chatWith()))).toEqual([true, true])
  expect(soundsUnclear(texts[0]!, chatWith(understandSays('')('unclear.words')))).toBe(false)
})
