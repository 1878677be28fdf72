import { readDevice, writeDevice } from '#core/device-store'
import { isRecord, text } from '#core/readers'
import { hostOf } from '#render/links'
import { listed } from '#rules/phrases'

/**
 * For each shop the address of the product that was last read there, so that the next question about it goes to the very
 * page. Only what was read stands here, never an address that somebody has made up.
 */
interface VerifiedPage {
  url: string
  productName: string
  at: number
}

const KEY = 'vexora_verified_urls106_v1'
const most = { shops: 50, name: 120 }

export function verifiedHost106(url: string): string {
  return hostOf(url)
}

export function verifiedRecord106(url: string, productName: string): void {
  const host = verifiedHost106(url)
  if (!host) return
  // The latest stands last, so that it's the last one to be dropped.
  const { [host]: _, ...others } = load()
  const pages = Object.entries({
    ...others,
    [host]: { url, productName: productName.slice(0, most.name), at: Date.now() },
  })
  writeDevice(KEY, Object.fromEntries(pages.slice(-most.shops)))
}

/** The page of a product in the shop of an address, if it's the one that is spoken of. */
export function verifiedLookup106(address: string, about: string): string {
  const page = load()[verifiedHost106(address)]
  const words = wordsOf(about)
  return page && [...wordsOf(page.productName)].some((word) => words.has(word)) ? page.url : ''
}

const little = new Set(
  listed(
    'price, stock, check, cost, costs, much, still, available, from, with, what, does, this, that, kostet, preis, noch, http, https',
  ),
)

/** What a product is called, without what is asked about it, nor where. */
function wordsOf(said: string): Set<string> {
  const words =
    said
      .toLowerCase()
      .replace(/\S+\.\S{2,}/g, ' ')
      .match(/[\p{L}\p{N}]{4,}|\p{Script=Han}{2,}/gu) ?? []
  return new Set(words.filter((word) => !little.has(word)))
}

const isVerified = (page: unknown): page is VerifiedPage =>
  isRecord(page) && Boolean(text(page.url) && text(page.productName))

function load(): Record<string, VerifiedPage> {
  const read = (stored: unknown) =>
    Object.fromEntries(
      Object.entries(isRecord(stored) ? stored : {}).flatMap(([host, page]) =>
        isVerified(page) ? [[host, page]] : [],
      ),
    )
  return readDevice(KEY, read)
}
