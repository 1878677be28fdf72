import { isRecord } from '#core/readers'
import type { Chat, Message } from '#core/records'
import { isAnswering } from '#core/running'
import { changeSharedBlob } from '#core/shared-blobs'
import { state } from '#core/state'
import { wholeChat } from '#core/whole-chats'
import { listOf, recordOf } from '#rules/record'

/**
 * A chat that is deleted on one of the paired devices goes from the others too, which would otherwise bring it back. Each
 * deletion names the last message that was known there: where something was said after it, the chat stays.
 */
export const goneChats = '__gone150'
const mostKept = 1000

interface Gone {
  id: string
  last: string
}

export function lastIn({ messages }: Chat): string {
  const last: Message | undefined = messages.at(-1)
  return last?.id20 || last?.id || ''
}

/** False while the others can't be told. */
export function tellGone(id: string, last: string): Promise<boolean> {
  return changeSharedBlob(goneChats, ({ chats }) => ({
    v: 150,
    chats: [...without(chats, [id]), { id, last }].slice(-mostKept),
  }))
}

/** Those that go from here, for the caller to remove, by what stands in the common record. */
export async function findGone(record: unknown): Promise<Chat[]> {
  const told = readGone(recordOf(record).chats)
  const gone: Chat[] = []
  const alive: string[] = []
  for (const { id, last } of told) {
    const chat = Object.hasOwn(state.chats, id) ? await wholeChat(id) : undefined
    if (!chat) continue
    if (lastIn(chat) === last && !isAnswering(id)) gone.push(chat)
    else alive.push(id)
  }
  if (alive.length > 0) await changeSharedBlob(goneChats, ({ chats }) => ({ v: 150, chats: without(chats, alive) }))
  return gone
}

function without(chats: unknown, ids: readonly string[]): Gone[] {
  return readGone(chats).filter(({ id }) => !ids.includes(id))
}

function readGone(chats: unknown): Gone[] {
  return listOf(chats).flatMap((one) =>
    isRecord(one) && typeof one.id === 'string' && typeof one.last === 'string' ? [{ id: one.id, last: one.last }] : [],
  )
}
