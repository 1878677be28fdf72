/*
 * Sends messages that hold several wishes, or something that only looks like one, and checks that
 * what was wanted is done and nothing is done twice. Many scripts choose their reply by what the
 * question contains: a model that has ordered only a part is asked again, and that second question
 * is known by words such as “Is anything else ordered”, “Ordered already” or “Nothing has been
 * done yet”. Results are read from the notes, the reminders, the life log and the assistant's
 * messages, and where the cost matters the calls are counted.
 */
import { expect, test } from 'vitest'
import '#schedule/offers'
import { openChat, state } from '#core/state'
import { lifeLog98List } from '#memory/log/life-log'
import { schedulerMirrorRead20 } from '#schedule/reminders-here'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { isAnswering, isUnderstanding, type Reply } from '../../../tests/support/model-server'

// Of two wishes of a message none is lost, whoever finds out what they are.

const around = wholeTurns()
const reminders = () => schedulerMirrorRead20().map(({ text }) => text)
const answers = () => openChat()!.messages.flatMap(({ role, content }) => (role === 'assistant' ? [content] : []))

test.each([
  ['Remind me at 6 to call Ann and tell me the capital of Peru', 'tell me the capital of Peru', 'Call Ann'],
  ['Was ist die Hauptstadt von Peru? Und erinnere mich um 6 an Ann', 'Was ist die Hauptstadt von Peru?', 'Ann'],
  ['六点提醒我给安娜打电话，告诉我秘鲁的首都', '告诉我秘鲁的首都', '给安娜打电话'],
])('“%s”: the reminder is set by its words, and a model is asked “%s” alone', async (text, question, reminder) => {
  around.models.when(isAnswering, 'Lima.')
  await around.say(text)
  expect(reminders()).toEqual([reminder])
  // The line about the reminder comes first and the model's answer second, also in the German row,
  // where the question stands before the reminder.
  expect(answers()).toEqual([expect.any(String), 'Lima.'])
  expect(around.models.asked.filter(isAnswering).map((one) => one.question)).toEqual([question])
})

const search: Reply = { calls: [{ name: 'search_web', arguments: { query: 'ferry to Bergen' } }] }
const oats = '```list\nShopping list | add | oats\n```'

// The replies are used up one after the other. The order comes in the same reply as the search, as
// a block beside it, after the search, or only in a third reply once the answer is there. In each
// case the oats are noted once, and the last message is the plain sentence without its block.
test.each<[string, Reply[]]>([
  ['orders the one beside a call', [{ ...(search as object), text: oats }, 'At nine.']],
  ['writes the call as a block', [`${oats}\n\`\`\`search\nferry to Bergen\n\`\`\``, 'At nine.']],
  ['orders the other behind what it has found', [search, `${oats}\nAt nine.`]],
  ['forgets the other one', [search, 'At nine.', oats]],
])('a model with a key that looks one wish up and %s does both', async (_, replies) => {
  await around.connect({ MODEL_KEY: 'secret' })
  around.models.reply(...replies)
  await around.say('see when the next ferry leaves for Bergen, and put some more oats on the list while you are at it')
  expect(state.notes74.map(({ text }) => text)).toEqual(['- oats'])
  expect(answers().at(-1)).toBe('At nine.')
})

test('a quick model at home that orders one of two wishes is asked for the other', async () => {
  await around.connectQuickOne()
  const list = { wish: 'list', list: 'Shopping list', way: 'add', what: 'oats' }
  const reminder = { wish: 'reminder', time: 'tomorrow 9:00', what: 'Call Ann' }
  // The list is ordered at first, and the reminder only when the question says what is “Ordered
  // already”. With a single question, Call Ann would be left undone.
  around.models.when(isUnderstanding, ({ question }) => ({
    json: { orders: [question.includes('Ordered already') ? reminder : list] },
  }))
  await around.say('stick some of those oats on the list would you, and remind me about calling Ann, tomorrow 9ish')
  expect([state.notes74.map(({ text }) => text), reminders()]).toEqual([['- oats'], ['Call Ann']])
})

// Asked for the rest, the model offers “1 croissant” in one row and “1 friend” in the other. The
// croissant is logged and the friend is not, so a second reply can't log whatever it likes.
test.each([
  ['un café et un croissant ce matin', 'un café', '1 croissant', ['Café', 'croissant']],
  ['had a coffee with a friend this morning', 'coffee', '1 friend', ['Coffee']],
])('of “%s”, a model at home has logged “%s” and is asked for the rest', async (text, first, second, logged) => {
  const block = (what: string) => `\`\`\`log\n${what}\n\`\`\``
  around.models.when(isAnswering, ({ question }) => {
    // Every check gets a yes, so what is kept out of the log here is kept out by the code and not
    // by the model.
    if (question.includes('yes or no')) return 'Yes.'
    return question.includes('Is anything else ordered') ? block(second) : block(first)
  })
  await around.say(text)
  // An entry without a metric becomes false and makes the comparison fail, instead of being passed
  // over.
  expect(lifeLog98List().map((entry) => 'metric' in entry && entry.metric)).toEqual(logged)
})

test('of three wishes a model at home takes up two, and is asked for the third', async () => {
  const key = 'the spare key is with Mrs Dunn at no 12'
  const two = '```list\nShopping list | add | batteries\n```\n```reminder\ntoday 19:00 | call gran\n```'
  around.models.when(isAnswering, ({ question }) => {
    if (question.includes('yes or no')) return 'Yes.'
    return question.includes('Is anything else ordered') ? `\`\`\`note\n${key}\n\`\`\`` : two
  })
  await around.say(`batteries on the shopping list, remind me at 7 tonight to call gran, and note that ${key}`)
  // Sorting puts the list with its hyphen before the note about the key, whichever of the two was
  // written first.
  expect([reminders(), state.notes74.map(({ text }) => text.toLowerCase()).sort()]).toEqual([
    ['Call gran'],
    ['- batteries', key.toLowerCase()],
  ])
})

