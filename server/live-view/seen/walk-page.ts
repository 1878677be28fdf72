import { unreadLine } from '#rules/pages/what-changed'
import { asFarAsRead, withBesides } from '../gate/said-lines'
import { type Box, isSamePlace } from './boxes'
import { withPlace } from './drawn-boxes'
import { openDrawnLines, type Run, type Shape } from './drawn-lines'
import { lookOf, type Place, pictureOf, type Role, roleOf, shareOf, slidIn, styles, unreadFields } from './drawn-looks'
import { wordsBehind, wordsBeside, wordsKept } from './drawn-words'

/** In nodes. */
const longest = 200_000
/** Where something was done in this document so far, the latest last. */
let done: readonly Place[] = []

/** All that somebody reads in this document, for a browser that doesn't tell itself what it has drawn. `here` is where something is done. */
export function wordsHere(here?: Place): string {
  return asFarAsRead(withBesides(asFarAsRead(linesHere(here).join('\n')), besidesHere()))
}

export const besidesHere = (): string => [wordsBeside(), wordsBehind(unreadLine), wordsKept()].join('\n')

/** Without what stands there at another moment. */
export function linesHere(here?: Place): string[] {
  const { vexoraRoots: roots } = globalThis as { vexoraRoots?: Pick<WeakMap<Element, ShadowRoot>, 'get'> }
  done = withPlace(done, here)
  const reader = openDrawnLines(undefined, done)
  const range = document.createRange()
  const boxOf = ({ x, y, width, height }: DOMRect): Box => [x + scrollX, y + scrollY, width, height]
  const shapeOf = (name: string, box: Box, look: CSSStyleDeclaration): Shape => ({
    ...{ name, box, layer: 0, look: lookAt(look) },
  })
  const isHere = (name: string, box: Box) => here !== undefined && name === here.name && isSamePlace(here.box, box)
  const todo: (Node | (() => void))[] = [document.documentElement]

  /** Numbers that it counts, and pictures, may stand before the words. */
  function writeStyled(element: Element, part: string, box: Box): void {
    const look = getComputedStyle(element, part)
    // The signs of a list may stand in its style alone.
    const content = look.content === 'normal' ? (part === '::marker' ? look.listStyleType : '') : look.content
    const words = content.includes('"') ? content.replace(/url\("[^"]*"\)/g, '').match(/"(?:[^"\\]|\\.)*"/g) : null
    const text = words?.map((one) => one.slice(1, -1)).join(' ') ?? (content === 'decimal' ? numberOf(element) : '')
    if (!text) return
    // Nobody tells where that stands, so it is taken to lie at its end of the element.
    const [x, y, width, height] = box
    const places = { '::after': [x + width, y, 0, height], '::marker': [x - 20, y, 16, height] } as Record<string, Box>
    const place = places[part] ?? [x, y, 0, height]
    reader.enter(shapeOf(part, place, look))
    reader.write([{ text }])
    reader.leave()
  }

  function enter(element: HTMLElement): void {
    const look = getComputedStyle(element)
    // Nor is there anything to see in a part that is folded up.
    if (look.display === 'none' || (look.display !== 'contents' && !element.checkVisibility())) return
    const name = element.localName
    const box = boxOf(element.getBoundingClientRect())
    // Its label tells whether it is on.
    if (isBox(element) && isHidden(element) && !isHere(name, box))
      return void (element.labels?.length || reader.write([{ text: textIn(element), box }]))
    const isLaidOut = look.display !== 'contents'
    const picture = pictureOf(name, (one) => element.getAttribute(one) ?? undefined)
    const role = { ...roleAt(element), isHere: isHere(name, box) }
    if (isLaidOut) reader.enter({ ...shapeOf(name, box, look), role, ...(picture && { picture }) })
    if (look.display === 'list-item') writeStyled(element, '::marker', box)
    writeStyled(element, '::before', box)
    const text = textIn(element as HTMLInputElement)
    const slid = name === 'input' ? slidIn(text, (one) => element.getAttribute(one) ?? undefined) : undefined
    if (text) reader.write([{ text, slid }])
    todo.push(() => {
      writeStyled(element, '::after', box)
      if (isLaidOut) reader.leave()
    })
    if (/^(?:select|textarea|iframe|video|audio|canvas)$/.test(name)) return
    const inner = element.shadowRoot ?? roots?.get(element) ?? element
    const isFolded = name === 'details' && !(element as HTMLDetailsElement).open
    if (isFolded) return void todo.push(...element.querySelectorAll(':scope > summary'))
    const given = name === 'slot' ? (element as HTMLSlotElement).assignedNodes() : []
    todo.push(...(given.length > 0 ? [...given] : Array.from(inner.childNodes)).reverse())
  }

  function runOf(text: Text): Run {
    range.selectNodeContents(text)
    const boxes = range.getClientRects()
    if (boxes.length === 0) return { text: text.data }
    return { text: text.data, box: boxOf(range.getBoundingClientRect()), isWrapped: boxes.length > 1 }
  }

  for (let left = longest; todo.length > 0 && left > 0; left -= 1) {
    const next = todo.pop()!
    if (typeof next === 'function') next()
    else if (next.nodeType === 1) enter(next as HTMLElement)
    else if (next.nodeType === 3) reader.write([runOf(next as Text)])
  }
  const { notes, lines } = reader.all()
  return [...(todo.length > 0 ? [unreadLine] : []), ...notes, ...lines]
}

const isBox = (element: Element | null): element is HTMLInputElement =>
  element?.matches('input[type=checkbox], input[type=radio]') === true

const lookAt = (style: CSSStyleDeclaration) => lookOf(styles.map((one) => style.getPropertyValue(one)))

/** Many a box is hidden, and painted beside its label. */
const isHidden = (box: HTMLElement) =>
  box.offsetWidth <= 2 ||
  !box.checkVisibility({ opacityProperty: true, visibilityProperty: true }) ||
  lookAt(getComputedStyle(box)).isDoubtful

function roleAt(element: Element): Role {
  const { control = null } = element as HTMLLabelElement
  const isOn = element.localName === 'label' && isBox(control) && isHidden(control) ? control.checked : undefined
  return roleOf(element.localName, (name) => element.getAttribute(name) ?? undefined, isOn)
}

/** What stands in a field, where that is no secret, or is chosen in a list. */
function textIn(field: HTMLInputElement): string {
  const { localName: name, type, value, placeholder } = field
  // Chrome draws a letter by itself, and no script finds its words.
  const isLetter =
    /^(?:embed|object|iframe)$/.test(name) && /\bpdf\b/i.test([type, field.src, field.getAttribute('data')].join(' '))
  if (isLetter) return unreadLine
  if (name === 'select')
    return Array.from((field as unknown as HTMLSelectElement).selectedOptions, ({ text }) => ` ${text} `).join('')
  if (name === 'progress' || name === 'meter')
    return shareOf(field.getAttribute('value') ?? '', field.getAttribute('max') ?? undefined)
  if (isBox(field)) return field.checked ? '☑' : '☐'
  if (name === 'input' && type === 'range') return value
  return name === 'textarea' || (name === 'input' && !unreadFields.test(type)) ? value || placeholder : ''
}

/** Of an entry in a list that is counted. */
function numberOf(entry: Element): string {
  const list = entry.parentElement as HTMLOListElement | null
  if (list?.localName !== 'ol') return ''
  const entries = Array.from(list.children).filter((one): one is HTMLLIElement => one.localName === 'li')
  const start = list.reversed && !list.hasAttribute('start') ? entries.length : list.start
  let number = start
  for (const one of entries) {
    if (one.hasAttribute('value')) number = one.value
    if (one === entry) return `${number}. `
    number += list.reversed ? -1 : 1
  }
  return ''
}
