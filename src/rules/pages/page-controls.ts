import { sumIn } from '#rules/money'
import { lvHost102, placeOf } from '#rules/pages/browser-address'
import { plain } from '#rules/pages/site-words'
import type { PageElement, PageSnapshot } from '#rules/wire/live-view-routes'

/** Finds in a page what people name in words: "the second result", "Contact", the field to search with. */

type Seen = Pick<PageSnapshot, 'url' | 'headings' | 'elements'>

const canBeUsed = ({ interactable, disabled }: PageElement) => interactable && !disabled

/** What the page has to offer, in its order, without its menus: headings that lead on, else links of some length. */
export function resultsIn({ url, headings, elements }: Seen): PageElement[] {
  const links = new Map<string, PageElement>()
  for (const element of elements.filter(canBeUsed)) {
    const { href = '', text } = element
    const address = placeOf(href)
    if (!/^https?:/.test(address) || address === placeOf(url) || text.trim().length < 3) continue
    // A picture and its title lead to the same page.
    const known = links.get(address)
    if (!known) links.set(address, element)
    else if (text.length > known.text.length && !isTitle(known, headings)) links.set(address, element)
  }
  const all = [...links.values()]
  const titles = all.filter((link) => isTitle(link, headings) && !leadsHome(link.href, url))
  if (titles.length > 1) return withoutOffer(titles)
  const long = all.filter(({ text }) => text.length >= 20 || text.trim().split(/\s+/).length >= 3)
  return withoutOffer(long.length > 1 ? long : all)
}

