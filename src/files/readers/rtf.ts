import { colourOf, isUnseen, type Look, unclear } from '#rules/pages/unseen'
import { type Place, smallDigits } from '#rules/small-digits'
import { safely } from '#rules/text'

/** What stands in these groups is no text of the document. */
const hidden = new Set(
  'fonttbl colortbl stylesheet info pict object generator listtable listoverridetable rsidtbl themedata colorschememapping latentstyles datastore xmlnstbl fldinst nonshppict'.split(
    ' ',
  ),
)

/** What stands there often holds for all prices. */
const onEachPage = /^(?:header|footer)[lrf]?$/

const signs: Readonly<Record<string, string>> = {
  par: '\n',
  line: '\n',
  sect: '\n\n',
  page: '\n\n',
  row: '\n',
  cell: ' | ',
  tab: '\t',
  emdash: '—',
  endash: '–',
  lquote: '‘',
  rquote: '’',
  ldblquote: '“',
  rdblquote: '”',
  bullet: '•',
}

/** A sign behind a backslash. With the end of a line there, as Macs write it, a paragraph ends. */
const escaped: Readonly<Record<string, string>> = {
  '\\': '\\',
  '{': '{',
  '}': '}',
  '~': ' ',
  _: '-',
  '\n': '\n',
  '\r': '\n',
}

/** Which encoding the number of a character set in a font table means. */
const charsets: Readonly<Record<string, string>> = {
  128: 'shift_jis',
  129: 'euc-kr',
  134: 'gb18030',
  136: 'big5',
  161: 'windows-1253',
  162: 'windows-1254',
  177: 'windows-1255',
  178: 'windows-1256',
  204: 'windows-1251',
  238: 'windows-1250',
}

const codePages: Readonly<Record<string, string>> = { 932: 'shift_jis', 936: 'gb18030', 949: 'euc-kr', 950: 'big5' }

/** The first colour of the table is what the program itself takes: black, on white. */
function coloursIn(source: string): (string | undefined)[] {
  const [, table = ''] = /\\colortbl([^{}]*)/.exec(source) ?? []
  return table.split(';').map((row) => {
    const parts = Array.from(row.matchAll(/\\(?:red|green|blue)(\d+)/g), ([, part]) =>
      Number(part).toString(16).padStart(2, '0'),
    )
    return parts.length === 3 ? colourOf(parts.join('')) : undefined
  })
}

/** Behind the words of a table or a paragraph may lie a colour or a picture, of which nothing stands beside them. */
const hasGround = /\\(?:\w*cbpat|\w*shading|shp|background)/

const token = /\\([a-z]+)(-?\d+)? ?|\\'([\da-f]{2})|\\([^a-z])|([{}])|[\r\n]+|([^\\{}\r\n]+)/gi

/** In half points. */
const smallestRead = 4

interface Group {
  isHidden: boolean
  look: Look
  isStruck?: boolean
  place?: Place | undefined
  encoding: string
  /** So many signs stand behind a letter that is written by its number, for readers that don't know numbers. */
  skip: number
}

type Change = (group: Group, number?: string) => Partial<Group>

/** What control words change for the rest of their group. */
function changesIn(source: string, usual: Group): Map<string, Change> {
  const colours = coloursIn(source)
  const fonts = new Map(
    Array.from(source.matchAll(/\\f(\d+)[^;{}]*?\\fcharset(\d+)/g), ([, font, set]) => [font!, charsets[set!]]),
  )
  const ground = ({ look }: Group, colour?: string) => ({ look: { ...look, ground: colours[Number(colour)] } })
  return new Map<string, Change>([
    ['plain', () => ({ look: usual.look, isStruck: false, place: undefined })],
    ['super', () => ({ place: 'raised' })],
    ['sub', () => ({ place: 'lowered' })],
    ['nosupersub', () => ({ place: undefined })],
    // Such words no longer hold.
    ['strike', (_, on) => ({ isStruck: on !== '0' })],
    // Words that no program shows, or nobody can see.
    ['v', ({ look }, on) => ({ look: { ...look, isGone: on !== '0' } })],
    ['fs', ({ look }, size) => ({ look: { ...look, isTiny: Number(size) < smallestRead } })],
    ['cf', ({ look }, colour) => ({ look: { ...look, colour: colours[Number(colour)] } })],
    ['cb', ground],
    ['chcbpat', ground],
    ['highlight', ground],
    ['uc', (_, count) => ({ skip: Number(count) })],
    ['f', (_, font = '') => ({ encoding: fonts.get(font) ?? usual.encoding })],
  ])
}

/** The words of a document in Rich Text Format, which old word processors and mail programs write. */
export function textOfRtf(source: string): string {
  const encoding = encodingOf(/\\ansicpg(\d+)/.exec(source)?.[1])
  const usual = { isHidden: false, look: hasGround.test(source) ? { ground: unclear } : {}, encoding, skip: 1 }
  const changes = changesIn(source, usual)
  let text = ''
  let bytes: number[] = []
  let group: Group = usual
  const outer: Group[] = []
  /** So deep stands what comes on each page. */
  let edge = 0
  let toSkip = 0
  const flush = () => {
    if (bytes.length > 0) text += new TextDecoder(group.encoding).decode(Uint8Array.from(bytes))
    bytes = []
  }
  const isShown = () => !group.isHidden && !isUnseen(group.look)
  const add = (some: string) => {
    flush()
    const rest = some.slice(toSkip)
    const left = group.place ? smallDigits(rest, group.place) : rest
    toSkip = Math.max(0, toSkip - some.length)
    if (isShown()) text += group.isStruck && left.trim() ? `~~${left}~~` : left
  }
  const obey = (word: string, number?: string) => {
    flush()
    const change = changes.get(word)
    if (onEachPage.test(word)) edge = outer.length
    if (hidden.has(word)) group = { ...group, isHidden: true }
    else if (change) group = { ...group, ...change(group, number) }
    else if (word === 'u') {
      add(String.fromCharCode((Number(number) + 65_536) % 65_536))
      toSkip = group.skip
    } else if (signs[word]) add(signs[word])
  }
  for (const [, word, number, code, sign, brace, plain] of source.matchAll(token)) {
    if (code) {
      if (toSkip > 0) toSkip -= 1
      else if (isShown()) bytes.push(Number.parseInt(code, 16))
    } else if (brace) {
      flush()
      if (brace === '{') outer.push(group)
      else {
        if (edge > 0 && edge === outer.length) [text, edge] = [`${text}\n`, 0]
        group = outer.pop() ?? group
      }
    } else if (plain) add(plain)
    else if (sign === '*') group = { ...group, isHidden: true }
    else if (sign) add(escaped[sign] ?? '')
    else if (word) obey(word, number)
  }
  flush()
  return text
    .replace(/ \| \n/g, '\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
}

function encodingOf(codePage = '1252'): string {
  return safely(() => new TextDecoder(codePages[codePage] ?? `windows-${codePage}`).encoding, 'windows-1252')
}
