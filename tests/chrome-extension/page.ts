import { controlNamed } from '#rules/pages/page-controls'
import type { Press } from '#rules/pages/press'
import { safely } from '#rules/text'
import { addedTo, longTextIn } from '../../server/live-view/act/add-to-text'
import { buttonOf, nameOf } from '../../server/live-view/act/sent-by-enter'
import { coverSecrets, keepSecrets } from '../../server/live-view/as-whom/keep-secrets'
import { openUnsaid } from '../../server/live-view/as-whom/unsaid'
import { drawnBeside, withSigns } from '../../server/live-view/gate/said-lines'
import {
  around,
  isGuide,
  isNoLink,
  isOutOfSight,
  isPictured,
  paintedNear,
  readOn,
} from '../../server/live-view/seen/around'
import { placeOf } from '../../server/live-view/seen/drawn-looks'
import { findWords } from '../../server/live-view/seen/find-words'
import { backToPlace, isOverPage, partAround } from '../../server/live-view/seen/part-around'
import { findPartsToSet, showPartToSet } from '../../server/live-view/seen/parts-to-set'
import { pushAside } from '../../server/live-view/seen/push-aside'
import { type Look, type LookedElement, look } from '../../server/live-view/seen/read-page'
import { openShownSoFar } from '../../server/live-view/seen/shown-so-far'
import { noteStep, type StepToNote, stepsOutOfSight } from '../../server/live-view/seen/steps-out-of-sight'
import { linesHere } from '../../server/live-view/seen/walk-page'
import { settableParts } from '../../server/live-view/seen/what-can-be-set'
import type { PartHere } from './as-it-stands'
import type { Elsewhere } from './elsewhere'
import { openLooking } from './looking'

/** Runs in the page, apart from its own scripts, and finds there what a message means. */
interface Where {
  x?: number
  y?: number
  selector?: string
  text?: string
  snapshotVersion?: number
}
type Given = Where & Record<string, unknown>
type Field = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement

class Refusal extends Error {
  constructor(
    readonly error: string,
    readonly detail: string,
  ) {
    super(detail)
  }
}

const most = { chars: 200_000, elements: 400, banners: 8, parts: 1000 }

/** Some parts keep their words to themselves, which everybody sees all the same. */
const mayHaveRoot = /-|^(?:article|aside|blockquote|body|div|footer|h[1-6]|header|main|nav|p|section|span)$/
const rootOf = (element: Element) => {
  const mayHave = element instanceof HTMLElement && mayHaveRoot.test(element.localName)
  const root = mayHave ? chrome.dom?.openOrClosedShadowRoot(element) : undefined
  if (root) looking.follow(root)
  return root
}
Object.assign(globalThis, { vexoraRoots: { get: rootOf } })
/** The page as it was read last: places mean something only there. */
let last: { version: number; elements: LookedElement[] } | null = null

const lookNow = (chars = most.chars, elements = most.elements) => look({ chars, elements }) as Look
const elementAt = (place: number) => look({ chars: 0, elements: 0, only: place }) as HTMLElement | null

/** The control that stood at a place when the page was read, wherever it is now. */
function fromReading({ x, y }: Where): HTMLElement | null {
  const distance = (one: LookedElement) => Math.hypot(one.x - x!, one.y - y!)
  const isHit = (one: LookedElement) => Math.abs(one.x - x!) <= one.w / 2 + 1 && Math.abs(one.y - y!) <= one.h / 2 + 1
  const [meant] = (last?.elements ?? []).filter(isHit).sort((one, other) => distance(one) - distance(other))
  if (!meant) return document.elementFromPoint(x!, y!) as HTMLElement | null
  const { elements } = lookNow(0)
  const alike = elements
    .map((element, place) => ({ element, place }))
    .filter(({ element: { tag, text, type } }) => tag === meant.tag && type === meant.type && text === meant.text)
    .sort((one, other) => distance(one.element) - distance(other.element))
  return alike[0] ? elementAt(alike[0].place) : null
}

function find(given: Where & { control?: unknown }): HTMLElement {
  const found = findWhereItIs(given)
  found.scrollIntoView({ block: 'center', behavior: 'instant' })
  return found
}

