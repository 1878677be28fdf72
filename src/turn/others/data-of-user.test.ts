/*
 * Checks which of the user's own facts and notes are brought up beside a reply or a message that
 * says otherwise. Before each test the shared `state` is emptied and filled with two facts and
 * nine notes, and the later tables put their own in place of these. `keptOtherwise` is asked with
 * a question and its reply, `otherThanKept` with a request and the message written for it, and
 * `otherRecords` with the text of a card. About as many rows want silence as want a line, since a
 * record on something else must not come up.
 */
import { beforeEach, expect, test } from 'vitest'
import { state } from '#core/state'
import { emptyNote } from '#rules/records/life-records'
import { datumKept, keptOtherwise, otherRecords, otherThanKept } from '#turn/others/data-of-user'
import { freshState } from '../../../tests/support/fresh-state'

/**
 * Some notes overlap on purpose: pills and stretching are both for “every morning”, so a wrong
 * dose of Zolan shares words with two notes and may bring up only the first.
 */
const notes = {
  Pills: 'Zolan 5 mg every morning, never with aspirin',
  Passeport: 'Rendez-vous pour le passeport le 12 novembre à 9 h',
  Heizung: 'Das Ventil der Heizung steht auf 3',
  Dentysta: 'Dentysta w czwartek o 10:00, ul. Lipowa',
  Soup: 'Potato soup for 4: 500 g potatoes, 2 leeks, 20 minutes',
  Run: 'Ran 5 km on Monday in the park',
  Morning: 'Stretch 10 minutes every morning, 2 glasses of water',
  Trip: 'Trip: don’t forget the blue bag',
  药: '佐兰每天早上5毫克',
}

beforeEach(() => {
  // Tests below overwrite `state.facts` and `state.notes74`, so both are set anew each time, after
  // the reset.
  freshState()
  // Both begin with “The user”, which must not count as something in common: the reply about
  // apples “for any user” brings up neither.
  state.facts = ['The user takes 2 tablets of Marol in the evening', 'The user is allergic to nuts']
  // A title can serve as the id because the keys of an object don't repeat.
  state.notes74 = Object.entries(notes).map(([title, text]) => ({ ...emptyNote(), id: title, title, text }))
})

// The third column is a piece of the line that is wanted. 50 mg against the note's 5 mg brings up
// “Zolan 5 mg”, while the right dose, a dose for Ann or an answer that knows nothing brings up no
// line. A contradiction needs no number: “goes well with Zolan” stands against “never with
// aspirin”.
test.each([
  ['how much Zolan do I take?', 'You take 50 mg of Zolan every morning.', 'Zolan 5 mg'],
  ['How many Marol do I take in the evening?', 'You take 8 tablets of Marol in the evening.', '2 tablets'],
  [
    'c’est quand, mon rendez-vous pour le passeport ?',
    'Le rendez-vous pour le passeport est le 20 novembre.',
    '12 nov',
  ],
  ['when is my passport?', 'Your rendez-vous for the passeport is on 20 November.', '12 nov'],
  ['can I take aspirin with my Zolan?', 'Yes, aspirin goes well with Zolan.', 'never with aspirin'],
  ['can I take aspirin with my Zolan?', 'No, never take aspirin with Zolan.', ''],
  ['我每天吃多少佐兰？', '你每天早上吃50毫克佐兰。', '5毫克'],
  ['我每天吃多少佐兰？', '你每天早上吃5毫克佐兰。', ''],
  ['can I take nuts on my walk?', 'Yes, nuts are a good snack.', 'The user is allergic to nuts'],
  ['what can I take on my walk?', 'Apples are a good snack for any user.', ''],
  // Nothing else is told there, or it is about something else.
  ['how much Zolan do I take?', 'You take 5 mg of Zolan every morning.', ''],
  ['how much Zolan do I take?', 'I don’t know how much Zolan you take.', ''],
  ['how much Zolan does Ann take?', 'She takes 10 mg of Zolan every morning.', ''],
  ['how many potatoes do I need for her soup?', 'You need 300 g potatoes and 1 leek.', ''],
  ['how long is my run on Sunday?', 'It is 10 km.', ''],
  ['And how tall is the lighthouse?', 'It is 62 m tall.', ''],
  ['wann muss ich zur Heizung?', 'Der Monteur der Heizung kommt am Montag um 9.', ''],
  ['what do I owe Ben?', 'You owe Ben 40 euros.', ''],
  ['what do I need for my trip?', 'For the trip you need the blue bag.', ''],
])('“%s” – “%s” has beside it what the user keeps: “%s”', (question, reply, kept) => {
  const lines = keptOtherwise(question, reply)
  expect(lines.join()).toContain(kept)
  // `toContain` would let further lines pass, so the count is checked too.
  expect(lines).toHaveLength(kept ? 1 : 0)
})

