import { storedFor } from '#chats/messages/message-fields'
import { guard } from '#core/guard'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { chatToRead } from '#core/whole-chats'
import { releaseAttachmentZip20 } from '#files/archives/zip'
import { fileStore20 } from '#files/store'

/** The message's own files and those of its earlier versions, which can be paged back to. */
function* filesIn(
  messages: readonly Partial<Message>[],
): Generator<{ attachmentId20?: string | null; zipKey?: string }> {
  for (const message of messages) {
    const { files = [], fileManifest20 = [], pdfStoreId76, changedFile, variants58 = [], answerParts71 = [] } = message
    yield* files
    for (const attachmentId20 of storedFor(message)) yield { attachmentId20 }
    yield* fileManifest20
    if (changedFile) yield changedFile
    if (pdfStoreId76) yield { attachmentId20: pdfStoreId76 }
    for (const version of variants58) {
      yield* filesIn([{ files: version.files }])
      yield* filesIn(version.tail)
    }
    yield* filesIn(answerParts71)
  }
}

/** They stay with their goal, whatever becomes of the chat that they came from. */
function filesOfGoals(): string[] {
  return state.goals104.list.flatMap(({ files }) => files.map(({ attachmentId20 }) => attachmentId20))
}

/** Deletes the stored texts that no message and no goal points at any more. Says how many. */
export async function pruneFileStore76(): Promise<number> {
  if ((await fileStore20.listAll()).length === 0) return 0
  const keep = filesOfGoals()
  // Most chats have not been read yet: what they hold must be known before anything is deleted.
  for (const id of Object.keys(state.chats)) {
    const { messages, pendingPaste105 } = (await chatToRead(id)) ?? { messages: [] }
    for (const { attachmentId20 } of [...filesIn(messages), ...(pendingPaste105?.files ?? [])]) {
      if (attachmentId20) keep.push(attachmentId20)
    }
  }
  return fileStore20.pruneOrphans20(keep)
}

/** Gives up the files of a chat that is deleted, as far as no other chat refers to them. */
export async function releaseChatFiles76(chat: Chat): Promise<void> {
  const files = chat.messages.flatMap((message) => message.files ?? [])
  const others = Object.values(state.chats).filter((one) => one !== chat)
  const isElsewhere = (key: string) =>
    others.some(({ messages }) => [...filesIn(messages)].some((file) => file.zipKey === key))
  for (const key of new Set(files.flatMap(({ zipKey }) => zipKey ?? []))) {
    if (!isElsewhere(key)) guard('Releasing an archive', () => releaseAttachmentZip20(key), undefined)
  }
  const ofGoals = filesOfGoals()
  const released = chat.messages.flatMap(storedFor).filter((id) => !ofGoals.includes(id))
  await Promise.all(released.map((id) => fileStore20.releaseRef(id)))
}
