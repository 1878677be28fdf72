import { isOnlyPart } from '#browser/run/also-agreed'
import { askAlong, bySince } from '#browser/run/ask-what-it-does'
import { isAskedAnyway, isAskedLater, isHeldLater } from '#browser/run/before-reading'
import { isKnownOfPage, type Known, knownOf } from '#browser/run/known-of-press'
import { hideCodes, pageOf, readingsOf, urlNow } from '#browser/run/notebook'
import type { Job } from '#browser/run/one-run'
import { sendingsIn } from '#browser/run/only-in-request'
import { askedIfSilent, readByModel } from '#browser/run/read-by-model'
import { formIn, isNextField, noteSaved } from '#browser/run/saved-as-typed'
import { type AskedAlong, saidIn, silentAmong, timeToRead } from '#browser/run/silent-lines'
import { isPressed } from '#rules/pages/press'
import { counted, exactly, withAnyNumbers, withAnyState, withoutNotes } from '#rules/pages/what-changed'
import { cut, oneLine } from '#rules/text'
import type { Asked, HeldSending } from '#rules/wire/live-view-routes'

/**
 * What a model has found of a press, or of something that a page wants to send:
 *
 * - “look”: it only looks something up, so nobody has to be asked.
 * - “deed”: it may order, send or change something.
 * - “unknown”: no model has answered.
 * - “seen”: nothing was sent yet, and it is a look as the page stands now. But something there tells of a deed, so any change counts.
 * - “pass”: the press may be made unread, because all that it sends is asked about.
 */
export type Reading = 'look' | 'deed' | 'unknown' | 'seen' | 'pass'

/**
 * Finds out whether the user has to be asked. The steps, from the quickest to the slowest:
 *
 * 1. Sometimes the user is asked, or asked later, whatever a model would say (`before-reading.ts`).
 * 2. All that is known is gathered: what the page says, and what was done and shown before (`known-of-press.ts`). Some of it was read before.
 * 3. A model picks the lines that say anything of what is done there (`tellOf`). Often there is none, and that is enough (`settledBy`).
 * 4. Else a model reads these lines with what is sent (`read-by-model.ts`). Where none tells, it has been asked that along with the third step.
 */
export async function readHeld(job: Job, held: HeldSending): Promise<Reading> {
  const { isAhead, isByPage, isSince } = held
  const clue = hideCodes(job.run, held.clue ?? '')
  if (!clue || isAskedAnyway(job, held, clue)) return 'deed'
  const { readAhead } = job
  job.toldAlong = undefined
  if (isAhead) job.readAhead = undefined
  if (isAhead && isAskedLater(job, held, clue)) return 'pass'
  const known = await knownOf(job, held, clue, readAhead)
  if (needsNoReading(held, known) || (await isNextField(job, held, known))) return 'look'
  const mayPass = isAhead && known.ifSilent === 'pass' && isHeldLater(job, held, clue)
  if (mayPass && wasReadWithOthers(job, known)) return 'pass'
  const isInTime = timeToRead()
  const { tell, silent } = await tellOf(job, held, known, isInTime)
  const settled = settledBy(tell, job, held, known)
  if (settled) return settled
  // The page has said nothing since the user agreed to the press. So only what is sent may be something else.
  const isMute = isSince && known.lines.length === 0
  const sinceYes = isSince && !isMute && silent.size === 0 ? askAlongSince(job, held, known) : null
  const isPart = sinceYes && (await isPartOfAgreed(job, held, clue, sinceYes))
  job.isRestHarmless = false
  const reading = isMute ? 'look' : await readByModel(job, held, known, silent, isInTime)
  if (job.isRestHarmless) job.harmless = { page: pageOf(urlNow(job)), words: wordsIn(job, known.lines) }
  if (reading === 'unknown') return withoutAnswer(job, held, known)
  if (reading === 'deed' || (isSince && !(isPart ?? (await isPartOfAgreed(job, held, clue))))) return 'deed'
  if (reading === 'seen') return 'seen'
  // What the press sends a moment later is then read without the page.
  if (isAhead || isPressed(held)) job.readAhead = known.press
  noteSaved(job, held, clue, known.lines)
  // On a short page no lines were picked (`unpicked`), so any number or colour there may tell.
  const isAsItStands = tell === 'something' || tell === 'unpicked'
  return isAsItStands && (isAhead || (isByPage && !isSince)) ? 'seen' : 'look'
}

/** Page and request were both read before. Or the user has named this very address, and no page says anything of it. */
const needsNoReading = (held: HeldSending, { press, readBefore, isMeant, lines }: Known): boolean =>
  (held.isKnown && isPressed(held) && readBefore && press.lines.every((line) => readBefore.includes(line))) ||
  (isMeant && lines.length === 0)

/**
 * An earlier press of the same plan was read there, and all else with it. What was ticked or typed since says nothing new: the model was asked about that, too.
 * Whatever leaves is read all the same.
 */
const wasReadWithOthers = (job: Job, { lines }: Known): boolean =>
  job.harmless?.page === pageOf(urlNow(job)) &&
  lines.every((line) => job.harmless!.words.includes(wordsIn(job, [line])))

