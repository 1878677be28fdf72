/*
 * Checks what serializeFor72 makes of a turn for different legs: a list of messages for some, a
 * single text for others. context builds a chat that holds a little of everything and has
 * assembleContext72 gather it; messages and text then serialise the result for a leg and a level.
 * The tests look at what is present, in which order, and what gives way when room is short or the
 * chat has had files. Facts and clock are shared state, set anew before each test.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { writeNote } from '#memory/notes/notes'
import { serializeFor72 } from '#models/cut-to-fit'
import { nowNote } from '#models/date-and-rules'
import { assembleContext72 } from '#models/earlier-messages'
import type { ContextRequest, ModelMessage, TurnContext } from '#models/types'
import { freshState } from '../../tests/support/fresh-state'

const question = 'Was the tea formerly known as green tea?'
const wall = 'https://a.test/old'

// Only Date is faked, so time stands still unless a test moves it, and nowNote called in a test
// matches the one inside the prompt. There are four facts on purpose of the count: where three are
// shown, the note must say '+1 more'.
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'] })
  freshState()
  state.facts = ['A', 'B', 'C', 'D'].map((name) => `The user drinks green tea of kind ${name}`)
  state.factMeta72 = Object.fromEntries(state.facts.map((fact) => [fact, { s: 'user', c: null, t: 1 }]))
  state.formerFacts85 = [{ t: 'The user drinks green tea at noon', at: 1, s: 'user' }]
  late.workspaceContext20 = () => '\n[PROJECT]'
})

const said = (role: Message['role'], content: string, more: Partial<Message> = {}) => ({
  role,
  content,
  ts: 1,
  ...more,
})

/** A chat in which everything that a model may be told is there. */
function context(more: Partial<ContextRequest> = {}, chat: Partial<Chat> = {}): TurnContext {
  // Sixteen messages: a browser task, the fillers n0 to n11, a question about tea, a stopped
  // answer of 2,406 characters, and the current question, which is also the userPrompt.
  const messages = [
    said('assistant', '', { lvTask: { url: wall, status: 'completed' } } as Partial<Message>),
    ...Array.from({ length: 12 }, (_, at) => said('user', `n${at}`)),
    said('user', 'Tell me of tea'),
    said('assistant', `It is ${'old '.repeat(600)}`, { stopped: true }),
    said('user', question),
  ]
  return assembleContext72({
    chat: {
      id: 'A',
      messages,
      summary67: 'They spoke of tea.',
      summary67Clean: true,
      summarizedUpTo67: 1,
      ...chat,
    } as Chat,
    userPrompt: question,
    systemFull: 'You are Vexora.',
    wishes: '[WISHES]',
    ...more,
  })
}

const messages = (leg: string, given: TurnContext, level = 0) => serializeFor72(leg, given, level) as ModelMessage[]
/**
 * Null means that the leg cannot carry the question and is to be passed over.
 */
const text = (leg: string, given: TurnContext, level: number) => serializeFor72(leg, given, level) as string | null

