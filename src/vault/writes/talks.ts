import type { ConnectorAnswer } from '#connectors/call'
import { listOf, recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { type Inbox, inboxes } from '#rules/time/auto-replies'

/** Somebody who has written to the user on a social network: nobody else can be written to there. */
export interface Correspondent {
  id: string
  name: string
  /** To which of the user's Pages. */
  pageId?: string
  page?: string
}

export type Network = Exclude<Inbox, 'gmail'>

/** Those whose name holds these words, among the latest. Null when the network doesn't answer. */
export async function correspondents(
  network: Network,
  named: string,
  read: (op: string) => Promise<ConnectorAnswer>,
): Promise<Correspondent[] | null> {
  const { ok, result } = await read(inboxes[network].read)
  if (!ok) return null
  const wanted = named.toLowerCase()
  return listOf(recordOf(result).data)
    .map(recordOf)
    .filter(({ id, name }) => id === named || textOf(name).toLowerCase().includes(wanted))
    .map(({ id, name, pageId, page }) => ({
      ...{ id: textOf(id), name: textOf(name) },
      ...(pageId ? { pageId: textOf(pageId), page: textOf(page) } : {}),
    }))
}
