import { postAssistant20 } from '#chats/post'
import type { Chat } from '#core/records'
import type { AnsweringTurn, Outcome } from '#talk/turn-record'

/** Some still ask the doll to dance that once stood in the chat. */
export async function handleDance76(chat: Chat): Promise<'no doll' | 'dance failed'> {
  try {
    await postAssistant20(chat, 'The doll is gone from the chat now, so there is nothing here to dance.')
    return 'no doll'
  } catch {
    return 'dance failed'
  }
}

export async function answerDance({ chat, understanding }: AnsweringTurn): Promise<Outcome> {
  if (understanding?.intent !== 'dance') return 'next'
  await handleDance76(chat)
  return 'ended'
}