/** The name of the site stands above all of its pages, often as a heading. */
const leadsHome = (href = '', url: string) =>
  lvHost102(href) === lvHost102(url) && /^[^/]+\/\/[^/]+\/?(?:#[!/]*)?$/.test(href)

/** “Read all of it, 39 € a year” above the news is none of them. In a shop each has its price. */
function withoutOffer(results: PageElement[]): PageElement[] {
  const others = results.filter(({ text }) => !sumIn(text))
  return others.length > 1 && others.length === results.length - 1 ? others : results
}

function isTitle({ text }: PageElement, headings: readonly string[]): boolean {
  const label = plain(text)
  return headings.some((heading) => {
    const title = plain(heading)
    return title.length > 2 && (label === title || (title.length > 8 && label.includes(title)))
  })
}

/**
 * A heading leads to what it tells of, and another site knows of no order here. Any other link may do something as soon as it is followed: “Thursday,
 * 10:40” takes that hour.
 */
export const onlyOpens = (result: PageElement, { url, headings }: Omit<Seen, 'elements'>): boolean =>
  isTitle(result, headings) || siteNear(result.href) !== siteNear(url)

/** Without the list of all countries: of two sites below “co.uk” it says that they are one. */
const siteNear = (url = '') => lvHost102(url).split('.').slice(-2).join('.')

type Control = Pick<PageElement, 'text' | 'role' | 'value' | 'ariaLabel'>

/**
 * What was pressed has gone since, as where a page thanks in its place, or it is a switch and stands the other way. What is ticked in a
 * form or chosen from its list is only meant for its button.
 */
export function hasTurned(label: string, before: readonly Control[] = [], now: readonly Control[] = []): boolean {
  const statesIn = (controls: readonly Control[]) =>
    controls.flatMap(({ text, ariaLabel, role, value = '' }) =>
      text === label || ariaLabel === label ? (role === 'switch' ? value : '') : [],
    )
  if (now.some(({ value }) => value === label)) return false
  const left = statesIn(now)
  const isLeft = (state: string) => left.includes(state) && left.splice(left.indexOf(state), 1).length > 0
  return !statesIn(before).every(isLeft)
}

/** Without its signs: "deliveries »" is called "deliveries". */
export const bareLabel = (text: string): string => text.replace(/[^\p{L}\p{N}]+/gu, ' ').trim()

const labelled = (elements: readonly PageElement[]) =>
  elements
    .filter(canBeUsed)
    .map((element) => ({ element, label: plain(element.text || element.ariaLabel || element.placeholder || '') }))

/** Whatever has this label, and nothing more than a count behind it: "Basket (2)" is called "Basket". */
export function controlsCalled({ elements }: Pick<Seen, 'elements'>, name: string): PageElement[] {
  const wanted = plain(name)
  const all = labelled(elements)
  const exactly = all.filter(({ label }) => label === wanted)
  const isCalled = (label: string) => bareLabel(wanted) !== '' && bareLabel(label) === bareLabel(wanted)
  const nearly = all.filter(({ label }) => isCalled(label) || isCalled(label.replace(/\(\d+\)$/, '')))
  return (exactly.length > 0 ? exactly : nearly).map(({ element }) => element)
}

/** The link, button or field with this label: exactly, else one that begins with it or holds it. */
export function controlNamed({ elements }: Pick<Seen, 'elements'>, name: string): PageElement | undefined {
  const wanted = plain(name)
  const labels = labelled(elements)
  const shortestFirst = [...labels].sort((one, other) => one.label.length - other.label.length)
  // "Jan 3" is no start of "Jan 30".
  const isWhole = (label: string, at: number) =>
    !/\d\d/.test(label.slice(at - 1, at + 1)) &&
    !/\d\d/.test(label.slice(at + wanted.length - 1, at + wanted.length + 1))
  const isWord = ({ label }: { label: string }) => {
    const at = label.indexOf(wanted)
    return at >= 0 && isWhole(label, at) && !/\p{L}/u.test((label[at - 1] ?? ' ') + (label[at + wanted.length] ?? ' '))
  }
  const [called] = controlsCalled({ elements }, name)
  const isBegun = ({ label }: { label: string }) => label.startsWith(wanted) && isWhole(label, 0)
  return called ?? (shortestFirst.find(isBegun) ?? shortestFirst.find(isWord))?.element
}

const next =
  /^(?:next(?: page)?|weiter|nachste(?: seite)?|siguiente|suivant|page suivante|successiv[oa]|avanti|proxim[oa]|下一页|次へ|다음|›|»|→|>|>>)(?:\s*[›»→>]+)?$/

export function nextPageLink({ elements }: Pick<Seen, 'elements'>): PageElement | undefined {
  const named = elements
    .filter(canBeUsed)
    .filter(({ text, ariaLabel = '' }) => next.test(plain(text)) || next.test(plain(ariaLabel)))
  // Above the list may stand the “Next” of an offer.
  return named.find((one) => isBesideNumbers(one, elements)) ?? named.find(isLink) ?? named[0]
}

const isLink = ({ tag, href = '' }: PageElement) => tag === 'a' && /^https?:[^#]+$/.test(href)

function isBesideNumbers(control: PageElement, elements: readonly PageElement[]): boolean {
  const isBeside = ({ y, h }: PageElement) => Math.abs(y - control.y) < Math.max(h, control.h) / 2
  return elements.filter((one) => /^\d{1,4}$/.test(one.text.trim()) && canBeUsed(one) && isBeside(one)).length > 1
}

/** It is a link to an address, or stands in the row of the page numbers. Any other “Next” may be that of an order. */
export const onlyTurnsPage = (control: PageElement, { elements }: Pick<Seen, 'elements'>): boolean =>
  isLink(control) || isBesideNumbers(control, elements)

/** Enter in a field presses a button of its form: which one, and what that does, is plain where there is only one that is called a search and nothing else. */
export function onlySearches({ form }: PageElement, { elements }: Pick<Seen, 'elements'>): boolean {
  const buttons = elements.filter((one) => form && one.form === form && /^(?:submit|image)$/.test(one.type ?? ''))
  return buttons.length < 2 && buttons.every(({ text, ariaLabel = '' }) => toSearch.test(plain(text || ariaLabel)))
}

/** So a browser calls one that has no name: “Submit”. Others have a mere sign, which may be one of a font. */
const toSearch =
  /^(?:submit|go|ok|search|find|los|suchen?|finden|ir|buscar?|rechercher?|chercher|trouver|vai|cerca|trova|pesquisar?|procurar|zoek(?:en)?|szukaj|поиск|искать|搜索|搜尋|搜寻|検索|검색)?[\s🔍🔎›»→>\p{Co}]*$/u

const searching = /search|such|busca|cherche|cerca|pesquis|procur|zoek|szuka|поиск|искать|搜|検索|검색/

/** It says so, or the button beside it does. A page's only field may as well be the one in which its user speaks to all others. */
export function searchField({ elements }: Pick<Seen, 'elements'>): PageElement | undefined {
  const fields = elements.filter(
    (element) =>
      canBeUsed(element) &&
      (element.tag === 'textarea' || (element.tag === 'input' && /^(?:search|text|)$/.test(element.type ?? ''))),
  )
  const isSaid = ({ text, ariaLabel, placeholder }: PageElement) =>
    searching.test(plain([text, ariaLabel, placeholder].join(' ')))
  const says = (field: PageElement) => field.type === 'search' || field.role === 'searchbox' || isSaid(field)
  const isBeside = ({ form }: PageElement) =>
    elements.some((one) => form && one.form === form && one.type === 'submit' && isSaid(one))
  return fields.find(says) ?? (fields.length === 1 ? fields.find(isBeside) : undefined)
}
