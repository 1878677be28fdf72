import type { CDPSession, Frame, Page } from 'playwright-core'
import { unreadLine } from '#rules/pages/shown-to-reader'
import { forgetSession, sessionOf } from './devtools-session'
import {
  type Box,
  type DrawnLines,
  type Look,
  lookOf,
  openDrawnLines,
  type Run,
  styles,
  unreadFields,
} from './drawn-lines'
import { keepShown, wordsBeside, wordsKept } from './drawn-words'
import { inTime, textIn } from './snapshot'

/** In milliseconds. */
const patience = { page: 3000, frame: 1000 }
const longest = 200_000

/**
 * All that somebody reads in a page and its frames, as the browser itself has drawn it: also what a style writes, and what stands in parts that
 * keep their words to themselves. No script of the page is asked, so none can tell anything else. Null where the page doesn't answer.
 */
export async function drawnIn(page: Page): Promise<string | null> {
  const drawn = page.frames().map((frame) => inTime(frame.evaluate(wordsKept), patience.frame))
  const readMain = () => readWith(page, sessionOf(page))
  // Another document may just have come.
  const main = await inTime(readMain().catch(readMain), patience.page)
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
    forgetSession(of)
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
  const { nodeName = [], parentIndex = [] } = nodes
  const writeField = fieldsOf(nodes, say)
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
  const reader = openDrawnLines()
  /** All three tables go through the page in the same order. */
  let [place, box] = [0, 0]

  function runsAt(place: number): Run[] {
    const text = say(layout.text[place])
    if (!text) return []
    const found: { start: number; box: Box }[] = []
    while (box < textBoxes.layoutIndex.length && textBoxes.layoutIndex[box]! <= place) {
      if (textBoxes.layoutIndex[box] === place)
        found.push({ start: textBoxes.start[box]!, box: textBoxes.bounds[box] as unknown as Box })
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
    const name = say(nodeName[node]).toLowerCase()
    const isDrawn = place > first
    const runs: Run[] = []
    for (let own = first; own < place; own += 1) runs.push(...runsAt(own))
    if (name === '#text') {
      if (runs.length > 0) reader.write(runs)
      continue
    }
    const enter = () => {
      if (!isDrawn) return
      const own = layout.bounds[first] as unknown as Box
      reader.enter({ name, box: own, layer: layout.paintOrders?.[first] ?? 0, look: lookAt(first) })
      if (runs.length > 0) reader.write(runs)
      writeField(name, node, reader)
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

/** What stands in a field, where that is no secret, or is chosen in a list. */
function fieldsOf(nodes: Drawn['nodes'], say: (at?: number) => string) {
  const { parentIndex = [], nodeValue = [], attributes = [] } = nodes
  const given = (rare?: { index: number[]; value: number[] }) =>
    new Map(rare?.index.map((node, at) => [node, rare.value[at]!]))
  const [inputs, texts] = [given(nodes.inputValue), given(nodes.textValue)]
  const chosen = new Set(nodes.optionSelected?.index)
  const attribute = (node: number, name: string) => {
    const all = attributes[node] ?? []
    const place = all.findIndex((one, at) => at % 2 === 0 && say(one) === name)
    return place < 0 ? '' : say(all[place + 1])
  }
  /** All that is in a node follows it at once. */
  const chosenIn = (list: number): string => {
    const words: string[] = []
    let option = -1
    for (let node = list + 1; parentIndex[node]! >= list; node += 1) {
      if (chosen.has(node)) option = node
      else if (option >= 0 && parentIndex[node]! < option) option = -1
      if (option >= 0) words.push(say(nodeValue[node]).trim())
    }
    return words.filter(Boolean).join(' ')
  }
  return (name: string, node: number, reader: DrawnLines): void => {
    if (name === 'select') reader.write([{ text: ` ${chosenIn(node)} ` }])
    if (name === 'textarea') reader.writeAside(say(texts.get(node)) || attribute(node, 'placeholder'))
    if (name === 'input' && !unreadFields.test(attribute(node, 'type')))
      reader.writeAside(say(inputs.get(node)) || attribute(node, 'placeholder'))
  }
}
