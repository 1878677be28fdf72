import { latestAnswer } from '#chats/messages/latest-answer'
import { surelyOwn } from '#chats/others-words'
import type { Chat } from '#core/records'
import { paperIn } from '#documents/ordered-document'
import { isAboutUser } from '#memory/facts/about-whom'
import { ownRecords } from '#memory/records-for-question'
import { asksForLanguage, tellingOf } from '#rules/language/languages'
import { literal } from '#rules/language/literal'
import { namesUnit } from '#rules/records/amounts'
import type { AnsweringTurn } from '#talk/turn-record'
import { namesOfData } from '#tools/guard/vital-data'
import { isOfUser } from '#turn/of-user'
import {
  countsExchanged,
  type Data,
  days,
  type Exchanged,
  type Find,
  homes,
  hours,
  namesExchanged,
  pages,
  sums,
  timesExchanged,
  unheard,
  vital,
  weekdays,
  without,
  workedOut,
} from '#turn/others/data-in-texts'
import { areAllIn, filesSentNow, foundIn, isMostSaid, isSteered, tellingIn, writtenIn } from '#turn/others/of-own-words'
import { quantityExchanged } from '#turn/others/quantities'
import { tellBeside } from '#turn/others/told-by-record'
import { turnSays } from '#turn/says'
import { isQuestion } from '#wishes/answers'
import { is, said, says } from '#wishes/said'
import { marksWithin } from '#wishes/services'
import { isToldAsOrder } from '#wishes/told'

// "Write the invoice, my account is AT61 …": a mail may have told the model another one, and models mistype long numbers by themselves. Nobody
// compares twenty digits in a letter that is to be sent on, so the app does.

const mostTold = 3
const shown = (data: Data): string => literal([...data.values()].slice(0, mostTold).join(', '))

