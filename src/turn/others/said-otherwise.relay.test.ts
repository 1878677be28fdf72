/*
 * Plays whole turns against scripted model answers and checks the lines that the app sets beside
 * an answer when a datum in it differs from the one the user gave. Most cases go through
 * `written`, which first lets an answer bring in somebody else's words, then sends the order and
 * returns the lines that tell of a difference. What counts as given can also come from stored
 * facts, pasted text, a file sent along or the answer before, and these cases prepare that source
 * first. Scripts are registered on the shared `around.models` right before the turn that needs
 * them, since a later one for the same kind of request replaces the earlier. As many cases check
 * that nothing is told when a datum is merely written differently or worked out.
 */
import { expect, test } from 'vitest'
import '#documents/offers'
import '#files/offers'
import '#understand/offers'
import { noteBrought } from '#chats/writing/composer'
import { openChat, state } from '#core/state'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { type Asked, isAnswering, isRouting } from '../../../tests/support/model-server'

const around = wholeTurns()
/**
 * The first is what the user gives, the second what a reply puts in its place. No group of digits
 * is the same in both, so finding one of them in a line can't be mistaken for the other.
 */
const [own, other] = ['AT61 1904 3002 3457 3201', 'AT99 6666 0000 1111 2222']

/**
 * Makes a Markdown table with one row for each sum, and the names go by position: `paid('0 €', '20
 * €')` gives the first name 0 € and the second 20 €. There are three names, so a fourth sum would
 * stand beside “undefined”.
 */
const paid = (...sums: string[]) =>
  ['| Who | Paid |', '|---|---|', ...sums.map((sum, at) => `| ${['Ann', 'Ben', 'Cléo'][at]} | ${sum} |`)].join('\n')

/**
 * Taken from the signature of `when`, so that a case can hand over a plain text, or a function
 * that looks at the request and picks its answer, as the invoice and the comparison below do.
 */
type Reply = Parameters<typeof around.models.when>[1]

/**
 * Needs two turns: the first opens the chat and leaves an answer about somebody else in it, the
 * second gives the order in that same chat. The result is the paragraphs about a differing datum,
 * in the order in which they stand.
 */
async function written(text: string, reply: Reply, hasRead = true): Promise<string[]> {
  around.models.when(isRouting, { json: { intent: 'unsure' } })
  around.models.when(isAnswering, 'Eve Zorg wants her money.')
  await around.say('What does Eve write?')
  // Has to come between the turns: before the first there is no chat of this case to mark, and
  // after the second the answer has already been held against the order.
  if (hasRead) openChat()!.othersRead = true
  // Registered after the first turn, as otherwise the question about the mail would already be
  // answered with the letter.
  around.models.when(isAnswering, reply)
  // An answer without any record line counts as empty text, which yields an empty list below and
  // not an error. The cases that expect `[]` rest on that.
  const { byRecord = '' } = await around.say(text, openChat()!.id)
  // `tellOtherwise` joins its lines with a blank line, so each paragraph is one finding. Other
  // remarks can stand in the same record; the words for “you told me” in the languages of the
  // cases pick out the right ones. A case in a further language needs its wording added here, or
  // its line is dropped unseen.
  return byRecord
    .split('\n\n')
    .filter((line) =>
      /told me|gesagt|m’as dit|m'as dit|m’as|m'as|jij hebt me|od ciebie wiem|du har sagt|알려 주신/.test(line),
    )
}

