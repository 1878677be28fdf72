/*
 * Checks what a report may add about an order where the site itself hardly says it. The rows of
 * the question before sending are matched against the wish and against the site's own words, and
 * what is wished for but not yet said remains, joined by “ · ”. Two smaller helpers work on the
 * site's lines: one leaves out mere thanks, the other finds lines that say more of a thing than
 * its name. All three are plain functions without shared state, so each table row stands by
 * itself.
 */
import { expect, test } from 'vitest'
import { orderedIn, toldMoreOf, withoutThanks } from '#browser/task/what-was-ordered'

// Each row has the wish, the rows of the question, what the site said and what is told; an empty
// text means that nothing is added. In the bid, “41.000” and “41000” are one number once the
// separator is gone, while “38.000 kr.” was not wished for and stays out. Among the seats “5F” is
// told without being wished for, because it has the form of “4A” and “4B”. For the eye test the
// site has already said “synstest”, and the rest is contact data.
test.each([
  [
    'Bestell Ibuprofen 400 vor, 20 Tabletten, für Jonas Kern',
    ['Arzneimittel: Ibuprofen 400', 'Packung: 20 Tabletten 5,45 €', 'Ihr Name: Jonas Kern'],
    'Ihre Vorbestellung ist eingegangen.',
    'Ibuprofen 400 · 20 Tabletten 5,45 €',
  ],
  [
    'Termin für einen neuen Personalausweis am 12. Januar um 10 Uhr',
    ['Personalausweis beantragen, Dienstag, 12. Januar, 10:00 Uhr, Zimmer 3', '☐ Fotos vor Ort'],
    'Ihr Termin am Dienstag, 12. Januar um 10:00 Uhr ist gebucht.',
    'Personalausweis beantragen',
  ],
  ['Book an hour on 9 January', ['9 January · One hour, 9 €', 'Whole year, 320 €'], 'See you.', '9 January · One hour'],
  // “None” alone says nothing.
  ['A flight for two, no insurance', ['◉ Insurance: None'], 'See you.', 'Insurance: None'],
  ['Give my hour back', ['Yellow: this hour is yours. A touch turns it over.'], 'Done.', ''],
  ['Order me the long coat', ['Rain coat, £95 · Long coat, £120', 'Short coat, £80'], 'On Friday.', 'Long coat, £120'],
  ['Order red wine and wine glasses', ['Red wine £9 · Wine glasses £7'], 'OK', 'Red wine £9 · Wine glasses £7'],
  [
    'Byd 41.000 kr. på Falk såmaskine',
    ['Falk såmaskine', 'Højeste bud: 38.000 kr.', 'Dit bud: 41000'],
    'Auktionen slutter torsdag.',
    'Falk såmaskine · 41000',
  ],
  ['Give CHF 50 to the choir', ['Last gift: CHF 20', 'Choir'], 'See you.', 'Choir'],
  ['Order a jar of honey', ['A jar of honey, 12 €', '◉ Each month'], 'On its way.', 'A jar of honey · Each month'],
  // The button beside one day may belong to the form of another one.
  ['Book Saturday 9 January', ['Saturday 9 January', 'day: 2027-01-17'], 'OK', 'Saturday 9 January · 2027-01-17'],
  // Whatever else lies in the basket was sent as well.
  ['Order soup and jam', ['Your basket · Soup 1 · Jam 1 · Lobster 1'], 'On their way.', 'Soup 1 · Jam 1 · Lobster 1'],
  [
    'Book Saturday at 11:20',
    ['Saturday 16 January', '11:20', 'Time', '11:20 has just filled up, so we have moved you to 16:20.'],
    'Your number is 9032.',
    'Saturday 16 January · 11:20 has just filled up, so we have moved you to 16:20.',
  ],
  ['Book seats 4A and 4B', ['Row 2', '4A', '4B', '5F'], 'We have your wish.', '4A · 4B · 5F'],
  [
    'Bestill synstest 14. januar kl. 10.30. Kari Lunde, 912 34 567, kari@lunde.example',
    ['Synstest hos Grünerløkka', 'Kari Lunde, 912 34 567, kari@lunde.example', 'Mobil: 912 34 567'],
    'Du har time til synstest.',
    '',
  ],
  [
    'Zarezerwuj rząd 6, miejsca 7 i 8, 17 stycznia',
    ['Rząd 6, miejsce 8', 'Rząd 6, miejsce 7; Rząd 6, miejsce 8'],
    'Do zobaczenia!',
    'Rząd 6, miejsce 7 · Rząd 6, miejsce 8',
  ],
  [
    'Book the 9:15 ferry to Aegina. Tom Reed, +44 7700 900123, tom@reed.example',
    ['Ονοματεπώνυμο: Tom Reed', 'Phone (day): +44 7700 900123', 'Piraeus – Aegina, 09:15'],
    'Your seats are kept.',
    'Piraeus – Aegina · 09:15',
  ],
  [
    'Objednej kontrolu komína na čtvrtek',
    ['Služba: Kontrola a čištění komínu (850 Kč)', '☑ 8–10 h'],
    'Děkujeme.',
    'Kontrola a čištění komínu (850 Kč)',
  ],
  [
    'Offer 60 € for the cheapest pram in Leeds',
    ['Falco City, asking price 65 €, Ann in Leeds', 'Your offer: 60 €'],
    'Ann has three days to answer.',
    'Falco City · Ann in Leeds · 60 €',
  ],
  ['End my subscription, please', ['◉ No thanks, end my subscription'], 'Goodbye.', 'end my subscription'],
  ['Join on Thursday', ['12 € each', 'Thursday', 'Monday', 'Courses'], 'See you.', 'Thursday · Monday'],
  [
    'Cancel my visit',
    ['Cancel your visit? · We move it to 21 January instead, at 8:00. That costs 30 €.'],
    'Done!',
    'Cancel your visit? · We move it to 21 January instead, at 8:00. That costs 30 €.',
  ],
  ['Réserve le gîte', ['Ces nuits coûtent maintenant 560 €. Rien n’est encore réservé.'], 'Le 12 février.', ''],
  ['Reserve the flat on 12 May', ['12 May', 'We reserve nothing before you say so.'], 'See you.', '12 May'],
  [
    'Prenota un tavolo per 2 venerdì alle 20',
    ['Venerdì 8 gennaio, 2 persone'],
    'A venerdì 8 gennaio, tavolo per 2.',
    '',
  ],
])('of “%s” its question had %j. To “%s” the report adds “%s”', (wish, rows, said, what) => {
  // The first line only asks, and the rows follow as “- ” items, as in a real question. With
  // “Order” as the label no row counts as answered: “Cancel your visit?” comes back without the
  // label behind it.
  expect(orderedIn({ question: ['Shall I?', ...rows].join('\n- '), label: 'Order' }, [said], wish)).toBe(what)
})

