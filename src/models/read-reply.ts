import { isRecord } from '#core/readers'
import { providerFailure, relayFailure } from '#models/failures'
import type { AdapterServices, ModelMessage, Payload, Picture, ToolCall } from '#models/types'
import { toLiveParts } from '#rules/media/model-sees'
import { nameInPrompt } from '#rules/safety/paths'
import { textOf } from '#rules/text'

/** The JSON of a reply. One that reports a failure is thrown as such, whatever its status says. */
export async function readReply(response: Response): Promise<Record<string, unknown>> {
  const body: unknown = await response.json().catch(notJson)
  const failure = relayFailure(body, response.status)
  if (failure) throw failure
  if (!response.ok) throw providerFailure(`http ${response.status}`, { status: response.status })
  return isRecord(body) ? body : {}
}

/** A body that broke off or was stopped is no answer of the service. */
export function notJson(error: Error): null {
  if (error.name !== 'SyntaxError') throw error
  return null
}

export interface Choice {
  /** What a whole reply says. */
  message: Record<string, unknown>
  /** What a piece of a streamed one adds. */
  delta: Record<string, unknown>
  finish: string
  continuation: boolean
}

export function firstChoice(reply: Record<string, unknown>): Choice {
  const choice: unknown = Array.isArray(reply.choices) ? reply.choices[0] : undefined
  const { message, delta, finish_reason, continuation } = isRecord(choice) ? choice : {}
  return {
    message: isRecord(message) ? message : {},
    delta: isRecord(delta) ? delta : {},
    finish: filled(finish_reason) ?? '',
    continuation: continuation === true,
  }
}

export function filled(value: unknown): string | undefined {
  return typeof value === 'string' && value ? value : undefined
}

/** Takes in the pieces of tool calls: each names its place, or begins a new call. */
export function addToolDelta76(calls: ToolCall[], pieces: unknown): void {
  if (!Array.isArray(pieces)) return
  for (const piece of pieces.filter(isRecord)) {
    const called = isRecord(piece.function) ? piece.function : {}
    const place = placeOf(piece, filled(called.name), calls)
    calls[place] ??= { id: '', type: 'function', function: { name: '', arguments: '' } }
    const call = calls[place]
    call.id = filled(piece.id) ?? call.id
    call.type = filled(piece.type) ?? call.type
    call.function.name = filled(called.name) ?? call.function.name
    call.function.arguments += textOf(called.arguments)
  }
}

/** Some servers number none of their calls, or give all of them the same number. */
function placeOf({ index, id }: Record<string, unknown>, name: string | undefined, calls: readonly ToolCall[]): number {
  const last = calls.length - 1
  if (typeof index !== 'number') return name || last < 0 || filled(id) ? calls.length : last
  const there = calls[index]
  const isOther = name && there?.function.name && filled(id) && there.id && there.id !== id
  return isOther ? calls.length : index
}

/** The calls of a whole reply. A place that was never filled is left out. */
export function toolCallsIn(list: unknown): ToolCall[] {
  const calls: ToolCall[] = []
  addToolDelta76(calls, list)
  return Object.values(calls)
}

/** A single text stands for one message of the user. */
export function messagesOf(payload: Payload): ModelMessage[] {
  if (typeof payload === 'string') return [{ role: 'user', content: payload }]
  return payload.some(({ pictures }) => pictures) ? payload.map(withoutPictures) : payload
}

/** Nobody must think that it was shown what it has only heard of. */
export function withoutPictures({ pictures, ...message }: ModelMessage): ModelMessage {
  if (!pictures?.length) return message
  const names = pictures.map(({ name }) => nameInPrompt(name)).join(', ')
  const note = `[Pictures that the user has sent: ${names}. You cannot see them: say so when you are asked about them.]`
  return { ...message, content: `${note}\n${message.content}` }
}

/** The same for a model that looks at pictures, in the form of chat completions. */
export function seenMessagesOf(payload: Payload): { role: string; content: unknown }[] {
  if (typeof payload === 'string') return messagesOf(payload)
  return payload.map(({ pictures = [], ...message }) => {
    const urls = pictures.map(({ url }) => url)
    return urls.length > 0
      ? { ...message, content: toLiveParts(namingPictures(message.content, pictures), urls) }
      : message
  })
}

/** Of several pictures a model has to know which is which. */
export function namingPictures(text: string, pictures: readonly Picture[]): string {
  if (pictures.length < 2) return text
  return `[The pictures, in their order: ${pictures.map(({ name }) => nameInPrompt(name)).join('; ')}]\n${text}`
}

type Cleaning = Pick<AdapterServices, 'isProviderNotice66' | 'sanitize' | 'TOOL_MARKER48' | 'asWritten'>

const speaker = /^(?:Vexora|Assistant|AI):\s*/i

/** Some models begin with the name of the one who speaks. */
export function withoutSpeaker(text: string): string {
  return text.trim().replace(speaker, '')
}

/** What the user may read of a reply. Services also send notices about their accounts in place of an answer. */
export function finishReply(raw: unknown, services: Cleaning, toolCalls?: readonly ToolCall[]): string {
  const said = filled(raw) ?? ''
  const text = withoutSpeaker(said)
  if (toolCalls?.length && text.length < 2) return services.TOOL_MARKER48
  if (!text) throw providerFailure('empty')
  if (services.isProviderNotice66(text)) throw providerFailure('notice')
  return services.asWritten ? said : cleaned(text, services)
}

const nothingLeft = 'Ready.'

/** Empty also when only a service's own greeting stood there, of which the clean-up makes a polite word. */
export function cleaned(text: string, { sanitize }: Pick<AdapterServices, 'sanitize'>): string {
  const answer = sanitize(text)
  return answer === nothingLeft && text.trim() !== nothingLeft ? '' : answer
}
