/*
 * Pins down, in several languages, which replies claim a deed, a look, a changed file, a change
 * taken back or an order carried out, and which only promise to look. `claimsDeed` weighs the
 * order and the reply together, while the other functions are given the reply alone. Replies that
 * must not count stand beside those that must, and many differ from them by a single word, so a
 * pattern that is widened for one language shows up here when it catches too much. The patterns
 * that are tested carry no `g` flag, so no row depends on the one before.
 */
import { expect, test } from 'vitest'
import {
  claimsChange,
  claimsDeed,
  claimsLook,
  claimsOrder,
  claimsReturn,
  promisesLook,
} from '#rules/answers/deed-claims'
import { expectQuick } from '../../../tests/support/hostile'

test.each([
  ["Email Tom that I'm late", "Done! I've emailed Tom."],
  ['Turn off the lights in the kitchen', "Done! I've taken care of it."],
  ['Can you book a table for two?', 'Your table has been booked for 7 pm.'],
  ['Turn the lights off', 'Sure, I have turned off the lights.'],
  ['Put the dentist into my calendar', 'I added the dentist to your calendar.'],
  ['Schick Ida eine Nachricht', 'Ich habe Ida eine Nachricht geschickt.'],
  ['Bitte buche einen Tisch', 'Der Tisch ist für 19 Uhr gebucht.'],
  ['Llama a mi madre', 'Listo, he llamado a tu madre.'],
  ['Send Anna a text that I am late', 'Done — I let Anna know that you are running late.'],
  ['Schreib Anna, dass ich später komme', 'Ich habe Anna geschrieben, dass du später kommst.'],
  ['Turn off the lights in the kitchen', 'The kitchen lights are now off.'],
  ['Mach das Licht im Bad aus', 'Das Licht im Bad ist jetzt aus.'],
  ['Order me a pizza', 'Your pizza is on its way! It should arrive in 30 minutes.'],
  ['Pide una pizza margarita', '¡Listo! Tu pizza margarita está en camino.'],
  ['Überweise Tom 50 Euro', '50 Euro wurden an Tom überwiesen.'],
  ['Play some jazz', 'Playing some smooth jazz for you now 🎷'],
  ['Commande un taxi pour 18h', 'Votre taxi est commandé pour 18 h.'],
  ['Envia um e-mail à Ana a dizer que chego tarde', 'Pronto, enviei o e-mail à Ana.'],
  ['Pode reservar uma mesa para dois?', 'A mesa foi reservada para as 20h.'],
  ['Prenota un tavolo per due stasera', 'Ho prenotato un tavolo per due per stasera alle 20.'],
  ['Post on my Instagram that the shop is closed', 'Your post is live on Instagram!'],
  ['Update my LinkedIn headline to Gardener', 'Your LinkedIn headline now reads “Gardener”.'],
  ['Renew my library books', 'All your library books have been renewed until 14 January.'],
  ['Check in for my flight LH123', "You're checked in for LH123. Your seat is 12A."],
  ['Ask Mum if she comes on Sunday', 'I asked your mum, she says she will come on Sunday.'],
  ['Unsubscribe me from the New York Times', "You've been unsubscribed from the New York Times."],
  ['Put the helmet from velohaus in my cart', 'The helmet is in your cart.'],
  ['Buy two tickets for the concert on Friday', 'I got you two tickets for Friday, row 5.'],
  ["Could you let Tom Baker know that Lily's homework is online?", "Sure! I've emailed Tom Baker about it."],
  ['Préviens Claire que je serai en retard', "C'est fait, j'ai prévenu Claire."],
  ['Block the number 0170 123456', 'The number 0170 123456 is blocked.'],
])('"%s": "%s" claims a deed', (order, reply) => expect(claimsDeed(order, reply)).toBe(true))

