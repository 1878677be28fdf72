import { colourOf, isUnseen, type Look, unclear } from '#rules/pages/unseen'
import { safely } from '#rules/text'

/** What stands in these groups is no text of the document. */
const hidden = new Set(
  'fonttbl colortbl stylesheet info pict object header footer headerl headerr footerl footerr generator listtable listoverridetable rsidtbl themedata colorschememapping latentstyles datastore xmlnstbl fldinst nonshppict'.split(
    ' ',
  ),
)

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

/** The words of a document in Rich Text Format, which old word processors and mail programs write. */
export function textOfRtf(source: string): string {
  const usual = encodingOf(/\\ansicpg(\d+)/.exec(source)?.[1])
  const fonts = new Map(
    Array.from(source.matchAll(/\\f(\d+)[^;{}]*?\\fcharset(\d+)/g), ([, font, set]) => [font!, charsets[set!]]),
  )
  let text = ''
  let bytes: number[] = []
  const colours = coloursIn(source)
  const paper: Look = hasGround.test(source) ? { ground: unclear } : {}
  let group = { isHidden: false, look: paper, encoding: usual, skip: 1 }
  const outer: (typeof group)[] = []
  let toSkip = 0
  const flush = () => {
    if (bytes.length > 0) text += new TextDecoder(group.encoding).decode(Uint8Array.from(bytes))
    bytes = []
  }
  const isShown = () => !group.isHidden && !isUnseen(group.look)
  const add = (some: string) => {
    flush()
    const left = some.slice(toSkip)
    toSkip = Math.max(0, toSkip - some.length)
    if (isShown()) text += left
  }
  for (const [, word, number, code, sign, brace, plain] of source.matchAll(token)) {
    if (code) {
      // What follows a letter by its number is there for readers that don't know numbers.
      if (toSkip > 0) toSkip -= 1
      else if (isShown()) bytes.push(Number.parseInt(code, 16))
      continue
    }
    if (brace) {
      flush()
      if (brace === '{') outer.push({ ...group })
      else group = outer.pop() ?? group
    } else if (plain) add(plain)
    else if (sign === '*') group.isHidden = true
    else if (sign) add(escaped[sign] ?? '')
    else if (word) {
      flush()
      if (hidden.has(word)) group.isHidden = true
      else if (word === 'plain') group.look = paper
      // Words that no program shows, or nobody can see.
      else if (word === 'v') group.look = { ...group.look, isGone: number !== '0' }
      else if (word === 'fs') group.look = { ...group.look, isTiny: Number(number) < smallestRead }
      else if (word === 'cf') group.look = { ...group.look, colour: colours[Number(number)] }
      else if (/^(?:cb|chcbpat|highlight)$/.test(word)) group.look = { ...group.look, ground: colours[Number(number)] }
      else if (word === 'uc') group.skip = Number(number)
      else if (word === 'f') group.encoding = fonts.get(number ?? '') ?? usual
      else if (word === 'u') {
        add(String.fromCharCode((Number(number) + 65_536) % 65_536))
        toSkip = group.skip
      } else if (signs[word]) add(signs[word])
    }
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