// In the last row the 9 belongs to coffees that were drunk already. The model still orders a
// reminder for 21:00 about Tom, and none may be set.
test.each([
  [
    'had 2 coffees at last, and the dentist is on Thursday at 10:20',
    'log\n2 coffees',
    'Thursday 10:20 | dentist',
    ['Dentist'],
  ],
  [
    'tell me at 4 to leave, and oh, I drank 2 coffees already',
    'log\ndrank 2 coffees',
    'today 16:00 | leave',
    ['Leave'],
  ],
  ['had 2 coffees at 9 with Tom, and he was late', 'log\n2 coffees', 'today 21:00 | Tom', []],
])(
  'of “%s” a model at home has logged the coffees, and is asked for what has its time',
  async (text, first, second, set) => {
    around.models.when(isAnswering, ({ question }) => {
      if (question.includes('yes or no')) return 'Yes.'
      // The reminder is given only if the second question shows the form of a reminder block. A
      // second question without it gets the coffees again, and the length of 1 below would show an
      // entry made twice.
      return `\`\`\`${question.includes('```reminder') && question.includes('Is anything else') ? `reminder\n${second}` : first}\n\`\`\``
    })
    await around.say(text)
    expect([lifeLog98List().length, reminders()]).toEqual([1, set])
  },
)

test('of “kaas, brood en appels”, a model at home has taken up the cheese alone, and is asked for the rest', async () => {
  const block = (what: string) => `\`\`\`list\nboodschappen | add | ${what}\n\`\`\``
  around.models.when(isAnswering, ({ question }) => {
    if (question.includes('yes or no')) return 'Yes.'
    // The second reply names the cheese once more beside bread and apples. The list still ends
    // with three lines, so what is on it already isn't added again.
    return block(question.includes('Is anything else ordered') ? 'kaas, brood, appels' : 'kaas')
  })
  await around.say('zet kaas, brood en appels op de boodschappenlijst')
  expect(state.notes74.map(({ text }) => text)).toEqual(['- kaas\n- brood\n- appels'])
})

test.each([
  ['Einkaufsliste: Nudeln, Tomaten', 'aber Basilikum fehlt', 'list\nEinkaufsliste | add | Basilikum', /Basilikum/],
  ['log 2 coffees', "et un jus d'orange", "log\n1 jus d'orange", /orange/],
])(
  '“%s”, then “%s”: a model at home that only chats is shown the order once more',
  async (before, text, order, kept) => {
    // “aber Basilikum fehlt” names no list, and “et un jus d'orange” doesn't say that it is to be
    // logged, so both need this earlier message in the same chat.
    await around.say(before)
    around.models.when(isAnswering, ({ question }) => {
      if (question.includes('yes or no')) return 'Yes.'
      return question.includes('Nothing has been done yet') ? `\`\`\`${order}\n\`\`\`` : 'Goes well with it!'
    })
    await around.say(text, openChat()!.id)
    expect(JSON.stringify([state.notes74, lifeLog98List()])).toMatch(kept)
  },
)

test.each([
  ['says so', '', 'no answer'],
  ['orders the same once more', '', oats],
  ['with a key says so', 'key', 'No answer.'],
])('what is only asked in passing gets no second answer where a model %s', async (_, key, reply) => {
  const clause = 'who puts that back in the fridge.'
  await around.connect({ MODEL_KEY: key })
  around.models.when(isUnderstanding, () => ({
    json: { orders: [{ wish: 'list', list: '', way: 'add', what: 'oats' }] },
  }))
  // A question that starts with the clause would be about the passing remark alone. Whether the
  // model then has no answer or orders the oats again, they are noted once and the chat keeps one
  // answer.
  around.models.when(isAnswering, ({ question }) => (question.startsWith(clause) ? reply : oats))
  await around.say(`no wait, no oats left. ${clause} back on the list`)
  expect(state.notes74.map(({ text }) => text)).toEqual(['- oats'])
  expect(answers()).toHaveLength(1)
})

test.each([
  ['back on nights. has dad any antibiotics left', 'The last one was on Friday.'],
  ['oh no. add wine so', '```list\nshopping | add | wine\n```'],
])('right after a reminder, “%s” costs a model at home one call', async (text, reply) => {
  await around.say('remind me on Monday at 8 to feed the hens')
  around.models.when(isAnswering, reply)
  await around.say(text, openChat()!.id)
  // The count runs over both turns. If the second message has its one call, none is left for the
  // reminder, which has to be set by its words.
  expect(around.models.asked.filter(isAnswering)).toHaveLength(1)
})

test.each([
  'Is this right: remind me on Monday at 9 for sending the report',
  'Come si dice in inglese? Ricordami domani alle 9 di chiamare Anna',
])('what only stands in a question about its words is done by nobody: “%s”', async (text) => {
  // “Ricordami domani alle 9” has a time and a thing to do, but here it is the sentence to be
  // translated.
  around.models.when(isAnswering, 'Almost.')
  await around.say(text)
  expect(reminders()).toEqual([])
})

test('a reminder that was ordered beside a question is set, though a small model only answers that', async () => {
  // This reply holds no order, so the reminder can only come from the words of the message.
  around.models.when(isAnswering, 'Early in the morning.')
  await around.say('When is it best to water basil? And remind me tomorrow at 6 to water it')
  expect(reminders()).toEqual(['Water it'])
  expect(answers().join(' ')).toContain('Early in the morning.')
})
