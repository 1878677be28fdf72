import type { Chat, Goal } from '#core/records'
import { state } from '#core/state'
import { ownerIn } from '#memory/facts/about-whom'
import { countedAnew, numbers } from '#memory/lists/correct-line'
import { orderOf } from '#memory/record-kinds'
import { ordinalIn } from '#rules/asks/follow-ups'
import { timesIn } from '#rules/asks/reminder-asks'
import { contentWords104, isInflected, wordsShared } from '#rules/language/titles'
import { amountsIn, numberWords } from '#rules/records/amounts'
import { metricNamed } from '#rules/records/measures'
import { begunLarge } from '#rules/text'
import { isQuestion, tellsDone, wantsWords } from '#wishes/answers'
import { saying } from '#wishes/patterns'
import { is, type Piece, said, says } from '#wishes/said'
import { isToldAsOrder } from '#wishes/told'
import type { Order } from '#wishes/wish'

/** More than one is meant where a new one is to join them. */
const several = /(?<!\p{L})(?:goals|ziele[nr]?|metas|objetivos|objectifs|obiettivi)(?!\p{L})/iu
const tellsOfIt = (part: string): boolean => /^\s*im\s/i.test(part) || is(said(part).pieces[0], 'tells')
const ideas = /(?<!\p{L})(?:ideas|ideen|idées|idee|ideias)(?!\p{L})/iu

/** "Goals: run 10 km, learn the ukulele" are two, and "goal: 12 books, I'm at 9" tells of it besides: a model knows where it ends. */
export const namesSeveral = (clause: string): boolean => {
  const [head = '', ...rest] = clause.split(/[:：]/)
  if (rest.join().split(/[,;]/).slice(1).some(tellsOfIt)) return true
  return (several.test(head) || ideas.test(head)) && /[,;]|\s(?:and|und|y|et|e)\s/i.test(rest.join())
}

/** "I learnt 20 Swahili words, add it to the goal" is progress of that goal, and no new goal or count. */
export function progressIn(clause: string): Order | null {
  const { list } = state.goals104
  const open = list.filter(({ status }) => status === 'active')
  const isOrder = says(clause, 'goal') && says(clause, 'put', 'count', 'keep') && !wantsWords(clause)
  if (!isOrder || !/\d/.test(clause) || several.test(clause) || says(clause, 'list')) return null
  // "Add a new goal: read 12 books" begins another one, and "add 5 ideas for the goal" wants something written.
  if (isNewGoal(clause) || /[?？]\s*$/.test(clause)) return null
  const isNamed = ({ title }: Goal) => wordsShared(title, clause) > 0
  // One that is done already is named as well.
  const named = [open.filter(isNamed), list.filter(isNamed)].find(({ length }) => length > 0)
  const [goal, ...others] = named ?? (isTheGoal(clause) ? open : [])
  return goal && others.length === 0 ? progressOf(goal.id, entryIn(clause)) : null
}

const isGoal = (piece: Piece) => is(piece, 'goal')

/** "A goal: …", "new goal", "another goal", "ein neues Ziel" */
function isNewGoal(clause: string): boolean {
  const { pieces } = said(clause)
  const at = pieces.findIndex(isGoal)
  const before = pieces.slice(Math.max(0, at - 2), at)
  return (
    /[:：]/.test(pieces[at + 1]?.text ?? '') ||
    /\s/.test(pieces[at]?.text ?? '') ||
    before.some((piece) => is(piece, 'some') || isNew.test(piece.text))
  )
}
const isNew = /^(?:new|another|neue[sn]?|weiteres|nuev[oa]|otr[oa]|nouvel|autre|nuovo|altro|nov[oa]|outr[oa])$/i

/** "Add it to the goal" and "to my goal" mean the one that there is, and "to my running goal" another. */
function isTheGoal(clause: string): boolean {
  const { pieces } = said(clause)
  const before = pieces[pieces.findIndex(isGoal) - 1]
  return is(before, 'article', 'own', 'onto')
}

/** What a message tells of it, where a model has written nothing down. "Log progress on the Swahili goal" tells none. */
export function entryOf(goal: string, clause: string): string {
  const isKnown = ({ text, marks }: Piece) => marks.size > 0 || progress.test(text) || wordsShared(goal, text) > 0
  const tellsNone =
    isToldAsOrder(clause) && !says(clause, 'amount', 'did', 'done') && said(clause).pieces.every(isKnown)
  return tellsNone ? '' : clause
}
const progress = saying('progress')

export const progressOf = (goal: string, entry: string): Order => ({
  intent: 'goal_action',
  goal104: { action: 'log_progress', goal, entry },
})

/** Without the order around it: "20 words", of "log 20 words for the Swahili goal". */
function entryIn(clause: string): string {
  const { pieces } = said(clause)
  const borders = pieces.filter(({ marks }) => marks.has('end') || marks.has('and'))
  const parts = [0, ...borders.map(({ end }) => end)].map((start, at) => clause.slice(start, borders[at]?.start).trim())
  const part = parts.find((one) => /\d/.test(one)) ?? clause
  const [first] = said(part).pieces
  const rest = first?.marks.has('put') || first?.marks.has('count') ? part.slice(first.end) : part
  return begunLarge(rest.replace(toGoal, '').trim() || part)
}

