import type { ElementHandle, Page } from 'playwright-core'
import type { Press } from '#rules/pages/press'
import { isRecord, listOf } from '#rules/record'
import { textOf } from '#rules/text'
import type { PageElement } from '#rules/wire/live-view-routes'
import { isCovered } from '../gate/press-read'
import { withNewPrice } from '../gate/said-lines'
import { inTime } from '../in-time'
import { Refusal } from '../refusal'
import { toldApart } from '../seen/apart'
import { addressOf, findAgain, findByWords } from '../seen/snapshot'
import type { Tab } from '../tab'
import { isFurtherOn, readOnTo } from './way-there'

/** Finds the control that is to be pressed, and tells the gate what it is. */

/** In milliseconds. A page that stands still gives no answer. */
export const answerMs = 5000

/** What the gate is told of a press. Null where the user makes it themselves. */
export function pressOf(task: unknown, more: Partial<Press>): Omit<Press, 'page'> | null {
  if (!isRecord(task)) return null
  const filled = listOf(task.filled).map((pair) => listOf(pair).map(textOf))
  return {
    ...{ kind: task.code === true ? 'code' : 'press', label: '', around: '' },
    filled: filled.map(([field = '', text = '']) => [field, text] as const),
    order: textOf(task.order),
    ...(isRead(task) && { hasReader: true }),
    ...(isRead(task) && task.isOrder !== true && { isForAnswer: true }),
    ...more,
  }
}

/** A task of the assistant, with a model that reads what a press does. */
export const isRead = (task: unknown): boolean => isRecord(task) && task.reads === true

/** Asks the page something before anything is done there. Under a question of the browser it doesn't answer, and then the press is given up. */
export async function asked<Told extends object>(tab: Tab, work: () => Promise<Told>): Promise<Told> {
  const there = tab.top()
  for (let time = 0; time < 4 && tab.top() === there; time += 1) {
    const told = await tab.during(work)
    if (told) return told
  }
  throw isCovered()
}

/** The control that a snapshot has named, wherever it is now. */
export async function controlIn(tab: Tab, element: unknown, label: unknown): Promise<ElementHandle<HTMLElement>> {
  const found = isNumber(element)
    ? await findAgain(tab.top(), element, knownIn(tab, element), textOf(label))
    : await findByWords(tab.top(), textOf(label))
  if (!found) throw new Refusal('ELEMENT', "That control isn't on the page any more.")
  return found
}

export function knownIn(tab: Tab, element: number): PageElement | undefined {
  return tab.read.get(tab.top())?.elements.find(({ i }) => i === element)
}

export const elementAt = async (page: Page, point: Point): Promise<ElementHandle<Element> | null> => {
  const found = page.evaluateHandle(([x, y]) => document.elementFromPoint(x, y), point)
  return (await inTime(found, answerMs))?.asElement() ?? null
}

/** What is told of the control besides its texts: what is drawn near it, and whether it lies on a picture or further down. */
export async function paintedAt(
  task: unknown,
  control?: ElementHandle<Element> | null,
): Promise<Pick<Press, 'painted' | 'isNoLink' | 'isPictured' | 'isFurtherOn'>> {
  if (!isRead(task) || !control) return {}
  const painted = await toldApart(control, 'paintedNear').catch(() => '')
  const isElse = await toldApart(control, 'isNoLink').catch(() => false)
  const isOnPicture = await toldApart(control, 'isPictured').catch(() => false)
  const isBelow = await isFurtherOn(control).catch(() => false)
  return {
    ...(painted && { painted }),
    ...(isElse && { isNoLink: true }),
    ...(isOnPicture && { isPictured: true }),
    ...(isBelow && { isFurtherOn: true }),
  }
}

/** What is told of a button that Enter presses: the same as if it were clicked. */
export async function asPressed(tab: Tab, button: ElementHandle<HTMLElement>): Promise<Partial<Press>> {
  const label = (await toldApart(button, 'wholeLabel')) || (await toldApart(button, 'nameOf'))
  const form = tab.read.get(tab.top())?.elements.find(({ text }) => text === label)?.form
  return { ...(label && { label }), form, around: withNewPrice((await toldApart(button, 'around')) ?? '') }
}

/** Scrolls down to the control as somebody who reads. If that takes too long, the next try goes on from there. */
export async function readOnIn(tab: Tab, control: ElementHandle<Element>): Promise<void> {
  const way = await readOnTo(control).catch(() => null)
  if (way?.passed) tab.shown.notePassing(addressOf(tab.top()), way.passed)
  if (way && !way.isThere)
    throw new Refusal('ELEMENT', 'The page takes long to draw, and was read on only a part of the way. Try again.')
}

export function isNumber(value: unknown): value is number {
  return typeof value === 'number' && Number.isFinite(value)
}

export function pointOf(x: unknown, y: unknown): Point | null {
  return isNumber(x) && isNumber(y) ? [x, y] : null
}

type Point = [x: number, y: number]
