import { folded } from '#rules/asks/order-words'
import { type PatternName, sayingOf } from '#wishes/patterns'

/** Words that people use for one thing, also in another language: "the gift ideas" are called "Presents", and a "Vertrag" is a contract. */

/** In small letters without accents. */
const namesOf = (...things: readonly PatternName[]): string[][] =>
  things.map((thing) => folded(sayingOf(thing)).split('|'))

export const papers: readonly string[][] = namesOf(
  'aContract',
  'anInvoice',
  'aForm',
  'aLetter',
  'aCv',
  'anOffer',
  'aReceipt',
  'aReport',
  'aScan',
)

const groups = [
  ...papers,
  ...namesOf(
    'aGift',
    'aMother',
    'aFather',
    'aGrandma',
    'aGrandpa',
    'aChild',
    'aDoctor',
    'aDentist',
    'aVet',
    'aHairdresser',
    'aCall',
    'aTrip',
    'aBirthday',
    'aDinner',
    'aLunch',
    'aBreakfast',
    'groceries',
    'aCar',
    'aBike',
    'aFlat',
    'aRent',
    'rubbish',
    'aSchool',
    'aGym',
    'anExam',
    'aTicket',
    'wifi',
    'aPassword',
    'aFilm',
    'aMedicine',
  ),
]

const byWord = new Map<string, readonly string[][]>()
for (const group of groups) for (const word of group) byWord.set(word, [...(byWord.get(word) ?? []), group])

/** Also of "presents" and "Rechnungen". */
const groupsOf = (word: string) =>
  ['', 's', 'es', 'n', 'en', 'e'].flatMap((end) =>
    word.endsWith(end) ? (byWord.get(word.slice(0, word.length - end.length)) ?? []) : [],
  )

export function areOneThing(one: string, other: string): boolean {
  const there = groupsOf(one)
  return there.length > 0 && groupsOf(other).some((group) => there.includes(group))
}
