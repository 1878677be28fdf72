import { asksForWriting, asksOfNow, speaksOfSelf } from '#rules/asks/fresh-asks'
import { goingOn, type LiveAsk } from '#rules/asks/live-asks'
import { priceInWords } from '#rules/asks/live-words'
import { anyOf } from '#rules/phrases'
import { cut, oneLine, textOf } from '#rules/text'

/** These stand for what was spoken of. */
const pronouns = anyOf(
  `it, its, it's, that, this, they, them, their, he, him, his, she, her, those, these, which one, which of them, the first one, the second one,
  the cheaper one, das, es, er, sie, ihn, ihm, davon, dafür, dort, diese, dieser, welches davon, welcher davon, eso, esto, ese, esa, él, ella, ellos,
  ellas, cuál de ellos, ça, cela, il, elle, ils, elles, lequel`,
  'i',
)
const pronounsElsewhere = /它|他|她|それ/
/** The talk itself answers these. */
const ofTalk = anyOf(
  `source, sources, mean, means, why, explain, really, sure, true, right, correct, thanks, quelle, quellen, bedeutet, heißt das, warum, wieso, wirklich,
  sicher, wahr, richtig, stimmt, danke, fuente, fuentes, significa, por qué, explica, seguro, verdad, correcto, gracias, pourquoi, merci, amazing, opinas, crees, schreibt man, toll, shorter, simpler, kürzer, einfacher, más corto, más breve, plus court`,
  'i',
)
const ofTalkElsewhere = /来源|來源|为什么|為什麼|意思|觉得|覺得|谢谢|謝謝/
/** "Is it safe to eat raw eggs?" means nothing by "it". */
const ofNothing =
  /(?<!\p{L})(?:is|was|would|will|isn't) it .*(?<!\p{L})(?:to|that|than|or)(?!\p{L})|(?<!\p{L})(?:ist|wäre|es) .*(?<!\p{L})zu(?!\p{L})/iu
/** A name that the question brings along makes it one of its own. */
const named = /(?<=\p{L}[\s,]+)\p{Lu}\p{L}+|\p{L}+[ -]?\d{2,}/u
/** "Who scored?" and "When is the next match?" say of which team only with what was asked before. */
const ofEvents = anyOf(
  `goal, goals, scored, scorer, match, game, final, half-time, next one, last one, tor, tore, torschütze, spiel, endspiel, gol, goles, marcó, marcaron,
  partido, próximo, siguiente, but, buts, marqué, prochain`,
  'i',
)
const ofEventsElsewhere = /得分|进球|進球|下一场|下一場|比分/
/** A choice between what was compared. */
const chooses =
  /^(?:so |and |also |und )?(?:which(?: one)?|what|welche[nrs]?(?: davon)?|cuál) (?:should (?:i|we) (?:buy|get|take|choose)|(?:soll|sollte) ich (?:mir )?(?:kaufen|nehmen)|me (?:compro|recomiendas))\W*$/i
const longest = 80
const longestTopic = 100

/** "And the year before?" and "Does it have a better battery?", with what was looked up for the question before. */
export function searchOn(text: string, before: LiveAsk): LiveAsk | null {
  const message = oneLine(textOf(text)).replaceAll('’', "'")
  const goesOn = goingOn.test(message) || chooses.test(message)
  const isQuestion = goesOn || /[?？]\s*$/.test(message)
  if (!isQuestion || message.length > longest || asksForWriting(message)) return null
  if (speaksOfSelf(message) && !chooses.test(message)) return null
  if (ofTalk.test(message) || ofTalkElsewhere.test(message)) return null
  const mayBeEvent = before.type === 'web_search' && !asksOfNow(message)
  const back = [pronouns, pronounsElsewhere, ...(mayBeEvent ? [ofEvents, ofEventsElsewhere] : [])]
  const refersBack = back.some((words) => words.test(message))
  // In German, a match is written like a name.
  const meansIt = refersBack && !named.test(message.replace(ofEvents, '')) && !ofNothing.test(message)
  const topic = cut(topicOf(before).replace(/[\s?？.!]+$/, ''), longestTopic)
  return topic && (goesOn || meansIt) ? { type: 'web_search', q: `${topic}: ${message}`, input: topic } : null
}

function topicOf({ type, q = '', input, city, coin = '', title = '' }: LiveAsk): string {
  if (type === 'web_search') return input ?? q
  if (type === 'share') return priceInWords(q)
  if (type === 'exchange') return `${q} exchange rate`
  if (type === 'crypto') return coin && `${coin} price`
  if (city !== undefined) return city && `${type === 'clock' ? 'time' : 'weather'} in ${city}`
  return q || title
}

const places: readonly (readonly [place: number, words: string])[] = [
  [1, 'first|1st|top|erste[nrsm]?|primer[oa]?|premi(?:er|ère)|第一'],
  [2, 'second|2nd|zweite[nrsm]?|segund[oa]|deuxième|第二'],
  [3, 'third|3rd|dritte[nrsm]?|tercer[oa]?|troisième|第三'],
  [4, 'fourth|4th|vierte[nrsm]?|cuart[oa]|quatrième|第四'],
  [5, 'fifth|5th|fünfte[nrsm]?|quint[oa]|cinquième|第五'],
  [-1, 'last|letzte[nrsm]?|últim[oa]|dernier|dernière|最后一'],
]
const ordinals = places.map(([, words]) => words).join('|')
const wantsMore = new RegExp(
  `^(?:please |bitte )?(?:(?:can you )?(?:tell|give|show) me |erzähl(?:e)? mir |sag mir |cuéntame |dime )?(?:more|read|mehr|lies|más|lee|plus) ?(?:details )?(?:about|on|from|über|zu[mr]?|von|sobre|de|sur)? ?(?:the |der |die |das |den |dem |el |la |le |number |nummer |número |nr\\.? )?(?:(?<word>${ordinals})|\\[?(?<digit>[1-9])\\]?)(?: (?:one|story|article|result|page|headline|news|meldung|artikel|ergebnis|nachricht|noticia|artículo|resultado))?\\W*$`,
  'i',
)
const aThing =
  '(?:one|story|article|result|page|link|headline|news|item|source|meldung|artikel|ergebnis|nachricht|quelle|noticia|artículo|resultado|enlace)'
const the = '(?:the |der |die |das |den |dem |el |la |le |number |nummer |número |nr\\.? |no\\.? |#)?'
/** "What about the first one?" also speaks of things that were compared, so only an item with a source is meant. */
const speaksOfItem = new RegExp(
  `^[¿¡]?(?:(?:and|und|y|et|ok|so) )?(?:(?:what|how) about |was ist mit |qué tal |(?:please |bitte )?(?:open|show me|summari[sz]e|read|explain|öffne|zeig(?:e)? mir|lies|abre|resume|lee) |what does |what is |was (?:steht|sagt) |qué dice )?(?:in |im |en )?${the}(?:(?<word>${ordinals})|(?<digit>[1-9]))(?: ${aThing})?(?: (?:say|say about it|about|please|bitte|zusammen|vor|auf|por favor))?\\W*$`,
  'i',
)
const wantsMoreInChinese =
  /^(?:详细|詳細)?(?:说说|說說|讲讲|講講|看看|读一下)?(?<word>第[一二三四五]|最后一)(?:个|個|条|條|篇)(?:详细|詳細|的详情|说说|讲讲|呢)?[。？?]?$/

const namedPlaces = places.map(([place, words]) => {
  // Chinese leaves no gap between words.
  const [others, chinese] = [words.replace(/\|[^|]*$/, ''), words.split('|').at(-1)]
  return [place, new RegExp(`(?<!\\p{L})(?:${others})(?!\\p{L})|${chinese}`, 'iu')] as const
})

/** "The second one", as 2, and the last as -1. */
export function ordinalIn(text: string): number | null {
  return namedPlaces.find(([, words]) => words.test(text))?.[0] ?? null
}

/** "Tell me more about the second": the place of a source in the last answer, -1 for its last. */
export function sourceMeant(text: string): number | null {
  return placeIn(text, [wantsMore, wantsMoreInChinese])
}

/** "And the second one?": the place of something that the last answer lists. A number alone may answer a question. */
export function itemMeant(text: string): number | null {
  return /^\W*\d\W*$/.test(text) ? null : placeIn(text, [speaksOfItem])
}

function placeIn(text: string, patterns: readonly RegExp[]): number | null {
  const message = oneLine(textOf(text))
  if (message.length > longest) return null
  const found = patterns.map((pattern) => pattern.exec(message)).find((match) => match)
  const { word = '', digit } = found?.groups ?? {}
  if (digit) return Number(digit)
  return (word && places.find(([, words]) => new RegExp(`^(?:${words})$`, 'i').test(word))?.[0]) || null
}

/** The number of the source behind the first, second or last item of an answer: it may list them in an order of its own. */
export function sourceOfItem(answer: string, place: number): number | null {
  const items = answer.split(/^(?:[-*+•]|\d+[.)]|#{2,4}(?= ?\d+[.)]))\s+/m).slice(1)
  const item = items.at(place > 0 ? place - 1 : place)
  const number = items.length > 1 && item ? /\[(\d{1,2})\](?!\()/.exec(item)?.[1] : undefined
  return number ? Number(number) : null
}
