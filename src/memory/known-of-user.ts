/*
 * Writes the answer to what is remembered about the user, as one text. It gathers the long-term
 * fields, the single facts and the summary of the chat, and says so plainly when all three are
 * empty.
 */
import { factSource72 } from '#memory/facts'
import { getSummary67, listFacts76, readLongTerm } from '#memory/memory'
import { begunLarge } from '#rules/text'

const nothingStored =
  "I don't have anything stored about you yet — tell me something and I'll remember it for next time."
const labels: Record<string, string> = { user: '(you told me)', file: '(from a file)' }
const day = new Intl.DateTimeFormat('en-GB', { day: 'numeric', month: 'short', year: 'numeric' })

/** All that is stored, with where it came from. */
export function whatIsKnown(): string {
  const facts = listFacts76()
  const summary = getSummary67().text
  const stated = Object.entries(readLongTerm()).flatMap(([name, text]) => {
    // The identity goes without a label, since its text may bring its own, as in "Name: Ann".
    const label = name === 'identity' ? '' : `${begunLarge(name)}: `
    return text.trim() ? `- ${label}${text.trim()}` : []
  })
  if (facts.length + stated.length === 0 && !summary) return nothingStored
  const lines = facts.map(({ text, date }) => {
    const when = date ? `— ${day.format(new Date(date))}` : ''
    // A source without a label and a fact without a date leave no gap, because empty parts are
    // dropped before joining.
    return ['-', text, labels[factSource72(text)], when].filter(Boolean).join(' ')
  })
  const ofChat = summary ? ['', 'How I remember this chat:', summary] : []
  const where = ['', 'Settings → Memory shows where each of these came from, and lets you correct or delete it.']
  return ['Here is what I remember about you:', ...stated, ...lines, ...ofChat, ...where].join('\n')
}
