/*
 * Turns the address of a single video into a short text for a model. The first site whose pattern
 * fits decides which oEmbed service is asked for title and author; for YouTube the description is
 * fetched from the page at the same time. Without a title the result is null, even if a
 * description was found.
 */
import { recordOf } from '#rules/record'
import { cut, oneLine, safely, textOf } from '#rules/text'
import type { OutsideName } from '#rules/wire/outside'
import { apiPost } from '#tools/outside/site'
import { firstAnswer, outside } from '#tools/outside/sources'
import type { PageRead, ReadOptions } from '#tools/search/read-page'

interface VideoSite {
  name: string
  /** Of one video; a list of them is a page like any other. */
  is: RegExp
  service: OutsideName
  path: string
}

const sites: readonly VideoSite[] = [
  {
    name: 'YouTube',
    is: /^https?:\/\/(?:(?:www\.|m\.)?youtube\.com\/(?:watch\?|shorts\/|live\/)|youtu\.be\/[\w-])/i,
    service: 'youtube',
    path: '/oembed',
  },
  {
    name: 'TikTok',
    is: /^https?:\/\/(?:(?:www\.)?tiktok\.com\/@[^/]+\/video\/|v[mt]\.tiktok\.com\/\w)/i,
    service: 'tiktok',
    path: '/oembed',
  },
  { name: 'Vimeo', is: /^https?:\/\/(?:www\.)?vimeo\.com\/\d/i, service: 'vimeo', path: '/api/oembed.json' },
]

const longestDescription = 6000

/**
 * What a video's site says of it. Its page itself is a program, in which nothing is to be read. Null for other pages,
 * and where the site tells nothing.
 */
export async function readVideoPage(address: string, { signal }: ReadOptions): Promise<PageRead | null> {
  const site = sites.find(({ is }) => is.test(address))
  if (!site) return null
  const { name, service, path } = site
  const ask = outside(service, path, { query: { url: address, format: 'json' } })
  // Both requests start together, so the slower one sets the waiting time. An answer without a
  // title is read as null and counts as none.
  const [{ found }, described] = await Promise.all([
    firstAnswer([{ name, ask, read: (said) => (recordOf(said).title ? recordOf(said) : null) }], signal),
    service === 'youtube' ? description(address, signal) : textOf(''),
  ])
  if (!found) return null
  const title = oneLine(textOf(found.title))
  const text = [
    `Video on ${name}: ${title}`,
    `By: ${oneLine(textOf(found.author_name)) || 'unknown'}`,
    described && `\nIts description:\n${described}`,
    '\nOnly its title and its description could be read here: nobody has watched the video or listened to it.',
  ]
    .filter(Boolean)
    .join('\n')
  return { text, fullText: text, state: 'ok', via: 'direct', title, pageUrl: address }
}

async function description(url: string, signal?: AbortSignal): Promise<string> {
  const asked = { url, whole: true, direct: true, markup: true }
  const page = textOf(recordOf(await apiPost('api/fetch_text', asked, 12_000, signal)).text)
  const start = page.indexOf('"shortDescription":"')
  // The offset 19 lands on the opening quote of the value, so the pattern takes a whole JSON
  // string, escaped quotes included. If it doesn't close within the window, nothing matches and
  // the text stays empty.
  const [written = ''] = start < 0 ? [] : (/"(?:[^"\\]|\\.)*"/.exec(page.slice(start + 19, start + 40_000)) ?? [])
  // Parsing turns escapes such as \n into real characters before the text is trimmed and cut.
  return cut(textOf(safely(() => JSON.parse(written) as unknown, '')).trim(), longestDescription)
}