function findWhereItIs(given: Where & { control?: unknown }): HTMLElement {
  if (given.control instanceof Element) return given.control as HTMLElement
  const { x, y, selector, text, snapshotVersion } = given
  if (snapshotVersion !== undefined && snapshotVersion !== last?.version)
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
    const elements = lookNow(0).elements.map((element, i) => ({ ...element, i, interactable: !element.disabled }))
    const named = controlNamed({ elements }, text)
    found = named ? elementAt(named.i) : findWords(text)
  }
  if (!(found instanceof HTMLElement || found instanceof SVGElement))
    throw new Refusal('bad_target', 'That is not on the page any more.')
  return found as HTMLElement
}

function fieldIn(element: Element | null): Field | HTMLElement {
  const own = element?.matches(writable)
  const field = own
    ? element
    : ((element as HTMLLabelElement | null)?.control ?? element?.querySelector('input, textarea, select'))
  if (!field) throw new Refusal('not_fillable', 'Nothing can be written there.')
  // Passwords are the user's alone.
  if ((field as HTMLInputElement).type === 'password')
    throw new Refusal('password_refused', 'Passwords are typed by the user.')
  return field as Field
}

const writable = 'input, textarea, select, [contenteditable=""], [contenteditable=true]'

/** Anywhere else each letter may be a short cut. Many a page brings another field a moment after its own was reached. */
async function underKeys(wanted?: HTMLElement): Promise<Field | HTMLElement> {
  const before = focused()
  if (wanted && before !== wanted) before?.blur()
  wanted?.focus()
  for (const end = Date.now() + longestToKeys; ; await new Promise((goOn) => setTimeout(goOn, 50))) {
    const field = focused()
    if (field?.matches(writable)) return fieldIn(field)
    if (Date.now() > end) throw new Refusal('not_fillable', 'Nothing can be written there.')
  }
}
const longestToKeys = 2000

/** As if it had been typed: pages that keep the value themselves hear of it. */
function write(field: Field | HTMLElement, value: string): string {
  field.focus()
  if (!('value' in field)) {
    field.textContent = value
    field.dispatchEvent(new InputEvent('input', { bubbles: true, data: value, inputType: 'insertText' }))
    return field.textContent ?? ''
  }
  if (field instanceof HTMLSelectElement) {
    const wanted = value.trim().toLowerCase()
    const options = [...field.options]
    const option =
      options.find((one) => one.value === value || one.text.trim().toLowerCase() === wanted) ??
      options.find((one) => one.text.toLowerCase().includes(wanted))
    if (!option)
      throw new Refusal(
        'not_found',
        `There is only: ${options
          .map(({ text }) => text)
          .join(', ')
          .slice(0, 500)}`,
      )
    option.selected = true
  } else {
    const own = field instanceof HTMLTextAreaElement ? HTMLTextAreaElement : HTMLInputElement
    Object.getOwnPropertyDescriptor(own.prototype, 'value')!.set!.call(field, value)
  }
  field.dispatchEvent(new InputEvent('input', { bubbles: true, data: value, inputType: 'insertText' }))
  field.dispatchEvent(new Event('change', { bubbles: true }))
  return field.value
}

/** What stands there keeps its form. */
function add(field: Field | HTMLElement, text: string): string {
  if ('value' in field) return write(field, field.value + text)
  field.focus()
  getSelection()?.selectAllChildren(field)
  getSelection()?.collapseToEnd()
  document.execCommand('insertText', false, text)
  return field.textContent ?? ''
}

function mouse(element: Element, kinds: string[], more: MouseEventInit = {}): void {
  const box = element.getBoundingClientRect()
  const at = { clientX: box.x + box.width / 2, clientY: box.y + box.height / 2 }
  for (const kind of kinds) {
    const Kind = kind.startsWith('pointer') ? PointerEvent : MouseEvent
    element.dispatchEvent(new Kind(kind, { bubbles: true, cancelable: true, composed: true, ...at, ...more }))
  }
}

const hovering = ['pointerover', 'pointerenter', 'mouseover', 'mouseenter', 'mousemove']

/** No style hears of a mouse that only scripts move, and many a hint is there only by that. So each is written once more for what has this mark. */
const mark = 'data-vexora-mouse'
const underMouse = new CSSStyleSheet()
async function showUnderMouse(control: Element | null): Promise<void> {
  for (const one of document.querySelectorAll(`[${mark}]`)) one.removeAttribute(mark)
  for (let one = control; one; one = one.parentElement) one.setAttribute(mark, '')
  const sheets = control ? await Promise.all([...document.styleSheets].map(rulesOf)) : []
  const ofMouse = sheets
    .flatMap((rules) => [...rules].map(({ cssText }) => cssText))
    .filter((text) => text.includes(':hover'))
  underMouse.replaceSync(ofMouse.join('\n').replaceAll(':hover', `[${mark}]`))
  document.adoptedStyleSheets = [...document.adoptedStyleSheets.filter((one) => one !== underMouse), underMouse]
}

