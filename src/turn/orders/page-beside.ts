import { openPageAsk, pointsBack } from '#browser/page-ask'
import { isAboutBrowser, noteBrowserUse } from '#browser/what-is-wanted'
import type { Message } from '#core/records'
import { passagesFor } from '#files/for-model'
import { lvHost102 } from '#rules/pages/browser-address'
import { isOneOf, sitesIn } from '#rules/safety/reach'
import { untrusted } from '#rules/wire/model-calls'
import type { AnsweringTurn } from '#talk/turn-record'
import { bearingOf } from '#tools/page-talk'
import { keepOpenPage } from '#tools/search/read-page'

const mostBeside = 6000
/** For so many messages after the browser was used. */
const closeBy = 4

/**
 * "What is the entrance fee?" may be about the page that was opened just now, or about anything. The model sees which. What the
 * web would be searched for instead has to bear on the page: "When does the pool open?" does, where its hours stand.
 */
export async function lookBeside(
  turn: AnsweringTurn,
  text: string = turn.text,
  instead?: 'of a search',
): Promise<boolean> {
  const { chat, generation } = turn
  const isNext = isAboutBrowser(chat)
  if (instead && !isNext) return false
  if (!openPageAsk(text) || !(isNext || chat.messages.slice(-2 * closeBy).some(isOfBrowser))) return false
  const { readCurrentBrowserPage20 } = await import('#browser/read-open')
  const page = await readCurrentBrowserPage20(chat, generation.controller.signal)
  // "Which films are new on streamly.example?" wants that site, whatever is open.
  if (!page || isElsewhere(text, page.url)) return false
  if (instead) {
    const bearing = bearingOf(text, `${page.title}\n${page.text}`)
    if (!bearing || bearing.isNews) return false
  }
  // Others need not wait until a model has read it.
  const words = new Set(tellingWords(page.text))
  if (!isNext && !pointsBack(text) && !tellingWords(text).some((word) => words.has(word))) return false
  const { url, title } = page
  keepOpenPage(page)
  const told = await passagesFor(page.text, text, mostBeside)
  turn.beside = { text: page.text, sources: [{ n: 1, url, title, isOpen: true }], isOpen: true }
  turn.toolContext = `[PAGE 1] ${url}\n${untrusted(`${title}\n\n${told}`, 'own-page')}`
  turn.question +=
    '\n\n[The page above is open beside this chat. If the question can be about it, answer from it. Otherwise answer as if it were not there.]'
  const { note, lookFurther } = (await import('#browser/carry-out')).furtherInPage(text, chat)
  turn.dispatch = { ...turn.dispatch, lookFurther }
  turn.question += `\n${note}`
  return true
}

function isElsewhere(text: string, url: string): boolean {
  const named = sitesIn(text)
  return named.length > 0 && !isOneOf(lvHost102(url), named)
}

const isOfBrowser = ({ lvCard2, pagesRead }: Message) => Boolean(lvCard2 || pagesRead)

/** The page is named as the source where the answer has taken something from it. */
export function nameBeside({ beside, answer, chat, text }: AnsweringTurn): void {
  if (!beside || answer.failure) return
  const asked = new Set(tellingWords(text))
  const said = tellingWords(answer.content).filter((word) => !asked.has(word))
  const page = new Set(tellingWords(beside.text))
  if (said.filter((word) => page.has(word)).length < Math.max(1, said.length * 0.25)) return
  const { sources, isOpen } = beside
  Object.assign(answer, { sources, pagesRead: sources.length })
  if (isOpen) noteBrowserUse(chat)
}

function tellingWords(text: string): string[] {
  return [...new Set(text.toLowerCase().match(/\p{L}{5,}|\p{Script=Han}{2}|\d+(?:[.,]\d+)*/gu) ?? [])]
}
