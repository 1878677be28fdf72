import { late } from '#core/late'
import { isRecord } from '#core/readers'
import { adapters } from '#models/adapters'
import { ESSENTIAL72 } from '#models/context-lines'
import type { KeylessLeg } from '#models/types'
import { deadline, untilStopped } from '#relay/deadline'
import { parseModelJson } from '#rules/answers/replies'
import { intentTextOf } from '#rules/asks/turn-text'
import { type Cases, firstMatch } from '#rules/first-match'
import { anyOf } from '#rules/phrases'
import { cut } from '#rules/text'

const primaries = ['code_generation', 'writing', 'creative_writing', 'research', 'live_data', 'mixed', 'chat'] as const
type Primary = (typeof primaries)[number]

const isPrimary = (value: unknown): value is Primary => primaries.includes(value as Primary)
const creations: readonly Primary[] = ['code_generation', 'writing', 'creative_writing']

/** What kind of answer a message wants, and whether it needs facts of today. */
export interface AnswerIntent {
  /** "direct" means that there is nothing to say about it. */
  primary: Primary | 'direct'
  secondary: Primary[]
  requires_live_data: boolean | null
  requires_tools: boolean | null
  /** It names no topic and no result. */
  ambiguity: boolean
  /** The words speak for two things at once, which a model can settle. */
  conflict: boolean
  vague: boolean
  /** Something is to be created, so nothing is searched for. */
  standDown: boolean
  source: 'shape74' | 'classifier74'
}

const direct: AnswerIntent = {
  primary: 'direct',
  secondary: [],
  requires_live_data: null,
  requires_tools: null,
  ambiguity: false,
  conflict: false,
  vague: false,
  standDown: false,
  source: 'shape74',
}

const ordersWriting = /^\s*(?:please\s+)?(?:write|create|compose|draft|generate|build|code|implement|develop)(?!\w)/i
const wantsToday = [
  anyOf(
    `latest, current, today's, today’s, breaking, news, headlines, weather, price of, prices, exchange rate, standings,
    live score, live scores, search the web, web search, look up`,
    'i',
  ),
  /\bfind out\s+(?:about|whether|if|when|who|what)\b/i,
]
const vagueWords = [
  anyOf('find, get, search, look up, fetch', 'i'),
  anyOf('write, create, make, produce', 'i'),
  // "Something to eat" says what it is about.
  /(?<!\w)(?:something|anything|whatever)(?=\s*(?:$|[.,;:!?\n]|(?:and|then|or|please|for me)(?!\w)))/i,
]
const software = anyOf('program, app, application, script, function, system, software, bot, website, code', 'i')
const fiction = anyOf('story, poem, tale, song, speech', 'i')

const kinds: Cases<string, Primary> = [
  [(text) => software.test(text), 'code_generation'],
  [(text) => fiction.test(text), 'creative_writing'],
  [() => true, 'writing'],
]

/** Reads the kind of answer from the message's own words, where they leave no doubt. */
export function intentShape74(message: string): AnswerIntent {
  const text = intentTextOf(message)
  const writes = ordersWriting.test(text)
  if (writes && wantsToday.some((words) => words.test(text))) return { ...direct, primary: 'writing', conflict: true }
  if (writes) {
    const primary = firstMatch(kinds, text)!
    return { ...direct, primary, requires_live_data: false, requires_tools: false, standDown: true }
  }
  const vague = vagueWords.every((words) => words.test(text))
  return { ...direct, vague, conflict: vague }
}

const legMs = 15_000
const instruction = `You classify ONE user request for a chat application. Reply with ONLY a JSON object and no other text:
{"primary": "${primaries.join('|')}", "secondary": [], "requires_live_data": false, "requires_tools": false, "ambiguity": false}`

const request = (message: string) => `${instruction}
Rules:
- "requires_live_data" is true only when the answer itself needs current facts: latest news, current prices, standings, new releases.
- When the user wants something created (a program, an app, a story, an article), "primary" is that kind of creation, also when the thing mentions searching, prices or live data: a program that fetches live prices is code_generation without live data.
- Words about searching inside the thing to be created describe that thing; they ask for no search.
- "ambiguity" is true when the request names no concrete topic or result, so that any choice of a tool would be a guess.
The request:
<<<
${message}
>>>`

const keyless: readonly KeylessLeg[] = ['ostrel', 'broken', 'curious', 'prexzy']

/** Has a model settle what the words leave open. It only labels the message, and null changes nothing. */
export async function classifyIntent74(message: string): Promise<AnswerIntent | null> {
  const text = cut(message.trim(), 900)
  if (!text) return null
  const prompt = request(text)
  const verdict = parseIntent74((await late.auxCall79?.(prompt, instruction, legMs)) ?? '')
  if (verdict) return verdict
  for (const leg of keyless) {
    const found = parseIntent74(await askKeyless(leg, prompt))
    if (found) return found
  }
  return null
}

async function askKeyless(leg: KeylessLeg, prompt: string): Promise<string> {
  const payload =
    leg === 'ostrel'
      ? `[Essential instructions]\n${ESSENTIAL72}\n\n[Classify this request]\n${prompt}`
      : `${ESSENTIAL72}\n\n${prompt}`
  const { signal, met } = deadline(legMs)
  const answer = untilStopped(adapters.keyless({ payload, signal }, leg), signal)
  return answer
    .then(({ text }) => text)
    .catch(() => '')
    .finally(met)
}

export function parseIntent74(reply: string): AnswerIntent | null {
  const verdict = parseModelJson(reply)
  if (!isRecord(verdict) || !isPrimary(verdict.primary)) return null
  const { primary, secondary, requires_live_data, requires_tools, ambiguity } = verdict
  return {
    primary,
    secondary: Array.isArray(secondary) ? secondary.filter(isPrimary).slice(0, 3) : [],
    requires_live_data: requires_live_data === true,
    requires_tools: requires_tools === true,
    ambiguity: ambiguity === true,
    conflict: false,
    vague: false,
    standDown: creations.includes(primary) && requires_live_data !== true,
    source: 'classifier74',
  }
}

/** Asks for topic and form at once, so that one answer is enough. */
export function clarifyText74(message: string): string {
  const about = /\babout\s+([a-z0-9 +#.-]{2,40})/i.exec(message)?.[1]
  const topic = about?.trim().replace(/[.!?]+$/, '')
  return `Quick check before I start — ${topic ? `for ${topic}, ` : ''}what should the result be: a short summary, a step-by-step guide, or working code? And is there a specific angle you care about? Tell me those two things and I will produce it in one go.`
}
