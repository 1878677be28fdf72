import { addressSaid } from '#rules/asks/address-said'
import { timesIn } from '#rules/asks/reminder-asks'
import { isForeign, knowOrders, toldTongue } from '#rules/language/languages'
import { orderOfIt, withoutObject } from '#rules/language/object-endings'
import { homeOf } from '#rules/pages/known-sites'
import { listed } from '#rules/phrases'
import { amountsIn } from '#rules/records/amounts'
import { once } from '#rules/worked-out-once'
import { commandsFor } from '#wishes/infinitives'
import { en } from '#wishes/words/en'
import { others } from '#wishes/words/others'

export type WordClass = keyof typeof en
/** Values are found by the readers that know them, whatever the language. */
export type Mark = WordClass | 'time' | 'every' | 'ahead' | 'amount' | 'site' | 'end'

export interface Piece {
  text: string
  start: number
  end: number
  marks: ReadonlySet<Mark>
}

/** A message as its words alone tell it. */
export interface Said {
  text: string
  pieces: readonly Piece[]
  marks: ReadonlySet<Mark>
  /** Which part of it stands in the lists: little of what is written in a language that has none. */
  known: number
}

const han = /\p{Script=Han}/u

/** Small letters without accents, as people type on a phone. */
export const folded = (text: string): string =>
  text.toLowerCase().replaceAll('’', "'").normalize('NFD').replace(/\p{M}/gu, '').normalize('NFC')

type Classes = ReadonlyMap<string, ReadonlySet<Mark>>

/**
 * Thanks are polite words too, who doesn't want something run says no, and "when Ann writes" may be answered by itself. The "lista del súper" is
 * one, though its name hides the word.
 */
const also: Partial<Record<string, readonly Mark[]>> = {
  shopping: ['list'],
  thanks: ['please'],
  unrun: ['no', 'not'],
  leaves: ['no', 'not'],
  writes: ['auto'],
  lasting: ['little', 'when'],
}

const endsAccented = /é$/iu
const asTyped = (word: string) => word.replace(/e$/, 'é')

/** "Apunta q el libro …" */
const isThat = /(?<=^| )que(?= |$)/

type Lists = Partial<Record<WordClass, string>>
/** Each further language is one file. */
const further = import.meta.glob<Record<string, Lists>>(['./words/*.ts', '!./words/{en,others}.ts'], { eager: true })

