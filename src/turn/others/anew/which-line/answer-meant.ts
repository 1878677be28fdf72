import { answerAlone, isAnswer, isOfApp } from '#chats/messages/latest-answer'
import type { Chat } from '#core/records'
import { isSaidByApp } from '#turn/others/had-read'
import { isAnyIn, namingIn } from '#turn/others/of-own-words'

/** In answers. "Is that a lot?", "And how long does it take?" */
const mostBetween = 4

interface Told<T> {
  told: T
  /** Nothing that the user names stands elsewhere. */
  isOfThat: boolean
}

/**
 * "The fence is 640 euros." – "Is that a lot?" – "No." – "Remind me to pay it": the latest answer that tells such a thing, and of several the one
 * that speaks of what the user names. `find` gives null for one that tells none.
 */
export function toldOf<T>(
  about: string,
  { messages }: Pick<Chat, 'messages'>,
  find: (answer: string, ts: number | undefined, isOfApp: boolean, around: string) => T | null,
): Told<T> | null {
  const found = messages
    // “Delete the dentist on Thursday at 10?” was asked, and tells nothing.
    .flatMap((message, at) => (isAnswer(message) && !message.confirm74 ? at : []))
    .slice(-mostBetween)
    .reverse()
    .flatMap((at) => {
      const { content, ts } = answerAlone({ messages: [messages[at]!] })
      const around = `${messages[at - 1]?.content ?? ''}\n${content}`
      const told = find(content, ts, isOfApp(messages[at]!) || isSaidByApp(content), around)
      return told === null ? [] : { told, around }
    })
  const words = namingIn(about)
  const named = found.find(({ around }) => isAnyIn(words, around))
  const last = named ?? found[0]
  return last ? { told: last.told, isOfThat: Boolean(named) || words.length === 0 } : null
}
