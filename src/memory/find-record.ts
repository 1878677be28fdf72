import { holdsWords, searchForm, searchWords } from '#rules/language/words'

interface Titled {
  id: string
  title: string
}

/**
 * The records that a reference may mean, in the user's words or a model's. The closest likeness counts: the id, the whole
 * title, its beginning, then all words of the reference, and last a title that stands within it. Whoever gets more than
 * one asks: a guess would change the wrong one.
 */
export function findRecords<T extends Titled>(records: readonly T[], reference: string): T[] {
  const wanted = reference.trim()
  if (!wanted) return []
  const plain = wanted.toLowerCase()
  const words = searchWords(wanted)
  const likenesses: ((record: T) => boolean)[] = [
    ({ id }) => id === wanted,
    ({ title }) => title.trim().toLowerCase() === plain,
    ({ title }) => title.trim().toLowerCase().startsWith(plain),
    ({ title }) => holdsWords(searchForm(title), words),
    ({ title }) => holdsWords(searchForm(wanted), searchWords(title)),
  ]
  for (const isAlike of likenesses) {
    const found = records.filter(isAlike)
    if (found.length > 0) return found
  }
  return []
}
