import { expect, test } from 'vitest'
import { findMeant } from '#memory/find-record'

const records =
  `Pranzo con Mario, Cena con Maria, Jantar com Ana, Jantar com Anabela, Kaffee mit Marta, Tee mit Martina, Anna, Yoga,
  Einkaufsliste, Boiler, Rechnung Strom November, Rechnung Wasser, Ricette di Natale, Casa nuova, Caso Rossi, Plombier, Plomb de pêche,
  Recipes, Receipts, Garden party, Partner contact, Kinderärztin Dr. Moll, Kindergeburtstag, Was nach Kroatien mit muss, Пицца: тесто, Olga, Boar hunt`
    .split(/,\s+/)
    .map((title) => ({ id: title, title }))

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