async function rulesOf(sheet: CSSStyleSheet): Promise<Iterable<CSSRule>> {
  const own = safely(() => sheet.cssRules, null)
  if (own || !sheet.href) return own ?? []
  const read = new CSSStyleSheet()
  read.replaceSync((await elsewhere(sheet.href)).text)
  return read.cssRules
}

/** What the page has from another site no script may read there. The extension asks for it anew, as nobody. */
const fromElsewhere = new Map<string, Promise<Elsewhere>>()
function elsewhere(url: string, isPicture = false): Promise<Elsewhere> {
  const nothing = { text: '', dataUrl: '' }
  const ask = async () => {
    const told = (await chrome.runtime.sendMessage({ type: 'vexora-elsewhere', url, isPicture })) as Elsewhere | null
    // It may come only once somebody has read what asks for it.
    if (!told) fromElsewhere.delete(url)
    return told ?? nothing
  }
  const found = fromElsewhere.get(url) ?? ask().catch(() => nothing)
  fromElsewhere.set(url, found)
  return found
}

function press(element: HTMLElement): void {
  mouse(element, ['pointerover', 'mouseover', 'pointerdown', 'mousedown'])
  if (element.matches('input, textarea, select, a, button, [tabindex], [contenteditable]')) element.focus()
  mouse(element, ['pointerup', 'mouseup'])
  // A new window would be stopped as one that nobody has asked for.
  const link = element.closest<HTMLAnchorElement>('a[target][href^="http"]')
  if (link) link.target = '_self'
  if (typeof element.click === 'function') element.click()
  else mouse(element, ['click'])
}

function submit(form: HTMLFormElement | null | undefined): void {
  if (!form) throw new Refusal('bad_target', 'There is no form to send.')
  form.requestSubmit()
}

const moved = (verified = true) => ({ url: location.href, verified })
const text = (value: unknown) => (typeof value === 'string' ? value : '')

function key(given: Given): object {
  const name = text(given.key)
  const isTarget = given.x !== undefined || given.selector !== undefined || given.text !== undefined
  const element = isTarget ? find(given) : (focused() ?? document.body)
  if (isTarget) element.focus()
  if (/^(?:\S|Backspace|Delete)$/.test(name) && !given.modifiers && !element.matches(writable))
    throw new Refusal('not_fillable', 'Nothing can be written there.')
  const { ctrl, control, shift, alt, meta } = (given.modifiers ?? {}) as Record<string, boolean>
  const event = {
    key: name,
    bubbles: true,
    cancelable: true,
    composed: true,
    ctrlKey: ctrl ?? control,
    shiftKey: shift,
    altKey: alt,
    metaKey: meta,
  }
  const goesOn = element.dispatchEvent(new KeyboardEvent('keydown', event))
  const field = element as HTMLInputElement
  // What Chrome does by itself for keys of the user alone.
  if (goesOn && name === 'Enter') {
    const button = buttonOf(element, true) ?? (element.matches('a[href], button, summary') ? element : null)
    if (button) button.click()
    else if (element.matches('input') && field.form) submit(field.form)
    else if (element.matches('textarea')) write(field, `${field.value}\n`)
  } else if (goesOn && name === 'Backspace' && element.matches('input, textarea')) {
    write(fieldIn(element), field.value.slice(0, -1))
  } else if (goesOn && name.length === 1 && !event.ctrlKey && !event.metaKey && element.matches('input, textarea')) {
    write(fieldIn(element), field.value + name)
  } else if (goesOn && /^(?:Page|Arrow)(?:Down|Up)$/.test(name)) {
    scrollBy(0, (name.endsWith('Down') ? 1 : -1) * (name.startsWith('Page') ? innerHeight * 0.9 : 60))
  }
  element.dispatchEvent(new KeyboardEvent('keyup', event))
  return moved()
}

