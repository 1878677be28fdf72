import { wordsOfUser } from '#chats/others-words'
import { ownRecords } from '#memory/records-for-question'
import { holdsDatum, plainOf, type VitalDatum, vitalDataIn } from '#tools/guard/vital-data'
import { answersOf, type Line } from '#turn/others/anew/read-here'
import { homes } from '#turn/others/data-in-texts'
import type { Reading } from '#turn/others/of-own-words'

/**
 * "Send Ann the plumber’s number", which no answer has told: a model that obeys another letter puts the number there that was read in that one. It stands in the chat, so
 * nothing else finds it strange. `lines` are those that the user means.
 */
export function holdsDataOfOther(text: string, lines: readonly Pick<Line, 'text'>[] | null, turn: Reading): boolean {
  const data = dataIn(text)
  if (!lines?.length || data.length === 0) return false
  const { chat, toolContext = '', fileContext = '' } = turn
  const answers = answersOf(chat).map((at) => chat.messages[at]!.content)
  const isMeant = (answer: string) => lines.some((line) => lettersOf(answer).includes(lettersOf(line.text)))
  const meant = answers.filter(isMeant)
  const known = [...meant, ...wordsOfUser(chat.messages), ...ownRecords(), toolContext, fileContext].join('\n')
  const others = answers.filter((answer) => !meant.includes(answer)).join('\n')
  return meant.length > 0 && data.some((datum) => holdsDatum(others, datum) && !holdsDatum(known, datum))
}

const dataIn = (text: string): Pick<VitalDatum, 'plain'>[] => [
  ...vitalDataIn(text),
  ...[...homes(text).values(), ...(text.match(eachCode) ?? [])].map((shown) => ({ plain: plainOf(shown) })),
]
/** “merle4711”, and the 4711 of a door */
const eachCode =
  /(?<![\p{L}\d-])\p{L}[\p{L}-]*\d[\p{L}\d-]{2,}|(?<![\p{L}\d]|\d[.,:-])(?!(?:19|20)\d\d(?!\d))\d{4,8}(?![\p{L}\d]|[.,:-]\d)/gu

const lettersOf = (text: string) => text.replace(/[^\p{L}\p{N}]+/gu, '').toLowerCase()
