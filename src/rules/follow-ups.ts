import { asksForWriting, speaksOfSelf } from '#rules/fresh-asks'
import { goingOn, type LiveAsk } from '#rules/live-asks'
import { markets } from '#rules/live-words'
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
  sicher, wahr, richtig, stimmt, danke, fuente, fuentes, significa, por qué, explica, seguro, verdad, correcto, gracias, pourquoi, merci`,
  'i',
)
const ofTalkElsewhere = /来源|來源|为什么|為什麼|意思|谢谢|謝謝/
/** "Is it safe to eat raw eggs?" means nothing by "it". */
const ofNothing =
  /(?<!\p{L})(?:is|was|would|will|isn't) it .*(?<!\p{L})(?:to|that|than|or)(?!\p{L})|(?<!\p{L})(?:ist|wäre|es) .*(?<!\p{L})zu(?!\p{L})/iu
/** A name that the question brings along makes it one of its own. */
const named = /(?<=\p{L}[\s,]+)\p{Lu}\p{L}+|\p{L}+[ -]?\d{2,}/u
const longest = 80
const longestTopic = 100

/** "And the year before?" and "Does it have a better battery?", with what was looked up for the question before. */
export function searchOn(text: string, before: LiveAsk): LiveAsk | null {
  const message = oneLine(textOf(text)).replaceAll('’', "'")
  const goesOn = goingOn.test(message)
  const isQuestion = goesOn || /[?？]\s*$/.test(message)
  if (!isQuestion || message.length > longest || speaksOfSelf(message) || asksForWriting(message)) return null
  if (ofTalk.test(message) || ofTalkElsewhere.test(message)) return null
  const meansIt =
    (pronouns.test(message) || pronounsElsewhere.test(message)) && !named.test(message) && !ofNothing.test(message)
  const topic = cut(topicOf(before).replace(/[\s?？.!]+$/, ''), longestTopic)
  return topic && (goesOn || meansIt) ? { type: 'web_search', q: `${topic}: ${message}`, input: topic } : null
}

function topicOf({ type, q = '', input, city, coin = '', title = '' }: LiveAsk): string {
  if (type === 'web_search') return input ?? q
  if (type === 'share') return `${markets.find(([symbol]) => symbol === q)?.[1].split(',')[0] ?? q} share price`
  if (type === 'exchange') return `${q} exchange rate`
  if (type === 'crypto') return coin && `${coin} price`
  if (city !== undefined) return city && `${type === 'clock' ? 'time' : 'weather'} in ${city}`
  return q || title
}
