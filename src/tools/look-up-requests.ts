import type { Chat } from '#core/records'
import type { LiveAsk } from '#rules/asks/live-asks'
import { isSocialQuery, socialQuery } from '#rules/asks/social-asks'
import { cut } from '#rules/text'
import type { ToolInputs } from '#tools/look-ups'
import { toolKinds } from '#tools/look-ups'
import type { ToolRequest } from '#tools/offers'
import { read } from '#wishes/read'

const longestQuery = 120

/** What a query asks of the services that know more than the web: from its own words, whoever has written it. */
export function lookUpsFor(query: string, chat?: Chat): LiveAsk[] {
  const [order] = read(query, chat).sure
  const live = order?.wish.reads && order.wish.order?.(order.found, order.clause, chat).live
  const social = socialQuery(query)
  return live || [{ type: 'web_search', q: social ?? cut(query, longestQuery) }]
}

/** As they run, each with what is shown meanwhile. Of what isn't there, a model tells by itself. */
export function requestsFor(asks: readonly (LiveAsk & ToolInputs)[]): ToolRequest[] {
  const kinds = asks.map((ask) => ({ ask, kind: toolKinds[ask.type] }))
  return kinds.flatMap(({ ask, kind }) => {
    if (!kind || !(kind.isThere?.() ?? true)) return []
    const label = typeof kind.label === 'string' ? kind.label : kind.label(ask)
    return { ...ask, label: isSocialQuery(ask.q ?? '') ? 'Searching public social posts…' : label }
  })
}
