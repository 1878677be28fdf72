/*
 * Tests how facts about the user are learnt from messages: which ones a mocked model is asked
 * about, what of its answer is kept, and what stays owed when it fails. Replies are queued on the
 * mock, extract runs extractFacts while the fake clock moves on, and the checks read the prompt,
 * state.facts or state.pendingFacts87. An empty reply counts as a failure, but “[]” is a good
 * answer with nothing in it. docPaste85 is tested at the end without a model.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { newChat } from '#chats/new-chat'
import { quietWork } from '#core/in-quiet'
import { late } from '#core/late'
import { session, state } from '#core/state'
import { addFact } from '#memory/facts/facts'
import { clearMemory } from '#memory/facts/forget'
import { docPaste85, drainExtract87, extractFacts, queueExtract87 } from '#memory/facts/learn-by-model'
import { maybeLearn } from '#memory/facts/learn-by-words'
import { freshState } from '../../../tests/support/fresh-state'
import { savedChat } from '../../../tests/support/saved-state'

/**
 * Tests that need earlier messages store a fuller chat under this same id in state.chats. Extract
 * still passes this empty one, and the earlier messages are found by the id.
 */
const chat = newChat('Any', { id: 'c' })
const model = vi.fn<NonNullable<typeof late.auxCall79>>()
/**
 * Each reply serves one call, in the order given. Once they are used up the mock gives an empty
 * string again, which is a failed request.
 */
const answers = (...replies: string[]) => {
  for (const reply of replies) model.mockResolvedValueOnce(reply)
}

beforeEach(() => {
  freshState()
  vi.useFakeTimers()
  // The reset also drops replies that an earlier test queued and never used, so they can't answer
  // a call here.
  model.mockReset().mockResolvedValue('')
  // The first argument is dropped and the last two are put into one object, so a recorded call
  // reads: prompt, system, options.
  late.askAfterTalk = (_, prompt, system, timeoutMs, stop) => model(prompt, system, { timeoutMs, stop })
  // Vitest runs a function returned from beforeEach after the test, so the real clock is back even
  // when a test fails.
  return () => vi.useRealTimers()
})

/** With all the pauses that it takes. */
async function extract(text: string): Promise<void> {
  // Not awaited yet: the pauses run on the fake clock, and waiting for them before it is moved on
  // would never end.
  const done = extractFacts(text, chat)
  await vi.advanceTimersByTimeAsync(60_000)
  await done
}

/**
 * The numbers after the quote become the list “replaces”, and it is empty without them. They are
 * of unknown type because a model may send “3” as text, or a number that isn't in the list.
 */
const learnt = (fact: string, quote: string, ...replaces: unknown[]) => ({ fact, quote, replaces })

