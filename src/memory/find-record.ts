import { isAkin } from '#rules/language/titles'
import { holdsWords, searchForm, searchWords, wordsOf103 } from '#rules/language/words'
import { folded, isFiller, isWordOf } from '#wishes/said'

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
  const holds = (there: readonly string[], sought: readonly string[]) =>
    sought.length > 0 && sought.every((word) => there.some((one) => isAkin(one, word)))
  return closest(records, [
    ...isIt,
    isSame,
    // "Swahili" may be the goal to learn it as well as the note "Swahili words".
    (one) => begins(one) || holdsAll(one),
    isWithin,
    ({ title }) => holds(tellingWords(title), words),
    ({ title }) => holds(words, tellingWords(title)),
    (record) => holds(tellingWords(`${record.title} ${textOf(record)}`), words),
  ])
}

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

/** Nor with "about", "was" and "here". */
function tellingWords(name: string): string[] {
  const words = wordsOf103(folded(name)).filter((word) => word.length > 1 && !isFiller(word) && !isWordOf(word, 'own'))
  const telling = words.filter((word) => !isWordOf(word, ...kinds))
  return telling.length > 0 ? telling : words
}

const isSameName = (one: readonly string[], other: readonly string[]) =>
  other.length > 0 && one.length === other.length && other.every((word) => one.includes(word))
