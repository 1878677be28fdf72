/*
 * Builds the pieces that lead through more than fits one view: header actions, breadcrumbs, pages,
 * trees and resizable panels. The pieces with buttons write a position or page number into a data
 * attribute, and `onPress` on the surrounding element hands that number back to find the entry or
 * page it stands for. So the list used for drawing must be the very list used for looking up.
 * Caller handlers are looked up when something happens, through `adapterOf`. Pagination and panels
 * keep state in closures and return functions to reach it.
 */
import { html, type Markup } from '#kit/markup'
import { onPress } from '#kit/page'
import { renew } from '#kit/renew'
import { adapterOf } from '#operations/kit/adapters'
import { type Given, numberWithin } from '#operations/kit/read'
import { make } from '#operations/ui-r16/elements'
import { clean, type Refusal, refuse, safeId, text } from '#operations/ui-r16/frame'
import { isRecord, listOf, recordOf } from '#rules/record'
import { safely } from '#rules/text'

/** Ways through what is too much for one view. */

/** Buttons of the caller's own for the right of a header. What one of them throws disturbs nobody else. */
export function buildHeaderRightActionSlotR16(actions: unknown, options?: Given<'label'>): HTMLElement {
  // Entries without a handler are dropped before positions are given, and `shown` is also what a
  // press looks in. If the second of three has no onClick, the third gets position 1 and is found
  // as shown[1]. The limit of 12 comes first, so dropped entries aren't made up for by later ones.
  const shown = listOf(actions)
    .slice(0, 12)
    .filter((action) => adapterOf(action, 'onClick'))
    .map(recordOf)
  const buttons = shown.map(({ label, ariaLabel, disabled }, place) => {
    const words = text(label, 80, 'Open')
    // Without an ariaLabel the name falls back to the label with a wider limit than the visible
    // words, 100 instead of 80.
    const name = text(ariaLabel, 100) || text(label, 100, 'Open')
    const off = Boolean(disabled) && html` disabled`
    return html`<button type="button" class="vui-r16-action button quiet" data-action="${place}" aria-label="${name}"${off}>${words}</button>`
  })
  const name = text(recordOf(options).label, 100, 'Header actions')
  const slot = make(html`<div class="vui-r16-header-actions" role="group" aria-label="${name}">${buttons}</div>`)
  onPress(slot, {
    'data-action': (place) => void safely(() => adapterOf(shown[Number(place)], 'onClick')?.(), undefined),
  })
  return slot
}

/** The last one is where one is now. */
export function createBreadcrumbsR16(items: unknown, options?: Given<'label'>): HTMLElement {
  // Not filtered, so that `place` fits both the drawing and the lookup. An entry that is no record
  // draws nothing but keeps its position.
  const steps = listOf(items).slice(0, 30)
  const entries = steps.map((step, place) => {
    if (!isRecord(step)) return null
    const label = text(step.label, 120) || text(step.id, 120)
    // Comes before the check for a handler: the current place stays plain text even if it has an
    // onClick.
    if (place === steps.length - 1) return html`<li><span aria-current="page">${label}</span></li>`
    return adapterOf(step, 'onClick')
      ? html`<li><button type="button" data-step="${place}">${label}</button></li>`
      : html`<li><span>${label}</span></li>`
  })
  const name = text(recordOf(options).label, 100, 'Breadcrumbs')
  const nav = make(html`<nav class="vui-r16-breadcrumbs" aria-label="${name}"><ol>${entries}</ol></nav>`)
  onPress(nav, { 'data-step': (place, _, event) => void adapterOf(steps[Number(place)], 'onClick')?.(event) })
  return nav
}

/**
 * Pages count from 1. `setPage` redraws and tells the caller, while `getPage` only reads.
 */
export interface Pagination {
  element: HTMLElement
  getPage: () => number
  setPage: (page: unknown) => void
}

type PaginationOptions = Given<'totalItems' | 'pageSize' | 'page' | 'label' | 'onChange'>