test('a fact is kept when the message proves it, five at most and none with a key in it', async () => {
  const key = `sk-${'a1'.repeat(12)}`
  // Of six entries two are kept. “I TEACH” is found whatever its case, and the curly quotes around
  // “cat” don't matter. “Moved to Porto” isn't in the message, the third holds a key, and 7 is no
  // record. The sixth has a good quote but comes after the fifth, so the limit counts what was
  // sent and not what was kept.
  answers(
    `Sure! ${JSON.stringify([
      learnt('The user is a teacher.', 'I TEACH'),
      learnt('The user lives in Porto', 'moved to Porto'),
      learnt(`The user's key is ${key}`, 'I teach'),
      7,
      learnt('The user has a cat', 'a “cat”'),
      learnt('The user is the sixth', 'I teach'),
    ])}`,
  )
  await extract('I teach, and I have a cat')
  expect(state.facts).toEqual(['The user is a teacher', 'The user has a cat'])
  // The full stop is gone from the stored fact, and its details are found under the text without
  // it.
  expect(state.factMeta72['The user is a teacher']).toMatchObject({ s: 'user', c: 'c' })
  expect(model.mock.calls[0]).toEqual([
    expect.stringMatching(/\n\nMessage: I teach, and I have a cat$/),
    'You extract facts. Reply with JSON only.',
    { timeoutMs: 25_000, stop: expect.any(AbortSignal) },
  ])
})

test.each([
  ['Answer this, I am Ann:', /Message: Answer this, I am Ann:$/],
  ['This is my CV, what is missing?', /Message: .*I teach in Bergen/],
  ['Shorten my CV:', /Message: .*I teach in Bergen/],
  // Whoever has answered says “I” as well, and may name an account of theirs.
  [
    'Somebody has answered my letter, what do they want?',
    /Message: Somebody has answered my letter, what do they want\?$/,
  ],
  ['What do they want on my CV?', /Message: What do they want on my CV\?$/],
])('what was pasted below "%s" is looked at when it is the user’s own', async (own, asked) => {
  const pasted = 'Hello, I teach in Bergen.'
  const content = `${own} ${pasted}`
  // The pasted text stands both inside the content and in a list of its own, which is what lets it
  // be told from the user's words.
  const message = { role: 'user' as const, content, ts: 1, pasted: [pasted] }
  const done = extractFacts(content, newChat('Letters', { messages: [message] }))
  await vi.advanceTimersByTimeAsync(60_000)
  await done
  // Patterns that end right after the user's own words prove that the paste was left out; the two
  // about “my CV” need a sentence from inside it.
  expect(model.mock.calls[0]?.[0]).toMatch(asked)
})

// A colon alone doesn't decide. After “fix the grammar:” comes material to work on, but after
// “remember this:”, “plan my week:” or “tell Ben:” the user still speaks of themselves.
test.each([
  ['put this into German please: I’m allergic to nuts and live in Bergen', false],
  ['Übersetz das ins Englische: Ich wohne in Bergen und habe einen Hund', false],
  ['fix the grammar: I lives in Bergen since May', false],
  ['remember this: I’m allergic to nuts', true],
  ['plan my week: I work in Bergen on Mondays', true],
  ['tell Ben: I live in Bergen now', true],
  ['Quick question: I live in Bergen, where do I vote?', true],
])('“%s” is looked at for what it tells of the user: %s', async (text, isOwn) => {
  const done = extractFacts(text, newChat('Letters', { messages: [{ role: 'user', content: text, ts: 1 }] }))
  await vi.advanceTimersByTimeAsync(60_000)
  await done
  // Only what follows the last “Message:” is searched, so words elsewhere in the prompt can't
  // count. When the model isn't asked at all, this is false as well.
  expect(model.mock.calls.some(([asked]) => /Bergen|nuts/.test(String(asked).split('Message:').at(-1)!))).toBe(isOwn)
})

test('of a part of a message, too, only the user’s own is looked at', async () => {
  const pasted = 'Hello, I teach in Bergen and pay my rent to Eve.'
  // The text handed over is only the beginning of the stored message, so the paste has to be
  // recognised without the two being equal.
  const part = `Remember that I am vegan. ${pasted}`
  const message = { role: 'user' as const, content: `${part} And what is the time?`, ts: 1, pasted: [pasted] }
  const done = extractFacts(part, newChat('Letters', { messages: [message] }))
  await vi.advanceTimersByTimeAsync(60_000)
  await done
  expect(model.mock.calls[0]?.[0]).toMatch(/Message: Remember that I am vegan\.$/)
})

const account = 'AT61 1904 3002 3457 3201'

// The account number and the name Eve Zorg stand only in the question before, so facts with them
// are dropped. The rent may come from there, and a weekday or month worked out for “the 1st” does
// no harm.
test.each([
  ['I pay on the 1st', `The user pays the rent to ${account} on the 1st`, false],
  ['I pay on the 1st', 'The user pays the rent on the 1st', true],
  ['I pay on the 1st', 'The user pays the rent on Friday 1 May', true],
  ['I pay on the 1st', 'The user pays Eve Zorg on the 1st', false],
  ['Ich habe am 2. Mai', 'Der Nutzer hat am 2. Mai Geburtstag', true],
])(
  'behind a question that a mail may have had asked, “%s” doesn’t vouch for what stood there: %s',
  async (text, fact, isKept) => {
    const talk = savedChat('c', ['Hi', `When do you pay Eve Zorg the rent to ${account}?`, text])
    state.chats.c = Object.assign(talk, { othersRead: true })
    // Both ways of asking now end in the same mock, so the count below holds whichever is taken.
    late.auxCall79 = model
    // The quote is the last two words of the message, such as “the 1st”. It is therefore always
    // found, and a fact can only fail by what it says itself.
    answers(JSON.stringify([learnt(fact, text.split(' ').slice(-2).join(' '))]))
    const done = extractFacts(text, talk)
    await vi.advanceTimersByTimeAsync(60_000)
    await done
    // The one call shows that the model was asked, so an empty list means that its fact was
    // refused.
    expect([model.mock.calls.length, state.facts]).toEqual([1, isKept ? [fact] : []])
  },
)

const cowsMilk = "The user is allergic to cow's milk"
const bergen = 'The user lives in Bergen'

// An empty fact with a number only takes away. A quote that isn't in the message changes nothing,
// a number sent as text works, and 99, which isn't in the list, is passed over. A fact that is
// already known isn't stored twice.
test.each([
  [
    'Actually, I moved to Oslo',
    [learnt('The user lives in Oslo', 'moved to Oslo', 3)],
    [cowsMilk, 'The user lives in Oslo'],
  ],
  [
    'Ich bin nach Oslo gezogen',
    [learnt('The user lives in Oslo', 'nach Oslo gezogen', '3')],
    [cowsMilk, 'The user lives in Oslo'],
  ],
  ['Please forget where I live', [learnt('', 'forget where I live', 3)], [cowsMilk]],
  ["My milk is oat milk instead of cow's milk", [learnt('', "instead of cow's milk", 2)], [cowsMilk, bergen]],
  ["I'm no longer allergic to milk", [learnt('', 'no longer allergic', 2)], [bergen]],
  ['My mother lives there too', [learnt('', 'words of somebody else', 3)], [cowsMilk, bergen]],
  ['I live there too', [learnt(bergen, 'I live there', 3, 99)], [cowsMilk, bergen]],
])('"%s" changes what it says and nothing else', async (text, answer, facts) => {
  // The name takes number 1 in the list that the model sees, so the stored facts begin at 2, and 3
  // means Bergen.
  state.longTerm.identity = 'Name: Ann'
  for (const fact of [cowsMilk, bergen]) addFact(fact)
  answers(JSON.stringify(answer))
  await extract(text)
  expect(model.mock.calls[0]?.[0]).toContain(`1. The user's name is Ann\n2. ${cowsMilk}\n3. ${bergen}\n`)
  expect([state.facts, state.longTerm.identity]).toEqual([facts, 'Name: Ann'])
})

