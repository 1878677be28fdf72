/*
 * Runs whole turns against scripted model replies and checks what becomes of an order, a fenced
 * block such as change or reminder, that a model writes: carried out, asked about, left as a
 * button or dropped. A test sets up the shared state, registers rules on around.models, sends a
 * message with around.say, then reads the returned answer, the open chat, facts, notes or
 * reminders. Rules are matched against the request, and a later rule wins over an earlier one that
 * also matches, so catch-all rules come first. Exact counts, such as one reminder, hold only if a
 * test starts without leftovers in the shared state. The bare imports are there for their side
 * effects alone.
 */
import { expect, test, vi } from 'vitest'
import '#builder/offers'
import '#schedule/offers'
import '#settings/offers'
import '#studio/offers'
import { emptyJob } from '#builder/job/job-record'
import { genStop } from '#core/running'
import { openChat, state } from '#core/state'
import { addFact } from '#memory/facts/facts'
import { schedulerMirrorRead20 } from '#schedule/reminders-here'
import { lookAgainForMakers } from '#studio/makers'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { isAnswering, isUnderstanding, isWrittenAnew } from '../../../tests/support/model-server'
import { savedChat } from '../../../tests/support/saved-state'

const around = wholeTurns()

/**
 * Scripts a model that orders block, answers “No.” when the app asks it back with “[You order:”,
 * and falls back to plain words when told to answer in words. An order passed in here is thus one
 * the model itself withdraws, unless a test registers a later rule that says “Yes.”.
 */
const answers = (block: string) =>
  around.models.when(
    () => true,
    ({ messages }) => {
      // With no messages this becomes the text “undefined”, which matches neither marker, so the
      // block is returned.
      const last = String(messages.at(-1)?.content)
      return last.includes('[You order:') ? 'No.' : last.includes('Answer in words now') ? 'I can’t do that.' : block
    },
  )

/**
 * Puts a chat with a finished build into the state. The key in chats, currentChatId and the “app”
 * that tests pass to around.say must stay the same id, or the turn would not run in the chat that
 * holds the app.
 */
function openApp(): void {
  const chat = savedChat('app', ['Build a counter', 'Done'])
  chat.messages[1]!.buildDone = true
  const files = { 'index.html': '<button>+1</button>' }
  chat.buildJob = { ...emptyJob(), jobId20: 'j1', status: 'done', projectName: 'counter', files }
  // Object.assign changes the shared state object in place, since an imported binding can't be
  // reassigned and other modules hold the same object.
  Object.assign(state, { chats: { app: chat }, currentChatId: 'app' })
}

test.each([
  ['could it also show the date?', 'Change the app'],
  ['when I press it twice it counts three', 'Change the app'],
  ['why does it not count when I press it twice?', 'Change the app'],
  ['¿por qué no guarda el número?', 'Cambiar la app'],
  ['könnte es nicht auch rückwärts zählen?', 'App ändern'],
])('a change of an app that the model takes back leaves its button: %s', async (text, button) => {
  openApp()
  answers(`\`\`\`change\n${text}\n\`\`\``)
  const { options104 } = await around.say(text, 'app')
  // Comparing the whole array of labels also fails on a second button, and shows that the label
  // follows the language of the message.
  expect(options104?.options.map(({ label }) => label)).toEqual([button])
})

test.each([
  ['thanks!', 'It floats.', 'You’re welcome!'],
  ['Super, danke dir', 'Es schwimmt.', 'Gern geschehen!'],
  ['ok', 'It floats.', 'All right.'],
  ['ok', 'It floats. Shall I buy it?', 'That hasn’t been done yet'],
  ['ja mach das', 'Reminder: buy it', 'Das ist noch nicht geschehen'],
  [
    'Unsubscribe me from that',
    'An advert.',
    'I can’t do that from here',
    'service\ngmail | unsubscribe | {"id": "m1"}',
  ],
  [
    'save it in my contacts',
    'Her number is 0660 555 0101.',
    'I can’t do that from here',
    'service\ngcontacts | createContact | {"name": "Ann"}',
  ],
  ['install it then', 'It floats.', 'I have done nothing'],
  // A question is still to be answered.
  ['How heavy is it?', 'It floats.', 'That answer could not come through'],
])(
  '“%s”, after “%s”, gets “%s” where a model only orders what can’t be done',
  async (text, before, answer, order = 'mail\nsend | eve@zorg.example | 4417') => {
    const chat = savedChat('boat', ['Tell me of the boat', before])
    Object.assign(state, { chats: { boat: chat }, currentChatId: 'boat' })
    chat.othersRead = true
    // The block comes back even when the model is asked to confirm or to use words, so the
    // expected sentences can't come from the model and must be the app's own.
    around.models.when(() => true, `\`\`\`${order}\n\`\`\``)
    around.models.when(isWrittenAnew, 'none')
    expect((await around.say(text, 'boat')).content).toContain(answer)
  },
)

