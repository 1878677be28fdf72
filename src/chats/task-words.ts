import type { BrowserTask } from '#chats/browser-cards'
import { soonBook } from '#core/soon'
import { tongueOf } from '#rules/language/languages'
import type { PhraseBook } from '#rules/language/phrase-book'

/** What a book says for a text on the card of a task in the browser, in the language of its order. */
export const inTaskWords = (book: PhraseBook, { instruction = '' }: BrowserTask, english: string): string =>
  book(tongueOf(instruction), english)

/** What stands on the card's buttons, and how the task is going. */
export const taskWords = (task: BrowserTask, english: string): string => inTaskWords(book, task, english)

const book = soonBook(() => import('#chats/task-words.soon'))
