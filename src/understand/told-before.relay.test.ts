/*
 * Plays whole chats against a scripted model and checks what “that”, “this recipe” or “the second
 * one” is taken to mean when the user wants it kept. A test first sets what the model will answer,
 * then sends messages with `around.say`, and finally looks at the notes, facts, meetings or files
 * that have come of it. The scripted replies are often poor on purpose, such as a note that holds
 * only “that”, so the right text has to come from the chat itself. Messages go to the open chat by
 * its id, since an order can only point back within one chat.
 */
import { expect, test, vi } from 'vitest'
import '#documents/offers'
import '#studio/offers'
import { genStart } from '#core/running'
import { openChat, state } from '#core/state'
import { liveNotes } from '#memory/notes/notes'
import { begunLarge } from '#rules/text'
import { wishes } from '#studio/wishes'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { readAlone } from '#understand/by-words'
import { isAnswering, isUnderstanding, isWrittenAnew } from '../../tests/support/model-server'

/**
 * Shared by all tests here. Many of them compare the full list of notes, which only holds if no
 * note is left from the test before.
 */
const around = wholeTurns()

/**
 * The bold first line matters: the tests expect “Lentil soup” as the title wherever the order
 * gives no name, and the whole text, heading included, as the note.
 */
const soup = '**Lentil soup**\n\n- 200 g red lentils\n- 1 onion\n\nFry the onion and simmer it all for 20 minutes.'
const notes = () => liveNotes(state.notes74).map(({ title, text }) => [title, text])

/** A model at home that answers with this first, and with that afterwards. */
function answers(...replies: string[]): void {
  // Each call takes the next reply off the list until one is left, and that one is then given for
  // good. `answers(soup, block)` gives the soup once and the block for every later question; with
  // a single reply, all questions get the same.
  around.models.when(isAnswering, () => (replies.length > 1 ? replies.shift()! : replies[0]!))
}

// The model's second reply is empty, or only echoes the user's words. In all three rows the note
// must still hold the recipe.
test.each([
  ['Save this recipe', ''],
  ['Keep that one in my notes', '```note\nthat one\n```'],
  ['Speicher dieses Rezept', '```note\ndieses Rezept\n```'],
])('“%s” keeps the whole answer', async (order, block) => {
  answers(soup, block)
  await around.say('A recipe for lentil soup?')
  const { content } = await around.say(order, openChat()!.id)
  expect(notes()).toEqual([['Lentil soup', soup]])
  expect(content).toContain('Lentil soup')
})

// The model writes only the name, a bare “that”, or a shortened recipe. None of these may become
// the text; from the order comes only the title, begun with a capital: “soil mechanics week 6”
// turns into “Soil mechanics week 6”. A row without a third value has the model write the name.
test.each([
  ['save that as soil mechanics week 6', 'soil mechanics week 6'],
  ['kannst du das bitte als Suppe 6 speichern', 'Suppe 6'],
  ['Save that as a note called Cabin', 'Cabin', 'that'],
  ['Save that as a note called Grandma', 'Grandma', 'Grandma: Lentil soup, 200 g red lentils, 1 onion'],
  ['Speicher das als Notiz namens „Hütte“', 'Hütte', 'das'],
  ['Keep that in my notes', 'Lentil soup', 'that'],
])('“%s” keeps the whole answer as “%s”, where a model writes “%s”', async (order, name, written = name) => {
  answers(soup, `\`\`\`note\n${written}\n\`\`\``)
  await around.say('A recipe for lentil soup?')
  await around.say(order, openChat()!.id)
  expect(notes()).toEqual([[begunLarge(name), soup]])
})

const ideas =
  'Here are some ideas:\n\n1. An orchid in a pot\n2. Herbs for the kitchen\n3. A cookbook\n\nWhich one do you like?'
const bare =
  'Here are some ideas:\n\n- An orchid in a pot\n- Herbs, basil and mint\n- A cookbook\n\nWhich one do you like?'
