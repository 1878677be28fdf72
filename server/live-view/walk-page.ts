import { unreadLine } from '#rules/pages/shown-to-reader'
import { type Box, lookOf, openDrawnLines, type Shape, styles, unreadFields } from './drawn-lines'
import { wordsBeside, wordsKept } from './drawn-words'

/** In nodes. */
const longest = 200_000

/** All that somebody reads in this document, for a browser that doesn't tell itself what it has drawn. */
export function wordsHere(): string {
  return [...linesHere(), wordsBeside(), wordsKept()].join('\n').slice(0, longest)
}

/** Without what stands there at another moment. */
export function linesHere(): string[] {
  const { vexoraRoots: roots } = globalThis as { vexoraRoots?: Pick<WeakMap<Element, ShadowRoot>, 'get'> }
  const reader = openDrawnLines()
  const range = document.createRange()
  // Rectangles are measured from the visible part of the window; with the scroll offset added, one
  // at 40 in a page scrolled by 500 lies at 540.
  const boxOf = ({ x, y, width, height }: DOMRect): Box => [x + scrollX, y + scrollY, width, height]
  const shapeOf = (name: string, box: Box, look: CSSStyleDeclaration): Shape => ({
    ...{ name, box, layer: 0, look: lookOf(styles.map((one) => look.getPropertyValue(one))) },
  })
  const todo: (Node | (() => void))[] = [document.documentElement]

  /** Numbers that it counts, and pictures, may stand before the words. */
  function writeStyled(element: Element, part: string, box: Box): void {
    const look = getComputedStyle(element, part)
    // The signs of a list may stand in its style alone.
    const content = look.content === 'normal' ? (part === '::marker' ? look.listStyleType : '') : look.content
    // Addresses go first, since their quotes would pass for words. A lone `counter(n)` has no
    // quotes, so nothing is written.
    const words = content.includes('"') ? content.replace(/url\("[^"]*"\)/g, '').match(/"(?:[^"\\]|\\.)*"/g) : null
    if (!words) return
    reader.enter(shapeOf(part, box, look))
    reader.write([{ text: words.map((one) => one.slice(1, -1)).join(' ') }])
    reader.leave()
  }

  function enter(element: HTMLElement): void {
    const look = getComputedStyle(element)
    // Nor is there anything to see in a part that is folded up.
    if (look.display === 'none' || (look.display !== 'contents' && !element.checkVisibility())) return
    const name = element.localName
    const box = boxOf(element.getBoundingClientRect())
    // With `display: contents` an element has no box, so its children join the shape around it.
    const isLaidOut = look.display !== 'contents'
    if (isLaidOut) reader.enter(shapeOf(name, box, look))
    if (look.display === 'list-item') writeStyled(element, '::marker', box)
    writeStyled(element, '::before', box)
    const { type, value, placeholder } = element as HTMLInputElement
    if (name === 'select')
      reader.write([
        { text: Array.from((element as HTMLSelectElement).selectedOptions, ({ text }) => ` ${text} `).join('') },
      ])
    if (name === 'textarea' || (name === 'input' && !unreadFields.test(type))) reader.writeAside(value || placeholder)
    // Pushed before the children, it is popped after them. It also stands before the early returns
    // below, so each shape that was entered gets its closing step.
    todo.push(() => {
      writeStyled(element, '::after', box)
      if (isLaidOut) reader.leave()
    })
    if (/^(?:select|textarea|iframe|video|audio|canvas)$/.test(name)) return
    // A closed shadow root shows as null on the element, hence the look into `roots`.
    const inner = element.shadowRoot ?? roots?.get(element) ?? element
    const isFolded = name === 'details' && !(element as HTMLDetailsElement).open
    if (isFolded) return void todo.push(...element.querySelectorAll(':scope > summary'))
    const given = name === 'slot' ? (element as HTMLSlotElement).assignedNodes() : []
    // The stack gives back the last one first: children a, b, c are pushed as c, b, a.
    todo.push(...(given.length > 0 ? [...given] : Array.from(inner.childNodes)).reverse())
  }

  // Closing steps use up turns too, so an element that is shown costs two.
  for (let left = longest; todo.length > 0 && left > 0; left -= 1) {
    const next = todo.pop()!
    if (typeof next === 'function') next()
    else if (next.nodeType === 1) enter(next as HTMLElement)
    else if (next.nodeType === 3) {
      range.selectNodeContents(next)
      // Text that wraps has several rectangles and is written without a box.
      const [first, ...others] = range.getClientRects()
      reader.write([{ text: (next as Text).data, box: first && others.length === 0 ? boxOf(first) : undefined }])
    }
  }
  return todo.length > 0 ? [unreadLine, ...reader.all()] : reader.all()
}