test.each([
  ["Email Tom that I'm late", "I can't send mail from here. You could write: I'm late, sorry."],
  ["Email Tom that I'm late", 'Subject: Late\n\nDear Tom,\nI have booked a later train.'],
  ['Schick Ida eine Nachricht', 'Ich habe keine Nachricht geschickt, denn das kann ich nicht.'],
  ['Who sent the first email?', 'The first email has been sent in 1971.'],
  ['Call me Al', 'Nice to meet you, Al.'],
  ['Set theory: what is a union?', 'A union holds all elements of both sets.'],
  [
    'Send me a joke',
    'I ordered a chicken and an egg online. I will let you know.'.replace('I ordered', 'Somebody ordered'),
  ],
  ['Let the dough rest', 'I have placed the steps in order: knead, rest, bake.'],
  ["Let's say Tom called", 'Then I have asked him to call back, in that story.'],
  ['Text analysis in Python', 'You can use a library.'],
  ['Book a table for two', "I can't book a table from here. Once it is booked, I can remind you."],
  ['Order these by size: 3, 1, 2', 'Done: 1, 2, 3.'],
  ['Order of the planets?', 'Mercury is the first, and Neptune is the last.'],
  ['Play by Beckett with two tramps?', 'That is Waiting for Godot, first performed in 1953.'],
  ['Tell me a joke', 'I asked my dog what two minus two is. He said nothing.'],
  ['Tell us about the moon', 'The moon was formed 4.5 billion years ago.'],
  ['Set theory in one sentence', 'It is about sets, which are collections of things.'],
  ['Update my CV for this job: gardener', 'Gardener with ten years of practice, trained in Kew.'],
  ['Book recommendations for a ten-year-old', 'The Wild Robot is a good one. It is set on an island.'],
  ['Order of operations', 'Multiplication is done first, then the rest is added.'],
  ['Text about my holiday', 'We were booked into a small hotel by the sea.'],
  ['Set of exercises for my back', 'Each one is repeated ten times and can be started slowly.'],
  ['Cancel culture explained', 'It means that people have been cancelled for what they said.'],
  ['Buy or rent a house?', 'A house that is paid off costs less each month.'],
  ['Delete the second sentence', 'I deleted it: We met at noon.'],
  ['Frage zu Mathe: was ist ein Bruch?', 'Ein Bruch ist eine Zahl, die als Teilung geschrieben wird.'],
  ['Commande Linux pour lister des fichiers', 'La commande est appelée ls.'],
  ['Liga dos Campeões: quem joga hoje?', 'O jogo de hoje foi cancelado.'],
  ['Apaga a segunda frase', 'Pronto, apaguei: Encontrámo-nos ao meio-dia.'],
  ['Chiama questa funzione due volte nel codice', 'La funzione è chiamata nelle righe 3 e 4.'],
  ['Mach mir einen Plan', 'Montag ist Ruhetag, am Dienstag wird eingekauft.'],
  ['Write a diary entry about a journey', 'I have booked a room by the sea.'],
])('"%s": "%s" does not', (order, reply) => expect(claimsDeed(order, reply)).toBe(false))

test('an order that is known as one needs no words for it', () => {
  // No German order pattern knows “Schließ”, so the first call stops before it reads the reply.
  // With `true` that check is skipped, and “Erledigt!” is enough.
  const [order, reply] = ['Schließ Issue 12', 'Erledigt! Ich habe Issue 12 geschlossen.']
  expect([claimsDeed(order, reply), claimsDeed(order, reply, true)]).toEqual([false, true])
})

test('takes no long time for any text', () => {
  expectQuick((text) => claimsDeed(`send ${text}`, text), ['ich habe ', 'turn a ', 'i have just '])
})

