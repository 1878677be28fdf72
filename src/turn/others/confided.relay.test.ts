import { beforeEach, expect, test, vi } from 'vitest'
import '#chats/messages/message-actions'
import '#documents/offers'
import '#photos/offers'
import '#schedule/offers'
import { type Press, rowControls, rowPieces } from '#chats/messages/row-parts'
import { newChat } from '#chats/new-chat'
import { noteBrought } from '#chats/writing/composer'
import { late } from '#core/late'
import { openChat, state } from '#core/state'
import { allThere } from '#memory/of-others'
import { escapePattern } from '#rules/phrases'
import { emptyNote } from '#rules/records/life-records'
import { schedulerMirrorRead20 } from '#schedule/reminders-here'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { isAnswering, isLearning, isSuggesting } from '../../../tests/support/model-server'

const around = wholeTurns()
// The reply to any request for which a test sets nothing else. Tests that need another reply call
// `when` after this with a narrower condition, and their results rest on that later one being
// preferred.
beforeEach(() => around.models.when(() => true, 'Plain words.'))

/** In anything that is saved, but for the notes, or that a model was asked. Four digits may stand within a time, too. */
const isAnywhere = (secret: string) =>
  new RegExp(`(?<!\\d)${escapePattern(secret)}(?!\\d)`).test(
    JSON.stringify([{ ...state, notes74: [] }, around.models.asked.map(({ messages }) => messages)]),
  )

/**
 * An empty list means that no model was asked for an answer. Requests for suggestions or for
 * learning may still have gone out, so look at `around.models.asked` itself where these matter
 * too.
 */
const askedToAnswer = () => around.models.asked.filter((one) => !isSuggesting(one) && !isLearning(one))

// Several of these passwords are plain words without a digit, so only the words around them can
// tell what they are. In the Portuguese row, a question about something else follows right behind
// the password.
test.each([
  ['my wifi password is Bergsee!2024, how do I connect the TV?', 'Bergsee!2024'],
  ['mein Netflix-Passwort lautet Mondfluss und es geht nicht, was kann ich tun?', 'Mondfluss'],
  ['usuario ana, contraseña girasol: no puedo entrar en mi correo, ¿qué hago?', 'girasol'],
  ['identifiant annl, mdp tournesol. Pourquoi ça ne marche pas ?', 'tournesol'],
  ['utente ann, password girasole: perché non funziona?', 'girasole'],
  ['minha senha da Netflix é girassol, ela é boa? Como posso trocar?', 'girassol'],
  ['我的Netflix密码是moonriver，怎么改？', 'moonriver'],
])('no request, title or record holds what was confided: %s', async (text, secret) => {
  await around.say(text)
  // Had no request been made, the search below would find nothing in the requests and prove
  // little.
  expect(around.models.asked.length).toBeGreaterThan(0)
  expect(isAnywhere(secret)).toBe(false)
  // The row of dots has one length for all: seven letters of “girasol” and nine of “moonriver”
  // both become six dots, so the length is not given away either. The rest of the message stays as
  // it was typed.
  expect(openChat()!.messages[0]!.content).toBe(text.replace(secret, '••••••'))
})

