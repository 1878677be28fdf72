import { latestAnswer } from '#chats/messages/latest-answer'
import type { Chat } from '#core/records'
import { type Listed, madeIn, wasJustChanged } from '#files/changes/file-meant'
import { filesSays } from '#files/says'
import { canUndoPhoto } from '#photos/versions'

declare module '#core/records' {
  interface Message {
    /** An undo hands the file over as it was after so many changes. */
    afterChanges?: number
  }
}

interface Version {
  file: Listed
  /** What it was asked for with. */
  request: string
}

/** The latest file of a chat as it came or was made, and after each change. Archives and apps are taken back elsewhere. */
export function versionsIn({ messages }: Chat): Version[] {
  const last = messages.findLast((message) => message.buildDone || message.photoHistory || madeIn(message))
  const { name = '' } = (last && !last.buildDone && madeIn(last)) || {}
  if (!name || /\.zip$/i.test(name)) return []
  const versions: Version[] = []
  let request = ''
  for (const message of messages) {
    // Which of two files was meant says nothing of what was wanted.
    if (message.role === 'user' && !filesSays.heard(message.content, 'edit.meant')) request = message.content
    const sent = message.files?.find((file) => file.name === name)
    const file = sent ?? madeIn(message)
    if (file?.name !== name) continue
    if (sent) versions.length = 0
    if (message.afterChanges === undefined) versions.push({ file, request })
    else versions.splice(message.afterChanges + 1)
  }
  return versions
}

/** Whether the latest file or photo of a chat has been changed since it came or was made. */
export const canUndoFile = (chat: Chat): boolean => versionsIn(chat).length > 1 || canUndoPhoto(chat)

/** The latest answer is that change, so "undo" means it. */
export const wasFileChangedNow = (chat: Chat): boolean =>
  (wasJustChanged(chat) || latestAnswer(chat)?.photoHistory !== undefined) && canUndoFile(chat)
