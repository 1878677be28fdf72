import type { CDPSession, Frame, Page } from 'playwright-core'
import { unreadLine } from '#rules/pages/question-before-sending'
import { type Box, type DrawnLines, type Look, lookOf, openDrawnLines, type Run, styles } from './drawn-lines'
import { keepShown, wordsBeside, wordsKept } from './drawn-words'
import { inTime, textIn } from './snapshot'

/** In milliseconds. */
const patience = { page: 5000, frame: 1000 }
const longest = 200_000

/**
 * All that somebody reads in a page and its frames, as the browser itself has drawn it: also what a style writes, and what stands in parts that
 * keep their words to themselves. No script of the page is asked, so none can tell anything else. Null where the page doesn't answer.
 */
export async function drawnIn(page: Page): Promise<string | null> {
  const drawn = page.frames().map((frame) => inTime(frame.evaluate(wordsKept), patience.frame))
  const readMain = () => inTime(readWith(page, sessionOf(page)), patience.page)
  const main = (await readMain()) ?? (await readMain())
  if (!main) return null
  const frames = page.frames().filter((frame) => frame !== page.mainFrame())
  // Those of other sites have a process of their own.
  const readFrame = async (frame: Frame) =>
    (await inTime(readWith(frame, sessionOf(frame)), patience.frame)) ?? textIn(frame, patience.frame)
  const others = main.isWhole ? [] : frames.map(readFrame)
  const found = await Promise.all([...others, ...drawn])
  const lines = found.flatMap((one) => (typeof one === 'string' ? one.split('\n') : (one?.lines ?? [])))
  const text = [...new Set([...main.lines, ...lines])].filter(Boolean).join('\n')
  return text.length > longest ? `${unreadLine}\n${text.slice(0, longest)}` : text
}

const sessions = new WeakMap<Page | Frame, Promise<CDPSession>>()

/** One for all that is asked about a page. A frame has one only where it has a process of its own. */
export function sessionOf(of: Page | Frame): Promise<CDPSession> {
  const context = 'context' in of ? of.context() : of.page().context()
  const session = sessions.get(of) ?? context.newCDPSession(of)
  sessions.set(of, session)
  session.catch(() => sessions.delete(of))
  return session
}

const shotOf = (session: CDPSession) =>
  session.send('DOMSnapshot.captureSnapshot', { computedStyles: styles, includePaintOrder: true })
type Shot = Awaited<ReturnType<typeof shotOf>>
type Drawn = Shot['documents'][number]

async function readWith(of: Page | Frame, opened: Promise<CDPSession>): Promise<{ lines: string[]; isWhole: boolean }> {
  const session = await opened
  try {
    const { documents, strings } = await shotOf(session)
    const { shown, isWhole } = shownAmong(documents, strings)
    const beside = await Promise.all(shown.map(({ frameId }) => besideIn(session, strings[frameId] ?? '')))
    return { lines: [...shown.flatMap((one) => linesOf(one, strings)), ...beside.flat()], isWhole }
  } catch (error) {
    // It may have another process by now.
    sessions.delete(of)
    throw error
  }
}

/** Our own scripts run apart from those of the page, which can't change what they find. */
export const worldName = 'vexora'

async function besideIn(session: CDPSession, frameId: string): Promise<string[]> {
  const ask = async () => {
    const { executionContextId: contextId } = await session.send('Page.createIsolatedWorld', { frameId, worldName })
    // In a frame with a process of its own nobody has listened so far.
    const expression = `globalThis.vexoraShown || (${keepShown})(); (${wordsBeside})()`
    const { result } = await session.send('Runtime.evaluate', { expression, contextId, returnByValue: true })
    return String(result.value ?? '').split('\n')
  }
  return (await inTime(ask(), patience.frame)) ?? []
}

/** Without the frames that only count visits. A frame with a process of its own isn't among them. */
function shownAmong(documents: readonly Drawn[], strings: readonly string[]): { shown: Drawn[]; isWhole: boolean } {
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
      else if (/^(?:i?frame|fencedframe|object|embed)$/i.test(strings[nodes.nodeName![node]!] ?? '')) isWhole = false
    }
  }
  return { shown: documents.filter((_, place) => shown.has(place)), isWhole }
}

