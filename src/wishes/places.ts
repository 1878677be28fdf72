import { namesMonth } from '#rules/time/periods'
import type { Mark, Piece } from '#wishes/said'

/** None of these begins the name of a town. Whatever else has a meaning may: "New York", "Reading", "Great Yarmouth". */
const never: readonly Mark[] = [
  ...(['own', 'near', 'some', 'it', 'there', 'time', 'when', 'asks', 'not', 'all', 'end', 'and', 'little'] as const),
  ...(['stored', 'site', 'amount', 'search', 'beyond'] as const),
]

/** The article is a part of these. */
const withArticle =
  /^(?:the (?:hague|bronx|netherlands|gambia|bahamas|maldives|philippines)|la (?:rochelle|spezia|paz|plata|haye|coruña|habana|réunion)|le (?:havre|mans|puy|caire)|el (?:paso|cairo)|las (?:vegas|palmas)|los (?:angeles|ángeles))(?!\p{L})/iu

/** Whether a word that stands behind "in" begins the name of a place, however it is written. */
export function beginsPlace({ marks, start, text: name }: Piece, text: string): boolean {
  return (
    withArticle.test(text.slice(start)) ||
    !(never.some((mark) => marks.has(mark)) || noPlace.test(name) || namesMonth(name))
  )
}

/** "The weather in July" and "in general" are asked of no town. */
const noPlace =
  /^(?:general|winter|summer|spring|autumn|fall|sommer|herbst|frühling|frühjahr|allgemeinen|invierno|verano|otoño|primavera|été|hiver|automne|printemps|inverno|estate|autunno|verão|outono)$/i

/** Its dot ends no sentence: "St. Pölten". */
export const isShortened = (before: string): boolean => /^(?:st|ste|sta|mt|ft)$/i.test(before)
