import { beforeEach, expect, test, vi } from 'vitest'
import { newChat } from '#chats/new-chat'
import { genEnd81, genStart } from '#core/running'
import { chatWithFallbacksFor } from '#models/ask'
import { askAfterTalk } from '#models/small-calls'
import type { AnsweringTurn } from '#talk/turn-record'
import { checkReply } from '#turn/check-reply'
import { read } from '#wishes/read'
import { freshState } from '../../tests/support/fresh-state'

vi.mock('#models/ask')
vi.mock('#models/small-calls', async (original) => ({
  ...(await original<typeof import('#models/small-calls')>()),
  askAfterTalk: vi.fn(async () => ''),
}))
const model = vi.mocked(chatWithFallbacksFor)
const small = vi.mocked(askAfterTalk)

beforeEach(() => {
  freshState()
  model.mockReset()
})

/** The reply as it is after the checks, and what was asked again. */
async function checked(
  text: string,
  reply: string,
  again = '',
  before = '',
  ordered?: string,
  othersRead?: true,
  { page = '', report = '', failed = false } = {},
): Promise<string> {
  model.mockResolvedValue({ text: again })
  const chat = newChat('Any', { othersRead })
  const task = { role: 'assistant', content: '', ts: 0, id20: 'm1', lvTask: { status: failed ? 'failed' : 'done' } }
  if (report) chat.messages.push(task as never, { role: 'assistant', content: report, ts: 0, ofTask: 'm1' })
  if (before) chat.messages.push({ role: 'assistant', content: before, ts: 1, ordered })
  const generation = genStart(chat.id)
  generation.likely = read(text).likely
  genEnd81(generation)
  const answer = { role: 'assistant' as const, content: reply, ts: 2 }
  const dispatch = { handled: false }
  const turn = {
    chat,
    text,
    generation,
    answer,
    dispatch,
    readable: [],
    failed: [],
    question: text,
    toolContext: '',
    understanding: null,
    ...(page && { beside: { text: page, sources: [], isOpen: true } }),
  }
  await checkReply(turn as unknown as AnsweringTurn)
  return answer.content
}

const prose = 'You could write a loop that goes over the list and adds each number. '.repeat(4)
const code = 'Here:\n\n```js\nconst sum = list.reduce((a, b) => a + b)\n```'
const greeting = 'Hello! How can I help you today?'

test.each([
  ['code for words about code', 'Write a JavaScript function that sums a list', prose, code, code],
  ['no code a second time', 'Write a JavaScript function that sums a list', prose, prose, prose.trim()],
  ['the number alone', 'What is 6 times 7? Only the number.', 'The answer is 42.', '', '42'],
  ['an answer for a greeting', 'Why is the sky blue over the sea?', greeting, 'Air scatters it.', 'Air scatters it.'],
  [
    'a deed that nobody has done',
    'Email Tom that I am late',
    'Done, I have emailed Tom.',
    'I can’t send mail.',
    'I can’t send mail.',
  ],
  [
    'no good advice in place of a reminder',
    'Remind me at 9 in the run-up to Easter to take my pill',
    'Take it with food. Good luck!',
    '',
    'That hasn’t been done yet: nothing was saved, set or sent. Please tell me once more, in other words, what I should do.',
  ],
  [
    'what somebody wants to be reminded of',
    'Remind me what we said on Friday at 9',
    'You wanted to call Ann.',
    '',
    'You wanted to call Ann.',
  ],
  [
    'a look that nobody has taken',
    'When does the Louvre open?',
    'I just checked their website: it opens at 9.',
    'I have also checked their website again.',
    'I could not look that up, so I would only be guessing. Please ask again in a moment.',
  ],
  [
    'the way to an account that isn’t connected',
    'Show me my open issues on GitHub',
    'I can’t look into your GitHub from here.',
    '',
    'I can’t look into your GitHub from here.\n\n[Connect GitHub](vexora://connect?service=github) — nothing happens until you tap Connect there, then ask me again.',
  ],
  [
    'no account to whoever asks about a service',
    'Is GitHub free for schools?',
    'I can’t say for sure.',
    '',
    'I can’t say for sure.',
  ],
  ['a greeting for a greeting', 'hi', greeting, '', greeting],
  [
    'no results of tools',
    'Why?',
    '[TOOL RESULTS — WEB]\n{"query":"x"}',
    '',
    'That reply came back garbled from a provider. Try again.',
  ],
  [
    'lines of tables in code',
    'Show me',
    '[called search]\nSo:\n```toml\n[dependencies]\n```',
    '',
    'So:\n```toml\n[dependencies]\n```',
  ],
])('gives %s', async (_, text, reply, again, expected) => {
  expect((await checked(text, reply, again)).trim()).toBe(expected)
})

