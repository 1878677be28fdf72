import { expect, test } from 'vitest'
import { latestTongue, tongueOf } from '#rules/language/languages'
import { secretsIn } from '#rules/safety/told-secrets'
import { said, says } from '#wishes/said'
import { expectQuick } from '../../tests/support/hostile'

const article = 'The council met on Tuesday about the bridge, which costs 12 million euros. '.repeat(1000)

test('what is wanted with a long paste stands at its end, and each piece where it was written', () => {
  const message = `${article}\n\nTranslate this, please`
  const { text, pieces } = said(message)
  expect(says(message, 'words')).toBe(true)
  expect(pieces.filter((piece) => text.slice(piece.start, piece.end) !== piece.text)).toEqual([])
})

test('whatever is pasted keeps nobody waiting', () => {
  expectQuick(
    (text) => [said(text), secretsIn(text)],
    ['The council met on Tuesday. It costs 12 euros. ', 'ab ', 'The safe door is 4 1 ', 'one '],
  )
})

test.each([
  ['les mails que j’ai reçus il y a deux jours', true],
  ['il y a longtemps', true],
  ['Qu’est-ce qu’il y a dans mon agenda jeudi ?', false],
  ['Il y a encore des places ?', false],
])('“%s” speaks of what is past: %s', (text, isPast) => {
  expect(says(text, 'past')).toBe(isPast)
})

test.each([
  ['Apunta q el libro hay que devolverlo', 'Apunta q'],
  ['recuerda q soy alérgico', 'recuerda q'],
  ['note q Léa vient à midi', 'note q'],
  ['mets le sur la liste', 'mets le'],
  ['mets le lait sur la liste', 'mets'],
])('“%s” begins as on a phone', (text, order) => expect(said(text).pieces[0]!.text).toBe(order))

test('“Résume” with its accents is no English word, and “café” in an English sentence changes nothing', () => {
  expect(says('Résume https://lakes.example/ice', 'read')).toBe(true)
  expect(says('Remind me of the café', 'remind')).toBe(true)
})

test.each([
  ['schrift größer', 'de'],
  ['Kalender verbinden', 'de'],
  ['texte plus grand', 'fr'],
  ['supprimer image', 'fr'],
  ['modo oscuro', 'es'],
  ['crear factura', 'es'],
  ['nuova chat', 'it'],
  ['ruotala a destra', 'it'],
  ['cancellala', 'it'],
  ['hazla cuadrada', 'es'],
  ['recadre-la', 'fr'],
  ['apaga o site da padaria', 'pt'],
  ['ler resposta', 'pt'],
  ['archive mode', 'en'],
  ['größer', 'de'],
  ['agenda', 'en'],
  ['final', 'en'],
  ['Note: piano lesson', 'en'],
  ['vanilla cola', 'en'],
  ['piano solo', 'en'],
  ['plus size dress', 'en'],
  ['naïve question', 'en'],
])('the short order “%s” tells its language: %s', (text, tongue) => expect(tongueOf(text)).toBe(tongue))

test.each([
  ['apaga todas as conversas', 'pt'],
  ['lies laut vor', 'de'],
  ['andere stimme', 'de'],
  ['neuer chat', 'de'],
  ['nuevo chat', 'es'],
  ['nouvelle discussion', 'fr'],
  ['nuova chat', 'it'],
  ['archive mode', 'en'],
  ['piano solo', 'en'],
  ['agenda', 'en'],
  ['buy pasta', 'en'],
  ['tell Sandra', 'en'],
  ['took em', 'en'],
])('behind a question in English, “%s” is in %s', (text, tongue) => {
  const messages = ['How long should tea steep?', text].map((content) => ({ role: 'user', content }))
  expect(latestTongue(messages)).toBe(tongue)
})

test.each([
  ['Me avisa daqui a 40 minutos pra tirar o bolo do forno', 'pronto, tirei', 'pt'],
  ['Me avisa daqui a 40 minutos pra tirar o bolo do forno', 'pronto, ho finito', 'it'],
])('“%s” and then “%s” is in %s', (before, text, tongue) => {
  const messages = [before, text].map((content) => ({ role: 'user', content }))
  expect(latestTongue(messages)).toBe(tongue)
})

test.each(['vacíala', 'vide-la', 'svuotalo', 'limpiala por favor'])('“%s” empties what is there', (text) =>
  expect(says(text, 'wipe')).toBe(true),
)

test.each(['chiudi i cancelli', 'il cancello è aperto'])('“%s” speaks of a gate, and cancels nothing', (text) =>
  expect(says(text, 'take', 'no', 'quit')).toBe(false),
)

test('where Spanish knows each word too, Portuguese stays what it is', () => {
  expect(says('Apaga a lista de compras', 'take')).toBe(true)
  expect(says('apaga el recordatorio', 'finish')).toBe(true)
})

test('what stands on the buttons “Undo” and “Try again” is understood in the chat, in each language', () => {
  const labels = { ...import.meta.glob('/src/{kit,builder}/says/*.json', { eager: true, import: 'default' }) }
  const unread = Object.entries(labels as Record<string, Record<string, string>>).flatMap(
    ([path, { undo, tryAgain }]) => [
      ...(undo && !says(undo, 'undo') ? [`${path}: ${undo}`] : []),
      ...(tryAgain && !says(tryAgain, 'retry') ? [`${path}: ${tryAgain}`] : []),
    ],
  )
  expect(Object.keys(labels).length).toBeGreaterThan(10)
  expect(unread).toEqual([])
})
