import { inLatin } from '#rules/language/in-latin'
import { isForeign } from '#rules/language/languages'
import { isAkin, isInflected, isMadeOf, isMostlySame, isPartOf } from '#rules/language/titles'
import { holdsWords, searchForm, searchWords, wordsOf103 } from '#rules/language/words'
import { remembered } from '#rules/remembered'
import { folded, isFiller, isWordOf, type Mark, said } from '#wishes/said'

/**
 * What somebody means by a name, among whatever has titles: notes and goals as well as reminders, apps or files. Whoever gets several
 * asks which one, and whoever gets none says so: a guess would change the wrong one.
 */

interface Titled {
  id: string
  title: string
}

type Likeness<T> = (record: T) => boolean

/**
 * What is called like that, by the closest likeness: the id, the whole title, the title but for "my" and "the" and the word for what
 * it is ("the boiler note"), its beginning, then all words of the name, and last a title that stands within it. It tells whether there
 * is one already, too: none is found that only may be meant.
 */
export function findRecords<T extends Titled>(records: readonly T[], name: string): T[] {
  const { isIt, begins, isSame, holdsAll, isWithin } = likenessesOf(name)
  return closest(records, [...isIt, begins, isSame, holdsAll, isWithin])
}

function likenessesOf(name: string) {
  const wanted = name.trim()
  const plain = wanted.toLowerCase()
  const words = searchWords(wanted)
  const bare = withoutArticle(wanted)
  const titleOf = ({ title }: Titled) => title.trim().toLowerCase()
  return {
    isIt: [({ id }: Titled) => id === wanted, (one: Titled) => plain !== '' && titleOf(one) === plain],
    begins: (one: Titled) => plain !== '' && titleOf(one).startsWith(plain),
    isSame: ({ title }: Titled) => isSameName(withoutArticle(title), bare),
    holdsAll: ({ title }: Titled) => holdsWords(searchForm(title), words),
    isWithin: ({ title }: Titled) => holdsWords(searchForm(wanted), searchWords(title)),
  }
}

/**
 * For what has to be there, since it is to be shown, changed or deleted: also as people say it. "The runner app" is "App that tells
 * runners when it rains", "die Boilernotiz" speaks of the boiler, and "the visa application" is "My visa application". `textOf` gives what
 * else may name it.
 */
export function findMeant<T extends Titled>(
  records: readonly T[],
  name: string,
  textOf: (record: T) => string = () => '',
): T[] {
  const { isIt, begins, isSame, holdsAll, isWithin } = likenessesOf(name)
  const words = tellingWords(name)
  // Each likeness looks at all titles again.
  const wordsOf = remembered(tellingWords, records.length)
  const holds = (there: readonly string[], sought: readonly string[], isOne: Alike) =>
    sought.length > 0 && sought.every((word) => there.some((one) => isOne(one, word)))
  const isTitled =
    (isOne: Alike): Likeness<T> =>
    ({ title }) =>
      holds(wordsOf(title), words, isOne)
  // Which of the words say that it is a note nobody knows in every language.
  const isOtherTongue = isForeign(name) || otherLetters.test(name)
  return closest(records, [
    ...isIt,
    isSame,
    // Ana is no Anabela, as long as there is an Ana.
    isTitled(isEqual),
    // "Swahili" may be the goal to learn it as well as the note "Swahili words".
    (one) => begins(one) || holdsAll(one),
    isWithin,
    (one) => words.some((word) => isMadeOf(word, wordsOf(one.title))) && isTitled(isAkin)(one),
    // "Plombier" is the plumber, and a "plomb" only where there is none.
    isTitled((there, word) => isInflected(there, word) || isEndedElse(there, word)),
    isTitled(isSaidOf),
    isTitled(isLike),
    ({ title }) => holds(words, wordsOf(title), isAkin),
    (record) => {
      const text = `${record.title} ${textOf(record)}`
      // Long notes are many words, and few of them hold one that is sought.
      return holds(wordsOf103(inLatin(folded(text))), words, isLike) && holds(tellingWords(text), words, isLike)
    },
    ({ title }) =>
      isOtherTongue && wordsOf(title).some((one) => words.some((word) => isEqual(one, word) || isEndedElse(one, word))),
  ])
}

const otherLetters = /[^\p{Script=Latin}\p{Script=Han}\P{L}]/u

type Alike = (one: string, other: string) => boolean
const isEqual: Alike = (one, other) => one === other
/** "Bank" is said of the "Bankberatung". */
const isSaidOf: Alike = (there, word) =>
  isInflected(there, word) || (there.length > word.length && isPartOf(there, word))
/** "Wasserski" says more than "Wasser", and is something else. */
const isLike: Alike = (there, word) => isSaidOf(there, word) || (isMostlySame(there, word) && !isPartOf(there, word))