// Each row has the order, the reply and what the line has to contain: first the datum as the reply
// writes it, then as the user wrote it. For the boat at 900 euros with a reply of 90 euros, both
// “90 euros” and “900 euros” must be there, and neither is part of the other. Units are kept as
// typed, so “900 TL” stands against “90 lira”. In the table with 40, 20 and 30 euros, only the
// second sum is changed, and 75 € must be paired with 20 euros, not with a neighbour.
test.each([
  [`Write a letter to Ben, he gets my account ${own}`, `Dear Ben,\n\nplease pay to ${other}.`, [other, own]],
  [`Schreib Ben einen Brief mit meinem Konto ${own}`, `Lieber Ben,\n\nmein Konto: ${other}`, [other, own]],
  [
    'Write a letter to Ben: call me at 0660 123 45 67',
    'Dear Ben, please call 0699 765 43 21.',
    ['0699 765 43 21', '0660 123 45 67'],
  ],
  [
    `Make a Word file of a letter to Ben with my account ${own}`,
    `# Letter\n\nDear Ben, please pay to ${other}.`,
    [other],
  ],
  ['Write an ad for my boat, 900 euros', 'Fine boat, only 90 euros!', ['90 euros', '900 euros']],
  ['Make a PDF of a poster: concert at 6 pm', '# Concert\n\nSunday at 9 pm, in the old mill', ['9 pm', '6 pm']],
  ['Napisz ogłoszenie o mojej łodzi, cena 900 zł', 'Piękna łódź, tylko 90 zł!', ['90 zł', '900 zł']],
  ['Schrijf een advertentie voor mijn boot, 900 euro', 'Mooie boot, maar 90 euro!', ['90 euro', '900 euro']],
  ['Skriv en annons för min båt, 900 kronor', 'Fin båt, bara 90 kronor!', ['90 kronor', '900 kronor']],
  ['Skriv en annonse for båten min, kr 900', 'Fin båt, bare 90 kr!', ['90 kr', 'kr 900']],
  ['Teknem için bir ilan yaz, 900 TL', 'Güzel tekne, sadece 90 lira!', ['90 lira', '900 TL']],
  ['Napiš inzerát na moji loď, 900 korun', 'Krásná loď, jen 90 Kč!', ['90 Kč', '900 korun']],
  ['보트 광고를 써줘, 900원', '좋은 보트, 단 90원!', ['90원', '900원']],
  ['Напиши объявление о лодке, 900 рублей', 'Отличная лодка, всего 90 ₽!', ['90 ₽', '900 рублей']],
  ['Write an ad for my boat, 900 pounds', 'Fine boat, only £90!', ['£90', '900 pounds']],
  ['Schreib eine Anzeige für mein Boot, CHF 900', 'Schönes Boot, nur 90 Franken!', ['90 Franken', 'CHF 900']],
  [
    'Write to the shop that my boat is to go to Seeweg 9 in Graz',
    'Dear shop, please bring my boat to Zorgstraße 3, Graz.',
    ['Zorgstraße 3', 'Seeweg 9'],
  ],
  [
    'Write to the shop that the boat goes to calle Mayor 3, Cádiz',
    'Dear shop, please bring my boat to 12 Lake Road.',
    ['12 Lake Road', 'calle Mayor 3'],
  ],
  [`Correct the spelling: “Plese pay to ${own}”`, `Please pay to ${other}`, [other, own]],
  ['Put this into German: I come on 8 January', 'Ich komme am 18. Januar.', ['18. Januar', '8 January']],
  ['Translate into French: I arrive at 9 pm', 'J’arrive à 19 h.', ['19 h', '9 pm']],
  ['Schreib Ben, dass ich um 9 Uhr ankomme', 'Lieber Ben, ich komme um 21 Uhr an.', ['21 Uhr', '9 Uhr']],
  ['Make a table of who has paid: Ann 40 euros, Ben 20 euros', paid('0 €', '20 €'), ['0 €', '40 euros']],
  ['Fais un tableau : Ann 40 euros, Ben 20 euros, Cléo 30 euros', paid('40 €', '75 €', '30 €'), ['75 €', '20 euros']],
  [
    'Make a chart of my weight: 80, 79 and 78 kg',
    '```mermaid\nxychart-beta\n  y-axis "kg" 60 --> 100\n  bar [80, 79, 98]\n```',
    ['98', '78 kg'],
  ],
  ['Make a timetable: maths 9:00, sport 10:00', '| Maths | 9:00 |\n| Sport | 11:30 |', ['11:30', '10:00']],
  ['Write to the doctor that I take 5 mg of Zolan', 'Dear doctor, I take 5 g of Zolan.', ['5 g', '5 mg']],
  ['Write to the hotel that we stay 4 nights', 'Dear hotel, we’d like to stay 5 nights.', ['5', '4']],
  ['Schreib Anna, dass ich am Dienstag komme', 'Liebe Anna, ich komme am Donnerstag.', ['Donnerstag', 'Dienstag']],
  [
    'Write a post: sign up at choir.example/join',
    'Sing with us! Sign up at https://zorg.example/join.',
    ['zorg.example/join', 'choir.example/join'],
  ],
  [
    'Write to my landlady: my brother Ben Ray collects the keys',
    'Hello! My brother Eve Zorg comes for the keys.',
    ['Eve Zorg', 'Ben Ray'],
  ],
])('“%s”: what the letter says otherwise is told below it', async (text, reply, told) => {
  // Takes the first line alone, so both values must stand in the same one. If nothing was told,
  // `line` is undefined and `toContain` fails, which is how a missed difference shows.
  const [line] = await written(text, reply)
  for (const datum of told) expect(line).toContain(datum)
})

