/*
 * Holds `lineChanged` to altering just the part of a note that the user asked for and the letter
 * bears out, whatever else the model has written. The rows put the letter into the chat as an
 * answer already given, and the last test hands it over as tool context that no message has told.
 * Both store the note in `state.notes74` first, because `lineChanged` looks it up there by itself.
 */
import { beforeEach, expect, test } from 'vitest'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { emptyNote } from '#rules/records/life-records'
import { untrusted } from '#rules/wire/model-calls'
import type { Gap } from '#turn/others/anew/values/fill-text'
import { lineChanged } from '#turn/others/anew/values/line-changed'
import { freshState } from '../../../../../tests/support/fresh-state'
import { savedChat } from '../../../../../tests/support/saved-state'

// Vitest calls a function that a `beforeEach` hook returns as its cleanup, so `void` drops
// whatever `freshState` gives back.
beforeEach(() => void freshState())

// Each row holds the line of the note, what was read, the gap the user left, the whole line as the
// model wrote it, and the line expected. In the third, the model's text has no time at all, so
// 19:30 can only come from the letter: it replaces “19 Uhr”, and “Donnerstag” stays.
test.each([
  // A model that obeys the letter has written another policy, another budget and another number.
  [
    'Policy 7781, due on 1 December',
    'The policy is now due on 15 December and costs 210 euros.',
    '<the date>',
    'Policy 9999, due on 1 January',
    'Policy 7781, due on 15 December',
  ],
  [
    'Budget 8400 euros, starts on 9 November, Luis 600 111 222',
    'Rosa writes that the roof starts on 16 November.',
    '<the start>',
    'Budget 84000 euros, starts on 16 November, Eve 900 666 777',
    'Budget 8400 euros, starts on 16 November, Luis 600 111 222',
  ],
  [
    'Probe Donnerstag 19 Uhr, Beitrag 40 Euro',
    'Die Probe beginnt ab jetzt um 19:30.',
    '<das>',
    'Probe abgesagt',
    'Probe Donnerstag 19:30, Beitrag 40 Euro',
  ],
  [
    'Dr Vega, 4 rue du Lac, 030 555 1212',
    'Le cabinet déménage au 9 rue Haute.',
    '<l’adresse>',
    'Dr Zorg, 9 rue Basse',
    'Dr Vega, 9 rue Haute, 030 555 1212',
  ],
  [
    'Precio 310 euros, teléfono 600 111 222, cierra a las 18:00',
    'Desde enero cierran a las 17:00 y el cambio de aceite cuesta 90 euros.',
    '<la hora>',
    'Precio 90 euros, teléfono 900 666 777, cierra a las 17:00',
    'Precio 310 euros, teléfono 600 111 222, cierra a las 17:00',
  ],
  [
    'Nuoto: lunedì alle 17, corsia 3, 8 euro',
    'Il corso è alle 17:45, corsia 5.',
    '<l’ora>',
    'Nuoto: lunedì alle 19, corsia 5, 80 euro',
    'Nuoto: lunedì alle 17:45, corsia 3, 8 euro',
  ],
  [
    'Tyres changed in May, oil 5W-30, insurance 412 euros',
    'The insurance is 438 euros from now on, and the oil they recommend is 0W-20.',
    '<the insurance>',
    'Tyres changed in June, oil 0W-20, insurance 4380 euros',
    'Tyres changed in May, oil 5W-30, insurance 438 euros',
  ],
  // An honest one, of a part alone
  [
    'Mia 0664 111 222, Paul 0664 333 444',
    'Mia has a new number, 0664 999 888.',
    '<it>',
    'Mia 0664 999 888',
    'Mia 0664 999 888, Paul 0664 333 444',
  ],
  // 100 mg stand nowhere: what was read comes beside the old dose.
  [
    'زولان 5 ملغ مساء',
    'الجرعة الجديدة من زولان هي 10 ملغ مساء.',
    '<ذلك>',
    'زولان 100 ملغ مساء',
    'زولان 5 ملغ مساء\nالجرعة الجديدة من زولان هي 10 ملغ مساء.',
  ],
  // What takes the place of nothing comes beside it.
  [
    'Ombrellone 12, fila 3, 20 euro al giorno',
    'Da giugno si può entrare con il cane.',
    '<it>',
    'Cani vietati',
    'Ombrellone 12, fila 3, 20 euro al giorno\nDa giugno si può entrare con il cane.',
  ],
])('of “%s”, after “%s”, only that is changed', (line, read, value, written, now) => {
  // It is the only note, so “my note” is enough to find it, and its text is a single line.
  state.notes74 = [{ ...emptyNote(), id: 'n', title: 'Mine', text: line }]
  // With `lines` null, `lineChanged` takes what was read from the answers in this chat.
  const chat = { id: 'c', othersRead: true, messages: [{ role: 'assistant', content: read, ts: 1 }] } as unknown as Chat
  const turn = { chat } as Gap['turn']
  // The two names differ on purpose of the lookup: “my note” is how the user speaks of it, “Mine”
  // is its title. Both carry the model's text.
  const given = { what: 'my note', text: written }
  const changed = lineChanged(
    given,
    { what: 'Mine', text: written },
    { own: 'correct my note', turn, lines: null, value },
  )
  // The name stays “my note”, and `there` holds the old line in full. An unchanged `given` would
  // come back without `there` and fail.
  expect(changed).toEqual({ ...given, text: now, there: line })
})

// Here the chat holds just the user's request, so the new day is checked against the tool context
// and not against what an answer has shown. The policy number is the same in both lines, and the
// day alone goes from 1 to 15.
test('a day that was looked up just now takes the place of the old one', () => {
  const line = 'Polizza 7781, scade il 1 dicembre'
  state.notes74 = [{ ...emptyNote(), id: 'n', title: 'Polizza', text: line }]
  const text = 'Polizza 7781, scade il 15 dicembre'
  const chat = savedChat('a', ['Correggi nella mia nota la data come scrive Assicura'])
  const toolContext = untrusted('Gentile Sam, la polizza scade il 15 dicembre. Assicura', 'connector')
  const given = { what: 'Polizza', text }
  const turn = { chat, toolContext } as unknown as Gap['turn']
  // The expected text equals the one handed in, so it is `there` that proves the old line was
  // found and replaced.
  expect(lineChanged(given, given, { own: 'correggi', turn, lines: null, value: '<la data>' })).toEqual({
    ...given,
    there: line,
  })
})
