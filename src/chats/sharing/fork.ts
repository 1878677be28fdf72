import { createBeside, showDraft, switchChat } from '#chats/chat'
import { messageKey } from '#chats/message'
import { storedFor } from '#chats/messages/message-fields'
import { forkCount129 } from '#chats/sharing/forks-of-chat'
import { settleCopy } from '#chats/sharing/settle-copy'
import { copyOf, pageLife } from '#core/copy-and-compare'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { isTemporary } from '#core/temporary'
import { wholeChat } from '#core/whole-chats'
import { cut } from '#rules/text'

const longestTitle = 60

/**
 * Opens a new chat with what was said up to and including the message at that place, or with all of it. Of a temporary
 * chat nothing may stay, so there is none.
 */
export async function forkChat129(chatId: string, place = Number.POSITIVE_INFINITY): Promise<string | null> {
  const source = await wholeChat(chatId)
  if (!source || isTemporary(source) || source.messages.length === 0) return null
  const last = Math.max(0, Math.min(place, source.messages.length - 1))
  const title = titleFor(source)
  const messages = copiesOf(source.messages.slice(0, last + 1))
  const project = await late.copiedProject?.(source, messages)
  const fork = state.chats[createBeside(title)]
  if (!fork) return null
  const now = Date.now()
  const agent = late.agent129?.(source) ?? 'general'
  const effort = late.effectiveEffort129?.(source) ?? 'off'
  Object.assign(fork, {
    messages,
    parentChatId: source.id,
    model76: source.model76 || null,
    agent129: agent === 'general' ? null : agent,
    effort129: effort === 'off' ? null : effort,
    channel76: source.channel76 || 'personal',
    projectId: source.projectId,
    ...(project && { buildJob: project, build: true }),
    created: now,
    updated: now,
    // What strangers have said gives no orders here either.
    ...(source.imported129 && { imported129: true }),
    // Nor does what files and accounts said go where it wouldn't have gone from the first chat.
    ...(source.fileTainted && { fileTainted: true }),
    ...(source.accountsRead && { accountsRead: true }),
    ...(source.othersRead && { othersRead: true }),
    ...(source.brought && { brought: true }),
  })
  settleCopy(fork)
  // Whichever of the two is deleted, the other one keeps its files.
  for (const id of messages.flatMap(storedFor)) void late.fileStore20?.addRef?.(id)
  switchChat(fork.id)
  // What was being written stays in the first chat.
  showDraft(fork)
  return fork.id
}

function titleFor({ id, title }: Chat): string {
  const number = ` (fork #${forkCount129(id) + 1})`
  return cut(title || 'New Chat', longestTitle - number.length) + number
}

/** By these a message names another one of its chat. */
const links = ['replyTo', 'thread105', 'amendTarget71', 'turnId177'] as const

/** Each has a name of its own, and those that name one another still do. */
function copiesOf(messages: readonly Message[]): Message[] {
  const now = Date.now().toString(36)
  const names = new Map(messages.map((message, place) => [messageKey(message), `f129_${now}_${place}`]))
  names.delete('')
  return messages.map((message, place) => {
    const id = `f129_${now}_${place}`
    // Files that were made since the page was opened can be had from the copy too.
    const made = Object.entries(message).filter(([name]) => pageLife.includes(name))
    const copy: Message = { ...copyOf(message), ...Object.fromEntries(made), id20: id, id }
    delete copy._chat70
    for (const link of links) if (copy[link]) copy[link] = names.get(copy[link]) ?? copy[link]
    return copy
  })
}
