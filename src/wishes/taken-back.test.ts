/*
 * Checks that `changeToUndo` picks the right position in a list of earlier requests, from shared
 * word stems or, without any, from which end the message points to.
 */
import { expect, test } from 'vitest'
import { changeToUndo } from '#wishes/taken-back'

/**
 * Requests stand oldest first, so of these three 0 is the first and 2 the last.
 */
const english = ['Make the header green', 'Open on Sundays too', 'Add our phone number 910 000 000']
const spanish = ['Pon la cabecera en verde', 'Añade el domingo de 10 a 14', 'Añade nuestro teléfono']
const german = ['Mach die Kopfzeile grün', 'Auch sonntags offen', 'Füg unsere Telefonnummer hinzu']

// "Undo that" shares no stem with a request, so all counts tie at 0 and the last index, 2, wins.
// "First version" ties as well, but its `initial` mark takes index 0.
test.each([
  ['undo that', english, 2],
  ['Undo the last change', english, 2],
  ['I liked it better the way it was', english, 2],
  ['go back to the version before the phone number', english, 2],
  ['Go back to how it was before Sundays', english, 1],
  ['take the green header back', english, 0],
  ['go back to the first version', english, 0],
  ['undo the start button', [...english, 'Add a start button', 'Make it larger'], 3],
  ["I didn't mean that, please undo it", ['I mean the button, not the line', ...english], 3],
  ['vuelve a la versión anterior', spanish, 2],
  ['Vuelve a la versión de antes del domingo', spanish, 1],
  ['vuelve al original', spanish, 0],
  ['Mach das rückgängig', german, 2],
  ['Mach das bitte wieder rückgängig', ['Mach es wieder grün', ...german], 3],
  ['Geh zurück zur Version vor der Telefonnummer', german, 2],
  ['Zurück zur ersten Version', german, 0],
])('“%s” takes back the change that it means', (message, requests, at) => {
  expect(changeToUndo(message, requests)).toBe(at)
})
