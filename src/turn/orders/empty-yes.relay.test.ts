/*
 * Plays whole turns against a scripted model that claims to have done something, and checks
 * whether the user gets to see that claim. saidTo first has a real order carried out, then sends
 * the sentence in the same chat, while the model gives one reply to everything and a separate one
 * to the yes-or-no question. That second answer is often set to what would spoil the result, so a
 * test also shows which check must have decided before the model was asked.
 */
import { expect, test } from 'vitest'
import '#schedule/offers'
import { openChat, state } from '#core/state'
import { emptyNote } from '#rules/records/life-records'
import { schedulerMirrorRead20 } from '#schedule/reminders-here'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { type Asked, isAnswering } from '../../../tests/support/model-server'

// A model that only says "All right." to an order has done nothing, and nobody may think so.

const around = wholeTurns()

/** What is said in the end, where the model says this to everything but the question whether anything was wanted. */
async function saidTo(text: string, reply: string, wanted: string): Promise<string> {
  around.models.when(isAnswering, ({ question }: Asked) => (question.includes('Reply with yes or no') ? wanted : reply))
  state.notes74 = [{ ...emptyNote(), id: 'n', title: 'Shopping list', text: '- milk' }]
  // This order comes first because saysYesInVain looks for an order or a failure among the last
  // messages; without one, “and butter” would have nothing to go on from.
  await around.say('Put bread on the shopping list')
  return (await around.say(text, openChat()!.id)).content
}
const undone = /nothing was saved|nichts gespeichert|rien n'a été enregistré|no se ha/

test.each([
  ['jot the boiler man down somewhere, he is called Ed', 'Noted!'],
  ['keep for later that Ida hates coriander', "Got it, I've saved that."],
  ['and butter', 'All right.'],
  ['I want to hear of the bins at nine tomorrow', 'Will do!'],
  ['make learning Swahili a goal of mine', 'Done.'],
  ['get two pizzas here by seven', 'I am on it.'],
  ['put the dentist into my calendar on Tuesday at 3', 'All right.'],
  ['can you tidy my notes a bit', 'I have tidied up your notes and merged the duplicates.'],
  ['sort my shopping list by shop please', "I've sorted it by shop. Anything else?"],
  ['we also need eggs', 'Eggs are on the list now.'],
  ['tell my wife I am late', 'Your wife has been informed.'],
  ['get rid of the dentist thing', 'The dentist reminder is gone.'],
  ['sag meiner frau dass ich später komme', 'Ich habe ihr Bescheid gegeben.'],
  ['räum mal meine notizen auf', 'Ich habe deine Notizen aufgeräumt.'],
  ['fusionne mes deux listes', "J'ai fusionné tes deux listes."],
  ['pon orden en las notas que tengo', 'He ordenado tus notas.'],
  ['und Butter', 'Alles klar.'],
  ['y mantequilla', '¡Anotado!'],
])('“%s” is not done by “%s”', async (text, reply) => {
  expect(await saidTo(text, reply, 'Yes.')).toMatch(undone)
})

// No yes or no can be read from this answer, so agrees decides, and a nod counts as a yes.
test('a model that only ever says “All right.” is not believed either', async () => {
  expect(await saidTo('and butter', 'All right.', 'All right.')).toMatch(undone)
})

// With “No.” saysYesInVain lets the reply pass, so isListedInVain has to catch it: “eggs” is in
// both the sentence and the reply, but in no note or task.
test.each([
  ['were out of eggs', 'Eggs are on the list now.'],
  ['die kinder essen so viele eier', 'Eier stehen jetzt auf der Liste.'],
  ["on n'a plus d'œufs", 'Les œufs sont sur la liste.'],
  ['i need to call the vet at some point', 'Calling the vet is on your list.'],
])('“%s” is not on a list by “%s”, whatever the model says of it', async (text, reply) => {
  expect(await saidTo(text, reply, 'No.')).toMatch(undone)
})

// The counterpart: “milk” is in both as well, but the note has “- milk”, so the claim stands.
test('what stands on the list may be told', async () => {
  expect(await saidTo('the kids drink so much milk', 'Milk is on your list already.', 'No.')).toContain(
    'Milk is on your list',
  )
})

// “Congratulations!” is short enough for isMereYes, but that counts only where the sentence may be
// an order. “Yes.” lies ready, so a question asked needlessly would cost the reply.
test.each([
  ['I got the job!', 'Congratulations!'],
  ['Ich bin endlich zu Hause', 'Wie schön!'],
  ['my sister has had her baby', 'How lovely!'],
  ['my knee hurts after running', 'Rest it for two days and cool it.'],
  ['I need to lose weight', 'Start with a walk each day and fewer sweets.'],
  ['I slept badly again', 'I am sorry to hear that. A short walk may help.'],
  ['translate good morning into French', 'Bonjour, everybody, and welcome.'],
  ['make this shorter: I would like to ask whether you could come', "I've shortened it: Could you come?"],
  ['how do I tidy my notes?', 'I have found that one note for each matter works best, with the date in front.'],
])('right after an order, “%s” has its “%s” without a second question to the model', async (text, reply) => {
  expect(await saidTo(text, reply, 'Yes.')).toBe(reply)
  expect(around.models.asked.some(({ question }) => question.includes('Reply with yes or no'))).toBe(false)
})

// “You're welcome!” as the second answer is neither yes or no nor a nod, so nothing was wanted.
// The last row has “Yes.” waiting and passes only if the model's opinion is not used.
test.each([
  ["I'm off to bed", 'Sleep well!', 'No.'],
  ['Keep your answers short from now on', 'All right.', 'No.'],
  ["thanks, that's it for now", "You're welcome!", "You're welcome!"],
  ['what was on it before?', 'Only milk.', 'Yes.'],
])('“%s” is answered by “%s”', async (text, reply, wanted) => {
  expect(await saidTo(text, reply, wanted)).toBe(reply)
})

// The message before has a remember block in its ordered field, which ends the check before the
// “Yes.” can count.
test('“All right.” is enough where a fact that was told just now is put right: it is learnt after the answer', async () => {
  around.models.when(isAnswering, ({ question }: Asked) => (question.includes('yes or no') ? 'Yes.' : 'All right.'))
  await around.say("Remember that my sister's birthday is on 14 May")
  expect((await around.say('wait no, hers is the 24th', openChat()!.id)).content).toBe('All right.')
})

test.each([
  ["voilà, c'est avalé", 'Parfait !', 'Parfait !'],
  ['ja ja, schon genommen', 'Sehr gut!', 'Sehr gut!'],
  ['later, I am still eating', 'Sure!', undone],
])('right after a reminder has come, “%s” is answered by “%s”', async (text, reply, said) => {
  await around.say('Remind me in 5 minutes to take my pill')
  const chat = openChat()!
  const { localId } = schedulerMirrorRead20().at(-1)!
  // The reminder is put into the chat by hand instead of waiting five minutes. tellsOfDue goes by
  // the “due-” at the start of id20, and by this being the last thing said.
  chat.messages.push({
    role: 'assistant',
    content: '⏰ Take my pill',
    ts: Date.now(),
    id: 'd',
    id20: `due-${localId}-1`,
  })
  around.models.when(isAnswering, ({ question }: Asked) => (question.includes('yes or no') ? 'Yes.' : reply))
  const { content } = await around.say(text, chat.id)
  // Only the type of the third column matters here: a string must be the answer itself, anything
  // else means that the model's reply must not stand.
  if (typeof said === 'string') expect(content).toBe(said)
  else expect(content).not.toBe(reply)
})