function linesOf({ nodes, layout, textBoxes }: Drawn, strings: readonly string[]): string[] {
  const say = (at = -1) => strings[at] ?? ''
  const names = nodes.nodeName!.map((name) => say(name).toLowerCase())
  const parts: number[][] = names.map(() => [])
  // What a style puts behind the words is told before them.
  for (const isAfter of [false, true])
    for (const [node, parent] of nodes.parentIndex!.entries())
      if (parent >= 0 && (names[node] === '::after') === isAfter) parts[parent]!.push(node)
  const places = groupedBy(layout.nodeIndex)
  const boxes = groupedBy(textBoxes.layoutIndex)
  const runsAt = (place: number): Run[] => {
    const text = say(layout.text[place])
    const found = (boxes[place] ?? []).sort((one, other) => textBoxes.start[one]! - textBoxes.start[other]!)
    if (!text || found.length === 0) return text ? [{ text }] : []
    const starts = found.map((box, at) => (at === 0 ? 0 : textBoxes.start[box]!))
    return found.map((box, at) => ({
      text: text.slice(starts[at], starts[at + 1]),
      box: textBoxes.bounds[box] as unknown as Box,
    }))
  }
  const writeField = fieldsOf(nodes, names, parts, say)

  const looks = new Map<string, Look>()
  const lookAt = (place: number): Look => {
    const values = layout.styles[place]!
    const key = values.join()
    const look = looks.get(key) ?? lookOf(values.map(say))
    looks.set(key, look)
    return look
  }
  const reader = openDrawnLines()
  const todo = [0]
  while (todo.length > 0) {
    const node = todo.pop()!
    if (node < 0) {
      reader.leave()
      continue
    }
    const own = places[node] ?? []
    const [place] = own
    const isText = names[node] === '#text'
    if (place !== undefined && !isText) {
      reader.enter({
        ...{ name: names[node]!, box: layout.bounds[place] as unknown as Box },
        ...{ layer: layout.paintOrders?.[place] ?? 0, look: lookAt(place) },
      })
      todo.push(-1)
    }
    const runs = own.flatMap(runsAt)
    if (runs.length > 0) reader.write(runs)
    if (place !== undefined) writeField(node, reader)
    for (const part of parts[node]!.toReversed()) todo.push(part)
  }
  return reader.all()
}

/** Where each of these numbers stands. */
function groupedBy(numbers: readonly number[]): number[][] {
  const groups: number[][] = []
  for (const [place, number] of numbers.entries()) {
    const group = groups[number]
    if (group) group.push(place)
    else groups[number] = [place]
  }
  return groups
}

/** What stands in a field, where that is no secret, or is chosen in a list. */
function fieldsOf(
  nodes: Drawn['nodes'],
  names: readonly string[],
  parts: readonly number[][],
  say: (at?: number) => string,
) {
  const given = (rare?: { index: number[]; value: number[] }) =>
    new Map(rare?.index.map((node, at) => [node, rare.value[at]!]))
  const [inputs, texts] = [given(nodes.inputValue), given(nodes.textValue)]
  const chosen = new Set(nodes.optionSelected?.index)
  const attribute = (node: number, name: string) => {
    const all = nodes.attributes![node]!
    const place = all.findIndex((one, at) => at % 2 === 0 && say(one) === name)
    return place < 0 ? '' : say(all[place + 1])
  }
  const textOf = (node: number): string =>
    names[node] === '#text' ? say(nodes.nodeValue![node]) : parts[node]!.map(textOf).join('')
  const chosenIn = (node: number): string =>
    parts[node]!.map((part) => (chosen.has(part) ? textOf(part).trim() : chosenIn(part)))
      .filter(Boolean)
      .join(' ')
  return (node: number, reader: DrawnLines): void => {
    const name = names[node]
    if (name === 'select') reader.write([{ text: ` ${chosenIn(node)} ` }])
    if (name === 'textarea') reader.writeAside(say(texts.get(node)) || attribute(node, 'placeholder'))
    if (name === 'input' && !unread.test(attribute(node, 'type')))
      reader.writeAside(say(inputs.get(node)) || attribute(node, 'placeholder'))
  }
}
/** Of these fields nobody reads the value. */
const unread = /^(?:password|hidden|checkbox|radio|file|range|color|image)$/i
