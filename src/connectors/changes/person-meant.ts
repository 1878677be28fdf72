import type { ConnectorAnswer } from '#connectors/ask-service'
import type { Write } from '#connectors/changes/row'
import { failureIn } from '#connectors/changes/says'
import { type Thing, thingsNamed } from '#connectors/changes/thing-meant'
import { listOf, recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { type Inbox, inboxes } from '#rules/time/auto-replies'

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

/** Whom a message goes to, by name. Only who has written to the user can be written to. */
export async function findPerson({ service, op, values, read, words }: Write): Promise<string | undefined> {
  if (!op.startsWith('sendMessenger') && op !== 'sendDm') return undefined
  const named = textOf(values.recipientId ?? values.to ?? values.recipient ?? values.name).trim()
  if (!named || (/^\d+$/.test(named) && (values.pageId || op === 'sendDm'))) return undefined
  const found = await correspondents(service as Network, named, read)
  if (!found) return failureIn(words)
  const [person, ...others] = found
  if (!person) return `I found no talk with ${named} there. Only people who have written to you can be written to.`
  if (others.length > 0) return `Whom do you mean? There are ${found.map(({ name }) => name).join(', ')}.`
  const { id, name, pageId, page } = person
  Object.assign(values, { recipientId: id, person: name, ...(pageId && { pageId, pageName: page }) })
  return undefined
}
