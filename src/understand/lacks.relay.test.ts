/*
 * Plays whole turns in which the app asks for something that an order left out, and checks what
 * the next message brings. The model's replies are set before each turn, so a test decides whether
 * a record can come from the model or just from the app's own reading. An order that needs its
 * content is told apart from an empty list that merely offers to keep something, where far less is
 * taken. What counts in the end is the list of everything kept, or the reply for a reminder.
 */
import { expect, test } from 'vitest'
import { openChat, state } from '#core/state'
import { liveNotes } from '#memory/notes/notes'
import { begunLarge } from '#rules/text'
import '#schedule/offers'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { isAnswering } from '../../tests/support/model-server'

const around = wholeTurns()

/**
 * All these lists are read together, so a record that ends up under the wrong kind, or twice,
 * fails the comparison as well.
 */
const kept = () => [
  ...liveNotes(state.notes74).map(({ text }) => text),
  ...state.goals104.list.map(({ title }) => title),
  ...state.ideas105.list.map(({ title }) => title),
  ...state.tracked104.list.map(({ title }) => title),
  ...state.meetings105.list.map(({ transcript }) => transcript),
]

test.each([
  ['make a note', 'the plumber comes on Tuesday', ['The plumber comes on Tuesday'], '```note\n```'],
  ['set a goal', 'run 10 km', ['Run 10 km'], '```goal\n```'],
  ['save an idea', 'a lamp that wakes you slowly', ['A lamp that wakes you slowly'], '```idea\n```'],
  ['record a meeting', 'we ship on Friday', ['We ship on Friday'], '```meeting\n | record\n```'],
  ['make a note', 'never mind', [], '```note\n```'],
  ['make a note', 'what is a note?', [], '```note\n```'],
  ['make a note', 'call Mum about the key', ['Call Mum about the key'], '```note\n```'],
  ['make a note', "I'll tell you later", [], '```note\n```'],
  ['make a note', 'wrong button', [], '```note\n```'],
  ['make a note', 'actually not a note, a reminder: bins tomorrow at 7', [], '```note\n```'],
  ['make a note', 'translate good morning into French', [], '```note\n```'],
  ['set a goal', 'help me find one', [], '```goal\n```'],
])('“%s” is asked what it is to say, and “%s” brings %j', async (order, answer, wanted, block) => {
  // The block comes without any content, which is what makes the app ask back.
  around.models.when(isAnswering, block)
  const { content } = await around.say(order)
  expect(content).toMatch(/^What .*\?/)
  // No model has to know what that is.
  around.models.when(isAnswering, 'All right.')
  // The chat is looked up now, after the first turn has opened it, so that the answer follows the
  // question in the same chat.
  await around.say(answer, openChat()?.id)
  expect(kept()).toEqual(wanted)
})

// The sentence is dropped on a clear "No" alone. "Here is your note!" is neither yes nor no and
// the words are kept, as a lost note can't be brought back. "gate 7" has a figure, so the "No."
// prepared for it is never asked for.
test.each([
  ['ugh my boss just walked in', 'No.', []],
  ['sekunde, es klingelt', 'No', []],
  ['ann likes lilies', 'Yes.', ['Ann likes lilies']],
  ['ann likes lilies', 'Here is your note!', ['Ann likes lilies']],
  ['the bus goes from gate 7', 'No.', ['The bus goes from gate 7']],
])(
  'whether “%s” is what the note is to say, a model judges unless it tells a figure: “%s” brings %j',
  async (answer, judged, wanted) => {
    around.models.when(isAnswering, '```note\n```')
    await around.say('make a note')
    // Two kinds of question reach the model in this turn, and they are told apart by a sentence of
    // the prompt. Rewording that prompt in isSaidMeanwhile means changing it here too.
    around.models.when(isAnswering, ({ question }) =>
      question.includes('Is that the answer to the question') ? judged : 'All right.',
    )
    await around.say(answer, openChat()?.id)
    expect(kept()).toEqual(wanted)
  },
)

// The model would say no to each of these, so a kept note proves that it wasn't asked. "Ruth"
// passes as a single capitalised word, the others as short rows joined by a comma or an "and".
test.each(['Ruth', 'spare key, blue', 'milk and eggs', 'Milch und Eier', 'llave, trastero', 'chiave e lucchetto'])(
  'no model is asked whether “%s” is what the note is to say',
  async (answer) => {
    around.models.when(isAnswering, '```note\n```')
    await around.say('make a note')
    around.models.when(isAnswering, 'No.')
    await around.say(answer, openChat()?.id)
    expect(kept()).toEqual([begunLarge(answer)])
  },
)

// These have to get as far as the model. "Moment" is capitalised like "Ruth", and "dinner’s ready"
// is as short as a row of things, yet neither may pass as the name of something.
test.each([
  'kids screaming',
  'phone rings',
  'baby woke up',
  'es klingelt',
  'deux secondes',
  'hang on',
  'one sec',
  'sorry phone',
  'lol',
  'Moment',
  'dinner’s ready',
  'un attimo',
  'espera',
])('“%s” is no note where a model says so', async (answer) => {
  around.models.when(isAnswering, '```note\n```')
  await around.say('make a note')
  around.models.when(isAnswering, 'No.')
  await around.say(answer, openChat()?.id)
  expect(kept()).toEqual([])
})

// Here nobody had to answer, so the words themselves have to look like a goal or a note. "learn to
// sail" does; "hot chocolate recipe" and "pizza tonight" don't, and a further order such as "show
// my notes" is carried out as one.
test.each([
  ['show my goals', 'learn to sail', ['Learn to sail']],
  ['show my notes', 'the boiler man is called Ted', ['The boiler man is called Ted']],
  ['show my goals', 'hot chocolate recipe', []],
  ['show my notes', 'they were there yesterday', []],
  ['show my goals', 'i’m bored', []],
  ['show my goals', 'how tall is the lighthouse?', []],
  ['show my goals', 'thanks', []],
  ['show my tasks', 'lol ok', []],
  ['show my tasks', 'translate good morning into French', []],
  ['show my notes', 'wonder if it will snow', []],
  ['show my goals', 'pizza tonight', []],
  ['show my goals', 'show my notes', []],
])('behind “%s”, where there are none, “%s” brings %j', async (order, told, wanted) => {
  await around.say(order)
  around.models.when(isAnswering, 'All right.')
  await around.say(told, openChat()?.id)
  expect(kept()).toEqual(wanted)
})

test.each(['here', 'whatever', 'there is none, put it here'])(
  'a reminder for a chat that isn’t there is kept, whatever is answered: “%s”',
  async (answer) => {
    await around.say('remind me tomorrow at 5 to call Ana, in the chat Holiday')
    // None of these answers names a chat that exists, so the place is left empty and the reminder
    // is made all the same.
    const { content } = await around.say(answer, openChat()?.id)
    expect(content).toMatch(/^Done — .*Call Ana/)
  },
)