export function createPaginationR16(options?: PaginationOptions): Pagination {
  const { totalItems, pageSize: size, page: first, label } = recordOf(options)
  const pageSize = numberWithin(size, 1, Number.MAX_SAFE_INTEGER, 20)
  // 45 items at 20 a page make 2.25, so 3 pages. No items still make one page, which keeps the
  // range for `pageFrom` valid.
  const pages = Math.max(1, Math.ceil(numberWithin(totalItems, 0, Number.MAX_SAFE_INTEGER, 0) / pageSize))
  const pageFrom = (given: unknown) => Math.floor(numberWithin(given, 1, pages, 1))
  const element = make(html`<nav class="vui-r16-pagination" aria-label="${text(label, 100, 'Pages')}"></nav>`)
  let page = pageFrom(first)
  const draw = () => renew(element, pageButtons(page, pages))
  // Calls onChange even when the page stays the same; the first drawing calls `draw` directly and
  // so tells nobody. The offset counts from 0: page 3 at 20 a page starts at item 40.
  const setPage = (given: unknown) => {
    page = pageFrom(given)
    draw()
    adapterOf(options, 'onChange')?.({ page, pageSize, offset: (page - 1) * pageSize })
  }
  // Listens on the nav, before any button exists. `draw` renews only what is inside, so this one
  // registration serves the later buttons as well.
  onPress(element, { 'data-page': setPage })
  draw()
  return { element, getPage: () => page, setPage }
}

function pageButtons(page: number, pages: number): Markup[] {
  // Past either end the button stays in its place but is disabled: on page 1, "Previous" would
  // lead to 0.
  const turn = (label: string, to: number) =>
    html`<button type="button" class="button quiet" data-key="${label}" data-page="${to}"${(to < 1 || to > pages) && html` disabled`}>${label}</button>`
  const number = (one: number) => {
    const isFar = Math.abs(one - page) > 1
    // The first two and the last two are always there; beside them "…" stands for those that are left out.
    if (isFar && pages > 9 && (one === 3 || one === pages - 2)) return html`<span data-key="gap ${one}">…</span>`
    const now = one === page && html` aria-current="page" disabled`
    return html`<button type="button" class="button quiet" data-key="${one}" data-page="${one}"${now}>${one}</button>`
  }
  const all = Array.from({ length: Math.min(pages, 9) }, (_, place) => place + 1)
  // Candidates for more than 9 pages, with 3 and `pages - 2` as the places where a gap may stand.
  // Page 10 of 20 gives 1 2 … 9 10 11 … 19 20; page 4 gives 1 2 3 4 5 … 19 20, because 3 is next
  // to the current page and so is shown as a number.
  const some = [1, 2, 3, page - 1, page, page + 1, pages - 2, pages - 1, pages]
  // The set removes doubles, such as 3 on page 4, and the filter removes what lies outside, such
  // as 0 on page 1.
  const numbers = [...new Set(pages > 9 ? some : all)].filter((one) => one >= 1 && one <= pages)
  const inOrder = numbers.sort((one, other) => one - other)
  return [turn('Previous', page - 1), ...inOrder.map(number), turn('Next', page + 1)]
}

/**
 * Levels count from 1, so level 20 is the last one drawn. This ends a node that holds itself once;
 * the limit on the number of nodes covers wide repetition.
 */
const deepest = 20
/** A node that holds itself many times would have no end in time. */
const mostNodes = 10_000

/** All of its branches are open. */
export function createTreeListR16(nodes: unknown, options?: Given<'label' | 'onSelect'>): HTMLElement {
  // All drawn nodes in one flat list, whatever their level; data-node is the position in it.
  const drawn: Record<string, unknown>[] = []
  const branch = (given: unknown, level: number): Markup[] =>
    listOf(given)
      .slice(0, 500)
      .flatMap((node) => {
        const id = safeId(recordOf(node).id)
        // A node without a usable id is left out together with its children.
        if (!isRecord(node) || !id || level > deepest || drawn.length >= mostNodes) return []
        // Added before the children are drawn, so a parent comes before them: a with child b, then
        // c, get 0, 1 and 2. It also lets the node limit take effect within the recursion.
        const place = drawn.push(node) - 1
        const hasMore = listOf(node.children).length > 0
        const open = hasMore && html` aria-expanded="true"`
        const inner = hasMore && html`<ul role="group">${branch(node.children, level + 1)}</ul>`
        return html`<li role="treeitem" aria-level="${level}">
          <button type="button" data-node="${place}"${open}>${text(node.label, 120, id)}</button>${inner}
        </li>`
      })
  const name = text(recordOf(options).label, 100, 'Navigation')
  const tree = make(html`<ul class="vui-r16-tree" role="tree" aria-label="${name}">${branch(nodes, 1)}</ul>`)
  onPress(tree, {
    'data-node': (place) => {
      // The position was written by `branch`, so the node is there. The caller gets its id and a
      // cleaned copy, not the node itself.
      const node = drawn[Number(place)]!
      adapterOf(options, 'onSelect')?.(safeId(node.id), clean(node))
    },
  })
  return tree
}

