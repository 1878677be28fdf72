import { placeOfName } from '#files/name-and-size-asked'
import { photosNamed } from '#rules/asks/photos-named'
import { toldTongue } from '#rules/language/languages'
import { isAkin, isMadeOf } from '#rules/language/titles'
import { eachSayingOf, isOneOf, saying, sayingOf, signsOf } from '#wishes/patterns'
import { folded, isFiller, isWordOf, says } from '#wishes/said'
import { areOneThing, papers } from '#wishes/same-things'

/**
 * Which of several files a message names, as people say it: "Mietvertrag.docx", "the Krause invoice", "der Scan", "all but the
 * form". Whoever changes, converts, joins or shrinks files asks here, so that nobody's papers go out with those of somebody else.
 */

export interface Nameable {
  name: string
  type?: string | undefined
  /** Its pages are pictures. */
  isScan?: boolean
}

export interface Named<T> {
  /** In the order in which they are named. None where the message names none of them. */
  files: T[]
  /** One of these is meant, and only the user knows which. */
  unclear?: T[]
  /** "In the contract": it is where something is to happen. */
  isPlace?: boolean
  /** "The invoices", however many there are */
  areAll?: boolean
}

interface Mention<T> {
  start: number
  end: number
  files: readonly T[]
  /** "The invoices" */
  isPlural: boolean
}

/** For one file of many: what only puts them in order chooses none, and "the form" that is to be added is one of them. */
export function filesNamed<T extends Nameable>(files: readonly T[], text: string): Named<T> {
  const mentions = mentionsIn(files, text)
  const isAll = speaksOfAll(text, mentions)
  const isLeftOut = ({ start }: Mention<T>) => without(text.slice(0, start))
  const left = mentions.filter(isLeftOut).flatMap((mention) => mention.files)
  if (left.length > 0 && left.length < files.length) return { files: files.filter((file) => !left.includes(file)) }
  const chosen = inOrder(mentions, text).filter((one) => !isAll || placeOf(one, text) === 0)
  const open = chosen.find((one) => one.files.length > 1 && !one.isPlural)
  if (open) return { files: [], unclear: [...open.files] }
  const isPlace = chosen.some(({ start }) => within(text.slice(0, start)))
  const areAll = chosen.some(({ isPlural }) => isPlural)
  if (chosen.length > 0) return { files: [...new Set(chosen.flatMap((one) => one.files))], isPlace, areAll }
  const { places } = isAll || says(text, 'part') ? { places: [] } : photosNamed(text)
  return { files: places.flatMap((place) => files.at(place > 0 ? place - 1 : place) ?? []) }
}

/** All of them, in the order that the message wants: "the scan first", "häng das Formular an den Scan". */
export function filesInOrder<T extends Nameable>(files: readonly T[], text: string): T[] {
  const mentions = inOrder(mentionsIn(files, text), text).filter((one) => one.files.length === 1)
  const at = (place: number) => mentions.filter((one) => placeOf(one, text) === place).flatMap((one) => one.files)
  const [first, last] = [at(-1), at(1)]
  return [...new Set([...first, ...files.filter((file) => !last.includes(file)), ...last])]
}

const the = sayingOf('theFile')
/** What stands right before a file. Of a letter of many pages, no more than these few words are looked at for each of its words. */
function before(words: string): (lead: string) => boolean {
  const ending = new RegExp(`(?<!\\p{L})(?:${words})\\s*$`, 'iu')
  return (lead) => ending.test(lead.slice(-longestLead))
}
const longestLead = 80
const article = before(the)
const someNew = before(sayingOf('aNew'))
const without = before(`(?:${sayingOf('exceptFile')})(?:\\s+(?:${the}))?`)
const within = before(sayingOf('inThe'))
const aNoun = before('a')

/** "Write a letter about it" wants a new one. In other languages, "a" is "the" or "to". */
const isNew = (lead: string, text: string) => someNew(lead) || (aNoun(lead) && toldTongue(text) === 'en')

const allOfThem = saying('allOfThem', 'giu')
const ofThe = new RegExp(`^\\s*(?:(?:${sayingOf('of')})\\s+)?(?:(?:${the})\\s*)?$`, 'iu')

/** "These three, the scan first", and neither "both the form and the scan" nor "all invoices". */
function speaksOfAll<T>(text: string, mentions: readonly Mention<T>[]): boolean {
  return Array.from(text.matchAll(allOfThem)).some(({ index, 0: { length } }) => {
    const next = mentions.find(({ start }) => start >= index + length)
    const between = text.slice(index + length, next?.start ?? text.length)
    return !next || !ofThe.test(between)
  })
}

/** What stands right behind a file. */
const behind = (name: 'goesFirst' | 'goesLast') =>
  new RegExp(`^\\s*(?:(?:${sayingOf(name)})(?!\\p{L})|${signsOf(name)})`, 'iu')
const [goesFirst, goesLast] = [behind('goesFirst'), behind('goesLast')]
const firstComes = before(`(?:${eachSayingOf('firstComes')})(?:\\s+(?:${the}))?`)

/** Before all others, behind them, or 0 for where it stands. */
function placeOf<T>({ start, end }: Mention<T>, text: string): -1 | 0 | 1 {
  const rest = text.slice(end)
  if (goesFirst.test(rest) || firstComes(text.slice(0, start))) return -1
  return goesLast.test(rest) ? 1 : 0
}

const [appends, toIt, behindIt] = [saying('appends'), saying('toIt'), saying('behindIt')]

