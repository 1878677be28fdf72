import { addressSaid } from '#rules/asks/address-said'
import { asWritten, bare, folded, isOf } from '#rules/asks/order-words'
import { homeOf } from '#rules/pages/known-sites'
import { textOf } from '#rules/text'

/** Sites that are to be opened, and what is to be done there beside. */
export interface SitesToOpen {
  /** As they were written, or the home address of a site that was named. None where only "the browser" is wanted. */
  sites: string[]
  /** The site has a name that nobody here knows: this is to be searched for. */
  search?: string
  rest: string
  inNewTab: boolean
  /** "Have a look at" may want words as well. */
  onlyLooks: boolean
}

const longest = 500

const openVerbs =
  /^(?:(look at|have a look at|take a look at|schau dir|schau mal auf|sieh dir|mira|regarde|guarda)|open up|open|opne|opn|oepn|go to|goto|go on|visit|show me|show|shwo me|shwo|sohw me|sohw|take me to|bring me to|bring up|pull up|load|launch|navigate to|browse to|let me see|i want to see|log in to|log into|login to|sign in to|sign into|offne|offnen|mache?|geh auf|gehe auf|geh zu|gehe zu|geh zur|geh zum|ruf|rufe|zeige? mir|zeige?|besuche?|lade?|starte|bring mich zu|abre|abreme|abrir|ve a|ir a|entra en|entra a|visita|muestrame|muestra|llevame a|carga|ouvre|ouvre-moi|ouvrir|vas? sur|aller sur|affiche|montre-moi|apri|aprimi|aprire|vai su|mostrami|abra|va para|vai para|acesse|acessa|mostre|ga naar|otworz|wejdz na|pokaz|открой|зайди на|покажи|перейди на)(?![a-z-])\s*|^(?:打开|打開|访问|訪問|进入)\s*/
/** In these languages the verb stands at the end. */
const openEnds =
  /\s*(?:を開いて|を開く|開いて|を見せて|を表示して|(?:을|를)?\s*열어\s*(?:줘|주세요)?|(?:을|를)?\s*보여\s*(?:줘|주세요)?|(?<=\s)(?:offnen|aufmachen|aufrufen|anzeigen))$/

const isSoftForSites = isOf(
  `the, a, an, web, website, site, page, webpage, homepage, home, of, in, on, to, browser, live, real, up, for, me, us, again, please, now, tab, new, another, second, with, my,
  die, der, das, den, dem, des, von, vom, auf, im, in, an, seite, webseite, internetseite, startseite, mal, bitte, wieder, noch, mir, neuen, neuem, neuer, einem, einen, ein, eine, offnen, aufmachen, aufrufen, doch,
  la, el, los, las, le, les, il, lo, o, os, l', de, del, du, d', en, pagina, sitio, navegador, nuevo, nueva, una, un, pestana, principal, oficial, official, offizielle, navigateur, nouvel, onglet, dans, sito, nel, di, della,
  scheda, nuova, no, na, do, da, nova, aba, guia`,
)
const newTab =
  /\b(?:new|another|second) tab\b|\bneuen? tab\b|\bneuem tab\b|\bnueva pestana\b|\bpestana nueva\b|\bnouvel onglet\b|\bnuova scheda\b|\bnova (?:aba|guia)\b|新标签/
const speaksOfSite =
  /(?<!\w)(?:website|web ?site|homepage|home page|web ?page|official site|site of|webseite|internetseite|startseite|pagina web|sitio web|site web|sito web)(?!\w)|官网|网站|サイト|홈페이지|сайт/
/** Something on a site is meant, the user's own one, or that of somebody who was spoken of. */
const isOther =
  /(?<!\w)(?:my|mein\w*|mi|mon|ma|her|his|their|(?:ihr\w*|sein\w*|su|son|sa|leur|suo|sua|loro|seu) (?=web|home|inter|sit|pag|offi)|(?:on|from|auf|von|en|sur|sul|nel|no) (?:(?:the|this|that|der|dieser|la|esta|el|le|ce|o) )?(?:web|home|inter|sit|pag)\w*)(?!\w)/
