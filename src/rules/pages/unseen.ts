/** How words look, as far as that decides whether anybody sees them who opens a mail or a file. */
export interface Look {
  /** Hidden, covered, or never drawn. */
  isGone?: boolean
  isTiny?: boolean
  colour?: string
  /** The colour behind the words, or `unclear`. Otherwise they stand on white. */
  ground?: string
}

/** What lies behind words where that is a picture or the like: some of it may well show them. */
export const unclear = 'unclear'

export function isUnseen({ isGone, isTiny, colour, ground = 'white' }: Look): boolean {
  return Boolean(isGone || isTiny || colour === 'transparent' || (colour && colour === ground && ground !== unclear))
}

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