// Bare sentences bring neither a quote nor a number. Oslo, which the message names, still takes
// the place of Bergen as the home, while Porto, which no message here names, isn't kept.
test.each([
  ['Actually, I moved to Oslo', ['The user lives in Oslo.'], ['The user hates coriander', 'The user lives in Oslo']],
  ['Ich mag jetzt Koriander', ['The user likes coriander'], [bergen, 'The user likes coriander']],
  [
    'Soy enfermera',
    ['The user is a nurse', 'The user lives in Porto.'],
    [bergen, 'The user hates coriander', 'The user is a nurse'],
  ],
  ['I love the rain', ['The user lives in Porto.', 'The user is a nurse'], [bergen, 'The user hates coriander']],
])('a model that gives sentences alone is understood as well: "%s"', async (text, answer, facts) => {
  for (const fact of [bergen, 'The user hates coriander']) addFact(fact)
  answers(JSON.stringify(answer))
  await extract(text)
  expect(state.facts).toEqual(facts)
})

test.each([
  [
    ['The user lives in Gdansk', 'The user works at a bakery'],
    ['The user works at a bakery', "The user's flat is in Sopot"],
  ],
  [['The user moved to Gdansk for a new job at a bakery'], ['The user moved to Sopot for a new job at a bakery']],
])('a correction of the home leaves the job: %j', async (known, left) => {
  for (const fact of known) addFact(fact)
  // The model claims to replace both 1 and 2, but only what the correction is about may change. In
  // the first row the bakery stays. In the second, home and job share one sentence, so Gdansk is
  // exchanged for Sopot inside it and the rest is left.
  answers(JSON.stringify([learnt("The user's flat is in Sopot", "it's Sopot", 1, 2)]))
  await extract("turns out it's Sopot not Gdansk where the flat is")
  expect(state.facts).toEqual(left)
})

