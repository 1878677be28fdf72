import { isEndedElse, kinds, tellingWords } from '#memory/find-record'
import { isAkin, isInflected } from '#rules/language/titles'
import { wordsOf103 } from '#rules/language/words'
import { remembered } from '#rules/worked-out-once'
import { folded, isFiller, isWordOf, type Mark, said } from '#wishes/said'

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
  /^(?:of|for|about|von|vom|zum|furs?|uber|des|del|de|d|du|di|dell[aeo]?|de[gl]li|dei|do|da|dos|das|pour|para|per|sobre)$/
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
