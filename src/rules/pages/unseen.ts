/** How words look, as far as that decides whether anybody sees them who opens a mail or a file. */
export interface Look {
  /** Hidden, covered, or never drawn. */
  isGone?: boolean
  isTiny?: boolean
  /** In full view, and it no longer holds. */
  isStruck?: boolean
  colour?: string
  /** The colour behind the words, or `unclear`. Otherwise they stand on white. */
  ground?: string
}

/** What lies behind words where that is a picture or the like: some of it may well show them. */
export const unclear = 'unclear'

export function isUnseen({ isGone, isTiny, colour, ground = 'white' }: Look): boolean {
  return Boolean(
    isGone || isTiny || colour === 'transparent' || (colour && ground !== unclear && isPale(colour, ground)),
  )
}

/** Red, green and blue, from 0 to 1. Null for a colour that is only known by a name. */
function partsOf(colour: string): number[] | null {
  const digits = colour === 'white' ? 'ffffff' : colour
  return /^[\da-f]{6}$/.test(digits) ? [0, 2, 4].map((at) => Number.parseInt(digits.slice(at, at + 2), 16) / 255) : null
}

/** So much of a colour, and the rest of another one. */
export function mixed(colour: string, other: string, share: number): string {
  const [one, rest] = [partsOf(colour), partsOf(other)]
  if (!one || !rest) return colour
  const parts = one.map((part, at) => Math.round(255 * (part * share + rest[at]! * (1 - share))))
  return colourOf(parts.map((part) => part.toString(16).padStart(2, '0')).join(''))
}

/** So much lighter is what can be read on what is darker: the lightest grey that letters have who are to be read is at 1.4. */
const leastContrast = 1.3
/** A yellow word is hard to read on white, and yet everybody sees it. */
const otherHue = 0.6

function isPale(colour: string, ground: string): boolean {
  if (colour === ground) return true
  const [one, other] = [partsOf(colour), partsOf(ground)]
  if (!one || !other) return false
  const light = (parts: number[]) => {
    const [red = 0, green = 0, blue = 0] = parts.map((part) => part ** 2.2)
    return 0.05 + 0.2126 * red + 0.7152 * green + 0.0722 * blue
  }
  const [darker = 1, lighter = 1] = [light(one), light(other)].sort((a, b) => a - b)
  return lighter / darker < leastContrast && one.every((part, at) => Math.abs(part - other[at]!) < otherHue)
}

/** Fonts whose letters are signs. */
export const ofSigns = /wingdings|webdings|symbol|marlett|barcode|blank|dingbats/i

/** "90[0] euros" and "may [not] end it": so little says nothing by itself, and changes what stands around it. */
export function unseenAmong(before: string, unseen: string, behind: string): string {
  const words = unseen.trim()
  // Where a name is to be signed, a contract has a mark for machines: "/sn1/".
  const isPart = words.split(/\s+/).length < 5 && /^[\p{L}\d\s.,%-]+$/u.test(words)
  if (!isPart || ![words, before + behind].every((text) => /[\p{L}\d]/u.test(text))) return unseen
  const [first = ''] = /(?:\S+\s+){0,3}\S*$/.exec(before.slice(-mostAround)) ?? []
  const [rest = ''] = /^\S*(?:\s+\S+){0,3}/.exec(behind.slice(0, mostAround)) ?? []
  return first + unseen.replace(words, () => `[${words}]`) + rest
}
const mostAround = 60

/** A colour of six digits. All but white is white. */
export const colourOf = (digits: string): string => (/^(?:f[\da-f]){3}$/i.test(digits) ? 'white' : digits.toLowerCase())
