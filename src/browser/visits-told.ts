/*
 * Lists the eight latest visited pages as Markdown links with their times, from the history that
 * suits a temporary or a kept chat.
 */
import { keptVisits, lvHistoryLoad13 } from '#browser/history'
import { browserSays } from '#browser/says'
import type { Chat } from '#core/records'
import { isTemporary } from '#core/temporary'
import { momentOf } from '#core/when'
import { literal } from '#rules/language/literal'

const most = 8

/** "Which page did I have open earlier?" The latest stands first. */
export function tellVisits(chat: Chat, said: string): string {
  const visits = isTemporary(chat) ? lvHistoryLoad13() : keptVisits()
  const rows = visits
    .slice(0, most)
    .map(
      ({ url, at }) => `- [${literal(url.replace(/^https?:\/\/(?:www\.)?|\/$/g, ''))}](${url}), ${momentOf(at, said)}`,
    )
  return rows.join('\n') || browserSays(said)('visits.none')
}
