import { state } from '#core/state'
import { isListed } from '#rules/language/languages'
import { isInflected } from '#rules/language/titles'
import { wordsOf103 } from '#rules/language/words'
import { remembered } from '#rules/worked-out-once'
import { folded, isFiller, isWordOf } from '#wishes/said'

/** "Dave is the plumber": who is meant by what, as far as that is remembered. */
interface Person {
  name: string
  /** "plumber" */
  role: readonly string[]
}

const person = String.raw`\p{Lu}[\p{L}.'’-]*(?:\s\p{Lu}[\p{L}.'’-]*){0,2}`
const called = `is called|is named|['’]s name is|name is|hei(?:ß|ss)t|se llama|s['’]appelle|si chiama|se chama`
const is = `${called}|is|ist|es|est|è|é`
const owned = String.raw`(?:the|my|our|his|her|\p{L}+['’]s|d(?:er|ie|as)|mein\p{L}*|unser\p{L}*|el|l[ae]|mis?|nuestr[oa]|m(?:on|a)|notre|il|mi[oa]|nostr[oa]|[oa]|meu|minha)`
const role = String.raw`[\p{L}-]+(?:\s(?!(?:${is})(?!\p{L}))[\p{L}-]+){0,2}`

const forms = [
  `^(?:the user['’]s\\s)?(?:${owned}\\s)?(?<role>${role})\\s?(?:${is})\\s(?<name>${person})`,
  `^(?<name>${person})\\s(?:${is})\\s(?:the user['’]s\\s)?(?:${owned}\\s)+(?<role>${role})`,
  // "My sister Ruby plays the violin"
  `^(?:the user['’]s|${owned})\\s(?<role>\\p{L}+)\\s(?<name>${person})`,
].map((form) => new RegExp(form, 'u'))

const telling = (text: string) =>
  wordsOf103(folded(text)).filter((word) => word.length > 1 && !isFiller(word) && !isWordOf(word, 'own'))

const personIn = remembered((fact): Person | null => {
  // "The" and "My" begin a sentence, and no name.
  const text = fact
    .trim()
    .replace(/^\p{L}+/u, (first) => (isFiller(first) || isWordOf(first, 'own') ? first.toLowerCase() : first))
  const found = forms.map((form) => form.exec(text)?.groups).find(Boolean)
  const words = telling(found?.role ?? '').slice(0, 1)
  return found && words.length > 0 ? { name: found.name!.replace(/\.$/, ''), role: words } : null
}, 2000)

const isNamed = (words: readonly string[], sought: readonly string[]) =>
  sought.length > 0 && sought.every((word) => words.some((one) => isInflected(one, word)))

/** "Ann Lee", of "My boss is Ann Lee, ann@lake.example". */
export const nameIn = (fact: string): string => personIn(fact)?.name ?? ''

/** "Carmen Ruiz", for "la casera". */
export function personCalled(whom: string, facts: readonly string[] = state.facts): string {
  const words = telling(whom)
  return facts.map(personIn).find((one) => one && isNamed(words, one.role))?.name ?? ''
}

/** "Mamie" is "mama" in Polish, and in no language is "met" much like "Mexiko". */
function isAlike(one: string, other: string): boolean {
  const [short, long] = [one.length, other.length].sort((less, more) => less - more) as [number, number]
  const least = Math.max(2, short - 1)
  return long - short < 4 && one.slice(0, least) === other.slice(0, least)
}

/** "Mẹ tôi tên là Clara Lee": in languages whose verbs are unknown here, the only name beside these words. */
export function nameBeside(whom: string, facts: readonly string[] = state.facts): string {
  // "Mẹ" is no "me", of which nothing is told.
  const wordsOf = (text: string): readonly string[] => text.toLowerCase().match(/[\p{L}\p{M}]{2,}/gu) ?? []
  const words = wordsOf(whom)
  const isOfThem = (fact: string) =>
    !isListed(fact) && words.length > 0 && words.every((word) => wordsOf(fact).some((one) => isAlike(one, word)))
  const names = facts.filter(isOfThem).flatMap((fact) => fact.match(nameWithin) ?? [])
  const [only = '', ...others] = new Set(names.filter((name) => !wordsOf(name).some((one) => words.includes(one))))
  return others.length === 0 ? only : ''
}
const nameWithin = /(?<=\S\s)\p{Lu}[\p{L}\p{M}'’-]+(?:\s\p{Lu}[\p{L}\p{M}'’-]+){0,2}/gu

/** "Ring Dave", for "ring the plumber", and the other way round: the most exact one first. */
export function otherNamesOf(name: string): string[] {
  const words = telling(name)
  return state.facts.flatMap((fact) => {
    const known = personIn(fact)
    if (!known) return []
    const [first = '', ...more] = telling(known.name)
    const without = (those: readonly string[]) => words.filter((word) => !isNamed([word], those.slice(0, 1)))
    if (isNamed(words, known.role)) {
      const rest = without(known.role)
      return [[...rest, first, ...more], ...(more.length > 0 ? [[...rest, first]] : [])].map((all) => all.join(' '))
    }
    const isWhole = isNamed(words, [first])
    return isWhole ? [[...words.filter((word) => ![first, ...more].includes(word)), ...known.role].join(' ')] : []
  })
}
