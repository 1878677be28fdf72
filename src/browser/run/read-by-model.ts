import { isSecond } from '#browser/run/ask-model'
import {
  askAlong,
  bySince,
  byStaying,
  byTheRest,
  byWhatIsLeft,
  byWhatIsSaid,
  byWhatItDoes,
  findsHarmless,
  mayFillCart,
  questionAbout,
} from '#browser/run/ask-what-it-does'
import type { Known } from '#browser/run/known-of-press'
import { urlNow } from '#browser/run/notebook'
import type { Job } from '#browser/run/one-run'
import { isOfPage, readByWords, wordsOf } from '#browser/run/read-by-words'
import type { Reading } from '#browser/run/second-look'
import { type AskedAlong, nearestFirst, piecesOf, saidIn, silentAmong } from '#browser/run/silent-lines'
import { wholeOrder } from '#browser/run/whole-order'
import { saidBySight } from '#browser/run/words-in-picture'
import { plansDeed } from '#browser/task/what-was-sent'
import { isPlainOrder } from '#rules/pages/binding-labels'
import { isPressed } from '#rules/pages/press'
import { mostAtOnce, ofPage } from '#rules/pages/shown-to-reader'
import { cut, oneLine } from '#rules/text'
import type { HeldSending } from '#rules/wire/live-view-routes'

/**
 * A model reads all that is known of a press, without the lines that say nothing (`silent`). A page that is too long for one question is read in several, each
 * with what was done and what is sent. One piece that tells of a deed is enough.
 */
export async function readByModel(
  job: Job,
  held: HeldSending,
  known: Known,
  silent: ReadonlySet<string>,
  isInTime: () => boolean,
): Promise<Reading> {
  const reading = await readInPieces(job, held, known, silent, isInTime)
  return reading === 'unsure' ? readBySight(job, held, known) : reading
}

async function readInPieces(
  job: Job,
  held: HeldSending,
  { whole: clue, before }: Known,
  silent: ReadonlySet<string>,
  isInTime: () => boolean,
): Promise<Reading | 'unsure'> {
  const withPlace = (line: string) => {
    const from = line.startsWith(ofPage.before) && before.get(wordsOf(line))
    return from ? `Before, at ${cut(from.replace(/^https?:\/\/|[?#].*/g, ''), 80)}: ${wordsOf(line)}` : line
  }
  const known = clue.filter((line) => !isOfPage(line))
  const told = clue.filter((line) => isOfPage(line) && !silent.has(wordsOf(line)))
  const pieces = told.length > 0 ? nearestFirst(piecesOf(told, mostAtOnce)) : [[]]
  let reading: Reading = 'look'
  for (const piece of pieces) {
    if (piece !== pieces[0] && !isInTime()) return readByWords(job, held)
    const own = clue.filter((line) => known.includes(line) || piece.includes(line)).map(withPlace)
    const said = await readPiece(job, { ...held, clue: own.join('\n') })
    if (said === 'seen') reading = said
    else if (said !== 'look') return said
  }
  return reading
}

/** What a model will be asked about a press where no line of its page tells anything. Null where it isn't asked. */
export function askedIfSilent(job: Job, held: HeldSending, { whole }: Known): AskedAlong | null {
  const bare = { ...held, clue: whole.filter((line) => !isOfPage(line)).join('\n') }
  const first = firstQuestion(job, bare)
  return first && askAlong(job, bare, first.questions, !first.isOnlyLeft)
}

interface FirstQuestion {
  questions: string
  order: string
  isLikely: boolean
  /** What the page says was read before the press was made. Only what it sends is left to judge. */
  isOnlyLeft: boolean
}

