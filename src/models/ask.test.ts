import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { newId } from '#core/ids'
import { late } from '#core/late'
import { dropGenerations, genEnd81, genStart } from '#core/running'
import { state } from '#core/state'
import { askBeside, chatWithFallbacksFor } from '#models/ask'
import { circuit85 } from '#models/failures'
import { lastSent } from '#models/last-request'
import { buildPrompt } from '#models/prompt'
import { noteTalk, remembersTalk } from '#models/small-calls'
import { says, scripted } from '#models/try-ways.fixture'
import type { TurnContext } from '#models/types'
import { freshState } from '../../tests/support/fresh-state'

/** What each question was put together to. */
let sent: TurnContext[]

vi.mock('#models/earlier-messages', async (load) => {
  const real = await load<typeof import('#models/earlier-messages')>()
  const assembleContext72: typeof real.assembleContext72 = (given) => {
    const context = real.assembleContext72(given)
    if (context.chat) sent.push(context)
    return context
  }
  return { ...real, assembleContext72 }
})

/** Each test has its own chat: what is summed up after the last answer of one may still be at work in the next. */
let id = ''

beforeEach(() => {
  dropGenerations(id)
  id = newId('c')
  freshState()
  for (const group of Object.keys(circuit85)) delete circuit85[group]
  vi.spyOn(console, 'info').mockReturnValue()
  says(id, 'Hello')
  sent = []
})

const prompt = () => buildPrompt({ chat: state.chats[id]!, generation: genStart(id), question: 'Hello' })

test('a message and files beyond their limits are cut, and the model is told', async () => {
  await chatWithFallbacksFor(id, 'm'.repeat(50_001), { fileCtx: 'f'.repeat(70_001) }, scripted({ unified: 'Hi.' }))
  await chatWithFallbacksFor(id, 'm'.repeat(50_000), { fileCtx: 'f'.repeat(70_000) }, scripted({ unified: 'Hi.' }))
  expect(sent[0]!.question).toBe(`${'m'.repeat(50_000)}\n[…message truncated for length…]`)
  expect(sent[0]!.fileCtx).toBe(`${'f'.repeat(70_000)}\n[…file content truncated for length…]`)
  expect([sent[1]!.question.length, sent[1]!.fileCtx.length]).toEqual([50_000, 70_000])
})

test('a question below a pasted text is asked, however long that is, and so is what the app says of the first answer', async () => {
  const text = 'The lake was calm.\n'.repeat(4000)
  await chatWithFallbacksFor(id, `${text}\nWho owns the boat?\n`, {}, scripted({ unified: 'Ann.' }))
  expect(sent[0]!.question).toMatch(
    /^The lake was calm\.\n.*\n\[…message truncated for length…\]\nWho owns the boat\?$/s,
  )
  await chatWithFallbacksFor(
    id,
    `Who owns the boat?\n${'The lake was calm. '.repeat(4000)}`,
    {},
    scripted({ unified: 'Ann.' }),
  )
  expect(sent[1]!.question).toMatch(/truncated for length…\]$/)
  await chatWithFallbacksFor(id, text, { correction: '[Nothing has been done yet.]' }, scripted({ unified: 'none' }))
  expect(sent[2]!.question).toMatch(/truncated for length…\]\n[\s\S]*\n\n\[Nothing has been done yet\.\]$/)
})

test.each([
  ['', 'Vexo'],
  ['<Ada>\n', 'Ada'],
  ['x'.repeat(60), 'x'.repeat(40)],
])('the model may call itself by the name %j', (name, shown) => {
  state.assistantName76 = name
  expect(prompt().text).toContain(`introduce yourself as ${shown}.`)
})