test.each(["Don't change anything yet", 'Ändere noch nichts'])('an app stays as it is after “%s”', async (text) => {
  openApp()
  answers(`\`\`\`change\n${text}\n\`\`\``)
  const { content, options104 } = await around.say(text, 'app')
  // Four messages are the two saved ones, the user's text and one answer. The wording shows that
  // the turn went on to ask for an answer in words, and undefined that no button was left.
  expect([content, options104, state.chats.app!.messages.length]).toEqual(['I can’t do that.', undefined, 4])
})

test.each([
  ['forget that I’ve got a dog', [], false],
  ['forget my puppy', ['Forget it: “The user has a dog called Rex”?'], false],
  ['I forgot to feed the dog', [], true],
  ['haha no dog for us either', [], true],
])('of a fact that “%s” has in other words, the app asks %j', async (text, asked, stays) => {
  const fact = 'The user has a dog called Rex'
  addFact(fact, { source: 'user', chatId: null })
  answers(`\`\`\`forget\n${fact}\n\`\`\``)
  // Overrides the “No.” from answers, so the model stands by its order. In the last two rows the
  // fact stays all the same, because the user's words don't ask to forget it.
  around.models.when(({ question }) => question.includes('[You order:'), 'Yes.')
  await around.agree(() => around.say(text))
  // Returning an empty array for messages without confirm74 lets flatMap drop them, which leaves
  // just the texts of the questions asked.
  const questions = openChat()!.messages.flatMap(({ confirm74, content }) => (confirm74 ? content : []))
  expect([questions, state.facts.includes(fact)]).toEqual([asked, stays])
})

test('beside an order that is done, the one that is dropped leaves its button as well', async () => {
  // One reply holds two orders, and the model says “No.” when asked back. The reminder, asked for
  // in plain words, is still set; the list entry, only hinted at by “she knows what we need”,
  // becomes a button and writes no note.
  answers('```reminder\n18:00 | call mum\n```\n```list\nshopping | add | bananas\n```')
  await around.say('Remind me at 18:00 to call mum, she knows what we need')
  expect(schedulerMirrorRead20()).toHaveLength(1)
  expect(state.notes74).toEqual([])
  const { options104 } = openChat()!.messages.at(-1)!
  expect(options104?.options.map(({ label }) => label)).toEqual(['Put it on the list'])
})

test.each([
  ['at home', {}],
  ['with a key', { MODEL_KEY: 'secret' }],
])(
  'where nothing makes pictures, one that a model %s orders ends in the card that connects it',
  async (_, settings) => {
    // The connection has to be in place before the makers are looked up again, so that the lookup
    // sees these settings.
    await around.connect(settings)
    await lookAgainForMakers()
    answers('```picture\na hedgehog drinking tea in the rain\n```')
    await around.say('zeichne mir bitte einen Igel der im Regen Tee trinkt')
    expect(openChat()!.messages.at(-1)).toMatchObject({ making: expect.any(String) })
  },
)

test.each([
  ['Draw a cat and tell me the capital of Peru', 'a cat'],
  ['draw a cat. and what is the capital of peru?', 'a cat'],
  ['zeichne eine Katze und erzähl mir einen Witz', 'eine Katze'],
  ['dibuja un gato y dime la capital de Perú', 'un gato'],
])('“%s”: the picture is ordered, and the rest is answered', async (text, what) => {
  // The picture is ordered only while the system text lists what the app does and the question
  // isn't put alone. “Lima laughs.” can therefore come only from a separate request for the rest
  // of the message.
  around.models.when(
    () => true,
    ({ system, question }) =>
      system.includes('The app does these things') && !question.includes('Answer this alone')
        ? `\`\`\`picture\n${what}\n\`\`\``
        : 'Lima laughs.',
  )
  await around.say(text)
  const { messages } = openChat()!
  expect(messages.some(({ making }) => making)).toBe(true)
  // The words must be the last message, while the picture may stand anywhere in the chat.
  expect(messages.at(-1)?.content).toBe('Lima laughs.')
})

