import { recordOf } from '#rules/record'

/**
 * Reads along in a provider's own stream what it tells of its cost, be it in events of messages or of chat completions.
 * Where it tells nothing, four signs are taken for a token.
 */
export function streamCost(messages: unknown) {
  const decoder = new TextDecoder()
  const told: { prompt?: number; completion?: number } = {}
  let [rest, length] = ['', 0]

  const take = (event: Record<string, unknown>) => {
    for (const usage of [recordOf(event.message).usage, event.usage].map(recordOf)) {
      told.prompt = numberIn(usage.input_tokens, usage.prompt_tokens) ?? told.prompt
      told.completion = numberIn(usage.output_tokens, usage.completion_tokens) ?? told.completion
    }
    const [choice] = Array.isArray(event.choices) ? event.choices : []
    const delta = recordOf(event.delta ?? recordOf(choice).delta)
    for (const text of [delta.text, delta.thinking, delta.partial_json, delta.content, delta.reasoning_content]) {
      if (typeof text === 'string') length += text.length
    }
  }

  return {
    read(piece: Uint8Array): void {
      const lines = (rest + decoder.decode(piece, { stream: true })).split('\n')
      rest = lines.pop()!
      for (const line of lines) if (line.startsWith('data:')) take(eventIn(line.slice(5)))
    },
    /** Null when there was no answer at all. */
    spent(): { prompt: number; completion: number } | null {
      if (length === 0 && !told.completion) return null
      const asked = messages === undefined ? 0 : JSON.stringify(messages).length
      return { prompt: told.prompt ?? Math.ceil(asked / 4), completion: told.completion ?? Math.ceil(length / 4) }
    },
  }
}

const numberIn = (...values: unknown[]) => values.find((value): value is number => Number.isFinite(value))

function eventIn(data: string): Record<string, unknown> {
  try {
    return recordOf(JSON.parse(data))
  } catch {
    return {}
  }
}