test('what rooms know is told in a fixed order, and nothing of what they do not', () => {
  state.chats[id]!.personaInstruction33 = 'be kind'
  state.longTerm.identity = 'Name: Ann'
  state.facts = ['Has a cat']
  late.capabilityLine20 = () => 'CAPABLE'
  state.formerFacts85 = [{ t: 'Ann lived in Old town', at: 1, s: 'user' }]
  const generation = genStart(id)
  generation.recall = ['Has a cat']
  const { text } = buildPrompt({
    chat: state.chats[id]!,
    generation,
    question: 'Where was the town that Ann previously lived in? Be shorter this time.',
  })
  const order = [
    'You are Vexora, a personal AI assistant.',
    'For this chat: be kind',
    'You can only answer in words here',
    'CAPABLE',
    'I am Vexora.',
    'For this reply only: be shorter.',
    'You never invent a URL',
    'between "<<<UNTRUSTED"',
    '[FACTS ABOUT THE USER',
    '- Identity: Name: Ann',
    '- Has a cat',
    'Today is ',
    '[FORMER VALUES',
    '- Ann lived in Old town',
  ].map((words) => text.indexOf(words))
  expect(order).toEqual([...order].sort((one, other) => one - other))
  expect(order).not.toContain(-1)
  expect(text).not.toMatch(/undefined|null|Persona:|PREVIOUS SESSION/)
  expect(generation).toMatchObject({ recallUsed: true, turnShift76: 'be shorter' })
})

test('what is told once waits for an answer, so that a failed turn can be tried again with it', async () => {
  const chat = state.chats[id]!
  chat.r6QuestionAnswer20 = { text: 'The blue one' }
  late.sessionSummary = () => 'You asked about lakes'
  late.spendSessionSummary = vi.fn()
  await chatWithFallbacksFor(id, 'Hello', {}, scripted({}))
  expect(late.spendSessionSummary).not.toHaveBeenCalled()
  await chatWithFallbacksFor(id, 'Hello', {}, scripted({ unified: 'Hi.' }))
  const isTold = ({ systemFull }: TurnContext) =>
    /lakes.*\[ANSWER TO AN EARLIER QUESTION\]\nThe blue one/s.test(systemFull)
  expect(sent.filter((one) => !isTold(one))).toEqual([])
  expect(late.spendSessionSummary).toHaveBeenCalledOnce()
  expect(chat.r6QuestionAnswer20).toBeUndefined()
})

test('a question beside the chat reads it all and leaves nothing there', async () => {
  const chat = state.chats[id]!
  chat.messages = [
    { role: 'user', content: 'My cat is grey', ts: 1 },
    { role: 'assistant', content: 'Nice', ts: 2 },
  ]
  const before = structuredClone(chat)
  expect(await askBeside(chat, 'User: cat. Vexora: Nice. Which colour?', {}, scripted({ unified: 'Grey.' }))).toEqual({
    text: 'Grey.',
  })
  expect(JSON.stringify(sent[0])).toMatch(/My cat is grey.*Nice/)
  expect(chat).toEqual(before)
  await chatWithFallbacksFor(id, 'Thanks', { generation: genStart(id) }, scripted({ unified: 'Hi.' }))
  expect(JSON.stringify(sent[1])).not.toContain('Which colour')
})

test('the log of a chat keeps the latest prompt alone, without its fixed beginning', async () => {
  for (const _ of 'ab') await chatWithFallbacksFor(id, 'Hello', {}, scripted({ unified: 'Hi.' }))
  const records = state.chats[id]!.eventLog20!.records.filter(({ type }) => type === 'system')
  const [first, second] = records.map(({ data }) => data as { text: string; replacesSeq: number | null })
  expect(first).toEqual({ text: '', replacesSeq: null })
  expect(second!.replacesSeq).toBe(records[0]!.seq)
  expect(second!.text).toMatch(/^When the user asks for your name/)
})

