import { distance } from 'fastest-levenshtein'
import { otherNamesOf } from '#memory/facts/also-called'
import { inLatin } from '#rules/language/in-latin'
import { isForeign } from '#rules/language/languages'
import { isAkin, isInflected, isMadeOf, isMostlySame, isPartOf } from '#rules/language/titles'
import { unspacedLetter } from '#rules/language/without-blanks'
import { holdsWords, searchForm, searchWords, wordsOf103 } from '#rules/language/words'
import { ungrouped } from '#rules/text'
import { remembered } from '#rules/worked-out-once'
import { folded, isFiller, isWordOf } from '#wishes/said'
import { areOneThing } from '#wishes/same-things'
import type { Found, Unmet } from '#wishes/wish'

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
 * else may name it: what it says, its calendar, who is there. Several where the name doesn't decide, and none where it only resembles
 * something: `findNear` has that, to be asked about.
 */
export function findMeant<T extends Titled>(records: readonly T[], name: string, textOf: TextOf<T> = () => ''): T[] {
  const { isIt, isSame } = likenessesOf(name)
  const exact = closest(records, [...isIt, isSame])
  if (exact.length > 0 || records.length === 0) return exact
  const found = findSaid(records, name, textOf)
  // "The plumber" may be remembered to be Dave.
  const others = otherNamesOf(name).map((other) => findSaid(records, other, textOf))
  const known = others.find(({ length }) => length > 0) ?? []
  return begunSo(known.length > 0 ? [...new Set([...found, ...known])] : found, name)
}

/** "Biscuit to the vet" is “Biscuit to the vet at 9:20, bring a sample”, and not “Get a sample from Biscuit for the vet”: models cut long titles short. */
function begunSo<T extends Titled>(found: T[], name: string): T[] {
  const begin = searchForm(name.trim())
  const isSo = ({ title }: T) =>
    searchForm(title).startsWith(begin) && !/^[\p{L}\p{N}]/u.test(searchForm(title).slice(begin.length))
  const those = begin.split(/\s+/).length >= leastBegun ? found.filter(isSo) : []
  return those.length > 0 ? those : found
}
/** "The dentist" begins the title of whatever has to do with one. */
const leastBegun = 3

/**
 * Whether the words alone tell which one is meant: it is called so, or its title has all that the name says and no other is like that.
 * Where they don't, `askWhichIsMeant` has a model read the message.
 */
export function isPlainlyMeant<T extends Titled>(found: readonly T[], records: readonly T[], name: string): boolean {
  const [one, ...others] = found
  if (!one || others.some(({ title }) => title !== one.title)) return false
  const { isIt, isSame } = likenessesOf(name)
  if ([...isIt, isSame].some((isAlike) => isAlike(one))) return true
  const words = tellingWords(name)
  const isLikeIt = ({ title }: Titled) => title !== one.title && holds(tellingWords(title), words, isNear)
  return holds(tellingWords(one.title), words, isForm) && !records.some(isLikeIt)
}

/** For an order that names one of these: nothing where the name tells which, else what a model is to choose from. */
export function unmetAmong(name: string, there: Unmet['there'], meant: (title: string) => Found): Unmet | null {
  const records = there.map(({ title }) => ({ id: title, title }))
  const isPlain = !name.trim() || there.length === 0 || isPlainlyMeant(findMeant(records, name), records, name)
  return isPlain ? null : { names: [name], there, meant: ([title = name]) => meant(title) }
}

type TextOf<T> = (record: T) => string

function findSaid<T extends Titled>(records: readonly T[], name: string, textOf: TextOf<T>): T[] {
  const words = tellingWords(name)
  const found = closestTo(records, name, words, textOf)
  // "Gran's recipe" may be called "Gran's apple cake".
  const fewer = words.filter((word) => !describing.test(word))
  const isLess = found.length === 0 && fewer.length > 0 && fewer.length < words.length
  return asSpelled(isLess ? closestTo(records, name, fewer, textOf) : found, name)
}

