import { sendingsIn } from '#browser/run/only-in-request'
import { plansDeed } from '#browser/task/what-was-sent'
import type { BrowserTask } from '#chats/browser-cards'
import { isLastChoice, namesDeed } from '#rules/pages/deed-facts'
import { isPressed } from '#rules/pages/press'
import { isIn } from '#rules/pages/question-before-sending'
import { letters } from '#rules/pages/read-request'
import { plain } from '#rules/pages/site-words'
import type { HeldSending } from '#rules/wire/live-view-routes'

/**
 * Many sites book as soon as an hour is pressed. So where a press may be all that was ordered, the user is asked, whatever a model reads there (`isAll`).
 *
 * `left` is there where an hour or the like was pressed: what the user has ordered and the page hasn't heard yet, such as their telephone number. Empty where
 * it has heard all of it.
 */
export function wholeOrder(
  task: BrowserTask,
  held: HeldSending,
  isReadAhead: boolean,
): { isAll: boolean; left?: string } {
  const { label, either, clue = '', isShown, isPage, isCount, isRecorded, saysOnlyWhen } = held
  if (!plansDeed(task) || !isPressed(held) || isCount) return { isAll: false }
  // Either of two presses may have begun this. If the first one only filled in a form, it goes along with the second.
  if (either && !isShown && !isFilledIn(task, either[0], clue)) return { isAll: true }
  // A plain link was read before it was pressed.
  const isReadLink = isReadAhead && (isPage || isRecorded)
  if (!isLastChoice(plain(label)) || isReadLink || saysOnlyWhen || isLaterTalk(clue)) return { isAll: false }
  const left = leftToSay(task, held)
  // Only others have heard of the press, and not the site where it would be booked.
  const isOnlyRecorded = isRecorded && !/^Sent: GET /m.test(clue)
  return { isAll: !left && !isOnlyRecorded, left }
}

/** Something was typed since the hour was pressed, and no number goes along: a page that keeps in touch says so every few seconds. */
const isLaterTalk = (clue: string) =>
  clue.startsWith('Typed: ') &&
  !sendingsIn(clue).some(([way = '', ...along]) => /(?<!\/v)\d/.test([pathIn(way), ...along.filter(isSent)].join()))
const pathIn = (way: string) => way.replace(/^\S+ [^/]*/, '')
/** Lines of earlier pages stand behind what is sent. */
const isSent = (line: string) => !line.startsWith('Before, at ')

/** “For: choir” is such a field. An hour, or a name like “Book”, isn't one unless it was typed: the site may book as soon as that is touched. */
function isFilledIn({ filled = [] }: BrowserTask, label: string, clue: string): boolean {
  const mayBook = isLastChoice(plain(label)) || namesDeed(label)
  const sent = clue.replace(/^.*?^Sent: /ms, '')
  return (!mayBook || filled.some(([, text]) => text === label)) && isIn(plain(sent), plain(label))
}

/**
 * A seat, a telephone number or a mail address that the user has named and the page hasn't heard. Small numbers don't count, since the page may have heard them
 * in other words, as “7 pm” by “19:00”.
 */
function leftToSay({ instruction = '', filled = [] }: BrowserTask, { label, clue, asked }: HeldSending): string {
  const said = [label, clue, ...(asked?.lines ?? []), ...filled.flat()].join(' ')
  const heard = numbersIn(said)
  const [reach = ''] = instruction.match(toReach) ?? []
  if (reach && !letters(said).includes(letters(reach))) return reach
  const named = instruction.replace(/\S+\.\p{L}{2}\S*/gu, '').match(ofOne) ?? []
  return named.find((one) => !numbersIn(one).some((number) => heard.includes(number))) ?? ''
}
const numbersIn = (text: string): string[] => text.match(/\d+/g) ?? []
/** “C7” and “070”, but no year. */
const ofOne = /(?<![\p{L}\d])\p{L}\d+|(?<!\d)(?!20\d\d(?!\d))\d{3,}/gu
/** “lea@morel.example”, and “06 12 34 56 78” as a whole: an hour may have the same numbers as a part of it. */
const toReach = /[^\s@,;<>()]+@[^\s@,;<>()]+\.\p{L}{2,}|(?<![\d.:])(?:\+\d{1,3}|0)\d{0,3}(?:[ /-]\d{2,4}){3,}(?![\d:])/u