/** Also signs, such as “👆 = 💳”, in their order and without what was typed there, each between two blanks. */
function wordsIn(job: Job, lines: readonly string[]): string {
  const form = formIn(job)
  const told = lines.map((line) => form(withAnyState(line) ?? line)).join(' ')
  const words = told.replace(/[|\u2500-\u257f]/g, ' ').match(/[\p{L}\p{M}\p{N}\p{S}]+/gu) ?? []
  return ['', ...words, ''].join(' ')
}

/** Whether any line says what is done there. “unpicked”: the page is so short that all of it is read anyway. “unclear”: only what is sent may tell. */
type Tell = 'something' | 'nothing' | 'unclear' | 'unpicked'

/** In letters: less is read as quickly as it is picked from. */
const shortest = 1500

async function tellOf(
  job: Job,
  held: HeldSending,
  known: Known,
  isInTime: () => boolean,
): Promise<{ tell: Tell; silent: ReadonlySet<string> }> {
  const { clue, whole, before, lines, isMeant, ifSilent } = known
  if (!isMeant && !held.changes && lines.join('').length <= shortest) return { tell: 'unpicked', silent: new Set() }
  // What a page sends by itself, and has sent before, is judged here with the lines of the page. That saves the question after this one.
  const itself = isKnownOfPage(held) ? sentIn(clue) : []
  // Where silent lines settle nothing (`ifSilent`), a short rest isn't worth a question of its own: it is read with what is sent.
  const along = ifSilent ? null : askedIfSilent(job, held, known)
  const silent = await silentAmong(job, [...whole, ...itself], before, ifSilent ? 0 : shortest, isInTime, along)
  const isSilent = (line: string) => silent.has(line)
  if (!lines.every(isSilent)) return { tell: job.cannotPick ? 'unclear' : 'something', silent }
  return { tell: lines.length > 0 && saidIn(itself).every(isSilent) ? 'nothing' : 'unclear', silent }
}

/** Each request with what goes along, in one line. */
const sentIn = (clue: string): string[] =>
  sendingsIn(clue).map((lines) => `It asks for: ${cut(oneLine(lines.join('\n')), mostSent)}`)
const mostSent = 1000

/** So often a page may change between reading and pressing. After that nobody can say what the press does. */
const mostChanges = 1

/** Undefined where the lines that tell have to be read. */
function settledBy(
  tell: Tell,
  job: Job,
  { isAhead, changes = 0 }: HeldSending,
  { now, press, readBefore, ifSilent }: Known,
): Reading | undefined {
  const isReadAgain = changes > 0 && readBefore !== undefined
  if (tell === 'nothing' && ifSilent) {
    if (ifSilent === 'look' || !isReadAgain) return ifSilent
  } else if (tell === 'something' && isAhead && changes > mostChanges) {
    if (!isReadAgain || !onlyCounts(job, now, readBefore)) return 'deed'
  } else return undefined
  // A model has read before what the press does, and nothing that matters has changed since.
  job.readAhead = press
  return 'look'
}

/**
 * Only clocks and counters have changed, such as “9:48 left to pay” and “14 people are looking at this”. A model has read the press beside other numbers of
 * theirs, and has found that these lines say nothing.
 */
function onlyCounts(job: Job, now: readonly string[], read: readonly string[]): boolean {
  const formOf = (line: string) => counted(exactly(withoutNotes(line)))
  const known = new Set(read.map(formOf))
  const here = pageOf(urlNow(job))
  const readings = readingsOf(job.task).filter(({ page }) => page === here)
  const isSilent = (line: string) => {
    const verdicts = readings.flatMap(({ lines }) => lines.get(withAnyNumbers(line)) ?? [])
    return verdicts.length > 0 && !verdicts.includes(false)
  }
  const news = saidIn(now).filter((line) => !read.includes(exactly(withoutNotes(line))))
  return news.every((line) => known.has(formOf(line)) && isSilent(line))
}

/** No model has answered. */
function withoutAnswer(job: Job, held: HeldSending, { clue, isMeant }: Known): Reading {
  // It comes behind a yes, and may be a part of that. The gate finds that out by itself (`covered-by-yes.ts`).
  if (held.isSince) return 'pass'
  if (isMeant) return 'look'
  return held.isAhead && isHeldLater(job, held, clue) ? 'pass' : 'unknown'
}

/** Behind a yes, what is sent is compared with what was agreed to. The page may say nothing of it: “club: gold” may go along with a mere picture. */
async function isPartOfAgreed(
  job: Job,
  { label, isKnown, hasBegun }: HeldSending,
  clue: string,
  along: AskedAlong | null = null,
): Promise<boolean> {
  if (isKnown) return true
  const [line = '', agreed = ''] = /^Agreed to before: (.*)$/m.exec(clue) ?? []
  const sent = clue.replace(line, '')
  const asked = { label, lines: agreed.split(' / ') } as Asked
  return isOnlyPart(job, asked, sent, hasBegun, along)
}

/** What the page says since the yes, for `readByModel`: whoever has just ordered waits for the thanks, and with a slow model each question takes ten seconds. */
const askAlongSince = (job: Job, held: HeldSending, { whole }: Known): AskedAlong =>
  askAlong(job, { ...held, clue: whole.join('\n') }, bySince(held.label), true)
