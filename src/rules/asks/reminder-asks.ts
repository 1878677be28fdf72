import { pointsBack } from '#rules/asks/pointing'
import { anyOf } from '#rules/phrases'
import { begunLarge, oneLine, textOf } from '#rules/text'
import { dayText, instantIn, partsIn, twoDigits } from '#rules/time/calendar'
import type { RuleArguments } from '#rules/time/schedule'
import { piecesOf, ruleArgumentsOf, type SpokenTime, timeFrom } from '#rules/time/spoken-time'
import { parts } from '#rules/time/time-words'

/** What a message plainly wants of reminders. Whatever leaves a doubt is for a model to read. */
export type ReminderAsk =
  /** Without `args` no time was named. Without `text` it's about what was told last. */
  | { wants: 'create'; text: string; args: RuleArguments | null }
  | { wants: 'list' }
  /** All of them. */
  | { wants: 'clear' }
  /** Without a name it's the one that was spoken of last. */
  | { wants: 'remove' | 'done' | 'run'; name: string }
  | { wants: 'change'; name: string; when: string }

const polite = String.raw`(?:(?:hey|ok|okay|please|bitte|por favor|s'il te plaît|请),?\s+)?`
const start = (pattern: string) => new RegExp(`^${polite}(?:${pattern})(?![\\p{Script=Latin}\\p{N}])[,:]?\\s*`, 'iu')

/** Each with what it is about when nothing more is said. */
const leads: readonly [lead: RegExp, otherwise: string][] = [
  [
    start(
      `(?:(?:can|could|will|would) you )?(?:please )?(?:remind me|set (?:me )?a reminder|don't let me forget)(?: again)?`,
    ),
    '',
  ],
  [start('(?:(?:can|could) you )?(?:please )?set (?:me )?(?:a|the) timer'), 'Timer'],
  [start('(?:(?:can|could) you )?(?:please )?set (?:me )?an alarm'), 'Alarm'],
  [start('(?:reminder|erinnerung|recordatorio|rappel)(?=:)'), ''],
  [start('(?:(?:can|could) you )?(?:please )?wake me(?: up)?'), 'Wake up'],
  [start('weck(?:e)? mich(?: bitte)?'), 'Aufstehen'],
  [start('(?:stell(?:e)?|setz(?:e)?) (?:mir )?(?:bitte )?(?:einen|den) wecker'), 'Wecker'],
  [start('erinner(?:e|st du)? mich(?: bitte)?(?: (?:noch ?mal|nochmals|wieder))?'), ''],
  [start('(?:stell(?:e)?|setz(?:e)?) (?:mir )?(?:bitte )?(?:einen|den) timer'), 'Timer'],
  [start('(?:recuérdame|recuerdame|avísame)(?: otra vez| de nuevo)?'), ''],
  [start('rappelle[- ]moi(?: encore)?'), ''],
  [start('pon(?:me)? (?:un|el) (?:temporizador|cronómetro)'), 'Temporizador'],
  [start('pon(?:me)? (?:una|la) alarma'), 'Alarma'],
  [start('despiértame'), 'Despertarse'],
  // "Timer 10 minutes": what else is said of timers and alarms begins with no number.
  [/^timer:? (?=\d)/i, 'Timer'],
  [/^(?:wecker|alarma?):? (?=\d)/i, 'Alarm'],
  [/^(?:请)?(?:记得)?提醒(?:我|一下我)/u, ''],
  [/^(?:请)?(?:叫醒我|叫我起床)/u, '起床'],
  [/^(?:请)?叫我/u, ''],
  [/^(?:请|帮我)*(?:设置?|定)(?:一?个)?闹钟/u, '闹钟'],
  [/^(?:请|帮我)*(?:设置?|定)(?:一?个)?(?:计时器|定时器|倒计时)/u, '计时器'],
]

const mornings = ['Wake up', 'Aufstehen', 'Wecker', 'Alarm', 'Alarma', 'Despertarse', '起床', '闹钟']