/** "Append the form to the scan" puts the scan first. */
function inOrder<T>(mentions: readonly Mention<T>[], text: string): Mention<T>[] {
  const [last, first] = [mentions.at(-1), mentions.at(-2)]
  const between = last && first ? text.slice(first.end, last.start) : ''
  const isTurned = behindIt.test(between) || (toIt.test(between) && appends.test(text.slice(0, first?.start)))
  return isTurned ? [last!, ...mentions.slice(0, -1)] : [...mentions]
}

const isPhoto = isOneOf('photo')
/** "The invoice" is one of them, and "the invoices" are all. */
const isSingular = (word: string) => word === 'folder' || isPhoto(word) || papers.flat().includes(word)

const isPicture = ({ name, type = '' }: Nameable) =>
  type.startsWith('image/') || /\.(?:jpe?g|png|hei[cf]|webp)$/i.test(name)
const kinds: readonly [isSaid: (word: string) => boolean, isOf: (file: Nameable) => boolean][] = [
  [(word) => areOneThing(word, 'scan'), (file) => file.isScan || isPicture(file)],
  [(word) => isPhoto(word.replace(/s$/, '')), isPicture],
]
/** "Into a PDF" says what it becomes, and "the PDF" which one it is. */
const forms: readonly [isSaid: (word: string) => boolean, ending: RegExp][] = [
  [(word) => /^pdfs?$/.test(word), /\.pdf$/i],
  [isOneOf('wordFile'), /\.docx?$/i],
  [isOneOf('sheetFile'), /\.(?:xlsx?|csv)$/i],
  [isOneOf('slides'), /\.pptx?$/i],
]

/** They tell what is to be done. */
const idle = (word: string) =>
  isFiller(word) ||
  isWordOf(word, 'article', 'own', 'it', 'several', 'all', 'join', 'shrink', 'zip', 'convert', 'turn', 'make', 'put') ||
  isWordOf(word, 'take', 'send', 'pass', 'tell', 'within', 'becomes', 'some', 'and')

interface Word {
  text: string
  start: number
  end: number
}

/** Chinese has no blanks, so each pair of signs counts as a word. */
function wordsIn(text: string): Word[] {
  return Array.from(
    text.matchAll(/\p{Script=Han}(?=(\p{Script=Han}))|(?:(?!\p{Script=Han})\p{L})+|\p{N}+/gu),
    (found) => {
      const whole = found[0] + (found[1] ?? '')
      return { text: folded(whole), start: found.index, end: found.index + whole.length }
    },
  )
}

const nameWords = (name: string) =>
  wordsIn(name.replace(/\.\w{1,5}$/, '').replace(/(?<=\p{Ll})(?=\p{Lu})/gu, ' ')).map(({ text }) => text)

function mentionsIn<T extends Nameable>(files: readonly T[], text: string): Mention<T>[] {
  if (files.length === 0) return []
  const found: Mention<T>[] = []
  let rest = text
  // The longest first: "data.txt" is no "a.txt".
  for (const file of files.toSorted((one, other) => other.name.length - one.name.length)) {
    const place = placeOfName(rest, file.name)
    if (place < 0) continue
    const end = place + file.name.length
    found.push({ start: place, end, files: files.filter(({ name }) => name === file.name), isPlural: false })
    rest = rest.slice(0, place) + '·'.repeat(file.name.length) + rest.slice(end)
  }
  const called = files.map((file) => ({ file, words: nameWords(file.name) }))
  let last: Mention<T> | undefined
  for (const { text: word, start, end } of wordsIn(rest)) {
    const isNumber = /^\d/.test(word)
    const lead = rest.slice(0, start)
    const isNamed = article(lead)
    if (isNew(lead, text)) continue
    const isExact = called.some(({ words }) => words.includes(word))
    if (idle(word) && !(isNamed && isExact)) continue
    const isNext = last && /^[\s\p{L}'’_-]{0,12}$/u.test(rest.slice(last.end, start))
    // "Scan 2", and neither "2 files" nor "under 300 kb"
    if (isNumber && word.length !== 4 && !isNext) continue
    const meant = filesCalled(word, called, isNamed)
    if (meant.length === 0) continue
    const both = isNext ? last!.files.filter((file) => meant.includes(file)) : []
    const isPlural = !isExact && !isSingular(word) && /(?:s|n|e|r|i|x)$/.test(word)
    if (both.length > 0) Object.assign(last!, { files: both, end, isPlural: last!.isPlural || isPlural })
    else {
      last = { start, end, files: meant, isPlural }
      found.push(last)
    }
  }
  return found.sort((one, other) => one.start - other.start)
}

function filesCalled<T extends Nameable>(
  word: string,
  called: readonly { file: T; words: readonly string[] }[],
  isNamed: boolean,
): T[] {
  const isNumber = /^\d/.test(word)
  const same = papers.filter((words) => words.some((one) => isAkin(one, word))).flat()
  const likenesses: ((file: T, words: readonly string[]) => boolean)[] = [
    (_, words) => words.includes(word),
    (_, words) => isMadeOf(word, words),
    (_, words) => !isNumber && words.some((one) => isAkin(one, word)),
    (_, words) => words.some((one) => same.some((other) => isAkin(one, other)) || areOneThing(one, word)),
    (file) => kinds.some(([isSaid, isOf]) => isSaid(word) && isOf(file)),
    ({ name }) => isNamed && forms.some(([isSaid, ending]) => isSaid(word) && ending.test(name)),
  ]
  for (const isIt of likenesses) {
    const found = called.filter(({ file, words }) => isIt(file, words)).map(({ file }) => file)
    if (found.length > 0) return found
  }
  return []
}