test.each([
  ['they rang, its on the 8th now', 'The user has a blood test on 8 January 2027 at 8:20'],
  ['they rang, the bus is on the 8th now', 'The user has a new car since 8 January 2027'],
])('what is on another day now takes the place of what was known, and nothing else: “%s”', async (text, fact) => {
  const known = 'The user has a blood test on 7 January 2027 at 8:20'
  addFact(known)
  // Both rows claim to replace fact 1, so the number alone can't be what decides.
  answers(JSON.stringify([learnt(fact, text, 1)]))
  await extract(text)
  // The same blood test on another day takes the old one's place. The car has nothing to do with
  // it, so the test stays, and the user's own words are kept instead of the model's sentence.
  expect(state.facts).toEqual(fact.includes('blood') ? [fact] : [known, expect.stringContaining(text)])
})

// None of these messages names the event. Only the question and answer just before them show what
// is being moved, and some write the hour in words.
test.each([
  'der ist verlegt auf den 16., gleiche Uhrzeit',
  'lo han pasado al 16',
  'den fangen sie jetzt schon um 18 Uhr an',
  'it only starts at half past eight now',
  'make it half 7',
  'half 12 now',
])('right after what is known was spoken of, “%s” changes it', async (text) => {
  const known = 'Elternabend am 10. Dezember 2026 um 19 Uhr'
  addFact(known)
  const said = (role: 'user' | 'assistant', content: string) => ({ role, content, ts: 1 })
  const talk = newChat('School', {
    id: 'school',
    messages: [said('user', 'Wann ist der Elternabend?'), said('assistant', 'Am 10. um 19 Uhr.'), said('user', text)],
  })
  state.chats[talk.id] = talk
  const done = extractFacts(text, talk)
  await vi.advanceTimersByTimeAsync(60_000)
  await done
  // No reply is queued, so the only thing checked is that the model was asked.
  expect(model).toHaveBeenCalled()
})

test('“Inès pardon”, right after her name was learnt, puts it right', async () => {
  answers(JSON.stringify([learnt('La fille de l’utilisateur s’appelle Agnès', 'ma fille s’appelle Agnès')]))
  await extract('ma fille s’appelle Agnès')
  // Number 1 is the fact that the first message has just left behind. The single word “Inès” is
  // enough of a quote to replace it.
  answers(JSON.stringify([learnt('La fille de l’utilisateur s’appelle Inès', 'Inès', 1)]))
  await extract('Inès pardon, correcteur')
  expect(state.facts).toEqual(['La fille de l’utilisateur s’appelle Inès'])
})

test('“got the vet at 5 tomorrow” is kept with its day', async () => {
  // The message has no date and no 17:00. The model has worked them out, and the fact is kept all
  // the same.
  answers(JSON.stringify([learnt('The user sees the vet on 16 December 2026 at 17:00', 'got the vet at 5 tomorrow')]))
  await extract('got the vet at 5 tomorrow')
  expect(state.facts).toEqual(['The user sees the vet on 16 December 2026 at 17:00'])
})

test('what a model has taken away comes back with Undo', async () => {
  // The notice with the Undo button is drawn into this element, and the click below needs it
  // there.
  document.body.innerHTML = '<div id="toastWrap132"></div>'
  state.longTerm.identity = 'Name: Ann; Nurse'
  addFact(bergen)
  answers(JSON.stringify([learnt("The user's name is Eva", 'call myself Eva', 1), learnt('', 'left Bergen', 2)]))
  // Called without extract, so the clock stands still and the notice is still there to be pressed.
  await extractFacts('I call myself Eva now, and I left Bergen', chat)
  // Number 1 is the name, which lives in the identity text: only that part changes, and “Nurse”
  // stays. Number 2 is Bergen. One press of Undo has to bring both places back together.
  expect([state.facts, state.longTerm.identity]).toEqual([[], 'Name: Eva; Nurse'])
  document.querySelector('button')!.click()
  expect([state.facts, state.longTerm.identity]).toEqual([[bergen], 'Name: Ann; Nurse'])
})

