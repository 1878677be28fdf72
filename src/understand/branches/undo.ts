import { askOnce74 } from '#chats/ask-once'
import { isAnswer, isOfApp } from '#chats/messages/latest-answer'
import { justUndone, latestWork, takeBack } from '#chats/messages/take-back'
import { holdsOthersWords, isOfOthers } from '#chats/others-words'
import type { Chat } from '#core/records'
import { kitSays } from '#kit/says'
import { undosOf } from '#kit/undo'
import { memorySays } from '#memory/says'
import { literal } from '#rules/language/literal'
import { oneLine } from '#rules/text'
import type { Asked } from '#talk/given-to-branches'
import { say } from '#talk/say'
import type { Dispatch } from '#talk/turn-record'

export async function takeBackLatest({ chat, said }: Asked): Promise<Dispatch> {
  const says = memorySays(said)
  const undos = latestWork(chat)
  if (mayMeanOther(chat, undos[0]!.at)) {
    const what = undos.map(({ words }) => literal(oneLine(words))).join(' · ')
    const buttons = [
      { id: 'yes', label: kitSays(said)('undo') },
      { id: 'no', label: says('keepIt') },
    ]
    const answer = await askOnce74(chat, { kind: 'undo', text: says('undoThis', { what }), buttons, outsideText: true })
    if (answer !== 'yes') return { handled: true }
  }
  // Meanwhile the button of its notice may have been pressed.
  const left = undos.filter((undo) => undosOf(undo.at, undo.at).includes(undo))
  await takeBack(left)
  const told = ({ back, words, isByHand }: (typeof undos)[number]) => {
    // “Taxes” is the same in every language, and “deleted” isn't.
    const name = isByHand && says.tongue !== 'en' && /“.+”/.exec(words)?.[0]
    return name ? says('takenBack', { what: name }) : (back ?? says('takenBack', { what: words }))
  }
  return say(chat, undos.map(told).join('\n'))
}

/**
 * "The insulin now rings at 22:00" may be what a mail has told a model to say. Whoever answers "undo" means that, and not the reminder that was
 * really set before. Only where nothing but the app has spoken since, it is plain what they mean.
 */
function mayMeanOther(chat: Chat, doneAt: number): boolean {
  const since = chat.messages.filter((one) => isAnswer(one) && one.ts >= doneAt)
  return holdsOthersWords(chat) && (since.length === 0 || since.some((one) => !isOfApp(one) || isOfOthers(one)))
}

export async function bringBack({ chat }: Asked): Promise<Dispatch> {
  const undone = justUndone(chat)
  for (const one of undone) await one.bringBack()
  return say(chat, undone.map(({ words }) => words).join('\n'))
}
