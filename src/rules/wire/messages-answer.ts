/*
 * Turns a provider's event stream into chunks for the caller and, once the stream is complete,
 * into one whole answer. feed checks the event's form and the stage, then hands it to the handler
 * for its type; the handlers gather blocks, text, tool calls, usage and stop reason in variables
 * shared by the closure. message_start must come first, and message_stop checks the gathered
 * state, parses the tool arguments and settles the stage. Before that, result() throws.
 */
import { isRecord, recordOf } from '#rules/record'
import { safely } from '#rules/text'
import { dsErr } from '#rules/wire/provider-routes'

export type StopReason = 'stop' | 'tool-calls' | 'max-tokens'

const stopReasons: Readonly<Record<string, StopReason>> = {
  end_turn: 'stop',
  stop_sequence: 'stop',
  tool_use: 'tool-calls',
  max_tokens: 'max-tokens',
}

interface OpenBlock {
  type: string
  name: string
  id: string
  text: string
  json: string
  signature: string
}

export interface ReplayState {
  model: string
  blocks: Pick<OpenBlock, 'type' | 'name' | 'id' | 'text'>[]
}

/**
 * Input is the raw string in MessagesAnswer and the parsed value in the finish chunk.
 */
interface Called<Input> {
  id: string
  name: string
  input: Input
}

export interface MessagesAnswer {
  text: string
  stopReason: StopReason
  usage: Record<string, unknown> | null
  /** The input as the model wrote it: JSON, or a part of it when the answer was cut off. */
  toolCalls: Called<string>[]
  replayState: ReplayState
  /** Only of a model that has told its thoughts. */
  thinking?: string
}

export type Chunk =
  | { type: 'text'; text: string }
  | { type: 'usage'; usage: MessagesAnswer['usage'] }
  | ({ type: 'finish'; toolCalls: Called<unknown>[] } & Pick<MessagesAnswer, 'replayState' | 'stopReason' | 'usage'>)

export interface StreamTranslator {
  /** Takes one event, and gives what it brings. Fails for one that has no place here. */
  feed(event: unknown): Chunk[]
  assertClosed(): void
  result(): MessagesAnswer
}

const malformed = (reason: string) => dsErr('MALFORMED_RESPONSE', `The provider stream was malformed: ${reason}.`)

/** Follows one answer in the Messages form, event by event, so that half of one never passes for all of it. */
export function createDeepSeekStreamTranslator(): StreamTranslator {
  // A block's place here is its stream index, so blocks stay in the list after they close.
  const blocks: OpenBlock[] = []
  const toolCalls: Called<string>[] = []
  let stage: 'before' | 'open' | 'settled' = 'before'
  let model = ''
  let text = ''
  let thinking = ''
  let stopReason: StopReason | undefined
  let usage: MessagesAnswer['usage'] = null
  let open = 0

  const replayState = (): ReplayState => ({
    model,
    blocks: blocks.map(({ type, name, id, text }) => ({ type, name, id, text })),
  })

  // A missing, negative or too high index finds no block and is refused; what names the kind of
  // event in the message.
  const blockOf = ({ index }: Record<string, unknown>, what: string): OpenBlock => {
    const block = typeof index === 'number' ? blocks[index] : undefined
    if (!block) throw malformed(`${what} for an unknown block`)
    return block
  }

  const events: Record<string, (event: Record<string, unknown>) => Chunk[] | undefined> = {
    content_block_start(event) {
      // Blocks must open in order without gaps: with two in the list, only index 2 is accepted.
      if (event.index !== blocks.length) throw malformed('bad content_block_start index')
      const { type, name, id } = recordOf(event.content_block)
      blocks.push({ type: word(type) || 'text', name: word(name), id: word(id), text: '', json: '', signature: '' })
      open += 1
      return undefined
    },
    content_block_delta(event) {
      const block = blockOf(event, 'delta')
      const { type, text: words, partial_json, signature, thinking: thought } = recordOf(event.delta)
      if (type === 'text_delta' && typeof words === 'string') {
        // The words go both to the block, for the replay state, and to the whole answer, so two
        // blocks saying 'a' and 'b' give the text 'ab'.
        block.text += words
        text += words
        return [{ type: 'text', text: words }]
      }
      if (type === 'input_json_delta') block.json += word(partial_json)
      if (type === 'signature_delta') block.signature += word(signature)
      if (type === 'thinking_delta') thinking += word(thought)
      return undefined
    },
    content_block_stop(event) {
      const { type, id, name, json } = blockOf(event, 'stop')
      open = Math.max(0, open - 1)
      if (type === 'tool_use') toolCalls.push({ id, name, input: json })
      return undefined
    },
    message_delta({ delta, usage: counted }) {
      const reason = recordOf(delta).stop_reason
      if (reason !== undefined && reason !== null) {
        // hasOwn keeps inherited names such as 'toString' from counting as a stop reason.
        if (typeof reason !== 'string' || !Object.hasOwn(stopReasons, reason)) throw malformed('unknown stop reason')
        stopReason = stopReasons[reason]
      }
      // Newer counts replace the older ones whole; nothing is merged.
      if (isRecord(counted)) usage = counted
      return undefined
    },
    message_stop() {
      if (!stopReason) throw malformed('message_stop with no settled stop reason')
      if (open > 0) throw malformed('message_stop with blocks still open')
      // Parsing comes before the stage changes: if it throws, result() still refuses the answer.
      const parsed = toolCalls.map((call) => ({ ...call, input: inputOf(call.input, stopReason === 'max-tokens') }))
      stage = 'settled'
      if (blocks.length === 0 && stopReason === 'stop') {
        throw dsErr('EMPTY_RESPONSE', 'The provider stopped with no content.')
      }
      return [
        { type: 'usage', usage },
        { type: 'finish', replayState: replayState(), stopReason, usage, toolCalls: parsed },
      ]
    },
  }

  const assertClosed = () => {
    if (stage !== 'settled') throw dsErr('STREAM_CLOSED', 'The provider stream ended before it finished.')
  }

  return {
    feed(event) {
      if (!isRecord(event) || typeof event.type !== 'string') throw malformed('event has no type')
      const { type } = event
      // Handled ahead of the stage checks, which would refuse it in the 'before' stage.
      if (type === 'message_start') {
        if (stage !== 'before') throw malformed('two message_start events')
        stage = 'open'
        model = word(recordOf(event.message).model)
        return []
      }
      if (stage === 'before') throw malformed('content before message_start')
      if (stage === 'settled') throw malformed('content after message_stop')
      // A type with no handler, such as ping, brings an empty list and not a failure.
      return (Object.hasOwn(events, type) && events[type]!(event)) || []
    },
    assertClosed,
    result() {
      assertClosed()
      // The assertion on stopReason rests on message_stop, which does not settle the stage without
      // one.
      const answer = { text, stopReason: stopReason!, usage, toolCalls, replayState: replayState() }
      return thinking ? { ...answer, thinking } : answer
    },
  }
}

const word = (value: unknown): string => (typeof value === 'string' ? value : '')

/** An answer that was cut off at its limit may end within the arguments. */
function inputOf(json: string, isCut: boolean): unknown {
  // A fresh object marks failure by identity, so a valid '{}' from the model is not mistaken for
  // it.
  const broken = {}
  // No JSON at all means no arguments and gives {}. A text like '{"a":' fails to parse and gives
  // broken, which is returned only when the answer was cut.
  const input = json ? safely(() => JSON.parse(json), broken) : {}
  if (input === broken && !isCut) throw malformed('tool arguments are not valid JSON')
  return input
}
