import { factSource72, languageFact } from '#memory/facts/facts'
import { recallFacts } from '#memory/facts/facts-for-question'
import { nameOf } from '#memory/facts/name-of-user'
import { getSummary67, listFacts76, readLongTerm } from '#memory/memory'
import { keptAsAsked } from '#memory/records-for-question'
import { memorySays } from '#memory/says'
import { langName76 } from '#rules/language/languages'
import { begunLarge } from '#rules/text'
import { isQuestion } from '#wishes/answers'
import { saying } from '#wishes/patterns'
import { says } from '#wishes/said'

const day = new Intl.DateTimeFormat('en-GB', { day: 'numeric', month: 'short', year: 'numeric' })

/** All that is stored, with where it came from, in the language of the question. */
export function whatIsKnown(question: string): string {
  const words = memorySays(question)
  const labels: Record<string, string> = { user: words('told'), file: words('fromFile') }
  const facts = listFacts76()
  const told = pointsOf(getSummary67().text)
  const stated = Object.entries(readLongTerm()).flatMap(([name, text]) => {
    const label = name === 'identity' ? '' : `${begunLarge(name)}: `
    return text.trim() ? `- ${label}${text.trim()}` : []
  })
  if (facts.length + stated.length + told.length === 0) return words('nothing')
  // The app has written that line itself, for models.
  const { tongue } = words
  const ownLanguage = `${languageFact} ${langName76(tongue)}`
  const language = new Intl.DisplayNames([tongue], { type: 'language' }).of(tongue)
  const lines = facts.map(({ text, date }) => {
    const when = date ? `— ${day.format(new Date(date))}` : ''
    const shown = text === ownLanguage ? words('speaks', { language }) : text
    return ['-', shown, labels[factSource72(text)], when].filter(Boolean).join(' ')
  })
  const ofChat = told.length > 0 ? ['', words('ofChat'), ...told] : []
  const where = ['', words('where')]
  return [words('known'), ...stated, ...lines, ...ofChat, ...where].join('\n')
}

const asksName = saying('asksName')

/**
 * What the app can tell by itself where no model is connected: "What's my name?", "What's our babysitter called?", "When is the dentist?" Empty where nothing
 * that is known has to do with the question.
 */
export function knownFor(question: string): string {
  const words = memorySays(question)
  const name = asksName.test(question) ? nameOf(readLongTerm().identity) : ''
  if (name) return words('yourName', { name })
  const facts = isQuestion(question) && says(question, 'own') ? recallFacts(question) : []
  const kept = isQuestion(question) && facts.length === 0 ? keptAsAsked(question) : facts
  return kept.length > 0 ? [words('known'), ...kept.map((one) => `- ${one}`)].join('\n') : ''
}

/** A summary is written for models, under headings that say "none" where there is nothing. */
function pointsOf(summary: string): string[] {
  const lines = summary.split('\n').map((line) => line.replace(heading, '').trim())
  return lines
    .filter((line) => line && !/^(?:[-*•]\s*)?none\.?$/i.test(line))
    .map((line) => line.replace(/^(?:[-*•]\s*)?/, '- '))
}
const heading = /^[#*\s]*\p{Lu}[\p{Lu} &/]{4,}(?::|\*\*:?|$)\**/u