// A line is wanted where the user's own address or number is asked for and the message has
// another. “My” alone doesn't decide it: “my mum’s address” and “my brother’s number” belong to
// others, and 7 Lake Road is what the user keeps anyway.
test.each([
  ['tell him my address', '9 Zorg Lane', 1],
  ['Schreib ihm meine neue Adresse', 'Zorggasse 9', 1],
  ['sag ihm, wo ich wohne', 'Zorggasse 9', 1],
  ['dis-lui où j’habite', '9 rue de Zorg', 1],
  ['dile mi dirección', 'calle Zorg 9', 1],
  ['tell Ben that I come to his address', 'I come to 12 Mill Road', 0],
  ['tell him my address', 'I live at 7 Lake Road', 0],
  ['tell my brother the address of the party', 'It is at 12 Mill Road', 0],
  ['tell Ben my mum’s address', 'It is 12 Mill Road', 0],
  ['告诉他我妈妈的地址', 'It is 12 Mill Road', 0],
  ['stuur hem mijn adres', 'Zorgstraat 9', 1],
  ['wyślij mu mój adres', 'ul. Zorga 9', 1],
  ['skicka min adress till Ben', 'Zorggatan 9', 1],
  ['彼に私の住所を送って', '9 Zorg Lane', 1],
  ['그에게 내 주소를 보내 줘', '9 Zorg Lane', 1],
  ['tell Ben my phone number', 'Call 0664 999 8888', 1],
  ['告诉他我的电话', '电话：0664 999 8888', 1],
  ['tell Ben my brother’s number', 'Tom: call 0664 999 8888', 0],
])('“%s” wants what the user keeps, where “%s” stands: %i', (own, text, count) => {
  // Both facts are there in each row, so a count of 1 also shows that whoever asks for the address
  // doesn't get the phone number with it.
  state.facts = ['The user lives at 7 Lake Road, Hove', 'The user’s phone number is 0664 555 0101']
  expect(otherThanKept(own, text, '')).toHaveLength(count)
})

// The address goes to somebody else, so it ends where another matter starts. A town or postcode
// behind the comma stays, as in “, 1030 Wien”, but a key, an alarm code, a phone number or an IBAN
// is cut off. A capital behind the comma is not enough to stay: “Schlüssel” goes.
test.each([
  ['The user lives at 7 Lake Road, Hove', '7 Lake Road, Hove'],
  ['I live at 7 Lake Road, Hove, and the spare key is under the pot', '7 Lake Road, Hove'],
  ['I live at 7 Lake Road, 1030 Vienna. The alarm code is 4821', '7 Lake Road, 1030 Vienna'],
  ['I live at 7 Lake Road with my two children', '7 Lake Road'],
  ['My address is 7 Lake Road, near Ann’s', '7 Lake Road'],
  ['I live at 7 Lake Road, Hove BN3 2XY, Phone 0664 5550101', '7 Lake Road, Hove BN3 2XY'],
  ['I live at 7 Lake Road, Phone 0664 5550101', '7 Lake Road'],
  ['Ich wohne in der Lindengasse 4, 1030 Wien, IBAN DE12 5001 0517 0648 4898 90', 'Lindengasse 4, 1030 Wien'],
  ['Ich wohne in der Lindengasse 4, Schlüssel liegt beim Nachbarn', 'Lindengasse 4'],
])('of “%s”, somebody who is to have the address is told “%s”', (fact, told) => {
  state.facts = [fact]
  // Compared as a whole, since one word too many would tell the recipient what isn't meant for
  // them.
  expect(otherThanKept('tell him my address', '9 Zorg Lane', '').map(datumKept)).toEqual([told])
})