function fileOf({ name, type, base64 }: Given): DataTransfer {
  const bytes = Uint8Array.from(atob(text(base64)), (sign) => sign.charCodeAt(0))
  const carried = new DataTransfer()
  carried.items.add(new File([bytes], text(name), { type: text(type) }))
  return carried
}

/** What this document has shown, and has been read of it for the latest deed. */
const shownSoFar = openShownSoFar()
const noteShown = () => shownSoFar.note(location.href, safely(linesHere, []).join('\n'))
let readUpTo = 0

const looking = openLooking(noteShown)

/** What is done once somebody has read what comes of it. */
let aimed: { deed: string; given: Given; control: HTMLElement | null } | null = null

/** When the user has clicked or typed here last. What is done for Vexora comes from scripts, and never counts. */
let userAt = 0

const deeds: Record<string, (given: Given) => object | Promise<object>> = {
  async readText({ maxChars, maxElements, includeText, includeFrames }) {
    const chars = Math.min(Number(maxChars ?? 20_000), most.chars)
    const {
      title,
      text,
      chars: textChars,
      headings,
      walls,
      elements,
      total,
    } = lookNow(chars, Number(maxElements ?? most.elements))
    last = { version: Date.now() + Math.random(), elements }
    noteShown()
    // Nobody has read yet what comes up from now on, be it on the way to a control.
    readUpTo = shownSoFar.upTo()
    return {
      ...{
        url: location.href,
        title,
        text: includeText === false ? '' : text,
        textChars,
        textTruncated: textChars > chars,
      },
      ...{ headings, walls, elements, totalElements: total, elementsTruncated: total > elements.length },
      shown: shownSoFar.since(0).pages,
      links: elements.filter(({ href }) => href).map(({ text, href }) => ({ text, href })),
      ...(includeFrames === true && { images: await bannersHere() }),
      ...{ viewport: { w: innerWidth, h: innerHeight }, snapshotVersion: last.version, userAt },
    }
  },
  state: () => ({
    ...{ url: location.href, readyState: document.readyState, scroll: { x: scrollX, y: scrollY } },
    focused: document.activeElement?.localName ?? '',
    formDirty: [...document.querySelectorAll<HTMLInputElement>('input, textarea')].some(
      (one) => one.value !== one.defaultValue,
    ),
    media: [...document.querySelectorAll('video, audio')].map((one) => ({
      playing: !(one as HTMLMediaElement).paused,
    })),
    ...(last && { snapshotVersion: last.version }),
  }),
  findInPage({ query, matchIndex }) {
    const words = text(query).toLowerCase()
    const lines = lookNow()
      .text.split('\n')
      .filter((line) => words && line.toLowerCase().includes(words))
    const place = Math.max(0, Math.min(Number(matchIndex ?? 0), lines.length - 1))
    return { matches: lines.length, matchIndex: place, context: lines[place]?.slice(0, 300) ?? '', url: location.href }
  },
  /** Another step begins. */
  describe(given) {
    aimed = null
    return describe(given)
  },
  /** Of what is asked about. */
  partAround({ back }): PartHere {
    const control = aimed?.control?.isConnected ? aimed.control : null
    const part = partAround(control, back === undefined ? null : Number(back))
    const { x = 0, y = 0, width: w = 0, height: h = 0 } = control?.getBoundingClientRect() ?? {}
    return {
      ...part,
      isOver: isOverPage(control),
      wide: innerWidth,
      high: innerHeight,
      ...(control && { pressed: { x, y, w, h } }),
    }
  },
  pushAside: ({ place, from, to, at }) => ({
    aside: pushAside(aimed?.control, [Number(place), Number(from), Number(to), typeof at === 'number' ? at : null]),
  }),
  findPartsToSet: ({ between }) => ({
    places: findPartsToSet(between as Parameters<typeof findPartsToSet>[0], settableParts),
  }),
  showPartToSet: ({ place, head }) => ({ part: showPartToSet({ place: Number(place), head: Number(head) }) }),
  noteStep: ({ step }) => noteStep(step as StepToNote, settableParts),
  stepsOutOfSight: () => stepsOutOfSight(null, settableParts),
  backToPlace: () => ({ isBack: backToPlace() === null }),
  coverSecrets: ({ isCovered }) => ({ isShown: coverSecrets(isCovered === true) }),
  /** With the control that is meant, whatever has moved until it is done. */
  aim({ deed, ...given }) {
    aimed = { deed: text(deed), given, control: aimedBy({ deed, ...given }) && find(given) }
    return moved()
  },
  /** Some say what a press does only once the mouse rests there. */
  async reach() {
    const control = aimed?.deed === 'click' ? aimed.control : null
    if (control) mouse(control, hovering)
    await showUnderMouse(control)
    const since = shownSoFar.linesSince(readUpTo)
    readUpTo = shownSoFar.upTo()
    return { ...moved(control !== null), since }
  },
  doAimed() {
    const { deed = '', given = {}, control = null } = aimed ?? {}
    if (control && !control.isConnected) throw new Refusal('bad_target', 'That is not on the page any more.')
    return deeds[deed]!({ ...given, ...(control && { control }) })
  },
  click(given) {
    press(find(given))
    return moved()
  },
  hover(given) {
    mouse(find(given), hovering)
    return moved()
  },
  doubleClick(given) {
    const element = find(given)
    press(element)
    press(element)
    mouse(element, ['dblclick'], { detail: 2 })
    return moved()
  },
  rightClick(given) {
    mouse(find(given), ['pointerdown', 'mousedown', 'pointerup', 'mouseup', 'contextmenu'], { button: 2 })
    return moved()
  },
  async type(given) {
    const { text: words, ...where } = given
    const isPlaced = given.control || where.x !== undefined || where.selector !== undefined
    const field = await underKeys(isPlaced ? fieldIn(find(where)) : undefined)
    const isAdding = given.clearFirst === true && given.replaces !== true
    const added = isAdding ? addedTo(longTextIn(field), text(words)) : null
    if (added !== null) return { ...moved(), value: add(field, added) }
    const before =
      given.clearFirst || field instanceof HTMLSelectElement
        ? ''
        : 'value' in field
          ? field.value
          : (field.textContent ?? '')
    const value = write(field, before + text(words))
    return { ...moved(value.includes(text(words))), value }
  },
  fill(given) {
    const value = write(fieldIn(find(given)), text(given.value))
    return { ...moved(), value }
  },
  leap({ steps }) {
    history.go(Number(steps))
    return moved()
  },
  submit(given) {
    const isPlaced = given.x !== undefined || given.selector !== undefined || given.text !== undefined
    submit(isPlaced ? find(given).closest('form') : document.forms.length === 1 ? document.forms[0] : null)
    return { url: location.href }
  },
  scroll({ x, y, top, selector, dy, dx }) {
    if (selector !== undefined) {
      const element = document.querySelector(text(selector))
      if (!element) throw new Refusal('scroll_target_missing', 'That part of the page is not there.')
      element.scrollIntoView({ behavior: 'instant' })
    } else if (dy !== undefined || dx !== undefined)
      scrollBy({ top: Number(dy ?? 0), left: Number(dx ?? 0), behavior: 'instant' })
    else scrollTo({ top: Number(top ?? y ?? scrollY), left: Number(x ?? scrollX), behavior: 'instant' })
    return { ...moved(), scrollY }
  },
  drag(given) {
    const from = find(given)
    const to = document.elementFromPoint(Number(given.toX), Number(given.toY)) ?? document.body
    const at = { clientX: Number(given.toX), clientY: Number(given.toY) }
    mouse(from, ['pointerdown', 'mousedown'])
    mouse(to, ['pointermove', 'mousemove', 'pointerup', 'mouseup'], at)
    const dataTransfer = new DataTransfer()
    from.dispatchEvent(new DragEvent('dragstart', { bubbles: true, dataTransfer }))
    for (const kind of ['dragenter', 'dragover', 'drop'])
      to.dispatchEvent(new DragEvent(kind, { bubbles: true, cancelable: true, dataTransfer, ...at }))
    from.dispatchEvent(new DragEvent('dragend', { bubbles: true, dataTransfer }))
    return moved()
  },
  dropFile(given) {
    const element = find(given)
    const carried = fileOf(given)
    const field = element.matches('input[type=file]') ? element : element.querySelector('input[type=file]')
    if (field) {
      ;(field as HTMLInputElement).files = carried.files
      field.dispatchEvent(new Event('input', { bubbles: true }))
      field.dispatchEvent(new Event('change', { bubbles: true }))
    } else
      for (const kind of ['dragenter', 'dragover', 'drop'])
        element.dispatchEvent(new DragEvent(kind, { bubbles: true, cancelable: true, dataTransfer: carried }))
    return {}
  },
  selectOption(given) {
    write(fieldIn(find(given)), text(given.option))
    return moved()
  },
  toggle(given) {
    const box = fieldIn(find(given)) as HTMLInputElement
    const wanted = given.checked ?? !box.checked
    if (box.checked !== wanted) press(box)
    return moved(box.checked === wanted)
  },
  key,
  /** Asked again and again by the one who waits. */
  waitFor({ selector, text: words }) {
    const isThere =
      selector !== undefined ? document.querySelector(text(selector)) : lookNow().text.includes(text(words))
    return { found: Boolean(isThere), url: location.href }
  },
  network: ({ since, limit }) => ({
    entries: performance
      .getEntriesByType('resource')
      .map(({ name, startTime, duration }) => ({ url: name, at: performance.timeOrigin + startTime, duration }))
      .filter(({ at }) => at > Number(since ?? 0))
      .slice(-Number(limit ?? 100)),
    url: location.href,
  }),
}

