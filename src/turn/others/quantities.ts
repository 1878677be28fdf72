import { numberWords } from '#rules/records/amounts'
import { timeWords } from '#rules/time/time-words'
import { type Exchanged, numbersIn } from '#turn/others/data-in-texts'
import { tellingIn } from '#turn/others/of-own-words'
import { saying } from '#wishes/patterns'
import { folded, isFiller } from '#wishes/said'

/** "5 mg", "half a tablet" */
interface Quantity {
  value: number
  /** Its unit, or else the word behind it. */
  of: string
  isUnit: boolean
  shown: string
}

/**
 * A number with what it counts, in the place of another one: "5 mg" is no "5 g" and no "0.5 mg", 900 crowns are no 900 euros, and half a tablet isn't a whole
 * one. Nor is a thing to be taken after the meal where it says before it. `known`: what else was said here. `isAnyLanguage`: a text may call it “5 tbsp”, and have numbers of its own.
 */
export function quantityExchanged(read: string, text: string, known = '', isAnyLanguage = false): Exchanged | null {
  const [there, here] = [read, text].map(quantitiesIn) as [Quantity[], Quantity[]]
  const isSame = (one: Quantity) => (other: Quantity) =>
    one.value === other.value &&
    (!one.of ||
      !other.of ||
      one.of === other.of ||
      !(isAnyLanguage ? one.isUnit && other.isUnit : one.isUnit || other.isUnit))
  const isLike = (one: Quantity) => (other: Quantity) =>
    one.value === other.value || (!isAnyLanguage && one.of !== '' && one.of === other.of)
  for (const one of here) {
    const other = there.find(isLike(one))
    if (other && !there.some(isSame(one)) && !quantitiesIn(known).some(isSame(one)))
      return exchanged(one.shown, other.shown)
  }
  return isAnyLanguage ? null : (turned(read, text, sooner, later) ?? turned(read, text, later, sooner))
}

const exchanged = (here: string, said: string): Exchanged => ({
  here: new Map([[here, here]]),
  said: new Map([[said, said]]),
})

const [sooner, later] = [saying('sooner'), saying('behindIt')]
function turned(read: string, text: string, said: RegExp, other: RegExp): Exchanged | null {
  const [there] = said.exec(read) ?? []
  const [here] = other.exec(text) ?? []
  return there && here && !other.test(read) && !said.test(text) ? exchanged(here, there) : null
}

function quantitiesIn(written: string): Quantity[] {
  const { text, numbers } = numbersIn(written)
  const few = Array.from(text.matchAll(smallest), ({ 0: word, index }) => ({
    value: numberWords.get(word.toLowerCase())!,
    unit: '',
    start: index,
    end: index + word.length,
  }))
  return [...numbers, ...few].map(({ value, unit, start, end }) => {
    const [behind = ''] = wordBehind.exec(text.slice(end)) ?? []
    const word = behind.trim()
    const isShort = /^(?:\p{Script=Latin}{1,2}|[^\p{L}]|\p{Script=Han}+)$/u.test(word)
    // "90 euros a night", and not a week
    const [time] = (!unit && timeWords.get(word.toLowerCase())?.filter(({ sense }) => isSpan.test(sense))) || []
    if (time)
      return { value, of: `${time.sense} ${time.value}`, isUnit: true, shown: text.slice(start, end + behind.length) }
    return {
      value,
      // “325 °F” is 325 F.
      of:
        unit.replace('°F', 'f') ||
        (isFiller(word) ? '' : isShort ? word.toLowerCase() : folded(tellingIn(word)[0] ?? '').slice(0, 5)),
      isUnit: unit !== '' || (isShort && !isFiller(word)),
      shown: text.slice(start, unit ? end : end + behind.length).trim(),
    }
  })
}
const isSpan = /^(?:unit|months|part)$/
const wordBehind = /^\s?(?:[毫微]?克|[片粒滴]|\p{Script=Latin}+|[%‰°])/u
/** "A tablet", "half a tablet" */
const smallest = new RegExp(
  `(?<!\\p{L})(?:${[...numberWords]
    .flatMap(([word, value]) => (value <= 1 && /^\p{Script=Latin}/u.test(word) ? word : []))
    .sort((one, other) => other.length - one.length)
    .join('|')})(?=\\s\\p{L}{3})`,
  'giu',
)