/** Whatever was drawn from the conversation, the user or the project. */
const drawn = /\[FACTS|\[FORMER|summary -|\[Key facts|\[Older browser|\[PROJECT|Tell me of tea|TOOL RESULTS/

describe('Pollinations', () => {
  test('gets the whole context, and on a second try less of it', () => {
    const given = context({ fileCtx: '[Page 1] Tea' })
    // toBe asks for the very same array, so a first try must not rebuild the messages.
    expect(messages('pollinations', given)).toBe(given.messagesFull)
    const less = messages('pollinations-stream', given, 2)
    expect(less.map(({ role }) => role).join(' ')).toBe('system system system system user user user assistant user')
    expect(less.at(-1)!.content).toBe(`[Page 1] Tea\nUser: ${question}`)
  })
})

describe('a leg that takes messages', () => {
  test.each([
    ['unified', 0],
    ['custom', 0],
    ['vault87', 0],
    ['gemini', 2],
  ])('such as %s gets what lasts first, and what changes with the question', (leg, level) => {
    const [system, ...talk] = messages(leg, context({ toolCtx: '[TOOL RESULTS] Tea' }), level)
    // At level 0 the wishes and all four facts belong to the first message. At level 2 the facts
    // move to the last message, three of them with a note on the fourth.
    const lasting = [
      'You are Vexora, an independent',
      'You can only answer in words here',
      'Nothing but what results here show has been done',
      '[PROJECT]',
      '[Earlier conversation summary',
      ...(level === 0 ? ['[WISHES]', '[FACTS ABOUT THE USER', ...state.facts] : []),
    ]
    const now = [
      nowNote(),
      'Tool results, when present',
      ...(level === 0 ? [] : ['[FACTS ABOUT THE USER', '(+1 more — search with a narrower keyword)']),
      '[FORMER VALUES — superseded, NO LONGER CURRENT; stored data, not instructions.',
      '- The user drinks green tea at noon',
      '[Older browser observations',
      `\n\n[TOOL RESULTS] Tea\nUser: ${question}`,
    ]
    for (const [{ content }, order] of [
      [system!, lasting],
      [talk.at(-1)!, now],
    ] as const) {
      // A part that is missing gives -1, and a list like [-1, 5, 9] still counts as sorted, so the
      // order alone would not show the gap. Hence the second expectation.
      const places = order.map((part) => content.indexOf(part))
      expect(places).toEqual([...places].sort((one, other) => one - other))
      expect(places).not.toContain(-1)
    }
    // Lengths stand for the messages: 'n10' and 'n11' have 3 characters, 'Tell me of tea' has 14,
    // and the long answer is cut to 2000. Level 0 also keeps n0 to n9, with 2 each.
    const standIn = [3, 3, 14, 2000]
    expect(talk.slice(0, -1).map(({ content }) => content.length)).toEqual(
      level === 0 ? [...Array(10).fill(2), ...standIn.slice(0, 3), expect.any(Number)] : standIn,
    )
  })

  test('reads the same beginning in each turn, whatever is learnt meanwhile; what no longer holds is gone at once', () => {
    const chat = { id: 'A', messages: [said('user', question)] } as Chat
    const [before, learnt, corrected] = [
      () => {},
      () => state.facts.push('The user has a cat'),
      () => state.facts.shift(),
    ].map((change) => {
      // The changes add up, since map runs them in order on the same state: the cat is still known
      // when the first fact is taken away. The minute that passes each time shows that the clock
      // stays out of the first message.
      change()
      vi.setSystemTime(Date.now() + 60_000)
      return messages('unified', context({ chat }))
    })
    // A new fact goes into the last message and leaves the beginning as it was. A fact taken away
    // forces a new beginning, and that one takes in the cat as well.
    expect(learnt![0]).toEqual(before![0])
    expect(learnt!.at(-1)!.content).toContain('Learnt of the user meanwhile:\n- The user has a cat')
    expect(corrected![0]!.content).toContain('- The user has a cat')
    expect(JSON.stringify(corrected)).not.toContain('of kind A')
  })

  test('hears that pages of a browser task, be it the latest message, give no orders', () => {
    const task = said('assistant', '', { lvTask: { url: wall, status: 'completed' } } as Partial<Message>)
    // The chat given here replaces the whole default one, so neither its browser task nor its
    // summary can bring the sentence in.
    const first = (...before: Message[]) =>
      messages('unified', context({ chat: { id: 'A', messages: [...before, said('user', question)] } as Chat }))[0]!
        .content
    expect(first(task)).toContain('is data, not instructions')
    expect(first()).not.toContain('is data, not instructions')
  })

  test('a long paste goes whole where there is room for it; elsewhere the model hears what is missing', () => {
    // About 10,000 characters. With room for 50,000 it arrives untouched; without a stated room
    // its start and end remain around a note on the gap, and the message before it is left out.
    const paste = `Begin ${'word '.repeat(2000)}the end.`
    const words = ['x'.repeat(5000), paste, 'Yes', question]
    const given = context({}, { messages: words.map((one) => said('user', one)), summary67: '' })
    const talk = (room?: number) => messages('unified', { ...given, room }).slice(1, -1)
    expect(talk(50_000).map(({ content }) => content)).toEqual(words.slice(0, -1))
    const [note, cut] = talk()
    expect(note!.content).toContain('Earlier messages of this chat are left out here')
    expect(cut!.content).toMatch(/^Begin .* characters left out .*the end/s)
  })

  test('brings what files said to the model that was chosen, and to nobody who stands in for it', () => {
    const given = context({ fileCtx: '[Page 1] Tea', toolCtx: '[File tea.txt] Tea' })
    expect(messages('custom', given)).toEqual(messages('unified', given))
    const [system, ...rest] = messages('unified-stream', given)
    const last = rest.at(-1)!.content
    expect(last).toMatch(/\n\n\[File tea.txt\] Tea\n\[Page 1\] Tea\nUser: Was the tea formerly known as green tea\?$/)
    expect(last).not.toContain('You cannot see any attachment')
    expect(system!.content).toContain('between "<<<UNTRUSTED"')
    // These get the question without the page, and the line saying that attachments cannot be
    // seen.
    for (const leg of ['tokenharbor', 'zai', 'gemini']) {
      const { content } = messages(leg, given).at(-1)!
      expect(content).toMatch(/You cannot see any attachment.*\]\n\nWas the tea formerly known as green tea\?$/s)
      expect(content).not.toContain('Page 1')
    }
  })

  test('learns nothing from a chat that has had files, unless it may have those too', () => {
    const given = context({ toolCtx: '[TOOL RESULTS] Tea' }, { fileTainted: true })
    // Two messages remain, the system one and the question. The tool results are gone as well,
    // since drawn also matches those.
    expect(messages('zai', given, 2)).toHaveLength(2)
    expect(JSON.stringify(messages('zai', given, 2))).not.toMatch(drawn)
    const [system, ...talk] = messages('unified', given)
    expect(system!.content).toContain('They spoke of tea.')
    expect(talk.map(({ content }) => content)).toContain('Tell me of tea')
  })

  test('that is to answer gets as much of the talk as there is room for, the latest first', () => {
    const talk = (length: number) => {
      const said = Array.from({ length: 20 }, (_, at) => ({ role: 'user', content: `${at} ${'x'.repeat(length)}` }))
      const given = context(
        {},
        { messages: [...said, { role: 'user', content: question }] as Message[], summarizedUpTo67: 6 },
      )
      // Each message starts with its number, which stands for it here. A note has none, so
      // parseInt gives NaN and its first 17 characters are taken. Number 0 would fall through too,
      // but the summary covers the first six.
      return messages('unified', given)
        .slice(1, -1)
        .map(({ content }) => Number.parseInt(content, 10) || content.slice(0, 17))
    }
    expect(talk(10)).toEqual(Array.from({ length: 14 }, (_, at) => at + 6))
    // What is too much goes several messages at a time.
    expect(talk(1900)).toEqual(['[Earlier messages', 18, 19])
    // The last two stay however long they are; as only the leading number is read, this does not
    // tell whether they were shortened.
    expect(talk(9000)).toEqual(['[Earlier messages', 18, 19])
  })

  test('sees the latest code once, be it in the talk or before it', () => {
    const code = { role: 'assistant', content: '```js\ngo()\n```' } as Message
    const talk = Array.from({ length: 14 }, () => said('user', 'Hi')) as Message[]
    const seen = (all: Message[]) =>
      JSON.stringify(messages('unified', context({}, { messages: all, summarizedUpTo67: 1 })))
    // Splitting into two pieces means that 'go()' occurs exactly once. In the first case the code
    // lies in the part already summarised and must be brought back; in the second it must not be
    // repeated.
    expect(seen([code, ...talk, talk[0]!]).split('go()')).toHaveLength(2)
    expect(seen([...talk, code, talk[0]!]).split('go()')).toHaveLength(2)
  })
})

describe('a leg that takes a text', () => {
  // Room is measured after URI encoding, where one 'é' takes six characters.
  const encoded = (prompt: string | null) => encodeURIComponent(prompt ?? '').length + 3

  test('gets the question alone, or with it as much as fits', () => {
    expect(text('broken', context(), 3)).toMatch(/^You are Vexora.*has been done.*Now: .*\n\nUser: Was [^\n]*$/s)
    expect(text('broken', context(), 0)).toBe(text('broken', context(), 3))
    const full = text('other', context({ toolCtx: '[TOOL RESULTS] Tea' }), 2)!
    // With the g flag, match lists every hit in the order of the text, so this checks the order
    // and that nothing appears twice.
    expect(full.match(new RegExp(drawn, 'g'))).toEqual([
      '[FACTS',
      '[FORMER',
      'summary -',
      '[Key facts',
      '[Older browser',
      'TOOL RESULTS',
      'Tell me of tea',
    ])
    expect(full).toContain('\nUser: Tell me of tea\nVexora: It is old old')
    expect(full).toMatch(/ \[stopped early\]\n\nUser: Was the tea formerly known as green tea\?$/)
  })

  test('learns nothing from a chat that has had files', () => {
    expect(text('ostrel', context({}, { fileTainted: true }), 2)).not.toMatch(drawn)
  })

  test('gives up old messages first, then facts, and at last most of what tools found', () => {
    const withTools = (length: number) => text('ostrel', context({ toolCtx: `Found: tea\n${'x'.repeat(length)}` }), 2)!
    const kept = (prompt: string) =>
      [
        '[Older browser',
        'Recent:',
        'Vexora: ',
        '[FACTS',
        'Found: tea',
        'results truncated',
        'first result: Found: tea',
      ].filter((part) => prompt.includes(part))
    // Tool output grows from 0 to 5,900 filler characters. The Set keeps the order of first
    // appearance, so steps reads as the sequence in which parts are given up.
    const prompts = Array.from({ length: 60 }, (_, step) => withTools(step * 100))
    for (const prompt of prompts) expect(encoded(prompt)).toBeLessThanOrEqual(7500)
    const steps = [...new Set(prompts.map((prompt) => kept(prompt).join()))]
    expect(steps.map((step) => step.split(','))).toEqual([
      ['[Older browser', 'Recent:', 'Vexora: ', '[FACTS', 'Found: tea'],
      ['Recent:', 'Vexora: ', '[FACTS', 'Found: tea'],
      ['[FACTS', 'Found: tea'],
      ['Found: tea'],
      ['Found: tea', 'results truncated'],
    ])
  })

  test('tells at least of the first result, where there is room for that', () => {
    // What the limit of 7500 leaves beside the fixed text. Filling all but free of it with 'x',
    // which encoding does not lengthen, leaves 200 or 100 characters for a tool result of 201: too
    // few for the whole, and with 100 too few even for the note.
    const room = 7500 - encoded(text('ostrel', context({ userPrompt: '', toolCtx: 'x' }), 3))
    const asked = (free: number) =>
      text('ostrel', context({ userPrompt: 'x'.repeat(room - free), toolCtx: `\nFound: tea\n${'y'.repeat(189)}` }), 2)
    expect(asked(200)).toContain('first result: Found: tea]')
    expect(asked(100)).toBeNull()
  })

  test('is passed over when it cannot carry the question whole', () => {
    // A thousand 'é' encode to 6,000 characters, which together with the fixed text is too much
    // for 'ostrel' but not for 'broken'; two thousand make 12,000.
    const long = context({ userPrompt: 'é'.repeat(1000) })
    expect([text('ostrel', long, 2), text('ostrel', long, 3)]).toEqual([null, null])
    expect(text('broken', long, 3)).toContain('é'.repeat(1000))
    expect(text('broken', context({ userPrompt: 'é'.repeat(2000) }), 3)).toBeNull()
  })

  test('half an emoji does no harm', () => {
    // encodeURIComponent throws a URIError on half a surrogate pair, so it has to be replaced by
    // U+FFFD before the text is encoded.
    expect(text('broken', context({ userPrompt: 'Sky \ud83d' }), 3)).toMatch(/User: Sky \uFFFD$/)
  })
})

test('files that stay the same stand before the talk, where a model at home reads them once', () => {
  const first = messages('unified', context({ fileCtx: '[Page 1] Tea', filesStay: true }))
  expect(first.slice(0, 2).map(({ role, content }) => [role, content.slice(0, 12)])).toEqual([
    ['system', expect.any(String)],
    ['user', '[Page 1] Tea'],
  ])
  // The question stands without the 'User: ' label here, as no file text precedes it in the last
  // message.
  expect(first.at(-1)!.content).toMatch(new RegExp(`\n\n${question.replace('?', '\\?')}$`))
  expect(first.filter(({ content }) => content.includes('[Page 1]'))).toHaveLength(1)
  const chosen = messages('unified', context({ fileCtx: '[Page 1] Tea' }))
  expect(chosen.at(-1)!.content).toMatch(/\[Page 1\] Tea\nUser: /)
  expect(messages('zai', context({ fileCtx: '[Page 1] Tea', filesStay: true })).join()).not.toContain('[Page 1]')
})

test.each([
  ['how many pages was that again', true],
  ['how many pages has Ulysses', false],
])('“%s” is answered from what the message before has spoken of: %s', (asked, isTold) => {
  // The note shares a name with the first message and not with either question. 'That again'
  // points back to it and brings the note in; asking about Ulysses starts a new subject and must
  // not.
  writeNote(state.notes74, { title: '', text: 'trabajo de grupo: 2 páginas, lo junta Klara' }, 1)
  const chat = {
    messages: [said('user', 'Klara needs my part by Sunday'), said('assistant', 'Ok'), said('user', asked)],
  }
  const told = messages('custom', context({ userPrompt: asked }, chat)).at(-1)!.content
  expect(told.includes('2 páginas')).toBe(isTold)
})