const connector =
  /(?:[,.!]\s|[;。！]\s*|\s(?:and|then|so i can|so we can|so that|und|dann|damit|y|e|et|puis|luego|para)(?=\s)|，|然后|并且|並|并)\s*/

/** The sites that a message wants to see. Null when it wants anything else, or may want it. */
export function sitesToOpen(text: string): SitesToOpen | null {
  const whole = textOf(text).trim()
  if (!whole || whole.length > longest) return null
  const said = bare(whole)
  const verb = openVerbs.exec(said)
  const atEnd = verb ? null : openEnds.exec(said)
  if (!verb && !atEnd) return null
  const wish = verb ? said.slice(verb[0].length) : said.slice(0, atEnd!.index)
  const parts = wish.split(connector)
  const sites: string[] = []
  let taken = 0
  for (const part of parts) {
    const site = siteIn(part, whole)
    if (!site) break
    sites.push(site)
    taken += 1
  }
  const more = { inNewTab: newTab.test(said), onlyLooks: Boolean(verb?.[1]) }
  const signsIn = /^(?:log|sign) ?in/.exec(said)?.[0] ?? ''
  if (sites.length > 0) return { sites, rest: restOf(whole, wish, parts, taken) || signsIn, ...more }
  const mayBeNamed = parts.length === 1 && speaksOfSite.test(wish) && !isOther.test(wish)
  const name = mayBeNamed ? nameIn(wish, whole) : ''
  return name ? { sites, search: name, rest: '', ...more } : null
}

function siteIn(part: string, whole: string): string {
  const words = part.split(/\s+/).filter(Boolean)
  const addresses = words.flatMap((word) => addressSaid(word) || [])
  const others = words.filter((word) => !addressSaid(word) && !isSoftForSites(word))
  if (addresses.length === 1 && others.length === 0) return asWritten(whole, addresses[0]!)
  if (addresses.length > 0 || others.length === 0) return ''
  return homeOf(others.join(' ').replace(/(?:的)?(?:官方网站|官网|网站|网页|首页|のサイト|サイト)$/, ''))
}

/** What follows the sites, in the user's own words. */
function restOf(whole: string, wish: string, parts: readonly string[], taken: number): string {
  const next = parts[taken]
  if (!next) return ''
  return asWritten(whole, wish.slice(wish.indexOf(next, parts.slice(0, taken).join('').length)))
}

/** "The website of the Rijksmuseum" is "Rijksmuseum". */
function nameIn(wish: string, whole: string): string {
  const words = asWritten(whole, wish).split(/\s+/)
  const isName = (word: string) => !isSoftForSites(folded(word)) && !speaksOfSite.test(folded(word))
  const [first, last] = [words.findIndex(isName), words.findLastIndex(isName)]
  const name = first < 0 ? '' : words.slice(first, last + 1).join(' ')
  return name.length >= 2 && name.length <= 80 ? name : ''
}

/** An answer that is hardly more than a site: "bbc.com, please". */
export function siteAlone(text: string): string {
  return text.length > 200 ? '' : siteIn(bare(text), textOf(text).trim())
}

/** "Open a new tab and search for cheap flights": the words to search the web with. */
export function webSearchInTab(text: string): string {
  const said = bare(text)
  if (!openVerbs.test(said) || !newTab.test(said)) return ''
  const [, words = ''] =
    /(?:search|look up|find|suche?|busca|cherche|cerca)\s+(?:for |nach )?(?!for |nach )(.{3,200})$/.exec(said) ??
    /(?:搜索|搜尋|搜|查找|找)一?下?\s*(.{2,200})$/.exec(said) ??
    []
  return words && asWritten(text, words.trim())
}
