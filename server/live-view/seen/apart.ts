import type { ElementHandle, Frame } from 'playwright-core'
import { once } from '#rules/worked-out-once'
import { otherThere, placeToClick } from '../act/place-to-click'
import { nameOf, wholeLabel } from '../act/sent-by-enter'
import { coverAgain } from '../beside-question/lies-over'
import { aimAt, backToPlace, isDrawing, isOverPage, partAround } from '../beside-question/part-around'
import { showPartToSet } from '../beside-question/parts-to-set'
import { bringIntoView, pushAside } from '../beside-question/push-aside'
import { isGuide, isNoLink, isOutOfSight, isPictured, paintedNear } from './around'
import { placeOf } from './drawn-looks'
import { findWords } from './find-words'
import {
  aroundInPage,
  findPartsToSetInPage,
  lookInPage,
  noteStepInPage,
  stepsOutOfSightInPage,
  uncoverInPage,
} from './in-page'

/**
 * What reads a page runs apart from its scripts, which may have changed what each call gives there: everybody would see the one thing, and we would be told
 * another. Only what Playwright looks for by a selector of ours runs there. So each reading is one, and what it tells comes written in a new element.
 */
const works = {
  ...{ look: lookInPage, findWords, keep: keepNode },
  ...{ around: aroundInPage, isGuide, isNoLink, isOutOfSight, isPictured, paintedNear },
  ...{ partAround, backToPlace, isOverPage, isDrawing, pushAside, bringIntoView },
  ...{ aimAt, noteStep: noteStepInPage, stepsOutOfSight: stepsOutOfSightInPage },
  ...{ findPartsToSet: findPartsToSetInPage, showPartToSet, uncover: uncoverInPage, coverAgain },
  ...{ wholeLabel, nameOf, placeOf, placeToClick, otherThere },
  isList: (control: Element) => control.matches('select'),
  isThere: (control: Element) => control.isConnected,
  cookies: () => Object.getOwnPropertyDescriptor(Document.prototype, 'cookie')!.get!.call(document) as string,
}
type Works = typeof works

/** Before the first page opens: those that are there already don't get to know it. */
export const openApart: () => Promise<void> = once(async () => {
  const { selectors } = await import('playwright-core')
  const written = Object.entries(works).map(([name, work]) => `${name}: ${work}`)
  const content = `(${selectorOf})({ ${written.join(', ')} })`
  // Each file of tests does so, in one process.
  await selectors.register(engine, { content }, { contentScript: true }).catch((error: unknown) => {
    if (!/already registered/.test(String(error))) throw error
  })
})
const engine = 'vexora-apart'

/** Gives what it has found. */
export async function foundApart(
  where: Frame | ElementHandle<Node>,
  name: keyof Works,
  given: unknown = null,
): Promise<ElementHandle<HTMLElement> | null> {
  await openApart()
  const order = encodeURIComponent(JSON.stringify([name, given]))
  return (await where.$(`${engine}=${order}`)) as ElementHandle<HTMLElement> | null
}

/** Gives what it tells. */
export async function toldApart<Name extends keyof Works>(
  where: Frame | ElementHandle<Node>,
  name: Name,
  given?: unknown,
): Promise<ReturnType<Works[Name]> | null> {
  const answer = await foundApart(where, name, given)
  const text = await answer?.textContent()
  void answer?.dispose().catch(() => undefined)
  return text ? JSON.parse(text) : null
}

/**
 * What the page keeps to itself, and our scripts there have noted since: parts that no other script can read, and fields that were for a password. What
 * takes longer comes with the next reading: who listens in the page may give ever more.
 */
export async function bringKept(frame: Frame, milliseconds: number): Promise<void> {
  const end = Date.now() + milliseconds
  while (Date.now() < end && (await frame.evaluate(hasNews))) {
    const news = await frame.evaluateHandle(takeNews, mostAtOnce)
    const nodes = [...(await news.getProperties()).values()].flatMap((one) => one.asElement() ?? [])
    await Promise.all(nodes.slice(0, mostAtOnce).map((node) => foundApart(node, 'keep')))
    for (const one of [news, ...nodes]) void one.dispose().catch(() => undefined)
  }
}
const mostAtOnce = 100

/** Runs in the page. */
const hasNews = () => Boolean((globalThis as { vexoraNews?: unknown[] }).vexoraNews?.length)
const takeNews = (most: number) => {
  const { vexoraNews: news = [] } = globalThis as { vexoraNews?: WeakRef<Node>[] }
  return news.splice(0, most).flatMap((one) => one.deref() ?? [])
}

/** Runs apart. */
function selectorOf(works: Record<string, (...given: unknown[]) => unknown>) {
  const queryAll = (root: Node, order: string): Node[] => {
    const [name, given] = JSON.parse(decodeURIComponent(order))
    const found = root === document ? works[name]!(given) : works[name]!(root, given)
    if (found instanceof Node) return [found]
    const told = document.createElement('data')
    told.textContent = JSON.stringify(found)
    return found === null ? [] : [told]
  }
  return { queryAll, query: (root: Node, order: string) => queryAll(root, order)[0] }
}

/** Runs apart. */
function keepNode(node: unknown): null {
  const page = globalThis as { vexoraRoots?: WeakMap<Element, ShadowRoot>; vexoraSecrets?: Map<Element, string> }
  page.vexoraRoots ??= new WeakMap()
  page.vexoraSecrets ??= new Map()
  if (node instanceof ShadowRoot) page.vexoraRoots.set(node.host, node)
  else page.vexoraSecrets.set(node as Element, '')
  return null
}