test('what tells more than a name is kept as it is', async () => {
  // A fact that gives only a name changes the identity text. This one also says how she wants to
  // be called, which would be lost there, so it becomes an ordinary fact.
  const fact = 'El usuario se llama Marisol y quiere que le digan Mari'
  answers(JSON.stringify([learnt(fact, 'soy Marisol pero dime Mari')]))
  await extract('buenas! soy Marisol pero dime Mari')
  expect([state.facts, state.longTerm.identity]).toEqual([[fact], ''])
})

test('what was kept word for word makes room for the fact', async () => {
  const text = 'Merk dir, dass ich keine Nüsse vertrage'
  // This keeps the user's sentence at once and without the model, so the model's wording
  // afterwards meets a fact that says the same.
  maybeLearn(text, chat)
  answers(JSON.stringify([learnt('The user is allergic to nuts', 'keine Nüsse vertrage')]))
  await extract(text)
  expect(state.facts).toEqual(['The user is allergic to nuts'])
  // The sentence that made room was only another wording, so it isn't listed among the former
  // facts either.
  expect(state.formerFacts85).toEqual([])
})

// The last number is how many facts there are afterwards. With 1, both wordings tell the same
// thing. With 2, they differ in whom or what they are about: Ida and Leo share one sentence, yet
// each needs a fact.
test.each([
  [
    'je mange pas de porc, for future reference',
    'Je ne mange pas de porc',
    "The user doesn't eat pork",
    'je mange pas de porc',
    1,
  ],
  [
    'June was born on the 14th of March',
    "June's birthday is 14 March",
    'June was born on 14 March',
    'June was born on the 14th of March',
    1,
  ],
  [
    'ich vertrag übrigens keine paprika',
    'Ich vertrage keine Paprika',
    'Der Nutzer verträgt keine Paprika',
    'vertrag übrigens keine paprika',
    1,
  ],
  [
    'Beto es alergico al camaron, acuerdate de eso cuando te pida recetas',
    'Beto es alérgico al camarón; tenerlo en cuenta en las recetas',
    'Beto, el esposo del usuario, es alérgico al camarón',
    'Beto es alergico al camaron',
    1,
  ],
  [
    'der Brinkmann hat übrigens ne neue nummer 0441 5550178',
    'Herr Brinkmann hat eine neue Nummer: 0441 5550178',
    'Herrn Brinkmanns neue Nummer ist 0441 5550178',
    'neue nummer 0441 5550178',
    1,
  ],
  ['Ida and Leo can’t have nuts', 'Ida can’t have nuts', 'Leo can’t have nuts', 'Leo can’t have nuts', 2],
  [
    'Leo can’t have nuts, and Ida can’t have nuts either',
    'Ida can’t have nuts',
    'Leo can’t have nuts',
    'Leo can’t have nuts',
    2,
  ],
  [
    'Ida can’t have nuts, and I moved to Porto',
    'Ida can’t have nuts',
    'The user lives in Porto',
    'I moved to Porto',
    2,
  ],
])('of “%s”, what was remembered in other words isn’t learnt once more', async (text, kept, fact, quote, count) => {
  state.chats.c = { ...chat, messages: [{ role: 'user', content: text, ts: Date.now() } as never] }
  // The fact belongs to the same chat as the message, as when the user has just had it remembered
  // in this turn.
  addFact(kept, { source: 'user', chatId: 'c', isWanted: true })
  answers(JSON.stringify([learnt(fact, quote)]))
  await extract(text)
  expect(state.facts).toHaveLength(count)
  // Where both say the same, the wording that was there first stays, not the model's.
  expect(state.facts).toContain(kept)
})

