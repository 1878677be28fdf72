import { isShown, type Look, lookOf, lookOfTag, stylesIn, type Tag } from '#rules/pages/looks-of-tags'
import { unclear } from '#rules/pages/unseen'
import { oneLine } from '#rules/text'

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

/** What is shown within something that isn't shown stays out of view. */
const within = (around: Look, own: Look): Look => ({
  ...around,
  ...own,
  isGone: Boolean(around.isGone || own.isGone),
  isClosed: Boolean(around.isClosed || own.isClosed),
  isAside: Boolean(around.isAside || own.isAside),
  isOdd: Boolean(around.isOdd || own.isOdd),
  isCover: Boolean(own.isCover),
})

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
 * them like any other, and its user never learn of it. Where that isn't sure, the words stay, and are among the `odd` ones.
 */
export function shownHtml(html: string, odd: string[] = []): string {
  const parts = partsOf(html, false)
  odd.push(...parts.odd)
  return parts.shown
}

const inline = /\sstyle\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s>]*))/gi

/** Few pages hide words in such a way, and only these are gone through tag by tag. */
function mayHide(html: string): boolean {
  const own = Array.from(html.matchAll(inline), ([, ...said]) => lookOf(said.find(Boolean) ?? ''))
  return [...stylesIn(html).looks.values(), ...own].some((look) => !isShown(surely(look)))
}

/** All that a page doesn't show as it stands, also where a press may show it later. */
export function unseenAnyhow(html: string): { shown: string; unseen: string[] } {
  const { shown, unseen, odd } = partsOf(html, false)
  return { shown, unseen: [...unseen, ...odd] }
}

/** What nobody sees of a page, and the page without what that is sure of. */
export function unseenOnPage(html: string): { shown: string; unseen: string } {
  const isOpen = mayChange.test(html)
  if (isOpen && !mayHide(html)) return { shown: html, unseen: '' }
  const { shown, unseen, odd } = partsOf(html, isOpen)
  const isSure = oneLine(unseen.join(' ')) !== ''
  return { shown: isSure ? shown : html, unseen: oneLine([...unseen, ...odd].join(' ')) }
}

/** A number, or a whole sentence, and not “Skip to the main content” */
const saysSomething = /\d{3}|(?:\p{L}+[^\p{L}]+){7}\p{L}|[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}ー]{10}/u

/** Where what a program is told has ended. Nothing is shown behind what never ends. */
function endOfCode(page: string, name: string, from: number): number {
  const end = new RegExp(`</${name}[^>]{0,300}>`, 'gi')
  end.lastIndex = from
  return end.exec(page) ? end.lastIndex : page.length
}

interface Parts {
  shown: string
  unseen: string[]
  /** Shown as well, but perhaps nobody sees them. */
  odd: string[]
}

/** An element whose end hasn't come yet. */
interface Open extends Tag {
  name: string
  /** So many letters more can be seen of it. */
  room?: { left: number } | undefined
  /** How many pieces of text there were before. */
  begun: number
}

const newLine = /^(?:br|p|div|li|tr|h\d|table|[uod]l|blockquote|pre|section)$/
/** In letters. */
const lineLength = 150
const farthestBelow = 200

/** It goes forward only, since a mail may be megabytes long and leave each tag open. */
function partsOf(page: string, isOpen: boolean): Parts {
  const [unseen, odd]: [string[], string[]] = [[], []]
  const styles = stylesIn(page)
  const around: Open[] = [{ name: '', names: new Set(), look: {}, place: 0, begun: 0 }]
  const words: string[] = []
  const open = new Map<string, number>()
  const leave = (name: string) => {
    for (let last = ''; last !== name && open.get(name); open.set(last, open.get(last)! - 1)) {
      const one = around.pop()!
      last = one.name
      // An empty block that lies on what its neighbours say.
      const outer = around.at(-1)!
      if (!one.look.isCover || one.begun < words.length) continue
      odd.push(...words.slice(outer.begun).filter((text) => saysSomething.test(text)))
      outer.begun = words.length
    }
  }
  let [shown, done] = ['', 0]
  /** Lines without words, and whether so many were there that nobody reads on. */
  let [empty, isFarBelow] = [0, false]
  const show = (text: string) => {
    const { look, room } = around.at(-1)!
    const isInView = isShown(look)
    if (text.trim()) {
      words.push(text)
      isFarBelow ||= words.length > 1 && empty > farthestBelow
      empty = 0
    }
    if (room) room.left -= text.trim().length
    if (isInView) shown += text
    else if (!look.isAside || saysSomething.test(text)) unseen.push(text)
    if (isInView && (look.isOdd || isFarBelow || (room && room.left < 0)) && saysSomething.test(text)) odd.push(text)
  }
  for (let start = page.indexOf('<'); start >= 0; start = page.indexOf('<', done)) {
    show(page.slice(done, start))
    if (page.startsWith('<!--', start)) {
      const end = page.indexOf('-->', start + 4)
      done = end < 0 ? page.length : end + 3
      continue
    }
    const [, isEnd, found = ''] = /^<(\/?)([a-z][\w:-]*)/i.exec(page.slice(start, start + 50)) ?? []
    // “<!DOCTYPE html>” and “<![endif]>” show nothing.
    const mark = /^<[!?][^>]{0,300}>/.exec(page.slice(start, start + 310))?.[0]
    const end = found ? endOfTag(page, start) : start + (mark?.length ?? 1) - 1
    if (end < 0) return { shown: isOpen ? shown + page.slice(start) : shown, unseen, odd }
    done = end + 1
    const name = found.toLowerCase()
    if (!found) {
      // "1 < 2"
      if (!mark) show('&lt;')
      continue
    }
    if (!isEnd && /^(?:script|style)$/.test(name)) {
      done = endOfCode(page, name, done)
      continue
    }
    shown += `<${isEnd}${name}>`
    if (isEnd) leave(name)
    else {
      while (endsBefore.test(`${around.at(-1)!.name} ${name}`)) leave(around.at(-1)!.name)
      const outer = around.at(-1)!
      if (newLine.test(name)) empty += 1
      if (outer.room && newLine.test(name)) outer.room.left -= outer.room.left % lineLength || lineLength
      if (single.test(name)) continue
      const own = lookOfTag(name, page.slice(start + name.length + 1, end), styles, around)
      const { look: ofOuter } = outer
      const look = isOpen
        ? { ...surely(own.look), isAside: own.look.isAside || ofOuter.isAside }
        : within(ofOuter, own.look)
      const room = own.look.lines && !isOpen ? { left: own.look.lines * lineLength } : outer.room
      around.push({ ...own, name, look, room, begun: words.length })
      open.set(name, (open.get(name) ?? 0) + 1)
    }
  }
  show(page.slice(done))
  return { shown, unseen, odd }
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
