/*
 * Draws the widget of an assistant's message and keeps it in step with the stored state. The
 * markup comes first; once the row stands, the sandboxed frame of an HTML widget gets its page,
 * and one listener on the window answers what such frames post: that they are ready, a new state
 * or a height. Ticks in a list go straight from the press into the same `state.widgets104.states`.
 * What is remembered per frame is held weakly, while heights are kept by widget id and so outlive
 * a row.
 */
import { addPieces, addPresses, whenRowStands } from '#chats/messages/row-parts'
import { guard } from '#core/guard'
import { isRecord } from '#core/readers'
import { state } from '#core/state'
import { save, whenTakenOver } from '#core/storage'
import { html, type Markup, paint } from '#kit/markup'
import { fmt } from '#render/markdown'
import { senderOf, showInFrame } from '#render/sealed-frame'
import { buildSrcdoc104 } from '#render/widget-page'
import {
  fallback104,
  getWidgetState104,
  isTicked,
  setWidgetState104,
  toggleListItem104,
  type Widget,
  type WidgetItem,
} from '#render/widget-record'

addPieces({ widget: ({ role, widget104 }) => role === 'assistant' && renderWidget104(widget104) })

addPresses({
  'data-w104-toggle': ({ value, element, chat }) => {
    toggleListItem104(state.widgets104.states, element.dataset.widgetId ?? '', value)
    save(chat)
  },
})

// Only the "html" kind draws such a frame, so rows with other widgets pass through untouched.
whenRowStands((row, { widget104: widget }) => {
  const frame = row.querySelector<HTMLIFrameElement>('.widget-frame104')
  if (frame && widget) showWidget(frame, widget)
})

/**
 * State and messages are looked up by the id, so without one nothing is drawn. Where `drawn` gives
 * something falsy, as for a letter without a body or a list without items, the fallback stands
 * instead.
 */
export function renderWidget104(widget?: Widget | null): Markup | null {
  if (!widget?.id || !widget.kind) return null
  return drawn(widget) || fallback(widget)
}

function fallback(widget: Widget): Markup {
  return html`<p class="card-note widget-fallback104" dir="auto">${fallback104(widget)}</p>`
}

function drawn(widget: Widget): Markup | '' | false | undefined {
  const { kind, id, title, body, signoff } = widget
  const items = Array.isArray(widget.items) ? widget.items : []
  switch (kind) {
    case 'html':
      // Without "allow-same-origin" the page within gets an origin of its own and can't reach this
      // document, so the two talk by messages. The frame is still empty here; `showWidget` fills
      // it.
      return html`<div class="widget104"><iframe class="widget-frame104" sandbox="allow-scripts" title="${fallback104(widget)}" data-widget-id="${id}"></iframe></div>`
    case 'letter':
      return (
        body?.trim() &&
        card('letter', title || 'Letter', [
          html`<div class="reading" dir="auto">${fmt(body, { knownLinks: [] })}</div>`,
          signoff ? html`<p dir="auto">${signoff}</p>` : html``,
        ])
      )
    case 'list':
      return (
        items.length > 0 &&
        card(
          'ticks',
          title || 'List',
          items.map((item) => tick(id, item)),
        )
      )
    case 'agenda':
      return (
        items.length > 0 &&
        card('agenda', title || 'List', [
          html`<dl>${items.map(({ at, text }) => html`<div><dt>${at}</dt><dd dir="auto">${text}</dd></div>`)}</dl>`,
        ])
      )
  }
}

function card(name: string, title: string, content: Markup[]): Markup {
  return html`<section class="card ${name}" aria-label="${title}"><p class="card-title" dir="auto">${title}</p>${content}</section>`
}

function tick(widget: string, { id, text }: WidgetItem): Markup {
  // Read from the store at each drawing; the item's own `done` plays no part.
  const isDone = isTicked(state.widgets104.states, widget, id)
  return html`<button type="button" role="checkbox" aria-checked="${String(isDone)}" class="tick104${isDone && ' done'}" data-w104-toggle="${id}" data-widget-id="${widget}"><span aria-hidden="true">${isDone ? '✓' : '○'}</span> <span dir="auto">${text}</span></button>`
}

/**
 * Lets a frame found in the document lead back to its widget when the theme changes.
 */
const shown = new WeakMap<HTMLIFrameElement, Widget>()
/** So that nothing moves when a row is made anew and its frame is still empty. */
const heights = new Map<string, number>()

