import { anyOf } from '#rules/phrases'
import { begunLarge, oneLine, textOf } from '#rules/text'
import { dayText, instantIn, partsIn, twoDigits, wallText, wallTimeOf } from '#rules/time/calendar'
import { dayBeforeElsewhere, inEnglish, saysEachElsewhere } from '#rules/time/other-tongues'
import type { SpokenTime } from '#rules/time/said-time'
import { ruleArgumentsOf } from '#rules/time/said-to-rule'
import type { RuleArguments } from '#rules/time/schedule'
import { timeFrom } from '#rules/time/spoken-time'
import { piecesOf } from '#rules/time/time-pieces'
import { beforeMonthAlone, parts, type Sense } from '#rules/time/time-words'
import { remembered } from '#rules/worked-out-once'

/** "That I have to call Tom" is "call Tom", and "we've got the dentist" the dentist. */
const duties = [
  "(?:(?:i|we)(?:['’]ve| have|['’]m| am)? )?(?:(?:got|have|need|ought|want|supposed) to|gotta|must|should|wanna)(?: really)?",
  "(?:i|we)(?:['’]ve got| have got| have| got)(?! (?:been|had))",
  '(?:yo )?(?:tengo|tenemos|hay) que|debo|tengo|tenemos',
  "(?:je|on) doi[st]|nous devons|(?:il )?(?:(?:me|nous) )?faut(?! qu)|j['’]ai(?= (?:le|la|un|une|mon|ma) )",
  '(?:io )?devo|dobbiamo|bisogna|occorre',
  '(?:eu )?(?:tenho|temos) (?:que|de)|(?:eu )?preciso(?: de)?|é preciso',
].join('|')
const duty = new RegExp(
  `^(?:(?:${duties})\\s+(.+)|ich (.+?) (?:muss|soll|sollte|will|wollte)|(?:ich (?:muss|sollte)|muss(?: ich)?|sollte ich)\\s+(.+))$`,
  'iu',
)
/** "I have to call Tom" */
export const tellsDuty = (text: string): boolean => duty.test(text)
const withoutDuty = (thing: string): string => thing.replace(duty, '$1$2$3')

/** "Dass ich Mama anrufe" is "Mama anrufen", and "dass ich frei habe" tells of no duty. */
function asDuty(thing: string, isSubclause: boolean): string {
  const plain = withoutDuty(thing)
  const [, rest, verb = ''] = (isSubclause && deedOfMine.exec(plain)) || []
  return rest && !states.test(verb) ? `${rest} ${wholeVerb(verb)}` : plain
}
const deedOfMine = /^ich ((?:(?! und | oder |, ).)+) (\p{Ll}{3,})$/iu
const states = /^(?:hab|habe|hatte|bin|war|kann|darf|mag|werde|wurde|weiß|komme?|möchte?)$/iu

/** "Anrufen", of "anrufe" and "anruf"; "sammeln", of "sammle"; "füttern", of "füttere" and "fütter". */
function wholeVerb(said: string): string {
  if (/en$/.test(said)) return said
  if (/[^aeiouäöülrh]le$/.test(said)) return said.replace(/le$/, 'eln')
  if (/[^i]ere$/.test(said)) return said.replace(/ere$/, 'ern')
  return /(?:e|[^e]er|el)$/.test(said) && !/eel$|iel$/.test(said) ? `${said}n` : `${said}en`
}