/** Null where the user is asked in any case. */
function firstQuestion({ task, readAhead }: Job, held: HeldSending): FirstQuestion | null {
  const { label, isShown, isKnown, isByPage, isSince } = held
  const isReadAhead = isPressed(held) && readAhead?.done === `${label}\n`
  const { isAll, left } = wholeOrder(task, held, isReadAhead)
  if (isAll) return null
  const isHour = left !== undefined
  const unheard = left ? `, of which the page hasn’t heard “${left}” yet` : ''
  const order = plansDeed(task) ? `“${cut(oneLine(task.instruction ?? ''), 200)}”${unheard}` : ''
  const isLikely = isShown === true && !isHour
  if (isReadAhead && !isHour && !isShown)
    return { questions: byWhatIsLeft(order, mayFillCart(task)), order, isLikely, isOnlyLeft: true }
  const isStaying = isByPage && isKnown
  const ofPress = isLikely ? byWhatIsSaid(order) : byWhatItDoes(order, mayFillCart(task))
  const questions = isSince ? bySince(label) : isStaying ? byStaying : ofPress
  return { questions, order, isLikely, isOnlyLeft: false }
}

async function readPiece(job: Job, held: HeldSending): Promise<Reading | 'unsure'> {
  const first = firstQuestion(job, held)
  if (!first) return 'deed'
  const { questions, order, isLikely, isOnlyLeft } = first
  if (isOnlyLeft) {
    const isSame = await findsHarmless(job, questions, held)
    return isSame === null ? 'unknown' : isSame ? 'look' : 'deed'
  }
  const isForRest = held.isAhead === true && job.goesOnThere === true
  const next = isAskedTwice(job, held, order, { said: true, isLikely })
    ? byWhatIsLeft(order, isLikely || mayFillCart(job.task))
    : ''
  const said = await findsHarmless(job, questions, held, true, next || (isForRest ? byTheRest : ''))
  job.isRestHarmless = isForRest && !next && said === true && job.toldAlong?.answer === true
  if (said === 'unsure') return said
  return said === null ? readByWords(job, held) : askTwice(job, held, order, { said, isLikely })
}

/** Any model errs now and then. So the answer that is less likely, by what was pressed, is asked for once more from the other end: what would be left to do? */
async function askTwice(job: Job, held: HeldSending, order: string, first: First): Promise<Reading> {
  const { said, isLikely } = first
  if (!isAskedTwice(job, held, order, first)) return said ? 'look' : 'deed'
  if (!(await findsHarmless(job, byWhatIsLeft(order, isLikely || mayFillCart(job.task)), held))) return 'deed'
  if (said) job.readTwice = new Set(job.readTwice).add(wayOf(job, held))
  // What the first answer found on the page may be about a request that comes later.
  return held.isSince && !said ? 'seen' : 'look'
}

interface First {
  said: boolean
  isLikely: boolean
}

const wayOf = (job: Job, { kind, label }: HeldSending) => `${urlNow(job)} ${kind?.replace(label, '')}`

function isAskedTwice(job: Job, held: HeldSending, order: string, { said, isLikely }: First): boolean {
  const isNamed = order !== '' && isPlainOrder(held.label)
  if (said === isLikely || isNamed || job.run.stopped) return false
  return !(said && job.readTwice?.has(wayOf(job, held)))
}

/**
 * The model can't tell from the text alone: “a green hour is booked at once”. Where a line says so, a model that sees looks at a picture of the page. Without
 * one the user is asked. Where no line says anything of the kind, no colour or place decides anything.
 */
async function readBySight(job: Job, held: HeldSending, { whole: clue, before }: Known): Promise<Reading> {
  const silent = await silentAmong(job, clue, before)
  if (job.cannotPick) return readByWords(job, held)
  if (saidIn(clue).every((line) => silent.has(line))) return held.isShown ? 'look' : readByWords(job, held)
  const first = held.isSince ? bySince(held.label) : held.isByPage ? byStaying : byWhatIsSaid('')
  const told = clue.filter((line) => !isOfPage(line) || !silent.has(wordsOf(line)))
  const question = questionAbout(job, { ...held, clue: told.join('\n') }, first)
  return isSecond(await saidBySight(job, `${onPicture}\n${question}`)) ? 'look' : 'deed'
}
const onPicture =
  'The picture shows a web page as it is now. Look there which colour, place, number or sign belongs to what this is about. Where you don’t see that, answer “no no”.'
