import type { Message } from '#core/records'
import { hostOf } from '#render/links'
import { escapePattern } from '#rules/phrases'
import { readChecked } from '#tools/outside/looks'
import { apiPost } from '#tools/outside/site'
import { gateRefused88 } from '#tools/search/read-page'
import { search } from '#tools/search/web'

const asksForLink = /\b(?:link|web ?site|url|homepage)\b/i
const mostLinks = 2
const mostTries = 4
const patience = 8000

/** Beside these, what the reply says is no answer of a model's own. */
const others = ['imageUrl', 'videoUrl', 'sources', 'terminal', 'localImage40', 'sensitive40'] as const

type Verdict = 'alive' | 'dead' | 'unknown'

/**
 * When the user asked for a link, the links of the reply are looked at: one that is dead gives way to one that answers,
 * and what nobody could check is said to be so.
 */
export async function verifyLinks75(
  answer: Message,
  question: string,
  toolContext: string,
  mayRead: (url: string) => boolean = () => true,
): Promise<void> {
  if (!answer.content || !asksForLink.test(question) || others.some((field) => answer[field])) return
  const links = linksIn(answer.content).filter((link) => link.length > 10 && mayRead(link))
  const notes = new Set<string>()
  for (const link of links.slice(0, mostLinks)) {
    const verdict = await check(link)
    if (verdict === 'alive') step(answer, `✓ Link verified: ${shown(link)}`)
    if (verdict === 'unknown') {
      step(answer, '✕ A link in this reply could not be verified — the check did not answer')
      notes.add('I could not verify this link just now — the check itself did not answer')
    }
    if (verdict !== 'dead') continue
    const other = await findOther(link, question, linksIn(toolContext), links, mayRead)
    if (other) {
      answer.content = replaceLink(answer.content, link, other)
      step(answer, `↻ Link corrected — the first address did not respond; this one is verified: ${shown(other)}`)
    } else {
      step(answer, '✕ A link in this reply could not be verified')
      notes.add('I could not verify that link just now — it did not respond when I checked')
    }
  }
  for (const note of notes) answer.content += `\n\n⚠️ ${note}, so double-check it before relying on it.`
}

/**
 * The first that answers, those on the dead link's own site before all others. One that stood in a mail may confirm something as soon as it is
 * looked at.
 */
async function findOther(
  dead: string,
  question: string,
  known: string[],
  inReply: string[],
  mayRead: (url: string) => boolean,
): Promise<string | null> {
  const { results } = await search(question.slice(0, 120))
  const candidates = [...new Set([...known, ...results.map(({ url }) => url)])].filter((url) => !inReply.includes(url))
  const isThere = (url: string) => hostOf(url) === hostOf(dead)
  const ordered = [...candidates.filter(isThere), ...candidates.filter((url) => !isThere(url))]
  for (const url of ordered.slice(0, mostTries)) {
    const isOpen = !known.includes(url) || mayRead(url)
    if (isOpen && (await check(url)) === 'alive') return url
  }
  return null
}

async function check(url: string): Promise<Verdict> {
  if (gateRefused88(url)) return 'unknown'
  const ask = async (method: string) => {
    return readChecked(await apiPost('api/check', { url, method }, patience))
  }
  let answer = await ask('HEAD')
  // Some servers know no such question.
  if (answer?.status === 405) answer = await ask('GET')
  if (!answer) return 'unknown'
  const { status } = answer
  return status > 0 && status < 500 && status !== 404 && status !== 410 ? 'alive' : 'dead'
}

function linksIn(text: string): string[] {
  const found = text.match(/https?:\/\/[^\s)\]<>"']+/gi) ?? []
  return [...new Set(found.map((link) => link.replace(/[.,;:!?]+$/, '')))]
}

/** A longer address that begins in the same way is another one. */
function replaceLink(text: string, link: string, other: string): string {
  const whole = new RegExp(`${escapePattern(link)}(?=[.,;:!?]*(?:[\\s)\\]<>"']|$))`, 'g')
  return text.replace(whole, () => other)
}

function step(answer: Message, line: string): void {
  answer.steps = [...(answer.steps ?? []), line]
}

const shown = (url: string) => url.replace(/^https?:\/\//i, '').slice(0, 60)
