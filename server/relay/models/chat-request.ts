import { isRecord } from '#rules/record'
import { asSeen, stateOfBrowser } from '#rules/wire/model-calls'
import { purposeFor } from '#rules/wire/provider-routes'

export interface Message {
  role: string
  content: unknown
  [more: string]: unknown
}

/** What the page asks of `/chat`. Unknown members are left behind, for a model's server may refuse them. */
export interface ChatRequest {
  messages: Message[]
  purpose: string
  stream: boolean
  model: string
  maxTokens: number
  effort: string
  /** As the model's server has it, unless somebody has set one. */
  temperature: number | null
  /** The chat in which a person waits for the answer; small calls have none. */
  chat: string
  /** What the user writes there, for what is no model's reply. */
  language: string
  pin: boolean
  fileTurn: boolean
  tools: unknown[]
  toolChoice: unknown
  /** What a model is told where its server takes no tools. Null: then it had better refuse. */
  toolsInWords: string | null
  /** A secret name, by which the answer can be had after its reader was away. Empty for one that ends with its reader. */
  lasting: string
  /** The page isn't there to ask the providers, so they are asked here. */
  asksProviders?: true
  /** Nobody waits for it: it isn't counted among those that people ask, and those go first. */
  standsBack?: boolean
}

export function readChatRequest(body: unknown): ChatRequest | null {
  if (!isRecord(body) || !Array.isArray(body.messages) || !body.messages.length || !body.messages.every(isMessage)) {
    return null
  }
  const text = (value: unknown) => (typeof value === 'string' ? value : '')
  const tools = Array.isArray(body.tools) ? body.tools : []
  return {
    messages: withStatus(asSeen(body.messages), tools.length > 0 ? body.agentStatus : undefined),
    purpose: purposeFor(body.purpose),
    stream: body.stream === true,
    model: text(body.model),
    maxTokens: typeof body.max_tokens === 'number' && body.max_tokens > 0 ? Math.floor(body.max_tokens) : 0,
    effort: text(body.effort),
    temperature: typeof body.temperature === 'number' ? body.temperature : null,
    chat: text(body.sessionId),
    language: text(body.language),
    pin: body.pin === true,
    fileTurn: body.fileTurn === true,
    tools,
    toolChoice: body.tool_choice,
    toolsInWords: typeof body.toolsInWords === 'string' ? body.toolsInWords : null,
    lasting: text(body.lasting),
    standsBack: body.standsBack === true,
  }
}

/** A task of the relay's own: what a model is to do, and the text that it is to do it with. */
export function taskFor(
  system: string,
  text: string,
  more: { purpose?: string; max_tokens?: number } = {},
): ChatRequest {
  const messages = [
    { role: 'system', content: system },
    { role: 'user', content: text },
  ]
  return readChatRequest({ messages, effort: 'off', ...more })!
}

function isMessage(value: unknown): value is Message {
  return isRecord(value) && typeof value.role === 'string'
}

/** A model that may call tools is told how the browser stands, right behind its instructions. */
function withStatus(messages: Message[], status: unknown): Message[] {
  if (!isRecord(status)) return messages
  const firstOther = messages.findIndex(({ role }) => role !== 'system')
  const place = firstOther < 0 ? messages.length : firstOther
  return messages.toSpliced(place, 0, { role: 'system', content: stateOfBrowser(status) })
}
