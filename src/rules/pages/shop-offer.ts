import { isRecord } from '#rules/record'
import { safely, textOf } from '#rules/text'

/** What a shop's page says of its product for machines. */
export interface ProductOffer {
  name: string
  price: number
  priceCurrency: string
  availability: string
  url: string
}

/** The first offer that the page's structured data holds. */
export function extractOffer106(page: string): ProductOffer | null {
  const scripts = page.matchAll(/<script\b[^>]*\btype\s*=\s*["']application\/ld\+json["'][^>]*>([\s\S]*?)<\/script/gi)
  for (const [, source = ''] of scripts) {
    const found = offerIn(safely(() => JSON.parse(source) as unknown, null))
    if (found) return found
  }
  return null
}

function offerIn(node: unknown): ProductOffer | null {
  if (Array.isArray(node)) return node.map(offerIn).find(Boolean) ?? null
  if (!isRecord(node)) return null
  if (node['@graph']) return offerIn(node['@graph'])
  // One offer and a list of them are read alike, and of a list just the first entry counts.
  const offer = [node.offers].flat()[0]
  // Number(null) and Number('') are 0, so a missing price would pass as a free product.
  if (!isRecord(offer) || offer.price === undefined || offer.price === null || offer.price === '') return null
  const price = Number(offer.price)
  if (!Number.isFinite(price)) return null
  return {
    name: textOf(node.name),
    price,
    priceCurrency: textOf(offer.priceCurrency),
    availability: textOf(offer.availability).replace(/^https?:\/\/schema\.org\//i, ''),
    url: textOf(offer.url) || textOf(node.url),
  }
}
