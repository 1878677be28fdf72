import { repaint } from '#core/shows'
import { whenShown } from '#kit/page'

/** Something that lies over the page and has the keys to itself. */
interface Layer {
  element: HTMLElement
  close?: () => void
  back?: () => boolean
  beside: readonly HTMLElement[]
  hidesPage: boolean
  focusBefore: Element | null
  /** Browsers on phones tell it of their Back. */
  watcher?: CloseWatcher
}

interface LayerOptions {
  /** What Escape and Back do. Without it they do nothing, and still reach nothing below. */
  close?: (() => void) | undefined
  /** What they do first: close something within it. False when nothing was open there. */
  back?: (() => boolean) | undefined
  /** Where the focus goes; otherwise to the first control, else to the element itself. */
  focus?: HTMLElement | null | undefined
  /** What stays in view and in use beside it: Tab leads there too. */
  beside?: readonly HTMLElement[]
  /** Nothing of the page is to be seen meanwhile, so what takes long to paint there may wait. */
  hidesPage?: boolean
}

/** From the bottom up. */
const layers: Layer[] = []

/**
 * Gives the keys to an element that has just been shown: Tab stays inside, Escape closes it and nothing else.
 * The answer takes it off again and puts the focus back.
 */
export function raise(
  element: HTMLElement,
  { close, back, focus, beside = [], hidesPage = false }: LayerOptions = {},
): () => void {
  const layer: Layer = { element, close, back, beside, hidesPage, focusBefore: document.activeElement }
  watch(layer)
  if (layers.length === 0) listen(true)
  layers.push(layer)
  // The browser styles anew all that is covered, which takes as long as to open the layer itself.
  if (covered.length > 0) coverPage()
  else void whenShown().then(coverPage)
  ;(focus ?? controlsIn(element)[0] ?? element).focus()
  return () => lower(layer)
}

function watch(layer: Layer): void {
  if (!layer.close || typeof CloseWatcher === 'undefined') return
  layer.watcher = new CloseWatcher()
  // Each hears of one Back.
  layer.watcher.onclose = () => goBack(layer) && watch(layer)
}

/** True when only something within it was closed. */
function goBack({ back, close }: Layer): boolean {
  if (back?.()) return true
  close?.()
  return false
}

/** Whether something lies over the page. */
export function hasLayer(): boolean {
  return layers.length > 0
}

/** Whether that leaves nothing of it in view. When it has gone, all that is shown is painted. */
export function isPageHidden(): boolean {
  return layers.some(({ hidesPage }) => hidesPage)
}

/** For Back: true when something lay over the page, which then has been closed. */
export function closeTopLayer(): boolean {
  const top = layers.at(-1)
  if (top) goBack(top)
  return Boolean(top)
}

/** Before another part of the app is shown. A question that stands there is answered as by Escape. */
export function closeLayers(): void {
  for (const { close } of layers.toReversed()) close?.()
}

/** The dialog, sheet or screen that lies on top. A menu is none: what it belongs to is still in use. */
export function topDialog(): HTMLElement | null {
  return layers.findLast(({ element }) => element.getAttribute('role') !== 'menu')?.element ?? null
}

/** What has the keys now. */
export function topLayer(): HTMLElement | null {
  return layers.at(-1)?.element ?? null
}

function lower(layer: Layer): void {
  const place = layers.indexOf(layer)
  if (place < 0) return
  const wasTop = place === layers.length - 1
  layers.splice(place, 1)
  coverPage()
  layer.watcher?.destroy()
  if (layer.hidesPage) repaint()
  if (layers.length === 0) listen(false)
  if (!wasTop || !isLeftBehind(layer.element)) return
  if (layer.focusBefore instanceof HTMLElement && layer.focusBefore.isConnected) layer.focusBefore.focus()
}

const covered: HTMLElement[] = []

/**
 * What lies below isn't read out either. Notices and questions stand outside of the app's frame and come over everything; what a menu
 * belongs to is still in use.
 */
function coverPage(): void {
  for (const one of covered.splice(0)) one.inert = false
  const top = layers.findLastIndex(({ element }) => element.getAttribute('role') !== 'menu')
  const app = document.getElementById('app')
  if (top >= 0 && app) cover(app, [...layers[top]!.beside, ...layers.slice(top).map(({ element }) => element)])
}

function cover(parent: Element, used: readonly HTMLElement[]): void {
  for (const child of parent.children) {
    // The page keeps its main part and its name, by which one finds the way.
    if (!(child instanceof HTMLElement) || child.inert || used.includes(child) || child.tagName === 'H1') continue
    if (child.tagName === 'MAIN' || used.some((one) => child.contains(one))) cover(child, used)
    else {
      child.inert = true
      covered.push(child)
    }
  }
}

/** On the window and on the way down, so that they come before every other listener of the page. */
const listeners = { keydown: onKey, pointerdown: notePress, click: dropStrayClick } as const

function listen(on: boolean): void {
  for (const [type, listener] of Object.entries(listeners)) {
    if (on) window.addEventListener(type, listener as EventListener, true)
    else window.removeEventListener(type, listener as EventListener, true)
  }
}

let pressed: EventTarget | null = null

function notePress({ target }: Event): void {
  pressed = target
}

/** A text that is selected in a dialog may be let go of beside it, which is no press there. */
function dropStrayClick(event: Event): void {
  const { target } = event
  if (pressed && pressed !== target && (target as Element).matches?.('.backdrop')) event.stopPropagation()
  pressed = null
}

/** Whoever closes a layer may have given the focus to something else already. */
function isLeftBehind(element: HTMLElement): boolean {
  const { activeElement, body } = document
  return !activeElement || activeElement === body || element.contains(activeElement)
}

function onKey(event: KeyboardEvent): void {
  const top = layers.at(-1)!
  if (event.key === 'Escape' && !event.isComposing) {
    event.preventDefault()
    event.stopImmediatePropagation()
    goBack(top)
  } else if (event.key === 'Tab') {
    event.stopImmediatePropagation()
    keepFocusIn(top, event)
  }
}

function keepFocusIn({ element, beside }: Layer, event: KeyboardEvent): void {
  const current = document.activeElement
  const parts = [element, ...beside].filter((part) => controlsIn(part).length > 0)
  const place = parts.findIndex((part) => part.contains(current))
  const controlsAt = (at: number) => controlsIn(parts.at(at % parts.length) ?? element)
  const controls = controlsAt(Math.max(0, place))
  let next: HTMLElement | undefined
  if (place < 0) next = controls[0] ?? element
  else if (event.shiftKey && (current === controls[0] || current === element)) next = controlsAt(place - 1).at(-1)
  else if (!event.shiftKey && current === controls.at(-1)) next = controlsAt(place + 1)[0]
  if (!next) return
  event.preventDefault()
  next.focus()
}

const control = [
  'button:not(:disabled)',
  'a[href]',
  'input:not(:disabled)',
  'select:not(:disabled)',
  'textarea:not(:disabled)',
  '[tabindex]:not([tabindex="-1"])',
].join()

/** Those that Tab leads to. */
function controlsIn(element: HTMLElement): HTMLElement[] {
  // The page around it is “hidden” for a second more, while the first picture fades.
  const isHidden = (one: HTMLElement) => element.contains(one.closest('.hidden, [hidden]'))
  return Array.from(element.querySelectorAll<HTMLElement>(control)).filter(
    (one) => one.tabIndex >= 0 && !isHidden(one) && one.checkVisibility?.({ visibilityProperty: true }) !== false,
  )
}