const small = /(?:chen|lein|z?inh[oa]|c?it[oa]|ill[oa]|ett[oa])s?$/u
const stemOf = (word: string) => word.replace(small, '')

/** "Gatito" is said of a "gato", "Spielchen" of a "Spiel", "ricette" of a "ricetta" and "пиццу" of a "пицца". */
function isEndedElse(one: string, other: string): boolean {
  const ends = one.slice(-1) + other.slice(-1)
  const isOtherEnd = one.length > 3 && one.slice(0, -1) === other.slice(0, -1) && pairs.test(ends)
  return isOtherEnd || isLittle(one, other) || isLittle(other, one)
}
const pairs = /^(?:ae|ea|oi|io|ei|ie|au|ua|ay|ya)$/

function isLittle(word: string, whole: string): boolean {
  const stem = stemOf(word)
  const rest = whole.slice(stem.length)
  const end = word.replace(/s$/, '').slice(-1)
  return stem !== word && stem.length >= 3 && whole.startsWith(stem) && ['', end, 'e'].includes(rest.replace(/s$/, ''))
}

/** "Packing" is the packing list, and "Christmas" is none for the Christmas dinner. */
export const isCalledLike = (title: string, name: string): boolean =>
  isSameName(tellingWords(title), tellingWords(name))

function closest<T extends Titled>(records: readonly T[], likenesses: readonly Likeness<T>[]): T[] {
  for (const isAlike of likenesses) {
    const found = records.filter(isAlike)
    if (found.length > 0) return found
  }
  return []
}

const kinds = ['goal', 'task', 'notes', 'idea', 'meeting', 'list'] as const

const withoutArticle = (name: string) =>
  wordsOf103(folded(name)).filter((word) => !isWordOf(word, 'article', 'own', ...kinds))

/** Nor with "about", "was" and "here", nor with what only says that there is a thing: "the vet thing", "die Zahnarztsache". */
function tellingWords(name: string): string[] {
  const words = wordsOf103(folded(name)).filter((word) => word.length > 1 && !isFiller(word) && !isWordOf(word, 'own'))
  const telling = words.filter((word) => !isKind(word) && !vague.test(word))
  return (telling.length > 0 ? telling : words).map((word) => inLatin(word.replace(ofKind, '')))
}

const vague =
  /^(?:things?|dings?|sachen?|cosas?|choses?|trucs?|machin|roba|coisas?|others?|ander\p{L}{1,2}|otr[oa]s?|autres?|altr[aoei]|outr[oa]s?)$/u
const ofKind = /(?<=\p{L}{4})s?(?:notiz|zettel|termin|erinnerung|aufgabe|dings|sache)(?:en|s|e|n)?$/u

/** A "notita" is a little note. */
const isKind = (word: string) =>
  isWordOf(word, ...kinds) ||
  (small.test(word) && ['', 'a', 'o', 'e'].some((end) => isWordOf(stemOf(word) + end, ...kinds)))

const isSameName = (one: readonly string[], other: readonly string[]) =>
  other.length > 0 && one.length === other.length && other.every((word) => one.includes(word))

/** How a sentence speaks of something that has a title. */
export interface Mention {
  /** What it says of the title. */
  words: string[]
  /** How closely: "courses" is more of "Courses de la semaine" than of "Course à pied". */
  weight: number
  /** "In the quiz": that is where something is to be. */
  isPlace: boolean
  /** "The counter of glasses" is none of steps, and the "water counter" hardly. */
  isOfOther?: { word: string; isSure: boolean }
}

/**
 * "In the egg timer, soft must be 5 minutes" speaks of "Little egg timer for breakfast": what only describes a thing may be left out,
 * the thing itself may not. "Add a timer" speaks of a new one.
 */
export function mentionOf(title: string, sentence: string): Mention | null {
  const telling = wordsOf103(folded(title)).filter((word) => !isLink(word) && !general.has(word))
  const thing = thingIn(title)
  const words = wordsSaid(sentence)
  const heard = telling.filter((word) => words.some((one) => isSaidFor(one.word, word)))
  const ways = words.flatMap(({ word }, at) => {
    const isNamed =
      isSaidFor(word, thing) || (general.has(words[at + 1]?.word ?? '') && telling.some((one) => isAkin(word, one)))
    const way = isNamed && leadTo(words, at)
    return way ? [{ way, at }] : []
  })
  const [first] = ways
  if (!thing || !first) return null
  const all = heard.length > 0 ? heard : [thing]
  const isExact = (name: string) => words.some(({ word }) => word === name)
  const other = all.length === 1 && telling.length > 1 ? ofWhat(words, first.at) : undefined
  return {
    words: all,
    weight: all.filter(isExact).length + all.length * 10,
    isPlace: ways.some(({ way }) => way === 'place'),
    ...(other && { isOfOther: other }),
  }
}

