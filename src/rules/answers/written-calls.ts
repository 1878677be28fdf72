import { stretches } from '#rules/answers/fences'
import { parseModelJson } from '#rules/answers/replies'
import { escapePattern } from '#rules/phrases'
import { isRecord, listOf, recordOf } from '#rules/record'
import { oneLine, safely } from '#rules/text'

/** A tool that a model has asked for in the text of its reply. */
export interface WrittenCall {
  name: string
  arguments: Record<string, unknown>
}

/** Short blocks for models whose server knows nothing of tools: each holds the one argument of its tool. */
const blocks: Readonly<Record<string, readonly [tool: string, argument: string]>> = {
  run: ['run_command', 'command'],
  search: ['search_web', 'query'],
  fetch: ['fetch_url', 'url'],
}
type Fields = Record<string, unknown>

const longestArgument = 2000

/** In JSON, each part goes by several names. */
function writtenService({ service, op, operation, params, inputs, input, arguments: given, ...rest }: Fields) {
  const name = op ?? operation
  if (typeof service !== 'string' || typeof name !== 'string') return []
  const told = params ?? inputs ?? input ?? given ?? {}
  return [{ name: 'connector_call', arguments: { ...rest, service, op: name, params: told } }]
}

/** `gmail searchMessages {"q": "invoice"}`, as it is told beside the question. */
function serviceCall(written: string): WrittenCall[] {
  const [, service, op, given = ''] = /^([\w-]+)[\s.:/]+(\w+)[\s(]*([\s\S]*?)\)?$/.exec(written) ?? []
  const spelt = writtenService(recordOf(parseModelJson(written)))
  if (spelt.length > 0 || !service) return spelt
  const params = given.startsWith('{') ? argumentsOf(given) : speltArguments('', given.replaceAll(/(\w+):\s/g, '$1='))
  return [{ name: 'connector_call', arguments: { service, op, params } }]
}

/** `Google Calendar | the next standup`, from whoever knows none of its operations. */
function lookCall(written: string): WrittenCall[] {
  const [service = '', ...what] = written.split('|').map((part) => part.trim())
  return service
    ? [{ name: 'connector_call', arguments: { service, op: 'look', params: { what: what.join(' ') } } }]
    : []
}

/** Many servers leave in the text what their model has called. Each writes it in a way of its own. */
const tags: Readonly<Record<string, string>> = {
  '<tool_call>': '</tool_call>',
  '<|tool_call|>': '<|/tool_call|>',
  '<function=': '</function>',
  '[TOOL_REQUEST]': '[END_TOOL_REQUEST]',
  '[TOOL_CALLS]': '',
  '<|python_tag|>': '',
  '<|python_start|>': '<|python_end|>',
}
const openingTag = new RegExp(Object.keys(tags).map(escapePattern).join('|'), 'g')

/**
 * The calls in a reply, and its text without them. What the reply only quotes stays text: `isQuoted` knows whether words
 * stood in what the model was given, such as a page that would like to have something run.
 */
export function readWrittenCalls(
  reply: string,
  isTool: (name: string) => boolean,
  isQuoted: (written: string) => boolean = () => false,
): { text: string; calls: WrittenCall[] } {
  const calls: WrittenCall[] = []
  const take = (found: WrittenCall[], written: string) => {
    const known = found.filter(({ name }) => isTool(name))
    if (known.length === 0 || isQuoted(oneLine(written))) return written
    calls.push(...known)
    return ''
  }
  const whole = wholeReply(reply)
  if (whole.length > 0 && !take(whole, reply)) return { text: '', calls }
  let text = ''
  for (const { fenced, text: piece } of stretches(reply)) {
    const isCited = />[ \t]*$/.test(text.slice(text.lastIndexOf('\n') + 1))
    if (fenced) text += isCited ? piece : take(blockIn(piece), piece)
    else for (const part of parts(piece)) text += part.isCall ? take(callsIn(part.text), part.text) : part.text
  }
  return { text: calls.length > 0 ? text.replace(/\n{3,}/g, '\n\n').trim() : reply, calls }
}

function blockIn(fence: string): WrittenCall[] {
  const [, word = '', body = ''] = /^[`~]+[ \t]*(\w+)[ \t]*\r?\n([\s\S]*?)[`~]*\s*$/.exec(fence) ?? []
  const argument = body.trim().slice(0, longestArgument)
  if (word === 'tool_call' || word === 'tool_code') return callsIn(body)
  if (word === 'connector') return serviceCall(argument)
  if (word === 'accounts') return lookCall(argument)
  const block = Object.hasOwn(blocks, word) && argument ? blocks[word] : undefined
  return block ? [{ name: block[0], arguments: { [block[1]]: argument } }] : []
}

/** Only a reply that is nothing else: among other words, such JSON is an example. */
function wholeReply(reply: string): WrittenCall[] {
  const spelt = speltCalls(reply)
  if (spelt.length > 0) return spelt
  if (/^[a-z][\w-]{2,30}[ .][a-z]\w{2,40} ?\{[^\n]*\}$/.test(reply.trim())) return serviceCall(reply.trim())
  const [, name, given] = /^(?:>>>\s*)?([a-z]\w{2,40})\s*(\{[\s\S]*\})$/.exec(reply.trim()) ?? []
  if (name && given) return [{ name, arguments: argumentsOf(given) }]
  const inner = /^\s*(?:```(?:json)?\s*)?([{[][\s\S]*[}\]])\s*(?:```)?\s*$/.exec(reply)?.[1]
  const value = inner ? safely<unknown>(() => JSON.parse(inner), null) : null
  return [value].flat().flatMap(callFrom)
}

