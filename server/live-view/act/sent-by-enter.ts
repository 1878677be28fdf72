import type { ElementHandle } from 'playwright-core'

/**
 * The button that Enter presses in the field, or on the button, that has the keys. Null where that says no more than "Enter" does. Some old sites have
 * one form around their whole page, of which a browser takes the first button, wherever that stands: there the keys go to the one beside the field. That is
 * only as it `isPressed`, since a page may do something once they leave the field.
 */
export async function sentByEnter(
  field: ElementHandle<Element>,
  isPressed = false,
): Promise<ElementHandle<HTMLElement> | null> {
  return (await field.evaluateHandle(buttonOf, isPressed)).asElement()
}

/** Runs in the page. Nothing where plain text was pressed, as a day in a calendar. */
export const wholeLabel = (element: HTMLElement): string =>
  // biome-ignore lint/performance/useDomNodeTextContent: what is hidden in a control is no part of its label.
  (element.closest<HTMLElement>('a, button, [role=button], summary')?.innerText ?? '')
    .replace(/\s+/g, ' ')
    .trim()
    .slice(0, 200)

/** Runs in the page: what a button is called on which nothing is written. */
export function nameOf(button: HTMLElement): string {
  const { localName, value, alt } = button as HTMLInputElement
  return (localName === 'input' && (value || alt)) || button.ariaLabel || button.title
}

/** Runs in the page. */
export function buttonOf(field: Element, isPressed: boolean): HTMLElement | null {
  const { form } = field as HTMLInputElement
  const sends = (one: Element) => one.matches('[type=image]') || (one as HTMLButtonElement).type === 'submit'
  if (sends(field)) return field as HTMLElement
  const isField = field.matches('input:not([type=button], [type=reset], [type=file], [type=color]), select')
  if (!form || !isField) return null
  const root = field.getRootNode() as Document
  // Then it takes what a list proposes, and only there.
  const active = root.getElementById(field.getAttribute('aria-activedescendant') ?? '')
  if (active?.checkVisibility()) return null
  const controls = Array.from(root.querySelectorAll<HTMLButtonElement>('button, input'))
  const buttons = controls.filter((one) => one.form === form && sends(one))
  const { top, bottom, left, right } = field.getBoundingClientRect()
  /** Or may not get the keys. */
  const isUnseen = (one: Element) => {
    const { width, right } = one.getBoundingClientRect()
    return !one.checkVisibility({ visibilityProperty: true, opacityProperty: true }) || width < 2 || right <= 0
  }
  const inRow = buttons.filter((one) => {
    const box = one.getBoundingClientRect()
    return box.top < bottom && box.bottom > top && !isUnseen(one)
  })
  const [first] = buttons
  // A cart has one for Enter alone that nobody sees, or “Update” for all its numbers: beside each stands “Remove”.
  const isForAll = !first || isUnseen(first) || field.matches('[type=number], [inputmode=numeric]')
  const isBehind = (one: Element) => (field.compareDocumentPosition(one) & Node.DOCUMENT_POSITION_FOLLOWING) !== 0
  const away = (one: Element) => {
    const box = one.getBoundingClientRect()
    return Math.max(box.left - right, left - box.right)
  }
  // What stands in a column of its own may lie at the same height.
  const isBeside = (one: Element) =>
    inRow.includes(one as HTMLButtonElement) && inRow.every((other) => away(one) <= away(other) + 40)
  const button = (!isForAll && !isBeside(first) && inRow.find(isBehind)) || first
  if (!button || button.disabled) return null
  if (button === first || !isPressed) return button
  button.focus()
  return root.activeElement === button ? button : first!
}