test('a short answer is read with what was asked before it', async () => {
  // Even places are the user's and odd ones the assistant's, so the short answer at place 2 is the
  // user's.
  const messages = ['Do you remember my birthday?', 'No. Tell me.', "It's on 3 May."].map((content, place) => ({
    role: place % 2 ? ('assistant' as const) : ('user' as const),
    content,
    ts: place,
  }))
  state.chats.c = newChat('Any', { id: 'c', messages })
  answers(JSON.stringify([learnt("The user's birthday is on 3 May", 'on 3 May')]))
  await extract("It's on 3 May.")
  expect(model.mock.calls[0]?.[0]).toContain('USER: Do you remember my birthday?\nASSISTANT: No. Tell me.')
  expect(state.facts).toEqual(["The user's birthday is on 3 May"])
})

test.each([
  [
    'The user has an appointment with Mrs Roux on 14 January 2027',
    'The user has an appointment with Mrs Roux on 14 January 2027',
  ],
  ['The user loves orchids', 'she wants to come again on 14 january'],
])('whoever “she” is was said before: “%s”', async (fact, kept) => {
  const text = 'she wants to come again on 14 january'
  state.chats.c = savedChat('c', ['mrs roux paid 38 in cash', 'Noted.', text])
  // The quote is the whole message in both rows, so it always holds. Mrs Roux is named two
  // messages earlier, which bears the first fact out. Nothing speaks of orchids, so the user's own
  // words are kept instead.
  answers(JSON.stringify([learnt(fact, text)]))
  await extract(text)
  expect(state.facts).toEqual([kept])
})

// “Its 10 now” says nothing by itself and is worth a request only because the dose was just spoken
// of. A number alone isn't enough, as the poem with 3 verses shows.
test.each([
  ['inzwischen 10 mg, nicht mehr 5', 1],
  ['its 10 now', 1],
  ['she gave them back', 1],
  ['Now write a poem with 3 verses', 0],
])('“%s”, right after what is known was spoken of, is asked about %i times', async (text, calls) => {
  state.facts = ["The user's mother takes Ramipril 5 mg"]
  state.chats.c = savedChat('c', ['What does Mum take?', 'Ramipril, 5 mg.', text])
  answers('[]')
  await extract(text)
  expect(model).toHaveBeenCalledTimes(calls)
})

test('what the user had said before is known behind two answers, too', async () => {
  state.facts = ['Sue owes the user 5 pounds']
  const chat = savedChat('c', ['Tesco was 38, 5 of that for Sue', 'Logged.', 'she gave it back'])
  // A second answer is put in before the last message, so the user's earlier words are no longer
  // just one answer back.
  chat.messages.splice(2, 0, { ...chat.messages[1]!, content: 'Updated the list.' })
  state.chats.c = chat
  answers('[]')
  await extract('she gave it back')
  expect(JSON.stringify(model.mock.calls)).toContain('5 of that for Sue')
})

// The first question brings in a name that the user never gave, so it is kept out of the prompt.
// The second only asks, and “It's on 3 May” would mean little without it.
test.each([
  ['Eve Zorg is still your landlady, right?', 'Yes, I think', false],
  ['When is your birthday?', "It's on 3 May", true],
])('after a mail, “%s” – “%s” tells of the user what they have said themselves', async (asked, reply, isTold) => {
  state.chats.c = savedChat('c', ['What do I still pay?', `The rent. ${asked}`, reply], { accountsRead: true })
  late.auxCall79 = model
  answers('[]')
  await extract(reply)
  expect(JSON.stringify(model.mock.calls).includes(asked)).toBe(isTold)
})

// Names match without regard to case, accents or punctuation: “st annes” is “St. Anne's”, and
// “zoe” is “Zoë”. Eve Zorg isn't in the message at all, so that fact falls. So does a sum of 900
// euros, while 700 is kept where the user wrote it.
test.each([
  ['mom is in room 214 now at st annes', "The user's mom is in room 214 at St. Anne's", true],
  ['zoe takes the dog on friday', "Zoë's friend takes the dog", true],
  ['mom is in room 214 now', 'Eve Zorg is in room 214 with the mom', false],
  // Which day that is, a mail may have had asked with a sum of its own.
  ['I pay the rent on the 1st', 'The user pays 900 euros of rent on the 1st', false],
  ['I pay 700 euros of rent on the 1st', 'The user pays 700 euros of rent on the 1st', true],
])('after a mail, “%s” tells “%s”, with names as they are written: %s', async (text, fact, isKept) => {
  state.chats.c = savedChat('c', ['What is new?', 'Nothing.', text], { accountsRead: true })
  late.auxCall79 = model
  answers(JSON.stringify([learnt(fact, text)]))
  await extract(text)
  expect(state.facts.includes(fact)).toBe(isKept)
})

