import { askOnce74 } from '#chats/ask-once'
import { withoutPasted } from '#chats/others-words'
import { readyToSay } from '#core/says'
import { save } from '#core/storage'
import { unmarkPending } from '#talk/pending-mark'
import { say } from '#talk/say'
import type { RunningTurn } from '#talk/turn-record'
import { ordersDeed } from '#turn/of-own-words'
import { isOfUser } from '#turn/of-user'
import { turnSays } from '#turn/says'
import { saysThanks } from '#wishes/answers'

/**
 * What a link or another app has put into the composer may be sent without having been read. Where it wants something done, the
 * user is asked; with their yes it is their own.
 */
export async function takeGiven(turn: RunningTurn): Promise<RunningTurn | 'ended'> {
  const { chat, text } = turn
  const message = turn.message!
  const own = withoutPasted({ content: text, pasted: message.given ?? [] })
  const isAlone = !/[\p{L}\p{N}]/u.test(own) || saysThanks(own)
  if (isAlone && isOfUser(message) && ordersDeed(text)) {
    await Promise.all([readyToSay(text), readyToSay(chat)])
    const says = turnSays(chat)
    turn.confirmed = true
    const answer = await askOnce74(chat, {
      kind: 'given-order',
      text: says('given.ask'),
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
  }
  delete message.given
  save(chat)
  return turn
}
