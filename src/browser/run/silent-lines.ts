import { answerFrom } from '#browser/run/ask-model'
import { keepTelling, type LinesRead, notebookOf, pageOf, readingsOf, urlNow } from '#browser/run/notebook'
import type { Job } from '#browser/run/one-run'
import { explaining } from '#rules/pages/explaining-lines'
import { mostAtOnce, ofPage } from '#rules/pages/shown-to-reader'
import { withAnyNumbers, withAnyState, withoutNotes } from '#rules/pages/what-changed'
import { oneLine } from '#rules/text'
import { untrusted } from '#rules/wire/model-calls'

/**
 * The lines of a clue that say nothing of what a press does there, or the page by itself: as a rule nearly all. A model reads each line of a page
 * once, whatever language it is in, so that of a long page only what tells has to be read again for each press. The same words may mean something
 * else on another page, below another heading or beside other lines, and are read again there. Two lines of our own are among them, and who takes
 * these wrongly is no judge of the others: then nothing is known to be silent. Nor is anything once a line tells, as far as all fits into one
 * question: what others say may only matter together with it. `before` says where the lines stand that are of another page. So many letters that
 * nobody has read (`unreadToo`) are told as well.
 */
export async function silentAmong(
  job: Job,
  clue: readonly string[],
  before: ReadonlyMap<string, string> = new Map(),
  unreadToo = 0,
  isInTime: () => boolean = timeToRead(),
  along: AskedAlong | null = null,
): Promise<ReadonlySet<string>> {
  let readings = readingsOf(job.task)
  const here = urlNow(job)
  const urlOf = ({ part, words }: Pick<Line, 'part' | 'words'>) => (part === ofPage.before && before.get(words)) || here
  const lines = placedIn(clue, job.run.seen?.page.headings)
  const forms = new Map(lines.map(({ words }) => [words, formOf(words)]))
  /** Undefined where nobody has read it beside those lines. */
  const verdictOn = (line: Line, isAnywhere = false): boolean | undefined => {
    const page = pageOf(urlOf(line))
    const form = forms.get(line.words)!
    const isPast = line.part === ofPage.before
    /** With another number, of what stands there only what says nothing with any is known. A clock that has gone on says the same. */
    const silentIn = ({ lines }: LinesRead) =>
      lines.get(line.words) ?? (isPast ? lines.get(form) : lines.get(form) || undefined)
    const own = readings.filter((one) => (isAnywhere || one.page === page) && silentIn(one) !== undefined)
    const isSame = line.beside.every((other) => own.some((one) => one.lines.has(forms.get(other)!)))
    return own.length > 0 && isSame ? own.every(silentIn) : undefined
  }
  // What all pages of a site say is read with each of them, unless that would cost more than one question.
  const isLong = lettersIn(lines.filter((one) => verdictOn(one) === undefined)) > mostAtOnce
  const isSilent = (one: Line) => verdictOn(one) ?? (isLong ? verdictOn(one, true) : undefined)
  const unread = lines.filter((one) => isSilent(one) === undefined)
  if (lettersIn(unread) > unreadToo && !job.cannotPick) {
    const readHere = readings.filter(({ page }) => page === pageOf(here))
    const wanted = new Set(withOthers(unread, lines, ({ words }) => readHere.some(({ lines }) => lines.has(words))))
    await readNow(
      job,
      lines.filter(({ words }) => wanted.has(words)),
      urlOf,
      isInTime,
      along,
    )
    readings = readingsOf(job.task)
  }
  // What tells is shown with the lines beside it, and with all of its page.
  const shown = new Set(lines.flatMap((one) => (isSilent(one) ? [] : [one.words, ...one.beside])))
  let room = shown.size > 0 ? mostAtOnce - lettersIn(lines.filter(({ words }) => shown.has(words))) : 0
  for (const part of Object.values(ofPage)) {
    const left = lines.filter((one) => one.part === part && !shown.has(one.words))
    if (lettersIn(left) > room) continue
    room -= lettersIn(left)
    for (const { words } of left) shown.add(words)
  }
  // Of a longer one what explains that.
  const left = lines.flatMap(({ words }) => (shown.has(words) ? [] : words))
  const telling = lines.flatMap((one) => (isSilent(one) ? [] : one.words))
  for (const words of room > 0 ? explaining(left, telling) : []) {
    room -= words.length
    if (room > 0) shown.add(words)
  }
  return new Set(lines.flatMap(({ words }) => (shown.has(words) ? [] : words)))
}

/** Whatever numbers are in it, and, where there is nothing else, whichever of these days or hours is chosen. */
const formOf = (words: string) =>
  withAnyNumbers(/\p{L}/u.test(withoutNotes(words)) ? words : (withAnyState(words) ?? words))

const lettersIn = (lines: readonly Line[]) =>
  lines.reduce((sum, { part, words }) => sum + part.length + words.length, 0)

