import type { ConnectorAnswer } from '#connectors/call'
import { listOf, recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { type Inbox, inboxes } from '#rules/time/auto-replies'
import { type Thing, thingsNamed } from '#vault/writes/named'

/** Somebody who has written to the user on a social network: nobody else can be written to there. */
export interface Correspondent extends Thing {
  /** To which of the user's Pages. */
  pageId?: string
  page?: string
}

export type Network = Exclude<Inbox, 'gmail'>

/** Those who may be meant, among the latest. Null when the network doesn't answer. */
export async function correspondents(
  network: Network,
  named: string,
  read: (op: string) => Promise<ConnectorAnswer>,
): Promise<Correspondent[] | null> {
  const { ok, result } = await read(inboxes[network].read)
  if (!ok) return null
  const people = listOf(recordOf(result).data)
    .map(recordOf)
    .map(({ id, name, pageId, page }) => ({
      ...{ id: textOf(id), name: textOf(name) },
      ...(pageId ? { pageId: textOf(pageId), page: textOf(page) } : {}),
    }))
  return thingsNamed(people, named)
}
