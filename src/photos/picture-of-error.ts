import { POLLINATIONS_ACCOUNT } from '#core/config'

/**
 * Services that make pictures sometimes answer with a picture of their error: black words on a yellow card. Its words tell
 * it for sure; where none can be read, its colours do.
 */
export interface PixelStats {
  /** Colours are counted in 4,096 groups. */
  distinct: number
  total: number
  /** The part of the largest group, of all yellows, and of the very yellow of the cards. */
  domShare: number
  yellowShare: number
  exactShare: number
  domIsYellow: boolean
}

const card = [255, 208, 47] as const

const isYellow = (red: number, green: number, blue: number) =>
  red > 200 && green > 150 && blue < 120 && red > green && green > blue

/** Of pixels with four bytes each. */
export function imagePixelStats35(pixels: ArrayLike<number> | null | undefined): PixelStats | null {
  if (!pixels || pixels.length < 16) return null
  const groups = new Map<number, number>()
  let [yellow, exact] = [0, 0]
  const total = Math.floor(pixels.length / 4)
  for (let at = 0; at < total * 4; at += 4) {
    const colour = [pixels[at]!, pixels[at + 1]!, pixels[at + 2]!] as const
    const group = colour.reduce((sum, part) => sum * 16 + (part >> 4), 0)
    groups.set(group, (groups.get(group) ?? 0) + 1)
    if (isYellow(...colour)) yellow += 1
    if (colour.every((part, place) => Math.abs(part - card[place]!) <= 12)) exact += 1
  }
  // Of equal ones the first counts, as the map keeps their order.
  const [largest, count] = [...groups].reduce((best, one) => (one[1] > best[1] ? one : best))
  const centre = (shift: number) => ((largest >> shift) & 15) * 16 + 8
  return {
    distinct: groups.size,
    total,
    domShare: count / total,
    yellowShare: yellow / total,
    exactShare: exact / total,
    domIsYellow: isYellow(centre(8), centre(4), centre(0)),
  }
}

export function matchesKnownProviderErrorLayout35(stats: PixelStats | null): boolean {
  if (!stats) return false
  const { domShare, distinct, domIsYellow, yellowShare, exactShare } = stats
  return (
    (domShare >= 0.35 && distinct <= 1200 && domIsYellow) ||
    yellowShare >= 0.5 ||
    exactShare >= 0.5 ||
    (distinct <= 400 && yellowShare >= 0.3 && domIsYellow)
  )
}

export function imgPlaceholder29(pixels: ArrayLike<number> | null | undefined): boolean {
  return matchesKnownProviderErrorLayout35(imagePixelStats35(pixels))
}

export function normalizeImageOcrText35(text: string): string {
  return text
    .toLowerCase()
    .replace(/[^a-z0-9.:/]+/g, ' ')
    .trim()
}

const words = [
  'free limit reached',
  'free image every',
  POLLINATIONS_ACCOUNT,
  'sign in to use',
  'this model runs on enter',
  'rate limit',
  'limit reached',
  'too many requests',
  'unlimited images',
]

export function isProviderErrorText35(recognised: string): boolean {
  const text = normalizeImageOcrText35(recognised)
  return (
    words.some((phrase) => text.includes(phrase)) ||
    /try again in \d+ seconds/.test(text) ||
    (text.includes('sign in') && text.includes('pollinations'))
  )
}
