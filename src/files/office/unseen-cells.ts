import type { OfficePackage } from '#files/office/package'
import { localName, readXml } from '#files/xml'
import { colourOf, isUnseen, type Look, unclear } from '#rules/pages/unseen'

/** In points. */
const smallestRead = 2

const white = /^(?:0\/\/|\/[19]\/)$/

/** By its digits, or by a number that stands for one: the first of a theme is its paper. */
function colourBy({ rgb, theme = '', indexed = '', tint = '' }: Readonly<Record<string, string>>): string | undefined {
  const number = `${theme}/${indexed}/${tint}`
  if (rgb) return colourOf(rgb.slice(-6))
  return number === '//' ? undefined : white.test(number) ? 'white' : number
}

/** ";;;" shows no words: the fourth part is for these, and "@" is where they go. */
const showsNoWords = (format: string) => /^(?:[^;]*;){3}[^@]*$/.test(format.replace(/"[^"]*"|\\./g, ''))

/** Whether nobody sees the words of a cell, by the number of its style. */
export function unseenStyles(office: OfficePackage): boolean[] {
  const [fonts, fills, cells]: [Look[], Look[], Look[]] = [[], [], []]
  const formats = new Map<string, string>()
  let list = ''
  if (!office.has('xl/styles.xml')) return []
  readXml(office.part('xl/styles.xml'), {
    open(fullName, attributes) {
      const name = localName(fullName)
      const { fontId, fillId, numFmtId = '', formatCode = '', patternType = 'none' } = attributes
      if (/^(?:fonts|fills|cellXfs|cellStyleXfs|dxfs)$/.test(name)) list = name
      else if (name === 'numFmt') formats.set(numFmtId, formatCode)
      else if (list === 'fonts') {
        if (name === 'font') fonts.push({})
        else if (name === 'color') Object.assign(fonts.at(-1)!, { colour: colourBy(attributes) })
        else if (name === 'sz') fonts.at(-1)!.isTiny = Number(attributes.val) < smallestRead
      } else if (list === 'fills') {
        if (name === 'fill') fills.push({})
        else if (name === 'gradientFill' || (name === 'patternFill' && patternType !== 'none'))
          fills.at(-1)!.ground = unclear
        else if (name === 'fgColor' && fills.at(-1)!.ground) fills.at(-1)!.ground = colourBy(attributes) ?? unclear
      } else if (list === 'cellXfs' && name === 'xf') {
        const isGone = showsNoWords(formats.get(numFmtId) ?? '')
        cells.push({ ...fonts[Number(fontId)], ...fills[Number(fillId)], isGone })
      }
    },
    text: () => {},
    close: () => {},
  })
  return cells.map(isUnseen)
}