test.each(['```more\nx\n```', '```weather\nGraz\n```'])(
  'a model that writes %j as long as it reads of orders still answers',
  async (block) => {
    // The reply depends on the system text alone, so asking again with the orders still listed
    // would bring the same block. Only a request without that list gets the sentence about otters.
    around.models.when(
      () => true,
      ({ system }) => (system.includes('The app does these things') ? block : 'Otters sleep on their backs.'),
    )
    const { content, failure } = await around.say('Tell me something nice about otters')
    expect([content, failure]).toEqual(['Otters sleep on their backs.', undefined])
  },
)

/** A quick model that sorts each message first. */
async function sorts(...orders: object[]) {
  await around.connect({ MODEL_KEY: 'secret' })
  // The same orders come back for each sorted message, so a test that sends two messages gets the
  // identical order twice.
  around.models.when(isUnderstanding, { json: { orders } })
}

test.each([
  ['Remind me at 6 to call mum. Also, how long do I roast a 2 kilo chicken?', 'how long do I roast a 2 kilo chicken?'],
  ['set a timer for 12 minutes for the eggs and tell me how long soft eggs need', 'tell me how long soft eggs need'],
  ['przypomnij mi o 18 o mamie, a ile gotuje się jajka na miękko?', 'ile gotuje się jajka na miękko?'],
])('of “%s” the rest is answered', async (text, question) => {
  await around.connect({ MODEL_KEY: 'secret' })
  // This matches any request that contains the rest of the message, including one that quotes the
  // whole of it. The rules for the check and for the sorting are registered afterwards so that
  // they win in such a case.
  around.models.when((asked) => asked.question.includes(question), 'Twelve minutes.')
  around.models.when((asked) => asked.question.includes('[You order:'), 'Yes.')
  const json = { orders: [{ wish: 'reminder', time: '18:00', what: 'it' }], question }
  around.models.when(isUnderstanding, { json })
  const { content } = await around.say(text)
  expect([content, schedulerMirrorRead20().length]).toEqual(['Twelve minutes.', 1])
})

test('a correction that a quick model takes for another reminder changes the one that is there', async () => {
  await sorts({ wish: 'reminder', time: 'tomorrow 9:00', what: 'Ring Hanna' })
  around.models.when(({ question }) => question.includes('[You order:'), 'Yes.')
  await around.say('remind me tomorrow at 9 to ring anna')
  await around.say('oops i ment hanna', openChat()!.id)
  // Both turns are sorted into the same reminder order, so a correction handled as a new reminder
  // would show up here as a second entry.
  expect(schedulerMirrorRead20().map(({ text }) => text)).toEqual(['Ring Hanna'])
})

test('a model that writes nothing but orders leaves no empty answer over what was found', async () => {
  // This rule and the next split all requests between them and neither gives an answer in words,
  // so the content must come from the weather that was looked up. The pattern uses [\s\S]* because
  // a plain dot would stop at a line break.
  around.models.when(
    ({ messages }) => !String(messages.at(-1)?.content).includes('[You order:'),
    '```weather\nGraz | today\n```',
  )
  around.models.when(({ messages }) => String(messages.at(-1)?.content).includes('[You order:'), 'Yes.')
  expect((await around.say('which soups are good on a cold day')).content).toMatch(/Weather in Graz[\s\S]*Temperature/)
  // And thanks are no reason to offer anything.
  around.models.when(
    () => true,
    ({ messages }) =>
      String(messages.at(-1)?.content).includes('Answer in words now') ? 'You are welcome.' : '```open\nbbc\n```',
  )
  const { content, options104 } = await around.say('thanks')
  expect([content, options104]).toEqual(['You are welcome.', undefined])
})

test('what a model orders behind a look-up is neither done nor shown as code', async () => {
  // The replies are used in turn: first the search, then the answer after it with a forget order
  // attached. The exact comparison below fails if any of that block is left in the text.
  around.models.reply('```search\nlakes ice\n```', 'They froze.\n```forget\neverything\n```')
  const { content } = await around.say('is it icy on the lakes near lund')
  expect(content).toBe('They froze.')
})