/** Other orders of the same words. */
const inOrder: readonly [RegExp, string][] = [
  [/^(?:kannst|könntest|würdest) du mich (?:bitte )?(.+?) erinnern(?:,\s*(.+))?$/iu, 'erinnere mich $1 $2'],
  [/^(?:kannst|könntest|würdest) du mich (?:bitte )?(.+?) wecken$/iu, 'weck mich $1'],
  [/^set (?:me )?an? (.+?)[ -]timer$/i, 'set a timer for $1'],
  [/^(\d.{1,20}?)[ -]timer$/i, 'set a timer for $1'],
  [/^(?:请|帮我)*(?:设置?|定)(?:一?个)?(.+?)的?(计时器|定时器|倒计时|闹钟)$/u, '设$2$1'],
]
/** "That I have to call Tom" is "call Tom". */
const duty = /^(?:i (?:have to|need to|must|should|want to)\s+(.+)|ich (.+?) (?:muss|soll|sollte|will|wollte))$/iu

/** What joins the wish and the thing. */
const link =
  /^(?:to|that|about|of|for|daran,?\s*dass|daran,?|dass|an\s+(?:den|die|das|dem|meinen|meine|mein)(?!\p{L})|an|ans|de que|que|de|du|des|d['’]|qu['’]|:|—|-|要|去)(?![\p{Script=Latin}\p{N}])\s*|^(?:d|qu)['’]/iu

/** These words lead to something else than a time, or ask for what was said. */
const conditions =
  /(?<!\p{L})(?:before|after|when|if|once|unless|until|while|what|how|who|why|which|where|whether|bevor|nachdem|wenn|sobald|falls|bis|vor dem|vor der|nach dem|nach der|was|wie|wer|warum|welche[rsn]?|wo|ob|antes|después|cuando|si|hasta|qué|cómo|quién|avant|après|quand|lorsque|jusqu|comment|pourquoi)(?!\p{L})|之前|以前|的时候|如果|什么|怎么/iu

const hours =
  /(?:between|from|zwischen|von|entre|de|从)\s*\d{1,2}(?::\d\d)?\s*(?:h|uhr|am|pm|点)?\s*(?:and|to|und|bis|y|a|et|à|-|–|到)\s*\d/iu

/** "…, note it" means the reminder itself. */
const ending =
  /(?:[,，]\s*(?:(?:please |bitte )?(?:note|record) (?:it|that)(?: down)?|write (?:it|that) down|(?:bitte )?eintragen|anótalo|apúntalo|note-le|记一下|记下来))?(?:,?\s+(?:please|bitte|por favor|s['’]il te plaît|thanks|thank you|danke|gracias|merci))?[\s.!?。！？]*$/iu
const longest = 300

/** `lastSpokenOf` tells whether "it" can be a reminder: the last answer was about one. */
export function reminderAsk(message: string, now: number, zone: string, lastSpokenOf = false): ReminderAsk | null {
  if (message.length > longest) return null
  const text = oneLine(message).replace(ending, '').replaceAll('’', "'").replace(/^[¿¡]/, '')
  if (lists.some((pattern) => pattern.test(text))) return { wants: 'list' }
  if (clears.test(text)) return { wants: 'clear' }
  return (
    ended(text, lastSpokenOf) ??
    moved(text, lastSpokenOf) ??
    ((lastSpokenOf && repeated(text, now, zone)) || made(text, now, zone, lastSpokenOf))
  )
}

/** The whole message is a time, as an answer to "When?" or after "make it". */
export function wholeTime(text: string): SpokenTime | null {
  const said = text.trim().replace(ending, '')
  const pieces = piecesOf(said)
  const time = pieces.length > 0 ? timeFrom(pieces, 0, true) : null
  return time && time.end >= said.length ? time : null
}

/** The only time that a text names, wherever it stands. */
export function timeIn(text: string): SpokenTime | null {
  const found = timesIn(text)
  return found.length === 1 ? found[0]! : null
}

export function timesIn(text: string): SpokenTime[] {
  const pieces = piecesOf(text)
  const found: SpokenTime[] = []
  for (let place = 0; place < pieces.length; place += 1) {
    if (pieces[place]!.start < (found.at(-1)?.end ?? 0)) continue
    const time = timeFrom(pieces, place)
    if (time) found.push(time)
  }
  return found
}

function made(message: string, now: number, zone: string, lastSpokenOf: boolean): ReminderAsk | null {
  const text = inOrder.reduce((said, [words, other]) => said.replace(words, other), message).trim()
  const found = leadIn(text)
  if (!found || /(?<!\d)[.!?。！？]\s+\S/.test(found.rest)) return null
  const { rest, otherwise, before } = found
  const ahead = before ? null : aheadOf(rest, now, zone)
  if (ahead) return ahead
  const parted = part(rest)
  if (!parted) return null
  const time = before ?? parted.time
  if (before && parted.time) return null
  // Nobody gets up at seven in the evening.
  if (time?.said.clock && mornings.includes(otherwise)) time.said.part ??= 9
  const thing = parted.thing.replace(link, '').trim().replace(duty, '$1$2')
  if (conditions.test(parted.thing) || speaksOfTime(parted.thing) || goesOn.test(parted.thing)) return null
  // "Tom at 5 and Ann at 6" are two, and "between 9 and 17" belongs to the time.
  if (time && (hours.test(parted.thing) || timesIn(parted.thing).some(({ said }) => said.clock))) return null
  // "On 3/4 at nine" is another day than today, whichever it is.
  if (time && Object.keys(time.said).every((name) => ['clock', 'part'].includes(name)) && otherDay.test(parted.thing))
    return null
  const args = time && (earlyArguments(time, thing, now, zone) ?? ruleArgumentsOf(time, now, zone))
  // "Remind me of the recipe" may want the recipe itself.
  if (!time && (!thing || thing === parted.thing.trim() || /^(?:of|about|an|de|du)\s/i.test(parted.thing))) return null
  if ([thing, parted.thing].some(pointsBack)) return lastSpokenOf ? { wants: 'create', text: '', args } : null
  return { wants: 'create', text: begunLarge(thing) || otherwise, args }
}

const otherDay = /^(?:on|am)\s(?!time)|^(?:el|le)\s(?:día\s)?\d|(?<!\d)\d{1,2}\/\d{1,2}(?!\d)/iu

/** Where the thing itself stands in an order whose time could not be read. */
const aThing = /(?:^|\s)(?:to|that|an (?:den|die|das|meine|meinen)|an|ans|daran,? dass|que|de|d['’])\s+(\S.*)$/iu
/** "Remind me what we said" asks for something that is known. */
const asksBack =
  /^(?:again |noch ?mal )?(?:what|how|who|why|which|where|whether|was|wie|wer|warum|welche[rsn]?|wo|ob|qué|cómo|quién|cuál|dónde|ce que|comment|qui|什么)(?!\p{L})/iu

/**
 * What an order to remind is about, where neither its words nor a model gave its time. Null for what only begins like one;
 * `isTimed` leaves those that speak of no time as well.
 */
export function untimedOrder(text: string, isTimed: boolean): string | null {
  const { rest = '', otherwise = '' } = leadIn(oneLine(text).replace(ending, '')) ?? {}
  if ((!rest && !otherwise) || asksBack.test(rest)) return null
  const senses = piecesOf(rest).flatMap(({ words }) => words.map(({ sense }) => sense))
  if (isTimed && !senses.some((sense) => ['every', 'unit', 'day', 'weekday', 'fromNow', 'part'].includes(sense)))
    return null
  return begunLarge(aThing.exec(rest)?.[1] ?? rest) || otherwise
}

const units =
  'minutes?|mins?|hours?|days?|weeks?|minuten?|stunden?|tage?|wochen?|minutos?|horas?|días?|semanas?|heures?|jours?|semaines?'
const earlier = 'before|prior to|ahead of|vor|antes del?|avant'
const ahead = new RegExp(`^(?<amount>.{0,20}?(?:${units})) (?:${earlier}) (?<event>.+)$`, 'iu')
const little = /^(?:my|the|our|meine[mr]|unsere[mr]|de[mrn]|mi|el|la|mon|ma|le)\s+/i

/** "Three hours before my flight at 18:00 tomorrow". Without the time of the event nobody knows when that is. */
function aheadOf(rest: string, now: number, zone: string): ReminderAsk | null {
  const { amount = '', event = '' } = ahead.exec(rest)?.groups ?? {}
  const minutes = wholeTime(amount)?.said.fromNow
  const time = minutes ? timeIn(event) : null
  const thing =
    time &&
    `${event.slice(0, time.start)} ${event.slice(time.end)}`
      .replace(/\s+/g, ' ')
      .trim()
      .replace(little, '')
      .replace(link, '')
  if (!thing || conditions.test(thing)) return null
  const at = textOf((earlyArguments(time, thing, now, zone) ?? ruleArgumentsOf(time, now, zone))?.at)
  if (!at) return null
  const [y, mo, d, h, mi] = at.split(/\D/).map(Number)
  const start = instantIn({ y: y!, mo: mo!, d: d!, h: h!, mi: mi! }, zone)
  const told = partsIn(start - minutes! * 60_000, zone)
  // "Tomorrow" would be another day by then.
  const when = [dayText(told) !== at.slice(0, 10) && at.slice(0, 10), time.said.clock && at.slice(11)]
  return {
    wants: 'create',
    text: `${begunLarge(thing)}, ${when.filter(Boolean).join(' ')}`,
    args: { at: `${dayText(told)} ${twoDigits(told.h)}:${twoDigits(told.mi)}` },
  }
}

/** The time that such a message names isn't the one at which to remind. */
export const isRelative: (message: string) => boolean = (message) => relative.test(message)
const relative = new RegExp(
  `(?<!\\p{L})(?:${units}) (?:${earlier}|after|nach|después de|après)(?!\\p{L})|(?:前|后)\\s?(?:\\d|[一二两三四五六七八九十半])+个?(?:分钟|小时|天|周)`,
  'iu',
)

/** Whoever is late for these has missed them. */
const journeys = anyOf(
  `flight, plane, airport, boarding, the train, my train, train station, ferry, flug, flieger, flugzeug, flughafen, den zug, zum zug, zug, bahnhof,
  fähre, vuelo, avión, aeropuerto, el tren, mi tren, mon vol, le vol, avion, aéroport, mon train, le train, 飞机, 航班, 机场, 火车, 高铁`,
  'i',
)

/** "Tomorrow at 6 to leave for the airport": of two hours that may be meant, the one that is never too late. */
function earlyArguments({ said, ...where }: SpokenTime, thing: string, now: number, zone: string) {
  const { clock, part, every } = said
  if (!clock || clock.isExact || clock.h >= 7 || part !== undefined || every || !journeys.test(thing)) return null
  const { at } = ruleArgumentsOf({ said, ...where }, now, zone) ?? {}
  const isToday = textOf(at).startsWith(dayText(partsIn(now, zone)))
  return isToday ? null : ruleArgumentsOf({ said: { ...said, part: parts.morning }, ...where }, now, zone)
}

/** "18:00" where a message said "at 6", and the morning was taken for the sake of a journey. */
export function laterHour(message: string, thing: string, now: number, zone: string): string {
  const time = isRelative(message) ? null : timeIn(message)
  return time && earlyArguments(time, thing, now, zone)
    ? `${time.said.clock!.h + 12}:${twoDigits(time.said.clock!.mi)}`
    : ''
}

/** "Remind me …", perhaps after a time: "tomorrow at five, remind me …". */
function leadIn(text: string): { rest: string; otherwise: string; before: SpokenTime | null } | null {
  for (const [lead, otherwise] of leads) {
    const found = lead.exec(text)
    if (found) return { rest: text.slice(found[0].length), otherwise, before: null }
  }
  const before = timeFrom(piecesOf(text), 0)
  const rest = before && text.slice(before.end).replace(/^[\s,]+/, '')
  if (!rest) return null
  for (const [lead, otherwise] of leads) {
    const found = lead.exec(rest)
    if (found) return { rest: rest.slice(found[0].length), otherwise, before }
  }
  return null
}

/** It begins as an order to remind, whatever it says of the time. */
export const ordersReminder = (text: string): boolean => leads.some(([lead]) => lead.test(text.trim()))

const seconds =
  /(?:(?<!\p{L})(?:in|for|auf|für|von|de|en|dans|pour) )?(?:\d+|an?|einer?|ein paar|a few|una?|unos)[ -]?(?:seconds?|secs?|sekunden?|segundos?|secondes?)(?!\p{L})|[\d一二两三四五六七八九十]+\s?秒(?:后|之后|钟)?/iu
export const namesSeconds = (text: string): boolean => seconds.test(text)
/** With a minute in their place, so that the rest can be read. */
export const withoutSeconds = (text: string): string => oneLine(text.replace(seconds, ' in 1 minute '))

/** The time stands before the thing or after it. Null where two times could each be the one. */
function part(rest: string): { time: SpokenTime | null; thing: string } | null {
  const timer = /^(?:for|auf|für|de|von|:)\s+/i.exec(rest)?.[0].length ?? 0
  const first =
    timeFrom(piecesOf(rest), 0) ??
    (timer > 0 ? shifted(timeFrom(piecesOf(rest.slice(timer)), 0, true), timer) : wholeTime(rest))
  const thing = first ? rest.slice(first.end).replace(/^[\s,]+/, '') : rest
  const last = timeAtEnd(thing)
  if (!last) return first ? { time: first, thing } : among(thing)
  const left = thing.slice(0, last.start).trim()
  // "Tickets for Friday" are bought before.
  if (dangling.test(left)) return { time: first, thing }
  if (!first) return { time: last, thing: left }
  // "On Friday to call Ann at five" is one time in two pieces.
  const both = { ...first.said, ...last.said }
  const isOne = !first.said.clock && !first.said.fromNow && Object.keys(last.said).join() === 'clock'
  return isOne ? { time: { ...first, said: both }, thing: left } : null
}

/** "That I have to go shopping tomorrow", which German says in another order. */
function among(thing: string): { time: SpokenTime | null; thing: string } {
  const time = timeIn(thing)
  const before = time ? thing.slice(0, time.start).trim() : ''
  if (!time || dangling.test(before)) return { time: null, thing }
  return { time, thing: `${before} ${thing.slice(time.end).trim()}` }
}

/** Of "morning and night" only the half was taken for the time. */
const goesOn = /(?<!\p{L})(?:and|or|und|oder|y|o|et|ou)$/iu

const dangling =
  /(?<!\p{L})(?:for|of|by|until|till|from|since|für|von|vom|bis|ab|para|hasta|pour|jusqu'à)(?: the| den| die| el| la| le)?$/iu

/** It begins with more of a time than was understood. */
function speaksOfTime(thing: string): boolean {
  const senses = piecesOf(thing)[0]?.words.map(({ sense }) => sense) ?? []
  return senses.some((sense) => ['every', 'unit', 'span', 'day', 'weekday', 'fromNow', 'half', 'part'].includes(sense))
}

const shifted = (time: SpokenTime | null, by: number) => time && { ...time, start: time.start + by, end: time.end + by }

/** The longest time with which the text ends. */
function timeAtEnd(text: string): SpokenTime | null {
  const pieces = piecesOf(text)
  for (const place of pieces.keys()) {
    const time = place > 0 ? timeFrom(pieces, place) : null
    if (time && time.end === pieces.at(-1)!.end) return time
  }
  return null
}

const lists: readonly RegExp[] = [
  /^(?:(?:please )?(?:show|list|tell)(?: me)? )?(?:all )?(?:my )?(?:routines|scheduled tasks|watched pages)$/i,
  /^(?:what|which) (?:is|do i have|have i|have you) (?:scheduled|planned)$|^what's (?:scheduled|planned)$|^(?:what|which) pages? (?:are you|do you) watch(?:ing)?$|^what are you watching$/i,
  /^(?:which|what) routines (?:do i have|are there)$|^(?:zeig(?:e)?(?: mir)? )?(?:alle )?meine (?:routinen|geplanten aufgaben)$|^welche routinen (?:habe ich|gibt es)$|^(?:was ist|was hast du) (?:alles )?geplant$|^was beobachtest du$/i,
  /^(?:(?:please )?(?:show|list|tell)(?: me)? )?(?:all )?(?:of )?(?:my )?(?:reminders|commitments)$/i,
  /^(?:what|which|any) (?:are my |)?reminders(?: do i have| have i(?: set)?| are (?:set|there|coming up))?$/i,
  /^(?:do i have|are there) (?:any )?reminders$/i,
  /^(?:what|when)(?:'s| is) my next reminder$|^(?:was|wann) ist meine nächste erinnerung$|^cuál es mi próximo recordatorio$/i,
  /^(?:zeig(?:e)?(?: mir)? )?(?:alle )?(?:meine )?erinnerungen$/i,
  /^(?:welche|was für) erinnerungen (?:habe ich|gibt es|sind gesetzt|stehen an)$/i,
  /^habe ich (?:noch )?erinnerungen$/i,
  /^(?:muéstrame )?mis recordatorios$|^qué recordatorios tengo$|^(?:montre-moi )?mes rappels$|^quels rappels (?:ai-je|j'ai)$/i,
  /^(?:我有(?:哪些|什么)提醒|(?:显示|查看)?我的提醒)$/u,
]

const clears =
  /^(?:please )?(?:delete|cancel|remove|clear|drop|erase) (?:all )?(?:of )?(?:my |the )?reminders$|^(?:bitte )?(?:lösch(?:e)?|entfern(?:e)?|streich(?:e)?) (?:bitte )?(?:alle |meine |alle meine |all meine )erinnerungen$|^alle (?:meine )?erinnerungen löschen$|^(?:borra|elimina|cancela) (?:todos )?(?:los|mis) recordatorios$|^(?:supprime|annule|efface) (?:tous )?(?:les|mes) rappels$|^(?:删除|取消|清空)(?:我的|我)?(?:所有|全部)?(?:的)?提醒$/iu

const it =
  'it|that|this|that one|that reminder|this reminder|the reminder|sie|es|das|die erinnerung|diese erinnerung|eso|esa|ese recordatorio|ça|ce rappel'
const removals: readonly RegExp[] = [
  /^(?:please )?(?:delete|cancel|remove|drop|forget) (?:the |my )?(?<name>.+?) reminder$/i,
  /^(?:please )?(?:delete|cancel|remove|drop|forget) (?:the |my )?reminder (?:about|to|for|of) (?:the )?(?<name>.+)$/i,
  /^(?:bitte )?(?:lösch(?:e)?|streich(?:e)?|entfern(?:e)?|vergiss) (?:bitte )?(?:die |meine )?erinnerung (?:an |ans |am |zum |zur |für |daran,? )(?:den |die |das |meinen |meine )?(?<name>.+)$/i,
  /^(?:borra|elimina|cancela|quita) el recordatorio (?:de |del |para )(?<name>.+)$/i,
  /^(?:supprime|annule|efface) le rappel (?:de |du |pour )(?<name>.+)$/i,
  /^(?:删除|取消)(?<name>.+)的提醒$/u,
  /^(?:please )?(?:cancel|delete|stop|turn off|switch off) (?:the |my )?(?<name>timer|alarm)$/i,
  /^(?:bitte )?(?:lösch(?:e)?|stopp(?:e)?|beende) (?:bitte )?(?:den |meinen )?(?<name>timer|wecker)$/i,
]
const removesIt = new RegExp(
  `^(?:please |bitte )?(?:delete|cancel|remove|drop|forget(?: about)?|lösch(?:e)?|streich(?:e)?|entfern(?:e)?|vergiss|borra|elimina|cancela|supprime|annule)(?: bitte)? (?:${it})(?: wieder| again)?$|^(?:取消|删除)(?:它|这个提醒|提醒)?$`,
  'iu',
)

function ended(text: string, isSpokenOf: boolean): ReminderAsk | null {
  for (const pattern of removals) {
    const name = pattern.exec(text)?.groups?.name
    if (name && !/^(?:that|this|die|diese)$/i.test(name)) return { wants: 'remove', name }
  }
  if (!isSpokenOf) return null
  const wants = removesIt.test(text) ? 'remove' : endsIt.test(text) ? 'done' : runsIt.test(text) ? 'run' : null
  return wants && { wants, name: '' }
}

const endsIt =
  /^(?:(?:yes|yep|ok|ja|sí|oui),?\s+)?(?:(?:it's|it is|that's|i'm|all|schon|ist|das ist|alles)\s+)?(?:done|finished|erledigt|fertig|gemacht|hecho|listo|fait|c'est fait)$|^(?:完成了|做完了|好了)$/iu
const runsIt = /^(?:run it now|do it now|jetzt ausführen|führ(?:e)? es jetzt aus|ejecútalo ahora|现在执行)$/iu

/** "Done buy milk", "mark buy milk as done". Whether there is such a thing is for the caller to look up. */
export function doneName(message: string): string | null {
  const text = oneLine(message).replace(ending, '')
  if (text.length > 120) return null
  const found = finishes.map((pattern) => pattern.exec(text)?.groups?.name).find(Boolean)
  return found ?? null
}

const finishes: readonly RegExp[] = [
  /^(?:done|mark|finish|finished)(?: with)?:? (?:the )?(?<name>.+?)(?: as done)?$/i,
  /^(?<name>.+?) (?:is done|ist erledigt|erledigt|está hecho|es fait)$/i,
]

/** "Again in ten minutes" is about the same thing. */
const repeats = [
  /^(?:snooze|schlummern?)(?: (?:it|that|this))?(?: (?:for|für|um))?\s+(?<when>.+)$/iu,
  /^(?:again|once more|nochmal|noch ?mal|noch einmal|wieder|otra vez|de nuevo|encore|再)\s*(?<when>.+)$/iu,
  /^(?<when>.+?)\s+(?:again|once more|nochmal|noch ?mal|noch einmal|wieder|otra vez|de nuevo|encore)$/iu,
]

function repeated(text: string, now: number, zone: string): ReminderAsk | null {
  const isBare = /^(?:snooze(?: it| that)?|schlummern?)$/i.test(text)
  const when = isBare ? '10 min' : repeats.map((pattern) => pattern.exec(text)?.groups?.when).find(Boolean)
  const time = when ? wholeTime(when) : null
  return time && { wants: 'create', text: '', args: ruleArgumentsOf(time, now, zone) }
}

const moves: readonly RegExp[] = [
  // So begins what the sheet of a task writes for the user.
  /^change my scheduled task "(?<name>.+)"\s*[—–-]\s*(?:(?:make|move|change) it(?: to)? |to )?(?<when>.+)$/i,
  /^(?:please )?(?:change|move|reschedule|postpone|shift|push|set) (?:the time of )?(?:the |my )?(?<name>.+?) reminder to (?<when>.+)$/i,
  /^(?:please )?(?:change|move|reschedule|postpone|shift) (?:the |my )?reminder (?:about|to|for|of) (?:the )?(?<name>.+?) to (?<when>.+)$/i,
  /^(?:bitte )?(?:verschieb(?:e)?|änder(?:e)?|verleg(?:e)?) (?:bitte )?(?:die |meine )?erinnerung (?:an |ans |am |zum |zur |für |daran,? )(?:den |die |das |meinen |meine )?(?<name>.+?) auf (?<when>.+)$/i,
  // Whoever asks looks whether there is a reminder of that name.
  /^(?:please )?(?:change|move|reschedule|postpone|shift) (?:the |my )(?<name>.+?)(?: one)? to (?<when>.+)$/i,
  /^(?:bitte )?(?:verschieb(?:e)?|verleg(?:e)?) (?:bitte )?(?:den |die |das |meinen |meine |mein )(?<name>.+?) auf (?<when>.+)$/i,
]
const movesIt: readonly RegExp[] = [
  /^(?<when>.+ (?:later|earlier|später|früher|más tarde|más temprano|plus tard|plus tôt))$/i,
  /^(?:(?:no|sorry|actually|oh|wait),? )*(?:make (?:it|that)|(?:change|move|shift|set|postpone) (?:it|that)(?: to| for)?|better|rather)\s+(?<when>.+?)(?: instead| please)?$/i,
  /^(?:(?:no|sorry|actually|oh|wait),? )+(?<when>(?:at|on|in|tomorrow)(?!\p{L}).*?)(?: instead)?$/iu,
  /^(?:(?:nein|ach|doch|nee),? )*(?:mach(?:e)?(?: (?:es|das|daraus|draus|sie))?|(?:verschieb(?:e)?|änder(?:e)?|verleg(?:e)?|stell(?:e)?) (?:es|sie|das)(?: auf| zu)?|lieber|besser|doch(?: lieber)?)\s+(?<when>.+?)(?: draus| daraus)?$/i,
  /^(?:no,? )?(?:mejor|cámbialo a|ponlo a|que sea|hazlo)\s+(?<when>.+)$/i,
  /^(?:non,? )?(?:plutôt|mets-le|change-le pour)\s+(?<when>.+)$/i,
  /^(?:改成|改到|换成|换到)\s*(?<when>.+)$/u,
]

/** "An hour later", in minutes; null when it says something else. */
export function shiftOf(when: string): number | null {
  const { amount = '', way = '' } =
    /^(?:um |by )?(?<amount>.+) (?<way>later|earlier|später|früher|más tarde|más temprano|plus tard|plus tôt)$/i.exec(
      when,
    )?.groups ?? {}
  const minutes = wholeTime(amount)?.said.fromNow
  return minutes ? minutes * (/^(?:earlier|früher|más temprano|plus tôt)$/i.test(way) ? -1 : 1) : null
}

function moved(text: string, isSpokenOf: boolean): ReminderAsk | null {
  for (const pattern of isSpokenOf ? [...moves, ...movesIt] : moves) {
    const { name = '', when = '' } = pattern.exec(text)?.groups ?? {}
    if (when && (wholeTime(when) || shiftOf(when))) return { wants: 'change', name, when }
  }
  return null
}
