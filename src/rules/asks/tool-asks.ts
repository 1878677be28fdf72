import { asksForWriting, asksOfNow } from '#rules/asks/fresh-asks'
import { anyOf } from '#rules/phrases'
import { oneLine, textOf } from '#rules/text'

/** An order to look something up holds whatever else stands there. */
const lookUp = anyOf(
  `search, look up, google, wikipedia, wiki, browse, fetch, check online, such, suche, nachschlagen, schlag nach, busca, buscar,
  cherche, cerca, pesquise, near me, nearby, in meiner nähe, in der nähe, cerca de mí, cerca de aquí, près de moi`,
  'i',
)
/** These change, and no model hears of it. */
const offices = anyOf(
  `president, prime minister, chancellor, ceo, chief executive, secretary general, secretary-general, pope, king, queen, emir,
  chairman, chairperson, governor, mayor, manager, head coach, coach, captain, champion, title holder, speaker, chief justice,
  präsident, präsidentin, bundeskanzler, kanzler, kanzlerin, papst, könig, königin, bürgermeister, bürgermeisterin, trainer,
  presidente, presidenta, papa, rey, reina, alcalde, alcaldesa, président, maire, roi, reine, sindaco`,
  'i',
)
const fresh = anyOf(
  `current, currently, latest, today, tonight, now, recent, recently, this year, this month, this week, last year, last month,
  last week, next year, next month, next week, price, score, weather, news, headline, exchange rate, stock,
  near, nearby, open, opening hours, next season, next episode, release date, come out`,
  'i',
)
const year = /(?<!\d)20(?:2[4-9]|3\d)(?!\d)/
const product = /\b(?:vexora|vexo ai)\b/i
const lasting = [
  /^\s*(?:how|wie) (?:deep|tall|high|far|big|large|long|old|fast|heavy|wide|thick|hot|cold|tief|groß|hoch|weit|lang|alt|schnell|schwer|breit|dick|heiß|kalt) (?:is|are|was|were|ist|sind|war|waren)(?!\w)/i,
  // "Where can I skate?" asks for places that are open now.
  /^\s*(?!where (?:can|could|should|do|does)\b)(?:what|who|where|when|why|how|which)\s+(?:is|are|was|were|does|do|did|can|could|would|should|wrote|invented|built|founded|discovered|painted|composed|directed|created|developed|designed)(?!\w)/i,
  /^\s*(?:explain|define|describe|meaning of|difference between|tell me (?:what|about))(?!\w)/i,
  /^[\s¿¡]*(?:was (?:ist|sind|bedeutet|war)|wer war|warum|wieso|wie funktioniert|erkläre?|qué (?:es|son|significa)|quién fue|por qué|cómo funciona|explica|qu'est-ce que|qui était|pourquoi|explique|cos'è|perché|spiega|o que é|por que|explique)(?!\p{L})/iu,
  /^\s*(?:什么是|為什麼|为什么|解释|なぜ|どうして)|(?:是什么|是什麼|とは(?:何)?(?:ですか)?)[？?]?\s*$/,
]

/**
 * Whether a model knows the answer by itself: what photosynthesis is, it has learnt long since. Whoever asks for research
 * wants it looked up all the same.
 */
export function knowledgeGate89(text: string, isResearch: boolean): boolean {
  const message = textOf(text)
  const mayHaveChanged = [product, /https?:\/\//i, lookUp, year, fresh, offices].some((sign) => sign.test(message))
  if (isResearch || mayHaveChanged || asksOfNow(message)) return false
  // "I love the sea. Why is it blue?" asks in its second sentence alone.
  const sentences = message.split(/(?<=[.!?。！？])\s*/).filter((sentence) => sentence.trim())
  const questions = sentences.filter((sentence) => /[?？]$/.test(sentence))
  const asked = questions.length > 0 ? questions : sentences.slice(0, 1)
  return asked.every((sentence) => lasting.some((start) => start.test(sentence)))
}

const sum =
  /\d\s*(?:[-+*/×÷^=]|x(?=\s*\d)|plus|minus|times|multiplied by|divided by|mal|durch|geteilt durch|por|más|menos|entre|fois|moins|plus|divisé par|per|加|减|減|乘|除)\s*\(?\s*\d/i
const question =
  /[?？؟]|^\s*(?:who|what|which|when|where|how|did|is|are|was|has|find|check|tell|show|list|wer|was|welche|wann|wo|wie|finde|zeig|sag|nenn|quién|qué|cuál|cuándo|dónde|cuánto|encuentra|dime|muestra|qui|quel|quand|où|combien|trouve|dis|chi|quale|quando|dove|trova)(?!\p{L})|谁|誰|什么|什麼|哪|多少|几|怎么|怎麼|何|どこ|いつ|いくら/iu

const refusals = [
  /(?<!\w)(?:don't|do not|dont|never|nicht|no|ne)(?!\w)[^.!?\n]{0,16}(?<!\w)(?:search (?:the web|online|for it)|google|look (?:it|this|that|anything) up|browse|im netz suchen|im internet suchen|googeln|busques|cherche)(?!\w)/i,
  /(?<!\w)(?:without|ohne|sin|sans)(?!\w)[^.!?\n]{0,16}(?<!\w)(?:searching|googling|looking it up|the web|the internet|websuche|im netz zu suchen|buscar|internet|chercher)(?!\w)/i,
  /不要(?:搜索|上网|联网)|検索し(?:ない|なくて)/,
]

/** The user wants an answer without the web. */
export function refusesWeb(text: string): boolean {
  const message = oneLine(textOf(text)).replaceAll('’', "'")
  return refusals.some((refusal) => refusal.test(message))
}

/**
 * Whether a model could want a tool for a message. Small talk, sums and what it is to write itself need none, and each
 * tool that it hears of costs time and leads small models astray.
 */
export function mayNeedTools(text: string): boolean {
  const message = oneLine(textOf(text))
  if (!message || sum.test(message) || asksForWriting(message) || refusesWeb(message)) return false
  return question.test(message) || lookUp.test(message)
}
