/*
 * Plays whole conversations in which a user adds, uses and removes a model of their own. One
 * scripted server stands in for the chat's model and writes the wish as a fenced block; another
 * stands at the service's address and answers as the user's model. The tests follow the order
 * offer, yes, key, check, and look at the messages and at the state that is left.
 */
import { expect, onTestFinished, test } from 'vitest'
import '#browser/offers'
import '#assistant/offers'
import { saveVaultModelKey87 } from '#assistant/own-models/add-by-talking'
import { openChat, state } from '#core/state'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { standsFor } from '../../../tests/support/at-their-place'
import { type ScriptedModels, startModels } from '../../../tests/support/model-server'

const around = wholeTurns()

/** The service at which the user has a key. */
async function groq(): Promise<ScriptedModels> {
  // Answers whatever it is asked. The tests count on a rule added later winning over this one. The
  // server is closed when the test ends.
  const service = await startModels()
  onTestFinished(service.close)
  standsFor('https://api.groq.com/openai/v1', service.url)
  service.when(() => true, 'Said by my own model.')
  return service
}

/**
 * The form in which a model writes down such a wish: action, model and service, parted by strokes.
 */
const wish = '```model\nuse | GPT-OSS 120B | Groq\n```'
const key = 'gsk_0123456789abcdef'

test('a model is added with a key of one’s own, answers with the whole talk, and is removed with its key', async () => {
  const service = await groq()
  around.models.when(({ question }) => /use my model/.test(question), wish)
  const offer = await around.say('use my model GPT-OSS 120B from Groq')
  expect(offer.content).toMatch(/^I can add GPT-OSS 120B from Groq for you\..*Shall I go ahead\?$/)
  const { id } = openChat()!
  // A yes in German, so the message after the key is expected in German too.
  const asking = await around.say('ja, mach das', id)
  expect(asking.vaultKeyCard87).toMatchObject({ serviceName: 'Groq', held: false })

  // True says that the key was stored. Whether the service accepts it shows in the messages.
  expect(await saveVaultModelKey87(asking.vaultKeyCard87!.ref, key, asking)).toBe(true)
  expect(openChat()!.messages.at(-1)!.content).toMatch(/^Fertig, GPT-OSS 120B \/ via Groq steht jetzt zur Auswahl/)
  const answer = await around.say('use my model GPT-OSS 120B', id)
  expect(answer.content).toBe('Said by my own model.')
  await around.say('And what did I say first?', id)
  // The own model is given the turns from before it was chosen as well.
  expect(JSON.stringify(service.asked.at(-1)!.messages)).toContain('from Groq')
  // The key may appear neither in the stored chats nor in what the chat's model was sent.
  expect(JSON.stringify([state.chats, around.models.asked])).not.toContain(key)

  // Scripted on both servers, so that the wish is written whichever of them is asked.
  around.models.when(({ question }) => /remove/.test(question), '```model\nremove | GPT-OSS 120B\n```')
  service.when(({ question }) => /remove/.test(question), '```model\nremove | GPT-OSS 120B\n```')
  expect((await around.say('remove the model GPT-OSS 120B', id)).content).toMatch(/is removed, key and all\.$/)
  // The chat had picked this model, so its pick has to go along with it.
  expect([state.vaultModels87, openChat()!.model76]).toEqual([[], null])
})

test('an own model at its limit says so', async () => {
  const service = await groq()
  around.models.when(({ question }) => /use my model/.test(question), wish)
  await around.say('use my model GPT-OSS 120B from Groq')
  const { id } = openChat()!
  const asking = await around.say('Yes', id)
  await saveVaultModelKey87(asking.vaultKeyCard87!.ref, key, asking)
  await around.say('use my model GPT-OSS 120B', id)
  // The limit comes after the check and the choice, so that it strikes the question alone.
  service.when(() => true, { status: 429 })
  const { content } = await around.say('What is fog?', id)
  expect(content).toMatch(/your own model takes no more questions for the moment/)
})

test('a key that is refused is said so, and can be replaced on the spot', async () => {
  const service = await groq()
  around.models.when(({ question }) => /use my model/.test(question), wish)
  await around.say('use my model GPT-OSS 120B from Groq')
  const asking = await around.say('Yes', openChat()!.id)
  // Set before the key is saved, since the check runs within the saving.
  service.when(() => true, { status: 401 })
  expect(await saveVaultModelKey87(asking.vaultKeyCard87!.ref, key, asking)).toBe(true)
  const error = 'The service did not accept your key.'
  expect(openChat()!.messages.at(-1)!.vaultKeyCard87).toMatchObject({ held: true, error })
  // The model is saved but unchecked, so the wish leads back to its key and not to the model.
  const again = await around.say('use my model GPT-OSS 120B from Groq', openChat()!.id)
  expect(again.content).toContain("its check didn't pass yet")
})

test('which model is meant is chosen by a button or by its name, and a later yes is for something else', async () => {
  await groq()
  // "Bo" has two characters. A single word needs four to pass as an exact id, so the service's
  // example is offered instead.
  around.models.when(({ question }) => /use a model/.test(question), '```model\nuse | Bo | Groq\n```')
  around.models.when(({ question }) => /weather/.test(question), 'Shall I explain fog?')
  // If a plain yes gets this answer, it has reached the chat's model.
  around.models.when(({ question }) => /^(yes|ja)$/i.test(question), 'Fog is a low cloud.')
  const which = await around.say('use a model called Bo from Groq')
  expect(which.content).toMatch(/^Which exact model on Groq\?/)
  expect(which.options104!.options).toMatchObject([{ label: 'GPT-OSS 120B' }])
  const { id } = openChat()!
  expect((await around.say('llama-3.3-70b', id)).content).toMatch(/^I can add llama-3\.3-70b from Groq for you\./)
  // This turn leaves the offer behind, so the yes that follows must not accept it.
  await around.say('What makes the weather?', id)
  expect((await around.say('Yes', id)).content).toBe('Fog is a low cloud.')
  expect(state.vaultModels87).toEqual([])
})

// Each row holds the message, the wish that the model writes for it, and the start or a part of
// the answer. An empty field between the strokes is a model that wasn't named.
test.each([
  ['I have a groq key, can you use it?', 'use | | Groq', /^Which exact model on Groq\?/],
  ['Ich habe einen Schlüssel von Groq, nimm den', 'use | | von Groq', /^Welches Modell von Groq genau\?/],
  [
    'Add my own model: gpt-4o-mini from openai',
    'use | gpt-4o-mini | OpenAI',
    /^OpenAI is connected in \[Settings → Models\]/,
  ],
  [
    'Use my llama server at http://192.168.1.50:8080/v1',
    'use | | http://192.168.1.50:8080/v1',
    /is connected in \[Settings → Models\]\(vexora:\/\/models\)/,
  ],
])('“%s” goes on from the service that was named', async (message, written, answer) => {
  around.models.reply(`\`\`\`model\n${written}\n\`\`\``)
  expect((await around.say(message)).content).toMatch(answer)
})
