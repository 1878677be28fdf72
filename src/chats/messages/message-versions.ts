import type { MessageVersion } from '#chats/messages/message-fields'
import { markAs, ofOthersIn } from '#chats/others-words'
import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { dropGenerations } from '#core/running'
import { openChat } from '#core/state'
import { save } from '#core/storage'
import { forgetUnsent } from '#relay/offline-queue'

/**
 * Editing a message begins its conversation anew from there. What followed before is kept in the version that it
 * belongs to, and comes back with it. Versions of an answer are another matter: they hold that answer alone.
 */
export function switchVariant58(message: Message, step: number): void {
  const chat = openChat()
  const versions = message.variants58 ?? []
  const target = versions[(message.variantIdx58 ?? 0) + step]
  const place = chat?.messages.indexOf(message) ?? -1
  if (!chat || versions.length < 2 || !target || place < 0) return
  stopWork(chat, message)
  keepVersion(chat, message)
  message.variantIdx58 = versions.indexOf(target)
  message.content = target.content
  markAs(message, target.whose ?? { given: [target.content] })
  message.files = copyOf(target.files) ?? []
  const isThere = ({ name }: { name: string }) => target.files.some((file) => file.name === name)
  message.fileManifest20 = copyOf(target.notes) ?? (message.fileManifest20 ?? []).filter(isThere)
  chat.messages = [...chat.messages.slice(0, place + 1), ...(copyOf(target.tail) ?? [])]
  if (chat.build) Object.assign(chat, { buildJob: copyOf(target.buildJob) ?? undefined })
  delete chat.pendingGen57
  late.hideTyping?.()
  save()
  if (chat.build) late.buildRefresh?.(chat.id)
  // A build that was under way in that version goes on by itself.
  setTimeout(() => late.resumePending57?.())
}

/** What still works for a conversation that is about to be rewritten must not land in it. */
export function stopWork(chat: Chat, message: Message): void {
  guard('Stopping a build', () => late.buildStop?.(chat.id), undefined)
  guard('Stopping answers', () => dropGenerations(chat.id), undefined)
  forgetUnsent(chat, message)
}

/** Puts the conversation as it stands into the version that is shown; the first one is made by this. */
export function keepVersion(chat: Chat, message: Message): void {
  const versions = message.variants58 ?? []
  const shown = versions.length > 0 ? (message.variantIdx58 ?? 0) : 0
  versions[shown] = {
    content: message.content ?? '',
    whose: ofOthersIn(message),
    files: copyOf(message.files) ?? [],
    notes: copyOf(message.fileManifest20) ?? undefined,
    tail: copyOf(chat.messages.slice(chat.messages.indexOf(message) + 1)) ?? [],
    buildJob: 'buildJob' in chat ? copyOf(chat.buildJob) : null,
  } satisfies MessageVersion
  message.variants58 = versions
  message.variantIdx58 = shown
}

/** By way of the saved form, since that is what a version will be after a reload. */
export function copyOf<T>(value: T): T | null {
  try {
    return JSON.parse(JSON.stringify(value)) ?? null
  } catch {
    return null
  }
}
