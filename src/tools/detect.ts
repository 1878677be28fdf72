import { webQuery } from '#rules/asks/fresh-asks'
import type { LiveAsk } from '#rules/asks/live-asks'
import { serviceAsks } from '#rules/asks/look-up-asks'
import { isSocialQuery } from '#rules/asks/social-asks'
import { cut } from '#rules/text'
import type { ToolInputs } from '#tools/kinds'
import { toolKinds } from '#tools/kinds'
import type { ToolRequest } from '#tools/offers'

const longestQuery = 120

/** The tools that a message calls for by its own words, in the order in which it names what it wants. */
export function detectTools(words: string): ToolRequest[] {
  const asks = serviceAsks(words)
  const query = asks.length > 0 ? null : webQuery(words)
  return requestsFor(
    query ? [{ type: 'web_search', q: isSocialQuery(query) ? query : cut(query, longestQuery) }] : asks,
  )
}

/** As they run, each with what is shown meanwhile. Of what isn't there, a model tells by itself. */
export function requestsFor(asks: readonly (LiveAsk & ToolInputs)[]): ToolRequest[] {
  const kinds = asks.map((ask) => ({ ask, kind: toolKinds[ask.type] }))
  return kinds.flatMap(({ ask, kind }) => {
    if (!kind || !(kind.isThere?.() ?? true)) return []
    return { ...ask, label: isSocialQuery(ask.q ?? '') ? 'Searching public social posts…' : kind.label }
  })
}
