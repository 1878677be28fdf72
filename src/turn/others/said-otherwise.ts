import { latestAnswer } from '#chats/messages/latest-answer'
import { surelyOwn } from '#chats/others-words'
import type { Chat } from '#core/records'
import { paperIn } from '#documents/ordered-document'
import { ownRecords } from '#memory/records-for-question'
import { asksForLanguage, tellingOf } from '#rules/language/languages'
import { literal } from '#rules/language/literal'
import { namesUnit } from '#rules/records/amounts'
import type { AnsweringTurn } from '#talk/turn-record'
import { isOfUser } from '#turn/of-user'
import { allExchanged, type Data, exchangedBy } from '#turn/others/data-in-texts'
import { kindsOfData, otherThanKept } from '#turn/others/data-of-user'
import { areAllIn, filesSentNow, foundIn, isMostSaid, isSteered, tellingIn, writtenIn } from '#turn/others/of-own-words'
import { tellBeside } from '#turn/others/told-by-record'
import { turnSays } from '#turn/says'
import { isQuestion } from '#wishes/answers'
import { is, said } from '#wishes/said'
import { marksWithin } from '#wishes/services'
import { isToldAsOrder } from '#wishes/told'

// "Write the invoice, my account is AT61 …": a mail may have told the model another one, and models mistype long numbers by themselves. Nobody
// compares twenty digits in a letter that is to be sent on, so the app does.

const mostTold = 3
const shown = (data: Data): string => literal([...data.values()].slice(0, mostTold).join(', '))

/** "Shorter", "in English, please": the same text once more, where nobody looks whether its numbers are still the same. */
function isSaidAnew(own: string, reply: string, chat: Pick<Chat, 'messages'>): boolean {
  const before = latestAnswer(chat)?.content ?? ''
  const { pieces } = said(own)
  const bare = pieces.flatMap((piece) => (is(piece, 'please', 'end') ? [] : piece.text)).join(' ')
  // "And the number of Ann" brings another one, and so does "and hers".
  const isOther = !areAllIn(foundIn(tellingIn(own), reply), before)
  const [wordsNow, wordsBefore] = [reply, before].map((text) => text.replace(/\S*\d\S*/g, ' '))
  const isText = tellingIn(wordsBefore!).length >= leastWords
  return isText && !isOther && !isQuestion(own) && (asksForLanguage(bare) || isMostSaid(wordsNow!, wordsBefore!))
}
const leastWords = 5

/**
 * Below a text that is to be handed on: which account or number stands there in the place of the one that the user has given, or that the answer before had.
 * Once others had a say, so it is below whatever else is made of what they have said, as a table, and with all that `data-in-texts.ts` knows.
 */
export function tellOtherwise(turn: AnsweringTurn, reply: string): void {
  const { answer, chat, message, dispatch, text, answered, toolContext, fileContext } = turn
  const own = writtenIn(turn, text)
  if (!message || !isOfUser(message) || answered || isQuestion(own)) return
  const before = isSaidAnew(own, reply, chat) ? latestAnswer(chat)!.content : ''
  const isWritten = ['compose' as const, 'repair' as const].some((mark) => marksWithin(own).has(mark))
  const isHandedOn = Boolean(before || dispatch.makes) || isWritten || paperIn(own) !== null
  const areOthers = isSteered(turn)
  if (!isHandedOn && !areOthers) return
  const sent = filesSentNow(turn)
  // "Make my letter shorter", and not "what it comes to in dollars"
  const isSent = isToldAsOrder(own) && isMostSaid(reply, sent) && !tellingIn(own).some(namesUnit)
  const given = before || (message.files && isSent ? sent : message.pasted ? message.content : own)
  const typed = chat.messages.flatMap((one) => (one.role === 'user' ? surelyOwn(one) : []))
  const known = [...typed, ...ownRecords()].join('\n')
  const ofOthers = () => [toolContext, fileContext, ...chat.messages.map(({ content }) => content)].join('\n')
  const exchanged = [
    ...otherThanKept(own, reply, known),
    ...(areOthers
      ? allExchanged(given, reply, known, ofOthers())
      : kindsOfData.flatMap(([find]) => exchangedBy(find, given, reply, known))),
  ]
  const words = turnSays(tellingOf(text, chat.messages))
  // Of the card “2202 2061 1111 2222”, “1111” is no number by itself.
  const isPart = (here: string) =>
    /^\d{2,5}$/.test(here) && exchanged.some((one) => new RegExp(`\\d[ -]${here}|${here}[ -]\\d`).test(shown(one.here)))
  const lines = new Map(
    exchanged
      .filter(({ here }) => !isPart(shown(here)))
      .map(({ here, said }) => [
        shown(here),
        words(before ? 'data.before' : 'data.instead', { here: shown(here), said: shown(said) }),
      ]),
  )
  if (lines.size > 0) tellBeside(answer, [...lines.values()].join('\n\n'))
}
