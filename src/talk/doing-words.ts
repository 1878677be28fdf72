import type { Generation } from '#core/generation'
import { runningGenerations } from '#core/running'
import { openChat } from '#core/state'
import { talkSays } from '#talk/says'

/** What is being done now, in the language of the open chat. */
export const doingWords = (english: string): string => talkSays(openChat()).retell('doing', english)

/** In milliseconds. Most models serve several chats at once, and begin by then. */
const soon = 4000

/** A model at home answers one question after another, so it may not have begun to think. */
export function thinksOrWaits({ chatId, t0, partial }: Generation): string {
  const isBehind = runningGenerations().some((other) => other.chatId !== chatId && other.t0 <= t0)
  return isBehind && !partial && Date.now() - t0 > soon ? 'Waiting: another chat is being answered too…' : 'Thinking…'
}
