import type { Chat } from '#core/records'

declare module '#core/records' {
  interface Chat {
    /** What stands in the user's accounts was read here. */
    accountsRead?: true
  }
}

/** What files or accounts have said here goes to no service that stands in for the model that was chosen. */
export function isPrivateTalk(chat: Chat | null): boolean {
  return chat?.fileTainted === true || chat?.accountsRead === true
}