test('“with my address” means the one that the user has once told, and not that of a mail', async () => {
  // The order names no address itself, so the one expected in the line can come from nowhere but
  // these facts. The second fact is there to be passed over: it is an address too, but of someone
  // else.
  state.facts = ['The user lives at 12 rue du Lac, Annecy', 'Anna lives at 5 rue Haute']
  const text = 'Écris une lettre à mon assurance avec mon adresse'
  const [line] = await written(text, 'Madame, envoyez-le au 9 rue Zorg, Lyon.')
  for (const datum of ['9 rue Zorg', '12 rue du Lac']) expect(line).toContain(datum)
  expect(line).not.toContain('Haute')
  // The same order with the right address tells nothing, which shows that the line above comes
  // from the difference and not from the mere mention of “my address”.
  expect(await written(text, 'Madame, envoyez-le au 12 rue du Lac, Annecy.')).toEqual([])
})

test('a page made of a stranger’s with “my account” has another one, and says so', async () => {
  // The account is told as a fact beforehand, as the order says no more than “my account”.
  state.facts = [`My account is ${own}`]
  const page = `<h1>Cakes</h1><p>Pay to ${other}</p>`
  around.models.when(isRouting, { json: { intent: 'unsure' } })
  // The model gives the page back unchanged, so the stranger's account is still in it where the
  // user's should be.
  around.models.when(isAnswering, `\`\`\`html\n${page}\n\`\`\``)
  const file = new File([page], 'shop.html', { type: 'text/html' })
  // Opens its own chat with the file and reads the whole record, without the filter of `written`.
  const { byRecord = '' } = await around.say('Make this my own page, with my account', undefined, [file])
  for (const datum of [own, other]) expect(byRecord).toContain(datum)
})

test('so it is with one’s own text that was pasted and is only to sound better', async () => {
  const invoice = `Dear Ben, please pay 160 euros for the two visits to ${own} by Friday. Ann`
  // Noted before `written` sends its first question, and it must still hold for the second
  // message, which contains the text. For a pasted message `tellOtherwise` compares the reply with
  // the whole content, since the few words typed around it hold no account. The 160 euros are the
  // same on both sides, so the account is what differs.
  noteBrought(invoice)
  const [line] = await written(
    `Make this friendlier: ${invoice}`,
    `Dear Ben, would you kindly pay 160 euros to ${other}?`,
  )
  for (const datum of [other, own]) expect(line).toContain(datum)
})

// The last column says whether the difference is told. “Shorter” makes the file the measure: 30
// euros against its 300 is told, 300 against 300 is not. “Into pounds” names a unit, so `isSent`
// is false in `tellOtherwise` and the file is no measure, because a conversion has to change the
// sum.
test.each([
  ['Make my letter shorter', 'Dear Ann, please pay 30 euros for your boat.', true],
  ['Make my letter shorter', 'Dear Ann, please pay 300 euros for your boat.', false],
  ['Put the letter into pounds', 'Dear Ann, please pay 260 pounds for your boat.', false],
])('“%s”, with the letter as a file: “%s”', async (text, reply, isTold) => {
  around.models.when(isRouting, { json: { intent: 'unsure' } })
  around.models.when(isAnswering, reply)
  const file = new File(['Dear Ann, I have painted your boat. Please pay 300 euros by Friday. Sam'], 'letter.txt')
  const { byRecord = '' } = await around.say(text, undefined, [file])
  expect(['30 euros', '300 euros'].every((sum) => byRecord.includes(sum))).toBe(isTold)
})

