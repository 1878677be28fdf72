import { isIn } from '#rules/pages/question-before-sending'
import {
  anyChangesIn,
  anyTurnedIn,
  changesIn,
  counted,
  exactly,
  isGone,
  withAnyNumbers,
  withLoneNumbers,
} from '#rules/pages/what-changed'
import { linesIn } from './said-lines'

/** What a page has said when a model has read it. Once it says anything else, it is read anew. */
export interface TextRead {
  text: string
  /** `exactly`: each number and colour counts, because the user has agreed to this text or it tells of an order. `counted`: clocks and counters may go on. */
  formOf: typeof counted
  /** This text tells of another order than the one that was agreed to. A model has only found that what was sent then had nothing to do with that. */
  tells?: boolean
  /**
   * The page sent something by itself then. Perhaps only the word “Preview” made that harmless, so it counts if a line has gone. Behind a press it doesn't:
   * many lines go to make room for what was pressed.
   */
  isOfPage?: boolean
}

/** What is new on the page, as against the nearest of these texts. */
export function unreadIn(read: readonly TextRead[], words: string): string[] {
  const news = read.map(({ text, formOf, isOfPage }) => {
    const changes = formOf === exactly ? anyChangesIn(text, words) : changesIn(text, words, formOf)
    return changes.filter((line) => isOfPage || !isGone(line))
  })
  return shortest(news) ?? linesIn(words)
}

/** The same for the last words of a page that is being left. They come without their places on the page. */
export function unreadInLastWords(read: readonly TextRead[], words: string): string[] {
  const lines = linesIn(words)
  const news = read.map(({ text, formOf }) => {
    const told = text.split('\n').map(formOf).join('\n')
    return lines.filter((line) => !isIn(told, formOf(line)))
  })
  return shortest(news) ?? lines
}

const shortest = (lists: string[][]) => lists.sort((one, other) => one.length - other.length)[0]

/** Nothing but clocks and counters has changed since. */
export const onlyCountsOn = (read: readonly TextRead[], words: string): boolean =>
  unreadIn(
    read.map((one) => ({ ...one, formOf: counted })),
    words,
  ).length === 0

/**
 * The page says something else, or looks otherwise, than in each of these texts. A banner that turns comes back. Prices may go on all day long, so after some
 * readings only words count.
 */
export function isOtherThan(read: readonly string[], words: string): boolean {
  const formOf = read.length > mostPrices ? withAnyNumbers : counted
  // Many a button is switched off until its site has answered, and fades to grey.
  const hasTurned = (text: string) => anyTurnedIn(text, words).some((one) => !/\{grey[,}]/.test(one))
  const now = withLoneNumbers(words)
  return read.every((text) => changesIn(withLoneNumbers(text), now, formOf).length > 0 || hasTurned(text))
}
const mostPrices = 2
