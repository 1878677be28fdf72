import { clearHistory } from '#browser/history'
import { askOnce74 } from '#chats/ask-once'
import type { Chat } from '#core/records'

const lasting = 'The pages you visited go from this device and from the list that your devices share.'

/** For an order in a chat. It can't be taken back, so it is asked there once more. */
export async function clearWhenSure(chat: Chat): Promise<string> {
  const buttons = [
    { id: 'yes', label: 'Clear' },
    { id: 'no', label: 'Keep it' },
  ]
  const answer = await askOnce74(chat, {
    kind: 'history-clear',
    text: `Clear the browser history? ${lasting}`,
    buttons,
  })
  if (answer !== 'yes') return 'Kept — the browser history is as it was.'
  return (await clearHistory())
    ? 'The history of the browser beside the chat is cleared.'
    : 'Cleared on this device. The list that your devices share could not be reached: ask me once more later.'
}
