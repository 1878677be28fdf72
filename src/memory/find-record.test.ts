/*
 * Checks which titles a spoken name leads to, over one mixed list in several languages and over
 * small lists made for a single point. Ids equal titles throughout, so results can be compared as
 * plain words. findMeant has to give exactly the expected titles in their order, findNear what is
 * only worth asking about, and isPlainlyMeant whether the words settle it.
 */
import { expect, test } from 'vitest'
import { state } from '#core/state'
import { findMeant, findNear, isPlainlyMeant } from '#memory/find-record'

/**
 * Commas part the titles, and the line breaks go with the blanks after them, so no title here may
 * hold a comma.
 */
const records =
  `Pranzo con Mario, Cena con Maria, Jantar com Ana, Jantar com Anabela, Kaffee mit Marta, Tee mit Martina, Anna, Yoga,
  Einkaufsliste, Boiler, Rechnung Strom November, Rechnung Wasser, Ricette di Natale, Casa nuova, Caso Rossi, Plombier, Plomb de pêche,
  Recipes, Receipts, Garden party, Partner contact, Kinderärztin Dr. Moll, Kindergeburtstag, Was nach Kroatien mit muss, Пицца: тесто, Olga, Boar hunt`
    .split(/,\s+/)
    .map((title) => ({ id: title, title }))

// The empty rows matter as much as the others: "Hanna" must not lead to "Anna", nor "the boarding
// pass" to "Boar hunt".
test.each([
  ['Mario', ['Pranzo con Mario']],
  ['the one with Maria', ['Cena con Maria']],
  ['Marta', ['Kaffee mit Marta']],
  ['o jantar da Ana', ['Jantar com Ana']],
  ['the yoga thing', ['Yoga']],
  ['Hanna', []],
  ['tea', []],
  ['the annual meeting', []],
  ['die Boilernotiz', ['Boiler']],
  ['Stromrechnung', ['Rechnung Strom November']],
  ['die Rechnungen', ['Rechnung Strom November', 'Rechnung Wasser']],
  ['la ricetta', ['Ricette di Natale']],
  ['la casetta', ['Casa nuova']],
  ['la note du plombier', ['Plombier']],
  ['receipt', ['Receipts']],
  ['the party thing', ['Garden party']],
  ['Kinderarzttermin', ['Kinderärztin Dr. Moll']],
  ['der Kroatienzettel', ['Was nach Kroatien mit muss']],
  ['заметка про пиццу', ['Пицца: тесто']],
  ['Ольга', ['Olga']],
  ['care home', []],
  ['the other thing', []],
  ['Wasserski', []],
  ['the boarding pass', []],
])('“%s” means %j', (name, titles) => {
  expect(findMeant(records, name).map(({ title }) => title)).toEqual(titles)
})

/**
 * Parted by semicolons, so these titles may hold commas.
 */
const called = (titles: string) => titles.split('; ').map((title) => ({ id: title, title }))

// The columns are the name, the titles that are there, those that are meant, and those that are
// near. Null in the last leaves findNear unchecked, while an empty list demands that it finds
// nothing.
test.each([
  // Each word counts, whatever comes first.
  ['der Müll', 'Mülltonne rausstellen; Frau Müller zurückrufen', ['Mülltonne rausstellen'], ['Mülltonne rausstellen']],
  [
    'das Kuchenrezept',
    'Apfelkuchen; Küchenmaße; Käsekuchen',
    ['Apfelkuchen', 'Käsekuchen'],
    ['Apfelkuchen', 'Käsekuchen'],
  ],
  ['the gift ideas for dad', "Dad presents; Dad's pills; Mum presents", ['Dad presents'], null],
  ['the dentist invoice', 'Dentist; Invoice of the garage', ['Dentist', 'Invoice of the garage'], null],
  ['call the accountant', 'The accountant; Call the bank', ['The accountant'], null],
  ['the plumber', 'Ring Dave about the boiler; Buy plum jam', ['Ring Dave about the boiler'], null],
  ['save 9,000 euros', 'Save 9 euros; Save 9000 euros', ['Save 9000 euros'], null],
  ['Dave', 'Pay the plumber; Ring Davina', ['Pay the plumber'], null],
  // What only resembles it is asked about.
  ["Theo's pharmacy thing", "Pick up Theo's inhaler; Parcel", [], ["Pick up Theo's inhaler"]],
  ['the weather', 'Lease; Bill', [], []],
])('“%s”, among %s', (name, titles, meant, near) => {
  // This fact links the two names in both directions: "the plumber" leads to the title with Dave,
  // and "Dave" to the one with the plumber. It replaces the facts for each row.
  state.facts = ['Dave is the plumber']
  const titlesOf = (found: readonly { title: string }[]) => found.map(({ title }) => title)
  expect(titlesOf(findMeant(called(titles), name))).toEqual(meant)
  if (near) expect(titlesOf(findNear(called(titles), name))).toEqual(near)
})

test('what is called by the word for its kind alone is that, and nothing that only begins like it', () => {
  // "Compra" is itself a word for a list, so it can't be dropped as one here, and "Comprobar"
  // shares only its beginning.
  const lists = ['Compra casa', 'Compra granja', 'Comprobar vallas'].map((title) => ({ id: title, title }))
  expect(findMeant(lists, 'la compra').map(({ title }) => title)).toEqual(['Compra casa', 'Compra granja'])
})

test.each([
  ['the vet thing', ['Take Mimi to the vet', 'Iron the vest'], true],
  ['rafa', ['Rafael Souza', 'Rafaela Lima'], false],
  ['the dentist', ['Dentist Ollie', 'Dentist Ruby'], false],
  ['haircut', ['Hair with Simone', "Simon's leaving do"], false],
])('“%s” among %j: the words alone decide: %s', (name, titles, isPlain) => {
  const there = titles.map((title) => ({ id: title, title }))
  // False stands for several that fit as well as for none: two dentists leave it open, and an
  // empty result is never plain.
  expect(isPlainlyMeant(findMeant(there, name), there, name)).toBe(isPlain)
})