function showWidget(frame: HTMLIFrameElement, widget: Widget): void {
  // Must come before the page is put into the frame, or its "ready" could go unheard.
  listen()
  shown.set(frame, widget)
  setHeight(frame, heights.get(widget.id))
  // An empty theme is the dark one.
  const look = document.documentElement.dataset.theme || 'dark'
  showInFrame(frame, buildSrcdoc104(widget, look), {
    otherwise: () => paint(frame.parentElement!, fallback(widget)),
  })
}

/** A frame sees nothing of the look around it. */
function wearNewLook(): void {
  // The theme is built into each page, so a new one means building and showing the page again.
  for (const frame of document.querySelectorAll<HTMLIFrameElement>('.widget-frame104')) {
    const widget = shown.get(frame)
    if (widget) showWidget(frame, widget)
  }
}

/**
 * Without a known height the frame keeps the one it has.
 */
function setHeight(frame: HTMLIFrameElement, height: number | undefined): void {
  if (height) frame.style.height = `${height}px`
}

declare global {
  interface Window {
    __widgetBridge104?: true
  }
}

function listen(): void {
  // Called at each showing, but the listeners may be added just once.
  if (window.__widgetBridge104) return
  window.__widgetBridge104 = true
  whenTakenOver((changed) => changed.has('widgets104') && tellNews())
  // Giving an `attributeFilter` turns on the watching of attributes by itself.
  new MutationObserver(wearNewLook).observe(document.documentElement, { attributeFilter: ['data-theme'] })
  window.addEventListener('message', (event: MessageEvent<unknown>) => {
    const { data } = event
    if (!isRecord(data) || !data.widget104 || typeof data.id !== 'string') return
    const frame = senderOf(event)
    // A widget may speak only for the id on its own frame. This also stops messages without a
    // known frame, as undefined never equals the string in `data.id`.
    if (frame?.dataset.widgetId !== data.id) return
    guard('Hearing a widget', () => answer(frame, data.id as string, data), undefined)
  })
}

/** What each widget knows of its state, as text. */
const known = new WeakMap<HTMLIFrameElement, string>()

function tellState(frame: HTMLIFrameElement, id: string): void {
  const now = getWidgetState104(state.widgets104.states, id)
  known.set(frame, JSON.stringify(now))
  // The sandboxed page has an opaque origin, which can't be named as a target, hence the star.
  frame.contentWindow?.postMessage({ widget104: true, id, type: 'state', state: now }, '*')
}

/** Another tab has gone on with a widget, or a page that was just left: only those hear of it that show something else. */
function tellNews(): void {
  for (const frame of document.querySelectorAll<HTMLIFrameElement>('.widget-frame104')) {
    const { widgetId: id = '' } = frame.dataset
    const former = known.get(frame)
    // A frame without an entry in `known` has neither asked for its state nor sent one yet; it
    // gets the current one when it says "ready". An empty state is noted as "{}", which still
    // counts as an entry.
    if (former && former !== JSON.stringify(getWidgetState104(state.widgets104.states, id))) tellState(frame, id)
  }
}

/** What a widget says may be anything. */
function answer(frame: HTMLIFrameElement, id: string, { type, state: next, h }: Record<string, unknown>): void {
  const { states } = state.widgets104
  if (type === 'ready') {
    tellState(frame, id)
  } else if (type === 'state' && next) {
    if (setWidgetState104(states, id, next).error) return
    // Notes the state as stored, after filtering, because `tellNews` compares with that. With the
    // raw one, a dropped value would look like news from elsewhere.
    known.set(frame, JSON.stringify(getWidgetState104(states, id)))
    saveInTurn()
  } else if (type === 'height' && typeof h === 'number') {
    // Holds the height between 120 and 600: 40 becomes 120, and 900 becomes 600.
    const height = Math.min(600, Math.max(120, h))
    heights.set(id, height)
    setHeight(frame, height)
  }
}

/** In milliseconds: a widget that never stops telling must not keep the page busy with saving. */
const pause = 300
let pausing: ReturnType<typeof setTimeout> | undefined
let isUnsaved = false

/**
 * Saves the first change at once and gathers later ones until the pause is over. With changes at
 * 0, 100 and 200 ms, it saves at 0 and at 300, and the timer that ends at 600 finds nothing left
 * to do.
 */
function saveInTurn(): void {
  isUnsaved = true
  if (pausing) return
  isUnsaved = false
  save()
  pausing = setTimeout(() => {
    // Cleared first, as `saveInTurn` would otherwise return without saving.
    pausing = undefined
    if (isUnsaved) saveInTurn()
  }, pause)
}