/**
 * `setSize` returns the size that was applied and doesn't call onResize; only dragging and arrow
 * keys do. `destroy` ends the listening but leaves size, class and attributes in place.
 */
export interface ResizablePanels {
  setSize: (size: unknown) => number
  destroy: () => void
}

type PanelOptions = Given<'container' | 'panel' | 'handle' | 'axis' | 'min' | 'max' | 'onResize'>

/**
 * Pixels for one key press. Both pairs of arrows work on either axis.
 */
const ways: Readonly<Record<string, number>> = { ArrowLeft: -12, ArrowUp: -12, ArrowRight: 12, ArrowDown: 12 }

/** The panel lies before its handle, which is drawn or moved with the arrow keys. */
export function createResizablePanelsR16(options?: PanelOptions): ResizablePanels | Refusal {
  const { container, panel, handle, axis, min, max } = recordOf(options)
  if (!container || !(panel instanceof HTMLElement) || !(handle instanceof HTMLElement)) {
    return refuse('MISSING', 'Resizable panels need a connected panel and handle.')
  }
  const isHigh = axis === 'vertical'
  const least = numberWithin(min, 80, Number.MAX_SAFE_INTEGER, 180)
  // Has `least` as its lower bound, so that a given max below the min isn't taken as it is.
  const most = numberWithin(max, least, Number.MAX_SAFE_INTEGER, 900)
  const sizeNow = () => panel.getBoundingClientRect()[isHigh ? 'height' : 'width']
  const setSize = (given: unknown) => {
    const size = numberWithin(given, least, most, least)
    panel.style[isHigh ? 'height' : 'width'] = `${size}px`
    handle.setAttribute('aria-valuenow', String(Math.round(size)))
    return size
  }
  const resize = (wanted: number) => {
    const size = setSize(wanted)
    adapterOf(options, 'onResize')?.(size)
  }
  const placeOf = (event: PointerEvent) => (isHigh ? event.clientY : event.clientX)

  handle.classList.add('vui-r16-resize-handle')
  // A separator is named after its own line, not after the direction of the resizing: panels
  // stacked vertically are parted by a horizontal one.
  const attributes = {
    role: 'separator',
    tabindex: 0,
    'aria-orientation': isHigh ? 'horizontal' : 'vertical',
    'aria-label': handle.getAttribute('aria-label') ?? 'Size',
    'aria-valuemin': least,
    'aria-valuemax': most,
    'aria-valuenow': Math.round(sizeNow()),
  }
  for (const [name, value] of Object.entries(attributes)) handle.setAttribute(name, String(value))

  // One signal for all five listeners, so that a single abort removes them together.
  const listening = new AbortController()
  const { signal } = listening
  let drag: { from: number; size: number } | null = null
  const end = () => {
    drag = null
  }
  const begin = (event: PointerEvent) => {
    // Start point and start size are kept, and each move is counted from them rather than from the
    // last move. Begun at 300 with a size of 200, a pointer at 350 asks for 250. Drawn past a
    // limit and back, the panel therefore follows the pointer again without an offset.
    drag = { from: placeOf(event), size: sizeNow() }
    // Capture keeps the moves coming when the pointer leaves the handle. It throws for a pointer
    // that is no longer active, which mustn't stop the rest.
    safely(() => handle.setPointerCapture(event.pointerId), undefined)
    event.preventDefault()
  }
  const move = (event: PointerEvent) => drag && resize(drag.size + placeOf(event) - drag.from)
  const step = (event: KeyboardEvent) => {
    const way = ways[event.key]
    // Other keys keep their usual effect, such as Tab moving on.
    if (!way) return
    event.preventDefault()
    resize(sizeNow() + way)
  }
  handle.addEventListener('pointerdown', begin, { signal })
  handle.addEventListener('pointermove', move, { signal })
  handle.addEventListener('pointerup', end, { signal })
  handle.addEventListener('pointercancel', end, { signal })
  handle.addEventListener('keydown', step, { signal })
  return { setSize, destroy: () => listening.abort() }
}
