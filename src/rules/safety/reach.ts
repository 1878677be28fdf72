import { urlsSaid } from '#rules/asks/address-said'
import { lvHost102, lvNormUrl102 } from '#rules/pages/browser-address'
import { isWellKnown, nameOfSite } from '#rules/pages/known-sites'
import { listed } from '#rules/phrases'
import { isRecord, listOf } from '#rules/record'
import { safely } from '#rules/text'

/**
 * Where a model may go by itself once it has read the words of others: they may have told it to carry something of the
 * user's away, in an address if nothing else.
 */
export interface Reach {
  /** Sites that the user has named, and whose own words the model hasn't read. */
  hosts: string[]
  /** Pages that may be read. They are asked for as they stand here, and nothing is sent along. */
  addresses: string[]
}

/** In the form of a request to the relay. Null for none, which closes nothing. */
export function readReach(value: unknown): Reach | null {
  if (!isRecord(value)) return null
  const texts = (list: unknown) => listOf(list).filter((one) => typeof one === 'string')
  return { hosts: texts(value.hosts), addresses: texts(value.addresses) }
}

/** Two ways to write one address become the same, without its scheme. */
export function plainAddress(url: string): string {
  const whole = /^https?:\/\//i.test(url) ? url : `https://${url}`
  if (!URL.canParse(whole)) return url
  const { host, pathname, search, username, password } = new URL(whole)
  // Who signs in there says something with it.
  if (username || password) return url
  return `${host.replace(/^www\./, '')}${pathname.replace(/\/$/, '')}${search}`
}

/** A name of two parts that are no version, and no file: several endings of files are also those of countries. */
const letter = String.raw`\p{Script=Latin}\p{N}_\-`
const site = new RegExp(
  `(?<![${letter}@./:\\\\])(?:[${letter}]+\\.)+\\p{Script=Latin}{2,24}(?![${letter}@\\\\]|\\.\\w)`,
  'gu',
)
const files =
  /\.(?:py|sh|md|rs|zip|mov|js|ts|json|txt|csv|pdf|html?|xml|ya?ml|log|docx?|xlsx?|png|jpe?g|conf|ini|sql|t?gz|deb|rpm|apk|exe|whl|img|iso)$/i

/** The sites that a text names, be it by an address or by a name alone. */
export function sitesIn(text: string): string[] {
  const addresses = urlsSaid(text)
  const rest = addresses.reduce((left, url) => left.replaceAll(url, ' '), text)
  const names = (rest.match(site) ?? []).filter((name) => !files.test(name))
  const hosts = [...addresses, ...names].map((named) => lvHost102(lvNormUrl102(named)).replace(/^www\./, ''))
  return [...new Set(hosts)].filter(Boolean)
}

const behindSite = String.raw`(?::\d+)?(?:[/?#][^\s"'<>|{}()，。、！？；：“”„«»\x60]*)?`
const written = new RegExp(`(?:${site.source}|(?<![\\d.])(?:\\d{1,3}\\.){3}\\d{1,3}(?![\\d.]))${behindSite}`, 'gu')

/** The addresses in a text with all that stands behind their sites, also "shop.example/bikes?new=1". */
export function addressesIn(text: string): string[] {
  const urls = urlsSaid(text)
  const rest = urls.reduce((left, url) => left.replaceAll(url, ' '), text)
  const bare = (rest.match(written) ?? []).map((one) => one.replace(/[.,;:!?'"\]]+$/, ''))
  // "2.Milk" and "Dr.Salas" lack a blank.
  const isSite = (name: string) => /\p{L}.*\.\p{Ll}+$/u.test(name) && !files.test(name)
  return [...new Set([...urls, ...bare.filter((one) => /[/?#:]/.test(one) || isSite(one))])]
}

/** The first page of a site that everybody knows. Any other name could be made up for what it says. */
export function isFrontPage(address: string): boolean {
  const plain = plainAddress(address)
  return /^[a-z]{1,20}\.(?:(?:ac|co|com|gov|net|org)\.[a-z]{2}|[a-z]{2,10})$/.test(plain) && isWellKnown(plain)
}

/** One of these sites, or a part of one. */
export function isOneOf(host: string, sites: readonly string[]): boolean {
  const name = host.toLowerCase().replace(/^www\./, '')
  return sites.some((site) => name === site || name.endsWith(`.${site}`))
}

/** Parts of a site that are its owner's. Of zorg.wordpress.com nobody has spoken who has named wordpress.com. */
const ownParts = listed('www, api, m, app, cdn, data, shop, news, de, en, es, fr, it, pt')

/** One of these sites, or a part of one that nobody else can have. */
export function isNamedBy(host: string, sites: readonly string[]): boolean {
  const name = host.toLowerCase().replace(/^www\./, '')
  return sites.some((site) => name === site || ownParts.some((part) => name === `${part}.${site}`))
}

/** Where everybody looks things up. Whoever writes there never learns who asks for it, nor what else is asked. */
const works = listed(
  `wikipedia.org, wiktionary.org, wikidata.org, wikimedia.org, openstreetmap.org, arxiv.org, docs.python.org, developer.mozilla.org,
  nodejs.org, open-meteo.com, wttr.in, frankfurter.dev`,
)
export const isWorkOfReference = (host: string): boolean => isOneOf(host, works)

/**
 * The addresses that stand in another one. A place that tells nobody who asks may still go there itself: to cite a page, to lead on to it, or to
 * fetch the module of a program.
 */
export function addressesWithin({ hostname, pathname, searchParams }: URL): string[] {
  const parts = [pathname, ...searchParams.values()].map((part) => safely(() => decodeURIComponent(part), part))
  if (isOneOf(hostname, ['proxy.golang.org', 'sum.golang.org'])) {
    const [module] = /(?<=\/)(?:[a-z\d-]+\.)+[a-z]{2,}[/@].*/i.exec(parts[0]!.replace(/^\/sumdb\/[^/]+/, '')) ?? []
    return module ? [module] : []
  }
  // Things have addresses for names there, and nobody goes to them.
  if (hostname === 'query.wikidata.org') return []
  return parts
    .flatMap((part) => part.match(/(?:https?:\/+|(?<=^|[/=])www\.)(?:(?!https?:\/)\S)+/gi) ?? [])
    .map((address) => address.replace(/^https?:\/+/i, ''))
}

const platforms = listed(
  `wordpress, medium, substack, tumblr, blogger, blogspot, wix, notion, airtable, typeform, jotform, pastebin, bit, tinyurl, dropbox, discord,
  vercel, netlify, npmjs, pypi, crates, rubygems, codeberg`,
)
/** Anybody can have a corner there, and see who comes. */
export const isForAll = (site: string): boolean => isWellKnown(site) || platforms.includes(nameOfSite(site))
