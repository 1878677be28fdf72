/*
 * Checks how a conversation is turned into a provider request: where system text lands, which
 * blocks are dropped or rewritten, and which tool pairings are refused. The builders make one
 * message each, serialise runs the whole conversion, and wire reduces its messages to roles,
 * adding the text where the content is a string. Text beside a role therefore marks a system
 * entry, as the other turns go out as block lists.
 */
import { expect, test } from 'vitest'
import { type Block, type HistoryMessage, serialiseDeepSeekMessages } from '#rules/wire/messages-history'
import type { CatalogueEntry } from '#rules/wire/provider-catalogue'

const user = (content: HistoryMessage['content']): HistoryMessage => ({ role: 'user', content })
const says = (content: HistoryMessage['content']): HistoryMessage => ({ role: 'assistant', content })
const system = (content: string): HistoryMessage => ({ role: 'system', content })
const developer = (content: string): HistoryMessage => ({ role: 'developer', content })
const result = (...ids: string[]): HistoryMessage => ({
  role: 'tool',
  content: ids.map((id) => ({ type: 'tool_result', tool_use_id: id })),
})
/**
 * The input is a string of JSON, not a record, so the wire form gets {} in its place.
 */
const call = (...ids: string[]): HistoryMessage =>
  says(ids.map((id) => ({ type: 'tool_use', id, name: 'find', input: '{"a":1}' })))
const picture = (source: object): Block => ({ type: 'image', source })

const serialise = (messages: HistoryMessage[], more: object = {}) => serialiseDeepSeekMessages({ messages, ...more })
/** Each entry's role, and its text where it is one. */
const wire = (messages: HistoryMessage[]) =>
  serialise(messages).messages.map(({ role, content }) => (typeof content === 'string' ? `${role} ${content}` : role))

test('a question goes with what the model is told', () => {
  expect(serialise([user('Hi')], { system: ' Be brief. ' })).toEqual({
    system: 'Be brief.',
    messages: [{ role: 'user', content: [{ type: 'text', text: 'Hi' }] }],
    model: 'deepseek-flash',
    mixedImages: false,
  })
})

test('what the model is told anew stands before the next turn that may carry it', () => {
  // S arrives after the assistant's turn and is held back until user 'c', so it stands right
  // before that turn.
  expect(wire([user('a'), says('b'), system('S'), user('c')])).toEqual(['user', 'assistant', 'system S', 'user'])
  // The same S is also the last system text of the history, so it fills the system string too.
  expect(serialise([user('a'), says('b'), system('S'), user('c')]).system).toBe('S')
  // An assistant turn may take an update when a user entry stands right before it.
  expect(wire([user('a'), system('S'), says('b')])).toEqual(['user', 'system S', 'assistant'])
  // An opening developer message becomes an entry, while an opening system message goes only into
  // the system string.
  expect(wire([developer('D'), user('a')])).toEqual(['system D', 'user'])
  expect(wire([system('S'), user('a')])).toEqual(['user'])
  const tooLate = 'A system update has no user turn after it.'
  expect(() => wire([user('a'), says('b'), system('S')])).toThrow(tooLate)
  expect(() => wire([user('a'), says('b'), system('S'), says('c')])).toThrow(tooLate)
  // This entry does not set systemPromptUpdate, so both texts go into the system string, S before
  // D, and only the user turn is left.
  const plain = { id: 'm', name: 'm', ctx: 1, maxTokens: 1, modalities: ['text'] } satisfies CatalogueEntry
  const told = serialise([developer('D'), user('a'), system('S')], { model: 'm', catalog: [plain] })
  expect([told.system, told.messages.length]).toEqual(['S\n\nD', 1])
})

test('nothing empty goes out, and nothing that belongs to another role', () => {
  const thought = { type: 'thinking', thinking: 'hm', signature: 's' }
  // Blank text, a thought in a user turn and a tool turn without a result each leave nothing, so
  // only 'a' remains.
  expect(wire([user('  '), user([thought]), { role: 'tool', content: 'text' }, user('a')])).toEqual(['user'])
  expect(serialise([user('a'), says([thought, { type: 'text', text: ' b ' }])]).messages[1]?.content).toEqual([
    thought,
    { type: 'text', text: ' b ' },
  ])
})

test('a picture goes by its name or as it is, never one so and one so', () => {
  const inline = picture({ type: 'base64', data: 'aGk=' })
  const sent = (source: object) => serialise([user([picture(source)])]).messages[0]?.content[0]
  expect(sent({ file_id: 'f1', data: 'aGk=' })).toEqual(picture({ type: 'file_id', file_id: 'f1' }))
  expect(sent({ data: 'aGk=' })).toEqual(picture({ type: 'base64', media_type: 'image/png', data: 'aGk=' }))
  expect(sent({ width: 4, height: 3, id: 'cat' })).toEqual({ type: 'text', text: '[image: cat 4x3]' })
  // The source has no file id, data or size, so the block is dropped and the turn with it, and
  // there is no first message.
  expect(sent({ url: 'https://a.test/b.png' })).toBeUndefined()
  // The two kinds sit in different turns: the rule covers the whole request.
  const mixed = [user([inline]), says('b'), user([picture({ file_id: 'f1' })])]
  expect(() => serialise(mixed)).toThrow('One request cannot mix file ids and inline images.')
})

test('each tool call has its result right behind it', () => {
  const [, called, answered] = serialise([user('a'), call('1', '2'), result('1', '2')]).messages
  expect(called?.content[0]).toEqual({ type: 'tool_use', id: '1', name: 'find', input: {} })
  expect(answered).toEqual({
    role: 'tool',
    content: ['1', '2'].map((id) => ({ type: 'tool_result', tool_use_id: id, content: '' })),
  })
  expect(wire([call('1'), system('S'), result('1')])).toEqual(['assistant', 'system S', 'tool'])
})

const use = { type: 'tool_use', id: '1', name: 'find' }
// In the last case the result for '2' is at place 2, with the tool turn for '1' between it and the
// call at place 0.
test.each<[string, HistoryMessage[]]>([
  ['A tool call is on a message that is not from the assistant.', [user([use])]],
  ['A tool call has no id.', [says([{ ...use, id: '' }])]],
  ['Two tool calls share one id.', [call('1', '1')]],
  ['A tool result is on a message that is not a tool result turn.', [user(result('1').content)]],
  ['A tool result has no tool call id.', [result('')]],
  ['Two tool results answer one tool call.', [call('1'), result('1', '1')]],
  ['A tool result has no matching tool call.', [result('1')]],
  ['A tool call has no result yet.', [call('1')]],
  ['A tool result comes before its tool call.', [result('1'), call('1')]],
  ['A tool result does not follow its tool call at once.', [call('1', '2'), result('1'), result('2')]],
])('%s', (message, messages) => {
  // The pairing is looked at before the model.
  expect(() => serialise(messages, { model: 'unknown' })).toThrow(message)
})
