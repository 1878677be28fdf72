import { speaksOfDeed } from '#rules/pages/deed-facts'
import type { Press } from '#rules/pages/press'
import { isWord } from '#rules/pages/site-words'
import { isGone } from '#rules/pages/what-changed'
import { formOf, linesIn } from './said-lines'

const mostTold = 3

/**
 * Of all that is new on a page, what the user should read in a question: what speaks of a price or an order, or else the little that is new. Rows that are
 * alike are part of a list, and a form that the assistant has filled in says nothing new.
 */
export function tellingIn(changes: readonly string[], { filled, page }: Pick<Press, 'filled' | 'page'>): string[] {
  const typed = filled.map(([, text]) => text).filter(Boolean)
  const names = [...typed, ...(page.elements?.map(({ text }) => text) ?? [])].sort(
    (one, other) => other.length - one.length,
  )
  const isForm = (line: string) =>
    typed.some((text) => line.includes(text)) &&
    !isWord.test(names.reduce((left, name) => left.replace(name, ' '), line))
  const news = linesIn(changes.join('\n')).filter((line) => !isGone(line) && !isForm(line))
  const forms = news.map(formOf)
  const counts = new Map<string, number>()
  for (const form of forms) counts.set(form, (counts.get(form) ?? 0) + 1)
  const own = news.filter((_, at) => counts.get(forms[at]!) === 1)
  const said = own.filter(speaksOfDeed)
  return said.length > 0 || own.length > mostTold ? said : own
}