function closestTo<T extends Titled>(
  records: readonly T[],
  name: string,
  words: readonly string[],
  textOf: TextOf<T>,
): T[] {
  // "La compra" is called by nothing else, and then "Compra casa" has that word too. Each likeness looks at all titles again.
  const wordsOf = remembered(words.every(isKind) ? allWords : tellingWords, records.length)
  const isTitled =
    (isOne: Alike): Likeness<T> =>
    ({ title }) =>
      holds(wordsOf(title), words, isOne)
  const isTold =
    (isOne: Alike): Likeness<T> =>
    (record) => {
      const text = textOf(record)
      const plain = text && inLatin(folded(text))
      // Long notes are many words, and few of them hold one that is sought.
      if (!text || !words.some((word) => plain.includes(word.slice(0, 3)))) return false
      return holds([...wordsOf(record.title), ...tellingWords(text)], words, isOne)
    }
  const isWithin: Likeness<T> = ({ title }) => holds(words, wordsOf(title), isLike)
  // Paula is no Pablo who was mistyped, as long as there is a Paula.
  const isThere = remembered((word: string) => records.some(({ title }) => wordsOf(title).includes(word)), words.length)
  const isAlike: Alike = (there, word) => (isThere(word) ? isSaidOf(there, word) : isLike(there, word))
  const { holdsAll } = likenessesOf(name)
  // Which of the words say that it is a note nobody knows in every language.
  const isOtherTongue = isForeign(name) || otherLetters.test(name)
  const whole = closest(records, [
    // Ana is no Anabela, as long as there is an Ana.
    isTitled(isEqual),
    ({ title }) => holds([...wordsOf(title), ...joined(wordsOf(title))], words, isEqual),
    (one) => unspacedLetter.test(name) && holdsAll(one),
    (one) => words.some((word) => isMadeOf(word, wordsOf(one.title))) && isTitled(isAkin)(one),
    isTitled(isForm),
    isTitled(isForThing),
    // "Work" is the calendar of that name as well as a "workout".
    (one) => isTitled(isSaidOf)(one) || isTold(isForm)(one),
    isTitled(isAlike),
  ])
  if (whole.length > 0) return whole
  const within = records.filter(isWithin)
  if (within.length > 0) return [...within, ...rivalsOf(within, records, words, textOf)]
  return closest(records, [
    isTold(isLike),
    ({ title }) =>
      isOtherTongue && wordsOf(title).some((one) => words.some((word) => isEqual(one, word) || isEndedElse(one, word))),
  ])
}

/** "The dentist's invoice" is neither plainly "Dentist" nor "Invoice of the garage": each has a word of it that the other lacks. */
function rivalsOf<T extends Titled>(
  found: readonly T[],
  records: readonly T[],
  words: readonly string[],
  textOf: TextOf<T>,
): T[] {
  // "Call the accountant" has no word of "Call the bank" that tells which.
  const left = words.filter(
    (word) => !isWordOf(word, 'chore') && !found.some(({ title }) => holds(tellingWords(title), [word], isLike)),
  )
  const hasRest = (one: T) => left.some((word) => holds(tellingWords(`${one.title} ${textOf(one)}`), [word], isForm))
  return left.length > 0 ? records.filter((one) => !found.includes(one) && hasRest(one)) : []
}

const mostNear = 5

/** What to ask about where a name fits nothing: whatever is like it, or else all that there is, where that is little. */
export function findNearOrAny<T extends Titled>(records: readonly T[], name: string, textOf?: TextOf<T>): T[] {
  const near = findNear(records, name, textOf)
  return near.length > 0 || records.length > mostNear ? near : [...records]
}

/** What shares a telling word with a name that fits nothing. "The gift ideas for dad" may be "Dad's birthday". */
export function findNear<T extends Titled>(records: readonly T[], name: string, textOf: TextOf<T> = () => ''): T[] {
  const names = [name, ...otherNamesOf(name)].map(tellingWords)
  const told = records.map((record) => ({ record, there: tellingWords(`${record.title} ${textOf(record)}`) }))
  const near = (isOne: Alike) => {
    const sharedWith = (there: readonly string[]) =>
      Math.max(...names.map((words) => words.filter((word) => holds(there, [word], isOne)).length))
    const counted = told
      .map(({ record, there }) => ({ record, count: sharedWith(there) }))
      .filter(({ count }) => count > 0)
    return asSpelled(
      counted.sort((one, other) => other.count - one.count).map(({ record }) => record),
      name,
    )
  }
  const found = near(isSaidOf)
  return (found.length > 0 ? found : near(isNear)).slice(0, mostNear)
}

/** "Kuchen" is no "Küche", as long as there is a cake. */
function asSpelled<T extends Titled>(found: T[], name: string): T[] {
  const isOther = ({ title }: T) =>
    wordsOf103(name).some((word) => {
      const start = folded(title).indexOf(folded(word).slice(0, 5))
      const there = title.toLowerCase().slice(start)
      return (
        start >= 0 && word.length > 4 && [...word.slice(0, 5)].some((sign, at) => isUmlautOf(sign, there[at] ?? ''))
      )
    })
  const spelled = found.filter((one) => !isOther(one))
  return spelled.length > 0 ? spelled : found
}
const isUmlautOf = (one: string, other: string) => one !== other && /[äöü]/u.test(one + other)

const holds = (there: readonly string[], sought: readonly string[], isOne: Alike): boolean =>
  sought.length > 0 && sought.every((word) => there.some((one) => isOne(one, word)))

/** "Wifi", of "Wi-Fi" */
const joined = (words: readonly string[]) => words.slice(1).map((word, at) => words[at]! + word)

const otherLetters = /[^\p{Script=Latin}\p{Script=Han}\P{L}]/u