const toGoal =
  /\s+(?:for|to|onto|towards?|für|zu[mr]?|auf|beim?|a|para|en|à|pour|vers|per|di)\s+(?:\S+\s+){0,4}\S*(?:goal|ziel|meta|objetivo|objectif|obiettivo)\S*$/iu

/** "20", "2 times" */
export const isAmountAlone = (what: string): boolean => /^\d+(?:[.,]\d+)?(?:\s\p{L}+)?$/u.test(what.trim())

/**
 * "Let's make it 20", after "Read 12 books this year": a weak model writes "20" as a goal of its own. It is the number of the one that was spoken
 * of within the hour, where just one has such a number.
 */
export function goalCountedAnew(what: string, clause: string): Order | null {
  const count = what.trim()
  const whole = goalWithNumber(count, clause)
  if (whole) return orderOf(whole, 'rename', begunLarge(count))
  // "Only 1 litre today" is what was drunk, and no other goal.
  if (!isAmountAlone(count) || !says(clause, 'move', 'mend')) return null
  const titles = goalsOpen().flatMap(({ title, updatedAt }) => {
    if (Date.now() - updatedAt > 3_600_000) return []
    const isPlain = !count.includes(' ') && title.match(numbers)?.length === 1
    const now = isPlain ? title.replace(numbers, count) : countedAnew(title, count, clause)
    return now && now !== title ? [[title, now] as const] : []
  })
  const [only, ...others] = titles
  return only && others.length === 0 ? orderOf(only[0], 'rename', only[1]) : null
}

/** "Lose 5 kg", of the open goal to lose 6: whether it is that one, only the message tells. */
export function goalsCountedAlike(what: string): readonly Goal[] {
  const bare = (title: string) => title.toLowerCase().replace(numbers, '#')
  const isNumbered = bare(what).includes('#') && !isAmountAlone(what)
  return isNumbered ? goalsOpen().filter((goal) => bare(goal.title) === bare(what)) : []
}

/** "Read 15 books", for "facciamo 15", right after the goal of 20: who says "another" wants both. */
function goalWithNumber(what: string, clause: string): string | undefined {
  if (says(clause, 'too') || is(said(clause).pieces[0], 'and')) return undefined
  const isMeant = ({ title, updatedAt }: Goal) => {
    // "It's 590, not 620, change the goal" is said of that goal weeks later, too.
    const isPutRight = (title.match(numbers) ?? []).some((number) => clause.match(numbers)?.includes(number))
    return isPutRight || (!says(clause, 'goal', 'other') && Date.now() - updatedAt < 3_600_000)
  }
  const same = goalsCountedAlike(what).filter(isMeant)
  // "Run a 10k" with another day is the same goal, which isn't renamed.
  return same.length === 1 && same[0]!.title.toLowerCase() !== what.toLowerCase() ? same[0]!.title : undefined
}

export const goalsOpen = () => state.goals104.list.filter(({ status }) => status === 'active')

/** The user has done something that can be counted. "My brother ran 10 km" and "Did I run?" tell of no such thing. */
export const tellsDeed = (clause: string): boolean =>
  (says(clause, 'did', 'count') || metricNamed(clause) !== '') &&
  !isQuestion(clause) &&
  !says(clause, 'asks') &&
  // "Wir wollen morgen 12 km wandern"
  !timesIn(clause).some(({ said }) => (said.plusDays ?? 0) > 0) &&
  !ownerIn(clause)

/** "Finished another book!" is one of twelve. */
export const oneMore: RegExp = saying('oneMore')

/** "I ran 10 km for my marathon", and nobody says "goal". */
export function countsForGoal(message: string): boolean {
  const isFurther = oneMore.test(message) && tellsDone(message)
  if (!isFurther && (amountsIn(message).length === 0 || !tellsDeed(message))) return false
  const words = [...contentWords104(message)]
  // Chinese leaves no room between its words.
  const runsOf = (title: string) => [...title.matchAll(/(?=(\p{Script=Han}{3}))/gu)].map(([, run]) => run!)
  return goalsOpen().some(
    ({ title }) =>
      [...contentWords104(title)].some((word) => words.some((one) => isInflected(one, word))) ||
      runsOf(title).some((run) => message.includes(run)),
  )
}

/** "Two", where no thing stands behind it that it counts. "One" may be any of them. */
export function countSaid(text: string): number | null {
  const counts = (text.toLowerCase().match(/\p{L}+|\d+/gu) ?? []).map((word) => numberWords.get(word) ?? Number(word))
  return counts.find((count) => count > 1) ?? null
}

/** "I've got 300 so far", right after the goal of saving 1500, "finished two already", after that of reading 20 books */
export const tellsHowFar = (message: string, chat: Chat): boolean =>
  chat.conv20?.lastUnderstanding20?.goal104 !== undefined &&
  // "Finished the second one last night!"
  (countSaid(message) !== null || (tellsDone(message) && ordinalIn(message) !== null)) &&
  !isQuestion(message)