/**
 * Two lists, so “the second one” could be in either. The whole answer is then kept, instead of a
 * guess.
 */
const twoLists = 'Soup:\n\n- Leeks\n- Cream\n\nCake:\n\n- Eggs\n- Flour'
// An ordinal picks one item without its number or dash: “the second idea” gives “Herbs for the
// kitchen”. “These ideas” keeps everything, with the opening line and the question. In the list
// with dashes, the comma in “Herbs, basil and mint” must not split the item.
test.each([
  ['the second idea is good, keep it in my notes', 'the second idea', 'Herbs for the kitchen'],
  ['a terceira é boa, guarda nas notas', 'a terceira', 'A cookbook'],
  ['keep these ideas in my notes', 'these ideas', ideas],
  ['记下第二个', '第二个', 'Herbs, basil and mint', bare],
  ['keep the last one in my notes', 'the last one', 'A cookbook', bare],
  ['keep the second one in my notes', 'the second one', twoLists, twoLists],
])('after “%s” the note holds “%3$s”', async (order, thing, text, told = ideas) => {
  answers(told, `\`\`\`note\n${thing}\n\`\`\``)
  await around.say('What could I give my mum?')
  await around.say(order, openChat()!.id)
  expect(notes().map(([, kept]) => kept)).toEqual([text])
})

test.each([
  ['Speicher das Rezept', 'Lentil soup'],
  ['Speichere dieses Rezept bitte', 'Lentil soup'],
  ['Speicher das Rezept als Omas Linsen', 'Omas Linsen'],
  ["Save this recipe as Grandma's soup", "Grandma's soup"],
  ['Save this recipe under soups', 'Soups'],
  ['Save this for the weekend', 'Lentil soup'],
  ['guarda la página', 'Lentil soup'],
])('“%s” keeps the whole answer without a model, as “%s”', async (order, title) => {
  // The only reply is the recipe, for the order as well. No note block ever comes from the model,
  // so title and text must be found from the words alone. “As” and “under” bring a name, while
  // “for the weekend” is none.
  answers(soup)
  await around.say('A recipe for lentil soup?')
  await around.say(order, openChat()!.id)
  expect(notes()).toEqual([[title, soup]])
})

// The answer before is neither a password nor a photo, so nothing may be kept in its place.
test.each(['Save this password', 'Speicher das Foto'])('“%s” doesn’t mean the last answer', async (order) => {
  answers(soup)
  await around.say('A recipe for lentil soup?')
  await around.say(order, openChat()!.id)
  expect(notes()).toEqual([])
})

// None of these answers has a heading. The first opens with the name of the dish, which becomes
// the title without its article. “Du brauchst” and “For two” name nothing, so there the question
// gives the title, without its question mark.
test.each([
  ['Un curry de pois chiches : un oignon, du lait de coco et des épinards, 25 minutes.', 'Curry de pois chiches'],
  ['Du brauchst: eine Zwiebel, Kokosmilch, Kichererbsen und Spinat.', 'Was koch ich am Samstag für Sophie'],
  ['For two: an onion, coconut milk, chickpeas and spinach, 25 minutes.', 'Was koch ich am Samstag für Sophie'],
])('“%s” is kept as “%s”', async (answer, title) => {
  answers(answer)
  await around.say('Was koch ich am Samstag für Sophie?')
  await around.say('Save this recipe', openChat()!.id)
  expect(notes()).toEqual([[title, answer]])
})

test('“C’est le 12” is kept with what it is said of', async () => {
  answers('C’est le 12, avec ma sœur.', '```note\nça\n```')
  await around.say('Quel est le jour de la fête ?')
  await around.say('note ça', openChat()!.id)
  expect(notes().map(([title]) => title)).toEqual(['Quel est le jour de la fête'])
})

