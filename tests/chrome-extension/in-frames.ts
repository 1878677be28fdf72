import type { LookedElement } from '../../server/live-view/seen/read-page'
import { type Around, inPage, refusal } from './in-page'
import type { Seen } from './page'

/**
 * Many a site books in a frame, which is a page of its own. Its controls are told as if they stood in the page around it, and what is done with one of them
 * is done there.
 */
interface Frame {
  frameId: number
  /** The outermost frame that it is in, by its place among those of the page. */
  place: number
  /** Its corner in the window, and in that outermost frame. */
  x: number
  y: number
  within: { x: number; y: number }
  url: string
}
/** A control as it was read there. */
interface There {
  frame: Frame
  x: number
  y: number
  version: number
  /** Of the page around it. */
  whole: number
}
interface Known {
  /** By their places in the window. */
  controls: Map<string, There>
  /** Where something is being done just now. */
  step?: Frame | undefined
}

const most = { frames: 12, controls: 200 }
/** In milliseconds. A frame whose content is still on its way keeps nobody from reading the page. */
const patience = 1500

const tabs = new Map<number, Known>()
const knownIn = (tabId: number): Known => {
  const known = tabs.get(tabId) ?? { controls: new Map() }
  tabs.set(tabId, known)
  return known
}
export function keepFramesOf(held: readonly string[]): void {
  for (const tabId of tabs.keys()) if (!held.includes(String(tabId))) tabs.delete(tabId)
}

/** In which frame the latest step is. Undefined: in the page itself. */
export const frameOfStep = (tabId: number): Frame | undefined => tabs.get(tabId)?.step

async function framesIn(tabId: number): Promise<Frame[]> {
  const look = () => {
    const way: number[] = []
    for (let one: Window = window; one !== top; one = one.parent)
      way.unshift(Array.from({ length: one.parent.length }, (_, at) => one.parent[at]).indexOf(one))
    const frames = [...document.querySelectorAll<HTMLIFrameElement>('iframe, frame')]
    const boxes = Array.from({ length: window.length }, (_, at) => {
      const own = frames.find((one) => one.contentWindow === window[at])
      const { x = 0, y = 0, width = 0, height = 0 } = own?.checkVisibility() ? own.getBoundingClientRect() : {}
      return { x: x + (own?.clientLeft ?? 0), y: y + (own?.clientTop ?? 0), isSeen: width > 5 && height > 5 }
    })
    return { way, boxes, url: location.href }
  }
  const script = { target: { tabId, allFrames: true }, func: look, injectImmediately: true }
  const all = await chrome.scripting.executeScript(script).catch(() => [])
  const byWay = new Map(
    all.flatMap(({ frameId, result }) => (result ? [[`${result.way}`, { frameId, ...result }]] : [])),
  )
  return [...byWay.values()]
    .flatMap(({ frameId, way, url }) => {
      const boxes = way.map((place, depth) => byWay.get(`${way.slice(0, depth)}`)?.boxes[place])
      if (way.length === 0 || !boxes.every((one) => one?.isSeen)) return []
      const [x, y] = (['x', 'y'] as const).map((side) => boxes.reduce((sum, one) => sum + one![side], 0))
      const within = { x: x! - boxes[0]!.x, y: y! - boxes[0]!.y }
      return [{ frameId, place: way[0]!, x: x!, y: y!, within, url }]
    })
    .slice(0, most.frames)
}

interface Read {
  elements: LookedElement[]
  snapshotVersion: number
  userAt: number
}

