import { struck } from '#rules/safety/struck'
import { is, type Piece, said, says } from '#wishes/said'

/** The numbers and codes of a text, without the signs around them. */
export const figuresSaid = (text: string): string[] =>
  (text.match(/\S*\d\S*/g) ?? []).map((figure) => figure.replace(/^["“„«(]+|[.,;:!?"”»)]+$/g, ''))

/** "Sorry, 47B21", "they changed it, 47B21 now" and "45, not 44", and neither "no, 5 minutes" nor "4417" alone */
export function mendsOnly(text: string): boolean {
  const isAside = (piece: Piece) => is(piece, 'mend', 'changed', 'no', 'not', 'little', 'it', 'been', 'please', 'end')
  const around = text.replaceAll(struck, ' ').replace(/[^\s,.;]*\d[^\s,.;]*/g, ' ')
  return around !== text && says(around, 'mend', 'changed', 'no', 'not') && said(around).pieces.every(isAside)
}

/** What takes the place of the secret that was told right before: it is as long, and no model is to read it either. */
export function toldAnew(text: string, before: readonly string[]): string[] {
  const [former, ...others] = before
  if (!former || others.length > 0 || !mendsOnly(text)) return []
  return figuresSaid(text).filter((figure) => figure.length === former.length && figure !== former)
}
