import { askOnce74 } from '#chats/ask-once'
import { markPasted, unreadIn, withoutPasted } from '#chats/others-words'
import type { Chat } from '#core/records'
import { readyToSay } from '#core/says'
import { save } from '#core/storage'
import { sitesIn } from '#rules/safety/reach'
import { unmarkPending } from '#talk/pending-mark'
import { say } from '#talk/say'
import type { RunningTurn } from '#talk/turn-record'
import { isGesture, isOfUser } from '#turn/of-user'
import { ordersDeed } from '#turn/others/of-own-words'
import { turnSays } from '#turn/says'
import { runGesture } from '#turn/sending/slash'
import { commandIn } from '#understand/typed-command'
import { saysThanks, wantsWords } from '#wishes/answers'
import { clausesOf } from '#wishes/clauses'
import { changesByWords } from '#wishes/read'

/** "Check out this recipe" is what people share, and orders nothing. */
const isForSharing = /^\W*(?:check\s.{0,9}\bout|watch)\b/i
const ordersAnything = (text: string, chat: Chat): boolean =>
  commandIn({ text, files: [], chat }) !== null ||
  clausesOf(text).some((clause) => !isForSharing.test(clause) && (ordersDeed(clause) || changesByWords(clause, chat)))

/** "Translate into German:" only begins what the user goes on with. */
const isSaying = (text: string): boolean => text.trim().split(/\s+/).length > 3 && !/[:：]\s*$/.test(text)

/** All but the line or sentence that the user goes on with: nobody scrolls up from there. */
const beforeLast = (text: string): string =>
  /^[\s\S]*(?:[.!?]\s|[。！？\n])(?=[^\n]*\S)/.exec(text.trim())?.[0].trim() ?? ''

/**
 * What a link or another app has put into the composer may be sent without having been read, and so may a message of a chat
 * that somebody has shared. Where it wants something done, the user is asked; with their yes it is their own.
 */
export async function takeGiven(turn: RunningTurn): Promise<RunningTurn | 'ended'> {
  const { chat, text } = turn
  const message = turn.message!
  const given = unreadIn(message)
  const own = withoutPasted({ content: text, pasted: given })
  const isAlone = !/[\p{L}\p{N}]/u.test(own) || saysThanks(own)
  // Another chat may have been told by a mail what to say here.
  const isWhole = isAlone && (isOfUser(message) || message.origin107 === 'proactive')
  const isSlash = isGesture(text)
  if (isWhole && (isSlash || ordersAnything(text, chat))) {
    await Promise.all([readyToSay(text), readyToSay(chat)])
    const says = turnSays(chat)
    turn.confirmed = true
    // So all of it is in view.
    message.given ??= given
    const answer = await askOnce74(chat, {
      kind: 'given-order',
      text: says('given.ask'),
      ofAbove: true,
      buttons: [
        { id: 'do', label: says('given.yes') },
        { id: 'leave', label: says('given.no') },
      ],
    })
    if (answer !== 'do') {
      unmarkPending(turn)
      if (answer) await say(chat, says('given.left'))
      return 'ended'
    }
    delete message.pasted
    delete message.given
    delete message.brought
    if (isSlash && (await runGesture(chat, text, message))) return 'ended'
  } else if (isWhole && !wantsWords(text) && sitesIn(text).length === 0) {
    // It may be an order in words that no list holds: a model is to answer, and does nothing for it.
    markPasted(chat, message, given)
  } else if (!isAlone && given.some(isSaying)) {
    // "Is that for me?" beside it makes none of it the user's own.
    markPasted(chat, message, given)
  } else if (isAlone) {
    // It is answered, and may hold an order in such words as well.
    chat.othersRead = true
  } else {
    // Whoever goes on with what it begins has read that.
    const before = given.map(beforeLast).filter(Boolean)
    if (before.length > 0) markPasted(chat, message, before)
    delete message.given
  }
  save(chat)
  return turn
}