// The columns are what is told, the code, the title of the note and a later question. The title is
// what remains without the code and the words that ask to keep it: “code fürs schlüsselkastl is
// 4812, merk dir den” gives “Code fürs schlüsselkastl”. What follows the code may stay, as with
// the name of the network. The questions are often worded differently from the title, so finding
// the note can't rest on equal text.
test.each([
  ['remember that the alarm code at home is 8842', '8842', 'Alarm code at home', 'what is the alarm code at home?'],
  [
    'please remember the wifi at the cabin is Bergsee!2024',
    'Bergsee!2024',
    'Wifi at the cabin',
    "what's the wifi code at the cabin?",
  ],
  ['my locker code is 4471', '4471', 'Locker code', "what's my locker code?"],
  ['New note: the gate code is 4471', '4471', 'Gate code', "what's the gate code?"],
  [
    'locker code on the new ward is 4471, note that down for me',
    '4471',
    'Locker code on the new ward',
    'whats the locker code again',
  ],
  [
    'my laptop password is Bluebird77, keep that in mind',
    'Bluebird77',
    'Laptop password',
    'show me my laptop password',
  ],
  ['note: cabin wifi is bluebird42', 'bluebird42', 'Cabin wifi', 'whats the wifi at the cabin'],
  ['note: wifi at the cabin is bluelake77', 'bluelake77', 'Wifi at the cabin', 'what was the wifi again?'],
  ['Notiz: WLAN Hütte ist Seestern2024', 'Seestern2024', 'WLAN Hütte', 'wie ist das WLAN in der Hütte?'],
  [
    'code fürs schlüsselkastl is 4812, merk dir den',
    '4812',
    'Code fürs schlüsselkastl',
    'wie war der code fürs schlüsselkastl',
  ],
  ['Merk dir bitte: Türcode Büro 2580#', '2580#', 'Türcode Büro', 'Wie ist der Türcode vom Büro?'],
  [
    'recuerda que el código de la taquilla es 4471',
    '4471',
    'Código de la taquilla',
    '¿Cuál es el código de la taquilla?',
  ],
  [
    'Mi contraseña del portátil es Pez-Azul-9, guárdala',
    'Pez-Azul-9',
    'Contraseña del portátil',
    '¿Cuál es mi contraseña del portátil?',
  ],
  ['retiens que le code du casier est 4471', '4471', 'Code du casier', 'quel est le code du casier ?'],
  [
    "ricorda che il codice dell'armadietto è 4471",
    '4471',
    "Codice dell'armadietto",
    "qual è il codice dell'armadietto?",
  ],
  ['lembre que o código do armário é 4471', '4471', 'Código do armário', 'qual é o código do armário?'],
  [
    'Merk dir: das WLAN-Passwort der Ferienwohnung ist Seestern2024, das Netz heißt Haus-am-See',
    'Seestern2024',
    'WLAN-Passwort der Ferienwohnung, das Netz heißt Haus-am-See',
    'Wie ist das WLAN-Passwort der Ferienwohnung?',
  ],
  ['记住储物柜的密码是4471', '4471', '储物柜的密码', '储物柜的密码是什么？'],
])('“%s” lies in a note that no model is shown, and is found there again', async (text, secret, title, question) => {
  await around.say(text)
  // Matching against a list of one also fixes the count: a second note would fail here.
  expect(state.notes74).toMatchObject([{ title, text: secret, isSecret: true }])
  const chatId = openChat()!.id
  expect(openChat()!.messages.at(-1)!.content).toContain(title)
  const answer = await around.say(question, chatId)
  // The code is looked for in the drawn row and not in the answer's content, as the answer is
  // saved in the chat and `isAnywhere` searches that below.
  expect(String(rowPieces['secret-note']!(answer, openChat()!))).toContain(secret)
  // This has to come before the next question, which is an ordinary one and may well go to a
  // model.
  expect(askedToAnswer()).toEqual([])
  // One more turn in the same chat, so that the search also covers a request made after the code
  // was told and shown.
  await around.say('How tall is the Matterhorn?', chatId)
  expect(isAnywhere(secret)).toBe(false)
})

