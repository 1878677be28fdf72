/*
 * Turns page metadata and social post links into data for previews, and leaves fetching and
 * rendering to adapters. The builders are synchronous and touch no adapter: they answer with a
 * ready result or with a refusal that carries a code. The recogniser of post addresses also stands
 * as the gate before both post embeds, which call their adapter only once a format is found.
 */
import {
  call,
  clean,
  id,
  type Operation,
  orEmpty,
  type Result,
  ready,
  refuse,
  row,
  short,
} from '#operations/chat/frame'
import { publicAddress } from '#operations/kit/address'
import { isRecord, listOf, recordOf } from '#rules/record'

export function buildOpenGraphTypeCardR9(given?: unknown): Result {
  const page = recordOf(recordOf(given).metadata)
  // The og:type field counts only when type is falsy: a type of book is refused even beside an
  // og:type of article. Lower-casing comes first so that Article fits the list below.
  const type = clean(page.type || page['og:type'], 60).toLowerCase()
  if (!['article', 'profile', 'video', 'website'].includes(type)) {
    return refuse('unsupported-og-type', 'The page type is not recognised.')
  }
  // The type alone decides between card and refusal. Title, image and the rest may come out empty,
  // and whoever draws the card must cope with that.
  return ready('card-ready', {
    type,
    title: clean(page.title, 240),
    description: clean(page.description, 800),
    image: publicAddress(page.image),
    author: clean(page.author, 120),
    publishedTime: clean(page.publishedTime, 80),
    username: clean(page.username, 100),
    duration: clean(page.duration, 40),
    host: clean(page.host, 180),
  })
}

/** For a page that says little of itself: the best that it has. */
export function resolveOpenGraphFallbackR9(given?: unknown): Result {
  const input = recordOf(given)
  // The fields may lie under metadata or in the input itself. The two are not merged: once
  // metadata is a record, a title beside it is ignored.
  const page = isRecord(input.metadata) ? input.metadata : input
  // The first truthy field is picked before cleaning. If clean leaves nothing of it, the later
  // ones are not tried and the page is refused.
  const title = clean(page.title || page.ogTitle || page.documentTitle || page.h1 || page.domain, 240)
  if (!title) return refuse('no-fallback-title', 'No safe title could be found for the link preview.')
  // The favicon gets a check of its own, so it still serves when the chosen image is turned away.
  // A rejected image does not lead on to ogImage, because the choice among those three is made
  // before the check.
  const image = publicAddress(page.image || page.ogImage || page.firstLargeImage) || publicAddress(page.favicon)
  const description = clean(page.description || page.ogDescription, 800)
  return ready('fallback-card-ready', { title, description, image, fallback: true })
}

/**
 * Shared by the app shell and published pages, which differ in title and in the limit for the
 * description, 300 against 500. An empty locale becomes en_GB; one that is given is not held to
 * the pattern in localeFrom.
 */
const pageAbout = (title: string, { description, image, locale }: Record<string, unknown>, most: number) => ({
  title,
  description: clean(description, most),
  image: publicAddress(image),
  locale: clean(locale, 20) || 'en_GB',
  outputOnly: true,
  deployAdapterRequired: true,
})

export function buildAppShellOpenGraphMetadataR9(given?: unknown): Result {
  return ready('metadata-ready', pageAbout('Vexora', recordOf(given), 300))
}

export function buildPublishedPageOpenGraphMetadataR9(given?: unknown): Result {
  const title = id(recordOf(given).buildName)
  return title
    ? ready('metadata-ready', pageAbout(title, recordOf(given), 500))
    : refuse('missing-build-name', 'A published build name is required.')
}

const localeFrom = (value: unknown): string => {
  const locale = clean(value, 20)
  // en_GB and fil_PH pass, while en, en-GB and EN_gb give the empty string, which the caller turns
  // into a refusal.
  return /^[a-z]{2,3}_[A-Z]{2}$/.test(locale) ? locale : ''
}

export function buildOpenGraphLocaleMetadataR9(given?: unknown): Result {
  const input = recordOf(given)
  const locale = localeFrom(input.locale)
  if (!locale) return refuse('invalid-locale', 'The locale must use a language_COUNTRY code.')
  // Entries after the twentieth are dropped unread, so a bad one there does no harm. Among the
  // first twenty a single bad locale or address refuses the whole set, and an empty list passes.
  const alternates = listOf(input.alternates)
    .slice(0, 20)
    .map((one) => ({ locale: localeFrom(recordOf(one).locale), url: publicAddress(recordOf(one).url) }))
  return alternates.every(({ locale, url }) => locale && url)
    ? ready('locale-metadata-ready', { locale, alternates })
    : refuse('invalid-alternate-locale', 'Every alternate locale needs a valid locale and HTTPS URL.')
}

