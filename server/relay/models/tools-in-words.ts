import { isPrivateHost } from '#rules/pages/addresses'
import type { ChatRequest, Message } from './chat-request'
import type { Leg } from './model-addresses'

/** Models whose server has refused tools, or that fell silent when they got some. */
const without = new Set<string>()

const nameOf = ({ url }: Leg, model: string) => `${url} ${model}`

export function noteNoTools(leg: Leg, model: string): void {
  without.add(nameOf(leg, model))
}

/**
 * Whether a model gets its tools in the form made for them. One at home doesn't: that form stands before all that was
 * said, so the server would read the whole talk anew whenever tools come or go, which takes it half a minute.
 */
export function takesTools(leg: Leg, model: string): boolean {
  return !without.has(nameOf(leg, model)) && !isAtHome(leg)
}

export function isAtHome({ key, url }: Leg): boolean {
  return key === '' && isPrivateHost(new URL(url).hostname)
}

/** The same request with its tools told in words, right before the question. Whoever sent none for it keeps them. */
export function inWords(request: ChatRequest): ChatRequest {
  const { toolsInWords: words, messages } = request
  if (words === null) return request
  const last = messages.findLastIndex(({ role, content }) => role === 'user' && typeof content === 'string')
  const told = (message: Message) => ({ ...message, content: `${words}\n\n${message.content}` })
  return {
    ...request,
    tools: [],
    messages: words && last >= 0 ? messages.with(last, told(messages[last]!)) : messages,
    toolsInWords: null,
  }
}
