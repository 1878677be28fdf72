import { numberWords } from '#rules/records/amounts'
import { sayingOf, signsOf } from '#wishes/patterns'

/** What follows a word such as "wide" where it tells the shape: "a wide river" is in the picture. */
const alone = `(?=\\s+(?:${sayingOf('media')})(?!\\p{L})|\\s+(?:please|pls|bitte|por favor|s'il|now)(?!\\p{L})|\\s*(?:[,.;!?]|$))`
const shape = (sure: string, unsure: string, signs: string) =>
  new RegExp(`(?<!\\p{L})(?:${sure ? `${sure}|` : ''}(?:${unsure})${alone})|${signs}`, 'iu')

/** In this order: a wallpaper for a phone stands upright. */
const shapes: readonly [words: RegExp, ratio: string][] = [
  [shape(sayingOf('upright'), sayingOf('uprightAlone'), signsOf('upright')), '9:16'],
  [shape(sayingOf('wide'), sayingOf('wideAlone'), signsOf('wide')), '16:9'],
  [shape('', sayingOf('square'), signsOf('square')), '1:1'],
]

const numbers = [...numberWords]
  .flatMap(([name, value]) => (value >= 2 && Number.isInteger(value) ? name : []))
  .join('|')
/** Of "a collage of 3 photos" there is one. */
const several = new RegExp(
  `(?<![\\p{L}\\p{N}.,:])(?<!(?:${sayingOf('from')}) )(\\d{1,2}|${numbers}) (?:\\p{L}+ )?(?:${sayingOf('pictures')})(?: (?:of|von|de|di) | d['’])?|([二两兩三四2-4])[张幅]`,
  'iu',
)

/** "Four pictures of a fox": how many, and what each shows. */
export function severalIn(text: string): { count: number; each: string } {
  const [whole = '', written, han] = several.exec(text) ?? []
  const number = written ?? han ?? ''
  return { count: Number(number) || (numberWords.get(number.toLowerCase()) ?? 1), each: text.replace(whole, '').trim() }
}

/** The shape that a message wants a picture to have: "16:9", "wide", "for my phone". Empty where it says nothing of it. */
export function shapeIn(text: string): string {
  const [, across, down] = /(?<![\d:.])(\d{1,2}) ?[:：] ?(\d{1,2})(?![\d:])(?! ?(?:am|pm|uhr|h)\b)/i.exec(text) ?? []
  return across ? `${across}:${down}` : (shapes.find(([one]) => one.test(text))?.[1] ?? '')
}
