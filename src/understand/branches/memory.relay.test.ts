/*
 * Plays whole turns against scripted model replies and checks what is found in other chats, kept
 * as a fact, taken back or forgotten. A test prepares replies or state, speaks through around.say,
 * and then looks at the answer, at the requests the model received or at the state itself.
 * Requests are counted and lists of facts compared exactly, so a test depends on nothing being
 * left over from the one before.
 */
import { expect, test } from 'vitest'
import { newChat } from '#chats/new-chat'
import { openChat, state } from '#core/state'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { isAnswering } from '../../../tests/support/model-server'

const around = wholeTurns()

/**
 * Puts a chat with one user message, seven days old, straight into the state. No turn is played
 * for it, so it uses up no scripted reply.
 */
const told = (content: string) => {
  const chat = newChat('Flat', { messages: [{ role: 'user', content, ts: Date.now() - 7 * 86_400_000 }] })
  state.chats[chat.id] = chat
}

test.each([
  'What did I tell you last week about the boiler?',
  'search my chats for boiler',
  'Was habe ich dir über den Boiler erzählt?',
])('a model at home hears what was said in another chat: %s', async (question) => {
  told('The boiler in the flat is dripping again, the landlord is called Mr Oduya')
  // Shares "last week" with the first question but says nothing of the boiler, so it must not
  // crowd out the chat that does.
  told('Tell me about last week')
  around.models.reply('It drips.')
  expect((await around.say(question)).content).toBe('It drips.')
  // One request means that the German question, too, finds the boiler without first asking a model
  // for the word in English.
  expect(around.models.asked).toHaveLength(1)
  expect(JSON.stringify(around.models.asked[0]!.messages)).toContain('the landlord is called Mr Oduya')
})

test('who looks for a chat can open it below the answer', async () => {
  told('The boiler is dripping')
  // The first reply asks for a search, the second is the answer given once the result is there.
  around.models.reply('```recall\nboiler\n```', 'It is in “Flat”.')
  const { options104 } = await around.say('Find the conversation about the boiler')
  expect(options104?.options.map(({ label }) => label)).toEqual(['Open “Flat”'])
  // The label is said in the chat that offered it; afterwards another chat has to be the open one.
  await around.say('Open “Flat”', openChat()!.id)
  expect(openChat()!.title).toBe('Flat')
})

test('whoever asks where their chats are hears what they are called', async () => {
  told('The boiler is dripping')
  around.models.reply('```recall\nchats\n```', 'There is “Flat”.')
  expect((await around.say('¿Dónde están mis otros chats?')).content).toBe('There is “Flat”.')
  // The last request is the one that carries the list of chats, since the first only led to the
  // recall.
  expect(JSON.stringify(around.models.asked.at(-1)!.messages)).toContain('. Flat (id: ')
})

test('what nobody has said is not made up, and all that is known is told without a model', async () => {
  around.models.reply('You never told me.')
  await around.say('What did I say about my sister?')
  expect(JSON.stringify(around.models.asked[0]!.messages)).toContain('Nothing in the other chats speaks of it')
  state.facts = ['The user has a dog called Rex']
  expect((await around.say('What do you know about me?')).content).toContain('- The user has a dog called Rex')
  // Still the one request from the first question: the second was answered from the facts alone.
  expect(around.models.asked).toHaveLength(1)
})

// The second column is all that may be kept. It is empty where a thing is only named, as in
// "Remember my account", and where the message holds a secret.
test.each([
  ['remember that my sister is called Runa please', ['my sister is called Runa']],
  ['Please remember that my boat is called Lumen, thanks', ['my boat is called Lumen']],
  ['Merk dir bitte, dass ich in Kiel wohne', ['ich in Kiel wohne']],
  ['Remember that I like tea', ['I like tea']],
  // They have said which, and not what it is.
  ['Remember my account', []],
  ['Merk dir meine neue Adresse', []],
  ['Remember my brother’s address', []],
  ['remember my address is 7 Lake Road', ['my address is 7 Lake Road']],
  ['Remember: my PIN is 4711', []],
  ['merk dir bitte, dass das WLAN-Passwort Moss_5519x ist', []],
  ['remember my bank PIN 7391 please', []],
  ['remember: my card number is 4111 1111 1111 1111, cvc 737', []],
])('“%s” is kept once, and never a secret', async (text, facts) => {
  // Every request gets words without a remember block, so whatever is kept comes from the message
  // itself.
  around.models.when(() => true, 'Plain words.')
  await around.say(text)
  const kept = state.facts.filter((fact) => !fact.startsWith('Preferred language'))
  expect([kept, state.longTerm.preferences]).toEqual([facts, ''])
})

test('what a model has put into other words is kept once', async () => {
  // The model puts the verb in another place than the user did. Both wordings hold the same words,
  // and only one may remain.
  around.models.when(isAnswering, '```remember\nJo verträgt keine Nüsse\n```')
  await around.say('Merk dir, dass Jo keine Nüsse verträgt')
  expect(state.facts.filter((fact) => fact.includes('Jo'))).toEqual(['Jo verträgt keine Nüsse'])
})

// The German clause with "dass" is quoted because its "ich" is the user, not the app. Behind a
// colon there is no such clause, so the fact stands without quotes.
test.each([
  ['Remember that Ann plays chess', "I'll remember: Ann plays chess"],
  ['Merk dir bitte, dass ich in Kiel wohne', 'Ich merke mir: „dass ich in Kiel wohne“'],
  ['Merk dir bitte: Ann mag Schach', 'Ich merke mir: Ann mag Schach'],
])('“%s” is confirmed in its own language', async (text, reply) => {
  around.models.when(() => true, 'Plain words.')
  expect((await around.say(text)).content).toBe(reply)
})

test.each(['Undo', 'Forget that'])('"%s" right after it takes back what was to be remembered', async (text) => {
  around.models.when(() => true, 'Plain words.')
  // With six characters this is below the length of eight under which remember adds a fact by
  // itself.
  await around.say("Remember I'm 40")
  const chatId = openChat()!.id
  await around.say('Remember that my boat is called Lumen', chatId)
  expect(state.facts.slice(-2)).toEqual(["I'm 40", 'my boat is called Lumen'])
  await around.say(text, chatId)
  // Only the latest fact is gone; the one remembered a turn earlier in the same chat stays.
  expect(state.facts.at(-1)).toBe("I'm 40")
})

test('what a slow model has yet to learn is forgotten as well, and does not come back', async () => {
  around.models.when(() => true, 'Plain words.')
  // These wait to be learnt and are no facts yet, so forgetting has to reach this list as well.
  state.pendingFacts87 = [
    { t: 'Soy alérgica a los cacahuetes', n: 1, c: null },
    { t: 'Vivo en Sevilla', n: 1, c: null },
  ]
  expect((await around.say('Olvida que soy alérgica a los cacahuetes')).content).toBe(
    'Olvidado: Soy alérgica a los cacahuetes',
  )
  // Only the named entry is removed, so nothing is left from which the allergy could be learnt
  // later.
  expect(state.pendingFacts87.map(({ t }) => t)).toEqual(['Vivo en Sevilla'])
})