// The last answer is only “Got it.”, so “that” must reach past it to the user's own message. It
// goes to the facts, and no note is made.
test('“Remember that” keeps what the user has told, and not the nod to it', async () => {
  answers('Got it.', '```remember\nthat\n```')
  await around.say('My bike lock is the blue one on the left')
  await around.say('remember that', openChat()!.id)
  expect(state.facts).toContain('My bike lock is the blue one on the left')
  expect(notes()).toEqual([])
})

// The columns are what was said before, the order, the model's answer when asked whose it is, and
// the end of the note. A name is added in brackets, without a full stop, only if it has come up in
// the chat. The boiler code stays alone although the model offers a name.
test.each([
  ['my new plumber is Mark Ellis', 'write down his number 0161 496 0000', 'Mark Ellis', '(Mark Ellis)'],
  ['O João vem amanhã ver a torneira', 'Anota o telefone dele 912 345 678', 'João.', '(João)'],
  ['Tante Erika zieht um', 'Notier ihre Adresse: Hauptstraße 5', 'Erika', '(Erika)'],
  // Nobody has spoken of one, and a sentence is no name.
  ['my new plumber is Mark Ellis', 'write down his number 0161 496 0000', 'Tom', '0000'],
  ['my new plumber is Mark Ellis', 'write down his number 0161 496 0000', 'That would be your plumber, Mark', '0000'],
  ['my new plumber is Mark Ellis', 'write down the boiler code 4471', 'Mark Ellis', '4471'],
])('after “%s”, “%s”, of “%s” for whoever has heard it, ends with “%s”', async (before, order, whose, end) => {
  around.models.when(isAnswering, ({ question }) => (question.includes('[Whose is that?') ? whose : 'Nice!'))
  await around.say(before)
  await around.say(order, openChat()!.id)
  expect(notes().map(([, text]) => text!.endsWith(end))).toEqual([true])
})

test('“Done! Now a wine for it” begins anew, and only that is kept', async () => {
  const wine = 'A dry white wine, such as a young Riesling, goes well with lentils and their spices.'
  const order = 'save that as a note'
  // Only the first message ends with a question mark, so it gets the soup, and the request for a
  // wine gets the wine. The next rule answers the order itself with a bare “that”, which must mean
  // the wine alone.
  around.models.when(isAnswering, ({ question }) => (question.endsWith('?') ? soup : wine))
  around.models.when(({ question }) => question.endsWith(order), '```note\nthat\n```')
  await around.say('A recipe for lentil soup?')
  await around.say('ok, done! now a wine for it', openChat()!.id)
  await around.say(order, openChat()!.id)
  expect(notes().map(([, text]) => text)).toEqual([wine])
})

test('what an order names is kept, whatever was said before', async () => {
  answers(soup)
  await around.say('A recipe for lentil soup?')
  await around.say('Save this: milk is in the cellar', openChat()!.id)
  expect(notes()).toEqual([['Milk is in the cellar', 'Milk is in the cellar']])
})

// “This” is the file, since no message came before. Its name without the ending becomes the title.
test('an attached file is kept with its words', async () => {
  answers('```note\nthis\n```')
  const file = new File(['The boiler was serviced in May, and wants a new filter each spring.'], 'boiler.txt')
  await around.say('save this to my notes', undefined, [file])
  expect(notes()).toEqual([['boiler', expect.stringContaining('a new filter each spring')]])
})

test('what has yet to be written is written, and then kept', async () => {
  answers('1. A silent disco\n2. A pancake race')
  await around.say('Note down 3 ideas for a party')
  // Polled, as the note may be stored only after the turn has ended. Its title comes from the
  // order, and its text from the answer.
  await expect.poll(notes).toEqual([['3 ideas for a party', '1. A silent disco\n2. A pancake race']])
})