/** How posts and profiles are written at each place; the first that fits. */
const formats: readonly (readonly [format: string, host: RegExp, path: RegExp])[] = [
  ['threads-permalink-or-shorthand', /^(?:www\.)?threads\.(?:net|com)$/, /\/@[^/]+\/post\//],
  ['instagram-post-or-reel', /(?:^|\.)instagram\.com$/, /^\/(?:p|reels?|tv)\//],
  ['instagram-profile', /(?:^|\.)instagram\.com$/, /^\/@?[^/]+\/?$/],
  ['facebook-reel', /(?:^|\.)facebook\.com$/, /\/reel\//],
  ['facebook-reel', /^fb\.watch$/, /^/],
  ['facebook-post', /(?:^|\.)facebook\.com$/, /\/posts\/|\/permalink\.php|\/videos\//],
]

export function recogniseSocialPostUrlFormatR9(given?: unknown): Result<{ format: string; url: string; host: string }> {
  const address = publicAddress(isRecord(given) ? given.url : given)
  if (!address) return refuse('invalid-url', 'A public HTTPS social link is required.')
  const { hostname, pathname } = new URL(address)
  // Host and path must fit in the same row, and order matters: /reels/ on Instagram fits both the
  // post row and the profile row, and the post row comes first. With no fit the empty array leaves
  // format undefined, which leads to the refusal.
  const [format] = formats.find(([, host, path]) => host.test(hostname) && path.test(pathname)) ?? []
  return format
    ? ready('recognised', { format, url: address, host: hostname })
    : refuse('unsupported-social-url', 'The link does not match a supported post or profile format.')
}

export function fallbackPrivateSocialPostEmbedR9(given?: unknown): Result {
  const url = publicAddress(recordOf(given).url)
  const note = 'This post is private, unavailable or has been removed. Open the original link to check access.'
  return url
    ? ready('plain-link-fallback', { url, note, brokenCard: false, rawErrorExposed: false })
    : refuse('invalid-url', 'A valid HTTPS post link is required.')
}

const ofPost =
  (adapter: string, more: (input: Record<string, unknown>) => object): Operation =>
  async (given, adapters) => {
    // A refusal carries no data and is returned as it is, so the adapter never sees an
    // unrecognised link.
    const post = recogniseSocialPostUrlFormatR9(recordOf(given))
    if (!post.data) return post
    const { url, format } = post.data
    // What more returns is spread last and would replace url or format if it used those keys. Keep
    // them out of it, so that the adapter gets the recognised address.
    return call(adapters, adapter, { url, format, ...more(recordOf(given)) })
  }

/**
 * The needs in these tables are given the values that reads produced: the url tested for the empty
 * string is the result of publicAddress, not the text that was pasted.
 */
export const linkCards = {
  unfurlPastedChatLinkR9: row({
    adapter: 'fetchOpenGraphHtmlViaRelayOrBrowser',
    reads: { url: publicAddress },
    needs: [[({ url }) => url !== '', 'blocked-url', 'The pasted link is not an allowed public HTTPS URL.']],
    fixed: { maxBytes: 512_000, followRedirects: false, requireDnsPublicResolution: true, noDirectFetch: true },
  }),
  buildOpenGraphTypeCardR9,
  resolveOpenGraphFallbackR9,
  buildAppShellOpenGraphMetadataR9,
  buildPublishedPageOpenGraphMetadataR9,
  buildOpenGraphLocaleMetadataR9,
  validatePublishedPageOpenGraphNamespaceR9: row({
    adapter: 'validateOpenGraphNamespaceAgainstApprovedTypes',
    reads: { ogType: short(80), metadata: orEmpty },
    needs: [[({ ogType }) => ogType !== '', 'missing-og-type', 'The published page has no og:type.']],
  }),
  buildSocialPostEmbedR9: ofPost('buildSocialPostEmbed', ({ text, author, embedContent }) => ({
    text: clean(text, 2000),
    author: id(author),
    embedContent: embedContent || {},
  })),
  recogniseSocialPostUrlFormatR9,
  previewSocialPostEmbedR9: ofPost('previewSocialPostEmbed', () => ({ composerPreviewOnly: true, noPublish: true })),
  fallbackPrivateSocialPostEmbedR9,
}
