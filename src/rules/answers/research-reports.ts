import { anyOf, listed } from '#rules/phrases'
import { textOf } from '#rules/text'

/** What research has to keep to, read out of the user's words. */
export interface ResearchAsk {
  officialOnly: boolean
  /** How many points were asked for, or 0. */
  points: number
}

const official = anyOf(
  `official sources only, only official sources, from official sources, nur offizielle quellen, nur amtliche quellen,
  solo fuentes oficiales, sólo fuentes oficiales, uniquement des sources officielles, solo fonti ufficiali`,
  'i',
)
const officialElsewhere = /(?:只用|仅用|僅用|只看)官方/

const numbers = listed('one, two, three, four, five, six, seven, eight, nine, ten')
const count = `(${numbers.join('|')}|\\d{1,2})\\s+(?:practical\\s+)?`
const asked = [
  new RegExp(
    `\\b(?:exactly|give me|in|only)\\s+${count}(?:points|recommendations|items|tips|steps|ways|punkte|punkten|tipps|puntos|consejos)\\b`,
    'i',
  ),
  new RegExp(`\\b${count}(?:points|recommendations)\\b`, 'i'),
  /(?:genau|in|exactamente|en)\s+(\d{1,2})\s+(?:punkten?|empfehlungen|tipps|schritten?|puntos|recomendaciones|consejos|pasos)(?!\p{L})/iu,
  /(\d{1,2})\s*(?:个|個|条|條)(?:要点|要點|建议|建議)/,
]

export function researchAsk85(text: string): ResearchAsk {
  const words = textOf(text)
  const said = asked.map((form) => form.exec(words)?.[1]?.toLowerCase()).find(Boolean) ?? ''
  const points = Number(said) || numbers.indexOf(said) + 1
  return { officialOnly: official.test(words) || officialElsewhere.test(words), points }
}

const states = /\.(?:gov|gob|gouv|govt|edu|ac|go|gv)(?:\.[a-z]{2})?$|\.(?:admin\.ch|bund\.de|europa\.eu)$/
const bodies = listed(
  'who.int, un.org, worldbank.org, imf.org, europa.eu, iso.org, ietf.org, w3.org, bund.de, admin.ch, canada.ca',
)
const press = listed(
  `bbc.com, bbc.co.uk, reuters.com, apnews.com, aljazeera.com, theguardian.com, nytimes.com, nation.africa,
  standardmedia.co.ke, tagesschau.de, dw.com, lemonde.fr, elpais.com, orf.at, srf.ch`,
)

const isOf = (host: string, sites: readonly string[]) =>
  sites.some((site) => host === site || host.endsWith(`.${site}`))

/** How near a site is to where its facts come from: 1 is a government or a university, 4 is anybody. */
export function sourceTier85(url: string): 1 | 2 | 3 | 4 {
  if (!URL.canParse(url)) return 4
  const host = new URL(url).hostname.toLowerCase()
  // "ac" and "go" alone are endings that anybody can buy.
  const isState = states.test(host) && !/\.(?:ac|go|gob|gouv|govt|gv)$/.test(host)
  if (isState || /\.gouv\.fr$/.test(host) || isOf(host, bodies)) return 1
  if (/\.org(?:\.[a-z]{2})?$/.test(host)) return 2
  return isOf(host, press) ? 3 : 4
}

/** The numbered points of a report; those with bullets, where none has a number. */
export function countPoints85(text: string): number {
  const lines = textOf(text).split('\n')
  const numbered = lines.filter((line) => /^\s*\d{1,2}[.)]\s+\S/.test(line)).length
  return numbered || lines.filter((line) => /^\s*[-*•]\s+\S/.test(line)).length
}

/** "Version 20 is the current LTS" claims two things of version 20. */
export interface StatusClaim {
  v: string
  s: string
}

export interface Contradiction extends StatusClaim {
  /** The version of which the sources say so. */
  packV: string
}

const version = /(?<![\w.])v?(\d{1,2})(?:\.\d+){0,2}(?![\w]|\.\d)/gi
const status = /(?<!\w)(?:current|latest|lts|long[- ]?term support|end[- ]+of[- ]+life|eol|alpha|beta|stable)(?!\w)/gi

function normalStatus(word: string): string {
  const said = word.toLowerCase().replace(/[-\s]+/g, ' ')
  if (said.startsWith('long')) return 'lts'
  if (said === 'end of life') return 'eol'
  return said === 'latest' ? 'current' : said
}

/** Each claim once for a sentence: a long line of versions pairs with itself. */
export function statusPairs94(text: string): StatusClaim[] {
  const sentences = textOf(text)
    .replace(/\[\d+\]/g, '')
    .split(/(?<=[.!?])\s+|\n/)
  return sentences.flatMap((sentence) => {
    const found = new Set(Array.from(sentence.matchAll(status), ([word]) => normalStatus(word)))
    if (found.size === 0) return []
    const versions = new Set(Array.from(sentence.matchAll(version), ([, major]) => major!))
    return [...versions].flatMap((v) => Array.from(found, (s) => ({ v, s })))
  })
}

/** What a report says of a version while its sources say it of another one. */
export function claimCheck94(brief: string, pack: string): Contradiction[] {
  const said = new Map<string, Set<string>>()
  for (const { v, s } of statusPairs94(pack)) said.set(s, (said.get(s) ?? new Set()).add(v))
  const wrong = new Map<string, Contradiction>()
  for (const { v, s } of statusPairs94(brief)) {
    const [other] = said.get(s) ?? []
    if (other && !said.get(s)?.has(v)) wrong.set(`${v} ${s}`, { v, s, packV: other })
  }
  return [...wrong.values()]
}
