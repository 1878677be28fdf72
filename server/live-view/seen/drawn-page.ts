import type { CDPSession, ElementHandle, Frame, Page } from 'playwright-core'
import { keepLatest } from '#rules/keep-latest'
import { sumIn } from '#rules/money'
import { fromLetters } from '#rules/pages/however-written'
import { sentenceEnd } from '#rules/pages/question-before-sending'
import { unreadLine } from '#rules/pages/what-changed'
import { lettersOn } from '#rules/pages/which-letters'
import { inPieces, oneLine, safely } from '#rules/text'
import type { PageSnapshot } from '#rules/wire/live-view-routes'
import { forgetSession, sessionOf } from '../devtools-session'
import { asFarAsRead, drawnBeside, withBesides, withoutCovered, withSeenPrices, withSigns } from '../gate/said-lines'
import { unlessStuck } from '../hold/stuck-pages'
import { inTime } from '../in-time'
import { toldApart } from './apart'
import { type Box, boxOf, nearest } from './boxes'
import { withPlace } from './drawn-boxes'
import { type Drawn, openDrawnLines, type Run } from './drawn-lines'
import {
  type Look,
  lookOf,
  type Place,
  pictureOf,
  type Role,
  roleOf,
  shareOf,
  slidIn,
  styles,
  unreadFields,
} from './drawn-looks'
import { wordsBehind, wordsBeside, wordsKept } from './drawn-words'
import { inOwnLetters } from './own-letters'
import { type SeenOtherwise, seenOtherwise, withoutUnseen } from './seen-otherwise'
import { takeSnapshot, textIn } from './snapshot'
import { textsIn, wordsInPictures } from './words-in-pictures'

/**
 * In milliseconds. Tests of what is read wait longer, since they are none of how busy the machine is. Whoever is about to press something, or to let something
 * out, has to know `all` of the page.
 */
export const patience = { page: 3000, beside: 2000, frame: 1000, all: 8000 }

/**
 * All that somebody reads in a page and its frames, as it lies there, with the control marked in it where something is done: also what a style
 * writes, and what stands in parts that keep their words to themselves. The browser itself tells what it has drawn. No script of the page is
 * asked, so none can tell anything else. Null where the page doesn't answer.
 */
export async function drawnIn(page: Page, control?: ElementHandle<Element> | null): Promise<string | null> {
  return (await drawnWith(page, control))?.text ?? null
}

/**
 * The same for whoever decides by it: nothing of that may be missing because a computer is busy. It may answer only when it is asked once more. What it says
 * besides, or at another moment, is looked for only where it `hasBesides`: whoever compares colours needs none of it.
 */
export async function allDrawnIn(
  page: Page,
  control?: ElementHandle<Element> | null,
  hasBesides = true,
): Promise<string | null> {
  const draw = () => drawnWith(page, control, hasBesides, true)
  return ((await draw()) ?? (await draw()))?.text ?? null
}

async function drawnWith(
  page: Page,
  control?: ElementHandle<Element> | null,
  hasBesides = true,
  isAll = false,
): Promise<{ text: string; covered: readonly string[] } | null> {
  const start = Date.now()
  const kept = hasBesides ? page.frames().map((frame) => frame.evaluate(wordsKept).catch(() => '')) : []
  const here = control ? await inTime(wayTo(page, control), isAll ? patience.all : patience.frame) : null
  const readMain = () => readWith(page, sessionOf(page), hasBesides, isAll)
  // Another document may just have come.
  const main = await unlessStuck(page, inTime(readMain().catch(readMain), isAll ? patience.all : patience.page))
  if (!main || (isAll && main.isHalf)) return null
  const frames = main.isWhole ? [] : page.frames().filter((frame) => frame !== page.mainFrame())
  // Some frames never answer. On a busy computer all take as long as their page.
  const frameMs = Math.max(patience.frame, 2 * (Date.now() - start))
  const others = (await Promise.all(frames.map((frame) => readFrame(frame, hasBesides, isAll, frameMs)))).flatMap(
    (one) => one ?? [],
  )
  const done = doneIn(page, main, here?.length === 1 ? here[0] : undefined)
  const { notes, lines, covered } = await toldOf(page, main, others, here ?? [], done)
  const beside = [
    ...(await Promise.all(kept.map((one) => inTime(one, frameMs)))),
    ...[main, ...others].map((one) => one.beside),
  ]
    .filter(Boolean)
    .join('\n')
  const unseen = [main, ...others].flatMap((one) => one.unseen)
  const text = withBesides(asFarAsRead(withoutUnseen([...notes, ...lines], unseen).join('\n')), beside)
  return { text: asFarAsRead(text), covered }
}