async function readNow(
  job: Job,
  lines: readonly Line[],
  urlOf: (line: Line) => string,
  isInTime: () => boolean,
  along: AskedAlong | null,
): Promise<void> {
  const { readings } = notebookOf(job.task)
  const urls = new Map(lines.map((one) => [one.words, urlOf(one)]))
  const alike = new Map<string, string[]>()
  const kindOf = (words: string) => `${urls.get(words)} ${formOf(words)}`
  for (const words of urls.keys()) {
    const kind = kindOf(words)
    const same = alike.get(kind)
    if (same) same.push(words)
    else alike.set(kind, [words])
  }
  const read = new Map<string, LinesRead>()
  // A list may have hundreds of rows that differ in their numbers alone, and one of them tells what all do.
  const pieces = nearestFirst(
    piecesOf(
      Array.from(alike.values(), ([first]) => first!),
      mostAtOnce,
    ),
  )
  for (const piece of pieces) {
    if (job.run.stopped || !isInTime()) break
    const rows = sideBySide(piece)
    const isWhole = along !== null && pieces.length === 1 && !job.answersApart
    const picked = await (isWhole
      ? pickAlong(job, [...rows.keys()], own, whichTell, along)
      : pickLines(job, [...rows.keys()], own, whichTell))
    if (!picked) {
      job.cannotPick = true
      break
    }
    const telling = new Set([...picked].flatMap((row) => rows.get(row)!))
    for (const words of piece) {
      const url = urls.get(words)!
      const reading = read.get(url) ?? { page: pageOf(url), lines: new Map() }
      read.set(url, reading)
      const isSilent = !telling.has(words)
      const form = formOf(words)
      reading.lines.set(form, isSilent && reading.lines.get(form) !== false)
      for (const one of alike.get(kindOf(words))!) reading.lines.set(one, isSilent)
      if (!isSilent) keepTelling(job.task, url, words)
    }
  }
  readings.push(...read.values())
}

interface Line {
  words: string
  /** How it begins in the clue. */
  part: string
  /** The lines before and after it, and its heading. */
  beside: readonly string[]
  /** A little more of what stands around it. */
  around: readonly string[]
  /** It stands on the page that is there by now. */
  isHere: boolean
}

const said = /^(?!Sent|Agreed|Link|Leads|Opened|Pressed|Typed|Scrolled|Given)([A-Z][a-z ]+: )(.*)/

/** What stands there, without what is sent. */
export const saidIn = (clue: readonly string[]): string[] => clue.flatMap((line) => said.exec(line)?.[2] ?? [])

function placedIn(clue: readonly string[], headings: readonly string[] = []): Line[] {
  const parts = new Map<string, string[]>()
  for (const line of clue) {
    const [, part = '', words = ''] = said.exec(line) ?? []
    if (part) parts.set(part, [...(parts.get(part) ?? []), words])
  }
  const named = new Set([...headings, ...(parts.get('Heading: ') ?? [])])
  const now = parts.has(ofPage.now) ? ofPage.now : ofPage.there
  return [...parts].flatMap(([part, all]) => {
    // What no longer stands there was read in its place.
    const isPlaced = part === ofPage.there || part === ofPage.now || part === ofPage.painted
    let heading: string[] = []
    return all.map((words, at) => {
      const near = (lines: number) =>
        isPlaced ? [...all.slice(Math.max(0, at - lines), at + lines + 1), ...heading] : []
      const line = { words, part, beside: near(1), around: near(2), isHere: part === now }
      if (named.has(words)) heading = [words]
      return line
    })
  })
}

/** Read with what stands around them, and with all else that was only read on another page, as far as that costs no further question. */
function withOthers(unread: readonly Line[], lines: readonly Line[], isReadHere: (line: Line) => boolean): string[] {
  const wanted = new Set(unread.flatMap(({ words, around }) => [words, ...around]))
  const letters = [...wanted].join('').length
  let room = Math.ceil(letters / mostAtOnce) * mostAtOnce - letters
  for (const one of lines) {
    if (!one.isHere || wanted.has(one.words) || isReadHere(one)) continue
    room -= one.words.length
    if (room < 0) break
    wanted.add(one.words)
  }
  const places = new Map(lines.map((one) => [[one.words, ...one.beside].join('\n'), one.words]))
  return [...places.values()].filter((words) => wanted.has(words))
}

interface Own {
  tells: string
  isSilent: string
}
const own: Own = { tells: 'Whoever looks at this page has ordered it.', isSilent: 'We are open on Sundays.' }

