import type { Page } from 'playwright-core'
import { sessionOf } from '../devtools-session'

/**
 * A part that comes with the markup of a page may keep its words to itself: everybody sees them, and no script can read them. The browser can,
 * and puts such a part where `look` finds it. It is asked about those alone that have more room than their own words need.
 */
export async function openRoots(page: Page): Promise<void> {
  const session = await sessionOf(page)
  const { result } = await session.send('Runtime.evaluate', { expression: `(${roomyIn})()` })
  if (!result.objectId) return
  const { result: places } = await session.send('Runtime.getProperties', {
    objectId: result.objectId,
    ownProperties: true,
  })
  for (const { value } of places) {
    if (value?.subtype !== 'node') continue
    const { node } = await session.send('DOM.describeNode', { objectId: value.objectId!, pierce: true })
    for (const { shadowRootType, backendNodeId } of node.shadowRoots ?? []) {
      if (shadowRootType !== 'closed') continue
      const { object } = await session.send('DOM.resolveNode', { backendNodeId })
      await session.send('Runtime.callFunctionOn', { objectId: object.objectId!, functionDeclaration: `${keepRoot}` })
    }
  }
  await session.send('Runtime.releaseObject', { objectId: result.objectId })
}

/** Runs in the page. */
function keepRoot(this: ShadowRoot): void {
  const page = globalThis as { vexoraRoots?: WeakMap<Element, ShadowRoot>; vexoraNews?: WeakRef<Node>[] }
  page.vexoraRoots?.set(this.host, this)
  page.vexoraNews?.push(new WeakRef(this))
}

/** Runs in the page. None is given twice. */
function roomyIn(): Element[] | null {
  const page = globalThis as {
    vexoraRoots?: WeakMap<Element, ShadowRoot>
    vexoraAsked?: WeakSet<Element>
    vexoraSize?: number
  }
  // Most pages stay as they are from one look to the next.
  const size = document.getElementsByTagName('*').length
  if (page.vexoraSize === size) return null
  page.vexoraSize = size
  page.vexoraAsked ??= new WeakSet()
  const { vexoraRoots: roots, vexoraAsked: asked } = page
  const most = { looked: 5000, found: 100 }
  const hosts = 'article, aside, blockquote, div, footer, h1, h2, h3, h4, h5, h6, header, main, nav, p, section, span'
  const found: Element[] = []
  const range = document.createRange()
  for (const element of Array.from(document.querySelectorAll(`${hosts}, :not(:defined)`)).slice(0, most.looked)) {
    if (found.length === most.found) break
    if (element.shadowRoot || roots?.has(element) || asked.has(element)) continue
    const { height } = element.getBoundingClientRect()
    if (height < 10) continue
    range.selectNodeContents(element)
    const { paddingTop, paddingBottom } = getComputedStyle(element)
    const room = height - Number.parseFloat(paddingTop) - Number.parseFloat(paddingBottom)
    if (room - range.getBoundingClientRect().height < 10) continue
    asked.add(element)
    found.push(element)
  }
  return found.length > 0 ? found : null
}
