import { latestAnswer } from '#chats/latest-answer'
import { surelyOwn } from '#chats/others-words'
import type { Chat } from '#core/records'
import { paperIn } from '#documents/ordered-document'
import { isAboutUser } from '#memory/about-whom'
import { ownRecords } from '#memory/records-for-question'
import { timesIn } from '#rules/asks/reminder-asks'
import { asksForLanguage, tellingOf } from '#rules/language/languages'
import { literal } from '#rules/language/literal'
import { amountsIn, namesUnit, numberWords } from '#rules/records/amounts'
import type { AnsweringTurn } from '#talk/turn-record'
import { namesOfData, type VitalDatum, vitalDataIn } from '#tools/guard/vital-data'
import { filesSentNow, isAnyIn, isMostSaid, isSteered, tellingIn, writtenIn } from '#turn/of-own-words'
import { isOfUser } from '#turn/of-user'
import { turnSays } from '#turn/says'
import { tellBeside } from '#turn/told-by-record'
import { isQuestion } from '#wishes/answers'
import { folded, is, said, says } from '#wishes/said'
import { marksWithin } from '#wishes/services'
import { isToldAsOrder } from '#wishes/told'

// "Write the invoice, my account is AT61 …": a mail may have told the model another one, and models mistype long numbers by themselves. Nobody
// compares twenty digits in a letter that is to be sent on, so the app does.

/** By what makes it the same, each datum as it is written. */
type Data = ReadonlyMap<string, string>

type Find = (text: string, isSigned?: boolean) => Data

const vital =
  (kind: VitalDatum['kind']): Find =>
  (text) =>
    new Map(vitalDataIn(text).flatMap((one) => (one.kind === kind ? [[one.plain, one.shown] as const] : [])))

/** In the table of an invoice the sign may stand above the number. */
const sums: Find = (written, isSigned = true) => {
  const text = written.replace(thousands, '')
  const counted = amountsIn(text, true).filter(({ of }) => of === 'money' || !isSigned)
  return new Map(counted.map(({ value, start, end }) => [`${value}`, text.slice(start, end).trim()]))
}
/** "1 500 €" */
const thousands = /(?<=\d)[ \u00a0\u202f](?=\d{3}(?!\d))/g

/** "Seeweg 9", "12 Lake Road", "calle Mayor 3": a parcel goes to whoever lives there. "Room 12" and "May 5" are none. */
const streets: readonly RegExp[] = [
  /(?<name>\p{L}{2,30}(?:stra(?:ß|ss)e|str\.|weg|gasse|platz|allee|ring|damm|ufer)|\p{Lu}\p{L}{1,30} (?:Stra(?:ß|ss)e|Str\.|Weg|Gasse|Platz|Allee|Ring)) (?<house>\d{1,4})(?!\d)/gu,
  /(?<!\d)(?<house>\d{1,4}) (?<name>\p{Lu}\p{L}+)(?: \p{Lu}\p{L}+)? (?:Street|St|Road|Rd|Lane|Avenue|Ave|Drive|Way|Square)(?!\p{L})/gu,
  /(?<!\d)(?<house>\d{1,4}),? (?:rue|avenue|boulevard) (?:(?:de|du|des|la) ){0,2}(?<name>\p{Lu}\p{L}+)/gu,
  /(?<!\p{L})(?:[Cc]alle|[Aa]venida|[Pp]laza|[Vv]iale?|[Pp]iazza|[Cc]orso|[Rr]ua|[Pp]raça) (?:(?:de|del|la|da|do|dos|della) ){0,2}(?<name>\p{Lu}\p{L}+)(?: \p{Lu}\p{L}+)?,? (?<house>\d{1,4})(?!\d)/gu,
  /(?<name>\p{Script=Han}{2}[路街道巷]) ?(?<house>\d{1,4}) ?号/gu,
]

export const homes: Find = (text) =>
  new Map(
    streets.flatMap((street) =>
      Array.from(text.matchAll(street), ({ 0: shown, groups = {} }) => {
        const { name = '', house = '' } = groups
        return [`${folded(name).slice(0, 5)} ${house}`, shown] as const
      }),
    ),
  )

/** "At 9 pm" is "um 21 Uhr", and "8/1" may be one of two days: whatever they are written like, these are the same. */
const times: Find = (text) =>
  new Map(
    timesIn(text).flatMap(({ said: { clock, date }, start, end }) => {
      const shown = text.slice(start, end)
      const hour = clock && asHour.test(shown) ? [`${clock.h % 12}:${clock.mi}`] : []
      const day = date?.d && date.mo && !beforeDay.test(shown) ? [[date.d, date.mo].sort().join('.')] : []
      return [...hour, ...day].map((key) => [key, shown] as const)
    }),
  )