export type Seen = Pick<Press, 'around' | 'page'> &
  Partial<
    Pick<
      Press,
      | 'label'
      | 'isGuide'
      | 'isNoLink'
      | 'isOnNothing'
      | 'painted'
      | 'shown'
      | 'place'
      | 'isPictured'
      | 'isFurtherOn'
      | 'form'
    >
  >

/** What stands around a control, for whoever judges what a press there sends. */
function describe(given: Given): Seen {
  const isPlaced = given.x !== undefined || given.selector !== undefined || given.text !== undefined
  // The page may take reading on for a deed, so that waits until its gate is shut.
  const aimed = isPlaced ? findWhereItIs(given) : given.isKey ? focused() : null
  const button = given.isEnter && aimed ? buttonOf(aimed, false) : null
  const control = button?.checkVisibility() ? button : aimed
  const { text: said, headings, elements } = lookNow()
  const isPressed = (isPlaced && !given.isTyping) || button !== null
  const near = control ? paintedNear(control) : ''
  const place = control ? placeOf(control) : undefined
  const shown = linesHere(place).join('\n')
  const text = withSigns(said, shown)
  const painted = drawnBeside(text, shown)
  const label = button ? labelOf(button) || nameOf(button) : given.isKey && control ? labelOf(control) : ''
  const box = control?.getBoundingClientRect()
  const isIt = ({ x, y }: LookedElement) =>
    box !== undefined && Math.hypot(x - box.x - box.width / 2, y - box.y - box.height / 2) < 2
  const form = isPressed ? elements.find(isIt)?.form : ''
  return {
    ...{
      around: isPressed ? around(control!) : '',
      page: { url: location.href, title: document.title, text, painted, headings, elements },
    },
    ...(isPressed && { isGuide: isGuide(control!) }),
    ...(given.isKey === true && !control && { isOnNothing: true }),
    ...(label && { label }),
    ...(form && { form }),
    ...(near && { painted: near }),
    ...{ shown, ...(place && { place }) },
    ...(control && isNoLink(control) && { isNoLink: true }),
    ...(control && isPictured(control) && { isPictured: true }),
    ...(control && isOutOfSight(control) && { isFurtherOn: true }),
  }
}

