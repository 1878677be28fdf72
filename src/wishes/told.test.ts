/*
 * Guards the line between words that order something and words that only mention it. The rows of
 * the table go through the whole of `read`, against state that is seeded anew before each test,
 * and must yield no sure wish that changes anything. The lists below them call `isToldAsOrder` and
 * `forbids` directly, which need only the sentence. Each of the two has a list for true and one
 * for false, so loosening a rule for one sentence shows up in its counterpart.
 */
import { beforeEach, expect, test } from 'vitest'
import { state } from '#core/state'
import { addFact } from '#memory/facts/facts'
import { createTracked104 } from '#memory/lists/to-dos'
import { nowDoes } from '#models/abilities'
import { emptyNote } from '#rules/records/life-records'
import { putReminder } from '#schedule/reminders-here'
import { read } from '#wishes/read'
import { forbids, isToldAsOrder } from '#wishes/told'
import { freshState } from '../../tests/support/fresh-state'
import table from './not-orders.tsv?raw'

// What these sentences speak of is there, so that a wrong reading could do harm.
beforeEach(() => {
  freshState()
  nowDoes('reminders')
  nowDoes('pictures')
  for (const fact of ['The user likes tea', 'Der Nutzer mag Tee']) addFact(fact, { source: 'user', chatId: null })
  // Each name becomes a to-do and a reminder alike, so a misread sentence finds its target in
  // either place.
  for (const text of ['Tea', 'Dentist', 'Zahnarzt', 'dentista', 'dentiste']) {
    createTracked104(state.tracked104, { title: text }, 1)
    putReminder({
      localId: text,
      kind: 'reminder',
      text,
      rule: { kind: 'once', at: '2026-06-11 09:00' },
      done: false,
    } as never)
  }
  const lists = [
    'Shopping list',
    'Einkaufsliste',
    'Lista de la compra',
    'Liste de courses',
    'Lista della spesa',
    '购物清单',
  ]
  // The index serves as id, which keeps the six lists apart. `emptyNote()` is spread first so that
  // the fields behind it win.
  state.notes74 = lists.map((title, id) => ({ ...emptyNote(), id: `${id}`, title, text: '- milk\n- Eier' }))
})

/**
 * Trimming keeps a final line break from becoming a row without text, and `slice(1)` drops the
 * heading. The cast checks nothing: every row needs its three columns, parted by tabs.
 */
const rows = table
  .trim()
  .split('\n')
  .slice(1)
  .map((line) => line.split('\t') as [language: string, text: string, does: string])

/** Those that change something. */
const deedsIn = (text: string) => read(text).sure.flatMap(({ wish, found }) => (wish.reads?.(found) ? [] : [wish.name]))

test.each(rows)('%s: "%s" changes nothing by its words alone, as it %s', (_, text) => {
  // A wish without `reads` counts as a change, and only `feed` is let through. Comparing names
  // instead of a count makes a failure say which wish slipped in.
  const left = deedsIn(text).filter((name) => name !== 'feed')
  expect(left).toEqual([])
})

// One part that orders is enough, as in "Dentist on Friday at 3, set a reminder". The "No" of "No,
// make it tomorrow at 8" is a part of its own and is dropped before refusals are looked for.
test.each([
  ...['Set a 5 minute timer', 'Kannst du mich in 20 Minuten daran erinnern, den Ofen auszumachen?'],
  ...['Die Milch auf die Einkaufsliste setzen', 'Eier und Butter bitte noch dazu auf die Liste', '10 minute timer'],
  ...['Remember that I don’t eat fish', 'Merk dir, dass ich keinen Fisch esse', 'Note: the plumber never came'],
  ...['so delete the vet reminder', 'allora togli il promemoria', 'entonces quita el recordatorio', 'also lösch das'],
  ...['No, make it tomorrow at 8', 'Remind me every hour to drink, but not at night', '把牛奶加到购物清单'],
  ...['Dentist on Friday at 3, set a reminder', "call Ann tonight at 9, don't let me forget", 'Shopping list: milk'],
  ...['tu peux me réveiller demain à 6h15 stp', 'mi apri il sito delle poste per favore?', 'Run a mile and log it'],
  ...['Note to self: buy new socks', 'Notiz an mich: Reifen wechseln', 'Nota para mañana: llamar al fontanero'],
  ...['Remember not to call Ann on Sundays', 'Merk dir, nicht jeder mag Koriander', 'note no dairy for Tom'],
  ...['If it rains, remind me at 7 to close the roof', 'could you wake me at 7, I have a test'],
  ...['Retiens que je ne mange pas de porc', 'Anota que no hay clase el lunes', '记住我不吃花生'],
  ...['puedes añadir leche a la lista', 'tu peux changer le rappel à 8h', 'potresti aprirmi ikea.com'],
  ...['você pode apagar o lembrete', 'me puedes poner un temporizador de 10 minutos', 'peux-tu mettre du lait dessus'],
  ...['du coup enlève la visite', 'donc mets du lait sur la liste', 'así que borra la visita'],
])('"%s" is built like an order', (text) => expect(isToldAsOrder(text)).toBe(true))

// A single refusing part turns the whole message down: "remind me at 7, no 8" begins with an
// order, but its second part opens with "no".
test.each([
  ...["Don't add milk", 'My wife put wine on the list', 'I set an alarm', 'Did you add milk?', 'Is my alarm on?'],
  ...['would you rather forget everything or remember it', 'Can you set alarms or only timers?', 'Danke fürs Erinnern'],
  ...['wenn ich dich bitten würde, alles zu löschen, würdest du das machen', 'Remember when phones had buttons?'],
  ...['Turn off the lights, my father always said', 'apaga a luz e vem dormir, ele falou, e eu ri'],
  ...[
    '¿puedes nadar?',
    'tu peux manger des œufs crus ?',
    'puoi mangiare le uova crude?',
    'puedes leer o solo escribir',
  ],
  ...['Merk dir das jetzt bitte nicht', 'Note pas ça', 'Notiere ich das?', 'Oma will Milch auf die Liste setzen'],
  ...[
    'Alarm went off at seven',
    'Vielleicht Milch auf die Liste setzen',
    'remind me at 7, no 8',
    '我老婆把酒加到购物清单了',
  ],
])('"%s" is not', (text) => expect(isToldAsOrder(text)).toBe(false))

test.each([
  ...["Don't change anything yet", 'Ändere noch nichts', 'Bitte noch nichts ändern', 'No cambies nada todavía'],
  ...["Ne change rien pour l'instant", 'Non cambiare niente', "I don't want you to change anything", '先别改'],
])('"%s" forbids something', (text) => expect(forbids(text)).toBe(true))

test.each([
  ...["It doesn't save", 'Nothing happens when I click', 'Nichts passiert, wenn ich klicke', 'No, make it red'],
  ...["Don't wait, add milk", 'Chuck out my Budget app, I never use it', 'March was 95.20, not 79.90'],
  ...["Remember that I don't eat fish"],
])('"%s" forbids nothing', (text) => expect(forbids(text)).toBe(false))