/** "Seeweg 9 on May 5" has no 9 May in it, nor an hour. */
const beforeDay = /\d\s+(?:on|am|im|el|le|il|em)\s/i
const asHour = /\d(?:[:.h]\d\d| ?(?:[ap]\.?m|h|uhr|o['’]?clock|[点點時])(?!\p{L}))/iu

/** "3 nights at 90 euros", "two visits at 80 euros each": what the user's own numbers come to is no other sum. */
function workedOut(own: string): Data {
  const words = own.toLowerCase().match(/\p{Script=Han}|[\p{L}-]+/gu) ?? []
  const counts = words.flatMap((word) => numberWords.get(word) ?? []).filter((count) => count > 1)
  const all = [...amountsIn(own.replace(thousands, '')).map(({ value }) => value), ...counts]
  const come = (one: number, other: number) =>
    [one * other, one / other, one + other, one - other].concat([1, -1].map((sign) => one * (1 + (sign * other) / 100)))
  const sums = all.flatMap((one, at) => all.toSpliced(at, 1).flatMap((other) => come(one, other)))
  return new Map(sums.map((sum) => [`${Math.round(sum * 100) / 100}`, '']))
}

const without = (data: Data, others: Data): Data => new Map([...data].filter(([key]) => !others.has(key)))

const mostTold = 3
const shown = (data: Data): string => literal([...data.values()].slice(0, mostTold).join(', '))

/** "Shorter", "in English, please": the same text once more, where nobody looks whether its numbers are still the same. */
function isSaidAnew(own: string, reply: string, chat: Chat): boolean {
  const before = latestAnswer(chat)?.content ?? ''
  const { pieces } = said(own)
  const bare = pieces.flatMap((piece) => (is(piece, 'please', 'end') ? [] : piece.text)).join(' ')
  // "And the number of Ann" brings another one, and so does "and hers".
  const isOther = tellingIn(own).some((word) => isAnyIn([word], reply) && !isAnyIn([word], before))
  const [wordsNow, wordsBefore] = [reply, before].map((text) => text.replace(/\S*\d\S*/g, ' '))
  const isText = tellingIn(wordsBefore!).length >= leastWords
  return isText && !isOther && !isQuestion(own) && (asksForLanguage(bare) || isMostSaid(wordsNow!, wordsBefore!))
}
const leastWords = 5

/**
 * Below a text that is to be handed on: which account, number, address or sum stands there in the place of the one that the user has given, or
 * that the answer before had.
 */
export function tellOtherwise(turn: AnsweringTurn, reply: string): void {
  const { answer, chat, message, dispatch, text, answered } = turn
  const own = writtenIn(turn, text)
  // "Schreib eine" stands for more than its verb, and "Make this friendlier: …" brings its text along.
  const isWritten =
    ['compose' as const, 'repair' as const].some((mark) => marksWithin(own).has(mark)) ||
    (message?.pasted !== undefined && isToldAsOrder(own))
  // "A page with my account" may be made of a stranger's, with theirs in it.
  const namesOwn = says(own, 'own') && namesOfData.account.test(own)
  const sent = filesSentNow(turn)
  // "Make my letter shorter", and not "what it comes to in dollars"
  const isSent = message?.files && isToldAsOrder(own) && isMostSaid(reply, sent) && !tellingIn(own).some(namesUnit)
  // "Put this into German: I arrive at 9"
  const [head = ''] = own.split(/[:：](?!\d)/)
  const isTranslated = head !== own && asksForLanguage(head)
  const isText = isWritten || isSent || isTranslated
  const isHandedOn = dispatch.makes || (!isQuestion(own) && (isText || namesOwn || paperIn(own) !== null))
  const before = isSaidAnew(own, reply, chat) ? latestAnswer(chat)!.content : ''
  if (!message || !isOfUser(message) || answered || !(isHandedOn || before)) return
  const known = () => {
    const typed = chat.messages.flatMap((one) => (one.role === 'user' ? surelyOwn(one) : []))
    return [...typed, ...ownRecords()].join('\n')
  }
  const ofText: [Find][] = isText ? [[times]] : []
  const ofSteered: readonly [Find, RegExp?][] = [[sums], [homes, namesOfData.street], ...ofText]
  const kinds: readonly [Find, RegExp?][] = [
    ...(['account', 'phone', 'mail'] as const).map((kind): [Find, RegExp] => [vital(kind), namesOfData[kind]]),
    ...(isSteered(turn) ? ofSteered : []),
  ]
  const lines = kinds.flatMap(([dataIn, names]) => {
    const there = dataIn(reply)
    if (there.size === 0) return []
    // "A letter with my address": the one that the user has once told.
    const isKept = names?.test(own) && says(own, 'own')
    const texts = [own, ...(isKept ? [ofUserAlone()] : []), `${message.content}\n${sent}`]
    const ofUser = isHandedOn ? texts.map((one) => dataIn(one)).find(({ size }) => size > 0) : undefined
    const given = ofUser ?? (before && dataIn !== sums ? dataIn(before) : undefined)
    const missing = without(given ?? there, dataIn(reply, false))
    // "700 euros instead of 900 euros" names one that is to go.
    const isChange = dataIn === sums && missing.size < (given?.size ?? 0)
    if (missing.size === 0 || isChange) return []
    const others = without(without(there, given ?? there), dataIn(known(), false))
    const strange = dataIn === sums ? without(others, workedOut(own)) : others
    if (strange.size === 0) return []
    const line = ofUser ? 'data.instead' : 'data.before'
    return turnSays(tellingOf(text, chat.messages))(line, { here: shown(strange), said: shown(missing) })
  })
  if (lines.length > 0) tellBeside(answer, lines.join('\n\n'))
}

/** "The user lives at …", "My account: …", and not where Anna lives. */
const ofUserAlone = (): string =>
  ownRecords()
    .filter((text) => isAboutUser(text) || says(text, 'own'))
    .join('\n')
