import { appendChatMessage20, lookAt } from '#chats/message'
import { chatsSays } from '#chats/says'
import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { save } from '#core/storage'

/** Has the small model of this device look at a picture that nobody could see. Its words take the place of the failed answer. */
export async function lookOffline(chat: Chat, message: Message): Promise<void> {
  const { images, question = '' } = message.smolvlm ?? {}
  if (!images) return
  const answer = await guard('Answering on the device', () => late.visionOnDevice(images, question), undefined)
  if (answer?.ok) {
    message.content = answer.text
    // What was said before, and that nothing was, holds no longer.
    for (const former of ['smolvlm', 'bareText', 'failure'] as const) delete message[former]
    // It says what stands on a photo of a letter, too.
    lookAt(chat, message)
  } else {
    const content = chatsSays(chat)('offline.failed')
    appendChatMessage20(chat, { role: 'assistant', content, ts: Date.now() }, 'app')
  }
  save(chat)
}
