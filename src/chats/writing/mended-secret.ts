import { confidedTo } from '#chats/writing/strike-out-secrets'
import { struck } from '#rules/safety/struck'
import { folded, is, type Piece, said, says } from '#wishes/said'

/** The numbers and codes of a text, without the signs around them. */
export const figuresSaid = (text: string): string[] =>
  (text.match(/\S*\d\S*/g) ?? []).map((figure) => figure.replace(/^["“„«(]+|[.,;:!?"”»)]+$/g, ''))

const isAside = (piece: Piece) => is(piece, 'mend', 'changed', 'no', 'not', 'little', 'it', 'been', 'please', 'end')

/** "Sorry, 47B21", "they changed it, 47B21 now" and "45, not 44", and neither "no, 5 minutes" nor "4417" alone */
export function mendsOnly(text: string): boolean {
  const around = text.replaceAll(struck, ' ').replace(/[^\s,.;]*\d[^\s,.;]*/g, ' ')
  return around !== text && says(around, 'mend', 'changed', 'no', 'not') && said(around).pieces.every(isAside)
}

/**
 * What takes the place of a secret that was told right before: it looks like that one, and no model is to read it either. Of several, the message says which
 * in the words of the one before: "no, the shed is 47B21".
 */
export function toldAnew(text: string, secrets: readonly string[], before: string): string[] {
  const isOne = secrets.length === 1 && mendsOnly(text)
  if (!isOne && !mendsNamed(text, before)) return []
  const isAlike = (figure: string, secret: string) =>
    figure !== secret && (isOne ? figure.length === secret.length : shapeOf(figure) === shapeOf(secret))
  return figuresSaid(text).filter((figure) => secrets.some((secret) => isAlike(figure, secret)))
}

const shapeOf = (code: string): string => code.replace(/\d/g, '0').replace(/\p{L}/gu, 'a')

function mendsNamed(text: string, before: string): boolean {
  const there: readonly string[] = folded(before).match(/[\p{L}\p{N}]+/gu) ?? []
  const { pieces } = said(text.replaceAll(struck, ' ').replace(/[^\s,.;]*\d[^\s,.;]*/g, ' '))
  const named = pieces.filter((piece) => !isAside(piece) && !is(piece, 'tells'))
  // "Der Keller", of "Kellercode"
  const isWordThere = (word: string) => there.some((one) => one === word || (word.length > 3 && one.startsWith(word)))
  const isThere = ({ text }: Piece) => (folded(text).match(/[\p{L}\p{N}]+/gu) ?? []).every(isWordThere)
  return pieces.some((piece) => is(piece, 'mend', 'changed', 'no')) && named.length > 0 && named.every(isThere)
}

/** "The cupboard is 7713, sorry 7731": the first opens nothing. */
const isSlip = (between: string): boolean =>
  says(between, 'mend', 'no') && said(between).pieces.every((piece) => isAside(piece))

/** The codes that were struck out of a part of a message, with the right one in the place of each slip. */
export function codesMeant(message: string, part: string = message): readonly string[] {
  const behind = message.split(struck).slice(1, -1)
  const codes = [...confidedTo(message)]
  for (let at = codes.length - 2; at >= 0; at -= 1) if (isSlip(behind[at] ?? '')) codes[at] = codes[at + 1]!
  const count = (text: string) => text.split(struck).length - 1
  const first = count(message.slice(0, Math.max(0, message.indexOf(part))))
  return codes.slice(first, first + count(part))
}

/** What names the code, without the slip. */
export const withoutSlips = (text: string): string =>
  text
    .split(struck)
    .filter((between, at, all) => at === 0 || at === all.length - 1 || !isSlip(between))
    .join(struck)