/** Where something was done in the document that is there now. */
const doneLately = new WeakMap<Page, { document: number | undefined; places: readonly Place[] }>()
function doneIn(page: Page, { documents }: Read, here?: Place): readonly Place[] {
  const document = documents[0]?.nodes.backendNodeId?.[0]
  const before = doneLately.get(page)
  const places = withPlace(before?.document === document ? before?.places : [], here)
  doneLately.set(page, { document, places })
  return places
}

/** A page as it gives itself, with what is drawn there beside that, such as words that a style has written. */
export async function takeDrawn(page: Page): Promise<{ snapshot: PageSnapshot; drawn: string | null }> {
  const [{ snapshot }, read] = await Promise.all([takeSnapshot(page), drawnWith(page)])
  const { text: drawn = null, covered = [] } = read ?? {}
  const signed = withSigns(withoutCovered(snapshot.text, covered, drawn ?? ''), drawn ?? '')
  const text = withSeenPrices(signed.split('\n'), drawn ?? '').join('\n')
  return { drawn, snapshot: { ...snapshot, text, painted: drawnBeside(text, drawn ?? '') } }
}

/** Frames of other sites have a process of their own. Null for those that are drawn with their page. */
async function readFrame(
  frame: Frame,
  hasBesides: boolean,
  isAll: boolean,
  milliseconds: number,
): Promise<Read | null> {
  if (!(await sessionOf(frame).catch(() => null))) return null
  const place = await inTime(placeOfFrame(frame), milliseconds)
  // A letter is drawn there by the browser's own viewer, and what it says stands in no page.
  const isLetter = frame.url().startsWith('chrome-extension:')
  const read = isLetter ? null : await inTime(readWith(frame, sessionOf(frame), hasBesides, isAll), milliseconds)
  if (read) return { ...read, place }
  const text = isLetter ? unreadLine : ((await textIn(frame, milliseconds)) ?? (isAll ? unreadLine : ''))
  return { place, strings: [], documents: [], isWhole: true, beside: '', unseen: [], text }
}
const placeOfFrame = async (frame: Frame) => toldApart(await frame.frameElement(), 'placeOf')

/** The frames that a control is in, the outermost first, and then itself. */
async function wayTo(page: Page, control: ElementHandle<Element>): Promise<Place[]> {
  const frames: (Place | null)[] = []
  const own = page.frames().length > 1 ? await control.ownerFrame() : null
  for (let frame = own; frame?.parentFrame(); frame = frame.parentFrame()) frames.unshift(await placeOfFrame(frame))
  return [...frames, await toldApart(control, 'placeOf')].flatMap((place) => place ?? [])
}

const shotOf = (session: CDPSession) =>
  session.send('DOMSnapshot.captureSnapshot', { computedStyles: styles, includePaintOrder: true })
type Shot = Awaited<ReturnType<typeof shotOf>>
type Sheet = Shot['documents'][number]

interface Read extends Shot {
  /** It shows no frame that has a process of its own. */
  isWhole: boolean
  /** What stands there at another moment. */
  beside: string
  /** It stands in the markup alone. */
  unseen: readonly string[]
  /** The page hasn't told that in time. */
  isHalf?: boolean
  /** Of a frame. */
  place?: Place | null
  /** Where the browser hasn't told what it has drawn. */
  text?: string
}

