import { count, isRecord, listWhere, text, textUpTo } from '#core/readers'
import type { Channel, ChannelId, Chat, FactSource, Message } from '#core/records'

/** An instruction that the personal channel once came with, and that nobody wrote. */
const formerInstruction = 'Address the user as a friend, in a warm and personal way.'

/** Members that other rooms hang on a chat are kept; what every screen counts on is always there. */
export function readChats(value: unknown): Record<string, Chat> | undefined {
  if (!isRecord(value)) return undefined
  const chats: Record<string, Chat> = {}
  for (const [id, stored] of Object.entries(value)) {
    const chat = readChat(id, stored)
    if (chat) chats[id] = chat
  }
  return chats
}

export function readChat(id: string, chat: unknown): Chat | undefined {
  if (!isRecord(chat)) return undefined
  const messages = listWhere<Message>(isRecord)(chat.messages) ?? []
  const created = count(chat.created) ?? count(chat.updated) ?? 0
  return {
    model76: null,
    channel76: 'personal',
    pinned: false,
    ephemeral: false,
    projectId: null,
    ...chat,
    id,
    title: typeof chat.title === 'string' ? chat.title : 'New Chat',
    messages: messages.map(withText),
    created,
    updated: count(chat.updated) ?? created,
  }
}

/** Former ones have their text elsewhere, and nothing here. */
function withText(message: Message): Message {
  const { content, text: former }: { content?: unknown; text?: unknown } = message
  return content === undefined || typeof content === 'string' ? message : { ...message, content: text(former) ?? '' }
}

/** Its keys are free text: on an ordinary record a fact such as "constructor" would have a source that nobody stored. */
export function readFactSources(value: unknown): Record<string, FactSource> {
  const sources: Record<string, FactSource> = Object.create(null)
  for (const [fact, source] of Object.entries(isRecord(value) ? value : {})) {
    if (!isRecord(source) || typeof source.s !== 'string') continue
    sources[fact] = { ...source, s: source.s, c: text(source.c) ?? null, t: count(source.t) ?? 0 }
  }
  return sources
}

export function readChannels(value: unknown): Record<ChannelId, Channel> {
  const stored = isRecord(value) ? value : {}
  return { work: readChannel(stored.work), personal: readChannel(stored.personal) }
}

/** Members that a channel has besides these two are kept: other rooms hang theirs on it. */
function readChannel(value: unknown): Channel {
  const stored = isRecord(value) ? value : {}
  const instructions = textUpTo(stored.instructions, 2000)
  const members = Array.isArray(stored.members) ? stored.members : []
  const { routines, ...others } = stored
  return {
    ...others,
    ...(Array.isArray(routines) && { routines: routines.flatMap(readRoutine) }),
    instructions: instructions === formerInstruction ? '' : instructions,
    members: members.filter((name) => typeof name === 'string' && name.trim()).slice(0, 20),
  }
}

function readRoutine(value: unknown): { name: string; paused: boolean }[] {
  return isRecord(value) && typeof value.name === 'string' ? [{ name: value.name, paused: value.paused === true }] : []
}
