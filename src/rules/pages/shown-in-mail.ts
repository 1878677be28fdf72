import { withoutFurniture } from '#rules/answers/research'
import { colourOf, isUnseen, type Look as Seen, unclear } from '#rules/pages/unseen'
import { oneLine } from '#rules/text'

/** How a place in a mail looks. */
interface Look extends Seen {
  isClosed?: boolean
  /** Far beside the page, where many a page has a few words for those who can't see it. */
  isAside?: boolean
  isInvisible?: boolean
}

type Property = (value: string, all: string) => Look

const closed: Property = (value, all) =>
  Number.parseFloat(value) === 0 && /overflow(?:-y)?:hidden/.test(all) ? { isClosed: true } : {}

/** "-9999px", "-100vw" */
const isFar = (value: string) => Number.parseFloat(value) <= (/^-[\d.]+(?:px|pt)/.test(value) ? -500 : -50)
const beside: Property = (value, all) => ({ isAside: isFar(value) && /position:(?:absolute|fixed)/.test(all) })
const pushedOut: Property = (value) => ({ isAside: isFar(value) })

const ground: Property = (value) => {
  if (/url\(|gradient|var\(/.test(value)) return { ground: unclear }
  return /^(?:none|transparent|inherit|initial|unset|rgba\(.*,0\)|$)/.test(value) ? {} : { ground: colourIn(value) }
}

/** What one property says of it. */
const properties: Readonly<Record<string, Property>> = {
  display: (value) => ({ isGone: value === 'none' }),
  opacity: (value) => (Number.parseFloat(value) < 0.05 ? { isClosed: true } : {}),
  height: closed,
  'max-height': closed,
  visibility: (value) => ({ isInvisible: /^(?:hidden|collapse)$/.test(value) }),
  left: beside,
  top: beside,
  right: beside,
  'text-indent': pushedOut,
  'margin-left': pushedOut,
  'font-size': (value) => ({ isTiny: Number.parseFloat(value) < (/p[xt]$/.test(value) ? 2 : 0.1) }),
  color: (value) => ({ colour: colourIn(value) }),
  background: ground,
  'background-color': ground,
  'background-image': ground,
}

function colourIn(value: string): string {
  if (/^rgba?\(2[45]\d,2[45]\d,2[45]\d/.test(value)) return 'white'
  return colourOf(value.replace(/^#(.)(.)(.)$/, '$1$1$2$2$3$3').replace('#', ''))
}

const without = (text: string, start: string, end: string) =>
  text
    .split(start)
    .map((part, at) => (at === 0 ? part : part.split(end).slice(1).join(end)))
    .join(' ')
const withoutNotes = (style: string) => without(style, '/*', '*/').toLowerCase()

function lookOf(style: string): Look {
  const all = withoutNotes(style).replace(/!important|\s/g, '')
  return Object.assign(
    {},
    ...all.split(';').map((part) => {
      const at = part.indexOf(':')
      return properties[part.slice(0, at)]?.(part.slice(at + 1), all)
    }),
    // The ground shows through its letters.
    all.includes('background-clip:text') && { colour: '' },
  )
}

/** Stands for the places that nobody has looked for. */
const anywhere = ''

/** What a page says of all elements of a kind or a class. What holds for some screens alone hides nothing. */
function stylesIn(html: string): Map<string, Look> {
  const styles = new Map<string, Look>()
  // What stands in a note for one program holds for no other.
  const sheets = without(html, '<!--[', '-->')
    .split(/<style\b[^>]{0,300}>/i)
    .slice(1)
  const sheet = sheets.map((part) => part.slice(0, part.search(/<\/style|$/i))).join('}')
  let isForSome = false
  for (const piece of withoutNotes(sheet).split('}')) {
    const [selectors = '', ...inner] = piece.split('{')
    if (inner.length !== 1) isForSome = inner.length > 1
    else if (!isForSome) {
      const look = lookOf(inner[0]!)
      for (const selector of selectors.split(',').map((one) => one.trim())) {
        // Which places "table.offer > td" means is not looked for, but white words may be seen there.
        if (/^[\w-]*[.#]?[\w-]+$/.test(selector)) styles.set(selector, { ...styles.get(selector), ...look })
        else if (look.ground) styles.set(anywhere, {})
      }
    }
  }
  return styles
}

const inTag = /=\s*(["'])|>/g

/** A sign that ends a tag may stand in what it says of itself. -1 where it never ends: nothing is shown from there on. */
function endOfTag(html: string, from: number): number {
  inTag.lastIndex = from
  for (let found = inTag.exec(html); found; found = inTag.exec(html)) {
    if (!found[1]) return found.index
    const end = html.indexOf(found[1], inTag.lastIndex)
    if (end < 0) return -1
    inTag.lastIndex = end + 1
  }
  return -1
}

const attribute = /([\w-]+)(?:\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s"'>]+)))?/g

/** What a tag says of its own look, after what the page says of all that are like it. */
function lookOfTag(name: string, inside: string, styles: ReadonlyMap<string, Look>): Look {
  // Most say nothing of themselves.
  if (!inside.trim() && name !== 'a') return styles.get(name) ?? {}
  const said = new Map(
    Array.from(inside.matchAll(attribute), ([, key, ...values]) => [key!.toLowerCase(), values.find(Boolean) ?? '']),
  )
  const classes = (said.get('class') ?? '').toLowerCase().split(/\s+/)
  const kinds = [name, ...classes.flatMap((one) => [`.${one}`, `${name}.${one}`]), `#${said.get('id')?.toLowerCase()}`]
  const [colour, behind] = [said.get('color'), said.get('background') ? 'url(' : said.get('bgcolor')]
  return Object.assign(
    // Links have a colour of their own.
    name === 'a' ? { colour: 'blue' } : {},
    colour && { colour: colourIn(colour.toLowerCase()) },
    behind && ground(behind.toLowerCase(), ''),
    ...kinds.map((kind) => styles.get(kind)),
    lookOf(said.get('style') ?? ''),
    said.has('hidden') && { isGone: true },
  )
}

/** What is shown within something that isn't shown stays out of view. */
const within = (around: Look, own: Look): Look => ({
  ...around,
  ...own,
  isGone: Boolean(around.isGone || own.isGone),
  isClosed: Boolean(around.isClosed || own.isClosed),
  isAside: Boolean(around.isAside || own.isAside),
})
const isShown = (look: Look) => !(look.isClosed || look.isAside || look.isInvisible || isUnseen(look))

const single = /^(?:area|base|br|col|hr|img|input|link|meta|source|wbr)$/
/** Where one of these stands right before the other, it has ended, though nothing says so. */
const endsBefore =
  /^(?:li li|(?:td|th) t[dhr]|tr tr|d[td] d[td]|p (?:p|div|table|[uod]l|h\d|hr|blockquote|pre|center))$/

/** A page that has any of these may show later what it hides now, or has its looks from elsewhere. */
const mayChange = /<script|<link\b[^>]{0,500}stylesheet|@import|:(?:hover|checked|target|focus|active)|\son[a-z]+\s*=/i

/** Then only such words are surely unseen as have, by what they say themselves, no size or the colour of their own ground. */
const surely = ({ isTiny = false, isAside = false, colour = '', ground = unclear }: Look): Look => ({
  isTiny,
  isAside,
  ground,
  colour: colour === 'transparent' ? '' : colour,
})

/**
 * A mail without the words that no mail program shows: hidden ones, white ones on white and such as are too small to be read. A model would read
 * them like any other, and its user never learn of it.
 */
export const shownHtml = (html: string): string => partsOf(html, false).shown

const inline = /\sstyle\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s>]*))/gi

/** Few pages hide words in such a way, and only these are gone through tag by tag. */
function mayHide(html: string, isOpen: boolean): boolean {
  const own = Array.from(html.matchAll(inline), ([, ...said]) => lookOf(said.find(Boolean) ?? ''))
  const looks = [...stylesIn(html).values(), ...own]
  if (isOpen) return looks.some((look) => !isShown(surely(look)))
  const grounds = new Set(looks.map(({ ground }) => ground))
  const isHint = (look: Look) => !isShown(look) || (look.colour && grounds.has(look.colour))
  return looks.some(isHint) || /\shidden[\s>=]|\s(?:bg)?color\s*=/i.test(html)
}

/** All that a page doesn't show as it stands, also where a press may show it later. */
export const unseenAnyhow = (html: string): { shown: string; unseen: string[] } => partsOf(html, false)

/** What nobody sees of a page, and the page without that. */
export function unseenOnPage(html: string): { shown: string; unseen: string } {
  const isOpen = mayChange.test(html)
  if (!mayHide(html, isOpen)) return { shown: html, unseen: '' }
  const { shown, unseen } = partsOf(html, isOpen)
  const words = oneLine(unseen.join(' '))
  return { shown: words ? shown : html, unseen: words }
}

/** A number, or a whole sentence, and not “Skip to the main content” */
const saysSomething = /\d{3}|(?:\p{L}+[^\p{L}]+){7}\p{L}|\p{Script=Han}{10}/u

/** It goes forward only, since a mail may be megabytes long and leave each tag open. */
function partsOf(html: string, isOpen: boolean): { shown: string; unseen: string[] } {
  const unseen: string[] = []
  const styles = stylesIn(html)
  const page = withoutFurniture(html)
  const around: { name: string; look: Look }[] = [{ name: '', look: {} }]
  const open = new Map<string, number>()
  const leave = (name: string) => {
    for (let last = ''; last !== name && open.get(name); open.set(last, open.get(last)! - 1)) last = around.pop()!.name
  }
  let [shown, done] = ['', 0]
  const show = (text: string) => {
    const { look } = around.at(-1)!
    if (isShown(look)) shown += text
    else if (!look.isAside || saysSomething.test(text)) unseen.push(text)
  }
  for (let start = page.indexOf('<'); start >= 0; start = page.indexOf('<', done)) {
    show(page.slice(done, start))
    const [, isEnd, found = ''] = /^<(\/?)([a-z][\w:-]*)/i.exec(page.slice(start, start + 50)) ?? []
    // “<!DOCTYPE html>” and “<![endif]>” show nothing.
    const mark = /^<[!?][^>]{0,300}>/.exec(page.slice(start, start + 310))?.[0]
    const end = found ? endOfTag(page, start) : start + (mark?.length ?? 1) - 1
    if (end < 0) return { shown: isOpen ? shown + page.slice(start) : shown, unseen }
    done = end + 1
    const name = found.toLowerCase()
    if (!found) {
      // "1 < 2"
      if (!mark) show('&lt;')
      continue
    }
    shown += `<${isEnd}${name}>`
    if (isEnd) leave(name)
    else {
      while (endsBefore.test(`${around.at(-1)!.name} ${name}`)) leave(around.at(-1)!.name)
      if (single.test(name)) continue
      const own = lookOfTag(name, page.slice(start + name.length + 1, end), styles)
      const { look: outer } = around.at(-1)!
      const look = isOpen ? { ...surely(own), isAside: own.isAside || outer.isAside } : within(outer, own)
      around.push({ name, look: styles.has(anywhere) ? { ...look, ground: unclear } : look })
      open.set(name, (open.get(name) ?? 0) + 1)
    }
  }
  show(page.slice(done))
  return { shown, unseen }
}

export interface MailPart {
  type: string
  /** As it reads. Empty for a file. */
  text: string
  parts: readonly MailPart[]
}

/**
 * What somebody reads who opens a mail. Most say the same twice, and the plain text is the tidier one. It isn't shown, though, so where it says
 * something else the other one counts.
 */
export function shownInMail({ type, text, parts }: MailPart): string {
  if (parts.length === 0) return text.trim()
  const shown = parts.map((part) => ({ type: part.type, text: shownInMail(part) })).filter((part) => part.text)
  if (type !== 'multipart/alternative') return shown.map((part) => part.text).join('\n\n')
  const plain = shown.find((part) => part.type === 'text/plain')?.text ?? ''
  const rich = shown.findLast((part) => part.type !== 'text/plain')?.text ?? ''
  return plain && (!rich || !saysMore(plain, rich)) ? plain : rich
}

const withoutSites = (text: string) => text.replace(/https?:\/\/\S+/g, ' ')
const wordsIn = (text: string) =>
  withoutSites(text)
    .toLowerCase()
    .match(/\p{Script=Han}|[\p{L}\p{N}]+/gu) ?? []
/** So many words in a row could order something. */
const leastMore = 5

/** Each has a number that the other lacks: a single digit is enough where money is to go. */
function haveOtherNumbers(...texts: [string, string]): boolean {
  const [one, other] = texts.map((text) => withoutSites(text).match(/\d{2,}/g) ?? [])
  const hasMore = (some: readonly string[] = [], than: readonly string[] = []) => {
    const known = new Set(than)
    return some.some((number) => !known.has(number))
  }
  return hasMore(one, other) && hasMore(other, one)
}

function saysMore(text: string, than: string): boolean {
  if (haveOtherNumbers(text, than)) return true
  const pairsIn = (words: readonly string[]) => words.map((word, at) => `${word} ${words[at + 1]}`)
  const known = new Set(pairsIn(wordsIn(than)))
  const isKnown = pairsIn(wordsIn(text)).map((pair) => known.has(pair))
  let more = 0
  return isKnown.some((_, at) => {
    more = isKnown[at] || isKnown[at - 1] ? 0 : more + 1
    return more === leastMore
  })
}
