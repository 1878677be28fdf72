import { guard } from '#core/guard'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { chatToRead } from '#core/whole-chats'
import { relayUrl76 } from '#relay/nodes'
import { relayHeaders65 } from '#relay/request'
import type { RunRecord, RunRow } from '#studio/types'

type Made = Pick<RunRow, 'url'>

const nameIn = ({ url }: Made): string => /\/gen-media\/([\w.-]+)$/.exec(url)?.[1] ?? ''

function tell(way: 'drop' | 'back', rows: readonly Made[]): void {
  const names = rows.map(nameIn).filter(Boolean)
  if (names.length === 0) return
  const headers = relayHeaders65({ 'Content-Type': 'application/json' })
  // The page may be closed right after.
  const request = { method: 'POST', headers, body: JSON.stringify({ names }), keepalive: names.length < 1000 }
  void guard('Telling the server of deleted results', () => fetch(relayUrl76(`/gen-media/${way}`), request), null)
}

/** The server forgets them after two days: until then they can come back. */
export const dropFiles = (rows: readonly Made[]): void => tell('drop', rows)
export const bringBackFiles = (rows: readonly Made[]): void => tell('back', rows)

const shownIn = ({ messages }: Chat): Made[] =>
  messages.flatMap(({ imageUrl, videoUrl }) => [imageUrl, videoUrl].flatMap((url) => (url ? { url } : [])))
const inLog = () => new Set(state.genRuns136.list.flatMap(({ rows }) => rows.map(nameIn)))
/** A chat, and the copies of it that go on with its pictures. */
const withCopies = (id: string) =>
  Object.values(state.chats).filter((chat) => id && (chat.id === id || chat.parentChatId === id))

/** What these chats or the gallery still show. */
async function stillShown(heads: readonly Chat[]): Promise<Set<string>> {
  const chats = await Promise.all(heads.map(({ id }) => chatToRead(id)))
  const kept = new Set(chats.flatMap((chat) => (chat ? shownIn(chat) : [])).map(nameIn))
  // It may have come back meanwhile.
  for (const name of inLog()) kept.add(name)
  return kept
}

/** What was deleted in the gallery stays in the chat that it was made for, and goes with that. */
export async function dropUnlessShown({ chatId }: RunRecord, rows: readonly Made[]): Promise<void> {
  const kept = await stillShown(withCopies(chatId))
  dropFiles(rows.filter((row) => !kept.has(nameIn(row))))
}

/** Of a chat that is deleted, what the gallery doesn't have any more either. */
export async function dropFilesOf(chat: Chat): Promise<void> {
  const others = withCopies(chat.id).filter(({ id }) => id !== chat.id)
  const made = shownIn(chat)
  if (made.length === 0 || others.length > 0 || (chat.parentChatId && state.chats[chat.parentChatId])) return
  // One out of a file may name what was made for any other.
  const isBrought = chat.messages.some(({ brought }) => brought)
  const kept = isBrought ? await stillShown(Object.values(state.chats).filter((one) => one !== chat)) : inLog()
  dropFiles(made.filter((one) => !kept.has(nameIn(one))))
}

/** Everything that was ever made here, as far as anything tells of it. */
export async function dropAllFiles(): Promise<void> {
  const made: Made[] = state.genRuns136.list.flatMap(({ rows }) => rows)
  for (const [id, held] of Object.entries(state.chats)) {
    // Of a chat that has not been opened for long, the page doesn't hold what was said.
    const chat = await guard('Reading what was made for a chat', () => chatToRead(id), held)
    if (chat) made.push(...shownIn(chat))
  }
  dropFiles(made)
}
