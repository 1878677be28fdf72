/*
 * Runs a user message of the open chat once more. A refusal is worked out first and shown as a
 * notice. Without a connection the message joins the offline queue; otherwise its stored text, id
 * and files go to start. The gathering of files also serves turns from the queue and turns in the
 * background.
 */
import type { SentFile } from '#chats/messages/message-fields'
import type { Message } from '#core/records'
import { isAnswering } from '#core/running'
import { openChat } from '#core/state'
import { save } from '#core/storage'
import type { Attachment } from '#files/attachment'
import { notify20 } from '#kit/notices'
import { shouldQueue } from '#relay/connection'
import { isQueued, queueMessage } from '#relay/offline-queue'
import { markSendState20 } from '#talk/send-label'
import { start } from '#turn/sending/send'

declare module '#core/records' {
  interface Chat {
    /** The message whose failure has been reported; it may be reported again after another try. */
    terminalFor724?: string
  }
}

/** Try again: the same message, with its own files. Whatever stands in the composer stays there. */
export function retrySend20(message: Message): void {
  const chat = openChat()
  const reason = whyNot(message)
  // Without an open chat there is a reason already, so the notice has words either way.
  if (reason || !chat) return void notify20(reason)
  // An order that isn't fresh passes start without being queued, so the connection is looked at
  // here. A message whose entry still waits gets no second one.
  if (shouldQueue()) {
    if (!isQueued(message.queueId20)) {
      const entry = queueMessage(message.content, chat.id)
      if (!entry) return
      message.queueId20 = entry.id
      save(chat)
    }
    if (message.sendState20 !== 'sending') markSendState20(chat, message, 'sending')
    return
  }
  delete chat.terminalFor724
  const said = { text: message.content, whose: 'unknown', files: filesOf(message), messageId: message.id20 } as const
  void start({ ...said, chatId: chat.id, fresh: false })
}

/**
 * An empty string means that it may run. Messages are compared as objects: an equal copy counts as
 * gone.
 */
function whyNot(message: Message): string {
  const chat = openChat()
  if (message?.role !== 'user') return 'That message could not be found, so there is nothing to send again.'
  if (!chat?.messages.includes(message)) {
    return 'That message is not in this chat any more, so there is nothing to send again.'
  }
  if (isAnswering(chat.id)) return 'Already answering in this chat — wait for it, or tap Stop.'
  return message.content ? '' : 'That message is empty, so there is nothing to send again.'
}

/** The files of a message that runs again, with what its notes still know of them. */
export function filesOf(message: Message): Attachment[] {
  return (message.files ?? []).map((file: SentFile) => {
    const note = message.fileManifest20?.find((one) => one.name === file.name)
    if (!note) return { ...file }
    // The file's own values come first and the note fills gaps: a length of 0 stays 0 beside a
    // note's 900.
    return {
      ...file,
      attachmentId20: file.attachmentId20 ?? note.attachmentId20 ?? undefined,
      storageStatus20: file.storageStatus20 ?? note.storageStatus20 ?? undefined,
      contentLength20: file.contentLength20 ?? note.contentLength20,
      pageCount20: file.pageCount20 ?? note.pageCount20,
      readPartial20: file.readPartial20 || note.readPartial20 || undefined,
    }
  })
}
