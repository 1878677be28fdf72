import { type Day, dayOf } from '#rules/time/calendar'
import { shownDateAt } from '#rules/time/shown-dates'
import { longestTimeWord, timeWords, type Word } from '#rules/time/time-words'
import { figureOf } from '#rules/time/without-blanks'
import { once } from '#rules/worked-out-once'

/** A word, number or time of day within a text. */
export interface Piece {
  start: number
  end: number
  /** In small letters. */
  form: string
  words: readonly Word[]
  clock?: { h: number; mi: number; isExact: boolean }
  /** "0630" and "1845": an hour only where one is asked for, else a year, a code or an amount. */
  withoutColon?: { h: number; mi: number }
  date?: Day
  /** "3rd", "5." */
  isOrdinal?: true
  isAfterComma?: true
}

const letter = /\p{L}/u
/** Chinese puts no blanks between words. */
const isolated = /\p{Script=Han}/u

/** "Mon frère" is no Monday, and "mon evening" and "call Ann mon about it" are. */
const isMy = /^mon\s+(?!(?:morning|noon|afternoon|evening|night)(?!\p{L}))\p{L}/u
const english =
  /(?<![\p{L}'])(?:the|to|at|my|i|with|for|about|and|of|is|from|by|it|this|next|every|remind|call|buy|get)(?![\p{L}'])|\d\s?[ap]m(?!\p{L})/u

/** "Tell me when the sun rises" names no Sunday. */
const shining = /^sun\s+(?:rises?|sets?|shines?|comes|goes|is)(?!\p{L})/u