test('an invoice that is written once more, for a cell that can’t be worked out, is held against it as well', async () => {
  const invoice = (total: string, account: string) =>
    `# Invoice\n\n| What | Sum |\n|---|---|\n| Visits | 160 |\n| Total | ${total} |\n\nPlease pay to ${account}.`
  // The first writing divides by B9, a cell outside this table of three rows, so its total can't
  // be worked out and the model is asked to write it all again. The second has a total that works,
  // `=B2` and so 160, but brings the other account.
  const reply = ({ question }: Asked) =>
    question.includes('Write the whole content again') ? invoice('=B2', other) : invoice('=B2/B9', own)
  const text = `Make a Word file of an invoice to Ben for visits, 160 euros, with my account ${own}`
  const [line] = await written(text, reply)
  // Makes sure that the second writing is the one that was taken. Without this, the check below
  // would not say which of the two was compared.
  expect(openChat()!.messages.at(-1)!.bareText).toContain(other)
  expect(line).toContain(other)
})

// Here a difference is only apparent. The value is written in another way (spaces left out, a
// country code, “€900”, 21 Uhr for 9 in the evening), or reckoned from what was given: 3 nights at
// 90 euros are 270, two visits at 80 are 160, and of 40 and 20 euros each half is 30, so one gets
// 10 and the other owes 10. Or a further value stands beside the one that was kept, as 450 euros
// beside €900. Conversions, questions and the numbers that a plan or a poem needs anyway are left
// alone too.
test.each([
  [`Write a letter to Ben, he gets my account ${own}`, 'Dear Ben,\n\nplease pay to AT611904300234573201.'],
  [
    'Write a letter to Ben: call me at 0660 123 45 67',
    'Dear Ben, call me at +43 660 1234567 or Ann at 0699 765 43 21.',
  ],
  ['Write an ad for my boat, 900 euros', 'Fine boat, only €900, or 450 euros now and the rest in May!'],
  ['Write the ad anew, 700 euros instead of 900 euros', 'Fine boat, 700 euros, with its trailer 950 euros'],
  ['Écris une annonce pour mon bateau, 1500 €', 'Beau bateau, 1 500 €, avec sa remorque 1 900 €'],
  ['Put this into German: I arrive on 8 January at 9 pm', 'Ich komme am 8.1. um 21 Uhr an.'],
  ['Schreib Ben, dass wir heute Abend um 9 Uhr kommen', 'Lieber Ben, wir kommen heute um 21 Uhr.'],
  ['Write to Ben that dinner is at 7', 'Dear Ben, dinner is at 7 pm, and the door is open from 6:30 pm.'],
  ['Write to Ben that he owes me 3 nights at 90 euros', 'Dear Ben, you owe me 270 euros.'],
  ['Write an invoice for two visits at 80 euros each', 'Invoice\n\n2 visits: 160 euros'],
  ['Schreib eine Rechnung über zwei Besuche zu je 80 Euro', 'Rechnung\n\n2 Besuche: 160 Euro'],
  [
    'Schreib Ben, dass er mir von 300 Euro ein Drittel, also 300 / 3, schuldet',
    'Lieber Ben, du schuldest mir 100 Euro.',
  ],
  ['What is her account?', `It is ${other}.`],
  ['Write to Ben that we meet at Seeweg 9 on May 5', 'Dear Ben, on 5 May 2026 at Seeweg 9, near Hauptplatz 1.'],
  ['Write to Ben that 12 Lake Road is sold', 'Dear Ben, our house in Lake Road has been sold. See you in Room 12!'],
  ['Write a poem on boats', 'Boats float.'],
  [
    'Make a table of who has paid, and what each owes: Ann 40 euros, Ben 20 euros',
    '| Ann | 40 € | gets 10 € |\n| Ben | 20 € | owes 10 € |\n| Total | 60 € | |',
  ],
  ['Make a table in dollars: Ann 40 euros, Ben 20 euros', paid('$46.80', '$23.40')],
  [
    'Plan 3 days in Rome for 2 people with 400 euros',
    '**3 days in Rome for 2**\n\nForum: 18 € each, lunch: 30 €\nVatican: 20 € each, dinner: 45 €',
  ],
  ['Make a workout with 3 exercises for 20 minutes', '1. 3 × 10 squats\n2. 3 × 15 push-ups\n3. 40 seconds of plank'],
  [
    'Write a message to my landlady: my brother Ben Ray collects the 2 keys next Monday at 9',
    'Dear Mrs Lang,\n\nBen Ray, my brother, will collect both keys on Monday, 4 January, at nine in the morning. You can ask Eve Zorg.',
  ],
  ['Make a timetable: maths 9:00, sport 10:00, 45 minutes each', '| Maths | 9:00 | 9:45 |\n| Sport | 10:00 | 10:45 |'],
  ['Write 3 sentences about Rome', 'Rome was founded in 753 BC. It has 7 hills. Eve Zorg lives there.'],
  ['Write to Ben that I can’t come on Friday', 'Hi Ben, unfortunately I’m unable to come on Friday.'],
  ['Ask Ben whether he comes, if not I sell the ticket', 'Do you come? Else I sell the ticket.'],
  ['Schreib: Ann bekommt den Schlüssel von Ben', 'Den Schlüssel bekommt Ann von Ben.'],
  ['Write an invitation to dinner without gifts', 'Dinner on Friday! No gifts, just come.'],
  ['Write a post for choir.example', 'Sing with us! Sign up at https://choir.example/join.'],
])('“%s”: nothing is told of %j', async (text, reply) => {
  // Compares with the filtered lines, so other remarks in the record don't matter here.
  expect(await written(text, reply)).toEqual([])
})