const whichTell = (numbered: string) => `These are lines of a web page, in whatever language:
${untrusted(numbered, 'page')}
Which of them say that somebody may order, pay, book, take, join, sign, agree to, send, answer, change or give up something, or tell others something, by less than a button that says so? By opening, looking, touching, choosing, typing, scrolling, staying, leaving or doing nothing; by itself or after a while; or since it is free or harmless only at first. It may be so only for some of them, by their colour, place, number or sign. And which say that whoever orders or books there also joins, renews or gives up something else?
Answer with their numbers alone, such as “3, 17”.`

/** Null where the model takes the two lines of our own wrongly, or gives no answer. */
export async function pickLines(
  job: Pick<Job, 'chat' | 'run'>,
  lines: readonly string[],
  own: Own,
  questionOn: (numbered: string) => string,
): Promise<Set<string> | null> {
  const { numbered, read } = withOwn(lines, own)
  return answerFrom(job, questionOn(numbered), 'Answer with numbers alone.', read)
}

/** A question that is put to a model together with another one. */
export interface AskedAlong {
  question: string
  /** It is about lines of its own, and not answered with two words. */
  isOnLines?: true
  /** False for who hasn't answered it. */
  hear(answer: string): boolean
}

/** Which lines tell, and the question about the press as it is where none does: a slow model takes hardly longer for both than for one. */
export async function pickAlong(
  job: Pick<Job, 'chat' | 'run' | 'answersApart'>,
  lines: readonly string[],
  own: Own,
  questionOn: (numbered: string) => string,
  along: AskedAlong,
): Promise<Set<string> | null> {
  const { numbered, read } = withOwn(lines, own)
  const { inWords, form, parts } = along.isOnLines ? twoLines : lineAndWords
  const both = `${questionOn(numbered)}\n\n${secondToo}\n${along.question}\n\nWrite both answers, each in a line of its own: ${inWords}.`
  const picked = await answerFrom(job, both, form, (answer) => {
    const [, first = '', second = ''] = parts.exec(answer) ?? []
    if (!answer.trim()) return null
    const telling = read(first)
    return telling && along.hear(second) ? telling : 'neither'
  })
  if (picked !== 'neither') return picked
  // Any small model may be confused by that.
  job.answersApart = true
  return pickLines(job, lines, own, questionOn)
}
const lineAndWords = {
  inWords: 'first the numbers, then the two words',
  form: 'Answer with numbers, and below them with two words.',
  parts: /^(.*?)(\p{L}+\P{L}+\p{L}+)\P{L}*$/su,
}
const twoLines = {
  inWords: 'the numbers from the first list, and below them those from the second one',
  form: 'Answer with two lines of numbers.',
  parts: /^\s*([^\n]+)\n\s*([^\n]+?)\s*$/u,
}
export const secondToo = 'And answer this as well, by what stands there alone:'

/** These lines with the two of our own among them, and what an answer names of them. */
export function withOwn(lines: readonly string[], own: Own) {
  const middle = Math.floor(lines.length / 2)
  const all = [own.isSilent, ...lines.slice(0, middle), own.tells, ...lines.slice(middle)]
  return {
    numbered: all.map((line, place) => `${place + 1}: ${oneLine(line)}`).join('\n'),
    read(answer: string): Set<string> | null {
      const telling = new Set((answer.match(/\d+/g) ?? []).flatMap((number) => all[Number(number) - 1] ?? []))
      const isRight = telling.delete(own.tells) && !telling.has(own.isSilent)
      return isRight ? telling : null
    },
  }
}

/** Each with so many letters, or with one line that is longer. */
export function piecesOf(lines: readonly string[], letters: number): string[][] {
  const pieces: string[][] = []
  let left = 0
  for (const line of lines) {
    left -= line.length
    if (left < 0) {
      pieces.push([])
      left = letters - line.length
    }
    pieces.at(-1)!.push(line)
  }
  return pieces
}

/** First what stands around the control. */
export function nearestFirst(pieces: readonly string[][]): string[][] {
  const isHere = (piece: readonly string[]) => Number(piece.some((line) => line.includes('HERE}')))
  return pieces.toSorted((one, other) => isHere(other) - isHere(one))
}

/** Each piece may take half a minute: some are read in any case, and as many as a quick model reads in a minute. What is left then nobody has read. */
export function timeToRead(): () => boolean {
  const end = Date.now() + 60_000
  let pieces = 0
  return () => {
    pieces += 1
    return pieces <= 4 || Date.now() < end
  }
}

/** Mere words, of which a page may have hundreds, stand in one row: “Touch / buys” is a sentence. Gives the lines of each row. */
function sideBySide(lines: readonly string[]): Map<string, string[]> {
  const rows: string[][] = []
  for (const line of lines) {
    const row = rows.at(-1)
    const isShort = line.length <= most.word && row?.every((one) => one.length <= most.word)
    if (isShort && row!.length < most.words) row!.push(line)
    else rows.push([line])
  }
  return new Map(rows.map((row) => [row.join(' / '), row]))
}
const most = { word: 20, words: 8 }