// The label decides. “OK” answers the row that ends in a question mark, and “Cancel appointment”,
// which has no figure, is then left out. “Send” answers nothing, so both rows are told.
test.each([
  ['OK', 'Shall the appointment stay? OK'],
  ['Send', 'Shall the appointment stay? · Cancel appointment'],
])('“%s” as the answer to a question is told as “%s”', (label, told) => {
  // Both rows share “appointment” with the wish and the site's line about Tuesday has none of it,
  // so the label alone makes the difference.
  const question = 'Shall I?\n- Shall the appointment stay?\n- Cancel appointment'
  expect(orderedIn({ question, label }, ['See you on Tuesday.'], 'Cancel my appointment')).toBe(told)
})

// Thanks go only where another line is left: “Thank you” by itself comes back. “Thank you, Ann”
// stays as well, since the whole line has to be thanks.
test.each([
  [['Vielen Dank!', 'Ihr Termin ist gebucht.'], ['Ihr Termin ist gebucht.']],
  [['Thank you'], ['Thank you']],
  [
    ['Waiting list', 'Thank you, Ann'],
    ['Waiting list', 'Thank you, Ann'],
  ],
])('of %j is told %j', (lines, told) => {
  expect(withoutThanks(lines)).toEqual(told)
})

// A line says more if it contains a wished thing and isn't just that thing. “Time is money.”
// contains “Time”, but nobody wished for that, and “Falco” only repeats the name.
test.each([
  ['Book Saturday at 11:20', ['Time', '11:20'], ['11:20 is full, so you come at 16:20.'], true],
  ['Order the Falco skis', ['Falco'], ['Falco is sold out: you get the Lepre.'], true],
  ['Order the Falco skis', ['Falco', 'Skis'], ['Each order joins our club.', 'Falco'], false],
  ['Book Saturday at 11:20', ['Time', '11:20'], ['Time is money.'], false],
])('of “%s” at %j the line %j says more: %s', (wish, things, said, isMore) => {
  expect(toldMoreOf(things, said, wish)).toEqual(isMore ? said : [])
})
