/*
 * Drives the stream translator with hand-made events and checks the chunks it yields, the answer
 * it settles on and the message of each refusal. Small builders make single events, and feed runs
 * a list of them through one new translator. State builds up from event to event, so the order
 * within a list is part of what is tested.
 */
import { expect, test } from 'vitest'
import { createDeepSeekStreamTranslator } from '#rules/wire/messages-answer'

const start = { type: 'message_start', message: { model: 'm' } }
const open = (index = 0, block: object = { type: 'text' }) => ({
  type: 'content_block_start',
  index,
  content_block: block,
})
const says = (text: string, index = 0) => ({
  type: 'content_block_delta',
  index,
  delta: { type: 'text_delta', text },
})
const writes = (partial_json: string) => ({
  type: 'content_block_delta',
  index: 0,
  delta: { type: 'input_json_delta', partial_json },
})
const close = { type: 'content_block_stop', index: 0 }
const ends = (stop_reason: string, usage?: object) => ({ type: 'message_delta', delta: { stop_reason }, usage })
const stop = { type: 'message_stop' }

/**
 * A refused event throws out of flatMap, so the events behind it are not fed and no chunks come
 * back.
 */
function feed(...events: unknown[]) {
  const translator = createDeepSeekStreamTranslator()
  return { translator, chunks: events.flatMap((event) => translator.feed(event)) }
}

test('an answer comes in pieces, and its end says what it was', () => {
  const usage = { output_tokens: 2 }
  const { translator, chunks } = feed(
    start,
    open(),
    says('He'),
    { type: 'ping' },
    says('llo'),
    close,
    ends('end_turn', usage),
    stop,
  )
  // The two deltas are joined in one block, and a text block that came without name or id gets
  // empty strings for them.
  const replayState = { model: 'm', blocks: [{ type: 'text', name: '', id: '', text: 'Hello' }] }
  expect(chunks).toEqual([
    { type: 'text', text: 'He' },
    { type: 'text', text: 'llo' },
    { type: 'usage', usage },
    { type: 'finish', replayState, stopReason: 'stop', usage, toolCalls: [] },
  ])
  expect(translator.result()).toEqual({ text: 'Hello', stopReason: 'stop', usage, toolCalls: [], replayState })
})

const tool = open(0, { type: 'tool_use', id: 't', name: 'find' })

test('arguments may be cut off with the answer, and are broken otherwise', () => {
  const { translator, chunks } = feed(start, tool, writes('{"a":'), close, ends('max_tokens'), stop)
  // The same cut text comes out in two ways: result() keeps it as written, while the finish chunk
  // carries an empty object because it cannot be parsed.
  expect(translator.result().toolCalls).toEqual([{ id: 't', name: 'find', input: '{"a":' }])
  expect(chunks.at(-1)).toMatchObject({ toolCalls: [{ input: {} }] })
})

const malformed = (reason: string) => `The provider stream was malformed: ${reason}.`

// Each list fails at its last event, so what stands before it must be accepted for the expected
// message to appear.
test.each([
  [malformed('event has no type'), [{ vexora_stream_error: true }]],
  [malformed('two message_start events'), [start, start]],
  [malformed('content before message_start'), [{ type: 'ping' }]],
  [malformed('content after message_stop'), [start, open(), close, ends('end_turn'), stop, { type: 'ping' }]],
  [malformed('bad content_block_start index'), [start, open(1)]],
  [malformed('delta for an unknown block'), [start, says('a')]],
  [malformed('stop for an unknown block'), [start, close]],
  [malformed('unknown stop reason'), [start, ends('refusal')]],
  [malformed('message_stop with no settled stop reason'), [start, stop]],
  [malformed('message_stop with blocks still open'), [start, open(), ends('end_turn'), stop]],
  [malformed('tool arguments are not valid JSON'), [start, tool, writes('{"a":'), close, ends('end_turn'), stop]],
  ['The provider stopped with no content.', [start, ends('end_turn'), stop]],
])('%s', (message, events) => {
  expect(() => feed(...events)).toThrow(message)
})

test('half an answer is none', () => {
  // The stop reason is known and the block is closed, yet without message_stop the stage is not
  // settled.
  const { translator } = feed(start, open(), says('a'), close, ends('end_turn'))
  expect(() => translator.result()).toThrow('The provider stream ended before it finished.')
})
