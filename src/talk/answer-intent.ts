import { intentTextOf } from '#rules/asks/turn-text'
import { type Cases, firstMatch } from '#rules/first-match'
import { anyOf } from '#rules/phrases'

/** What kind of answer a message wants, and whether it needs facts of today. The model that answers settles all else. */
export interface AnswerIntent {
  /** "direct" means that there is nothing to say about it. */
  primary: 'code_generation' | 'writing' | 'creative_writing' | 'direct'
  requires_live_data: boolean | null
  requires_tools: boolean | null
  /** The words speak for two things at once. */
  conflict: boolean
  /** Something is to be created, so nothing is searched for. */
  standDown: boolean
}

const direct: AnswerIntent = {
  primary: 'direct',
  requires_live_data: null,
  requires_tools: null,
  conflict: false,
  standDown: false,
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
const software = anyOf('program, app, application, script, function, system, software, bot, website, code', 'i')
const fiction = anyOf('story, poem, tale, song, speech', 'i')

/** "A script that fetches the latest prices": what it does is no search for the answer. */
const doesItself = /(?<!\w)(?:that|which|to) \w/i

const kinds: Cases<string, AnswerIntent['primary']> = [
  [(text) => software.test(text), 'code_generation'],
  [(text) => fiction.test(text), 'creative_writing'],
  [() => true, 'writing'],
]

/** Reads the kind of answer from the message's own words, where they leave no doubt. */
export function intentShape74(message: string): AnswerIntent {
  const text = intentTextOf(message)
  const writes = ordersWriting.test(text)
  const isOfToday = wantsToday.some((words) => words.test(text))
  const [thing = ''] = text.split(doesItself)
  const isProgram = software.test(thing) && !wantsToday.some((words) => words.test(thing))
  if (writes && isOfToday && !isProgram) return { ...direct, primary: 'writing', conflict: true }
  if (writes) {
    const primary = firstMatch(kinds, text)!
    return { ...direct, primary, requires_live_data: false, requires_tools: false, standDown: true }
  }
  return direct
}