describe('old messages are summed up', () => {
  beforeEach(() => {
    const later = globalThis.setTimeout
    const sooner = (work: () => void, ms?: number) => later(work, ms === 1500 ? 0 : ms)
    vi.spyOn(globalThis, 'setTimeout').mockImplementation(sooner as typeof setTimeout)
  })
  afterEach(() => void vi.mocked(setTimeout).mockRestore())
  const talk = (count: number) => {
    state.chats[id]!.messages = Array.from({ length: count }, (_, ts) => ({
      role: 'user',
      content: `Message ${ts}.`,
      ts,
    }))
  }
  /** A turn from its question to the moment when the reply stands there. */
  const answer = async () => {
    const generation = genStart(id)
    const reply = await chatWithFallbacksFor(id, 'Hello', { generation }, scripted({ unified: 'Hi.' }))
    genEnd81(generation)
    return reply.text
  }
  const settled = () => new Promise((wake) => setTimeout(wake, 5))

  test.each([
    [22, 0, 0],
    [23, 0, 1],
    [23, 1, 0],
  ])('of %i messages, %i of them done: %i times', async (count, covered, folds) => {
    talk(count)
    state.chats[id]!.summarizedUpTo67 = covered
    late.runCompactionFold132 = vi.fn(async () => ({ ok: true }))
    await answer()
    await settled()
    await vi.waitFor(() => expect(late.runCompactionFold132).toHaveBeenCalledTimes(folds))
  })

  test('also where a node has answered, and then no model has the talk in mind', async () => {
    talk(23)
    const chat = state.chats[id]!
    noteTalk(chat, { messages: [], options: {} })
    Object.assign(late, { runCompactionFold132: vi.fn(async () => ({ ok: true })), answerAtNode86: async () => 'Hi.' })
    const nodeOffer86 = { turnMsgId20: 'm1', model: '', pin: false, node: 'https://node.test' }
    const generation = Object.assign(genStart(id), { nodeOffer86 })
    const models = scripted({})
    expect((await chatWithFallbacksFor(id, 'Hello', { generation }, models)).text).toBe('Hi.')
    genEnd81(generation)
    await vi.waitFor(() => expect(late.runCompactionFold132).toHaveBeenCalledOnce())
    expect([remembersTalk(chat), models.asked]).toEqual([false, []])
  })

  test('after the reply, so that no answer waits for it, and go as they are until then', async () => {
    talk(23)
    const calls: { stop?: AbortSignal; done: (result: { ok: boolean }) => void }[] = []
    late.runCompactionFold132 = (_, stop) => new Promise((done) => calls.push({ stop, done }))
    const generation = genStart(id)
    expect(await chatWithFallbacksFor(id, 'Hello', { generation }, scripted({ unified: 'Hi.' }))).toEqual({
      text: 'Hi.',
    })
    expect(JSON.stringify(sent[0]!.messagesFull)).toContain('Message 0.')
    await settled()
    expect(calls).toHaveLength(0)
    genEnd81(generation)
    await vi.waitFor(() => expect(calls).toHaveLength(1))

    // The next question does not wait either: it ends the call, which is made again after it.
    const next = answer()
    expect(calls[0]!.stop!.aborted).toBe(true)
    calls[0]!.done({ ok: false })
    expect(await next).toBe('Hi.')
    await vi.waitFor(() => expect(calls).toHaveLength(2))
    calls[1]!.done({ ok: true })
  })

  test('and when that fails twice it is noted', async () => {
    talk(23)
    const chat = state.chats[id]!
    late.runCompactionFold132 = vi.fn(async () => ({ ok: false, reason: 'failed' as const }))
    chat.compactionSkipped67 = { count: 2, last: 1, why: 'empty' }
    await answer()
    await vi.waitFor(() =>
      expect(chat.compactionSkipped67).toEqual({ count: 3, last: expect.any(Number), why: 'failed' }),
    )
    expect(late.runCompactionFold132).toHaveBeenCalledTimes(2)
  })
})

test('a question from elsewhere leaves the running turn alone, and one for a chat that is gone tells nothing of another', async () => {
  const generation = genStart(id)
  state.currentChatId = id
  const models = scripted({ unified: { text: 'Hi.', thinking: 'hm', model: 'x' } })
  expect(await chatWithFallbacksFor('gone', 'Greet', {}, models)).toEqual({ text: 'Hi.' })
  expect(JSON.stringify(models.asked[0]!.call.payload)).not.toContain('Hello')
  expect([generation.thinking129, generation.answeredBy, generation.attempts72]).toEqual([
    undefined,
    undefined,
    undefined,
  ])
  const stopped = await chatWithFallbacksFor(id, 'Greet', { stop: AbortSignal.abort() }, models)
  expect([stopped.failure?.kind, models.asked.length]).toEqual(['unanswered', 1])
  genEnd81(generation)
})

test('what can be looked at as the last request is what the model got', async () => {
  const services = scripted({ unified: 'Hi.' })
  await chatWithFallbacksFor(id, 'Hello', {}, services)
  const { system, messages } = lastSent.get(id)!
  expect([{ role: 'system', content: system }, ...messages]).toEqual(services.asked.at(-1)!.call.payload)
})