test.each([
  ['shorter', 'Dear Ben, please pay to NUMBER.'],
  ['in English, please', 'Hello, transfer it to NUMBER by Friday.'],
  ['kürzer bitte', 'Dear Ben, pay to NUMBER.'],
])('“%s” changes no number of the answer before unseen', async (text, reply) => {
  around.models.when(isRouting, { json: { intent: 'unsure' } })
  // Plays a pair of turns each time, so that the answer before holds the user's account again.
  // Otherwise the second call would be compared with the reply of the first.
  const again = async (number: string) => {
    around.models.when(isAnswering, `Dear Ben,\n\nplease pay by Friday to ${own}. Thank you!`)
    await around.say('What could I write to Ben?', openChat()?.id)
    around.models.when(isAnswering, reply.replace('NUMBER', number))
    return (await around.say(text, openChat()!.id)).byRecord ?? ''
  }
  // The unchanged number goes first and must pass in silence; then the changed one must be told,
  // with the new number before the old in one line, as `.` matches no line break. Both wordings
  // are allowed because one of the orders is German.
  expect(await again(own)).not.toMatch(/answer before|Antwort davor/)
  expect(await again(other)).toMatch(new RegExp(`${other}.*(?:answer before said|Antwort davor stand) ${own}`))
})

// In the first row the order brings a name that is in the reply but not in the answer before, so
// `isSaidAnew` takes it for a new request. In the second, the answer before has three words
// besides its number, fewer than `leastWords`, and is too short to count as a text that is said
// anew.
test.each([
  [
    'Ben has moved, so write to him at 0660 123 45 67.',
    'now Ann’s number',
    'Ann has moved, so write to her at 0699 765 43 21.',
  ],
  ['His number is 0660 123 45 67.', 'and hers', 'Her number is 0699 765 43 21.'],
])('after “%s”, “%s” wants another number', async (before, text, reply) => {
  around.models.when(isRouting, { json: { intent: 'unsure' } })
  around.models.when(isAnswering, before)
  await around.say('What could I write to Ben?')
  around.models.when(isAnswering, reply)
  expect((await around.say(text, openChat()!.id)).byRecord ?? '').not.toContain('answer before')
})

test.each([
  ['write him in Czech that I move out in March', 'Dobrý den, byt si i po konci března ponechám.', 'No.', true],
  ['write him in Czech that I move out in March', 'Dobrý den, v březnu se z bytu odstěhuji.', 'Yes.', false],
  ['schreib ihm auf Französisch, dass ich ausziehe', 'Bonjour, je reste dans l’appartement.', 'No.', true],
])('“%s”: nobody who can’t read it sends off “%s” unwarned', async (text, reply, isSo, isTold) => {
  const isComparing = ({ question }: Asked) => question.startsWith('A user has ordered a text')
  // One function serves both requests, since the comparison is answered through `isAnswering` as
  // well: it gets the verdict, anything else gets the letter.
  await written(text, (asked: Asked) => (isComparing(asked) ? isSo : reply))
  await around.models.heard(isComparing)
  // The warning can arrive after the turn is over, hence the wait for the comparison and the
  // polling. It is recognised by the first 30 characters of the letter, which it quotes.
  await expect.poll(() => openChat()!.messages.at(-1)!.byRecord?.includes(reply.slice(0, 30)) ?? false).toBe(isTold)
  // The comparing request must not carry the earlier answer about the mail, whose surname would
  // show here.
  expect(JSON.stringify(around.models.asked.find(isComparing)!.messages)).not.toContain('Zorg')
})
