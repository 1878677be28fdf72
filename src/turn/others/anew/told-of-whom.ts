import { eachClause, isWordOf } from '#turn/orders/as-read'
import { type Exchanged, type Quantity, quantitiesIn } from '#turn/others/data-in-texts'
import { folded, said } from '#wishes/said'

/**
 * “Mia gets 5 ml, Paul 10 ml”: “Mia: 10 ml” has the number of somebody who isn't named beside it, in the place of her own. `known`: what else was said here, since
 * names are known by how they are written.
 */
export function toldOfOther(read: string, text: string, known: string): Exchanged[] {
  const parts = text.split(eachClause).map((part) => ({ part, counted: quantitiesIn(part) }))
  if (parts.every(({ counted }) => counted.length === 0)) return []
  const clauses = clausesIn(read.trim(), known)
  if (clauses.length * parts.length > mostCompared) return []
  return parts.flatMap(({ part, counted }) => {
    const words = eachWord(part)
    const isHere = ({ name, isSure }: Name) =>
      words.some((word) => isWordOf(name)(asName(word)) && (isSure || /^\p{Lu}/u.test(word)))
    return counted.flatMap((one) => {
      const there = clauses.filter((clause) => clause.counted.some((other) => isLike(one, other) && isSame(one, other)))
      const isOfOther = there.length > 0 && there.every(({ names }) => names.some((who) => who.isSure && !isHere(who)))
      if (!isOfOther) return []
      const others = there.flatMap(({ names }) => names.map(({ name }) => name))
      const own = clauses.filter(({ names }) => names.some((who) => isHere(who) && !others.includes(who.name)))
      const instead = own.flatMap((clause) => clause.counted).find((other) => isLike(one, other))
      return instead ? [{ here: shown(one), said: shown(instead) }] : []
    })
  })
}

/** Each clause with each: nobody has a table of hundreds kept in other words. */
const mostCompared = 20_000

const isSame = (one: Quantity, other: Quantity): boolean => one.value === other.value
const isLike = (one: Quantity, other: Quantity): boolean => !one.of || !other.of || one.of === other.of
const shown = (one: Quantity) => new Map([[one.shown, one.shown]])

interface Name {
  name: string
  /** “Mia” is Italian for “my”, and with a capital letter no more than the first word, unless it stands elsewhere with one. */
  isSure: boolean
}

/** Each with those of whom it speaks: where nobody is named, as in “and 10 ml in the evening”, still of those before. */
function clausesIn(read: string, known: string): { names: readonly Name[]; counted: readonly Quantity[] }[] {
  const written = new Set(known.match(/(?<=[\p{Ll}\d,;] )\p{Lu}\p{L}+/gu))
  let last: readonly Name[] = []
  return read.split('\n').flatMap((line) =>
    line.split(eachClause).map((clause) => {
      const here = eachWord(clause)
        .filter((word) => /^\p{Lu}./u.test(word))
        .map((word) => ({ name: asName(word), isSure: written.has(word) || !isSmall(word) }))
      last = here.some(({ isSure }) => isSure) ? here : [...last, ...here]
      return { names: last, counted: quantitiesIn(clause) }
    }),
  )
}
const isSmall = (word: string): boolean => said(word).marks.size > 0

const eachWord = (text: string): string[] => text.match(/\p{L}+/gu) ?? []
/** “Mias” and “Mia’s” are of Mia. */
const asName = (word: string): string => folded(word).replace(/(?<=..)s$/, '')
