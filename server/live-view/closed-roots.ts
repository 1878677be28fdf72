import type { CDPSession, Page } from 'playwright-core'

/**
 * A part that comes with the markup of a page may keep its words to itself: everybody sees them, and no script can read them. The browser can,
 * and puts such a part where `look` finds it.
 */
export async function openRoots(page: Page): Promise<void> {
  const own = sessions.get(page) ?? listen(page)
  sessions.set(page, own)
  const session = await own
  const { frameTree } = await session.send('Page.getFrameTree')
  const documents = documentsIn(frameTree).filter(({ loaderId }) => !known.has(loaderId))
  const areClosed = await Promise.all(documents.map((one) => hasClosed(session, one)))
  if (!areClosed.includes(true)) return
  const { root } = await session.send('DOM.getDocument', { depth: -1, pierce: true })
  for (const backendNodeId of closedIn(root)) {
    const { object } = await session.send('DOM.resolveNode', { backendNodeId })
    const functionDeclaration = 'function () { globalThis.vexoraRoots?.set(this.host, this) }'
    await session.send('Runtime.callFunctionOn', { objectId: object.objectId!, functionDeclaration })
  }
  await session.send('DOM.disable')
}

const sessions = new WeakMap<Page, Promise<CDPSession>>()
async function listen(page: Page): Promise<CDPSession> {
  const session = await page.context().newCDPSession(page)
  await session.send('Page.enable')
  return session
}
/** Documents whose markup has none, by the number that the browser has for them. The oldest make room. */
const known = new Set<string>()
const mostKnown = 1000

interface Loaded {
  id: string
  loaderId: string
  url: string
}
interface Tree {
  frame: Loaded
  childFrames?: Tree[]
}
const documentsIn = ({ frame, childFrames = [] }: Tree): Loaded[] => [frame, ...childFrames.flatMap(documentsIn)]

async function hasClosed(session: CDPSession, { id: frameId, loaderId, url }: Loaded): Promise<boolean> {
  // It may still be coming.
  const loaded = await session.send('Page.getResourceContent', { frameId, url }).catch(() => null)
  const markup = loaded?.base64Encoded ? atob(loaded.content) : (loaded?.content ?? '')
  if (/shadowrootmode\s*=\s*["']?closed/i.test(markup)) return true
  if (loaded) known.add(loaderId)
  if (known.size > mostKnown) known.delete(known.values().next().value!)
  return false
}

interface Node {
  backendNodeId: number
  shadowRootType?: string
  shadowRoots?: Node[]
  children?: Node[]
  contentDocument?: Node
}
const closedIn = (node: Node): number[] => {
  const { shadowRoots = [], children = [], contentDocument } = node
  const inner = [...shadowRoots, ...children, ...(contentDocument ? [contentDocument] : [])].flatMap(closedIn)
  return node.shadowRootType === 'closed' ? [node.backendNodeId, ...inner] : inner
}