/** One sentence is held against the titles of all apps. */
const wordsSaid = remembered(
  (sentence): readonly SaidWord[] =>
    said(sentence).pieces.flatMap(({ text, marks }) =>
      wordsOf103(folded(text))
        // "Das Vokabeldings" is the thing for them.
        .flatMap((word) => ofGeneral.exec(word)?.slice(1) ?? word)
        .map((word) => ({ word, marks })),
    ),
  20,
)

const ofGeneral = /^(\p{L}{4,}?)s?(dings|app|spiel|programm|seite|projekt)$/u
const genitive =
  /^(?:of|for|about|von|vom|fur|uber|des|del|de|d|du|di|dell[aeo]?|de[gl]li|dei|do|da|dos|das|pour|para|per|sobre)$/
const definite = /^(?:the|my|la|las|los|le|les|el|il|lo|i|gli|l|den|die|das|der|mi|mis|mon|ma|mes)$/

/** What a sentence says of a thing to tell it from others: "glasses", in "the counter of the glasses". */
function ofWhat(words: readonly SaidWord[], at: number): Mention['isOfOther'] {
  const isName = ({ word, marks }: SaidWord) =>
    word.length > 2 && !isFiller(word) && !general.has(word) && !marks.has('time') && !marks.has('end')
  const behind = genitive.test(words[at + 1]?.word ?? '') ? words.slice(at + 2, at + 4) : []
  const next = behind.find(({ word }) => !definite.test(word))
  if (next && isName(next)) return { word: next.word, isSure: true }
  const before = words[at - 1]
  const isPlain = before && (before.marks.size === 0 || before.marks.has('chore'))
  return isPlain && isName(before) ? { word: before.word, isSure: false } : undefined
}

/** They say that it is an app or a thing, and not which. */
const general = new Set(
  `app apps application website site page web program programme tool game bot project thing one anwendung seite webseite programm spiel projekt
  ding dings aplicacion pagina sitio programa juego proyecto cosa appli jeu projet truc applicazione programma gioco progetto sito aplicativo jogo
  projeto coisa`.split(/\s+/),
)

/** Where a sentence doesn't speak of the thing itself: "Das Quiz" is "Quiz Hauptstädte", and "my Rome list" is "Packing for Rome". */
export const partMentioned = (title: string, sentence: string): boolean =>
  tellingWords(title).some((word) => word.length >= shortest && mentionOf(word, sentence) !== null)

export const isGeneral = (word: string): boolean => general.has(word)

/** The last word before "for breakfast" and "about rivers". */
function thingIn(title: string): string {
  const words = wordsOf103(folded(title)).filter((word) => !general.has(word))
  const from = words.findIndex((word) => !isLink(word))
  const length = words.slice(from).findIndex(isLink)
  return words.slice(from, length < 0 ? undefined : from + length).at(-1) ?? ''
}

/** A "list" is more than what lists something. */
const isLink = (word: string) => (isFiller(word) || isWordOf(word, 'own')) && !isWordOf(word, ...kinds)

interface SaidWord {
  word: string
  marks: ReadonlySet<Mark>
}

/** What stands before a name: "in the", "the" and "my", or nothing. Null where it is a new thing: "a". */
function leadTo(words: readonly SaidWord[], at: number): 'place' | 'name' | null {
  // "In the app for the groceries"
  const link = definite.test(words[at - 1]?.word ?? '') ? at - 2 : at - 1
  if (genitive.test(words[link]?.word ?? '') && general.has(words[link - 1]?.word ?? '')) return leadTo(words, link - 1)
  let isKnown = false
  for (const { word, marks } of words.slice(Math.max(0, at - 4), at).toReversed()) {
    if (places.test(word) || marks.has('onto')) return 'place'
    if (isKnown) return 'name'
    if (marks.has('some')) return null
    if (marks.has('article') || marks.has('own')) isKnown = true
    else if (isFiller(word)) return 'name'
  }
  return 'name'
}
const places = /^(?:i[nm]|ins|zu[mr]?|beim?|en|dans|aux?|nell?[ao]?|all?[ao]|n[oa]|to)$/

const shortest = 4
/** "Quizzes" and "das Hauptstadtquiz" for "quiz". Chinese puts no blanks between its words. */
function isSaidFor(word: string, name: string): boolean {
  const [short, long] = word.length <= name.length ? [word, name] : [name, word]
  const isPart = /\p{Script=Han}/u.test(name) ? word.includes(name) : short.length >= shortest && long.endsWith(short)
  return isInflected(word, name) || (name !== '' && (isPart || isEndedElse(word, name)))
}