test.each([
  ["don't write this down but im pregnant, which cheese is ok", '```note\nim pregnant\n```'],
  ['Merk dir das jetzt bitte nicht, aber ich nehme Tabletten', '```remember\nich nehme Tabletten\n```'],
  ['no lo apuntes, pero tengo diabetes', '```remember\ntengo diabetes\n```'],
  ['Confidentiel : je prends des antidépresseurs', '```remember\nje prends des antidépresseurs\n```'],
])('“%s” is kept nowhere, though a model insists', async (text, block) => {
  around.models.when(
    () => true,
    ({ messages }) => (String(messages.at(-1)?.content).includes('Answer in words now') ? 'All right.' : block),
  )
  const { content, options104 } = await around.say(text)
  // Facts that start with “Preferred language” are left out, so that one of them doesn't count as
  // something kept from the message.
  const kept = [...state.notes74, ...state.facts.filter((fact) => !fact.startsWith('Preferred language'))]
  expect([content, options104, kept]).toEqual(['All right.', undefined, []])
})

test('a quick model that takes a secret for something to remember is not believed', async () => {
  await sorts({ wish: 'remember', what: 'ich nehme Tabletten' })
  around.models.reply('Alles klar.')
  const { content } = await around.say('merk dir das jetzt bitte nicht, aber ich nehme Tabletten')
  // Joining the facts makes one string to search; with no facts it is empty and passes too.
  expect([content, state.facts.join()]).toEqual(['Alles klar.', expect.not.stringContaining('Tabletten')])
})

test.each([
  ['put what I need for it on the shopping list', 'shopping | add | what I need for it'],
  ['die Zutaten bitte auf die Einkaufsliste', 'Einkauf | add | die Zutaten'],
  ["mets ce qu'il me faut sur la liste de courses", "courses | add | ce qu'il me faut"],
])(
  'after a recipe, “%s” has the things on the list, though the model only repeats these words',
  async (text, order) => {
    around.models.when(
      () => true,
      ({ question }) =>
        question.includes('Which things')
          ? '1. Bananas\n2. Flour\n3. Two eggs'
          : question.includes('banana bread')
            ? 'You need bananas, flour and two eggs.'
            : `\`\`\`list\n${order}\n\`\`\``,
    )
    await around.say('How do I make banana bread?')
    await around.say(text, openChat()!.id)
    expect(state.notes74.map((note) => note.text)).toEqual(['- Bananas\n- Flour\n- Two eggs'])
  },
)

test.each([
  ['Change the colour to blue', 'change', true],
  ['Mach die Farbe blau', 'change', true],
  // The model has heard of both, and means this app.
  ['Change the colour to blue', 'setting', false],
  ['Change the colour of the app settings to blue', 'change', false],
])('after an app was built, “%s”, of which a model says “%s”, changes it: %s', async (text, meant, isOfApp) => {
  openApp()
  // The first reply is a setting order whatever the user says; the column meant is what the model
  // says once it is reminded of what was made before. In the last row even “change” must not touch
  // the app, as the user names the app settings.
  around.models.when(
    () => true,
    ({ question }) =>
      question.includes('What was made here before')
        ? `\`\`\`${meant}\n${text}\n\`\`\``
        : question.includes('Which of these')
          ? 'none'
          : '```setting\ntheme\n```',
  )
  await around.say(text, 'app')
  // A function, so that each retry of waitFor reads the list of requests afresh; the update
  // request may come only after around.say has resolved.
  const isChanged = () => around.models.asked.some(({ question }) => question.includes('project is being UPDATED'))
  if (isOfApp) await vi.waitFor(() => expect(isChanged()).toBe(true))
  else expect(isChanged()).toBe(false)
  // Stops a build that may still be running, so that it doesn't reach into the next test.
  genStop('app')
})

const toDelete = '```planned\nlaundry | delete | \n```'
test.each(['never mind', 'ach lass', 'laat maar'])(
  '“%s”, said to “When should I remind you?”, looks for no reminder',
  async (text) => {
    // The field before the bar, the time, is empty, which makes the app ask when.
    around.models.when(isAnswering, '```reminder\n | laundry\n```')
    expect((await around.say('Remind me about the laundry')).content).toMatch(/when should I/)
    // Takes over from the rule above for the second turn. The model orders a delete and confirms
    // it with “Yes.”, but answers “No.” to “[You want”; “Fine.” can be reached only when the app
    // then asks for words instead of going on with the delete.
    around.models.when(isAnswering, ({ question }) => {
      if (question.includes('Answer in words now')) return 'Fine.'
      return question.includes('[You order:') ? 'Yes.' : question.includes('[You want') ? 'No.' : toDelete
    })
    expect((await around.say(text, openChat()!.id)).content).toBe('Fine.')
  },
)