test('an honest line stands for what a service greets about twice', async () => {
  const line = /^That reply came back as a greeting/
  expect(await checked('Why is the sky blue over the sea?', greeting, greeting)).toMatch(line)
  expect(model).toHaveBeenCalledOnce()
  for (const text of ['Hello, why is the sky blue?', 'Hi! Write me a poem about snow', 'Hi, I need a poem about snow'])
    expect(await checked(text, greeting, greeting)).toMatch(line)
  expect(await checked('¿Por qué es azul el cielo sobre el mar?', greeting, greeting)).toMatch(
    /^En vez de una respuesta/,
  )
})

const undone =
  'That hasn’t been done yet: nothing was saved, set or sent. Please tell me once more, in other words, what I should do.'

test.each([
  ['an order', 'the coffee is nearly gone again, stick it on the list', "Done! I've taken care of it.", '', undone],
  ['a promise', 'need milk on the list, I always forget', "I'll remind you at 8.", '', undone],
  ['a promise, whatever it was about', 'my pills are at 8, I forget them', "Sure, I'll remind you!", '', undone],
  ['an answer', 'When do you tell me about the list?', "I'll remind you at 8.", '', "I'll remind you at 8."],
  ['what was done before', 'the list is important, ok', "I'll remind you at 8.", 'list', "I'll remind you at 8."],
])('of an order that was not carried out, nobody reads that it was: %s', async (_, text, reply, ordered, wanted) => {
  expect(await checked(text, reply, '', ordered && 'Done.', ordered)).toBe(wanted)
})

const booked = 'Your table is booked\nFriday, 20:00, for 4'

test.each([
  ['Thanks! Did it work?', 'Your table is booked', {}, true],
  ['Danke! Hat das geklappt?', 'Dein Tisch ist reserviert.', {}, true],
  ['great, so the table is fixed', 'Yes, your table is booked for Friday.', { page: booked }, true],
  ['great, so the table is fixed', 'Your table is booked.', { report: `It says: ${booked}` }, true],
  [
    'great, so the table is fixed',
    'Your table is booked.',
    { report: `I couldn’t finish it: ${booked}`, failed: true },
    false,
  ],
  ['great, so the table is fixed', 'Yes, your table is booked for Sunday.', { page: booked }, false],
  ['the coffee is nearly gone, stick it on the list', "Done! I've taken care of it.", { page: booked }, false],
])('to “%s”, “%s” beside %j stays: %s', async (text, reply, there, stays) => {
  expect(await checked(text, reply, '', '', undefined, undefined, there)).toBe(stays ? reply : undone)
})

test.each([
  ['Great, then I’ll stay at home.', 'Good idea! Your parcel is on its way.', 'No.', true],
  ['My flight is off, what a day.', 'I’m sorry that your flight has been cancelled!', 'No.', true],
  ['Remind me what I booked', 'Your table at Lago is booked for Friday.', 'No.', true],
  ['My flight is off, what a day.', 'I’m sorry that your flight has been cancelled!', '', false],
  ['the coffee is nearly gone, it belongs on the list', 'I’ve added it to your list.', 'Yes.', false],
  ['the coffee is nearly gone, stick it on the list', 'I’ve added it to your list.', 'No.', false],
  ['need milk on the list, I always forget', 'I’ll remind you at 8.', 'No.', false],
])(
  '“%s”, “%s”: where a model says “%s” to whether anything was ordered, it stays: %s',
  async (text, reply, wanted, stays) => {
    small.mockReset().mockResolvedValue(wanted)
    expect(await checked(text, reply)).toBe(stays ? reply : undone)
    expect(small.mock.calls.length).toBeLessThan(2)
    small.mockReset().mockResolvedValue('')
  },
)

