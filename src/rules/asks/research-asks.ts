import { cut, oneLine, textOf } from '#rules/text'

const please =
  "(?:(?:please|bitte|por favor|s'il te plaît|per favore|can you|could you|kannst du|könntest du|puedes|now|hey vexora),?\\s+)*"
const thoroughly =
  '(?:thoroughly|in depth|in detail|deeply|carefully|properly|extensively|online|on the web|on the internet|for me)'

/** Each is an order at the start of a message: "Research shows …" and "Research methods" are none. */
const orders = [
  `research,?\\s+(?:${thoroughly},?\\s+)+(?:for\\s+|about\\s+|on\\s+)?`,
  'research\\s+(?=(?:the|which|what|how|whether|if|why|who|when|where|best|all|current|options|alternatives)\\s)',
  '(?:do|start|make|run)\\s+(?:(?:some|a|thorough|deep|in-depth|proper|careful|extensive)\\s+)*research\\s+(?:for me\\s+)?(?:on|into|about)\\s+',
  '(?:deep|in-depth|thorough) research(?:\\s+(?:on|into|about)\\s+|\\s*:\\s*)',
  `(?:investigate|look into)\\s+(?:thoroughly|in depth|in detail)\\s+`,
  'recherchier(?:e|en sie)?\\s+(?:(?:bitte|mal|doch|für mich|gründlich|ausführlich|genau|sorgfältig|im netz|im internet|online)[,\\s]+)*(?:zu\\s+|über\\s+|nach\\s+)?',
  '(?:mach|mache|starte)\\s+(?:bitte\\s+)?eine\\s+(?:(?:gründliche|ausführliche|genaue)\\s+)?recherche\\s+(?:zu[rm]?|über)\\s+',
  'investiga\\s+(?:(?:a fondo|en profundidad|en detalle|bien|en internet)[,\\s]+)*(?:sobre\\s+)?',
  'haz\\s+una\\s+investigación\\s+(?:(?:a fondo|profunda|detallada)\\s+)?sobre\\s+',
  'fais\\s+(?:des\\s+recherches|une\\s+recherche)\\s+(?:approfondies?\\s+)?sur\\s+',
  'recherche\\s+(?:en profondeur|de manière approfondie)\\s+',
  'fai\\s+una\\s+ricerca\\s+(?:approfondita\\s+)?su(?:l|lla|i|lle)?\\s+',
  'faça\\s+uma\\s+pesquisa\\s+(?:aprofundada\\s+)?sobre\\s+',
  'onderzoek\\s+(?:grondig|uitgebreid)\\s+',
]
const order = new RegExp(`^${please}(?:${orders.join('|')})`, 'i')
const atTheEnd = new RegExp(`^${please}research\\s+(.{3,300}?)\\s+(?:thoroughly|in depth|in detail|deeply)[.!]*$`, 'i')
const elsewhere =
  /^(?:请|請|帮我|幫我|麻烦你|麻煩你)*(?:(?:深入|仔细|仔細|全面|详细|詳細|彻底|徹底|深度)(?:地)?(?:研究|调研|調研|调查|調查)(?:一下)?|(?:研究|调研|調研)一下)[：:，,\s]*/
const japanese = /^(.{2,200}?)(?:を|について)(?:徹底的に|詳しく)(?:調べて|調査して|リサーチして)/

const longest = 600

/** What is to be looked into thoroughly, where a message orders just that. Null for everything else. */
export function researchOrder(text: string): string | null {
  const message = oneLine(textOf(text)).replaceAll('’', "'")
  if (message.length > longest) return null
  const [, inside = ''] = atTheEnd.exec(message) ?? japanese.exec(message) ?? []
  const [start = ''] = order.exec(message) ?? elsewhere.exec(message) ?? []
  const topic = inside || (start && message.slice(start.length))
  return topic.trim().length > 1 ? topic.trim() : null
}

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
