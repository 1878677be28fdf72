import { wholeTime } from '#rules/asks/reminder-asks'
import { lead } from '#rules/asks/slips'
import { escapePattern } from '#rules/phrases'
import { begunLarge, oneLine } from '#rules/text'

const meant =
  /^(?:i meant?|i was thinking of|it's|its|ich meinte?|ich meine|es ist|es heißt|quise decir|quería decir|me refería a|je voulais dire|c['’]est|volevo dire|quis dizer)\s+/iu
const tail = /[\s,]*(?:please|bitte|por favor)?[\s.!]*$/iu
const not = '(?:not|nicht|no|non|pas|não)'
const swaps = [
  new RegExp(
    `^${not} (?<old>[^,;]{1,40}?)(?:\\s*[,;–—-]\\s*|\\s+(?=but|sondern|sino|mais|ma))(?:but |sondern |sino |mais |ma )?(?<new>.{1,60})$`,
    'iu',
  ),
  new RegExp(`^(?<new>[^,;]{1,60}?)[,;]?\\s+(?:and |und |y |et )?${not} (?<old>.{1,40})$`, 'iu'),
]

/**
 * What a text says once its writer has corrected it: "No, I meant Hanna" makes "Ring Hanna" of "Ring Anna". Null where that
 * can't be told from the words, and where a time is corrected.
 */
export function corrected(text: string, message: string): string | null {
  const whole = oneLine(message).replace(tail, '')
  const said = whole.replace(lead, '')
  // "No Ana, Eva" and "Perdón, no a Ana, a Eva" begin with a "not" in Spanish.
  const opening = whole.slice(0, whole.length - said.length)
  const starts = [0, ...Array.from(opening.matchAll(/(?<!\p{L})no\s/giu), ({ index }) => index), opening.length]
  for (const words of starts.map((start) => whole.slice(start))) {
    for (const swap of swaps) {
      const { old = '', new: wanted = '' } = swap.exec(words.replace(meant, ''))?.groups ?? {}
      const place = new RegExp(`(?<!\\p{L})${escapePattern(old)}(?!\\p{L})`, 'iu')
      // "It is Hanna I need to ring, not Anna" names her, and says more.
      const isName = wanted.replace(meant, '').split(' ').length <= old.split(' ').length + mostMore
      if (old && isName && place.test(text)) return exchanged(text, place, wanted.replace(meant, ''))
    }
  }
  // Of a name alone, it is the only one there that it can stand for.
  const names = text.match(/(?<=\s)\p{Lu}[\p{L}'’-]+/gu) ?? []
  const name = said.replace(meant, '')
  const isName = meant.test(said) && /^\p{Lu}[\p{L}'’-]+$/u.test(name)
  return isName && names.length === 1 ? exchanged(text, names[0]!, name) : null
}

const mostMore = 2

/** "Margarine instead of the butter", "statt Butter lieber Margarine" */
export function takesPlaceOf(wanted: string, old: string, message: string): boolean {
  const [now, former] = [wanted, old].map((thing) => `(?<!\\p{L})${escapePattern(thing.trim())}(?!\\p{L})`)
  const swap = `(?:${insteadOf})\\s?(?:${article})?${former}`
  // "Put margarine on it instead of butter"
  return new RegExp(
    `${now}(?:\\s\\p{L}+){0,2}[\\s,]+${swap}|${opening}${swap}[\\s,]+(?:\\p{L}+\\s){0,2}${now}`,
    'iu',
  ).test(oneLine(message))
}
/** "Kauf statt Butter …", and not "we have margarine instead of butter, add bread" */
const opening = '(?:^|[.,;:!–—-]\\s*)(?:\\p{L}+\\s)?'
const insteadOf =
  "instead of|rather than|in place of|(?:an)?statt|en (?:vez|lugar) del?|au lieu d(?:es?|u|[’'])|à la place d(?:es?|u|[’'])|invece d(?:i|el(?:l[ao’'])?|ei|elle)|em vez d[aeo]s?|ao invés d[aeo]s?"
const article = "(?:the|d(?:ie|er|as|en|em|es)|el|l[ao]s?|les?|il|i|gli)\\s|l[’']"

const exchanged = (text: string, old: string | RegExp, wanted: string) =>
  wholeTime(wanted) ? null : begunLarge(text.replace(old, () => wanted))
