import { cut } from '#rules/text'

/** One thing that has to be known for the report, and the words that the web is searched with for it. */
export interface Step {
  asks: string
  query: string
}

const mostSteps = 4
const longestStep = 160

/**
 * The plan as a model has written it: a line for each question, with its search words behind a bar. Null when it holds
 * that nothing has to be looked up; empty when it has kept to no form.
 */
export function readPlan(reply: string): Step[] | null {
  if (/^\W*none\W*$/i.test(reply)) return null
  const steps = new Map<string, Step>()
  for (const line of reply.split('\n')) {
    const [asks = '', query = ''] = line
      .replace(/^[\s>*#-]*(?:\d{1,2}[.)]\s*)?/, '')
      .split('|')
      .map(bare)
    if (asks && query) steps.set(query.toLowerCase(), { asks: cut(asks, longestStep), query: cut(query, longestStep) })
  }
  return [...steps.values()].slice(0, mostSteps)
}

const bare = (words: string) => words.replace(/\*\*|^["'“”`\s]+|["'“”`\s]+$/g, '').trim()
