import { isHour, timesIn, wholeTime } from '#rules/asks/reminder-asks'
import { numberWords } from '#rules/records/amounts'
import { isOneOf } from '#wishes/patterns'
import { folded, is, type Piece, said } from '#wishes/said'

/**
 * "Remind me Wednesday at 8 to call the school, no wait Thursday" and "at 4, sorry 5, to fetch the kids" as they were meant, with all
 * else in its place. The same text where no time was taken back: "…, no rush".
 */
export function withMendedTime(message: string): string {
  const { text, pieces } = said(message)
  const time = pieces.findIndex((piece) => is(piece, 'time'))
  // "Wake me at 7, make it 8" sets one, and "the one at 6, make it 8" moves what is there.
  const isNew = is(pieces[0], 'remind', 'alarm')
  const isMend = (piece: Piece) => isSlip(piece) || (isNew && is(piece, 'move'))
  const slip = pieces.findIndex(
    (piece, at) => time >= 0 && at > time && isMend(piece) && is(pieces[at - 1], 'end', 'time'),
  )
  const next = pieces.findIndex((piece, at) => at > slip && !isSlip(piece) && !is(piece, 'no', 'mend', 'move', 'end'))
  const wanted = pieces[next]
  // "At 8 and not at 9", "a las 8 no a las 9": the second one is refused, and takes no place.
  if (slip >= 0 && next === slip + 1 && refuses(pieces[slip]!, wanted)) return message
  if (slip < 0 || !wanted || !(is(wanted, 'time', 'amount') || isNumber(wanted.text))) return message
  const before = timesIn(text.slice(0, pieces[slip]!.start))
  const old = before.at(-1)
  // "No, 7 actually"
  const last = is(pieces[next + 1], 'mend') ? next + 1 : next
  const isAtEnd = !pieces[last + 1] || is(pieces[last + 1], 'end')
  // "At 4 no 5 to fetch the kids", "at 6, no wait, at 7 to call mum", and neither "at 7, no 8 year olds" nor "…, wait, at 6 she's busy"
  const isBeside = is(pieces[slip - 1], 'time') || (is(wanted, 'time') && is(pieces[slip - 2], 'time'))
  if (!old || !(isAtEnd || isBeside)) return message
  // "Every day at 8, no weekends" and "Monday to Friday, no weekends" leave those out.
  const isOnMany = old.said.every !== undefined || before.length > 1
  if (isOnMany && next === slip + 1 && is(pieces[slip], 'no')) return message
  const now = inPlaceOf(text.slice(old.start, old.end), wanted.text)
  if (!now) return message
  const between = text.slice(old.end, pieces[slip]!.start).replace(/(?<![\s,;.–-])[\s,;.–-]+$/, '')
  const rest = text.slice((isAtEnd ? pieces[last]! : wanted).end).replace(/^[\s,;]+/, ' ')
  return `${text.slice(0, old.start)}${now}${between}${rest}`
}

/** "No" is also the Spanish “not”, right before a time with its article: "no, a las 9" has a comma. */
const refuses = ({ text, marks }: Piece, next?: Piece): boolean =>
  marks.has('not') && (!/^(?:no|nein|non|não|nao)$/iu.test(text) || withArticle.test(next?.text ?? ''))
const withArticle = /^(?:a las?|el|los|às?|à|alle|all['’]|il|na) /iu

/** "Uh", "meglio": behind a time they put it right. */
const mendsTime = isOneOf('mendsTime')

/** "Stop at six" ends something, and "change Monday" may mean anything. */
export const isSlip = (piece: Piece): boolean =>
  (is(piece, 'no', 'mend') && !is(piece, 'stop', 'repair')) || mendsTime(folded(piece.text))

/** "Stop the one at 3" and "cancel it" say what is to end, where "stop, at 3" and "cancel, 3" put a time right. */
export const endsWhatFollows = (pieces: readonly Piece[], at: number): boolean =>
  is(pieces[at], 'stop', 'take') && pieces[at + 1] !== undefined && !is(pieces[at + 1], 'end', 'time', 'amount')

const isNumber = (word: string): boolean => /^\d/.test(word) || numberWords.has(word.toLowerCase())

/** "Thursday" in the place of "Wednesday at 8" keeps the hour, and "10" in that of "tomorrow at 9" the day. */
function inPlaceOf(former: string, wanted: string): string | null {
  const words = former.split(' ')
  const halves = words
    .slice(1)
    .map((_, at) => [words.slice(0, at + 1).join(' '), words.slice(at + 1).join(' ')] as const)
  const isAnHour = (part: string) => {
    const time = wholeTime(part)
    return time !== null && isHour(time)
  }
  const split = halves.find((parts) => parts.every((part) => wholeTime(part)) && parts.some(isAnHour))
  const hour = split?.find(isAnHour) ?? former
  // "At 4, sorry 5", "um drei, äh vier"
  const [lead = ''] = /^\D*(?=\d)|^.*\s/.exec(hour) ?? []
  const now = isNumber(wanted) ? `${lead}${wanted}` : wanted
  const time = wholeTime(now)
  if (!time) return null
  return split ? split.map((part) => (isAnHour(part) === isHour(time) ? now : part)).join(' ') : now
}