/** What joins the wish and the thing. */
const link =
  /^(?:to|that|about|of|for|für|para que|para|pra|pour|per(?= (?:il|la|lo|i|gli|le)(?!\p{L})| l['’])|da?ran,?\s*dass|da?ran,?|dass|che|an\s+(?:den|die|das|dem|meinen|meine|mein)(?!\p{L})|an|ans|de que|que|de|di|du|des|d['’]|qu['’]|:|—|-|要)(?![\p{Script=Latin}\p{N}])\s*|^(?:d|qu)['’]/iu

/** These words lead to something else than a time, or ask for what was said. */
const conditions =
  /(?<!\p{L})(?:before|after|when|if|once|unless|until|while|what|how|who|why|which|where|whether|bevor|nachdem|wenn|sobald|falls|bis|vorm|vor dem|vor der|nach dem|nach der|was|wie|wer|warum|welche[rsn]?|wo|ob|antes|después|cuando|si|hasta|qué|cómo|quién|avant|après|quand|lorsque|jusqu|comment|pourquoi)(?!\p{L})|之前|以前|的时候|如果|什么|怎么/iu

const please = "please|pls|plz|bitte|por favor|porfa|s['’]il te pla[iî]t|stp|per favore|请"
const thanks = 'thanks|thank you|thx|danke|gracias|merci|grazie|obrigad[oa]|谢谢'
/** "To clean the coop instead", "to book a table for me" */
const aside =
  'as well|instead|then|dann|entonces|alors|allora|então|stattdessen|en su lugar|à la place|invece|em vez disso|for me|für mich|para m[ií]|pour moi|per me|(?:para|pra|por) mim'
const sighs = 'lol|lmao|(?:ha){2,}h?|(?:he){2,}|(?:ja){2,}|ugh|xx+|tho'
const note =
  '(?:please |bitte )?(?:note|record) (?:it|that)(?: down)?|write (?:it|that) down|(?:bitte )?eintragen|anótalo|apúntalo|note-le|记一下|记下来'
/** "…, note it" means the reminder itself. */
const ending = new RegExp(
  `(?:[,，]\\s*(?:${note}))?(?:[,，]?\\s+(?:${please}|${thanks}|${aside}|${sighs}))*[\\s,.:!?。！？]*$`,
  'iu',
)
const beginning = new RegExp(
  `^(?:(?:${please}|doch|mal|halt|dann|eben|noch|auch|also|también|aussi|anche|também|ok(?:ay)?|so)(?!\\p{L})[\\s,，]*)+`,
  'iu',
)

/** What a reminder is called: without "pls", "for me" and "instead". */
export function calledPlainly(thing: string): string {
  const bare = thing.trim().replace(beginning, '').replace(ending, '')
  // "¿Cómo va la rodilla?" ends as it begins.
  return begunLarge(withoutDuty(bare)) + (/^¿[^?]*$/.test(bare) ? '?' : '')
}

/** The whole message is a time, as an answer to "When?" or after "make it". */
export function wholeTime(text: string): SpokenTime | null {
  const said = text.trim().replace(ending, '')
  return timeOfAll(said) ?? inOtherTongue(said)
}

const inOtherTongue = remembered((said: string) => {
  for (const told of inEnglish(said)) {
    const time = timeOfAll(told)
    if (time) return { ...time, end: said.length }
  }
  return null
})

function timeOfAll(said: string): SpokenTime | null {
  const pieces = piecesOf(said)
  const time = pieces.length > 0 ? timeFrom(pieces, 0, true) : null
  return time && time.end >= said.length ? time : null
}

/** The longest part of a time that can be kept, and what is left over of it: "every first Tuesday" is no "every Tuesday". */
export function nearestTime(text: string): { time: SpokenTime; left: string } | null {
  const words = text.trim().split(/\s+/)
  const rhythm = wholeTime(text) ? null : rhythmIn(text)
  if (rhythm) return rhythm
  // "Every day until Sunday" without its "until" alone would come on Sundays.
  const each = timesIn(text).find(({ said }) => said.every)?.said
  const isOpen = !each || (each.every !== 'day' && !each.weekdays)
  const daysOf = ({ every, step, weekdays, from }: SpokenTime['said']) => JSON.stringify([every, step, weekdays, from])
  for (let length = 0; length < words.length; length += 1) {
    for (let start = 0; start + length <= words.length; start += 1) {
      const time = wholeTime(words.toSpliced(start, length).join(' '))
      const isInOne = start === 0 || start + length === words.length
      if (time && (isOpen || isInOne || daysOf(time.said) === daysOf(each)))
        return { time, left: words.slice(start, start + length).join(' ') }
    }
  }
  return null
}

/** "Every 12 hours for 3 days, from 21:00" comes at nine and at nine, and not every 3 days. */
export function rhythmIn(text: string): { time: SpokenTime; left: string } | null {
  const times = timesIn(text)
  const each = times.find(({ said }) => said.everyMinutes)
  if (!each) return null
  const left = `${text.slice(0, each.start)} ${text.slice(each.end)}`.trim()
  const [start, ...others] = times.flatMap(({ said: { clock, moreClocks } }) =>
    clock ? [clock, ...(moreClocks ?? [])] : [],
  )
  const hours = each.said.everyMinutes! / 60
  // "Every 3 hours from 16:30" would be eight of them. What begins only tomorrow needs them all the same.
  const from = times.find(
    ({ said: { date, plusDays = 0, weekdays, every } }) =>
      date !== undefined || plusDays > 0 || (weekdays?.length === 1 && !every),
  )?.said
  const isFrequent = (hours < leastApart && !from) || hours < 1 || 24 % hours !== 0
  if (start && others.length === 0 && isFrequent)
    return { time: { ...each, said: { ...each.said, clock: start } }, left }
  if (!start || others.length > 0) return { time: each, left }
  const clocks = Array.from({ length: 24 / hours }, (_, at) => ({
    ...start,
    h: (start.h + at * hours) % 24,
    isExact: true,
  }))
  const [clock, ...moreClocks] = clocks
  return {
    time: {
      ...each,
      said: {
        ...{ every: 'day', clock: clock! },
        ...(moreClocks.length > 0 && { moreClocks }),
        ...(from && {
          from: {
            ...(from.date && { date: from.date }),
            ...(from.plusDays && { plusDays: from.plusDays }),
            ...(from.weekdays && { weekdays: from.weekdays }),
          },
        }),
      },
    },
    left,
  }
}
const leastApart = 4

/**
 * Whether a message says more of the time of a thing than its rule holds: "every other week", "for the next five days". Of
 * what comes once only a repetition can be left over.
 */
export function saysMoreOfTime(message: string, thing: string, isOnce = false): boolean {
  if (isRelative(message)) return false
  const said = [beginsNow, oncePer, eachOfThose, daysOff].reduce((left, one) => left.replace(one, ' '), message)
  const rest = timesIn(said).reduceRight((left, { start, end }) => `${left.slice(0, start)} ; ${left.slice(end)}`, said)
  const own = new Set(thing.toLowerCase().match(/[\p{L}\p{M}\d]+/gu))
  const pieces = piecesOf(rest).filter(({ start, end }) => !own.has(rest.slice(start, end).toLowerCase()))
  const says = (place: number, ...senses: readonly Sense[]) =>
    pieces[place]?.words.some(({ sense }) => senses.includes(sense)) ?? false
  // "Each week" says no more than the rule.
  const isPlain = (place: number) =>
    says(place, 'every') &&
    // "Every nite" is typed in a hurry, and whoever has given the rule has understood it.
    (says(place + 1, 'unit') ||
      nights.test(pieces[place + 1]?.form ?? '') ||
      shortDays.test(pieces[place + 1]?.form ?? '') ||
      rest[pieces[place + 1]?.start ?? -1] === ';')
  const isByMinutes = timesIn(said).some((time) => time.said.everyMinutes)
  // "Every day at 7, walk for half an hour" tells how long that takes, and "every 10 minutes for an hour" when it ends.
  const isItsLength = (place: number) =>
    !isByMinutes &&
    (pieces[place]?.words.some(({ sense, value }) => (sense === 'unit' || sense === 'span') && value < 1440) ?? false)
  const isAgain = (place: number) =>
    says(place, 'every') && [place + 1, place + 2].some((next) => says(next, 'unit', 'months', 'weekday', 'part'))
  return pieces.some((_, place) => {
    // "Every second Tuesday of the month"
    if (says(place, 'step', 'stepped')) return true
    if (isOnce) return isAgain(place)
    // "At that time" is the one that was named.
    if (pointing.test(pieces[place - 1]?.form ?? '') && /^(?:hora|heure|ora|uhrzeit)$/.test(pieces[place]!.form))
      return false
    if (says(place, 'every')) return !isPlain(place)
    // "Elke week" is each week as well.
    const isEach =
      says(place - 1, 'every') || saysEachElsewhere(rest.slice(pieces[place - 1]?.start, pieces[place]!.end))
    return says(place, 'unit', 'span') && !isEach && !isItsLength(place)
  })
}

/** "Every other Thursday, starting this week" begins when it would anyway. */
const beginsNow =
  /(?<!\p{L})(?:(?:starting|beginning|from|as of)(?: from)? (?:this week|today|now)|ab (?:dieser woche|heute|jetzt|sofort)|(?:empezando|a partir de|desde) (?:esta semana|hoy|ahora|ya)|(?:à partir de|dès) (?:cette semaine|aujourd['’]hui|maintenant)|(?:da|a partire da) (?:questa settimana|oggi|ora)|a partir d(?:esta semana|e hoje|e agora))(?!\p{L})/giu

/** "Not on my days off, that's Wednesdays" */
const daysOff =
  /(?<!\p{L})(?:days? off|freien? tage?n?|d[ií]as? libres?|jours? (?:off|de (?:repos|congé))|giorn[oi] (?:liber[oi]|di riposo)|dias? de folga)(?!\p{L})/giu

/** "Once a week, on Sunday morning" is every Sunday. */
const oncePer =
  /(?<!\p{L})(?:once (?:a|per|every|each) (?:week|day)|ein ?mal (?:die|pro|in der|am) (?:woche|tag)|una vez (?:(?:a la|por) semana|al d[ií]a)|une fois par (?:semaine|jour)|una volta (?:(?:a|alla) settimana|al giorno)|uma vez (?:(?:por|na) (?:semana|dia)|ao dia))(?!\p{L})/giu

/** "On each of those days", "on the other days" and "every school day": whoever has given the rule knows which they are, and names them. */
const eachOfThose = new RegExp(
  `(?<!\\p{L})(?:${[
    '(?:each|every)(?: one)? of (?:those|these|them)(?: days)?|the (?:other|remaining) days|(?:each|every) (?:(?:school|work|working|business|market) ?day|(?:school|work|single) (?:day|night|evening|morning))|(?:school|work|working|business|market) ?days',
    'jede[mnrs]? (?:dieser|von diesen)(?: tagen?)?|(?:den|die|allen) (?:ander|übrig|restlich)e?n tagen?|jeden (?:schul|kita|arbeits|werk|markt)tag|(?:schul|kita|arbeits|werk|markt)tagen?|jeden einzelnen (?:tag|abend|morgen)',
    'cada un[oa] de (?:es[oa]s|est[oa]s|ell[oa]s)(?: d[ií]as)?|los (?:otros|demás) días|(?:cada día|(?:todos )?los d[ií]as) (?:de (?:cole|colegio|escuela|clase|trabajo)|lectivos?|laborables?)',
    "chacun de ces(?: jours)?|les autres jours|(?:chaque jour|(?:tous )?les jours) (?:d['’]école|de classe|de travail|ouvrés?)",
    '(?:ognuno|ciascuno) di que(?:i|sti)(?: giorni)?|gli altri giorni|(?:ogni giorno|(?:tutti i|nei) giorni) di (?:scuola|lavoro)',
    'cada um d(?:esses|estes)(?: dias)?|n?os outros dias|(?:cada dia|(?:todos os|n?os) dias) de (?:escola|aulas?|trabalho)',
  ].join('|')})(?!\\p{L})`,
  'giu',
)

/** "Jeden di und fr", "ogni mar e ven": most of these are other words as well, so only who has understood the message knows them. */
const shortDays =
  /^(?:mo|di|mi|do|fr|sa|so|lun|mar|mi[eé]|mer|jue|jeu|gio|vie|ven|s[aá]b|sam|dom|dim|seg|ter|qua|qui|sex)$/
/** "Di um 18 Uhr", "di und do": in Italian that would lead to a thing, which would come today. */
const isOnShortDay =
  /(?<!\p{L})(?:mo|di|mi|do|fr|sa)\.?(?:\s*(?:,\s*und|[,/+&-]|und|oder|bis)\s*(?:mo|di|mi|do|fr|sa|so)(?!\p{L})|\s+(?:(?:um|gegen|ab)\s+\d|\d{1,2}(?::\d\d)?\s?uhr|(?:früh|vormittag|mittag|nachmittag|abend)(?!\p{L})))/iu
const onDay = /^(?:am|el|los|les?|il|às|na)$/
const nights = /^(?:ni(?:te|ght)s?|mornin|evenin|arvo)$/
const pointing = /^(?:(?:es|est|aquell|mism|mesm|stess|quest|ess)[ae]|quella?|quell'|cette|même|de[rm]|diese[rm]?)$/

/** The only time that a text names, wherever it stands. */
export function timeIn(text: string): SpokenTime | null {
  const found = timesIn(text)
  return found.length === 1 ? found[0]! : null
}

/** "At three" and "the evening" name no day. */
export const isHour = ({ said }: SpokenTime): boolean =>
  Object.keys(said).every((part) => ['clock', 'moreClocks', 'part'].includes(part))

export function timesIn(text: string): SpokenTime[] {
  const pieces = piecesOf(text)
  const found: SpokenTime[] = []
  const greeted = greeting.exec(text)?.[0].length ?? 0
  for (let place = 0; place < pieces.length; place += 1) {
    if (pieces[place]!.start < (found.at(-1)?.end ?? greeted)) continue
    const time = timeFrom(pieces, place)
    if (time) found.push(time)
  }
  return found
}

/** "Morning! Remind me every day at 8": whoever only greets names no time. */
const greeting = /^\s*(?:(?:morning?|afternoon|evening)[!.,]|(?:guten )?morgen!)(?=\s+\p{L})/iu

/** What is to be reminded of, and when. Without `args` no time was named. */
export interface SpokenReminder {
  text: string
  args: RuleArguments | null
}

/**
 * Reads what stands beside an order to remind: "tomorrow at 8 to call Ann". Null where a word is left over that is neither
 * the time nor the thing. Nobody gets up in the evening, so `isMorning` is for alarms, and 'nap' for those of whoever sleeps now.
 */
export function reminderIn(
  said: string,
  now: number,
  zone: string,
  isMorning: boolean | 'nap' = false,
): SpokenReminder | null {
  const plain = oneLine(said).replaceAll('’', "'").replace(beginning, '').replace(ending, '')
  const rest = plain.replace(hourList, eachAsHour)
  if (/(?<!\d)[.!?。！？]\s+\S/.test(rest) || isOnShortDay.test(rest)) return null
  const ahead = aheadOf(rest, now, zone)
  if (ahead) return ahead
  const parted = apart(rest)
  if (!parted || conditions.test(parted.thing) || speaksOfTime(parted.thing)) return null
  // A comma often parts two wishes there.
  if (/\p{Script=Han}\s*[,，]/u.test(parted.thing)) return null
  const { time } = parted
  if (time && isMorning) time.said = toWake(time, now, zone, isMorning === 'nap')
  const told = parted.thing.replace(beginning, '').trim()
  const thing = asDuty(told.replace(link, '').trim(), /^(?:da?ran,?\s*)?dass\s/i.test(told))
  const args = time && argumentsFor(time, thing, now, zone)
  // "At 8 and at 8 tomorrow"
  if (time?.said.moreClocks && !args) return null
  // "Remind me of the recipe" may want the recipe itself.
  if (!time && (!thing || thing === parted.thing.trim() || /^(?:of|about|an|de|du)\s/i.test(parted.thing))) return null
  return { text: calledPlainly(thing).replace(withZu, '$1$2'), args }
}

/**
 * Nobody gets up in the evening. "Wake me at one" is said before a nap or after a night shift, and means the next one o'clock. "Wake me at quarter past
 * four", said in the afternoon, is for the early shift, unless that is soon, or `isNap` tells that the user sleeps now.
 */
export function toWake(time: SpokenTime, now: number, zone: string, isNap = false): SpokenTime['said'] {
  const { said } = time
  const { clock, part } = said
  if (!clock || part !== undefined) return said
  const hour = clock.h % 12
  const { h, mi } = partsIn(now, zone)
  const hoursUntil = (hour + 12 + clock.mi / 60 - h - mi / 60 + 24) % 24
  const isNext = hoursUntil < 12 && (isNap || h < 12 || hour < firstUp || hoursUntil <= longestNap)
  const isOfDay = isHour(time) && !clock.isExact && !said.moreClocks && hour < earliestUp && isNext
  return isOfDay ? { ...said, clock: { ...clock, h: hour + 12, isExact: true } } : { ...said, part: parts.morning }
}
/** Before that hour, few get up in the morning. */
export const earliestUp = 5
/** Before that one, nobody does. */
const firstUp = 4
const longestNap = 2

/** "Die Katze zu füttern" and "Anna anzurufen" are "Die Katze füttern" and "Anna anrufen" on a list. */
const withZu =
  /(?<=^|\s)(?:zu\s|(hinzu|ab|an|auf|aus|bei|ein|her|los|mit|nach|vor|weg|zurück|um|durch|fertig|frei|fest|weiter)zu)(\p{Ll}+e?n)(?=$|,|\s(?:und|oder)\s)/gu

/** "At 8, 14 and 20 to …": numbers alone are no hours elsewhere. */
const hourList =
  /(?<=(?<!\p{L})(?:at|um|a las|à|alle|às)\s)\d{1,2}(?::?\d\d)?(?:\s*,\s*\d{1,2}(?::?\d\d)?)*,?\s+(?:and|und|y|et|e)\s+\d{1,2}(?::?\d\d)?(?=$|\s+(?:to|that|about|an|ans|dass|de|que|du|di|da)(?!\p{L}))/giu
const eachAsHour = (hours: string) => hours.match(/\d{1,2}(?::?\d\d)?/g)!.join(' and at ')

const units =
  'minutes?|mins?|hours?|days?|weeks?|minuten?|stunden?|tage?|wochen?|minutos?|horas?|d[íi]as?|semanas?|heures?|jours?|semaines?|minut[oi]|or[ae]|giorn[oi]|settiman[ae]'
const andHalf = ' and a half| y medi[ao]| et demie?| e mezz[ao]| e mei[ao]'
const earlier = 'before|b4|prior to|ahead of|bevor|vorm?|antes(?: d[eo]l?)?|avant|prima(?: del)?'
const ahead = new RegExp(`^(?<amount>.{0,20}?(?:${units})) (?:${earlier}) (?<event>.+)$`, 'iu')
const little = /^(?:my|the|our|meine[mr]|unsere[mr]|de[mrn]|mi|el|la|mon|ma|le|[ao]|minha|meu|il|mio)\s+/i

/** "Three hours before my flight at 18:00 tomorrow". Without the time of the event nobody knows when that is. */
function aheadOf(rest: string, now: number, zone: string): SpokenReminder | null {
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
  // "An hour before the match on Friday": at which hour that is, nobody has said.
  const isOfUnknownHour = time && !time.said.clock && minutes! % (24 * 60) > 0
  if (!thing || isOfUnknownHour || conditions.test(thing)) return null
  const at = textOf(argumentsFor(time, thing, now, zone)?.at)
  const start = wallTimeOf(at)
  if (!start) return null
  const told = partsIn(instantIn(start, zone) - minutes! * 60_000, zone)
  // "Tomorrow" would be another day by then.
  const when = [dayText(told) !== at.slice(0, 10) && at.slice(0, 10), time.said.clock && at.slice(11)]
  return {
    text: [begunLarge(thing), when.filter(Boolean).join(' ')].filter(Boolean).join(', '),
    args: { at: wallText(told) },
  }
}

/**
 * "An hour before the dentist", and "30 min antes" of what was spoken of: how long before what, wherever it stands. What follows may also be
 * what is to be done then: "um dia antes pra revisar".
 */
export function beforeWhat(said: string): { minutes: number; event: string; thing: string; lead?: string } | null {
  const [, of = '', span] = beforeInChinese.exec(said) ?? []
  if (span) return { minutes: wholeTime(`${span}后`)?.said.fromNow ?? 0, event: of, thing: '' }
  const { index, 0: way } = beforeSpan.exec(said) ?? { 0: '' }
  if (index === undefined) return null
  const told = said.slice(0, index).trim()
  // “Three quarters of an hour” is no hour.
  if (/(?:quarters?|third) of an? \p{L}+$/iu.test(told)) return null
  const [, unit = ''] = halfAtEnd.exec(told) ?? []
  const words = told.replace(halfAtEnd, '').split(/\s+/)
  // "Half an hour" is more than "an hour".
  const spans = [5, 4, 3, 2, 1].map((count) => wholeTime(words.slice(-count).join(' '))?.said.fromNow)
  const whole = spans.find((one) => one !== undefined)
  // "The day before", "am Tag vor": it has no number.
  const isDay = isDayBefore(`${words.at(-1)} ${way}`)
  // "Two hours and a half", and "hora e meia", which has no number either.
  const one = unit && wholeTime(`1 ${unit}`)?.said.fromNow
  const minutes = one ? (whole ?? one) + one / 2 : (whole ?? (isDay ? 1440 : undefined))
  const rest = said.slice(index + way.length).replace(ending, '')
  const [event, thing] = purpose.test(rest) ? ['', rest.replace(link, '')] : [rest.replace(little, ''), '']
  const lead = words.slice(0, -(isDay ? 2 : spans.length - spans.indexOf(whole))).join(' ')
  return minutes ? { minutes, event, thing: calledPlainly(thing), lead } : null
}
const beforeInChinese = /^(.*?)提?前\s?((?:\d|[一二两三四五六七八九十半])+个?(?:分钟|小时|天|周))/
const beforeSpan = new RegExp(`(?<=(?:${units})(?:${andHalf})? )(?:${earlier}|vorher|davor)(?!\\p{L}) ?`, 'iu')
const halfAtEnd = new RegExp(`(?<=(${units}))(?:${andHalf})$`, 'iu')
const purpose = /^(?:[,:;–-]|(?:to|um|zu|para|pra|pour|per|di|de|d['’])(?!\p{L}))/iu

/** "The day before", "am Vortag", "the evening before": one day, without a number. */
export const isDayBefore = (said: string): boolean => dayBefore.test(said) || said.search(dayBeforeElsewhere) >= 0
/** "The evening before the roof is mended": what is left says of what. */
export const withoutDayBefore = (said: string): string => said.replace(dayBefore, ' ').replace(dayBeforeElsewhere, ' ')
const dayBefore = new RegExp(
  `(?<!\\p{L})(?:(?:day|tag|d[íi]a|jour|giorno|evening|night|nite|abend|nacht|noche|tarde|noite|soir|sera|notte) (?:${earlier}|vorher|davor|zuvor|anterior|precedente)|vortag|vorabend|la veille|(?:a|na) véspera|la víspera)(?!\\p{L})|前一天`,
  'iu',
)

/** "A timer for 12 minutes" comes in 12 minutes. */
export const timerTime = (text: string): string => text.replace(timerSpan, 'in')
const timerSpan = new RegExp(
  `(?<!\\p{L})(?:for|of|auf|für|über|von|para|de|por|pour|di|per)(?= (?:\\d+|an?|eine?[rn]?|una?|un|half an) (?:${units})(?!\\p{L}))`,
  'giu',
)

/** The time that such a message names isn't the one at which to remind. */
export const isRelative: (message: string) => boolean = (message) => relative.test(message)
const relative = new RegExp(
  `(?<!\\p{L})(?:${units})(?:${andHalf})? (?:${earlier}|after|nach|vorher|davor|danach|después de|après)(?!\\p{L})|(?:前|后)\\s?(?:\\d|[一二两三四五六七八九十半])+个?(?:分钟|小时|天|周)`,
  'iu',
)

/** "Dos horas antes" is no two o'clock. */
export const withoutRelative = (text: string): string => text.replace(relativeSpan, ' ')
const relativeSpan = new RegExp(`(?:[\\p{L}\\d]+ )?(?:${relative.source})`, 'giu')

/** Whoever is late for these has missed them. */
const journeys = anyOf(
  `get up, getting up, be up, aufstehen, levantarme, me lever, 起床, flight, plane, airport, boarding, the train, my train, train station, ferry, flug, flieger, flugzeug, flughafen, den zug, zum zug, zug, bahnhof,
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

/** When to remind of a thing. Whoever is to be woken sleeps at night, the user or their children. */
export function argumentsFor(time: SpokenTime, thing: string, now: number, zone: string): RuleArguments | null {
  const isToWake = wakesSomeone.test(thing) && !naps.test(thing) && !time.said.clock?.isExact
  const meant = isToWake ? { ...time, said: toWake(time, now, zone) } : time
  return earlyArguments(meant, thing, now, zone) ?? ruleArgumentsOf(meant, now, zone)
}
/** "Granddad's wake" and "the wake-up call meeting" are none of it. */
const wakesSomeone =
  /^(?:to )?(?:wake|get \p{L}.* up$)(?!\p{L})|^(?:\S+ )?(?:wake[ -]?up(?: call)?|weckruf)$|(?<!\p{L})(?:geweckt|(?:auf|zu)*wecken|despertar\p{L}*|réveiller|svegliar\p{L}*|acordar|wakker maken|o?budzić)(?!\p{L})|叫醒/iu
const naps =
  /(?<!\p{L})(?:nap|siesta|sieste|mittagsschlaf|nickerchen|pisolino|soneca|sesta|dutje|drzemk\p{L}+)(?!\p{L})|午睡/iu

/** "18:00" where a message said "at 6", and the morning was taken for the sake of a journey. */
export function laterHour(message: string, thing: string, now: number, zone: string): string {
  const time = isRelative(message) ? null : timeIn(message)
  return time && earlyArguments(time, thing, now, zone)
    ? `${time.said.clock!.h + 12}:${twoDigits(time.said.clock!.mi)}`
    : ''
}

const seconds =
  /(?:(?<!\p{L})(?:in|for|auf|für|von|de|en|dans|pour) )?(?:\d+|an?|einer?|ein paar|a few|una?|unos)[ -]?(?:seconds?|secs?|sekunden?|segundos?|secondes?)(?!\p{L})|[\d一二两三四五六七八九十]+\s?秒(?:后|之后|钟)?/iu
export const namesSeconds = (text: string): boolean => seconds.test(text)
/** With a minute in their place, so that the rest can be read. */
export const withoutSeconds = (text: string): string => oneLine(text.replace(seconds, ' in 1 minute '))

interface Parted {
  time: SpokenTime | null
  /** With the word that leads to it. */
  thing: string
}

/** Tells the time from the thing. Null where something else stands there too. */
function apart(rest: string): Parted | null {
  const whole = wholeTime(rest)
  if (whole) return { time: whole, thing: '' }
  const timer = /^(?:for|auf|für|de|von|di|da|per|:)\s+/i.exec(rest)?.[0].length ?? 0
  const span = timer > 0 ? shifted(timeFrom(piecesOf(rest.slice(timer)), 0, true), timer) : null
  // "Von Montag bis Freitag muss ich um 8 los" has an hour behind its days.
  const isLead = span?.start === timer
  const all = timesIn(rest).filter((time) => !isOfThing(time, rest) && !(isLead && time.start < span.end))
  const [first, ...others] = isLead ? [span, ...all] : all
  if (!first) return { time: null, thing: rest }
  const before = rest
    .slice(0, span ? 0 : first.start)
    .trim()
    .replace(leadToDate, '')
  const behind = rest.slice(first.end).replace(/^[\s,]+/, '')
  if (others.length > 0) return before ? null : inTwo(rest, first, others)
  const moved = endBeforeMove(before, behind)
  if (moved > 0) return { time: first, thing: before.slice(0, moved) }
  if (!behind) return { time: first, thing: before }
  if (!before)
    return link.test(behind) || !(isRestOfTime.test(behind) || orders.test(behind))
      ? { time: first, thing: behind }
      : null
  // "That I have to go shopping tomorrow" stands in another order in German. "To call Ann at five weekly" says more.
  const isOne =
    link.test(before) &&
    !orders.test(behind) &&
    (!orders.test(before) || link.test(behind)) &&
    !besides.test(rest.slice(first.end))
  return isOne ? { time: first, thing: `${before} ${behind}` } : null
}

/** "Marcar os voos em 1 de fevereiro" */
const leadToDate = /\s+e[mn]$/iu

/** "D'appeler maman à 18h, je lui ai promis" */
const besides = new RegExp(`^\\s*(?:(?:${please})\\s*)?[,，]`, 'iu')

/** "The dentist was moved to Thursday at ten", "der Termin wurde auf Donnerstag verschoben": what is left is its name. */
const movedTo =
  /,?(?: (?:has|have|was|is|got|been|just|wurde|ist|se ha|ha sido|est|a été|è(?: stat[oa])?|foi))* (?:(?:moved|shifted|postponed|rescheduled|changed|pushed(?: back)?|brought forward) to|(?:verschoben|verlegt|vorgezogen) auf(?: den)?|(?:cambiad|pasad|aplazad|movid|adelantad)[oa] (?:al?|para(?: el)?)|(?:report|décal|déplac|avanc)ée? (?:à|au)|(?:spostat|rimandat|anticipat)[oa] al?|(?:adiad|mudad|remarcad|passad)[oa] (?:para|pra))$/iu
/** Where the name ends, of what now comes at another time. */
const endBeforeMove = (before: string, behind: string): number =>
  (movedTo.exec(before) ?? (isMoved.test(behind) ? movedBefore.exec(before) : null))?.index ?? -1

/** "The dentist was moved to Thursday at ten": then it comes at no other time. */
export const tellsMove = (message: string): boolean =>
  timesIn(message).some(
    ({ start, end }) => endBeforeMove(message.slice(0, start).trim(), message.slice(end).trim()) > 0,
  )

const movedBefore = /,?(?: (?:wurde|ist|wird))* auf(?: den)?$/iu
const isMoved = /^(?:verschoben|verlegt|vorgezogen)(?: worden)?(?=$|[,.;!])/iu

/** "On Friday to call Ann at five" is one time in two pieces. */
function inTwo(rest: string, first: SpokenTime, [last, ...others]: readonly SpokenTime[]): Parted | null {
  const isHourOf = !first.said.clock && !first.said.fromNow && Object.keys(last!.said).join() === 'clock'
  if (others.length > 0 || !isHourOf || last!.end < rest.length) return null
  const thing = rest.slice(first.end, last!.start).trim()
  return link.test(thing) ? { time: { ...first, said: { ...first.said, ...last!.said } }, thing } : null
}

/** "To leave", "de partir": what stands before it is no part of the thing, as in "at 5 sharp to leave". */
const orders = /(?:^|\s)(?:to|(?:de|di)(?=\s\p{L}+(?:r|re)(?!\p{L}))|d['’](?=\p{L}+re?(?!\p{L})))(?!\p{L})/iu

/** "At 5 or 6", "alle sei meno un quarto" */
const isRestOfTime = /^(?:\d|(?:and|or|but|und|oder|aber|y|o|pero|et|ou|mais|e|at|um|a las?|alle|às|en|in)\s)/iu

/** "Tickets for Friday" are bought before, and so is the table for Friday at seven booked. "Yesterday's report" is sent today. */
function isOfThing({ start, end, said }: SpokenTime, text: string): boolean {
  const before = text.slice(0, start).trim()
  const isDay = Boolean(said.weekdays || said.date || said.plusDays !== undefined)
  if (isDay && !said.every && aboutThat.test(before)) return true
  return !said.clock && (dangling.test(before) || /^(?:['’]s(?!\p{L})|的)/u.test(text.slice(end)))
}

const dangling = /(?<!\p{L})(?:for|of|by|until|till|für|bis|para|hasta|pour|jusqu'à)(?: the| den| die| el| la| le)?$/iu
const aboutThat =
  /(?:(?<=\S\s+\S+\s)(?:for|für|para|pour)|(?<!\p{L})(?:about|regarding|concerning|wegen|über|sobre|por(?: lo(?: del?)?)?|à propos d[eu]|au sujet d[eu]|riguardo a|a proposito di))(?: the| den| die| el| la| le)?$/iu

/** Words that tell a time. Left over beside the one that was read, they say more than it holds. */
const ofTime: readonly Sense[] = [
  ...(['unit', 'months', 'span', 'fromNow', 'ofMonth', 'part', 'day', 'weekday', 'eachWeekday'] as const),
  ...(['perDay', 'perWeek', 'perMonth'] as const),
]

function speaksOfTime(thing: string): boolean {
  if (ofDayBefore.test(thing)) return true
  const pieces = piecesOf(thing)
  const says = (place: number, ...senses: readonly Sense[]) =>
    pieces[place]?.words.some(({ sense }) => senses.includes(sense)) ?? false
  // "Phone Dad in ten and again at six"
  const isOfMonth = (place: number) =>
    says(place - 1, 'in', 'on', 'next', 'number') || leadToMonth.test(pieces[place - 1]?.form ?? '')
  const isBareSpan = (place: number) =>
    says(place, 'in') && says(place + 1, 'number') && (!pieces[place + 2] || says(place + 2, 'and'))
  return pieces.some(
    ({ start, end, form }, place) =>
      isBareSpan(place) ||
      // "Every di and fr" and "am do" name days that only a model knows.
      (shortDays.test(pieces[place + 1]?.form ?? '') && (says(place, 'every', 'on', 'next') || onDay.test(form))) ||
      // "In May", and not "aunt May"
      ((says(place, ...ofTime) || (says(place, 'month') && isOfMonth(place))) &&
        // Of a single Chinese sign nobody can tell: 天气 is the weather.
        !/^\p{Script=Han}$/u.test(form) &&
        !isOfThing({ start, end, said: {} }, thing)),
  )
}

/** "Die Flüge im Februar buchen, am 1. um 10": whose first that is, only a model knows. */
const leadToMonth = new RegExp(`^(?:${beforeMonthAlone}|e[mn]|a)$`)

/** "Am Abend davor", "toujours la veille au soir" */
const ofDayBefore =
  /^(?:(?:always|immer|siempre|toujours|sempre) )?(?:davor|vorher|zuvor|(?:(?:la|na|am) )?(?:veille|v[ií]spera|véspera|vorabend)|prima|anterior)(?!\p{L})/iu

const shifted = (time: SpokenTime | null, by: number) => time && { ...time, start: time.start + by, end: time.end + by }

const laterWays = 'later|später|nach hinten|más tarde|plus tard|più tardi|mais tarde'
const earlierWays =
  'earlier|before(?:hand)?|früher|nach vorne?|vor(?:her)?|davor|más temprano|antes|plus tôt|avant|prima|mais cedo'
/** "An hour after" is a time, and "after" alone none. */
const behindWays = 'after(?:wards)?|danach|después|après|dopo|depois'
const shift = new RegExp(
  `^(?:um |by |de |d[i'’] ?)?(?<amount>.+) (?:(?<later>${laterWays}|${behindWays})|${earlierWays})$`,
  'i',
)

/** "The day before" */
const thatDay = /^(?:the day|(?:am|den) tag|el d[ií]a|le jour|il giorno|o dia)$/i

/** "Later", "a bit later": it names no time. */
export const isJustLater = (text: string): boolean => justLater.test(text.trim())
const someTime = `in a (?:bit|while)|soon|nachher|gleich|luego|en un rato|tout à l['’]heure|dopo|fra un po['’]|depois|稍后|晚点|等会儿?`
const justLater = new RegExp(
  `^(?:(?:a (?:bit|little)|maybe|etwas|un poco|un peu|un po['’]|um pouco) )?(?:${laterWays}|${someTime})[.!]*$`,
  'i',
)

/** "An hour later", "um eine Stunde nach vorne", in minutes; null when it says something else. */
export function shiftOf(when: string): number | null {
  const { amount = '', later } = shift.exec(when)?.groups ?? {}
  const minutes = thatDay.test(amount) ? 24 * 60 : wholeTime(amount)?.said.fromNow
  return minutes ? minutes * (later ? 1 : -1) : null
}
