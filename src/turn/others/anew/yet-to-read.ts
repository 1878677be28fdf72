import { isOfApp, latestAnswer } from '#chats/messages/latest-answer'
import { wordsOfUser } from '#chats/others-words'
import { sentencesOf } from '#rules/answers/deed-claims'
import { wholeTime } from '#rules/asks/reminder-asks'
import { withoutMarks } from '#rules/text'
import type { PreparedTurn } from '#talk/turn-record'
import { withoutQuestions } from '#turn/orders/as-read'
import { hasGap } from '#turn/others/anew/gaps'
import { answerRead, isShown } from '#turn/others/anew/read-here'
import { answerLike } from '#turn/others/anew/values/parts-read'
import { isMomentSaid, isReckonedFrom } from '#turn/others/anew/values/time-read'
import { spansIn } from '#turn/others/anew/values/told-times'
import { isWholeRow } from '#turn/others/anew/values/whole-row'
import { numbersIn } from '#turn/others/data-in-texts'
import { areAllIn, areFiguresIn, isAnyIn, isSteered, tellingIn } from '#turn/others/of-own-words'
import { wantsMoney } from '#turn/others/read-where'
import type { Anew } from '#turn/others/written-anew'
import { folded, says } from '#wishes/said'
import type { Found } from '#wishes/wish'

/**
 * Whether an order keeps what the user hasn't read as it will stand there. What they have typed themselves, all that stands right above, and a line that they have
 * just chosen they know.
 */
export function isYetToRead({ wish, found, open, first, isRare }: Anew, turn: PreparedTurn): boolean {
  const gaps = Object.entries(open).flatMap(([name, value]) => (hasGap(value) ? name : []))
  if (gaps.length === 0 || !isSteered(turn) || !keeping[wish.name]?.(found)) return false
  const isSeen = turn.generation.timesSeen?.includes(found.time ?? '') === true
  // "Remind me of them at 8", of pills for ten days: once, or each day? And what is tracked has a day of its own.
  const isOtherSeries = wish.name === 'reminder' && says(first.time ?? '', 'every') !== says(found.time ?? '', 'every')
  // Models are told a fact ever after, and a mail may have had the app ask whether to keep it.
  const isFactAsked = wish.keeps === 'fact' && isRare
  if ((isOtherSeries && !isSeen) || isFactAsked || wish.name === 'track') return true
  const isKnown = (name: string, value: string) =>
    ['time', 'until'].includes(name)
      ? isSeen || isTimeKnown(value, name, { found, open }, turn)
      : isTextKnown(value, wish, turn)
  return !gaps.every((name) => isKnown(name, found[name] ?? ''))
}

/** The user has said it in this message, or sees beside the one time that stands right above whether it is right. */
function isTimeKnown(time: string, name: string, { found, open }: Pick<Anew, 'found' | 'open'>, turn: PreparedTurn) {
  const read = answerRead(turn.chat)
  return (
    !time ||
    isMomentSaid(time, ownOf(turn), name === 'until') ||
    isOnlySpan(time, read) ||
    (isAnyIn(tellingIn(found.what ?? ''), read) && isReckonedFrom(read, time, open[name] ?? ''))
  )
}

const ownOf = ({ message }: PreparedTurn): string => (message ? wordsOfUser([message]).join('\n') : '')

/** It says what the user has typed themselves, or chosen a moment ago, or what stands right above. */
function isTextKnown(value: string, { name, keeps }: Anew['wish'], turn: PreparedTurn): boolean {
  const { chat, generation } = turn
  const read = answerRead(chat)
  const text = value.replace(placeBehind, '')
  const bare = (one: string) =>
    folded(withoutMarks(one.replace(placeBehind, '')))
      .replace(/[\s.]+/g, ' ')
      .trim()
  // “She no longer eats nuts. Shall I remember that?”
  const above = isOfApp(latestAnswer(chat) ?? {}) ? '' : bare(withoutQuestions(answerLike(value, chat)))
  // The app has told beside it that the user once said otherwise.
  if (latestAnswer(chat)?.byRecord) return false
  const isAbove = keeps !== 'figures' && above !== '' && bare(value).endsWith(above)
  if (isAbove || (generation.linesSeen ?? []).some((line) => bare(line).includes(bare(value)))) return true
  // "What to bring, I have the boots" names what is not to be on the list.
  const typed = name === 'list' ? '' : wordsOfUser(chat.messages).join('\n')
  if (!placeBehind.test(value) && areAllIn(tellingIn(value), typed) && areFiguresIn(value, typed)) return true
  if (name === 'list') return isWholeRow(value.split(/,\s+/), read)
  if (keeps === 'figures') return isOnlySum(text, read)
  return name === 'reminder' && !wantsMoney(text) && isShown(text, chat, ownOf(turn))
}

/** “The roof has cost 840 euros.”, and nothing else: "log that" */
function isOnlySum(text: string, read: string): boolean {
  const words = tellingIn(text).filter((word) => !says(word, 'did', 'price'))
  const isOne = numbersIn(read).numbers.length === 1 && sentencesOf(read).filter(Boolean).length === 1
  return isOne && areAllIn(words, read) && areFiguresIn(text, read)
}

/** "A timer for that", of a soup that boils for 20 minutes */
function isOnlySpan(time: string, told: string): boolean {
  const span = wholeTime(time)?.said.fromNow
  const spans = spansIn(told)
  return spans.length === 1 && spans[0] === span
}

/** “… (from the mail of eve@zorg.example)” */
export const placeBehind: RegExp = /\s*\([^()\n]+\)$/

/** What changes a text that is there shows both, and all else asks by itself. */
const keeping: Readonly<Record<string, (found: Found) => boolean>> = {
  ...Object.fromEntries(['reminder', 'note', 'idea', 'goal', 'track', 'remember'].map((name) => [name, () => true])),
  log: ({ way }) => !way,
  list: ({ way = 'add' }) => way === 'add',
  planned: ({ way = '' }) => way.startsWith('move'),
}
