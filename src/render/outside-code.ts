import { codeAndProse } from '#rules/answers/fences'

/** Changes what stands between the code of a text, each stretch by itself. */
export function outsideCode(text: string, change: (prose: string) => string): string {
  return codeAndProse(text)
    .map((piece) => (piece.isCode ? piece.text : change(piece.text)))
    .join('')
}

/** Unicode keeps these signs for use inside programs, so they mean nothing in a text. */
const hiddenWord = /\uFDD0(\d*)\uFDD1/g

/**
 * For changes that judge whole lines: the code in a text becomes words that no rule reads or parts. `words` hides more,
 * and shows again what it hid.
 */
export function inWholeLines(text: string, change: (text: string, words: Words) => string): string {
  const words = new Words()
  const pieces = codeAndProse(text).map((piece) => (piece.isCode ? words.hide(piece.text) : piece.text))
  return words.show(change(pieces.join(''), words))
}

export class Words {
  readonly #pieces: string[] = []

  hide(piece: string): string {
    return `\uFDD0${this.#pieces.push(piece) - 1}\uFDD1`
  }

  show(text: string, change: (piece: string) => string = (piece) => piece): string {
    return text.replace(hiddenWord, (_, place) => change(this.#pieces[Number(place)] ?? ''))
  }
}

const tag = /(<(?:"[^"]*"|[^">])*>)/

/** Changes the text of finished markup: never a tag, nor what stands inside the elements that are named. */
export function inTextOnly(
  markup: string,
  change: (text: string) => string,
  outside: string[] = ['pre', 'code'],
): string {
  const border = new RegExp(`^<(/?)(?:${outside.join('|')})[\\s>]`, 'i')
  let depth = 0
  return markup
    .split(tag)
    .map((piece, index) => {
      if (index % 2 === 0) return depth > 0 ? piece : change(piece)
      const side = border.exec(piece)
      if (side) depth += side[1] ? -1 : 1
      return piece
    })
    .join('')
}
