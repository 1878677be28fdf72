import { switchChat } from '#chats/chat'
import { messageKey, questionOf, vexoChatOfMsg70 } from '#chats/message'
import { late } from '#core/late'
import type { Message } from '#core/records'
import { genStop, newestGeneration } from '#core/running'
import { state } from '#core/state'
import { save } from '#core/storage'
import { notify20 } from '#kit/notices'

/** “Try again” below a failed answer: the notice goes, and the message before it runs once more with its own files. */
export function rescue87(button: HTMLButtonElement, notice: Message): void {
  // A disabled button marks a retry already under way. The refusals below return before disabling
  // it, so the user can press again after them.
  if (button.disabled) return
  const chat = state.chats[vexoChatOfMsg70(notice) ?? '']
  const place = chat?.messages.indexOf(notice) ?? -1
  const question = chat && questionOf(chat, notice)
  if (!chat || !question) {
    const why =
      place < 0 ? 'That reply could not be found in any chat' : 'There is no message of yours before that reply'
    notify20('fail', `${why}, so there is nothing to answer again — send the message once more.`)
    return
  }
  // Without a run, or with one for this same question, the retry goes on. Only another key blocks
  // it, such as 'another' in the test.
  const running = newestGeneration(chat.id)?.messageId20
  if (running && running !== messageKey(question)) {
    notify20('Already answering in this chat — wait for it, or tap Stop.')
    return
  }
  button.disabled = true
  button.textContent = 'Answering…'
  if (chat.id !== state.currentChatId) switchChat(chat.id)
  chat.messages.splice(place, 1)
  save(chat)
  // Stopping comes before the resend: it ends an older run for this question, and in the reverse
  // order it could hit the new one.
  genStop(chat.id)
  late.retrySend20?.(question)
}