const codes = ['en', ...Object.keys(further).map((file) => file.slice(-5, -3))]
const languages = [en, ...Object.values(further).flatMap(Object.values<Lists>), others].map((lists: Lists): Classes => {
  const classes = new Map<string, ReadonlySet<Mark>>()
  for (const [name, words] of Object.entries(lists)) {
    // "Dont", "im" and "rappelle moi" are typed as often as "don't", "I'm" and "rappelle-moi".
    const forms = listed(folded(words))
    // "Annulé" is over, and orders nothing as "annule" does: whoever types the accent means it.
    if (words.includes('é'))
      forms.push(...listed(words).flatMap((word) => (endsAccented.test(word) ? asTyped(folded(word)) : [])))
    for (const word of [...forms]) {
      if (word.includes("'")) forms.push(word.replace(/'(?=(?:[tsm]|ve)(?:\s|$))/g, ''))
      if (word.includes('-')) forms.push(word.replaceAll('-', ' '))
      if (isThat.test(word)) forms.push(word.replace(isThat, 'q'))
    }
    // Most words are of one class, and share its marks: a set for each of ten thousand would hold up the page.
    const marks = new Set([name as Mark, ...(also[name] ?? [])])
    for (const word of forms) {
      const known = classes.get(word)
      classes.set(word, known ? new Set([...known, ...marks]) : marks)
    }
  }
  return classes
})

/** Counts the words that stand in the lists of a language, also inside of phrases: "más grande" has "grande". */
function countIn(lists: Lists): (words: readonly string[]) => number {
  const known = once(() => new Set(folded(Object.values(lists).join(' ')).match(/\p{L}+\*?/gu)))
  const isKnown = (word: string) =>
    known().has(word) || Array.from(word).some((_, end) => end > 3 && known().has(`${word.slice(0, end)}*`))
  const formsOf = (word: string) => [word, withoutObject(word), ...commandsFor(word)]
  const isOrdinary = ({ length }: string) => length <= longestWord
  return (words) => words.filter((word) => isOrdinary(word) && formsOf(word).map(folded).some(isKnown)).length
}
/** In letters. A pasted key or picture would hold up the page. */
const longestWord = 40

for (const [code, lists] of Object.entries<Lists>({ en, ...Object.assign({}, ...Object.values(further)) })) {
  knowOrders(code, countIn(lists))
}

/** Each wish looks at the same few parts of a message. */
const lately = new Map<string, Said>()
const mostKept = 200

/** In characters. All of a pasted article would take seconds to read, and its wish stands at one of its ends. */
const longest = 3000
const half = longest / 2

export function said(message: string): Said {
  const text = message.trim()
  const before = lately.get(text)
  if (before) return before
  const found = text.length > longest ? readEnds(text) : readWords(text)
  if (lately.size >= mostKept) lately.clear()
  lately.set(text, found)
  return found
}

function readEnds(text: string): Said {
  // A word that was cut would be another one.
  const first = readWords(text.slice(0, half).replace(/\S{1,40}$/, ''))
  const last = readWords(text.slice(-half).replace(/^\S{1,40}/, ''))
  const left = text.length - last.text.length
  const moved = last.pieces.map((piece) => ({ ...piece, start: piece.start + left, end: piece.end + left }))
  return {
    text,
    pieces: [...first.pieces, ...moved],
    known: (first.known + last.known) / 2,
    marks: new Set([...first.marks, ...last.marks]),
  }
}

const accented = /[à-öø-ÿ]/i

/** In the language that knows most of it: "a" leads to a list in Spanish, and to anything in English. */
function readWords(text: string): Said {
  const plain = folded(text).length === text.length ? folded(text) : text.toLowerCase()
  const values = valuesIn(text)
  const isValue = new Set(values)
  // "Résume" is no English "resume".
  const [english, ...more] = languages
  // Spanish knows each word of “Apaga a lista de compras”, too, and the first one stays.
  const own = more[codes.indexOf(toldTongue(text) ?? 'en') - 1]
  const told = own ? [own, ...more.filter((one) => one !== own)] : more
  const lists = accented.test(text) ? [...told, english!] : [english!, ...told]
  const ways = (isForeign(text) ? languages.slice(-1) : lists).map((classes) => piecesIn(text, plain, values, classes))
  const words = (pieces: readonly Piece[]) =>
    pieces.reduce((count, { text }) => count + (text.match(/\p{Script=Han}|[^\s\p{Script=Han}]+/gu)?.length ?? 0), 0)
  const known = (pieces: readonly Piece[]) =>
    words(pieces.filter((piece) => piece.marks.size > 0 && !isValue.has(piece)))
  const isBetter = (way: readonly Piece[], best: readonly Piece[]) => {
    const [here, there] = [way, best].map((pieces) => {
      // Tips and recipes are what things are called, in whatever language they are spoken of.
      const telling = pieces.filter(({ marks }) => marks.size > (marks.has('writing') ? 1 : 0))
      // Of "Wetter in New York" English knows two words as well, but shorter ones.
      return [known(telling), telling.reduce((count, { text }) => count + text.length, 0), known(pieces)]
    })
    const at = here!.findIndex((count, place) => count !== there![place])
    return at >= 0 && here![at]! > there![at]!
  }
  // "Remind me um 6 Uhr Insulin zu checken" is an order in the one language about a thing in the other.
  const ordering = ways.filter((way) => way.some((piece) => is(piece, 'remind') && piece.text.includes(' ')))
  const pieces = ordering.length === 1 ? ordering[0]! : ways.reduce((best, way) => (isBetter(way, best) ? way : best))
  const all = words(pieces.filter((piece) => !isValue.has(piece) && !piece.marks.has('end')))
  return {
    text,
    pieces,
    known: known(pieces) / Math.max(1, all),
    marks: new Set(pieces.flatMap((piece) => [...piece.marks])),
  }
}

/** Whether a piece is of one of these classes. */
export function is(piece: Piece | undefined, ...marks: readonly Mark[]): boolean {
  return marks.some((mark) => piece?.marks.has(mark))
}

/** "The recipe" is there, and "a recipe" isn't. */
export const isThe = (piece: Piece | undefined): boolean => is(piece, 'article') && !is(piece, 'some')

/** With what a text begins, behind "Hello" and "please". */
export function firstOf(pieces: readonly Piece[], ...idle: readonly Mark[]): Piece | undefined {
  return pieces.find((piece) => !is(piece, 'please', 'end', ...idle))
}

/** Whether one of these stands in a text. */
export function says(text: string, ...marks: readonly Mark[]): boolean {
  const { marks: there } = said(text)
  return marks.some((mark) => there.has(mark))
}

/** The words of a part, as the whole tells them: "die" is an article in German alone. None where it isn't there. */
export function saidWithin(part: string, whole: string): readonly Piece[] {
  const at = whole.indexOf(part)
  return at < 0 ? [] : said(whole).pieces.filter(({ start, end }) => start >= at && end <= at + part.length)
}

function piecesIn(text: string, plain: string, values: readonly Piece[], classes: Classes): Piece[] {
  const pieces: Piece[] = []
  let next = 0
  for (let at = 0; at < plain.length; ) {
    while (values[next] && values[next]!.start < at) next += 1
    const value = values[next]
    if (value?.start === at) {
      pieces.push(value)
      at = value.end
      continue
    }
    const rest = plain.slice(at)
    const blank = /^[\s"“”„«»()¿¡]+/u.exec(rest)
    if (blank) {
      at += blank[0].length
      continue
    }
    // "Got all but the beer :(" ends there, and is no heading.
    const [face = ''] = smiley.exec(rest) ?? []
    if (face) {
      pieces.push(pieceOf(text, at + 1, at + face.length, ['end']))
      at += face.length
      continue
    }
    const stop = /^(?:[.!?。！？;；:：]+|[,，、]|[-–—](?=\s))/u.exec(rest)
    if (stop) {
      pieces.push(pieceOf(text, at, at + stop[0].length, ['end']))
      at += stop[0].length
      continue
    }
    const within = rest.slice(0, value && value.start - at)
    const found = phraseAt(within, classes) ?? { length: wordAt(within, classes), key: '' }
    const asked = isAskedFor(pieces) ? commandAt(within, meIn(pieces), classes) : null
    if (asked && asked.length >= found.length) {
      const marks = [
        ...marksOf(asked.key, classes),
        ...(asked.length === found.length ? marksOf(found.key, classes) : []),
      ]
      pieces.push(pieceOf(text, at, at + asked.length, marks))
      at += asked.length
      continue
    }
    const isAccented = endsAccented.test(text.slice(at, at + found.length)) && !found.key.endsWith('*')
    pieces.push(pieceOf(text, at, at + found.length, marksOf(isAccented ? asTyped(found.key) : found.key, classes)))
    at += found.length
  }
  return pieces
}

const smiley = /^[:;]-?[()DP|/](?![\p{L}\p{N}/])/u

/** "Can you", and nothing behind it but "please" and "me". */
const isAskedFor = (pieces: readonly Piece[]): boolean =>
  is(
    pieces.findLast((piece) => is(piece, 'could') || !is(piece, 'little', 'please')),
    'could',
  )

/** "Me puedes", "mi puoi" */
const meIn = (pieces: readonly Piece[]): string =>
  /(?<!\p{L})m[ei](?!\p{L})/iu.exec(
    pieces
      .slice(-2)
      .map(({ text }) => text)
      .join(' '),
  )?.[0] ?? ''

/**
 * The phrase that would begin here if it were ordered outright: "poner una alarma" is "pon una alarma" behind "puedes". "Me puedes recordar" is
 * "recuérdame", which reminds, and not "recuerda", which keeps something.
 */
function commandAt(rest: string, me: string, classes: Classes): { length: number; key: string } | null {
  const [word = ''] = /^\p{L}+/u.exec(rest) ?? []
  const commands = commandsFor(word)
  for (const command of [...(me ? commands.map((one) => one + me.toLowerCase()) : []), ...commands]) {
    const found = phraseAt(command + rest.slice(word.length), classes)
    const marks = found && classes.get(found.key)
    // "Nadar" is no “nada”, and "ponme" alone begs for anything.
    if (!found || found.length < command.length || marks?.has('not') || marks?.has('please')) continue
    return { ...found, length: found.length - command.length + word.length }
  }
  return null
}

/** Of the phrase itself, and of its beginning. */
function marksOf(key: string, classes: Classes): Mark[] {
  const stem = key.includes('*') || key.includes(' ') ? '' : stemOf(key, classes)
  return [key, stem].flatMap((one) => [...(classes.get(one) ?? [])])
}

/** "Einkaufsliste" is a list, and "Wetterbericht" speaks of the weather. */
function stemOf(word: string, classes: Classes): string {
  for (let start = 1; start <= word.length - 4; start += 1) {
    if (classes.has(`*${word.slice(start)}`)) return `*${word.slice(start)}`
  }
  for (let length = word.length; length >= 3; length -= 1) {
    if (classes.has(`${word.slice(0, length)}*`)) return `${word.slice(0, length)}*`
  }
  return ''
}

const pieceOf = (text: string, start: number, end: number, marks: readonly Mark[]): Piece => ({
  text: text.slice(start, end),
  start,
  end,
  marks: new Set(marks),
})

/** Its dot ends no sentence. */
const fileName =
  /^[\w./-]*\w\.(?:[cm]?[jt]sx?|json|html?|css|md|txt|pdf|docx?|xlsx?|pptx?|csv|zip|png|jpe?g|gif|webp|svg|mp[34]|wav|py|rb|go|rs|java|php|sh|sql|xml|ya?ml|toml)(?![\w/-])/i

const ago =
  /(?<!\p{L})il y a(?= (?:longtemps|(?:(?:environ|à peine) )?(?:\d+|\p{L}+) (?:minutes?|heures?|jours?|semaines?|mois|ans?|années?))(?!\p{L}))/giu

function valuesIn(text: string): Piece[] {
  const found: Piece[] = []
  const add = (start: number, end: number, ...marks: readonly Mark[]) => {
    if (!found.some((one) => start < one.end && one.start < end)) found.push(pieceOf(text, start, end, marks))
  }
  for (const { 0: mailbox, index } of text.matchAll(/(?<![\w.+-])[\w.+-]+@[\w-]+(?:\.[\w-]+)+/g))
    add(index, index + mailbox.length)
  for (const { 0: word, index } of text.matchAll(/https?:\/\/[^\s，。]+|[^\s，。：、\p{Script=Han}]+/gu)) {
    const address = addressSaid(word)
    if (address) add(text.indexOf(address, index), text.indexOf(address, index) + address.length, 'site')
    else if (fileName.test(word)) add(index, index + fileName.exec(word)![0].length, 'stored')
    else if (word.length > 2) {
      const bare = folded(word.replace(/[.,!?]+$/, ''))
      if (homeOf(bare) && !languages.some((classes) => classes.has(bare))) add(index, index + bare.length, 'site')
    }
  }
  // "Il y a deux jours" tells when, and "il y a des places" what is there.
  for (const { index } of text.matchAll(ago)) add(index, index + 'il y a'.length, 'past')
  for (const { start, end, said } of timesIn(text)) {
    const repeats = said.every || said.everyMinutes
    // Somebody may want to be told then. "On Friday" is said of much else.
    const isHour = said.clock || said.fromNow
    const more: readonly Mark[] = (said.plusDays ?? 0) < 0 ? ['when', 'past', 'beyond'] : isHour ? ['ahead'] : []
    add(start, end, 'time', ...(repeats ? (['every'] as const) : []), ...more)
  }
  for (const { start, end } of amountsIn(text)) {
    // "A mi lista" counts no miles.
    if (/\d|\p{L}{3}/u.test(text.slice(start, end))) add(start, end, 'amount')
  }
  return found.sort((one, other) => one.start - other.start)
}

function wordAt(rest: string, classes: Classes): number {
  if (han.test(rest[0]!)) {
    let length = 1
    while (length < rest.length && han.test(rest[length]!) && !phraseAt(rest.slice(length), classes)) length += 1
    return length
  }
  return /^[^\s.,!?;:，。！？；：、"“”()\p{Script=Han}]+/u.exec(rest)?.[0].length ?? 1
}

const mostWords = 8
const mostSigns = 8

/** The longest phrase of the lists that begins here. */
function phraseAt(rest: string, classes: Classes): { length: number; key: string } | null {
  if (han.test(rest[0]!)) {
    for (let length = Math.min(mostSigns, rest.length); length > 0; length -= 1) {
      if (classes.has(rest.slice(0, length))) return { length, key: rest.slice(0, length) }
    }
    return null
  }
  const [run = ''] = /^[^.,!?;:，。、！？；："“”()]{1,80}/u.exec(rest) ?? []
  const words = Array.from(run.matchAll(/\S+/g)).slice(0, mostWords)
  const ends = words.flatMap(({ index, 0: word }) => {
    // "Une image d'un port": what stands before the next noun may be written in one with it.
    const [elided = ''] = /^(?:[ldjmtscn]|qu)'(?=\p{L})/u.exec(word) ?? []
    return [...(elided ? [index + elided.length] : []), index + word.length]
  })
  for (const length of ends.toReversed()) {
    const key = rest.slice(0, length).replace(/\s+/g, ' ')
    if (classes.has(key) && !endsInArticle(key, rest.slice(length), classes)) return { length, key }
  }
  const first = words[0]?.[0].length ?? 0
  const key = orderedOfIt(rest.slice(0, first), classes) || stemOf(rest.slice(0, first), classes)
  return key ? { length: first, key } : null
}

/** "Svuotala" empties what is there. */
function orderedOfIt(word: string, classes: Classes): string {
  const verb = orderOfIt(word)
  return classes.get(verb)?.has('wipe') || classes.get(verb)?.has('take') ? verb : ''
}

/** "Note le code" keeps a code, and "note le pour demain" is a "note-le" that was typed in a hurry. */
function endsInArticle(key: string, behind: string, classes: Classes): boolean {
  const [, next = ''] = (/^[a-z]+ l(?:e|a|es)$/.test(key) && /^\s+(\p{L}+)/u.exec(behind)) || []
  return next !== '' && classes.get(next)?.has('little') !== true
}

/** Whether a word alone is of one of these classes, in any of the languages. */
export function isWordOf(word: string, ...marks: readonly Mark[]): boolean {
  const form = folded(word)
  return languages.some((classes) => marks.some((mark) => classes.get(form)?.has(mark)))
}

/** Whether a word says nothing of what a question is about. */
export const isFiller = (word: string): boolean => isWordOf(word, 'little', 'asks', 'please', 'when', 'show')