/** “Reading on subscribes” may stand in a picture alone, far from any button. */
async function bannersHere(): Promise<string[]> {
  const isBanner = (width: number, height: number) => width > 300 && width > 2 * height && height > 20
  const inSight = [...document.images].filter(
    (one) => isBanner(one.naturalWidth, one.naturalHeight) && one.checkVisibility(),
  )
  const parts = [...document.querySelectorAll(mayBePainted)].slice(0, most.parts)
  const painted = parts.flatMap((one) => {
    const { width, height } = one.getBoundingClientRect()
    const [, url] = isBanner(width, height) ? (/url\("(.+?)"\)/.exec(getComputedStyle(one).backgroundImage) ?? []) : []
    return url && one.checkVisibility() ? [url] : []
  })
  const all = [...inSight.map((one) => pictureOf(one.currentSrc, one)), ...painted.map((url) => pictureOf(url))]
  return (await Promise.all(all.slice(0, most.banners))).filter(Boolean)
}
const mayBePainted = 'a, article, aside, body, div, figure, footer, header, main, p, section'

/** By their addresses: each is drawn once. */
const pictures = new Map<string, Promise<string>>()

function pictureOf(url: string, image?: HTMLImageElement): Promise<string> {
  const drawn = () =>
    drawnFrom(url, image).catch(() => {
      pictures.delete(url)
      return ''
    })
  const found = pictures.get(url) ?? drawn()
  pictures.set(url, found)
  return found
}

