/** Something that lies over the page and has the keys to itself. */
interface Layer {
  element: HTMLElement
  close?: () => void
  back?: () => boolean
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
}

/** From the bottom up. */
const layers: Layer[] = []

/**
 * Gives the keys to an element that has just been shown: Tab stays inside, Escape closes it and nothing else.
 * The answer takes it off again and puts the focus back.
 */
export function raise(element: HTMLElement, { close, back, focus }: LayerOptions = {}): () => void {
  const layer: Layer = { element, close, back, focusBefore: document.activeElement }
  watch(layer)
  if (layers.length === 0) listen(true)
  layers.push(layer)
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

/** What has the keys now. */
export function topLayer(): HTMLElement | null {
  return layers.at(-1)?.element ?? null
}

function lower(layer: Layer): void {
  const place = layers.indexOf(layer)
  if (place < 0) return
  const wasTop = place === layers.length - 1
  layers.splice(place, 1)
  layer.watcher?.destroy()
  if (layers.length === 0) listen(false)
  if (!wasTop || !isLeftBehind(layer.element)) return
  if (layer.focusBefore instanceof HTMLElement && layer.focusBefore.isConnected) layer.focusBefore.focus()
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
    keepFocusIn(top.element, event)
  }
}

function keepFocusIn(element: HTMLElement, event: KeyboardEvent): void {
  const controls = controlsIn(element)
  const first = controls[0] ?? element
  const last = controls.at(-1) ?? element
  const current = document.activeElement
  const isInside = element.contains(current)
  let next: HTMLElement | null = null
  if (!isInside || controls.length === 0) next = first
  else if (event.shiftKey && (current === first || current === element)) next = last
  else if (!event.shiftKey && current === last) next = first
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
  return Array.from(element.querySelectorAll<HTMLElement>(control)).filter(
    (one) => one.tabIndex >= 0 && !one.closest('.hidden, [hidden]'),
  )
}