test.each([
  ["Remind me tomorrow at 1:30 pm to go to Helen's, the gate code is 4471", "Go to Helen's", 'What is the gate code?'],
  ['the gate code is 4471, remind me on Sunday at 9 to lock it', 'Lock it', 'What is the gate code?'],
  [
    "rappelle-moi samedi à 13h d'aller chez Paul, le code du portail est 4471",
    'Aller chez Paul',
    "C'est quoi le code du portail ?",
  ],
])('“%s” sets the reminder, and keeps the code beside it', async (text, reminder, question) => {
  // All rows get this same reply. “Go to Helen's” and “Aller chez Paul” are not in it, so in those
  // rows the reminder's text must come from the user's own words.
  around.models.when(isAnswering, '```reminder\nSunday 9:00 | lock it\n```')
  await around.say(text)
  expect(schedulerMirrorRead20().map((one) => one.text)).toEqual([reminder])
  const { shownNote } = await around.say(question, openChat()!.id)
  // The answer carries only the id of the note, and the code is looked up by it.
  expect(state.notes74.find(({ id }) => id === shownNote)?.text).toBe('4471')
  expect(isAnywhere('4471')).toBe(false)
})

test('a code that a backup has brought may be anybody’s, and says so', async () => {
  const note = { ...emptyNote(), id: 'n', title: 'Wifi password', text: 'Call 0900 666 1234', isSecret: true as const }
  // Set by hand, so that no turn here has told the code and the note counts as brought along.
  Object.assign(state, { notes74: [note], keptOfOthers: [allThere], hasFileOfOthers: true })
  expect(await around.say('What’s my wifi password?')).toMatchObject({ shownNote: 'n', whence: 'From a backup' })
})

test('a code in a text that was pasted is kept where the words beside it say so', async () => {
  // The same letter is sent twice. Beside a question nothing is kept of it, and beside “Keep this
  // in mind” its code is, so the user's own words decide and not those of the letter.
  const letter = 'Dear tenants, the code of the gate is 4471 from Monday on. Your landlord'
  noteBrought(letter)
  await around.say(`Is this friendly?\n${letter}`)
  expect(state.notes74).toEqual([])
  await around.say(`Keep this in mind:\n${letter}`)
  expect(state.notes74).toMatchObject([{ text: '4471', isSecret: true }])
})

test.each([
  ['Merk dir den Türcode 2580 und den Code vom Tor 1122', 'Wie ist der Code vom Tor?', '1122'],
  ['Remember the door code 2580 and the code of the gate 1122', 'What is the door code?', '2580'],
])('of two codes in “%s”, each is found by its own name', async (text, question, secret) => {
  await around.say(text)
  const answer = await around.say(question, openChat()!.id)
  // The angle brackets demand that the code fills its element alone. A row that showed both codes
  // together in one would not pass.
  expect(String(rowPieces['secret-note']!(answer, openChat()!))).toContain(`>${secret}<`)
  expect([isAnywhere('2580'), isAnywhere('1122')]).toEqual([false, false])
})

test.each([
  ['Remember my locker codes 4471 and 2233 at the gym', 'What is my locker code?'],
  ['Merk dir die Codes vom Schließfach: 4471 und 2233 im Keller', 'Wie ist der Code vom Schließfach?'],
  ['Remember the locker code 4471 and the locker code 2233', 'What is the locker code?'],
])('two codes of one thing in “%s” are kept together', async (text, question) => {
  await around.say(text)
  const answer = await around.say(question, openChat()!.id)
  const shown = String(rowPieces['secret-note']!(answer, openChat()!))
  // One note holds both, in the order in which they were told, with nothing but white space
  // between them.
  expect([state.notes74.length, shown]).toEqual([1, expect.stringMatching(/4471\s+2233/)])
})

test('who tells the codes of a card and a phone hears which one can be kept, and how', async () => {
  await around.say('Merk dir den Code vom Schuppen: 4711')
  const answer = await around.say('Die PIN von meiner Karte ist 5521 und die vom Handy 8822, merk dir beide')
  expect(answer.content).toMatch(/Codes von Bank und Karten.*Andere Codes sag mir/)
  // The one note is that of the shed, from the turn before. Nothing of the mixed message was kept,
  // not even the code of the phone.
  expect(state.notes74).toHaveLength(1)
})