async function readWith(
  of: Page | Frame,
  opened: Promise<CDPSession>,
  hasBesides: boolean,
  isAll: boolean,
): Promise<Read> {
  const session = await opened
  try {
    const { documents, strings } = await shotOf(session)
    const { shown, isWhole } = shownAmong(documents, strings)
    const asked = hasBesides ? shown : []
    const beside = await Promise.all(asked.map(({ frameId }) => besideIn(session, strings[frameId] ?? '', isAll)))
    const all = beside.flatMap((one) => one ?? [])
    const painted = all.flatMap(({ pictures }) => pictures)
    const written = hasBesides
      ? await wordsInPictures(
          of,
          [...painted, ...strings],
          lettersIn(shown, strings),
          isAll ? patience.all / 2 : undefined,
        )
      : []
    const signs = hasBesides
      ? [
          ...signsIn(strings),
          ...shown.flatMap((one) => hintsInParts(one, strings)),
          ...written.flatMap((one) => one ?? []),
        ]
      : []
    const isHalf = [...beside, ...written].includes(null)
    const words = all.flatMap((one) => [one.text, ...one.words, ...one.letters])
    const unseen = all.flatMap((one) => one.unseen)
    return { documents, strings, isWhole, isHalf, unseen, beside: [...words, ...signs].join('\n') }
  } catch (error) {
    forgetSession(of)
    throw error
  }
}

/** A page of mere pictures still has a title. */
const lettersIn = (sheets: readonly Sheet[], strings: readonly string[]) =>
  lettersOn(sheets.flatMap(({ title, layout }) => [title, ...layout.text].map((at) => strings[at] ?? '')))

/**
 * What is written in drawings that stand in an address, of a picture or in a style. It reads each only once, however many texts a page begins and
 * never ends.
 */
