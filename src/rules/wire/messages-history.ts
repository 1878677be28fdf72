/*
 * Builds the messages and system string of a provider request from the app's conversation.
 * serialiseDeepSeekMessages first checks the tool pairing of the raw history, then resolves the
 * model, whose systemPromptUpdate decides whether later instructions stay among the messages or
 * join the system string. wireMessages then walks the turns in order, converts each block by its
 * type and the role it stands in, and leaves out turns that end up empty. A request with both file
 * ids and inline images throws instead of being altered.
 */
import { isRecord, recordOf } from '#rules/record'
import { DS_DEFAULT_MODEL } from '#rules/wire/messages-request'
import { type Catalogue, gateModel } from '#rules/wire/provider-catalogue'
import { dsErr } from '#rules/wire/provider-routes'

/** A piece of a message: text, a picture, a thought, a tool call or its result. */
export interface Block {
  type: string
  [field: string]: unknown
}

/** A conversation as the app hands it over. A text stands for one block. */
export interface HistoryMessage {
  role: string
  content?: string | readonly Block[] | null
}

export interface WireMessage {
  role: 'system' | 'user' | 'assistant' | 'tool'
  content: string | Block[]
}

export interface ToSerialise {
  messages?: readonly HistoryMessage[]
  system?: string
  model?: string
  catalog?: Catalogue | null
  currentVersion?: string
}

export interface Serialised {
  system: string
  messages: WireMessage[]
  model: string
  /**
   * A mix is thrown in wireMessages, so a returned value can only be false.
   */
  mixedImages: false
}

const turns: readonly unknown[] = ['user', 'assistant', 'tool']

/** The conversation as it goes to a provider. What the provider would reject or misread is refused before. */
export function serialiseDeepSeekMessages(wanted: ToSerialise = {}): Serialised {
  const history: readonly unknown[] = Array.isArray(wanted.messages) ? wanted.messages : []
  validateToolPairing(history)
  const model = gateModel(wanted.model ?? DS_DEFAULT_MODEL, wanted.catalog, wanted.currentVersion)
  const isInHistory = model.systemPromptUpdate === 'in-history'
  const told = history.filter(isRecord)
  const saidBy = (role: string) => told.filter((one) => one.role === role).map(({ content }) => wordsOf(content))

  // Of the system messages only the last with text counts, while developer messages are all
  // joined. With 'A' in wanted.system, system messages 'B' and 'C' and developer 'D', the parts
  // are A, C and D, or just A and C when updates stay in the history.
  const system = [
    wordsOf(wanted.system),
    saidBy('system').findLast(Boolean) ?? '',
    ...(isInHistory ? [] : saidBy('developer')),
  ]
  return {
    system: system.filter(Boolean).join('\n\n'),
    messages: wireMessages(told, isInHistory),
    model: model.id,
    mixedImages: false,
  }
}

function wordsOf(content: unknown): string {
  return typeof content === 'string' ? content.trim() : ''
}

function wireMessages(history: readonly Record<string, unknown>[], isInHistory: boolean): WireMessage[] {
  const wire: WireMessage[] = []
  const pictures = new Set<unknown>()
  /** What the model is told anew. It waits for the next turn that may carry it. */
  let update = ''
  for (const { role, content } of history) {
    if (isInHistory && (role === 'system' || role === 'developer')) {
      const words = wordsOf(content)
      // With nothing sent yet there is no turn to update: a developer text opens the list at once,
      // and a system text is left to the system string.
      if (words && wire.length > 0) update = words
      else if (words && role === 'developer') wire.push({ role: 'system', content: words })
    }
    if (!turns.includes(role)) continue
    if (update) {
      // An update before an assistant turn needs a user entry right before it: user, S, assistant
      // passes, while assistant, S, assistant throws.
      if (role === 'assistant' && wire.at(-1)?.role !== 'user') throw noTurnAfter()
      wire.push({ role: 'system', content: update })
      update = ''
    }
    const blocks = blocksOf(content).flatMap((block) => wireBlock(block, role))
    for (const { type, source } of blocks) if (type === 'image') pictures.add(recordOf(source).type)
    // A tool turn counts only by its results, so one holding just text is dropped.
    const isEmpty = role === 'tool' ? !blocks.some(({ type }) => type === 'tool_result') : blocks.length === 0
    if (!isEmpty) wire.push({ role: role as WireMessage['role'], content: blocks })
  }
  if (update) throw noTurnAfter()
  if (pictures.size > 1) throw dsErr('INVALID_REQUEST', 'One request cannot mix file ids and inline images.')
  return wire
}