/** What can be pressed and filled in within the frames of a page. `whole`: the version of the page around them. */
export async function readInFrames(
  tabId: number,
  whole: number,
  around: Around,
): Promise<Pick<Read, 'elements' | 'userAt'>> {
  const known = knownIn(tabId)
  known.controls.clear()
  const read = async (frame: Frame) => {
    const what = { includeText: false, maxElements: most.controls }
    const late = new Promise<null>((goOn) => setTimeout(goOn, patience, null))
    const told = await Promise.race([inPage('readText', tabId, what, around, frame.frameId).catch(() => null), late])
    return told ? [{ frame, ...(told as Read) }] : []
  }
  const frames = (await Promise.all((await framesIn(tabId)).map(read))).flat()
  const elements = frames.flatMap(({ frame, elements, snapshotVersion: version }) =>
    elements.map((one) => {
      const [x, y] = [Math.round(one.x + frame.x), Math.round(one.y + frame.y)]
      known.controls.set(`${x} ${y}`, { frame, x: one.x, y: one.y, version, whole })
      return { ...one, x, y, form: one.form && `${frame.frameId}.${one.form}` }
    }),
  )
  return { elements, userAt: Math.max(0, ...frames.map(({ userAt }) => userAt)) }
}

interface Given {
  x?: number
  y?: number
  selector?: string
  text?: string
  snapshotVersion?: number
  deed?: string
  isKey?: boolean
  isEnter?: boolean
  isTyping?: boolean
}

/** What is called so does something with what was aimed at. */
const afterAim = /^(?:reach|doAimed)$/

/** In the page, or in the frame where that control is. */
export async function inPart(name: string, tabId: number, given: Given, around: Around): Promise<never> {
  const known = knownIn(tabId)
  if (afterAim.test(name)) return inPage(name, tabId, given, around, known.step?.frameId)
  const { x, y, text, selector, deed = name, snapshotVersion } = given
  const there = deed === 'scroll' ? undefined : known.controls.get(`${x} ${y}`)
  const isStep = name === 'describe' || name === 'aim'
  const begin = (frame?: Frame) => {
    if (isStep) known.step = frame
  }
  /** Beside a question stands the page around the frame. */
  const inFrame = async (frame: Frame, given: Given) => {
    const told = await inPage(name, tabId, given, around, frame.frameId)
    begin(frame)
    if (name === 'aim') await inPage('aimFrame', tabId, { place: frame.place }, around)
    return told
  }
  if (there) {
    if (snapshotVersion !== undefined && snapshotVersion !== there.whole)
      throw refusal('stale_snapshot', 'The page has changed since it was read.')
    const own = { x: there.x, y: there.y, ...(snapshotVersion !== undefined && { snapshotVersion: there.version }) }
    return inFrame(there.frame, { ...given, ...own })
  }
  const isPlaced = x !== undefined || selector !== undefined
  // What has the keys is where something was pressed before.
  const isByKeys = !isPlaced && (/^(?:type|key)$/.test(deed) || given.isKey === true || given.isTyping === true)
  if (isByKeys && known.step)
    return inFrame(known.step, given).catch(() => {
      begin()
      return inPage(name, tabId, given, around)
    })
  begin()
  return inPage(name, tabId, given, around).catch(async (problem: { code?: string }) => {
    if (problem.code !== 'bad_target' || isPlaced || !text) throw problem
    for (const frame of await framesIn(tabId)) {
      const told = await inFrame(frame, given).catch(() => null)
      if (told) return told
    }
    throw problem
  })
}

/** What stands around a control. The page around its frame belongs to that. */
export async function describeStep(tabId: number, given: Given, around: Around): Promise<Seen> {
  const own: Seen = await inPart('describe', tabId, given, around)
  const frame = frameOfStep(tabId)
  if (!frame) return own
  const whole: Seen = await inPage('describe', tabId, {}, around)
  const ownForm = (form?: string) => (form ? `${frame.frameId}.${form}` : form)
  const elements = (own.page.elements ?? []).map((one) => ({ ...one, form: ownForm(one.form) }))
  const both = (one = '', other = '') => [one, other].filter(Boolean).join('\n')
  return {
    ...own,
    form: ownForm(own.form),
    shown: both(whole.shown, own.shown),
    page: {
      ...whole.page,
      text: both(whole.page.text, own.page.text),
      painted: both(whole.page.painted, own.page.painted),
      headings: [...(own.page.headings ?? []), ...(whole.page.headings ?? [])],
      elements: [...elements, ...(whole.page.elements ?? [])],
    },
  }
}