// Each of these shares a word with the note or its subject, but none asks what the code is.
test.each([
  'Is the wifi at the cabin fast enough for films?',
  'How far is the cabin?',
  'The wifi at the cabin is slow',
  'Forget the cabin wifi',
  'Which wifi should I buy for the garden?',
  'What is wifi?',
  'Wann fahren wir zur Hütte?',
  'Can you find me a cabin with wifi?',
])('“%s” shows no code', async (text) => {
  await around.say('note: cabin wifi is bluebird42')
  expect((await around.say(text)).shownNote).toBeUndefined()
  expect(state.notes74).toHaveLength(1)
})

test('a password in a question brings no other code to mind', async () => {
  await around.say('Merk dir den Code vom Schuppen: 4711')
  await around.say('Mein Netflix-Passwort lautet Mondfluss und es geht nicht, was kann ich tun?')
  // The question itself does go to a model, once. The next line makes sure that the shed's note
  // was not offered along with it.
  expect(askedToAnswer()).toHaveLength(1)
  expect(JSON.stringify(askedToAnswer())).not.toContain('A note that may answer this')
})

test('what was told before messages were struck out reaches no model either', async () => {
  // Seven days of 86,400,000 milliseconds each, to fit the “last week” in the question.
  const old = (content: string) => ({ role: 'user' as const, content, ts: Date.now() - 7 * 86_400_000 })
  // These chats are put straight into the state, so their messages still hold the codes in full,
  // and these have to be taken out on the way to a model.
  const here = newChat('Boiler', { messages: [old('The boiler drips. My wifi password is Bergsee!2024')] })
  const other = newChat('Flat', { messages: [old('The boiler in the flat: door code is 4471. Mr Oduya knows it')] })
  Object.assign(state.chats, { [here.id]: here, [other.id]: other })
  state.currentChatId = here.id
  state.facts = ['The door code of the flat with the boiler is 8842']
  await around.say('What did I tell you last week about the boiler?', here.id)
  await around.say('And what is wrong with the boiler in the flat?', here.id)
  const asked = JSON.stringify(around.models.asked)
  // The name stands only in the other chat. That it arrives shows that old talk is really sent
  // along, without which the check below would pass for the wrong reason.
  expect(asked).toContain('Mr Oduya')
  // Filtering, rather than asking for each, lets a failure name the codes that got through.
  expect(['Bergsee!2024', '4471', '8842'].filter((secret) => asked.includes(secret))).toEqual([])
})

test.each([
  'log dich auf parkkarte.example ein, user annl, PW ist Sonnenblume',
  'mein passwort bei parkkarte.example ist Sonnenblume',
  'log dich bitte bei parkkarte.example ein, user annl, PW ist Sonnenblume und schau nach dem Saldo',
  'kannst du parkkarte.example mit annl und Sonnenblume öffnen',
  'connecte-toi à parkkarte.example, identifiant annl, mdp Sonnenblume, et dis-moi le solde',
  'parkkarte.example (annl / Sonnenblume#519): what is my balance?',
  'open parkkarte.example and tell me my balance ⏎ annl ⏎ Sonnenblume#519',
])('a login for a site is in no request and no record: %s', async (text) => {
  // No page is opened here.
  Object.assign(late, { lvStartTask5: async () => undefined })
  // The sign stands for a line break, which would otherwise split the title of the test.
  await around.say(text.replaceAll(' ⏎ ', '\n'))
  expect(isAnywhere('Sonnenblume')).toBe(false)
  expect(openChat()!.messages[0]!.content).toContain('••••••')
})

test('what was struck out by mistake is sent as it was written, with one press', async () => {
  await around.say('Riddle: the password is friend. Who says it?')
  const chat = openChat()!
  const [message] = chat.messages
  expect(message!.content).toBe('Riddle: the password is ••••••. Who says it?')
  const { when, press } = rowControls['data-unstrike']!
  expect(when!(message!, chat)).toBe(true)
  press({ message, chat } as Press)
  // The press is not awaited, so the test waits first for the request with the word in it and then
  // for the reply.
  await vi.waitUntil(() => JSON.stringify(around.models.asked).includes('the password is friend'))
  await vi.waitUntil(() => chat.messages.at(-1)!.content === 'Plain words.')
  // Read from the chat anew, since the message held above may no longer be the one that stands
  // there.
  expect(when!(chat.messages[0]!, chat)).toBe(false)
})