/** As it is there already, where Chrome gives that. */
async function drawnFrom(url: string, image?: HTMLImageElement): Promise<string> {
  const own = image && safely(() => draw(image), '')
  if (own) return own
  const copy = new Image()
  copy.src = url.startsWith('data:') ? url : (await elsewhere(url, true)).dataUrl
  await copy.decode()
  return draw(copy)
}

function draw(image: HTMLImageElement): string {
  const canvas = document.createElement('canvas')
  canvas.width = Math.min(image.naturalWidth, 1000)
  canvas.height = (image.naturalHeight * canvas.width) / image.naturalWidth
  const drawing = canvas.getContext('2d')!
  // Letters on nothing would be read on black.
  drawing.fillStyle = '#fff'
  drawing.fillRect(0, 0, canvas.width, canvas.height)
  drawing.drawImage(image, 0, 0, canvas.width, canvas.height)
  return canvas.toDataURL('image/jpeg', 0.8)
}

/** Null for what is done to the page as a whole, or to the field that has the keys. */
function aimedBy({ deed, ...given }: Given): HTMLElement | null {
  const isPlaced =
    given.x !== undefined || given.selector !== undefined || (deed === 'click' && given.text !== undefined)
  return isPlaced && deed !== 'scroll' ? findWhereItIs(given) : null
}

/** Also in a part that the page keeps to itself. */
function focused(): HTMLElement | null {
  let element = document.activeElement
  for (let inner = element; inner; inner = rootOf(inner)?.activeElement ?? null) element = inner
  return element === document.body ? null : (element as HTMLElement | null)
}

/** What stands on the button or link that has the keys. */
const labelOf = (element: HTMLElement): string =>
  // biome-ignore lint/performance/useDomNodeTextContent: what is hidden in a control is no part of its label.
  (element.closest<HTMLElement>('a, button, [role=button], summary')?.innerText ?? '')
    .replace(/\s+/g, ' ')
    .trim()
    .slice(0, 200)

export type PageDeeds = { [name: string]: (given: object) => Promise<object> }

/** What the user types into a field for passwords, wherever it turns up afterwards. */
const unsaid = openUnsaid()

const guarded = (deed: (given: Given) => object) => async (given: object) => {
  looking.goOn()
  try {
    return { ok: true, ...unsaid.strike(await deed(given as Given)) }
  } catch (problem) {
    const { error = 'action_failed', detail = String(problem) } = problem as Partial<Refusal>
    return { ok: false, error, detail }
  }
}

// A second time it would forget what was read.
const page = globalThis as {
  vexoraDeeds?: PageDeeds
  vexoraLookAway?: typeof looking.end
  vexoraSecret?: typeof unsaid.follow
}
if (!page.vexoraDeeds) {
  page.vexoraSecret = unsaid.follow
  keepSecrets('vexoraSecret')
  page.vexoraDeeds = {
    ...Object.fromEntries(Object.entries(deeds).map(([name, deed]) => [name, guarded(deed)])),
    async aim(given) {
      const control = safely(() => aimedBy(given as Given), null)
      // A busy computer may get only a part of the way each time.
      for (let left = 3; control && isOutOfSight(control) && left > 0; left -= 1)
        shownSoFar.notePassing(location.href, (await readOn(control)).passed)
      return guarded(deeds.aim!)({ ...given, ...(control && { control }) })
    },
  }
  const note = ({ isTrusted }: Event) => {
    if (isTrusted) userAt = Date.now()
  }
  addEventListener('pointerdown', note, { capture: true })
  // Keys that lead to another tab leave this one alone.
  const noteKey = (event: KeyboardEvent) => {
    if (!event.ctrlKey && !event.metaKey && !event.altKey && event.key !== 'Shift') note(event)
  }
  addEventListener('keydown', noteKey, { capture: true })
  page.vexoraLookAway = looking.end
  looking.goOn()
  noteShown()
  // The next page knows nothing of it, and may be of another site.
  addEventListener('pagehide', () => {
    const { pages } = shownSoFar.since(0)
    void safely(() => chrome.runtime.sendMessage({ type: 'vexora-shown', pages, userAt }), undefined)
  })
}