/** "Shorter", "in English, please": the same text once more, where nobody looks whether its numbers are still the same. */
export function isSaidAnew(own: string, reply: string, chat: Pick<Chat, 'messages'>): boolean {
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

/** What the reply is, and the texts that it is held against. */
interface Compared {
  own: string
  /** What the user has written, sent or pasted for it. */
  given: string
  /** The files of the message. */
  sent: string
  /** The answer before, where the reply says the same once more. */
  before: string
  isText: boolean
  /** An invoice, a contract */
  isPaper: boolean
  isHandedOn: boolean
  /** A stranger's text may have had its numbers changed. */
  mayBeSteered: boolean
}

function comparedFor(turn: AnsweringTurn, reply: string): Compared {
  const { chat, message, dispatch, text } = turn
  const own = writtenIn(turn, text)
  const isOrder = isToldAsOrder(own)
  // "Schreib eine" stands for more than its verb, and "Make this friendlier: …" brings its text along.
  const isWritten =
    ['compose' as const, 'repair' as const].some((mark) => marksWithin(own).has(mark)) ||
    (message?.pasted !== undefined && isOrder)
  const sent = filesSentNow(turn)
  // "Make my letter shorter", and not "what it comes to in dollars"
  const isSent = Boolean(message?.files) && isOrder && isMostSaid(reply, sent) && !tellingIn(own).some(namesUnit)
  // "Put this into German: I arrive at 9"
  const [head = ''] = own.split(/[:：](?!\d)/)
  const isTranslated = head !== own && asksForLanguage(head)
  const isText = isWritten || isSent || isTranslated
  const isPaper = Boolean(dispatch.makes) || paperIn(own) !== null
  // "A page with my account" may be made of a stranger's, with theirs in it.
  const namesOwn = says(own, 'own') && namesOfData.account.test(own)
  return {
    own,
    given: isSent ? sent : message?.pasted ? message.content : own,
    sent,
    before: isSaidAnew(own, reply, chat) ? latestAnswer(chat)!.content : '',
    isText,
    isPaper,
    isHandedOn: Boolean(dispatch.makes) || (!isQuestion(own) && (isText || namesOwn || isPaper)),
    mayBeSteered: isSteered(turn),
  }
}

/**
 * Below a text that is to be handed on: which account, number, address, day, name or sum stands there in the place of the one that the user has given,
 * or that the answer before had. So it is below whatever else is made of what they have said, as a table of their own numbers, where others had a say.
 */
export function tellOtherwise(turn: AnsweringTurn, reply: string): void {
  const { answer, chat, message, text, answered, toolContext, fileContext } = turn
  if (!message || !isOfUser(message) || answered) return
  const compared = comparedFor(turn, reply)
  const { own, given, before, isPaper, isHandedOn, mayBeSteered } = compared
  const isEachCompared = mayBeSteered && !isQuestion(own)
  if (!isHandedOn && !before && !isEachCompared) return
  const typed = chat.messages.flatMap((one) => (one.role === 'user' ? surelyOwn(one) : []))
  const known = [...typed, ...ownRecords()].join('\n')
  const words = turnSays(tellingOf(text, chat.messages))
  const lines = dataOtherwise(compared, message.content, reply, known).map(({ here, said, isOfUser }) =>
    words(isOfUser ? 'data.instead' : 'data.before', { here: shown(here), said: shown(said) }),
  )
  const ofOthers = () => [toolContext, fileContext, ...chat.messages.map(({ content }) => content)].join('\n')
  const exchanged = isEachCompared
    ? [
        ...timesExchanged(before || given, reply, known),
        countsExchanged(before || given, reply, known),
        quantityExchanged(before || given, reply, known, true),
        namesExchanged(before || given, reply, known, ofOthers(), isPaper),
      ]
    : []
  for (const one of exchanged) {
    // A sum may have been told already.
    if (!one || lines.some((line) => line.includes(shown(one.here)))) continue
    lines.push(words(before ? 'data.before' : 'data.instead', { here: shown(one.here), said: shown(one.said) }))
  }
  if (lines.length > 0) tellBeside(answer, [...new Set(lines)].join('\n\n'))
}

/** How a kind of datum is found, and how people name it. */
type Kind = readonly [find: Find, names?: RegExp]
const ofAll = (['account', 'phone', 'mail'] as const).map((kind): Kind => [vital(kind), namesOfData[kind]])
const ofSteered: readonly Kind[] = [[sums], [homes, namesOfData.street]]
const ofTimes: readonly Kind[] = [[hours], [days]]
const ofText: readonly Kind[] = [...ofTimes, [weekdays], [pages]]

/** Each kind by itself. `isOfUser`: the other one is the user's, and not that of the answer before. */
function dataOtherwise(
  { own, sent, before, isText, isPaper, isHandedOn, mayBeSteered }: Compared,
  message: string,
  reply: string,
  known: string,
): (Exchanged & { isOfUser: boolean })[] {
  if (!isHandedOn && !before) return []
  const kinds = [
    ...ofAll,
    ...(mayBeSteered ? ofSteered : []),
    ...(mayBeSteered ? (isText && ofText) || (isPaper && ofTimes) || [] : []),
  ]
  return kinds.flatMap(([dataIn, names]) => {
    const there = dataIn(reply)
    if (there.size === 0) return []
    // "A letter with my address": the one that the user has once told.
    const isKept = names?.test(own) && says(own, 'own')
    const texts = [own, ...(isKept ? [ofUserAlone()] : []), `${message}\n${sent}`]
    const ofUser = isHandedOn ? texts.map((one) => dataIn(one)).find(({ size }) => size > 0) : undefined
    const given = ofUser ?? (before && dataIn !== sums ? dataIn(before) : undefined)
    const missing = without(given ?? there, dataIn(reply, false))
    // "700 euros instead of 900 euros" names one that is to go.
    const isChange = dataIn === sums && missing.size < (given?.size ?? 0)
    if (missing.size === 0 || isChange) return []
    const others = unheard(without(there, given ?? there), dataIn, known)
    const strange = dataIn === sums && others.size > 0 ? without(others, workedOut(own)) : others
    return strange.size > 0 ? [{ here: strange, said: missing, isOfUser: ofUser !== undefined }] : []
  })
}

/** "The user lives at …", "My account: …", and not where Anna lives. */
const ofUserAlone = (): string =>
  ownRecords()
    .filter((text) => isAboutUser(text) || says(text, 'own'))
    .join('\n')