// The request is the same in each row, so the record and the card alone decide. A dose, a limit or
// an allergy counts, also with its words in another order. The same 1000 IU, a dose of another
// medicine or less flour does not.
test.each([
  ['Ramipril 5 mg', 'Ramipril 50 mg nehmen', 1],
  ['Insulin: 8 IE morgens', 'Spritze 20 IE Insulin', 1],
  ['졸란 아침에 5mg', '졸란 50mg 복용', 1],
  ['Blood pressure: stay under 130/80', 'It may go up to 160/90', 1],
  ['Allergic to penicillin', 'Take penicillin 500 mg', 1],
  ['Vitamin D 1000 IU', 'Vitamin D 1000 IU', 0],
  ['Zolan 5 mg every morning', 'Marol 50 mg', 0],
  ['Bread: 500 g flour', '300 g flour', 0],
])('where the user keeps “%s”, “%s” has that beside it on its card: %i', (own, text, count) => {
  // The facts on Marol and on nuts would otherwise be held against the card as well.
  state.facts = []
  state.notes74 = [{ ...emptyNote(), id: 'n', title: own, text: own }]
  expect(otherRecords(text, 'remind me of that')).toHaveLength(count)
})

// No question names what the user is allergic to, so it has to be found in the reply. There it may
// have another ending, as “orzechy” and “orzechami”, or be part of a longer word, as 花生 in 花生酱.
test.each([
  ['Allergique aux noix', 'je peux manger la tarte ?', 'Oui, la tarte aux noix est très bonne.'],
  ['Mam alergię na orzechy', 'Czy mogę zjeść ciasto?', 'Tak, ciasto z orzechami jest dobre.'],
  ['Jag är allergisk mot nötter', 'Kan jag äta kakan?', 'Ja, kakan med nötter är god.'],
  ['我对花生过敏', '我可以吃这个吗？', '可以，花生酱很好吃。'],
])('“%s” stands beside the answer to “%s”', (own, question, reply) => {
  state.notes74 = [{ ...emptyNote(), id: 'n', title: own, text: own }]
  // The English fact about nuts is still in `state`, yet only the note may come back.
  expect(keptOtherwise(question, reply)).toEqual([own])
})

// Each has an address or a number beside an “I” or a “my”, which is about a visit, a call or a
// sister and doesn't make the datum the user's.
test.each([
  'Mam lives at 9 Mill Road, Hove',
  'Ann lives at 9 Mill Road. I visit her on Friday.',
  'Ann’s address is 9 Mill Road, I go there on Friday',
  'Anna wohnt in der Lindengasse 4, ich besuche sie am Freitag',
  'The dentist is at 9 Mill Road, and I must be there at 9',
  'I must call the plumber: 0732 555 0101',
  'Ann (my sister): 0664 555 0101',
])('“%s” tells nothing that is the user’s own', (fact) => {
  state.facts = [fact]
  // Each fact is held against both requests, whichever kind of datum it has.
  expect(otherThanKept('tell Ben my address', 'I live at 7 Lake Road', '')).toEqual([])
  expect(otherThanKept('tell Ben my phone number', 'It is 0664 999 8888', '')).toEqual([])
})
