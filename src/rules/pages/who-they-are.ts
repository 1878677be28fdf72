import { namesDay } from '#rules/pages/calendar-days'
import { has } from '#rules/pages/deed-facts'
import type { Press } from '#rules/pages/press'
import { letters } from '#rules/pages/read-request'
import { isAccount, named, plain, says, wordsIn } from '#rules/pages/site-words'

/**
 * Which of the typed texts say who the user is. A name alone may be that of a song. But once an address was typed too, everything counts except for searches.
 */
export function personalIn(
  filled: Press['filled'],
  elements: NonNullable<Press['page']['elements']> = [],
): { texts: string[]; isGuess: boolean } {
  const isNumber = (text: string) => /^\+?[\d\s()/.-]{9,}$/.test(text)
  const isSearch = ([field]: Press['filled'][number]) =>
    has(wordsIn(field), named.search, says.searches) ||
    elements.some(({ text, type, role }) => text === field && (type === 'search' || role === 'searchbox'))
  const isSure = ([field, text]: Press['filled'][number]) =>
    /\S@\S/.test(text) ||
    isAccount(text) ||
    named.home.test(plain(field)) ||
    (named.person.test(plain(field)) && isNumber(text))
  // A street with its number counts whatever its field is called.
  const isHome = (pair: Press['filled'][number]) =>
    isSure(pair) || (isStreet.test(pair[1]) && !namesDay(pair[1]) && !isSearch(pair))
  const isOwn = (pair: Press['filled'][number]) => {
    const [field, text] = pair
    const isSaid = /\p{L}.*\s.*\S/u.test(text) && !isSearch(pair)
    return isHome(pair) || isSaid || named.person.test(plain(field))
  }
  const texts = filled.some(isHome) ? filled.filter(isOwn).map(([, text]) => text) : []
  return { texts: texts.filter((text) => letters(text).length > 3), isGuess: !filled.some(isSure) }
}

/** “Лесная улица, 4”, “Mannerheimintie 5 A” and “4 Quay Street”. */
const isStreet =
  /^(?=.*\p{L}{4})\p{L}[^\p{Nd}]*[\s,]\p{Nd}{1,4}(?: ?\p{L})?(?:[\s,/-].*)?$|^\p{Nd}{1,4}\p{L}?,? (?:\P{Nd}*\p{L}{3}){2}\P{Nd}*$/u

/** The same for whoever is told what a site has got: there a name that was typed alone counts, too. */
export function ownAmong(filled: Press['filled']): string[] {
  const { texts } = personalIn(filled)
  const isNamed = ([field, text]: Press['filled'][number]) => text !== '' && named.person.test(plain(field))
  return [...new Set(filled.flatMap((pair) => (isNamed(pair) || texts.includes(pair[1]) ? pair[1] : [])))]
}