/** As some models write code: `[search_web(query="lakes")]`, also within `print(…)`. */
function speltCalls(text: string): WrittenCall[] {
  const inner = /^(?:\[\s*|print\(\s*)?(\w+\([\s\S]*\))(?:\s*[\])])?$/.exec(text.trim())?.[1]
  if (!inner) return []
  const calls = inner.matchAll(/(\w+)\(((?:"(?:\\.|[^"\\])*"|'(?:\\.|[^'\\])*'|[^"'()])*)\)/g)
  return Array.from(calls, ([, name, given]) => ({ name: name!, arguments: speltArguments(name!, given!) }))
}

function speltArguments(tool: string, given: string): Record<string, unknown> {
  const [, first] = Object.values(blocks).find(([name]) => name === tool) ?? []
  const values = given.matchAll(/(?:(\w+)\s*=\s*)?("(?:\\.|[^"\\])*"|'(?:\\.|[^'\\])*'|[\w.-]+)/g)
  const pairs = Array.from(values, ([, key = first ?? '', value]) => [
    key,
    value!.replace(/^(["'])([\s\S]*)\1$/, '$2').replace(/\\(["'\\])/g, '$1'),
  ])
  return Object.fromEntries(pairs)
}

/** The prose between the calls, and each call from its opening tag to its end. */
function parts(prose: string): { isCall: boolean; text: string }[] {
  const found: { isCall: boolean; text: string }[] = []
  let done = 0
  for (const { 0: tag, index } of prose.matchAll(openingTag)) {
    if (index < done) continue
    const closing = tags[tag]!
    const at = closing ? prose.indexOf(closing, index) : -1
    const end = at < 0 ? prose.length : at + closing.length
    found.push({ isCall: false, text: prose.slice(done, index) }, { isCall: true, text: prose.slice(index, end) })
    done = end
  }
  return [...found, { isCall: false, text: prose.slice(done) }]
}

function callsIn(written: string): WrittenCall[] {
  const [, name = '', body = ''] = /<function=([\w-]+)>?([\s\S]*)/.exec(written) ?? []
  if (name) {
    const given = Array.from(body.matchAll(/<parameter=([\w-]+)>([^<]*)/g), ([, key, value]) => [key!, value!.trim()])
    return [{ name, arguments: given.length > 0 ? Object.fromEntries(given) : recordOf(parseModelJson(body)) }]
  }
  const spelt = speltCalls(written.replace(/<\|\/?\w+\|>/g, ''))
  if (spelt.length > 0) return spelt
  const [, bare = ''] = /^\[TOOL_CALLS\]\s*(\w+)/.exec(written) ?? []
  const value = parseModelJson(written.replace(/^\[TOOL_(?:REQUEST|CALLS)\]/, ''))
  return bare ? [{ name: bare, arguments: recordOf(value) }] : [value].flat().flatMap(callFrom)
}

function callFrom(value: unknown): WrittenCall[] {
  const record = recordOf(value)
  const { tool_calls: several, function: inner, name: own, tool, arguments: given, parameters, input, ...rest } = record
  if (several) return listOf(several).flatMap(callFrom)
  if (isRecord(inner)) return callFrom(inner)
  const service = (own ?? tool) ? [] : writtenService(record)
  if (service.length > 0) return service
  const name = own ?? tool ?? inner
  const told = given ?? parameters ?? input ?? (tool && Object.keys(rest).length > 0 ? rest : undefined)
  return typeof name === 'string' && told !== undefined ? [{ name, arguments: argumentsOf(told) }] : []
}

/** What a call was given. Tools without parameters come with an empty text. */
export function argumentsOf(given: unknown): Record<string, unknown> {
  return recordOf(typeof given === 'string' ? parseModelJson(given) : given)
}

const opening =
  /(?:^|\n)[ \t]*(?:```(?:run|search|fetch|connector|accounts|tool_call|tool_code)[ \t]*\r?\n|<tool_call|<\|(?:tool_call|python_)|<function=|\[TOOL_(?:REQUEST|CALLS)\])|^\s*(?:>>>\s*)?\[?(?:search_web|search_vertical|fetch_url|run_command|connector_call)\s*[({]|^\s*(?:```(?:json)?\s*)?[{[]\s*\{?\s*"(?:name|tool|function|tool_calls|role)"/
/** It may become one with the next piece. */
const beginning = /(?:^|\n)[ \t]*(?:`{1,3}\w{0,9}|<[|\w]{0,12}|\[[A-Z_]{0,12}|\{\s*"?\w{0,9})$/

/** What can be shown of a reply while it is written: a call is for the app, and not for the user. */
export function untilCall(text: string): string {
  const at = text.search(opening)
  return (at < 0 ? text.replace(beginning, '') : text.slice(0, at)).trimEnd()
}