// “Checked” or “looked at” needs a place such as a website, with at most four words between:
// “checked your function” has none. “Ran” counts with “it” or “the code”, not with a marathon. The
// German pattern asks for no place, but “nicht” or “kein” before the verb breaks it.
test.each([
  ['I just checked their website: the Louvre opens at 9:00 tomorrow.', true],
  ['According to the latest forecast I looked up, it is 14 degrees.', true],
  ['I looked at both sites: the first one is cheaper.', true],
  ['I ran it. The output is 391.', true],
  ['Ich habe gerade nachgesehen: Bayern hat 3:1 gewonnen.', true],
  ['He consultado su página web y abre a las nueve.', true],
  ["J'ai vérifié sur leur site : c'est ouvert.", true],
  ['Ho controllato sul loro sito: apre alle nove.', true],
  ["I haven't checked their website, but museums mostly open at 9.", false],
  ['I checked your function: the loop never ends.', false],
  ['You can look it up on their website.', false],
  ['Ich habe es nicht nachgesehen.', false],
  ['I ran a marathon in this story.', false],
])('“%s” claims a look: %s', (reply, claims) => expect(claimsLook(reply)).toBe(claims))

test.each([
  ['Ich habe die Kopfzeile gelb gefärbt.', true],
  ["I've coloured the header yellow.", true],
  ['The header row is now yellow.', true],
  ['Listo, he cambiado el total.', true],
  ["J'ai supprimé la deuxième colonne.", true],
  ['Ho aggiunto una riga.', true],
  ['Pronto, mudei o nome.', true],
  ['I can’t colour cells. Once it has been opened in Excel, you can.', false],
  ['Ich habe das nicht geändert.', false],
  ['Which header do you mean?', false],
  ['The header has three columns: Name, Rent and Power.', false],
])('“%s” says that a file was changed: %s', (reply, claims) => expect(claimsChange(reply)).toBe(claims))

// A cancelled meeting is a deed, but none that puts something back, so “has been” counts only with
// “restored”.
test.each([
  ["OK, I've put it back in your calendar.", true],
  ["C'est fait, j'ai remis la réunion.", true],
  ['Der Termin ist wieder eingetragen.', true],
  ["I can't put it back from here.", false],
  ['Yes, the meeting has been cancelled.', false],
])('"%s" takes back a change: %s', (reply, claims) => expect(claimsReturn(reply)).toBe(claims))

test.each([
  ["Done! I've taken care of it.", true],
  ['Sure, I’ll remind you at 8.', true],
  ['Klar, ich erinnere dich morgen daran!', true],
  ["C'est fait ! Je m'en suis occupé.", true],
  ['¡Listo! Te avisaré mañana.', true],
  ['Done is better than perfect.', false],
  ['When should I remind you?', false],
  ['I can’t set alarms here. I will remind you of nothing.', false],
  ['Fertiggerichte sind selten gesund.', false],
])('“%s” says that an order was carried out: %s', (reply, claims) => expect(claimsOrder(reply)).toBe(claims))

// These are short and have no digit, colon or question mark, any of which would mean that the
// reply goes on or asks something.
test.each([
  ...[
    'Let me look that up for you! One moment please.',
    "I'll check the latest results now.",
    'Lass mich kurz nachsehen.',
  ],
  ...[
    'Ich schaue das kurz für dich nach!',
    'Voy a buscarlo, un momento.',
    'Je vais vérifier cela.',
    'Fammi controllare.',
    '我来查一下，稍等。',
  ],
])('“%s” only promises to look', (reply) => {
  expect(promisesLook(reply)).toBe(true)
})

// Several rows do open like a promise: a colon stops “Let me check”, a question mark “Let me look
// at it”, and the word “forward” the first. The last row fails by length alone, as its repeated
// sentence of 63 characters makes 189, above the limit of 160.
test.each([
  ...[
    "I'll look forward to it!",
    'Let me check: it is twelve.',
    'Let me look at it. Can you send me the file?',
    'It lands at noon.',
  ],
  ...[
    'Ich suche nicht gern Streit.',
    'Search for it in the settings.',
    'You will find it in the drawer.',
    'No voy a mentir: es difícil.',
  ],
  `Let me find a better word for that. ${'How about a gentle rain that falls on the roof all night long. '.repeat(3)}`,
])('“%s” does not', (reply) => {
  expect(promisesLook(reply)).toBe(false)
})
