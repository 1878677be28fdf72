import { timesIn } from '#rules/asks/reminder-asks'
import { anyOf } from '#rules/phrases'
import { begunLarge, oneLine } from '#rules/text'
import type { RuleArguments } from '#rules/time/schedule'
import { ruleArgumentsOf } from '#rules/time/spoken-time'

/** Something that is to be found out or written again and again, as a message plainly orders it. */
export interface RoutineAsk {
  /** What is to be done each time, without the time. */
  text: string
  args: RuleArguments | EventArguments
}

/** What comes at no hour: when the app opens, or when the user has been quiet for a while. */
export interface EventArguments {
  on: 'startup' | 'idle'
  after_minutes?: number
}

const polite = String.raw`(?:(?:please|bitte|por favor|s'il te plaît|请)[,\s]*)?(?:(?:can|could|would|will) you (?:please )?|(?:kannst|könntest|würdest) du (?:mir )?(?:bitte )?|(?:puedes|podrías) |(?:peux|pourrais)-tu )?`
/** What is asked of an assistant, and of nobody else. */
const order = new RegExp(
  `^${polite}(?:${[
    // English
    "(?:tell|give|show|send|write|read|bring|get|fetch|find|ask) me|summari[sz]e|sum up|check|look up|look into|search(?: for)?|research|investigate|list|suggest|write|draft|translate|brief me|let me know|what(?:'s| is| are)|how(?:'s| is)",
    '(?:an? |the |my )?(?:short |brief |quick )?(?:summary|overview|briefing|digest|report|recap|weather|forecast|news|quote|joke|review)',
    // German
    '(?:sag|sage|gib|gebe|zeig|zeige|schick|schicke|schreib|schreibe|nenn|nenne|erzähl|erzähle|such|suche|lies) mir|fass(?:e)?|prüf(?:e)?|schau(?:e)? nach|frag(?:e)? mich|such(?:e)?|recherchier(?:e)?|schreib(?:e)?|liste|informier(?:e)? mich|berichte mir|(?:mir )?sagen|(?:mir )?geben|wie (?:ist|wird)|was (?:ist|sind|gibt)',
    '(?:eine[n]? |die |den |das |mein(?:e|en)? )?(?:kurze[n]? |kleine[n]? )?(?:zusammenfassung|überblick|übersicht|wetter(?:bericht)?|vorhersage|nachrichten|neuigkeiten|bericht|witz|zitat|rückblick)',
    // Spanish and French
    '(?:dime|pregúntame|dame|muéstrame|mándame|envíame|escríbeme|búscame|cuéntame)|resume|resúmeme|comprueba|investiga|busca|(?:un |el |la |las |mi )?(?:resumen|tiempo|pronóstico|noticias|informe)',
    '(?:dis|demande|donne|montre|envoie|écris|cherche)[- ]moi|résume|vérifie|(?:un |une |la |le |les |mon )?(?:résumé|météo|actualités|nouvelles|rapport)',
  ].join('|')})(?!\\p{L})`,
  'iu',
)
const orderInChinese =
  /^(?:请|麻烦)?(?:你)?(?:告诉我|问我|给我|帮我|总结|查一?下|搜索|研究|调查|写)|(?:天气|新闻|总结|摘要)$/u

/** "Tell me why I wake up every night" asks once. */
const clauses = anyOf(
  `why, how, what, who, when, where, which, whether, if, warum, wieso, wie, was, wer, wann, wo, welche, welcher, ob, wenn, por qué, cómo, qué,
  quién, cuándo, si, pourquoi, comment, qui, quand`,
  'i',
)
/** "A recipe that I can cook every day", "a poem about weekends", "museums open on weekdays". */
const habits =
  /(?<!\p{L})(?:i|we|you|he|she|they|to|that|ich|wir|man|er|sie|que|qui|puedo|je|on)(?!\p{L})|(?<!\p{L})(?:for|of|from|about|open|closed|free|für|von|über|offen|geöffnet|para|de|sobre|abiert[oa]s?|pour|sur|ouverte?s?)$/iu