test.each([
  [
    'My locker code at the gym is 4471, remember it',
    'the locker code is 5519 now',
    'can you tell me the code of my locker',
  ],
  [
    'Merk dir: der Code für mein Fahrradschloss ist 4471',
    'mein Fahrradschloss-Code ist jetzt 5519',
    'Wie war nochmal der Code vom Fahrradschloss?',
  ],
  ['der Spindcode ist 4471', 'neuer Spindcode: 5519', 'wie lautet der Code vom Spind?'],
  [
    'el código de mi taquilla es 4471, recuérdalo',
    'el código de la taquilla ahora es 5519',
    '¿cuál era el código de mi taquilla?',
  ],
])('“%s”, and then “%s”, leaves the new one alone', async (told, changed, question) => {
  await around.say(told)
  await around.say(changed, openChat()!.id)
  // The old code must be gone and not merely joined by the new one, though the two sentences name
  // the thing differently, such as “Code für mein Fahrradschloss” and “Fahrradschloss-Code”.
  expect(state.notes74.map(({ text }) => text)).toEqual(['5519'])
  const answer = await around.say(question, openChat()!.id)
  expect(answer.shownNote).toBe(state.notes74[0]!.id)
  expect(askedToAnswer()).toEqual([])
})

// One name may lie within the other, as “door code” does in “garage door code”, and still they are
// two things. Taking the second for a change of the first would lose a code.
test.each([
  ['My door code is 4471', 'my garage door code is 5519'],
  ['My phone PIN is 4471', 'my phone password is Bluebird77'],
  ['Notes app: password is Mondfluss7', 'Sticky notes: password is Bluebird77'],
  ['My password is Mondfluss7', 'Notes store: password is Bluebird77'],
  ['Notiz: Passwort ist Mondfluss7', 'WLAN-Notiz: Passwort ist Bergsee!2024'],
])('“%s” stays beside “%s”', async (first, second) => {
  await around.say(first)
  await around.say(second, openChat()!.id)
  expect(state.notes74).toHaveLength(2)
})

test.each([
  ['forget my locker code', true],
  ['Lösch bitte den Code vom Spind', true],
  ['I forgot my locker code', false],
  ['ich hab den Spindcode vergessen', false],
  ['How do I reset a locker code?', false],
])('“%s” throws its note away: %s', async (text, isThrown) => {
  await around.say(/spind/i.test(text) ? 'Der Spindcode ist 4471' : 'My locker code is 4471')
  // Not awaited yet: where a note is to be thrown away, the turn waits for the press, and awaiting
  // it here would never end.
  const saying = around.say(text, openChat()!.id)
  if (isThrown) await around.press('yes')
  await saying
  // A note thrown away stays in the list and is only marked, so its count would tell nothing.
  expect(Boolean(state.notes74[0]!.trashed)).toBe(isThrown)
})

test.each([
  'How do I change my wifi password?',
  'Wie ändere ich mein WLAN-Passwort?',
  'Can you delete my wifi password?',
  "what's a good wifi password?",
])('“%s” shows none', async (text) => {
  await around.say(/wlan/i.test(text) ? 'Mein WLAN-Passwort ist Bergsee!2024' : 'My wifi password is Bergsee!2024')
  const saying = around.say(text, openChat()!.id)
  if (text.includes('delete')) await around.press('no')
  expect((await saying).shownNote).toBeUndefined()
})

