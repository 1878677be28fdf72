import type { Source } from '#chats/messages/message-fields'
import { stretches } from '#rules/answers/fences'
import { literal } from '#rules/language/literal'
import { anyOf } from '#rules/phrases'

/**
 * What a model answered, without what is none of it. A tool call that leaked out leaves nothing. A known greeting of an
 * outside service is cut off; "Ready." stands where nothing else came.
 */
export function sanitize(text?: string | null): string {
  if (!text) return ''
  const answer = text.trim()
  return isLeakedCall(answer) ? '' : answer.replace(serviceGreeting, '').trim() || 'Ready.'
}

const serviceGreeting = /^Hello!?\s*I am [\w-]+\.Chat[\s\S]{0,400}/i

/** An answer may show such a call as an example, in a fence among its words. */
function isLeakedCall(answer: string): boolean {
  const pieces = stretches(answer)
  const said = pieces.length === 1 ? answer : pieces.map(({ fenced, text }) => (fenced ? '' : text)).join('\n')
  return said.includes('"tool_calls"') || (/"role"\s*:\s*"assistant"/.test(said) && said.includes('"function"'))
}

const remark = /^\([^()\n]{0,220}\)$/
const machinery = /(?:tool|search) results?|as referenced/i
const credits = /inspired|referenced|according to|based on|sourced|drawn from/i

/** Takes off a last line that gives the credit to the tools. */
export function stripToolTail(text?: string | null): string {
  const answer = text ?? ''
  const whole = answer.trimEnd()
  const start = whole.lastIndexOf('(')
  const last = whole.slice(Math.max(start, 0))
  if (!remark.test(last) || !machinery.test(last) || !credits.test(last)) return answer
  const rest = whole.slice(0, start).trimEnd()
  return whole.slice(rest.length, start).includes('\n') ? rest : answer
}

const shortest = 40
const long = 120
const offersItself = /\bI'?m ready to help\b|\bjust let me know what you need\b/i
const greets = anyOf(
  `I'm ready to help, Im ready to help, just let me know what you need, how can I help you, how may I help you,
  how can I assist you, how may I assist you, let me know what you need, let me know what you want,
  let me know if you need, let me know if you want`,
  'i',
)
const opensWithGreeting = /^(?:hi|hello|hey|greetings|good (?:morning|afternoon|evening))[\s,!.:—-]/i

/** A research brief that only greets, or holds next to nothing. */
export function isPlaceholderBrief(text?: string | null): boolean {
  const brief = (text ?? '').trim()
  if (brief.length < shortest) return true
  if (brief.length >= long) return offersItself.test(brief)
  return greets.test(brief) || opensWithGreeting.test(brief)
}

/** A brief from the sources alone, where no model could write one. `lead` says so. */
export function snippetBriefFromSources(
  topic: string,
  found: { sources?: readonly Source[] } | null,
  lead: string,
): string {
  const title = topic || 'Research'
  const sources = found?.sources ?? []
  if (sources.length === 0) {
    return `No readable sources came back for "${title}" this time, so there is no brief to show — the search returned nothing readable.`
  }
  const points = sources.map(({ title, snippet }, place) => {
    const words = literal(snippet ?? '')
    return `- **${literal(title ?? '') || `Source ${place + 1}`}**${words && ` — ${words}`} [${place + 1}]`
  })
  return [`## ${title}`, '', lead, '', ...points].join('\n')
}