type Alike = (there: string, word: string) => boolean
const isEqual: Alike = (there, word) => there === word
/** "Plombier" is the plumber, and a "plomb" only where there is none. */
const isForm: Alike = (there, word) => isInflected(there, word) || isEndedElse(there, word)
/** The "gifts" are "Presents". */
const isForThing: Alike = (there, word) => isForm(there, word) || areOneThing(there, word)
/** "Bank" is said of the "Bankberatung". */
const isSaidOf: Alike = (there, word) => isForm(there, word) || (there.length > word.length && isPartOf(there, word))
/** "Wasserski" says more than "Wasser", and is something else. */
const isLike: Alike = (there, word) => isSaidOf(there, word) || (isMostlySame(there, word) && !isPartOf(there, word))
/** "Apfelkuchen" for a "Kuchenrezept", "Presentation" for "the pres", and what was mistyped. Such a thing is only asked about. */
const isNear: Alike = (there, word) =>
  isAkin(there, word) ||
  isLike(there, word) ||
  areOneThing(there, word) ||
  (word.length > 2 && there.startsWith(word)) ||
  (word.length > 4 && distance(there, word) === 1) ||
  endsAsBegins(there, word) ||
  endsAsBegins(word, there)

function endsAsBegins(one: string, other: string): boolean {
  for (let length = Math.min(one.length, other.length); length >= 5; length -= 1)
    if (one.endsWith(other.slice(0, length))) return true
  return false
}

const small = /(?:chen|lein|z?inh[oa]|c?it[oa]|ill[oa]|ett[oa])s?$/u
const stemOf = (word: string) => word.replace(small, '')

/** "Gatito" is said of a "gato", "Spielchen" of a "Spiel", "ricette" of a "ricetta" and "пиццу" of a "пицца". */
export function isEndedElse(one: string, other: string): boolean {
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

export const kinds = ['goal', 'task', 'notes', 'idea', 'meeting', 'list'] as const

const withoutArticle = (name: string) =>
  wordsOf103(ungrouped(folded(name))).filter(
    (word) => !isWordOf(word, 'article', 'own', ...kinds) || isMia(word, folded(name)),
  )

/** Nor with "about", "was" and "here", nor with what only says that there is a thing: "the vet thing", "die Zahnarztsache". */
export function tellingWords(name: string): string[] {
  const words = plainWords(name)
  const telling = words.filter((word) => !isKind(word) && !vague.test(word))
  return (telling.length > 0 ? telling : words).map(withoutKind)
}

function plainWords(name: string): string[] {
  const plain = ungrouped(folded(name)).replace(elided, '')
  const isIdle = (word: string) => (isFiller(word) || isWordOf(word, 'own')) && !isMia(word, plain)
  return wordsOf103(plain).filter((word) => (word.length > 1 || /\d/.test(word)) && !isIdle(word))
}
/** Her name, as in "Mia's party", and not "la mia lista" */
const isMia = (word: string, plain: string) => word === 'mia' && !ownInItalian.test(plain)
const ownInItalian = /(?:^|[\s'])(?:la|una|(?:[dn]e|[ad]a|a|su)lla) mia(?!\p{L})/u
const withoutKind = (word: string) => inLatin(word.replace(ofKind, ''))
const allWords = (name: string) => plainWords(name).map(withoutKind)

/** "L'appunto", "dell'armadietto" */
const elided = /(?<!\p{L})(?:[cdjlmnst]|qu|(?:[dn]e|[ad]a|su|a|que)ll|un)'(?=\p{L})/gu
const vague =
  /^(?:both|beiden?|ambos|deux|entramb[ei]|frau|herrn?|mr|mrs|ms|miss|sra?|senora?|mme|madame|monsieur|signora?|senhora?|guys?|dude|bloke|things?|stuff|dings?|sachen?|cosas?|choses?|trucs?|machin|roba|coisas?|others?|ander\p{L}{1,2}|otr[oa]s?|autres?|altr[aoei]|outr[oa]s?)$/u
/** What a thing is, or which of several: its title need not say that. */
const describing =
  /^(?:latest|newest|last|recent|new|old|oldest|next|first|neu\p{L}*|letzt\p{L}*|alt\p{L}{1,2}|nachst\p{L}*|ultim[oa]|nuev[oa]|viej[oa]|antigu[oa]|proxim[oa]|derni\p{L}+|nouve\p{L}+|vieux|vieille|ancien\p{L}*|prochain\p{L}*|nuov[oa]|vecchi[oa]|prossim[oa]|nov[oa]|velh[oa]|recipes?|rezepte?|recetas?|recettes?|ricett[ae]|receitas?|appointments?|termine?|citas?|rdv|appuntament[oi]|appunto|files?|dateien?|archivos?|fichiers?|docs?|documents?|pdfs?|reminders?|photos?)$/u
const ofKind = /(?<=\p{L}{4})s?(?:notiz|zettel|rezept|liste|termin|erinnerung|aufgabe|dings|sache)(?:en|s|e|n)?$/u

/** A "notita" is a little note. */
const isKind = (word: string) =>
  isWordOf(word, ...kinds) ||
  (small.test(word) && ['', 'a', 'o', 'e'].some((end) => isWordOf(stemOf(word) + end, ...kinds)))

const isSameName = (one: readonly string[], other: readonly string[]) =>
  other.length > 0 && one.length === other.length && other.every((word) => one.includes(word))