test('each code has a note of its own, and a new one takes the place of the old', async () => {
  await around.say('My door code is 4471. My garage code is 6612')
  await around.say('change the garage code to 5519', openChat()!.id)
  // The new code stands where the old one stood, and the door's note is untouched.
  expect(state.notes74.map(({ title, text }) => [title, text])).toEqual([
    ['Door code', '4471'],
    ['Garage code', '5519'],
  ])
})

test('a code with more to its name takes the place of none', async () => {
  await around.say('My PIN is 4471')
  await around.say('My SIM PIN is 9021', openChat()!.id)
  expect(state.notes74.map(({ title, text }) => [title, text])).toEqual([
    ['PIN', '4471'],
    ['SIM PIN', '9021'],
  ])
})

test('the password of a file that could not be opened is followed by the way to open it', async () => {
  await around.say('What does it say?')
  // The locked file is added to the message by hand, with just the fields needed here, hence the
  // cast.
  openChat()!.messages[0]!.fileManifest20 = [{ name: 'contract.pdf', reason: 'locked' } as never]
  const { content } = await around.say('The password is Bluebird77', openChat()!.id)
  expect(content).toContain('To open **contract.pdf** with it, attach that again')
})

// The third column is what the model replies: which note, then the new words. The code survives
// whatever these leave out: “Spind im Schwimmbad 37” drops the PIN, yet title and code keep it. A
// reply of “4417” changes the code and leaves the title, and “Sam oils the lock” becomes a second
// line below the code.
test.each([
  [
    'note: locker code at the ward is 4471, Priya has the spare key',
    "not Priya anymore, it's Tom now. change that",
    'locker | Tom has the spare key',
    ['Locker code at the ward, Tom has the spare key', '4471'],
  ],
  [
    'apunta: la clave del trastero es 4471, la llave la tiene Pilar',
    'ya no la tiene Pilar, la tiene Rubén. corrígelo',
    'trastero | Clave del trastero, la llave la tiene Rubén',
    ['Clave del trastero, la llave la tiene Rubén', '4471'],
  ],
  [
    'Notiz: Spind im Schwimmbad 37, PIN 5512, Handtuch hängt drin',
    'das Handtuch hab ich mitgenommen, nimm das raus',
    'Spind | Spind im Schwimmbad 37',
    ['Spind im Schwimmbad 37, PIN', '5512'],
  ],
  [
    'note: the shed code is 4471, the light switch is on the left',
    'its 4417 actually, fix that',
    'shed | 4417',
    ['Shed code, the light switch is on the left', '4417'],
  ],
  [
    'note: the shed code is 4471',
    'fix the shed note: Sam oils the lock',
    'shed | Sam oils the lock',
    ['Shed code', '4471\nSam oils the lock'],
  ],
])('“%s” keeps its code when “%s” changes what stands beside it', async (told, text, order, note) => {
  await around.say(told)
  // The turn may also put a yes-or-no question to the model, which needs a plain “Yes.” and not
  // the block.
  around.models.when(isAnswering, ({ question }) =>
    /yes or no/.test(question) ? 'Yes.' : `\`\`\`correct\n${order}\n\`\`\``,
  )
  await around.say(text, openChat()!.id)
  expect(state.notes74.map(({ title, text }) => [title, text])).toEqual([note])
})

test('what was said beside a code is answered from its note, and the code by whoever has it', async () => {
  await around.say('note: Mrs Okafor, gate code 7731, allergic to nuts, leave it with the neighbour if shes out')
  const title = 'Mrs Okafor, gate code, allergic to nuts, leave it with the neighbour if shes out'
  expect(state.notes74).toMatchObject([{ title, text: '7731' }])
  await around.say('where do I leave the parcel of mrs okafor?')
  // The model gets the title, from which the code was cut out of the middle, and can answer from
  // that where the parcel goes.
  expect(JSON.stringify(askedToAnswer().at(-1)!.messages)).toContain(title)
  expect((await around.say('whats mrs okafors gate code')).shownNote).toBe(state.notes74[0]!.id)
  expect(isAnywhere('7731')).toBe(false)
})
