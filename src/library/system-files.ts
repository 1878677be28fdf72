import { MAIN_CHAT_ID78 } from '#chats/lists/main-chat'
import { state } from '#core/state'
import { chatToRead } from '#core/whole-chats'

/** What came by itself, in the main chat: the ids of its entries. */
export async function systemFiles(): Promise<ReadonlySet<string>> {
  const main = await chatToRead(MAIN_CHAT_ID78)
  const files = main?.messages.flatMap((message) => message.files ?? []) ?? []
  const builds = state.jobShelf20.filter(({ chatId }) => chatId === MAIN_CHAT_ID78)
  return new Set([
    ...files.map(({ attachmentId20 }) => `file:${attachmentId20}`),
    ...builds.map(({ id }) => `build:${id}`),
  ])
}
