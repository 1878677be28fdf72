import type { OfficePackage } from '#files/office/package'
import { readXml, type XmlListener } from '#files/xml'
import { colourOf, isUnseen, type Look, unclear, unseenAmong } from '#rules/pages/unseen'
import { oneLine, safely } from '#rules/text'

/** In half points. */
const smallestRead = 4

const narrowest = 10
/** In twentieths of a point. */
const lowestRow = 40
/** A box of so many, of which a point has 12,700, holds no letter. */
const smallestBox = 25_400

const isOff = (value = '') => /^(?:0|false|off)$/.test(value)

/** What one property says of it. */
const looks: Readonly<Record<string, (attributes: Readonly<Record<string, string>>) => Look>> = {
  'w:vanish': ({ 'w:val': value }) => ({ isGone: !isOff(value) }),
  'w:color': ({ 'w:val': colour = 'auto', ...theme }) => ({ colour: ofTheme(theme) ?? colourOf(colour) }),
  'w:sz': ({ 'w:val': size }) => ({ isTiny: Number(size) < smallestRead }),
  // How wide they are drawn, in hundredths.
  'w:w': ({ 'w:val': width }) => (Number(width) < narrowest ? { isTiny: true } : {}),
  'w:highlight': ({ 'w:val': colour = 'none' }) => (colour === 'none' ? {} : { ground: markers[colour] ?? unclear }),
  // Older programs draw a dark pattern on white.
  'w:shd': ({ 'w:val': pattern = 'clear', 'w:fill': colour = 'auto' }) => {
    if (!/^(?:clear|nil)$/.test(pattern)) return { ground: unclear }
    return colour === 'auto' ? {} : { ground: colourOf(colour) }
  },
}
/** Where a theme is named, its colour counts, whatever stands beside it. A lighter or darker one of it stands there in digits. */
function ofTheme({ 'w:themeColor': name = '', ...more }: Readonly<Record<string, string>>): string | undefined {
  if (more['w:themeTint'] || more['w:themeShade']) return undefined
  return /^(?:background1|light1)$/.test(name) ? 'white' : /^(?:text1|dark1)$/.test(name) ? '000000' : undefined
}
const markers: Readonly<Record<string, string>> = { white: 'white', black: '000000', yellow: 'ffff00' }

/** A style may hold the colours of several parts of a table. */
const inStyle = ({ ground, ...look }: Look = {}): Look =>
  ground && ground !== 'white' ? { ...look, ground: unclear } : look

const styled = new Set(['w:pStyle', 'w:rStyle', 'w:tblStyle'])
/** Each looks like what it stands in, unless it says otherwise. */
const places = new Set(['w:tbl', 'w:tr', 'w:tc', 'w:p', 'w:r', 'w:txbxContent'])

/**
 * Words of a Word file that nobody sees who opens it, and that may still decide what a model says of it: hidden ones, white ones on white, and
 * such as are too small to be read. `hear` listens while the file is read.
 */
export function unseenIn(office: OfficePackage): { hear: XmlListener; told(): string } {
  const styles = safely(() => stylesIn(office), new Map<string, Look>())
  const around: { name: string; look: Look }[] = []
  const [gone, white]: [string[], string[]] = [[], []]
  const lines: Piece[][] = []
  let [isText, isOnPicture, isBoxClosed] = [false, false, false]
  /** Within what tells how it looked before a change that is marked. */
  let former = 0
  const hear: XmlListener = {
    open(name, attributes) {
      if (name.endsWith('PrChange')) former += 1
      if (former > 0) return
      isText = name === 'w:t'
      if (name === 'w:p') lines.push([])
      const inside = around.at(-1)
      // What colour a box has stands somewhere else.
      const own = name === 'w:txbxContent' ? { ground: unclear, ...(isBoxClosed && { isGone: true }) } : {}
      if (name === 'wp:extent') isBoxClosed = Math.min(Number(attributes.cx), Number(attributes.cy)) < smallestBox
      if (places.has(name)) around.push({ name, look: { ...inside?.look, ...own } })
      else if (styled.has(name)) Object.assign(inside?.look ?? {}, styles.get(attributes['w:val'] ?? ''))
      // What a paragraph says of letters holds for the sign at its end alone.
      else if (inside && (inside.name === 'w:r' || name === 'w:shd'))
        Object.assign(inside.look, looks[name]?.(attributes))
      else if (inside && name === 'w:trHeight' && attributes['w:hRule'] === 'exact')
        inside.look.isTiny = Number(attributes['w:val']) < lowestRow
      isOnPicture ||= isBehind(name, attributes)
    },
    text(piece) {
      const look = around.at(-1)?.look ?? {}
      if (!isText) return
      const isGone = isUnseen({ ...look, ground: unclear })
      const kind = isGone ? 'gone' : isUnseen(look) ? 'white' : 'seen'
      const line = lines.at(-1) ?? []
      const last = line.at(-1)
      if (last?.kind === kind) last.text += piece
      else line.push({ text: piece, kind })
    },
    close(name) {
      if (name.endsWith('PrChange')) former -= 1
      isText = false
      if (name === 'w:p' && former === 0)
        for (const { text, kind } of unseenInLine(lines.pop() ?? [])) (kind === 'gone' ? gone : white).push(text)
      if (places.has(name)) around.pop()
    },
  }
  const isPlain = () => !isOnPicture && !safely(() => hasPictureBehind(office), true)
  return { hear, told: () => oneLine([...gone, ...(white.length > 0 && isPlain() ? white : [])].join(' ')) }
}

interface Piece {
  text: string
  kind: 'seen' | 'gone' | 'white'
}

function unseenInLine(line: readonly Piece[]): Piece[] {
  return line.flatMap(({ text, kind }, place) => {
    const [before, behind] = [line[place - 1]?.text ?? '', line[place + 1]?.text ?? '']
    return kind === 'seen' ? [] : [{ text: unseenAmong(before, text, behind), kind }]
  })
}

const isBehind = (name: string, { behindDoc }: Readonly<Record<string, string>>) =>
  name === 'w:background' || name === 'w:pict' || (name === 'wp:anchor' && behindDoc !== undefined && !isOff(behindDoc))

/** The paper of a firm may be dark, and comes with the head of each page. */
function hasPictureBehind(office: OfficePackage): boolean {
  let isThere = false
  for (const path of office.paths.filter((path) => /^word\/header\d+\.xml$/.test(path))) {
    readXml(office.part(path), {
      open(name, attributes) {
        isThere ||= isBehind(name, attributes)
      },
      text: () => {},
      close: () => {},
    })
  }
  return isThere
}

function stylesIn(office: OfficePackage): Map<string, Look> {
  const styles = new Map<string, Look>()
  if (!office.has('word/styles.xml')) return styles
  let look: Look = {}
  readXml(office.part('word/styles.xml'), {
    open(name, attributes) {
      if (name === 'w:style') {
        look = {}
        styles.set(attributes['w:styleId'] ?? '', look)
      } else if (name === 'w:basedOn') Object.assign(look, styles.get(attributes['w:val'] ?? ''))
      else Object.assign(look, inStyle(looks[name]?.(attributes)))
    },
    text: () => {},
    close: () => {},
  })
  return styles
}
