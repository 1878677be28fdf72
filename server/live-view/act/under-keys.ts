import { setTimeout as rest } from 'node:timers/promises'
import type { ElementHandle, Page } from 'playwright-core'
import { isRecord } from '#rules/record'
import { numberOf } from '#rules/records/amounts'
import { textOf } from '#rules/text'
import { Refusal } from '../refusal'
import { toldApart } from '../seen/apart'
import { addedTo, longTextIn } from './add-to-text'
import { sentByEnter } from './sent-by-enter'

/** In milliseconds, until there is something to write in. */
const mostUntilKeys = 2000

/** What an order has written into a text that was empty: it may do so in other words. */
const written = new WeakMap<Page, { text: string; order: string }>()

export async function addedHere(page: Page, text: string, task: unknown): Promise<string | null> {
  const held = (await (await focusedIn(page))?.element.evaluate(longTextIn)) ?? ''
  const order = isRecord(task) ? textOf(task.order) : ''
  const own = written.get(page)
  const added = addedTo(held, text, order && own?.order === order ? own.text : '')
  if (added === null) written.set(page, { text, order })
  return added
}

/**
 * Lists, sliders and fields for days and times take keys alone, and so does whatever nobody writes into: a blank presses a button.
 * Everywhere else the whole text comes at once, as from a phone.
 */
export async function insert(page: Page, text: string): Promise<void> {
  const { tag, type } = (await focusOf(page)) ?? { tag: '', type: '' }
  const isButton = /^(?:button|submit|reset|image|checkbox|radio|color|file)$/.test(type)
  if (!/^(?:input|textarea|select)$/.test(tag) || isButton) return page.keyboard.type(text)
  // A field for numbers may take no comma, and make 1250 of “12,50”.
  const wanted = /^(?:number|range)$/.test(type) && text.includes(',') ? `${numberOf(text)}` : text
  const isText = wanted === text && !/^(?:date|time|datetime-local|month|week|range|select-one)$/.test(type)
  if (isText) return page.keyboard.insertText(text)
  const field = (await focusedIn(page))?.element
  // Whoever gives up on a page that is only slow would write it a second time.
  const isFilled =
    (await field?.isEditable().catch(() => false)) === true &&
    (await field!.fill(wanted).then(
      () => true,
      (error) => {
        if (error.name === 'TimeoutError') throw error
        return false
      },
    ))
  // What the browser has opened for choosing a day would take the next keys. Where it has opened nothing, that key closes the window around the field.
  const isOpen = isFilled && (await field!.evaluate((one) => one.matches(':open')).catch(() => false))
  if (isOpen) await page.keyboard.press('Escape')
  // It was clicked, which has set it to its middle.
  if (!isFilled && type === 'range') throw new Refusal('ELEMENT', 'That slider can’t be set to this.')
  if (!isFilled) await page.keyboard.type(text)
}

const isCount = (text: string) => /^\d{1,4}$/.test(text)

/**
 * What is sold by fives makes ten of seven, with another price, as soon as its field is left. Whoever presses something next would be asked about the seven, and then
 * about the ten. And a list is only sifted by the age that was typed once that field is left. What looks something up while one writes would give up: so only another
 * number in the place of one is left so, or a field for numbers alone.
 */
export async function settleCount(field: ElementHandle<HTMLElement>, before: string, words: string): Promise<void> {
  if (!isCount(words) || before === words) return
  await field.evaluate((one, isOther) => {
    // Of a code with a field for each digit, the next one has the keys by now.
    if (!one.matches(isOther ? ':focus' : '[type=number]:focus')) return
    one.blur()
    one.focus()
  }, isCount(before))
}

/** What stands on the button or link that has the keys. Null where nothing has them. */
export async function labelUnderKeys(page: Page): Promise<string | null> {
  const found = await focusedIn(page)
  return found && toldApart(found.element as ElementHandle<HTMLElement>, 'wholeLabel')
}

/** The field that has the keys, in whichever frame. Whatever can be written in counts as one. */
export async function focusOf(page: Page): Promise<{ tag: string; type: string } | null> {
  return (await focusedIn(page))?.field ?? null
}

/**
 * Some pages bring another field a moment after theirs was pressed. Until then each letter may be a short cut, as “e” is in a mailbox for archiving.
 */
export async function fieldWithKeys(page: Page): Promise<ElementHandle<HTMLElement>> {
  for (const end = Date.now() + mostUntilKeys; Date.now() < end; await rest(50)) {
    const element = (await focusedIn(page))?.element as ElementHandle<HTMLElement> | undefined
    if (await element?.evaluate(canBeWrittenIn).catch(() => false)) return element!
  }
  throw new Refusal('ELEMENT', 'Nothing can be written there.')
}

export async function focusedIn(
  page: Page,
): Promise<{ element: ElementHandle<Element>; field: { tag: string; type: string } } | null> {
  let frame = page.mainFrame()
  for (let depth = 0; depth < 5; depth += 1) {
    const handle = await frame.evaluateHandle(() => {
      let element = document.activeElement
      while (element?.shadowRoot?.activeElement) element = element.shadowRoot.activeElement
      return element
    })
    const element = handle.asElement()
    if (!element) return null
    const inner = await element.contentFrame()
    if (!inner) {
      const field = await element.evaluate((node) => {
        const { localName, isContentEditable, type } = node as HTMLInputElement
        if (localName === 'body' && !isContentEditable) return null
        return { tag: isContentEditable ? 'textarea' : localName, type: String(type ?? '') }
      })
      return field && { element, field }
    }
    frame = inner
  }
  return null
}

/** Enter in a field presses the button of its form. */
export async function pressedByKey(page: Page) {
  const found = await focusedIn(page)
  const button = await found?.element.evaluateHandle(
    (field) => (field as HTMLInputElement).form?.querySelector('[type=submit], button:not([type])') ?? field,
  )
  return button ? centreOf(button) : null
}

/** Still, as somebody has read what it does. From here on it has the keys. */
export async function isUnderEnter(page: Page, button: ElementHandle<HTMLElement>): Promise<boolean> {
  const found = await focusedIn(page)
  const now = found && (await sentByEnter(found.element, true))
  return (await now?.evaluate((one, other) => one === other, button)) === true
}

export const centreOf = async (control: ElementHandle<Element>) => {
  const box = await control.boundingBox()
  return box && ([box.x + box.width / 2, box.y + box.height / 2] as const)
}

export const canBeWrittenIn = (element: HTMLElement) =>
  element.isContentEditable ||
  element.matches('textarea, select, [role=textbox], [role=searchbox], [role=combobox]') ||
  element.matches('input:not([type=submit], [type=button], [type=image], [type=reset], [type=checkbox], [type=radio])')
