import type { Message } from './chat-request'

/**
 * The templates of many local models want one system message, then user and assistant in turn, the user first, and
 * refuse everything else. What nobody has answered, or was said in two pieces, becomes one message.
 */
export function inTurns(messages: readonly Message[]): Message[] {
  const result: Message[] = []
  for (const message of messages) {
    const last = result.at(-1)
    if (last && isPlain(last) && isPlain(message) && last.role === message.role) {
      result[result.length - 1] = { role: last.role, content: `${last.content}\n\n${message.content}` }
      continue
    }
    const isFirst = !last || last.role === 'system'
    if (isFirst && message.role === 'assistant') result.push({ role: 'user', content: '[…]' })
    result.push(message)
  }
  return result
}

/** Pictures and tool calls stay in messages of their own. */
function isPlain(message: Message): boolean {
  return typeof message.content === 'string' && Object.keys(message).length === 2
}