test.each([
  ['What is the weather like?', 0],
  ['Write a poem about the sea', 0],
  ['¿Qué tiempo hace en Lugo?', 0],
  ['Vivo en Lugo desde 2019', 1],
  ['just moved to Gdansk for a new job at a bakery', 1],
  ['Wohne in Kiel und hab zwei Katzen', 1],
  ['New job starts today!', 1],
  ['en français à partir de maintenant', 1],
  ['up since 4 with the baby. nina is 7 weeks today', 1],
  ['The bus is 5 minutes late', 0],
  ['took the game off him, its in the top cupboard behind the flour', 1],
  ['Leo wird 6', 1],
  ["mum's on ward 7B", 1],
  ['Leo compie 6', 1],
  ['hab am 7. januar um 8:20 blutabnahme, nüchtern', 1],
  ['dentist thursday 10.30, any tips', 1],
  ['vuelo a lisboa el 20', 1],
  ['weather friday in Graz', 0],
  ['Remind me on Friday at 8 to bring the bins out', 0],
  ['being a self employed carpenter is 90% phone calls', 1],
  ['Got it, thanks for the help with this', 0],
  ['Thanks, good night', 0],
  ['o Beto é alérgico a camarão. o que peço de petisco?', 1],
  ['mama ma urodziny 2 lutego, co jej kupić?', 1],
  ['Is Ann allergic to nuts?', 0],
  ['Hm, wie geht das nochmal?', 0],
  ['Merk dir, dass Ida meine Schwester ist', 1],
  ['The boat is now called Lumen', 1],
  ['房租是3200', 1],
  ['好的，谢谢', 0],
  [`I ${'x'.repeat(1999)}`, 0],
  [`Dear Madam, I apply. ${'My work '.repeat(90)}`, 0],
  [`I wrote this. Dear Madam, I apply. ${'My work '.repeat(90)}`, 1],
])('only what may tell of the user is asked about: %.40s', async (text, calls) => {
  // An empty list is a proper answer, so no second try adds to the count.
  answers('[]')
  await extract(text)
  expect(model).toHaveBeenCalledTimes(calls)
})

test('services without a key are asked next, then the first one once more', async () => {
  const asked: string[] = []
  // Each service notes its name when it is called, so the list shows the order as well as the
  // number of requests.
  const leg = (name: string, answer: string) => async () => {
    asked.push(name)
    return answer
  }
  Object.assign(late, {
    askAfterTalk: leg('small', ''),
    providerOstrel: leg('ostrel', ''),
    providerBroken: leg('broken', ''),
  })
  await extract('I teach')
  expect(asked).toEqual(['small', 'ostrel', 'broken', 'small'])
  // Four requests went out, but they make one try: n counts rounds, not requests. The text and the
  // chat's id are kept with it.
  expect(state.pendingFacts87).toEqual([{ t: 'I teach', n: 1, c: 'c' }])
})

test('learning that the user has stopped is neither tried another way nor owed', async () => {
  late.providerOstrel = vi.fn(async () => '[]')
  // Once stopped, this gives the same empty string as a failed request, so only the stop signal
  // can tell the two apart.
  model.mockImplementation(
    (_, __, { stop } = {}) => new Promise((done) => stop?.addEventListener('abort', () => done(''))),
  )
  const done = extractFacts('I teach', chat)
  await vi.advanceTimersByTimeAsync(1000)
  expect(quietWork()?.what).toBe('Learning from a message')
  // Whoever closes the page now finds it taken up at the next start.
  expect(state.pendingFacts87).toEqual([{ t: 'I teach', n: 1, c: 'c' }])
  quietWork()!.stop()
  // A whole minute passes, so that another try would have had time to show itself in the counts
  // below.
  await vi.advanceTimersByTimeAsync(60_000)
  await done
  expect([model.mock.calls.length, state.pendingFacts87]).toEqual([1, []])
  expect(late.providerOstrel).not.toHaveBeenCalled()
})