test.each(['Please record it.', 'Keep that as meeting notes'])(
  'told with “%s”, a meeting keeps all else',
  async (order) => {
    answers('```meeting\nThe house | record\n```')
    // The question in the middle and the sentence after it belong to the meeting. Only the order
    // at the end is to be cut from the transcript.
    const told = 'I just met Anna and Ben about the house. We agreed on a green door. Who paints it? Ben asks Tom.'
    await around.say(`${told} ${order}`)
    expect(state.meetings105.list.map(({ transcript }) => transcript)).toEqual([told])
  },
)

// The first message promises a text that is still to come. A letter sent next is that text and
// becomes the PDF, while a question is answered as usual and makes no file.
test.each([
  ['Dear Tom, the rent is due on the first. Ann', 'Vexora-Document.pdf'],
  ['What is the capital of Peru?', undefined],
])('after the app has asked for the text of a PDF, “%s” becomes %s', async (next, name) => {
  answers('```document\npdf | this\n```', 'Lima.')
  expect((await around.say('Make a PDF of the text that I will paste')).content).toContain('Vexora-Document.pdf')
  expect((await around.say(next, openChat()!.id)).pdfName).toBe(name)
})

test('“Turn that code into an image” takes the code of the answer before', async () => {
  answers('Here it is:\n\n```python\nprint("lake")\n```')
  await around.say('Write a hello in Python')
  const understanding = readAlone(
    { text: 'Turn that code into an image', chat: openChat()!, files: [], messageId: '' },
    { ...genStart(openChat()!.id) },
  )?.understanding
  expect(understanding).toMatchObject({ intent: 'carbon_image', tool: { code: 'print("lake")\n' } })
  const { order } = wishes.find(({ name }) => name === 'picture')!
  // The sentence is the same for both calls, so `what` alone decides: code leads to a picture of
  // the code, and a scene to a drawn image.
  const drawn = (what: string) => order!({ what }, 'Make that code into a picture for my slides', openChat()!).intent
  expect(['the code print("lake")', 'a lake at night'].map(drawn)).toEqual(['carbon_image', 'image_gen'])
})

test('the recap that a recorded meeting offers is told to whoever asks for it', async () => {
  // Were the model asked for the recap, this reply would come back and the check below would fail.
  answers('Nobody asks me.')
  await around.say('Record the meeting Project sync: we ship on Friday. Anna writes the notes.')
  expect((await around.say('Show me the recap')).content).toContain('we ship on Friday')
})

const letter = 'We live at Rua das Flores 18, Porto. The bell is broken: call 912 345 678. We want a light besides.'
// The middle column is what the sorting model makes of the order, and the last one what the model
// that has read the letter writes. The note must hold the latter, followed by the file's name as
// its source.
test.each([
  ['save the address in case I forget', 'the address', 'Rua das Flores 18'],
  ['save their address', 'their address', 'Rua das Flores 18'],
  ['speicher ihre Adresse, falls ich sie vergesse', 'ihre Adresse', 'Rua das Flores 18'],
  ['note down what they want besides', 'What they want besides', 'A light, besides'],
])('after a letter, “%s” is written down by who has read it, and not as “%s”', async (order, sorted, text) => {
  await around.connect({ MODEL_KEY: 'key' })
  answers('912 345 678')
  await around.say('What’s their number?', undefined, [new File([letter], 'letter.txt')])
  // Set only after the first turn, or the question about the number would itself be taken for an
  // order to write a note.
  around.models.when(isUnderstanding, { json: { orders: [{ wish: 'note', what: sorted }] } })
  around.models.when(isWrittenAnew, `\`\`\`note\n<${sorted}>\n\`\`\``)
  around.models.when(isAnswering, `\`\`\`note\n${text}\n\`\`\``)
  await around.say(order, openChat()!.id)
  expect(notes().map(([, kept]) => kept)).toEqual([`${text} (letter.txt)`])
})