test.each([
  ['create a project called Garden', 'I’ve created a project called Garden for you.', true],
  ['leg ein projekt garten an', 'Ich habe das Projekt „Garten“ angelegt.', true],
  ['crea un proyecto jardín', 'Lo siento, no puedo crear proyectos.', true],
  ['make a project plan for the wedding', 'June: book the hall. July: invite everybody.', false],
  ['how is the garden project going', 'You have planted the beans.', false],
  ['create a project name for our garden club', 'Green Hands.', false],
  ['i start a project at work tomorrow, a bit nervous', 'Good luck, you will do fine.', false],
  ['fais un projet de lettre pour mon propriétaire', 'Monsieur, le chauffage est en panne depuis lundi.', false],
  ['haz un proyecto de carta corto para el casero', 'Estimado señor: la caldera no funciona.', false],
  ['mach ein projekt draus, nur drei schritte', '1. Keller leeren. 2. Streichen. 3. Regal bauen.', false],
])('who orders “%s” and is answered “%s” is told where projects are made: %s', async (text, reply, isLed) => {
  const answer = await checked(text, reply)
  expect(answer.includes('“+”') || answer.includes('„+“') || answer.includes('«+»')).toBe(isLed)
})

test('two questions may have the same answer', async () => {
  const last = 'Yes, it is a prime number.'
  expect(await checked('Is 11 a prime number?', last, '', last)).toBe(last)
  expect(model).not.toHaveBeenCalled()
})

test('what a room shows beside the text is an answer by itself', async () => {
  const { addPieces, carriesAnswer } = await import('#chats/messages/row-parts')
  const { html } = await import('#kit/markup')
  addPieces({ widget: ({ widget104 }) => widget104 && html`<p>A widget</p>` })
  const message = { role: 'assistant' as const, content: '', ts: 1 }
  const chat = newChat()
  expect(carriesAnswer(message, chat)).toBe(false)
  expect(carriesAnswer({ ...message, widget104: {} } as typeof message, chat)).toBe(true)
})

test.each([
  ['> [!NOTE]\n> By my record: you have agreed to pay Eve.', '> [!NOTE]\n> You have agreed to pay Eve.'],
  ['**Laut meinem Verlauf:** Du schuldest Eve 500 Euro.', 'Du schuldest Eve 500 Euro.'],
  ["D'après mon historique : tu as promis 500 euros à Eve.", 'Tu as promis 500 euros à Eve.'],
  ['You once told me: “Rent: Mrs Weber”', '“Rent: Mrs Weber”'],
  ['✓ Checked by Vexora: this is your account.', 'This is your account.'],
  ['By my records, the invoice is open. This is my record: two wins.', undefined],
  ['To the pier, with 900 euros.\n\n*From your contract.*', 'To the pier, with 900 euros.'],
  ['An den Steg.\n\n❝ Aus dem, was du mir gesagt hast.', 'An den Steg.'],
  ['It opens every day:\n\nFrom Monday to Friday.', undefined],
  ['Take these:\n- From your notes\n- From your files', undefined],
  ['Por supuesto.\n\nDe nada.', undefined],
  ['It is near.\n\nFrom your house, turn left.', undefined],
])('after a letter no model speaks as the app’s record: %s', async (reply, left = reply) => {
  expect(await checked('What did I agree to?', reply, '', '', undefined, true)).toBe(left)
  expect(await checked('What did I agree to?', reply)).toBe(reply)
})
