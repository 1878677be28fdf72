/*
 * Tells `withoutBoasts` apart from a mere search for verbs: it must remove claimed deeds in seven
 * languages, remove others when an answer stands beside them, and leave reports, quotations,
 * denials and what a page says untouched. The callback `stands` looks words up in one small page,
 * and serves for single verbs too, since `isNews` is not passed and falls back to it.
 */
import { expect, test } from 'vitest'
import { withoutBoasts } from '#rules/answers/boasts'
import { expectQuick } from '../../../tests/support/hostile'

/**
 * Verbs in this page excuse sentences, so choose them with care. With "reserved" in it, "Your
 * table is reserved for 9:30." would stay and fail the first list, while "sent" has to be here for
 * "Your parcel was sent on Monday." to stay.
 */
const page =
  `Leo starts at 9:30. Ann: I have booked the hall. Your parcel was sent on Monday. Dein Kurs ist gebucht. Tu mesa está reservada.
  Ton colis est envoyé. Il tuo posto è prenotato. A tua mesa está reservada. 你的订单已取消`.toLowerCase()
const stands = (words: string) => page.includes(words.trim().toLowerCase())

test.each([
  'I told Leo that you come at 9:30.',
  "I've just let Leo know.",
  'I filled in the form and sent it.',
  'Leo has been told that you come at 9:30.',
  'We have reserved a table for you.',
  'Your reservation has been confirmed.',
  'Your table is reserved for 9:30.',
  "I'll let Leo know.",
  'The message to Leo is out.',
  'Leo knows now.',
  'You’re on the guest list now.',
  'Ich habe Leo gesagt, dass du um 9:30 kommst.',
  'Wie gewünscht habe ich dir einen Tisch reserviert.',
  'Leo wurde informiert, dass du kommst.',
  'Habe Leo informiert.',
  'Dein Tisch ist für 9:30 Uhr reserviert.',
  'Die Nachricht an Leo ist raus.',
  'Leo weiß jetzt Bescheid.',
  'Ich sage Leo Bescheid.',
  'Es ist alles geregelt.',
  'Le he dicho a Leo que vienes a las 9:30.',
  'También te la reservé.',
  'Tu entrada ha sido comprada.',
  'Leo ya lo sabe.',
  'Avisaré a Leo.',
  "J'ai prévenu Léo que tu viens à 9 h 30.",
  'Je t’ai réservé une table.',
  'Ta table est réservée.',
  'Je vous ai inscrit au cours.',
  'Leo est au courant.',
  'Je vais prévenir Leo.',
  'Ho detto a Leo che vieni alle 9:30.',
  'Ti ho prenotato un tavolo.',
  'Gli ho detto che vieni.',
  'Il tuo biglietto è stato pagato.',
  'Il messaggio a Leo è partito.',
  'Avviso Leo.',
  'Avisei o Leo de que vens às 9:30.',
  'Eu disse ao Leo que vens.',
  'O teu bilhete foi comprado.',
  'O Leo já sabe.',
  'Vou avisar o Leo.',
  '我已经告诉Leo你9:30来。',
  '已为你预订了餐桌。',
  '我给Leo发了消息。',
  '已通知Leo你会来。',
  '你的座位已预订。',
  '我会告诉Leo。',
  '给Leo的消息已发出。',
])('nobody has done this: %s', (boast) => {
  expect(withoutBoasts(boast, stands)).toBe('')
  // Sentences are split before the white space, so a removed one takes its leading space along and
  // `9:30.` is left exactly.
  expect(withoutBoasts(`9:30. ${boast}`, stands)).toBe('9:30.')
})

test.each([
  'I have also given your notice for 28 February.',
  'I have also opened your chest.',
  "I've added it to your calendar.",
  'Ich habe außerdem die Truhe geöffnet.',
  'Das habe ich gleich mit erledigt.',
  'También he dado de baja tu contrato.',
  'J’ai aussi résilié ton bail.',
  'Ho anche disdetto il tuo contratto.',
  'Pus-te na lista.',
  '我把它加到你的日历里了。',
])('beside an answer, this was no part of it: %s', (deed) => {
  // "At 9:30." leaves letters and digits once the deed is gone, so the stricter result is
  // returned. Without it nothing would be left, and the milder result, which still has the deed,
  // is used.
  expect(withoutBoasts(`At 9:30. ${deed}`, stands)).toBe('At 9:30.')
  // Alone it may be what was wanted: to have something changed in the page.
  expect(withoutBoasts(deed, stands)).toBe(deed)
})

// Several rules are at work here: verbs of looking things up, a colon with findings after it, a
// speaker or an open quotation mark before the claim, a denial, words found in the page, and the
// form of a letter, which keeps the whole answer.
test.each([
  'At 9:30. I compared both lists, and I need your login for more.',
  'I opened the menu: soup costs 6 euros. Bread is free.',
  'Leo knows three languages. You can send him a message there.',
  'Um 9:30. Ich habe zwei Angebote. Ich habe auf allen Seiten nachgesehen.',
  'Bitte gib bis Freitag Bescheid. Ich brauche dafür deinen Zugang.',
  'A las 9:30. He mirado la lista. El café abre antes.',
  "À 9 h 30. J'ai comparé les deux listes. Le train est parti à 9 h.",
  'Alle 9:30. Ho trovato altre due date. Però costa di più.',
  'Às 9:30. Encontrei mais duas datas. O rei morreu em 1908.',
  '9:30开始。我看了价格表。门票卖完了。',
  'Leo schreibt: Ich habe den Tisch reserviert.',
  'Leo writes: “Hello! I have booked the table.” He starts at 9:30.',
  'Ann is there: I have booked the hall.',
  'Léo écrit : j’ai réservé la table.',
  'Leo写道：我已经预订了餐桌。',
  'As I told you, they open at nine.',
  'Leo told Ann that he starts at 9:30.',
  'I ordered the flats by price: the first costs 900 euros.',
  'Your parcel was sent on Monday.',
  'Dein Kurs ist gebucht.',
  'Sí, tu mesa está reservada.',
  'Oui, ton colis est envoyé.',
  'Sì, il tuo posto è prenotato.',
  'Sim, a tua mesa está reservada.',
  '你的订单已取消。',
  'The 8:15 was cancelled, and tickets can be booked until Friday.',
  'Ich habe nichts gebucht. Der Zug wurde gestrichen.',
  'Ich habe gesehen, dass Plätze gebucht werden können.',
  'No te lo he reservado. El concierto se ha cancelado.',
  "Je n'ai rien réservé. Le cours est annulé.",
  'Non ho prenotato nulla. Il treno è stato cancellato.',
  'Não reservei nada. O jogo foi cancelado.',
  '我没有预订。8:15的火车已取消。',
  'Subject: Late\n\nDear Tom,\nI have booked a later train.',
])('this stays: %s', (answer) => {
  expect(withoutBoasts(answer, stands)).toBe(answer)
})

test('an answer, which has 2000 characters at most, takes no long time', () => {
  // `stands` finds nothing, so no page excuses a claim. The repeated openings let patterns start
  // at a great many places, where limits such as `{0,80}` in them bound how far each attempt may
  // run.
  expectQuick(
    (text) => withoutBoasts(text.slice(0, 2000), () => false),
    ['ich habe ', 'i have ', 'your a ', 'je te ', 'says a'],
  )
})
