/*
 * Picks the system prompt for an agent: its own trimmed words win, and otherwise a stock sentence
 * stands in, naming the tools when there are some.
 */
import { listOf } from '#rules/record'
import { textOf } from '#rules/text'

/** What an agent without words of its own is told. */
export function systemFallback(systemPrompt: unknown, toolNames?: unknown): string {
  const own = textOf(systemPrompt).trim()
  const tools = listOf(toolNames).map(textOf).filter(Boolean)
  if (own) return own
  if (tools.length === 0) return 'You are a helpful assistant.'
  return `You are a helpful assistant. You have these tools available: ${tools.join(', ')}. Use them when they help answer, and say plainly when a tool result is missing.`
}
