import { type Markup, paint } from '#kit/markup'

/**
 * Brings what an element holds to what the markup says, and touches only what is different: the focus, half-written
 * text, the scrolling and open menus stay. Elements are told apart by their `id` or `data-key`, else by their place.
 * What lies in an element with `data-own` belongs to whoever has put it there.
 */
export function renew(target: Element, content: Markup | readonly Markup[]): void {
  const wanted = document.createElement('template')
  paint(wanted, content)
  const putFocusBack = keepFocus(target)
  renewChildren(target, wanted.content)
  putFocusBack()
}

/** Had the focus in its part of the page when it was disabled, as a button is while it works. */
const resting = new WeakMap<Element, HTMLElement>()

/**
 * A control that is moved, disabled or taken away loses the focus, and the next key would begin anywhere. It comes back to
 * the same control, if need be once that can be used again, and else to what has taken its place.
 */
function keepFocus(target: Element): () => void {
  const hasNone = () => document.activeElement === document.body || !document.activeElement
  const active = hasNone() ? resting.get(target) : document.activeElement
  resting.delete(target)
  if (!(active instanceof HTMLElement) || active === target || !target.contains(active)) return () => {}
  // A screen may be left while its button works.
  if (!target.isConnected) return () => {}
  const way: [parent: Element, place: number][] = []
  for (let child: Element = active; child !== target; child = child.parentElement!) {
    way.push([child.parentElement!, Array.from(child.parentElement!.children).indexOf(child)])
  }
  return () => {
    if (active.isConnected && active.matches(':disabled')) return void resting.set(target, active)
    if (!hasNone()) return
    const [parent, place] = way.find(([parent]) => parent.isConnected)!
    const next = parent.children[place] ?? parent.lastElementChild ?? parent
    const control = active.isConnected ? active : next.matches(usable) ? next : next.querySelector(usable)
    if (control instanceof HTMLElement) control.focus({ preventScroll: true })
  }
}

/** A field would bring up the keyboard of a phone. */
const usable = 'button:not(:disabled), a[href]'

function renewChildren(parent: Element, wanted: ParentNode): void {
  const names = new Set(Array.from(wanted.children, nameOf))
  const named = new Map<string, Element>()
  for (const child of Array.from(parent.children)) {
    const name = nameOf(child)
    // What is gone goes first: then the rest needn't move, and a control that moves loses the focus.
    if (name && !names.has(name)) child.remove()
    else if (name) named.set(name, child)
  }
  let next: ChildNode | null = parent.firstChild
  for (const child of Array.from(wanted.childNodes)) {
    const name = nameOf(child)
    const present = name ? named.get(name) : next && !nameOf(next) ? next : null
    if (!present || !isAlike(present, child)) {
      parent.insertBefore(child, next)
      continue
    }
    if (present === next) next = next.nextSibling
    else parent.insertBefore(present, next)
    renewNode(present, child)
  }
  while (next) {
    const gone: ChildNode = next
    next = next.nextSibling
    gone.remove()
  }
}

function renewNode(present: Node, wanted: Node): void {
  if (!(present instanceof Element) || !(wanted instanceof Element)) {
    if (present.nodeValue !== wanted.nodeValue) present.nodeValue = wanted.nodeValue
    return
  }
  if (present.isEqualNode(wanted) && !present.matches(fields) && !present.querySelector(fields)) return
  // A field may hold what is being written, which only another stored value replaces.
  const hadValue = storedValue(present)
  for (const { name } of Array.from(present.attributes)) if (!wanted.hasAttribute(name)) present.removeAttribute(name)
  for (const { name, value } of wanted.attributes) {
    if (present.getAttribute(name) !== value) present.setAttribute(name, value)
  }
  if (!present.hasAttribute('data-own')) renewChildren(present, wanted)
  showStored(present, hadValue)
}

const fields = 'input, select, textarea'

/** Puts what is stored into a field that the user has just left. */
export function settleField(field: Element): void {
  showStored(field, null)
}

function storedValue(field: Element): string {
  if (field instanceof HTMLSelectElement) return field.querySelector('[selected]')?.getAttribute('value') ?? ''
  if (field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement) return field.defaultValue
  return ''
}

function showStored(field: Element, before: string | null): void {
  if (field instanceof HTMLInputElement && /^(checkbox|radio)$/.test(field.type)) {
    field.checked = field.defaultChecked
  } else if (
    field instanceof HTMLSelectElement ||
    field instanceof HTMLInputElement ||
    field instanceof HTMLTextAreaElement
  ) {
    const now = storedValue(field)
    if (now !== before && field.value !== now) field.value = now
  }
}

function nameOf(node: Node): string {
  return node instanceof Element ? node.id || (node.getAttribute('data-key') ?? '') : ''
}

function isAlike(one: Node, other: Node): boolean {
  if (one.nodeName !== other.nodeName) return false
  return !(one instanceof HTMLInputElement) || one.type === (other as HTMLInputElement).type
}
