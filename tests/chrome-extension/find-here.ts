/*
 * Finds the element that a message means, by the control itself, a place, a selector or words, and
 * throws a Refusal when there is none. Places belong to the page as it was read last, which
 * reading holds; the control is then looked for in a fresh look, since it may have moved. The
 * module also holds what the document has shown so far, and rootOf adds each shadow root it finds
 * to what is followed.
 */
import { controlNamed } from '#rules/pages/page-controls'
import { safely } from '#rules/text'
import { withOldPrices } from '../../server/live-view/gate/said-lines'
import { findWords } from '../../server/live-view/seen/find-words'
import { type Look, type LookedElement, look } from '../../server/live-view/seen/read-page'
import { openShownSoFar } from '../../server/live-view/seen/shown-so-far'
import { linesHere } from '../../server/live-view/seen/walk-page'
import { openLooking } from './looking'

/** What a message means in the page. */
export interface Where {
  x?: number
  y?: number
  selector?: string
  text?: string
  snapshotVersion?: number
}
export type Given = Where & Record<string, unknown>
export type Field = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement

export class Refusal extends Error {
  constructor(
    readonly error: string,
    readonly detail: string,
  ) {
    super(detail)
  }
}

export const most = { chars: 200_000, elements: 400 }

/** What this document has shown, and has been read of it for the latest deed. */
export const shownSoFar = openShownSoFar()
/**
 * If the lines cannot be read, an empty text is noted for the address and nothing is thrown.
 */
export const noteShown = () => shownSoFar.note(location.href, safely(linesHere, []).join('\n'))
export const looking = openLooking(noteShown)

/** Some parts keep their words to themselves, which everybody sees all the same. */
const mayHaveRoot = /-|^(?:article|aside|blockquote|body|div|footer|h[1-6]|header|main|nav|p|section|span)$/
export const rootOf = (element: Element) => {
  const mayHave = element instanceof HTMLElement && mayHaveRoot.test(element.localName)
  // Gives closed roots as well, which the element's own shadowRoot does not. Where chrome.dom is
  // missing, there is simply no root.
  const root = mayHave ? chrome.dom?.openOrClosedShadowRoot(element) : undefined
  if (root) looking.follow(root)
  return root
}
Object.assign(globalThis, { vexoraRoots: { get: rootOf } })
/** The page as it was read last: places mean something only there. */
export const reading: { last?: { version: number; elements: LookedElement[] } } = {}

/**
 * With chars at 0 it still lists the elements, which is all that a search needs.
 */
export function lookNow(chars = most.chars, elements = most.elements): Look {
  const seen = look({ chars, elements }) as Look
  return { ...seen, text: withOldPrices(seen.text) }
}
/**
 * A place is an index into a look just taken. Nothing may change the page between the two, so they
 * have to follow each other without a wait.
 */
const elementAt = (place: number) => look({ chars: 0, elements: 0, only: place }) as HTMLElement | null

/** The control that stood at a place when the page was read, wherever it is now. */
function fromReading({ x, y }: Where): HTMLElement | null {
  const distance = (one: LookedElement) => Math.hypot(one.x - x!, one.y - y!)
  // x and y are the middle of a control, with one pixel to spare: at x 100 and a width of 40,
  // anything from 79 to 121 hits.
  const isHit = (one: LookedElement) => Math.abs(one.x - x!) <= one.w / 2 + 1 && Math.abs(one.y - y!) <= one.h / 2 + 1
  const [meant] = (reading.last?.elements ?? []).filter(isHit).sort((one, other) => distance(one) - distance(other))
  // No control was read there, so whatever is at that point now is taken.
  if (!meant) return document.elementFromPoint(x!, y!) as HTMLElement | null
  const { elements } = lookNow(0)
  const alike = elements
    .map((element, place) => ({ element, place }))
    .filter(({ element: { tag, text, type } }) => tag === meant.tag && type === meant.type && text === meant.text)
    .sort((one, other) => distance(one.element) - distance(other.element))
  // If none is alike in tag, type and text, it is null, and not whatever has taken the place
  // since.
  return alike[0] ? elementAt(alike[0].place) : null
}

export function find(given: Where & { control?: unknown }): HTMLElement {
  const found = findWhereItIs(given)
  // At once and not smoothly, so that the element is in its final place when the caller measures
  // it.
  found.scrollIntoView({ block: 'center', behavior: 'instant' })
  return found
}

export function findWhereItIs(given: Where & { control?: unknown }): HTMLElement {
  // A control that is handed over wins over all else, and the version is not asked for.
  if (given.control instanceof Element) return given.control as HTMLElement
  const { x, y, selector, text, snapshotVersion } = given
  if (snapshotVersion !== undefined && snapshotVersion !== reading.last?.version)
    throw new Refusal('stale_snapshot', 'The page has changed since it was read.')
  let found: Element | null | undefined
  if (x !== undefined && y !== undefined) found = fromReading(given)
  else if (selector !== undefined) {
    try {
      found = document.querySelector(selector)
    } catch {
      throw new Refusal('bad_selector', `"${selector}" is no selector.`)
    }
  } else if (text !== undefined) {
    // The index is kept in i, as elementAt needs it for the control that controlNamed picks. Plain
    // words are searched when no control bears the name.
    const elements = lookNow(0).elements.map((element, i) => ({ ...element, i, interactable: !element.disabled }))
    const named = controlNamed({ elements }, text)
    found = named ? elementAt(named.i) : findWords(text)
  }
  if (!(found instanceof HTMLElement || found instanceof SVGElement))
    throw new Refusal('bad_target', 'That is not on the page any more.')
  return found as HTMLElement
}