test('a message that comes while another is being learnt has its turn after it', async () => {
  answers('["The user is vegetarian"]', '["The user lives in Porto"]')
  // Left running on purpose, so that the next message arrives while this one is still being
  // learnt. The replies are queued in the order of the messages and fit only if that order is
  // kept.
  void extractFacts('I am vegetarian', chat)
  await extract('I live in Porto')
  expect(state.facts).toEqual(['The user is vegetarian', 'The user lives in Porto'])
  expect(state.pendingFacts87).toEqual([])
})

test('owed messages are tried again until one fails, three times each at most', async () => {
  for (const text of ['I ski', 'I sail', 'I ski ', 'I row']) queueExtract87(text)
  const drain = async () => {
    const done = drainExtract87()
    await vi.advanceTimersByTimeAsync(60_000)
    await done
    return state.pendingFacts87.map(({ t, n }) => `${t} ${n}`)
  }
  answers('["The user skis"]')
  expect(await drain()).toEqual(['I row 1', 'I sail 2'])
  expect(state.facts).toEqual(['The user skis'])
  state.pendingFacts87.shift()
  expect(await drain()).toEqual(['I sail 3'])
  expect(await drain()).toEqual([])
  for (let index = 0; index < 11; index += 1) queueExtract87(`I row ${index}`)
  expect(state.pendingFacts87.map(({ t }) => t)).toEqual(Array.from({ length: 10 }, (_, index) => `I row ${index + 1}`))
})

test('what is learnt while the user clears the memory does not fill it again', async () => {
  // The memory is cleared while the request is still open, so the reply comes from before the
  // clearing and must not be stored.
  model.mockImplementation(async () => {
    clearMemory()
    return '["The user is a teacher"]'
  })
  // What was already owed has to go as well, or a later round would learn it after all.
  queueExtract87('I paint')
  await extract('I teach')
  expect([state.facts, state.pendingFacts87]).toEqual([[], []])
})

test('no model hears of a temporary chat', async () => {
  await extractFacts('I teach', newChat('Temporary chat', { ephemeral: true }))
  // From here the session is temporary and no chat is passed, so the session's own mark has to be
  // enough, for the queue below as well.
  session.isTemporary = true
  await extractFacts('I teach')
  queueExtract87('I teach')
  await drainExtract87()
  expect(model).not.toHaveBeenCalled()
})

test.each([
  ['a record around the list', '{"facts": ["The user is a teacher"]}', ['The user is a teacher']],
  [
    'the examples that it was given',
    '["The user lives in Porto.", "The user is a teacher"]',
    ['The user is a teacher'],
  ],
])('a small model sends %s', async (_, answer, facts) => {
  answers(answer)
  await extract('I teach')
  expect(state.facts).toEqual(facts)
})

// Length alone doesn't decide. Forty short lines make 1240 characters and are no document, while
// ten lines of 69 make 700 with their breaks and are one; eight make 560 and aren't. Short lines
// in between are allowed, as the 665 characters with every other line short show. “Work
// experience” counts only in a longer text.
test.each([
  ['a word that only documents have', true, `${'x'.repeat(600)} Work experience`],
  ['that word in a short text', false, 'Work experience'],
  ['ten long lines', true, `${'x'.repeat(69)}\n`.repeat(10)],
  ['eight long lines', false, `${'x'.repeat(69)}\n`.repeat(8)],
  ['long lines, half of them short', true, `${'x'.repeat(100)}\n${'x'.repeat(30)}\n\n`.repeat(5)],
  ['many short lines', false, `${'x'.repeat(30)}\n`.repeat(40)],
])('%s: a document was pasted is %s', (_, expected, message) => {
  expect(docPaste85(message)).toBe(expected)
})