function signsIn(strings: readonly string[]): string[] {
  return strings.flatMap((one) => {
    const [, kind = '', data = ''] = /^(?:.*?url\(")?data:image\/svg\+xml([^,]{0,99}),(.*)$/s.exec(one) ?? []
    // “100%” may stand there as it is.
    const plain = data.replace(/(?:%[\da-f]{2})+/gi, (letters) => safely(() => decodeURIComponent(letters), letters))
    const drawing = kind.endsWith('base64') ? fromLetters(plain.replace(/".*$/s, '')) : plain
    return textsIn(drawing)
  })
}

/**
 * What a part of a page hides among its own words, as under an ⓘ, where no script finds it: sentences with a sum, and what the browser shows under the mouse. All
 * others are found in the page itself (`drawn-words.ts`).
 */
function hintsInParts({ nodes, layout }: Sheet, strings: readonly string[]): string[] {
  const { parentIndex = [], nodeType = [], nodeName = [], nodeValue = [], attributes = [], shadowRootType } = nodes
  const inParts = new Set(shadowRootType?.index.filter((_, at) => strings[shadowRootType.value[at]!] !== 'user-agent'))
  if (inParts.size === 0) return []
  const drawn = new Set(layout.nodeIndex)
  /** The highest one above it that isn't drawn. */
  const hiddenBy: (number | undefined)[] = []
  const texts = new Map<number, string[]>()
  for (const [at, above] of parentIndex.entries()) {
    const hidden = drawn.has(at) ? undefined : (hiddenBy[above] ?? at)
    hiddenBy[at] = hidden
    const isText = nodeType[at] === 3 && !/^(?:script|style|noscript)$/i.test(strings[nodeName[above]!] ?? '')
    if (hidden === undefined || !isText || !inParts.has(at)) continue
    const words = texts.get(hidden) ?? []
    texts.set(hidden, words)
    words.push(strings[nodeValue[at]!] ?? '')
  }
  const titles = [...inParts].flatMap((at) => {
    const place = (attributes[at] ?? []).findIndex((name, at) => at % 2 === 0 && strings[name] === 'title')
    const isDrawn = /^title$/i.test(strings[nodeName[at]!] ?? '')
    return isDrawn ? (texts.get(at)?.join('') ?? '') : place < 0 ? [] : (strings[attributes[at]![place + 1]!] ?? '')
  })
  // Each by itself, as to look for a sum in a long text takes long.
  const costs = Array.from(texts.values(), (words) => oneLine(words.join('')))
    .flatMap((text) => text.split(sentenceEnd).flatMap((one) => inPieces(one, longestSentence)))
    .filter((one) => /(?:\p{L}+\P{L}+){3}\p{L}|\p{Lo}{4}/u.test(one) && sumIn(one) !== '')
  return [...costs, ...titles.map(oneLine).filter((one) => /(?:\p{L}+\P{L}+){5}\p{L}|\p{Lo}{8}/u.test(one))]
}
const longestSentence = 400

/** Our own scripts run apart from those of the page, which can't change what they find. */
export const worldName = 'vexora'

async function besideIn(session: CDPSession, frameId: string, isAll: boolean): Promise<Beside | null> {
  const ask = async () => {
    const { executionContextId: contextId } = await session.send('Page.createIsolatedWorld', { frameId, worldName })
    const text = `(${wordsBeside})() + '\\n' + (${wordsBehind})(${JSON.stringify(unreadLine)})`
    const expression = `({ text: ${text}, letters: (${inOwnLetters})(), ...(${seenOtherwise})(${isAll}) })`
    const { result } = await session.send('Runtime.evaluate', { expression, contextId, returnByValue: true })
    // Its markup may give a picture the name of what is called there: then nobody knows what it says.
    return (result.value ?? null) as Beside | null
  }
  return inTime(ask(), isAll ? patience.all / 2 : patience.beside)
}
interface Beside extends SeenOtherwise {
  text: string
  letters: string[]
}

const frames = /^(?:i?frame|fencedframe|object|embed)$/i

/** Without the frames that only count visits. A frame with a process of its own isn't among them. */
function shownAmong(documents: readonly Sheet[], strings: readonly string[]): { shown: Sheet[]; isWhole: boolean } {
  const shown = new Set([0])
  let isWhole = true
  for (const [place, { nodes, layout }] of documents.entries()) {
    if (!shown.has(place)) continue
    const inner = new Map(
      nodes.contentDocumentIndex?.index.map((node, at) => [node, nodes.contentDocumentIndex!.value[at]!]),
    )
    for (const [at, node] of layout.nodeIndex.entries()) {
      const [, , width = 0, height = 0] = layout.bounds[at]!
      if (width <= 5 || height <= 5) continue
      if (inner.has(node)) shown.add(inner.get(node)!)
      else if (frames.test(strings[nodes.nodeName![node]!] ?? '')) isWhole = false
    }
  }
  return { shown: documents.filter((_, place) => shown.has(place)), isWhole }
}

/** By what the browser has drawn. */
const toldLately = new WeakMap<Page, Map<string, Drawn>>()
const mostTold = 4

/** The browser is asked each time. What it has drawn just so a moment ago says the same, and to work that out takes longest. */
async function toldOf(
  page: Page,
  main: Read,
  others: readonly Read[],
  here: readonly Place[],
  done: readonly Place[],
): Promise<Drawn> {
  const drawn = [main, ...others].map(({ beside, unseen, ...read }) => read)
  const text = new TextEncoder().encode(JSON.stringify([drawn, here, done]))
  const key = new Uint8Array(await crypto.subtle.digest('SHA-256', text)).join()
  const before = toldLately.get(page) ?? new Map<string, Drawn>()
  const told = before.get(key) ?? together(main, others, here, done)
  before.delete(key)
  before.set(key, told)
  keepLatest(before, mostTold)
  toldLately.set(page, before)
  return told
}

/** What a frame shows stands where it lies in its page. */
function together(main: Read, others: readonly Read[], here: readonly Place[], done: readonly Place[]): Drawn {
  const notes: string[] = []
  const covered: string[] = []
  const left = new Set(others.flatMap((read) => (read.place ? { read, box: read.place.box } : [])))
  function told(read: Read, way: readonly Place[], place = 0): string[] {
    const { documents, strings, text = '' } = read
    const drawn = documents[place]
    if (!drawn) return text.replaceAll('{', '(').replaceAll('}', ')').split('\n')
    const inner = drawn.nodes.contentDocumentIndex
    const isMain = read === main && place === 0
    const own = linesOf(drawn, strings, way, isMain ? done : [], (node, box, way) => {
      if (box[2] <= 5 || box[3] <= 5) return []
      const at = inner?.index.indexOf(node) ?? -1
      if (at >= 0) return told(read, way, inner!.value[at])
      const found = nearest([...left], box)
      return found && left.delete(found) ? told(found.read, way) : []
    })
    notes.push(...own.notes)
    covered.push(...own.covered)
    return own.lines
  }
  return { lines: told(main, here), notes, covered }
}

function linesOf(
  { nodes, layout, textBoxes, scrollOffsetY: from = 0, contentHeight: length = 0 }: Sheet,
  strings: readonly string[],
  [next, ...way]: readonly Place[],
  done: readonly Place[],
  inFrame: (node: number, box: Box, way: readonly Place[]) => readonly string[],
): Drawn {
  const say = (at = -1) => strings[at] ?? ''
  const { nodeName = [], parentIndex = [] } = nodes
  const nameOf = (node: number) => say(nodeName[node]).toLowerCase()
  const boxAt = (place: number) => boxOf(layout.bounds[place] ?? [])
  const alike = layout.nodeIndex.flatMap((node, place) =>
    next && nameOf(node) === next.name ? { node, box: boxAt(place) } : [],
  )
  /** The control, or a frame that it is in. */
  const there = next && nearest(alike, next.box)?.node
  const looks = new Map<string, Look>()
  const lookAt = (place: number): Look => {
    const values = layout.styles[place]!
    const key = values.join()
    const known = looks.get(key)
    if (known) return known
    const look = lookOf(values.map(say))
    looks.set(key, look)
    return look
  }
  /** Many a box is hidden, and painted beside its label. */
  const isShown = (node: number) => {
    const place = layout.nodeIndex.indexOf(node)
    const [, , width = 0] = layout.bounds[place] ?? []
    return width > 2 && lookAt(place).opacity > 0.05 && !lookAt(place).isHidden && !lookAt(place).isDoubtful
  }
  const fields = fieldsOf(nodes, say, isShown)
  const [, , , height = 0] = layout.bounds[0] ?? []
  const reader = openDrawnLines(length > 0 ? { height, from, length } : undefined, done)
  /** All three tables go through the page in the same order. */
  let [place, box] = [0, 0]

  function runsAt(place: number): Run[] {
    const text = say(layout.text[place])
    if (!text) return []
    const found: { start: number; box: Box }[] = []
    while (box < textBoxes.layoutIndex.length && textBoxes.layoutIndex[box]! <= place) {
      if (textBoxes.layoutIndex[box] === place)
        found.push({ start: textBoxes.start[box]!, box: boxOf(textBoxes.bounds[box] ?? []) })
      box += 1
    }
    if (found.length < 2) return [{ text, box: found[0]?.box }]
    found.sort((one, other) => one.start - other.start)
    return found.map(({ start, box }, at) => ({ text: text.slice(at === 0 ? 0 : start, found[at + 1]?.start), box }))
  }

  interface Open {
    node: number
    isDrawn: boolean
    /** What a style puts behind its words is told before them. */
    behind: (() => void)[]
  }
  const open: Open[] = []
  const close = ({ isDrawn, behind }: Open) => {
    for (const write of behind) write()
    if (isDrawn) reader.leave()
  }
  for (const [node, parent] of parentIndex.entries()) {
    while (open.length > 0 && open.at(-1)!.node !== parent) close(open.pop()!)
    const first = place
    while (layout.nodeIndex[place] === node) place += 1
    const name = nameOf(node)
    const painted = place > first && node !== there ? fields.paintedAt(node) : undefined
    const isDrawn = place > first && painted === undefined
    const runs = layout.nodeIndex.slice(first, place).flatMap((_, at) => runsAt(first + at))
    if (name === '#text') {
      if (runs.length > 0) reader.write(runs)
      continue
    }
    const enter = () => {
      if (painted) reader.write([{ text: painted, box: boxAt(first) }])
      if (!isDrawn) return
      const own = boxAt(first)
      const isHere = node === there && way.length === 0
      const role = name.startsWith('::') ? {} : { role: { ...fields.roleAt(name, node), isHere } }
      const shape = { name, box: own, layer: layout.paintOrders?.[first] ?? 0, look: lookAt(first) }
      reader.enter({ ...shape, ...role, ...fields.pictureAt(name, node) })
      if (runs.length > 0) reader.write(runs)
      const text = fields.textIn(name, node)
      if (text) reader.write([{ text, slid: fields.slidAt(name, node, text) }])
      if (frames.test(name)) reader.embed(inFrame(node, own, node === there ? way : []))
    }
    const isBehind = name === '::after' && open.length > 0
    if (isBehind)
      open.at(-1)!.behind.push(() => {
        enter()
        if (isDrawn) reader.leave()
      })
    else {
      enter()
      open.push({ node, isDrawn, behind: [] })
    }
  }
  for (const one of open.reverse()) close(one)
  return reader.all()
}

/** What can be done with an element, and what stands in a field, where that is no secret, or is chosen in a list. */
function fieldsOf(nodes: Sheet['nodes'], say: (at?: number) => string, isShown: (node: number) => boolean) {
  const { parentIndex = [], nodeName = [], nodeValue = [], attributes = [] } = nodes
  const given = (rare?: { index: number[]; value: number[] }) =>
    new Map(rare?.index.map((node, at) => [node, rare.value[at]!]))
  const [inputs, texts] = [given(nodes.inputValue), given(nodes.textValue)]
  const [chosen, ticked] = [nodes.optionSelected, nodes.inputChecked].map((all) => new Set(all?.index)) as [
    Set<number>,
    Set<number>,
  ]
  const attribute = (node: number, name: string): string | undefined => {
    const all = attributes[node] ?? []
    for (let at = 0; at < all.length; at += 2) if (say(all[at]) === name) return say(all[at + 1])
    return undefined
  }
  const nameAt = (node: number) => say(nodeName[node]).toLowerCase()
  const isBox = (node: number) =>
    nameAt(node) === 'input' && /^(?:checkbox|radio)$/i.test(attribute(node, 'type') ?? '')
  /** All that is in a node follows it at once. */
  function* within(node: number) {
    for (let one = node + 1; parentIndex[one]! >= node; one += 1) yield one
  }
  const chosenIn = (list: number): string => {
    const words: string[] = []
    let option = -1
    for (const node of within(list)) {
      if (chosen.has(node)) option = node
      else if (option >= 0 && parentIndex[node]! < option) option = -1
      if (option >= 0) words.push(say(nodeValue[node]).trim())
    }
    return words.filter(Boolean).join(' ')
  }
  const boxes = new Map<string, number>()
  for (const node of nodeName.keys()) if (isBox(node)) boxes.set(attribute(node, 'id') ?? '', node)
  const boxOf = (label: number) => {
    const name = attribute(label, 'for')
    if (name !== undefined) return boxes.get(name)
    for (const node of boxes.size > 0 ? within(label) : []) if (isBox(node)) return node
    return undefined
  }
  const labels = boxes.size > 0 ? [...nodeName.keys()].filter((node) => nameAt(node) === 'label') : []
  const labelled = new Set(labels.map(boxOf))
  return {
    /** Of a box that something else is painted for, whether it is on. Nothing where its label tells that. */
    paintedAt(node: number): string | undefined {
      if (!isBox(node) || isShown(node)) return undefined
      return labelled.has(node) ? '' : ticked.has(node) ? '☑' : '☐'
    },
    roleAt(name: string, node: number): Role {
      const box = name === 'label' ? boxOf(node) : undefined
      return roleOf(
        name,
        (one) => attribute(node, one),
        box === undefined || isShown(box) ? undefined : ticked.has(box),
      )
    },
    pictureAt(name: string, node: number): { picture?: string } {
      const picture = pictureOf(name, (one) => attribute(node, one))
      return picture ? { picture } : {}
    },
    slidAt: (name: string, node: number, value: string) =>
      name === 'input' ? slidIn(value, (one) => attribute(node, one)) : undefined,
    textIn(name: string, node: number): string {
      if (name === 'select') return ` ${chosenIn(node)} `
      if (name === 'textarea') return say(texts.get(node)) || (attribute(node, 'placeholder') ?? '')
      if (name === 'progress' || name === 'meter') return shareOf(attribute(node, 'value'), attribute(node, 'max'))
      if (name !== 'input') return ''
      const type = attribute(node, 'type') ?? ''
      if (/^range$/i.test(type)) return say(inputs.get(node))
      if (isBox(node)) return ticked.has(node) ? '☑' : '☐'
      return unreadFields.test(type) ? '' : say(inputs.get(node)) || (attribute(node, 'placeholder') ?? '')
    },
  }
}
