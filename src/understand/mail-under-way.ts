import { postAssistant20 } from '#chats/post'
import { guard } from '#core/guard'
import type { Chat } from '#core/records'
import { isAnswering } from '#core/running'
import { state } from '#core/state'
import { followOtherTabs, stored } from '#core/storage'
import { runsElsewhere } from '#core/tabs'
import { wholeChat } from '#core/whole-chats'

declare module '#core/records' {
  interface Chat {
    /** A mail has left for the server, and nobody knows yet what became of it: the message that wanted it. */
    mailUnderWay?: string
  }
}

export const unknownOutcome: string =
  'I cannot tell whether the mail went out. Look under Sent in Gmail before you try again.'

/** Noted before it leaves: a page that is closed meanwhile never hears the answer. */
export async function whileUnderWay<T>(chat: Chat, send: () => Promise<T>): Promise<T> {
  chat.mailUnderWay = chat.messages.findLast(({ role }) => role === 'user')?.id20 ?? 'unknown'
  await stored(chat)
  try {
    return await send()
  } finally {
    delete chat.mailUnderWay
  }
}

/** Tells of mails that were on their way when their page went. Nobody sends them again by themselves. */
export function tellOfMailsUnderWay(): void {
  for (const chat of Object.values(state.chats)) {
    if (isLeft(chat)) void guard('Telling of a mail', () => tellOf(chat), undefined)
  }
}

const isLeft = (chat: Chat) => chat.mailUnderWay !== undefined && !isAnswering(chat.id)

async function tellOf(chat: Chat): Promise<void> {
  if (await runsElsewhere(chat.mailUnderWay!, tellOfMailsUnderWay)) return
  if (!(await followOtherTabs()) || !(await wholeChat(chat.id))) return
  if (state.chats[chat.id] !== chat || !isLeft(chat)) return
  delete chat.mailUnderWay
  await postAssistant20(chat, unknownOutcome)
}
