/*
 * Checks how wishes about lists are read, in tables of sayings from several languages, each row
 * with the result it must give. Most rows hand plain text to one function and compare what comes
 * back. Two tables first put a single note into the shared state, since the functions they call
 * get no notes as arguments, so that step has to come before the call.
 */
import { expect, test } from 'vitest'
import { state } from '#core/state'
import { eachTask, unmetList } from '#memory/lists/list-orders'
import { stillThat, withCount } from '#memory/lists/more-of-line'
import { noteNamed, titleOf } from '#memory/lists/which-list'
import { emptyNote } from '#rules/records/life-records'
import { kinNamed } from '#wishes/kin'
import { thingsIn, thingsSaid } from '#wishes/things'

// A comma alone doesn't part orders. "Buy milk, eggs" stays one, as do a time behind it ("before
// noon") and anything on a list that isn't for tasks, such as "packing".
test.each([
  ['to do', 'register with GP, change address at the bank', 2],
  ['Aufgaben', 'Steuer machen, Oma anrufen', 2],
  ['tareas', 'pagar el alquiler, llamar a mamá; regar las plantas', 3],
  ['cose da fare', 'pediatra, assicurazione', 2],
  ['to do', 'buy milk, eggs', 1],
  ['tareas', 'paquete con madera, llega el lunes', 1],
  ['things to do on the allotment', 'dig the bed, mend the gate', 1],
  ['to do in the evening', 'dig the bed, mend the gate', 2],
  ['to do', 'call mum, dad and ann', 1],
  ['to do', 'ring the bank, before noon', 1],
  ['packing', 'warm socks, rain coat', 1],
])('on the list “%s”, “%s” is so many orders: %i', (list, what, count) => {
  expect(eachTask({ list, way: 'add', what }, what)).toHaveLength(count)
})

// The name comes back spelled as in the text, and is empty when a time or a particle follows the
// word for the relative, or when the name belongs to somebody else, as in "Ana's sister".
test.each([
  ['les devoirs de ma fille zoé à 18h', 'zoé'],
  ['mi hija lucía quiere un telescopio', 'lucía'],
  ['call my sister Ana at 5', 'Ana'],
  ['Geschenk für meinen Neffen Jonas', 'Jonas'],
  ['pick my son up at 3', ''],
  ['remind me to call my brother tomorrow', ''],
  ['ruf meine Schwester an', ''],
  ['llama a mi hermana mañana', ''],
  ["Ana's sister Zoé", ''],
])('in “%s” somebody is called “%s”', (text, name) => expect(kinNamed(text)).toBe(name))

// "Due" is a deadline in English and a two in Italian: "rent, due Friday, gas" makes 2 things,
// "due scatole di spugna" is one of its own.
test.each([
  ["O'Shea, due on the 22nd", 1],
  ['rent, before Friday, and gas', 2],
  ['milk, eggs', 2],
  ['rent, due Friday, gas', 2],
  ['nastro verde, carta kraft, due scatole di spugna', 3],
  ['pane, due litri di latte', 2],
])('“%s” is so many things: %i', (what, count) => expect(thingsIn(what)).toHaveLength(count))

// "2 milk" would end inside "2 milks", so it gives null and no list.
test.each([
  ['2 milk', 'make that 2 milks', null],
  ['2 milks', 'make that 2 milks', ['2 milks']],
  ['cake, candles (8), juice', 'list for the party: cake, candles (8), juice', ['cake', 'candles (8)', 'juice']],
])('“%s”, which a model writes for “%s”, is never cut within a word', (what, clause, things) =>
  expect(thingsSaid(what, clause)).toEqual(things),
)

test.each([
  ['to buy', 'To buy'],
  ['my to read list', 'To read list'],
  ['à lire', 'À lire'],
  ['for the trip', 'For the trip'],
  ['they owe me', 'They owe me'],
  ['me deben', 'Me deben'],
  ['on the shopping list', 'Shopping list'],
  ['auf die Einkaufsliste', 'Einkaufsliste'],
  ['la spesa', 'Spesa'],
])('a list for “%s” is called “%s”', (name, title) => expect(titleOf(name)).toBe(title))

// The wish is the same in each row; only the clause decides, and words like "own" or "aparte" ask
// for a separate list.
test.each([
  ['put that on dads list', true],
  ['actually put his stuff on its own list', false],
  ['schreib seine Sachen auf eine eigene Liste', false],
  ['pon lo suyo en una lista aparte', false],
])('“%s” may mean the one list that names him: %s', (clause, isMeant) => {
  // Dad stands in a line and not in the title, so only the line can lead to this list.
  state.notes74 = [{ ...emptyNote(), id: 'a', title: 'Shopping', text: '- milk\n- 2 lightbulbs for Dad' }]
  expect(unmetList({ list: 'Dad', way: 'add', what: '2 lightbulbs' }, clause) !== null).toBe(isMeant)
})

// A bare amount keeps the thing and replaces an older amount, while an amount with a thing of its
// own replaces the whole line.
test.each([
  ['milk', '2 bottles', 'milk 2 bottles'],
  ['milk 1 litre', '2 litres', 'milk 2 litres'],
  ['Milch', 'zwei Flaschen', 'Milch zwei Flaschen'],
  ['牛乳', '2本', '牛乳 2本'],
  ['milk', '2 oat milks', '2 oat milks'],
  ['apples', '2 kg of pears', '2 kg of pears'],
  ['leche', '2 cajas de huevos', '2 cajas de huevos'],
  ['roll', '2 rolls', '2 rolls'],
  ['butter', 'margarine', 'margarine'],
])('“%s”, changed to “%s”, is “%s”', (former, now, whole) => expect(stillThat(former, now)).toBe(whole))

// The German row finds nothing because the line says "milk", not "Milch".
test.each([
  ['2 bottles', 'change the milk to 2 bottles', 'milk 2 bottles'],
  ['2 Flaschen', 'ändere die Milch auf 2 Flaschen', undefined],
  ['2 baguettes', 'and 2 baguettes', undefined],
  ['2 baguettes', 'we have milk, add 2 baguettes', undefined],
  ['2 rolls', 'put milk and 2 rolls on it', undefined],
])('“%s”, of “%s”, counts what is there: %s', (thing, clause, now) => {
  const lines = ['milk', 'eggs'].map((title) => ({ id: `- ${title}`, title }))
  expect(withCount(thing, lines, clause)?.now).toBe(now)
})

test.each(['my list', 'min lista', 'moją listę', 'mijn lijst', '私のリスト', '내 목록'])(
  '“%s” is the one that is there, and begins no other',
  (name) => {
    state.notes74 = [{ ...emptyNote(), id: 'n', title: 'Zakupy', text: '- mleko\n- chleb' }]
    expect(noteNamed(name, false)?.id).toBe('n')
  },
)
