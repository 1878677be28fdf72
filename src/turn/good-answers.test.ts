/*
 * Sends scripted answers down the path of a real reply, from the relay call through checkReply,
 * finishReply and lookLast, and expects good ones to come out unchanged. The answers enter at the
 * relay's fetch, so askRelay reads them as it would read a real response. The imports without a
 * name are there for what they do on loading. Chat, generation and the shared objects are put back
 * before each test, since every row uses the same chat.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import '#memory/offers'
import '#render/offers'
import '#tools/offers'
import '#turn/offers'
import { late } from '#core/late'
import { dropGenerations, genStart } from '#core/running'
import { state } from '#core/state'
import { chatWithFallbacksFor } from '#models/ask'
import { circuit85 } from '#models/failures'
import { askRelay } from '#models/relay-chat'
import { says, scripted } from '#models/try-ways.fixture'
import type { AnsweringTurn } from '#talk/turn-record'
import { checkReply } from '#turn/check-reply'
import { finishReply } from '#turn/finish-reply'
import { lookLast } from '#turn/last-look'
import { prepareToAnswer } from '#turn/stages'
import { freshState } from '../../tests/support/fresh-state'

/**
 * A shallow copy, taken after the imports above and before a hook has run. Object.assign puts
 * these entries back before each test, but takes away none that were added since.
 */
const rooms = { ...late }

beforeAll(prepareToAnswer)

beforeEach(() => {
  // Each call of shown starts a generation for chat A, so the one from the test before has to go
  // first.
  dropGenerations('A')
  freshState()
  Object.assign(late, rooms)
  // Emptied key by key because the models' code holds this same object; an entry left by one test
  // would otherwise carry over into the next.
  for (const group of Object.keys(circuit85)) delete circuit85[group]
  vi.spyOn(console, 'info').mockReturnValue()
})

// Each of these looks a little like something that a check takes out.
test.each([
  ['2+2?', '4'],
  ['What does HTTP 429 mean?', 'It means Too Many Requests: the limit is reached. Wait, then try again later.'],
  ['What is 400 + 29?', '400 + 29 = 429.'],
  [
    'Explain rate limiting',
    'Rate limiting caps how many requests a client may send. When the limit is reached, it waits.',
  ],
  [
    'What is overloading in Java?',
    'An overloaded method shares its name with others, and is chosen by its parameters.',
  ],
  ['Name the client errors of the web', 'The most common ones are bad request, unauthorized, forbidden and not found.'],
  ['How do I write a polite decline?', 'Unfortunately, I cannot attend on Friday. Could you send me the notes?'],
  ['Write an out-of-office reply', 'I am unable to answer emails until 5 May. Please write to team@example.com.'],
  ["Write a greeting for my shop's chatbot", "Hi there! I'm here to help. What can I do for you today?"],
  ['Thank you so much for the help', "You're welcome! Feel free to let me know if you need anything else."],
  [
    "Good morning! I'm Ruth, my grandson put this on my phone",
    'Good morning, Ruth! Lovely to meet you. What can I do for you?',
  ],
  ['Hi there, just trying this out', 'Hello! How can I help you today?'],
  ['Who are you and what can you do?', "I'm Vexora, your personal assistant. I can help you write, plan and learn."],
  ['Write a template for a letter', '[Your name]\n[Date]\n\nDear [Name],\n\nThank you.\n\n[Signature]'],
  ['Chords of a simple song', '[Verse]\nC G Am F\n\n[Chorus]\nF G C C'],
  ['A section of an ini file?', 'It begins with its name:\n\n[server]\nport = 8080'],
  ['How do I send a search?', 'Use `{"query": "lakes"}` as the body.'],
  ['How do I set the key in bash?', 'Run `export API_KEY=your-key`, or add it to `~/.bashrc`.'],
  [
    'What does a reply with tool calls look like?',
    '```json\n{"role": "assistant", "tool_calls": [{"function": {"name": "f"}}], "engine": "x"}\n```\n\nEach has a name.',
  ],
  ['Quote Hamlet', '> To be, or not to be, that is the question.\n\n— *Hamlet*, act 3, scene 1'],
  ['Where can I read about tides?', 'See https://oceanservice.noaa.gov/facts/tides.html, it has clear pictures.'],
  ['ما هي عاصمة مصر؟', 'عاصمة مصر هي القاهرة.'],
  ['日本で一番高い山は？', '富士山です。高さは3,776メートルです。'],
])('"%s" keeps its answer to the letter', async (question, good) => {
  expect(await shown(question, [good])).toBe(good)
})

test('an answer that was asked for once more stays when nobody has a better one', async () => {
  // The list holds a single answer, so if the relay is asked once more it gets an empty text, and
  // the first answer has to survive that.
  expect(await shown('Did you understand what I asked for?', ['Understood.'])).toBe('Understood.')
})

/** What is left of a model's answer after all checks. */
async function shown(question: string, answers: string[]): Promise<string> {
  says('A', question)
  const generation = genStart('A')
  const models = scripted({})
  models.relay = (call, options) => {
    // shift uses up the caller's array, one answer for each call; after the last one the model
    // says nothing.
    const message = { content: answers.shift() ?? '' }
    const relayFetch76 = async () => Response.json({ choices: [{ message, finish_reason: 'stop' }] })
    return askRelay(call, options, { relayFetch76 })
  }
  const { text: content } = await chatWithFallbacksFor('A', question, { generation }, models)
  // A plain question without files, tool results or an understanding, so the steps for those find
  // nothing to do. The cast by way of unknown hides the fields that are left out.
  const turn = {
    chat: state.chats.A!,
    generation,
    question,
    text: question,
    readable: [],
    failed: [],
    toolContext: '',
    fileContext: '',
    understanding: null,
    dispatch: { handled: false },
    answer: { role: 'assistant', content, ts: 1 },
  } as unknown as AnsweringTurn
  await checkReply(turn)
  await finishReply(turn)
  lookLast(turn)
  // Read from the turn only now, as the three calls before it may each have changed the answer.
  return turn.answer.content
}
