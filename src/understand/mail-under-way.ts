import { postAssistant20 } from '#chats/post'
import type { Chat } from '#core/records'
import { stored } from '#core/storage'

declare module '#core/records' {
  interface Chat {
    /** A mail has left for the server, and nobody has been told yet what became of it. */
    isMailUnderWay?: true
  }
}

export const unknownOutcome: string =
  'I cannot tell whether the mail went out. Look under Sent in Gmail before you try again.'

/** Noted before it leaves: a page that is closed meanwhile never hears the answer. */
export async function whileUnderWay<T>(chat: Chat, send: () => Promise<T>): Promise<T> {
  chat.isMailUnderWay = true
  await stored(chat)
  try {
    return await send()
  } finally {
    delete chat.isMailUnderWay
  }
}

/** Tells of a mail that was on its way when its page went. Whoever takes up the turn must not send it again. */
export async function tellOfMailUnderWay(chat: Chat): Promise<boolean> {
  if (!chat.isMailUnderWay) return false
  delete chat.isMailUnderWay
  await postAssistant20(chat, unknownOutcome)
  return true
}