/** "I sat down" names no Saturday, and "lunch sat with mum" does. */
const sitting = /^sat\s+(?:down|through|beside|next\s+to)(?!\p{L})/u
const seated = /(?<![\p{L}'])(?:i|you|we|they|he|she|who)(?:\s+just)?\s+$/u

/** "Tues eve for the 6 quid" is in the evening, and "tuesday eve comes over" tells of Eve. */
const isEvening =
  /^eve(?!['\p{L}])(?!\s+(?:is|has|had|comes?|came|wants?|said|says|was|will|can|could|needs?|asked|gets?|goes|brings?|and)(?!\p{L}))/u
const leadsToEvening =
  /(?<!\p{L})(?:\p{L}+day|mon|tues?|weds?|thurs?|thu|fri|sat|sun|tomorrow|tmrw|tmr|2moro|this)\s+$/u

/** "Mes clés" are mine, and "el mes que viene" is a month. */
const isMine = /^mes\s+(?!(?:que|pr[oó]ximo|pasado|de|a)(?!\p{L}))\p{L}/u
const spanish = /(?<!\p{L})(?:el|del|al|un|cada|este|ese|todo|\d+)\s+$/u

/**
 * "Swap thursdays shift" is written for "Thursday's shift", and comes once. "On thursdays", "remind me thursdays to …" and "gym tuesdays
 * at 8" come again.
 */
const ofThatDay =
  /^(?:mon|tues|wednes|thurs|fri|satur|sun)days\s+(?!(?:at|and|or|to|from|for|before|after|in|by|with|when|while|if|until|till|that|because|so|but|except|unless|please|is|are|i|we|he|she|they|you|my|our|the|an?|off|on|only|too|as|now|then|about|around|instead|not)(?!\p{L}))(?=\p{L})/u
const eachOfThem = /(?<!\p{L})(?:on|every|each|all|most|some|both|and|or|me|us|only|always|except|is|are|it['’]?s)\s+$/u

/** "Just once" and "once a day" name no hour, and "a las once", "el once de mayo" and "once días" have a number. */
const eleven = /^once\s+(?:de(?:l|\s+la)?|y|menos|horas?|minutos?|d[ií]as?|semanas?|meses|años|en\s+punto)(?!\p{L})/u
const leadsToEleven = /(?<!\p{L})(?:las?|el|los|d[ií]a|en|de|y|cada)\s+$/u

/** "Alle due", "dalle sei", "due giorni": elsewhere, what is due is no number, and "sei" is "you are". */
const italianHour = /^(?:due|sei)(?!\p{L})/u
const italianSpan = /^(?:sei ore|(?:due|sei) (?:minuti|giorni|settimane|mesi|anni))(?!\p{L})/u
const leadsToItalianHour = /(?<!\p{L})(?:d?alle|le|ore)\s+$/u

/** Maja and Mei are names, and "una marca" is a brand: only Polish and Dutch texts have them as months, and "rano" as the morning. */
const elsewhere = /^(?:marca|maja|mei|rano|jutro|sobot[ay])(?!\p{L})/u
const isThere =
  /[ąćęłńśźż]|(?<!\p{L})(?:w|we wtorek|jest|dnia|godz|od|het|een|uur|uw|op|om|naar|voor|aan)(?!\p{L})|(?<!\p{L})o \d/u

/** "Meio-dia e meia" is half past twelve, and no noon. */
const pastNoon =
  /^(?:(?:ao?|à|alle|às) )?(?:(meio[- ]dia|mediod[ií]a|midi|mezzogiorno)|(meia[- ]noite|medianoche|minuit|mezzanotte)) (?:et?|y) (?:(meia|media|demie?|mezz[ao])|quinze|cuarto|quart|un quarto)(?!\p{L})/u

/** "明晚8点" is "明天晚上8点". In "然后晚上8点" there is no such day. */
const shortDay = /^明([早晚])上?/
/** "每周一三五" and "周二、四": one after the other. "周一三点" has an hour, and "周五一早" is early on Friday. */
const moreDays = /^、?([二三四五六日])(?=[、二三四五六日早晚上下中的各都提我要去有不，。\s\d]|$)/
const daysOfWeek = '一二三四五六日'

/** In letters. What tells "the sun" from a Sunday stands right before it. */
const longestLead = 40

export function piecesOf(text: string): Piece[] {
  const plain = text.toLowerCase().replaceAll('’', "'")
  const pieces: Piece[] = []
  let at = 0
  let isAfterComma = false
  const isEnglish = once(() => ({ is: english.test(plain) }))
  const take = (length: number, piece: Partial<Piece>) => {
    const form = plain.slice(at, at + length)
    pieces.push({ start: at, end: at + length, form, words: [], ...piece, ...(isAfterComma && { isAfterComma }) })
    at += length
    isAfterComma = false
  }
  while (at < plain.length) {
    const rest = plain.slice(at, at + 40)
    const blank = /^[\s,]+/.exec(rest)
    if (blank) {
      at += blank[0].length
      isAfterComma = blank[0].includes(',')
      continue
    }
    const shown = shownDateAt(rest)
    if (shown) {
      take(shown.length, { date: shown.date })
      continue
    }
    const noon = pastNoon.exec(rest)
    if (noon) {
      const [{ length }, , night, half] = noon
      take(length, { clock: { h: night ? 0 : 12, mi: half ? 30 : 15, isExact: true } })
      continue
    }
    const [short, part] = shortDay.exec(rest) ?? []
    if (short) {
      take(1, { words: timeWords.get('明天')! })
      take(short.length - 1, { words: timeWords.get(`${part}上`)! })
      continue
    }
    const [said, next = ''] = moreDays.exec(rest) ?? []
    const last = /(?:周|星期|礼拜)(?:[一二三四五六]、?)*([一二三四五六])$/.exec(plain.slice(0, at))?.[1] ?? ''
    if (said && last && daysOfWeek.indexOf(next) > daysOfWeek.indexOf(last)) {
      take(said.length - 1, { words: timeWords.get('和')! })
      take(1, { words: timeWords.get(`周${next}`)! })
      continue
    }
    // "2moro" and "2 mal täglich" begin with a digit, and are no numbers.
    const before = plain.slice(Math.max(0, at - longestLead), at)
    const number = /^\d/.test(rest) && formAt(rest) ? null : (slashedDay(rest, before) ?? numberAt(rest, before))
    if (number) {
      take(number.length, number.piece)
      continue
    }
    const isSun = shining.test(rest) || (/^sun(?!\p{L})/u.test(rest) && /(?<!\p{L})the\s+$/u.test(before))
    const isSitting = sitting.test(rest) || (/^sat(?!\p{L})/u.test(rest) && seated.test(before))
    const isOwn = isMine.test(rest) ? !spanish.test(before) : isMy.test(rest) && !isEnglish().is
    const isOnce = /^once(?!\p{L})/u.test(rest) && !eleven.test(rest) && !leadsToEleven.test(before)
    if ((italianHour.test(rest) && leadsToItalianHour.test(before)) || italianSpan.test(rest)) {
      take(3, { words: [{ sense: 'number', value: rest.startsWith('due') ? 2 : 6 }] })
      continue
    }
    const isEve =
      /^eve(?!\p{L})/u.test(rest) && !(text[at] === 'e' && isEvening.test(rest) && leadsToEvening.test(before))
    const isOther = elsewhere.test(rest) && !isThere.test(plain)
    const form = isOwn || isSun || isSitting || isOnce || isEve || isOther ? undefined : formAt(rest)
    const isOwner = ofThatDay.test(rest) && /\p{L}\s+$/u.test(before) && !eachOfThem.test(before)
    const isOfOnce = isOwner && !formAt(rest.replace(/^\p{L}+\s+/u, ''))
    if (form) take(form.length, { words: timeWords.get(isOfOnce ? form.slice(0, -1) : form)! })
    // "Mon-Fri"
    else if (rest.startsWith('-') && formAt(rest.slice(1))) take(1, {})
    else take(isolated.test(rest[0]!) ? 1 : (/^[\p{L}\p{M}\p{N}'-]+/u.exec(rest)?.[0].length ?? 1), {})
  }
  return pieces
}

function formAt(rest: string): string | undefined {
  for (let length = Math.min(longestTimeWord, rest.length); length > 0; length -= 1) {
    const form = rest.slice(0, length)
    if (!timeWords.has(form)) continue
    if (isolated.test(form.at(-1)!) || !letter.test(rest[length] ?? '') || isPartOfDay(form, rest)) return form
  }
  return undefined
}

/** "Freitagabend" is "Freitag Abend". */
const isPartOfDay = (day: string, rest: string): boolean =>
  /tag$|^mittwoch$/.test(day) && partBehind.test(rest.slice(day.length))
const partBehind = /^(?:morgen|früh|vormittag|mittag|nachmittag|abend|nacht)(?!\p{L})/u

/**
 * "Le 3/7", "on 22/7", "22/07 9:00", and neither "le 1/2 comprimé" nor "tension 13/8". Only an American begins with the month: "on 7/3" is left to a
 * model.
 */
function slashedDay(rest: string, before: string): { length: number; piece: Partial<Piece> } | null {
  const [said, one = '', other = ''] = /^(\d{1,2})\/(\d{1,2})(?![\d/])/.exec(rest) ?? []
  if (!said || halfOf.test(rest)) return null
  const [first, last] = [Number(one), Number(other)]
  const isPlain = first > 12 && other.startsWith('0')
  const isTold = dayFirst.test(before) || (first > 12 && said !== '24/7' && leadsToDay.test(before))
  const date = isPlain || isTold ? { d: first, mo: last, y: 0 } : { d: last, mo: first, y: 0 }
  const isDay = isPlain || isTold || (last > 12 && leadsToDay.test(before))
  return isDay && date.d > 0 && date.d < 32 && date.mo > 0 && date.mo < 13
    ? { length: said.length, piece: { date } }
    : null
}
const halfOf = /^[123]\/[234]\s(?!(?:alle|vers)(?!\p{L}))\p{L}{3}/u
const dayFirst = /(?<!\p{L})(?:le|au|du|el|al|del|il|dal|d[ií]a|até|hasta)\s+$/u
const leadsToDay = /(?<!\p{L})(?:on|until|till|by|from)\s+$/u

/** “27-01-14” in Sweden and “14-01-27” in the Netherlands: the year is the number that is close to this one. Where both are, nobody can tell. */
function shortDate(rest: string, before: string): { length: number; piece: Partial<Piece> } | null {
  const [said, ...numbers] = /^(\d\d)-(\d\d)-(\d\d)(?![\d-])/.exec(rest) ?? []
  if (!said || /[\d-]$/.test(before)) return null
  const [one, mo, other] = numbers.map(Number) as [number, number, number]
  const now = new Date().getFullYear() % 100
  const isNear = (year: number) => Math.abs(year - now) <= yearsNear
  const [y, d] = isNear(one) ? [one, other] : [other, one]
  const date = isNear(one) !== isNear(other) ? dayOf(`20${y}-${numbers[1]}-${String(d).padStart(2, '0')}`) : null
  return date && mo > 0 ? { length: said.length, piece: { date } } : null
}
const yearsNear = 3

/** "五号", and neither "5号线", "三号楼" nor the batteries "五号电池" */
const numbered = '[号號](?!电池|電池|[线線楼樓门門桌房馆館室厅廳院机機车車店])'
const dayInWords = new RegExp(`^([一二三四五六七八九十]{1,3})${numbered}`)
/** “Lieber am 12.” */
const atEnd = /(?<!\p{L})(?:am|vom|zum|de[mn])\s+$/u
const lastOrdinal = /^(\d{1,2})(\.)(?=\s*$)/
const plainNumber = new RegExp(
  `^(\\d{1,4})(st|nd|rd|th|º|°|er|${numbered}|日|\\.(?=\\s(?:\\p{L}|\\d{1,2}:\\d\\d)))?(?!(?<![号號日])\\d|[.,:/-]\\d|[%€$£])`,
  'u',
)

function numberAt(rest: string, before: string): { length: number; piece: Partial<Piece> } | null {
  const [inWords, day = ''] = dayInWords.exec(rest) ?? []
  if (inWords) {
    const value = Number(figureOf(day))
    return { length: inWords.length, piece: { words: [{ sense: 'number', value }], isOrdinal: true } }
  }
  const iso = /^\d{4}-\d{2}-\d{2}(?!\d)/.exec(rest)?.[0]
  const written = /^(\d{1,2})\.\s?(\d{1,2})\.(?:\s?(\d{4}))?/.exec(rest)
  const slashed = /^(\d{1,2})\/(\d{1,2})\/(\d{4})(?!\d)/.exec(rest)
  const clock = /^(\d{1,2})(?:[:.]|\s?h\s?)(\d{2})(?![\d%])/.exec(rest)
  const half = /^\d{1,2}[.,]\d(?=\s?\p{L})/u.exec(rest)?.[0]
  // "3号9点" has no blank between its numbers.
  const plain = (atEnd.test(before) && lastOrdinal.exec(rest)) || plainNumber.exec(rest)
  const short = iso ? null : shortDate(rest, before)
  if (short) return short
  const date = iso ? dayOf(iso) : null
  if (date) return { length: iso!.length, piece: { date } }
  // “Um 9.45.”, “alle 9.10.” and “kl. 9.00.” are at the end of a sentence.
  const month = Number(written?.[2])
  if (written && month > 0 && month <= 12 && !(leadsToClock.test(before) && !written[3])) {
    const [found, d, mo, y] = written
    return { length: found.length, piece: { date: { d: Number(d), mo: Number(mo), y: Number(y ?? 0) } } }
  }
  if (slashed) {
    // Americans begin with the month. Of "3/4/2027" nobody can tell.
    const [one, other, y] = slashed.slice(1).map(Number) as [number, number, number]
    const day = one > 12 ? { d: one, mo: other, y } : other > 12 ? { d: other, mo: one, y } : null
    return { length: slashed[0].length, piece: day ? { date: day } : {} }
  }
  if (half)
    return { length: half.length, piece: { words: [{ sense: 'number', value: Number(half.replace(',', '.')) }] } }
  const [h, mi] = [Number(clock?.[1]), Number(clock?.[2])]
  if (clock && h <= 24 && mi <= 59)
    return { length: clock[0].length, piece: { clock: { h, mi, isExact: rest.startsWith('0') } } }
  if (!plain) return null
  const words: Word[] = [{ sense: 'number', value: Number(plain[1]) }]
  if (plain[2] === '.' && endsSentence(rest.slice(plain[0].length), before))
    return { length: plain[1]!.length, piece: { words } }
  const joined = /^([01]\d|2[0-3])([0-5]\d)$/.exec(plain[0])
  const withoutColon = joined && { h: Number(joined[1]), mi: Number(joined[2]) }
  return {
    length: plain[0].length,
    piece: { words, ...(plain[2] && { isOrdinal: true as const }), ...(withoutColon && { withoutColon }) },
  }
}

const leadsToClock = /(?<!\p{L})(?:um|at|à|alle|ore|às|las)\s+$/u

/** "I owe him 18. Put it on my list" names no 18th, as "der 18. passt" and "Zahnarzt 18. um 10" do. */
const endsSentence = (behind: string, before: string): boolean =>
  /\S/.test(before) &&
  !leadsToOrdinal.test(before) &&
  !/^\s\d/.test(behind) &&
  // “Rua da Praia 7. A Inês …”
  (formAt(behind.trimStart())?.length ?? 0) < 2
const leadsToOrdinal =
  /(?<!\p{L})(?:am|de[rnms]|vom|zum|ab|bis|auf|erst|jede[nrs]?|und|oder|the|on|\p{L}+tag|mittwoch)\s+$|\d\.,?\s+$/u

/** Asked of the same text at each "a". */
export function isInEnglish(pieces: readonly Piece[]): boolean {
  const known = areEnglish.get(pieces) ?? pieces.some(({ form }) => english.test(form))
  areEnglish.set(pieces, known)
  return known
}
const areEnglish = new WeakMap<readonly Piece[], boolean>()
