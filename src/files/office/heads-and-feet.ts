import { contentsOf, decodeEntities } from '#rules/media/model-sees'
import { oneLine } from '#rules/text'

/** “&L&"Arial,Bold"&12Prices without tax&RPage &P”: how it looks, and what each page fills in for itself */
const codes = /&(?:"[^"]*"|\d+ ?|K(?:[\dA-F]{6}|\d\d[+-]\d{3})|[LCRPNDTAFZGBIUESXYHO+-])/gi
/** “Page 3 of 9” */
const pageNumber = /(?:\p{L}+\.? ?)?&P(?:\s*\S{1,5}\s*&N)?/gu
/** In points, or in the colour of the paper. */
const isUnseen = (piece: string) => /&[1-3](?!\d)|&K(?:FFFFFF|00[+-]000)/i.test(piece)

/** What stands above and below the cells on each page that is printed: often for whom prices hold, or that taxes come to them. */
export function headsAndFeet(sheet: string): string {
  const parts = ['oddHeader', 'evenHeader', 'firstHeader', 'oddFooter', 'evenFooter', 'firstFooter'].flatMap((name) =>
    contentsOf(sheet, name),
  )
  const words = parts
    .flatMap((part) => decodeEntities(part).split(/(?=&[LCR])/))
    .flatMap((piece) =>
      isUnseen(piece)
        ? []
        : oneLine(piece.replaceAll('&&', '\0').replace(pageNumber, ' ').replace(codes, ' ').replaceAll('\0', '&')),
    )
  const said = [...new Set(words)].filter((one) => /\p{L}{2}.*\P{L}\p{L}|\p{Script=Han}{2}/u.test(one))
  return said.map((one) => `On each printed page: ${one}`).join('\n')
}