/** "Daily exercises" and "hourly rates" are asked for once. */
const adjective = /^(?:daily|hourly|monthly)$/i
const longest = 300

/** Whatever leaves a doubt is for a model to read. */
export function routineAsk(message: string, now: number, zone: string): RoutineAsk | null {
  if (message.length > longest) return null
  const text = oneLine(message)
    .replace(/(?:[\s,]+(?:please|bitte|por favor))?[\s.!?。！？]*$/iu, '')
    .replaceAll('’', "'")
    .replace(/^[¿¡]/, '')
  if (/(?<!\d)[.!?。！？]\s+\S/.test(text)) return null
  const event = eventIn(text)
  if (event) return isOrder(event.text) ? { ...event, text: sentence(event.text) } : null
  // "Every evening tell me the weather of tomorrow" names another one, which belongs to what is asked.
  const [time, ...others] = timesIn(text).filter(({ said }) => said.every || said.everyMinutes)
  // Six is an hour for news and weather, where a reminder means the evening.
  if (time?.said.clock?.h === 6) time.said.part ??= 9
  const args = time && ruleArgumentsOf(time, now, zone)
  if (!args || others.length > 0) return null
  const before = text.slice(0, time.start).replace(/[\s,]+$/u, '')
  const after = text.slice(time.end).replace(/^[\s,:—–-]+/u, '')
  const isInFront = before === ''
  // "Tell me every morning at 7 …", "… every morning at 7": anywhere else the time belongs to what is asked.
  if (!isInFront && after && !isOrderAlone(before)) return null
  if (!isInFront && !after && (clauses.test(before) || (!time.said.clock && habits.test(before)))) return null
  if (!isInFront && after && adjective.test(text.slice(time.start, time.end).trim())) return null
  const thing = `${before}${before && after && !/\p{Script=Han}$/u.test(before) ? ' ' : ''}${after}`
  return isOrder(thing) ? { text: sentence(thing), args } : null
}

const isOrder = (text: string) => order.test(text) || orderInChinese.test(text)
const isOrderAlone = (text: string) => /^(?:,?\s*(?:please|bitte))?$/i.test(text.replace(order, ''))

/** As it will be sent: nobody asks "could you" each morning. */
function sentence(text: string): string {
  return begunLarge(text.replace(new RegExp(`^${polite}`, 'iu'), '').trim())
}

const opening =
  "(?:when(?:ever)?|every time|each time) (?:i (?:open|start)|you start|the app (?:opens|starts))(?: the app| vexora| you| up)*|(?:immer )?(?:wenn|sobald) ich (?:die app|vexora|dich) (?:öffne|starte)|beim (?:öffnen|start)(?: der app| von vexora)?|(?:cuando|cada vez que) (?:abra|abro) (?:la app|vexora)|(?:quand|chaque fois que) j'ouvre (?:l'app(?:li(?:cation)?)?|vexora)"
const quiet =
  "(?:when(?:ever)?|if) (?:i'm|i am|i have been|i've been) (?:idle|quiet|away) for (?<en>\\d+) (?<enUnit>minutes?|hours?)|wenn ich (?<de>\\d+) (?<deUnit>minuten?|stunden?) (?:lang )?(?:nichts (?:schreibe|sage|tue)|weg bin|still bin)"
const events = [
  { on: 'startup', words: opening },
  { on: 'idle', words: quiet },
] as const

function eventIn(text: string): { text: string; args: EventArguments } | null {
  for (const { on, words } of events) {
    const found =
      new RegExp(`^(?:${words})[\\s,:]+(?<first>.+)$`, 'iu').exec(text) ??
      new RegExp(`^(?<last>.+?),?\\s+(?:${words})$`, 'iu').exec(text)
    if (!found) continue
    const { first, last = '', en, enUnit = '', de, deUnit = '' } = found.groups ?? {}
    const minutes = Number(en ?? de ?? 0) * (/^(?:h|st)/i.test(enUnit || deUnit) ? 60 : 1)
    return { text: first ?? last, args: { on, ...(on === 'idle' && { after_minutes: minutes }) } }
  }
  return null
}