const noTurnAfter = () => dsErr('UNSUPPORTED_CONTENT', 'A system update has no user turn after it.')

export function blocksOf(content: unknown): Block[] {
  // Null or missing content becomes an empty text, which wireBlock then drops.
  if (!Array.isArray(content)) return [{ type: 'text', text: content ?? '' }]
  return content.filter((block): block is Block => isRecord(block))
}

/**
 * Gives a list so that flatMap can drop a block by getting none. Each kept block is rebuilt from
 * named fields, which keeps other fields of the app off the wire.
 */
function wireBlock(block: Block, role: unknown): Block[] {
  const { type, text } = block
  if (type === 'text') return typeof text === 'string' && text.trim() ? [{ type, text }] : []
  if (type === 'image') return picture(recordOf(block.source))
  if (type === 'thinking' && role === 'assistant') {
    const { thinking, signature } = block
    return [{ type, thinking: thinking ?? '', ...(typeof signature === 'string' && { signature }) }]
  }
  if (type === 'tool_use' && role === 'assistant') {
    return [{ type, id: textOr(block.id), name: textOr(block.name), input: toolInputForWire(block.input) }]
  }
  if (type === 'tool_result' && role === 'tool') {
    // validateToolPairing has already made sure that this id is a non-empty string with a matching
    // call.
    return [{ type, tool_use_id: block.tool_use_id, content: resultText(block.content) }]
  }
  return []
}

function picture(source: Record<string, unknown>): Block[] {
  const { type, file_id, id, media_type = 'image/png', data, width, height } = source
  // The file id is tried first, so it wins over data in the same source. A typed source may also
  // give it as id: { type: 'file_id', id: 'f2' } sends 'f2'.
  if (type === 'file_id' || file_id) {
    return [{ type: 'image', source: { type: 'file_id', file_id: file_id || id || '' } }]
  }
  if (type === 'base64' || data) return [{ type: 'image', source: { type: 'base64', media_type, data } }]
  // Without a file id or data, only a known size leaves a trace, as text: '[image: cat 4x3]'.
  return width && height ? [{ type: 'text', text: `[image: ${id || 'image'} ${width}x${height}]` }] : []
}

const textOr = (value: unknown): string => String(value ?? '')

function resultText(content: unknown): string {
  if (typeof content === 'object' && content !== null) return JSON.stringify(content)
  return content ? String(content) : ''
}

/** Models also write arguments that are no record. The history keeps them; a provider would refuse them. */
export function toolInputForWire(input: unknown): Record<string, unknown> {
  return isRecord(input) ? input : {}
}

const unpaired = (message: string) => dsErr('INVALID_REQUEST', message)

/** Each tool call has its one result, in the turn right after it. */
export function validateToolPairing(messages: readonly unknown[]): true {
  // Each maps a tool id to the place of its message. Both are filled before the pairs are matched,
  // so a result that stands before its call is told apart from one with no call.
  const calls = new Map<string, number>()
  const results = new Map<string, number>()
  for (const [place, message] of messages.entries()) {
    const { role, content } = recordOf(message)
    if (!Array.isArray(content)) continue
    for (const { type, id, tool_use_id } of content.filter(isRecord)) {
      if (type === 'tool_use') {
        if (role !== 'assistant') throw unpaired('A tool call is on a message that is not from the assistant.')
        if (typeof id !== 'string' || !id) throw unpaired('A tool call has no id.')
        if (calls.has(id)) throw unpaired('Two tool calls share one id.')
        calls.set(id, place)
      } else if (type === 'tool_result') {
        if (role !== 'tool') throw unpaired('A tool result is on a message that is not a tool result turn.')
        if (typeof tool_use_id !== 'string' || !tool_use_id) throw unpaired('A tool result has no tool call id.')
        if (results.has(tool_use_id)) throw unpaired('Two tool results answer one tool call.')
        results.set(tool_use_id, place)
      }
    }
  }
  for (const id of results.keys()) if (!calls.has(id)) throw unpaired('A tool result has no matching tool call.')
  for (const [id, called] of calls) {
    const answered = results.get(id)
    if (answered === undefined) throw unpaired('A tool call has no result yet.')
    if (answered <= called) throw unpaired('A tool result comes before its tool call.')
    // With the call at 2 and the result at 4, only message 3 is looked at; a system or developer
    // message may stand there, a user, assistant or tool turn may not.
    const between = messages.slice(called + 1, answered).filter(isRecord)
    if (between.some(({ role }) => role !== 'system' && role !== 'developer')) {
      throw unpaired('A tool result does not follow its tool call at once.')
    }
  }
  return true
}
