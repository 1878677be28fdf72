import { type Markup, paint } from '#kit/markup'

/**
 * Brings what an element holds to what the markup says, and touches only what is different: the focus, half-written
 * text, the scrolling and open menus stay. Elements are told apart by their `id` or `data-key`, else by their place.
 * What lies in an element with `data-own` belongs to whoever has put it there.
 */
export function renew(target: Element, content: Markup | readonly Markup[]): void {
  const wanted = document.createElement('template')
  paint(wanted, content)
  renewChildren(target, wanted.content)
}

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