// Run once without settings and once with a key, as both ways must end in the same note.
test.each<Record<string, string>>([{}, { MODEL_KEY: 'key' }])(
  '“What’s their number? Save it” keeps the answer to that, and not the one before (%j)',
  async (settings) => {
    await around.connect(settings)
    answers('It comes on the 9th of April.')
    await around.say('When does the lamp come?', undefined, [new File([letter], 'letter.txt')])
    around.models.when(isWrittenAnew, '```note\n<it>\n```')
    const order = '```note\nTom: 912 345 678\n```'
    // The message holds a question and an order. The question gets the number, and only the order
    // gets a note block; the date from the turn before must not end up in the note.
    around.models.when(isAnswering, ({ question }) => (/save it as Tom/.test(question) ? order : '912 345 678'))
    await around.say('what’s their number? save it as Tom', openChat()!.id)
    await vi.waitFor(() => expect(notes()).toEqual([['Tom', expect.stringContaining('912 345 678')]]))
  },
)

test('what the user has measured is kept, and not what was answered, also after a letter', async () => {
  answers('912 345 678')
  await around.say('What’s their number?', undefined, [new File([letter], 'letter.txt')])
  answers('No, with such a breaker up to 166 ohms are fine, and 226 volts as well.')
  await around.say('I measured 226 volts and 42 ohms at Fatima’s. Is that much?', openChat()!.id)
  answers('```note\nFatima: 226 volts, 42 ohms\n```')
  around.models.when(isWrittenAnew, '```note\n<her readings>\n```')
  await around.say('ok write down her readings', openChat()!.id)
  // The answer speaks of 166 ohms and the model rewords the readings, but the user's own sentence
  // is what counts. “Is that much?” is left out, being no reading.
  expect(notes().map(([, kept]) => kept)).toEqual(['I measured 226 volts and 42 ohms at Fatima’s.'])
})

test('what the user has measured is kept as their own, also where the same message orders it', async () => {
  answers('912 345 678')
  await around.say('What’s their number?', undefined, [new File([letter], 'letter.txt')])
  answers('```note\n226 volts\n```')
  around.models.when(isWrittenAnew, '```note\n<my reading>\n```')
  await around.say('I measured 226 volts there. Note my reading', openChat()!.id)
  // The order stands in the same message and is cut off. The model's shorter “226 volts” doesn't
  // replace the sentence either.
  expect(notes().map(([, kept]) => kept)).toEqual(['I measured 226 volts there.'])
})

// An answer such as “Hardly.” says little without its question. So the note the model writes,
// which names the subject, is kept here, and not the bare answer. The last row brings its own
// order; the others use the default.
test.each([
  [
    'one turkey has 18 lb. how long it needs by 325 F',
    'About 4 hours, without stuffing. It’s done when the thigh has 165 °F.',
    'Turkey, 18 lb, without stuffing: about 4 hours at 325 °F, until the thigh has 165 °F',
  ],
  [
    'is the Ballycotton walk ok with a bad knee?',
    'Hardly. The path is uneven and has steps.',
    'Ballycotton walk: hardly with a bad knee, the path is uneven and has steps',
  ],
  [
    'and how much flour for 35',
    'About 7 lb of flour, 14 eggs and 5 cups of water, for 280 pierogi.',
    'Pierogi for 35, staff party: 7 lb of flour, 14 eggs, 5 cups of water, 280 pierogi',
    'save this one, for the staff party',
  ],
])(
  'after “%s” and “%s”, the note says of what that is',
  async (question, answer, written, order = 'write it in my notes') => {
    answers(answer, `\`\`\`note\n${written}\n\`\`\``)
    await around.say(question)
    await around.say(order, openChat()!.id)
    // The defaults let a missing note fail the comparison below instead of breaking off here, and
    // `others` makes sure that there is just one.
    const [[title = '', kept = ''] = [], ...others] = notes()
    expect(others).toEqual([])
    // Of what it is may stand in the text, or above it.
    expect([kept, `${title}: ${kept}`].map((one) => one.toLowerCase())).toContain(written.toLowerCase())
  },
)
