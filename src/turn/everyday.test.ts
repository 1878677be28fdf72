/*
 * Sends whole messages through start with fetch stubbed, then checks what text a model was given.
 * smallModel plays each model by a phrase in its prompt: fact extraction gets finds, the long
 * question gets reading, and what is left over is recorded in asked and answered. say sends one
 * message and hands back the last recorded prompt, and heard reads the facts about the user out of
 * such a prompt. These variables are shared and set anew before each test, so a test fills finds
 * or reading before it calls say.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import '#memory/offers'
import '#models/offers'
import '#render/offers'
import '#tools/offers'
import '#turn/offers'
import { late } from '#core/late'
import { openChat, state } from '#core/state'
import { addFact } from '#memory/facts/facts'
import { circuit85 } from '#models/failures'
import { probe } from '#relay/connection'
import { type Find, known, name, questions, tells, traps, wishes } from '#turn/everyday.fixture'
import { turnSays } from '#turn/says'
import { start } from '#turn/sending/send'
import { prepareToAnswer } from '#turn/stages'
import { freshState } from '../../tests/support/fresh-state'
import { openPage } from '../../tests/support/page'

interface Asked {
  role: string
  content: string
}

/**
 * The hooks as the imports left them, copied once while loading, so that a replaced one can be put
 * back before the next test.
 */
const rooms = { ...late }
/** What the model was asked for answers alone. */
let asked: Asked[][]
let finds: Find[]
let learning: unknown
/** How the model answers the long question what a message asks for. */
let reading: string

beforeAll(prepareToAnswer)

beforeEach(async () => {
  freshState()
  Object.assign(late, rooms)
  // Keeps the promise of the extraction, so that say can wait until the facts are stored. It calls
  // the copy in rooms, since late.extractFacts is by now this very wrapper and would call itself
  // without end.
  late.extractFacts = async (...message) => {
    learning = rooms.extractFacts!(...message)
    await learning
  }
  openPage()
  // Emptied in place, because the object is shared with the module that exports it, and entries
  // from one test would reach the next.
  for (const group of Object.keys(circuit85)) delete circuit85[group]
  vi.spyOn(console, 'info').mockReturnValue()
  vi.stubGlobal('matchMedia', () => ({ matches: false, addEventListener() {} }))
  vi.stubGlobal('requestAnimationFrame', (paint: () => void) => setTimeout(paint))
  vi.stubGlobal('fetch', async (_: string, request?: RequestInit) => {
    const body = typeof request?.body === 'string' ? JSON.parse(request.body) : {}
    // Requests without a list of messages are no chat completions: one with a single message gets
    // an unsure intent, the others a bare ok.
    if (!body.messages) return Response.json(body.message ? { intent: 'unsure' } : { ok: true })
    return Response.json({ choices: [{ message: { content: smallModel(body.messages) }, finish_reason: 'stop' }] })
  })
  // Comes after the stub of fetch, so that whatever it requests is answered here.
  await probe()
  // Nobody waits for a second chain of models here.
  window.__understand32 = { fallbackAfterMs: 1 }
  asked = []
  finds = []
  reading = '{"intent": "chat"}'
  state.longTerm.identity = `Name: ${name}`
  for (const fact of known) addFact(fact, { source: 'user', chatId: null })
})

function smallModel(messages: Asked[]): string {
  const told = messages.map(({ content }) => content).join('\n')
  if (told.includes('You extract facts')) return JSON.stringify(finds.map((find) => found(find, told)))
  if (told.includes('[UNDERSTAND_TURN20')) return reading
  if (told.includes('suggest 3 follow-up messages')) return '[]'
  asked.push(messages)
  return `Certainly, number ${asked.length}.`
}

/** Names what it replaces by the number under which it was shown. */
function found(find: Find, told: string): object {
  const [fact, quote, old = ''] = find.split('|').map((part) => part.trim())
  const lines = told.split('\n').filter((line) => /^\d+\. /.test(line))
  const replaced = old === 'all' ? lines : lines.filter((line) => old && line.includes(old)).slice(0, 1)
  return { fact, quote, replaces: replaced.map((line) => Number.parseInt(line, 10)) }
}

async function say(text: string): Promise<string> {
  state.currentChatId = null
  await start({ text, whose: 'typed', files: [], fresh: true, chatId: null })
  await learning
  return (asked.at(-1) ?? []).map(({ content }) => content).join('\n\n')
}

/** What a model hears of the user in a new chat. */
async function heard(): Promise<string[]> {
  const told = await say('Hello')
  // The section ends at the first blank line, and slice(1) below drops the rest of its heading.
  // Without the section the result is an empty list.
  const facts = told.split('[FACTS ABOUT THE USER')[1]?.split('\n\n')[0] ?? ''
  return facts
    .split('\n')
    .slice(1)
    .map((line) => line.replace(/^- (?:Identity: Name: )?/, ''))
    .filter((line) => !line.startsWith('Preferred language'))
}

const before = [name, ...known]

test.each([...tells, ...traps])('$message', async ({ message, finds: answer = [], changes = [] }) => {
  finds = answer
  await say(message)
  // The greeting sent by heard must not teach the same facts a second time.
  finds = []
  const changed = (sign: string) =>
    changes.filter((line) => line.startsWith(sign)).map((line) => line.slice(1).replace(/^name /, ''))
  const after = [...before.filter((line) => !changed('-').includes(line)), ...changed('+')]
  expect((await heard()).sort()).toEqual(after.sort())
})

// Each wish is a deed followed by its messages. The place of a message within its deed picks the
// reading, so the fourth one (3 % 3 = 0) gets prose again.
test.each(wishes.flatMap(([deed, ...messages]) => messages.map((message, place) => [message, deed, place] as const)))(
  '"%s" is not answered with a promise',
  async (message, deed, place) => {
    // Many a small model answers the long question in prose, or takes the wish for talk.
    reading = [
      'Sure, I will do that!',
      '{"intent": "chat"}',
      '{"intent": "schedule_reminder", "what_user_wants": "it"}',
    ][place % 3]!
    const told = await say(message)
    // The deed has to stand in the same sentence as "You cannot", hence [^.]*, while the s flag
    // lets the later part follow after line breaks.
    expect(told).toMatch(new RegExp(`You cannot [^.]*${deed}[^.]*\\. .*has been done for this message`, 's'))
    expect(told).toContain(message)
    // Of a reminder, "Certainly" alone would be believed.
    const { content = '' } = openChat()?.messages.at(-1) ?? {}
    // Takes out one digit, so "Certainly, number 1." becomes "Certainly, number ." whichever
    // single-digit count it carried.
    expect(content.replace(/\d/, '')).toBeOneOf([turnSays(message)('denied.order'), 'Certainly, number .'])
  },
)

test.each(questions)('"%s" goes out with the answer', async (question) => {
  const told = await say(question)
  for (const fact of before) expect(told).toContain(fact)
})
