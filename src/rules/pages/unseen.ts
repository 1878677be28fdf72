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

/** A colour of six digits. All but white is white. */
export const colourOf = (digits: string): string => (/^(?:f[\da-f]){3}$/i.test(digits) ? 'white' : digits.toLowerCase())
