/*
 * Answers with a small JSON summary of a linked page. The route has the page read first, then its
 * meta tags are gathered into a map, from which each field takes the first name that has a value.
 * Text is decoded before it is shortened, and the image is resolved against the address where the
 * redirects ended.
 */
import { shorten } from '#rules/text'
import type { Capability } from '../ground'
import { type PublicPage, readPublicPage } from './public-page'

export interface Preview {
  ok: true
  url: string
  title: string
  description: string
  image: string
  host: string
}

export const preview: Capability = (relay) => {
  relay.get('/preview', async (context) => {
    const page = await readPublicPage(context.req.query('url') ?? '')
    return context.json(page ? previewOf(page) : { ok: false, error: 'No public page could be read at this address.' })
  })
}

export function previewOf({ url, type, text }: PublicPage): Preview {
  const { hostname } = new URL(url)
  // Anything but HTML leaves this empty, and then only `url` and `host` are filled.
  const head = /html/i.test(type) ? text.slice(0, 200_000) : ''
  const metas = metasOf(head)
  // Empty values are passed over as well, so an empty og:title gives way to twitter:title and then
  // to the title tag.
  const pick = (...names: string[]) => names.map((name) => metas.get(name)).find(Boolean) ?? ''
  return {
    ok: true,
    url,
    title: shorten(pick('og:title', 'twitter:title') || titleOf(head), 300),
    description: shorten(pick('og:description', 'description', 'twitter:description'), 600),
    image: imageAddress(pick('og:image', 'og:image:url', 'twitter:image'), url),
    host: hostname.replace(/^www\./, ''),
  }
}

function metasOf(head: string): Map<string, string> {
  const metas = new Map<string, string>()
  for (const [tag] of head.matchAll(/<meta\s[^<>]{1,4000}>/gi)) {
    const attributes = new Map<string, string>()
    for (const [, name, double, single, plain] of tag.matchAll(
      /(?<![\w:-])([\w:-]+)\s?=\s?(?:"([^"]*)"|'([^']*)'|([^\s"'>]+))/g,
    )) {
      attributes.set(name!.toLowerCase(), double ?? single ?? plain ?? '')
    }
    const name = (attributes.get('property') ?? attributes.get('name') ?? '').toLowerCase()
    // The first tag of a name wins; later duplicates are ignored.
    if (name && !metas.has(name)) metas.set(name, plainText(attributes.get('content') ?? ''))
  }
  return metas
}

function titleOf(head: string): string {
  return plainText(/<title[^<>]*>([^<]*)/i.exec(head)?.[1] ?? '')
}

function imageAddress(image: string, page: string): string {
  // `new URL` throws on what it cannot parse, hence the check before it.
  if (!image || !URL.canParse(image, page)) return ''
  const { protocol, href } = new URL(image, page)
  return /^https?:$/.test(protocol) ? href : ''
}

const entities: Readonly<Record<string, string>> = {
  amp: '&',
  lt: '<',
  gt: '>',
  quot: '"',
  apos: "'",
  nbsp: ' ',
  ndash: '–',
  mdash: '—',
  hellip: '…',
  lsquo: '‘',
  rsquo: '’',
  ldquo: '“',
  rdquo: '”',
}

function plainText(markup: string): string {
  // One pass only, so &amp;lt; becomes the text &lt; and not a bracket.
  return markup
    .replace(/&(?:#(\d{1,7})|#x([\da-f]{1,6})|([a-z]{2,8}));/gi, (whole, decimal, hex, name) => {
      if (name) return entities[name.toLowerCase()] ?? whole
      const code = decimal ? Number(decimal) : Number.parseInt(hex, 16)
      // Seven digits can name 9999999, which is beyond Unicode and would make `fromCodePoint`
      // throw. Such a reference stays as written.
      return code > 0 && code <= 0x10ffff ? String.fromCodePoint(code) : whole
    })
    .replace(/\s+/g, ' ')
    .trim()
}
