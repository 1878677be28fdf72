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
const files = /\.(?:py|sh|md|rs|zip|mov|js|ts|json|txt|csv|pdf|html?|xml|ya?ml|log|docx?|xlsx?|png|jpe?g)$/i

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

/** Where programs get their parts. How often each was fetched is told there to whoever has made it. */
const stores = listed(
  `registry.npmjs.org, pypi.org, files.pythonhosted.org, crates.io, static.crates.io, index.crates.io, proxy.golang.org,
  sum.golang.org, rubygems.org, index.rubygems.org, repo.maven.apache.org, github.com, codeload.github.com,
  raw.githubusercontent.com, objects.githubusercontent.com, release-assets.githubusercontent.com, api.github.com,
  gitlab.com, codeberg.org, stackoverflow.com`,
)

const isStore = (host: string): boolean => isOneOf(host, stores) || isWorkOfReference(host)

/** A module is called like the place where it lies. Those that aren't with a store lie at these. */
const ofModules = listed(
  `golang.org, go.dev, google.golang.org, cloud.google.com, gopkg.in, go.uber.org, k8s.io, sigs.k8s.io, rsc.io, gorm.io, go.mongodb.org, go.etcd.io,
  go.opentelemetry.io, go.opencensus.io, go.starlark.net, go.yaml.in, go.step.sm, gonum.org, modernc.org, honnef.co, filippo.io, mvdan.cc, gotest.tools,
  gocloud.dev, dario.cat, connectrpc.com, buf.build, helm.sh, entgo.io, cuelang.org, cel.dev, gvisor.dev, howett.net, bazil.org, zgo.at`,
)

function isHeld(address: string): boolean {
  const host = safely(() => new URL(`https://${address}`).hostname, '')
  return isStore(host) || isOneOf(host, ofModules)
}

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

/** Where pages get scripts, letters, pictures, maps, rates and the weather. Nobody can leave anything there for others to read. */
const forPages = listed(
  `cdn.jsdelivr.net, unpkg.com, cdnjs.cloudflare.com, esm.sh, cdn.tailwindcss.com, code.jquery.com, fonts.googleapis.com,
  fonts.gstatic.com, open-meteo.com, wttr.in, frankfurter.dev, tile.openstreetmap.org, nominatim.openstreetmap.org, upload.wikimedia.org,
  images.unsplash.com, picsum.photos, placehold.co, open.er-api.com, restcountries.com, api.coingecko.com, pokeapi.co, dog.ceo,
  api.dictionaryapi.dev, opentdb.com, openlibrary.org, themealdb.com, date.nager.at, jsonplaceholder.typicode.com, www.youtube-nocookie.com`,
)

const platforms = listed(
  `wordpress, medium, substack, tumblr, blogger, blogspot, wix, notion, airtable, typeform, jotform, pastebin, bit, tinyurl, dropbox, discord,
  vercel, netlify, npmjs, pypi, crates, rubygems, codeberg`,
)
/** Anybody can have a corner there, and see who comes. */
export const isForAll = (site: string): boolean => isWellKnown(site) || platforms.includes(nameOfSite(site))

/** All hosts with which a page may speak that strangers may have had a say in. A star stands for every part of a site. */
export const hostsForPage = (sites: readonly string[]): string[] => [
  ...sites.flatMap((site) => (isForAll(site) ? [site, `www.${site}`, `api.${site}`] : [site, `*.${site}`])),
  ...forPages.flatMap((site) => [site, `*.${site}`]),
]

/** `hosts` as above. */
export const isOpenTo = (host: string, hosts: readonly string[]): boolean =>
  hosts.some((one) => (one.startsWith('*') ? host.endsWith(one.slice(1)) : one === host))

/** How a request goes on: as the program has made it, without whose it is, or with nothing but its address. */
export type Passage = 'whole' | 'unsigned' | 'bare' | null

const most = { times: 4, redirects: 5 }

interface Gatekeeper {
  passage(method: string, url: URL): Passage
  /** A page may have moved. One that was put together by a program could lead anywhere. */
  redirected(from: URL, to: URL): void
}

/** Decides for one sandbox. Each page is asked for a few times at most: how often would be a message too. */
export function gatekeeper(reach: () => Reach): Gatekeeper {
  const asked = new Map<string, number>()
  const led: string[] = []
  const isKnown = (page: string) => led.includes(page) || reach().addresses.some((one) => plainAddress(one) === page)
  return {
    passage(method, url) {
      if (isNamedBy(url.hostname, reach().hosts)) return 'whole'
      const reads = method === 'GET' || method === 'HEAD'
      // To fetch a repository, git says which versions it has.
      const clones = method === 'POST' && url.pathname.endsWith('/git-upload-pack')
      if (isStore(url.hostname)) {
        const isOpen = addressesWithin(url).every((one) => isKnown(plainAddress(one)) || isHeld(one))
        return (reads || clones) && isOpen ? 'unsigned' : null
      }
      const page = plainAddress(url.href)
      const times = asked.get(page) ?? 0
      if (!reads || times >= most.times || !isKnown(page)) return null
      asked.set(page, times + 1)
      return 'bare'
    },
    redirected(from, to) {
      if (led.length < most.redirects && isKnown(plainAddress(from.href))) led.push(plainAddress(to.href))
    },
  }
}
