import { latestAnswer } from '#chats/messages/latest-answer'
import type { Message } from '#core/records'
import { withoutDay } from '#memory/log/done-once'
import { isUnlisted } from '#rules/language/languages'
import { reminderNamed } from '#schedule/reminders-here'
import { asPointed, besideGaps, isThat } from '#turn/others/anew/gaps'
import type { Gap } from '#turn/others/anew/values/fill-text'
import { areAllIn, tellingIn } from '#turn/others/of-own-words'
import { understandSays } from '#understand/says'
import { ordersIn } from '#wishes/blocks'
import { folded, says } from '#wishes/said'

/**
 * "And the same on Tuesday": what the user has had done, whatever was read since. When that was is no part of it. So is "and tell Ben too", right after
 * Ann was written to.
 */
export function orderedBefore({ order: { wish }, column, value, first, own, turn }: Gap): string {
  const isDeed = wish.keeps === 'deeds'
  const orderIn = ({ ordered = '' }: Message) => ordersIn(ordered).orders.findLast((one) => one.wish === wish)
  const [latest] = latestAnswer(turn.chat)?.content.split('\n') ?? []
  const isJustSent =
    wish.name === 'mail' &&
    column === 'text' &&
    isThat(value) &&
    understandSays.heard(latest, 'mail.sent', 'mail.sentText') !== null
  // “Ugyanezt pénteken is”: in most languages no list knows that word, and whoever has read all repeats what the user has ordered.
  const isRepeated = (one: Message) => first !== '' && folded(orderIn(one)?.found[column] ?? '') === folded(first)
  const isSameElsewhere = isDeed && isUnlisted(own) && turn.chat.messages.some(isRepeated)
  const isSame = isJustSent || says(asPointed(value), 'same') || isSameElsewhere
  if (!isSame || (isDeed && column === 'time')) return ''
  const last = turn.chat.messages.findLast(isSameElsewhere ? isRepeated : orderIn)
  // Of a reminder that was set by words alone, only it has them without their time.
  const before = last ? (reminderNamed(last.reminderId)?.text ?? orderIn(last)?.found[column] ?? '') : ''
  // "The same for Tom" is about him, with no other word than before.
  const whom = besideGaps(value)
  const isForOther = before !== '' && tellingIn(whom).length > 0
  if (isForOther) return areAllIn(tellingIn(first), `${before} ${whom}`) ? first : `${asPointed(value)}: “${before}”`
  return wish.name === 'log' ? withoutDay(before) : before
}
