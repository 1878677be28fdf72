import { askOnce74 } from '#chats/ask-once'
import type { ConnectorAnswer } from '#connectors/ask-service'
import type { Write } from '#connectors/changes/row'
import { changesSays, failureIn } from '#connectors/changes/says'
import { type Thing, thingsNamed } from '#connectors/changes/thing-meant'
import type { Chat } from '#core/records'
import { listOf, recordOf } from '#rules/record'
import { cut, oneLine, textOf } from '#rules/text'
import { type Inbox, inboxes } from '#rules/time/auto-replies'

/** Somebody who has written to the user on a social network: nobody else can be written to there. */
export interface Correspondent extends Thing {
  /** To which of the user's Pages. */
  pageId?: string
  page?: string
  /** What they have written last. Everybody chooses their name there, so only that tells who it is. */
  said: string
}

/** "Ann Lee · Are you open?" */
export const talkWith = ({ name, said }: Correspondent): string =>
  [name, cut(oneLine(said), longestSaid)].filter(Boolean).join(' · ')
const longestSaid = 120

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
    .map(({ id, name, pageId, page, messages }) => ({
      ...{ id: textOf(id), name: textOf(name), said: textOf(recordOf(listOf(messages)[0]).text) },
      ...(pageId ? { pageId: textOf(pageId), page: textOf(page) } : {}),
    }))
  // A model may have an id from somewhere, and nobody should agree to what has no name.
  const byId = people.filter(({ id }) => id === named)
  return byId.length > 0 ? byId : thingsNamed(people, named)
}

/** Whom a message goes to, by name. Only who has written to the user can be written to. */
export async function findPerson({ service, op, values, read, words, chat }: Write): Promise<string | undefined> {
  if (!op.startsWith('sendMessenger') && op !== 'sendDm') return undefined
  const named = textOf(values.recipientId ?? values.to ?? values.recipient ?? values.name).trim()
  if (!named) return undefined
  const found = await correspondents(service as Network, named, read)
  if (!found) return failureIn(words)
  if (found.length === 0)
    return `I found no talk with ${named} there. Only people who have written to you can be written to.`
  const person = found.length > 1 ? await whichOf(chat, named, found) : found[0]
  if (!person) return words('write.notDone')
  const { id, name, pageId, page, said } = person
  Object.assign(values, { recipientId: id, person: name, said, ...(pageId && { pageId, pageName: page }) })
  return undefined
}

export async function whichOf(
  chat: Chat,
  name: string,
  people: readonly Correspondent[],
): Promise<Correspondent | undefined> {
  const buttons = people.slice(0, mostOffered).map((person, at) => ({ id: String(at), label: talkWith(person) }))
  const text = changesSays(chat)('event.which', { name })
  const answer = await askOnce74(chat, { kind: 'which-person', text, buttons, outsideText: true })
  return people[Number(answer ?? Number.NaN)]
}
const mostOffered = 5

/** Which talk it goes into, below the question. */
export const answeredIn = ({ values, words }: Write): string =>
  values.said
    ? words('talk.said', { who: textOf(values.person), text: cut(oneLine(textOf(values.said)), longestSaid) })
    : ''
