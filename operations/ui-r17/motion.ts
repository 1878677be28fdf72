/*
 * Builds the parts of an interface that move or are moved through: arrow-key focus, swipes,
 * notices, carousels, status lines and motion styles. Visible parts come from shared components
 * reached through the adapters; where a part is essential its refusal is returned, and where it
 * only decorates it may be null. Several results keep their state in a closure and hand out
 * functions to read or change it. Those that listen to the page or the browser return a dispose
 * function, which the caller has to call when the part goes away.
 */
import { walkInRing } from '#kit/arrows'
import { html } from '#kit/markup'
import { type Adapters, adapterOf } from '#operations/kit/adapters'
import { audience } from '#operations/kit/audience'
import type { Later } from '#operations/kit/connection'
import { type Given, numberFrom, numberWithin, textFrom } from '#operations/kit/read'
import { make } from '#operations/ui-r16/elements'
import { isConfirmed, isRefused, type Refusal, refuse, text } from '#operations/ui-r16/frame'
import type { Pagination } from '#operations/ui-r16/layout'
import { toastTypes } from '#operations/ui-r16/toasts'
import { ask, askShared, clean, inSteps, needed, optional } from '#operations/ui-r17/frame'
import { listOf, recordOf } from '#rules/record'
import { safely } from '#rules/text'

/** What moves, and what one moves through. The caller says how far and how fast: nothing is guessed. */

type Asked = Adapters | null | undefined

/**
 * The key hint and the tree are separate elements, returned for the caller to place; they are not
 * added to the container here.
 */
export interface FocusNavigation {
  ok: true
  status: 'READY'
  keyHint: HTMLElement | null
  tree: HTMLElement | null
  components: string[]
  dispose: () => void
}

type FocusOptions = Given<'selector' | 'showKeyHint' | 'treeItems' | 'treeLabel' | 'onSelect' | 'adapters'>

/** The arrow keys lead from item to item in the order in which they are read, and round again. */
export function attachDirectionalFocusNavigationR17(
  container: unknown,
  options?: FocusOptions,
): FocusNavigation | Refusal {
  if (!(container instanceof HTMLElement)) return refuse('MISSING', 'A navigation panel is needed.')
  const { selector: given, showKeyHint, treeItems, treeLabel, onSelect, adapters } = recordOf(options)
  const selector = text(given, 300, '[role="menuitem"],button,[tabindex="0"]')
  /** Tab leads past all items but one, and "tabindex" no longer tells what they are. */
  const known = new WeakSet<Element>()
  // Reads the page afresh each time it is called, so items added or disabled later are taken into
  // account.
  const items = () => {
    // The extra "-1" part finds items that have since been taken out of the Tab order. The filter
    // then keeps those seen before or still matching, so an element that had "-1" from the start
    // is not drawn in unless the selector names it.
    const found = Array.from(container.querySelectorAll<HTMLElement>(`${selector},[tabindex="-1"]`)).filter(
      (item) => (known.has(item) || item.matches(selector)) && !item.matches(':disabled, [aria-hidden="true"]'),
    )
    // Remembered while they still match; after "tabindex" has changed, this is the only sign that
    // they belong. The set is weak, so removed elements can be freed.
    for (const item of found) known.add(item)
    return found
  }
  const keys = ['↑', '↓', '←', '→']
  const tree = { label: text(treeLabel, 100, 'Navigation'), onSelect }
  // The hint is left out only for an exact false, and the tree is made only from an array. A
  // selector that the browser rejects throws inside the item lookup and gives an empty list.
  return {
    ok: true,
    status: 'READY',
    keyHint:
      showKeyHint === false ? null : optional(askShared(adapters, 'createKbdR16', keys, { label: 'Arrow keys' })),
    tree: Array.isArray(treeItems) ? optional(askShared(adapters, 'createTreeListR16', treeItems, tree)) : null,
    components: ['UiCoreR16.createTreeListR16', 'UiCoreR16.createKbdR16'],
    dispose: walkInRing(container, () => safely(items, [])),
  }
}

const bannerOf = (adapters: unknown, banner: unknown): HTMLElement | null =>
  banner ? optional(askShared(adapters, 'createBannerR16', banner)) : null

export interface SpringMotion {
  ok: true
  status: 'PREVIEW'
  spring: { mass: number; stiffness: number; damping: number; initialVelocity: number }
  existingMotionTokens: unknown
  panelBanner: HTMLElement | null
  components: string[]
  reducedMotionAlternative: 'instant'
  persistent: false
}

export function buildSpringMotionProfileR17(
  adapters: Asked,
  request?: Given<'spring' | 'banner'>,
): SpringMotion | Refusal {
  const { spring, banner } = recordOf(request)
  // The order of these names has to stay that of the variables on the next line, as the values are
  // matched by position.
  const numbers = ['mass', 'stiffness', 'damping', 'initialVelocity'].map((name) => numberFrom(recordOf(spring)[name]))
  const [mass, stiffness, damping, velocity] = numbers as [number, number, number, number]
  // Tells that the settings are complete, not that they are whole numbers: mass 1, stiffness 170.5
  // and damping 0 pass. The initial velocity is not required and becomes 0 when it is no finite
  // number.
  const isWhole = [mass, stiffness, damping].every(Number.isFinite) && mass > 0 && stiffness > 0 && damping >= 0
  if (!isWhole) {
    return refuse('NEEDS-BUILDER-CHECK', 'Spring settings must be supplied before this motion can be previewed.')
  }
  // Without the motion tokens there is no preview, while a banner that cannot be made merely
  // leaves null.
  const existingMotionTokens = needed(askShared(adapters, 'getMotionTokensR16'))
  if (isRefused(existingMotionTokens)) return existingMotionTokens
  return {
    ok: true,
    status: 'PREVIEW',
    spring: { mass, stiffness, damping, initialVelocity: Number.isFinite(velocity) ? velocity : 0 },
    existingMotionTokens,
    panelBanner: bannerOf(adapters, banner),
    components: ['UiCoreR16.createBannerR16'],
    reducedMotionAlternative: 'instant',
    persistent: false,
  }
}

export interface Notice {
  id: string
  message: string
  kind: (typeof toastTypes)[number]
  metadata: unknown
  createdAt: number
}

/**
 * Listeners receive the whole queue, not just the visible part. A caller that shows a few at a
 * time reads "visible" itself.
 */
export interface NoticeQueue {
  push: (message: unknown, kind?: unknown, metadata?: unknown) => object
  dismiss: (id: unknown) => { ok: true; status: 'DISMISSED' | 'NOT_FOUND'; queueLength: number }
  clear: () => void
  subscribe: (listener: unknown) => (() => void) | Refusal
  snapshot: () => Notice[]
  /** The newest, as many as may be seen at once. */
  visible: () => Notice[]
}

/** Notices for a display of the caller's own. They stay until they are dismissed. */
export function createDisplayToastServiceR17(options?: Given<'maxVisible'>): NoticeQueue {
  // At least 1, so a notice just added is visible at once. Fractions are rounded down: 2.7 gives
  // 2.
  const maxVisible = Math.floor(numberWithin(recordOf(options).maxVisible, 1, 20, 4))
  const listeners = audience<Notice[]>()
  let notices: Notice[] = []
  // Goes on counting after a dismissal or a clear, so an id is not used twice within one service.
  // Another service starts again from 1.
  let count = 0
  // A new array each time, so a listener that sorts or empties it does not disturb the queue.
  const snapshot = () => notices.map(clean)
  // The queue is replaced before anyone is told, so a listener that reads it back sees the new
  // state.
  const change = (next: Notice[]) => {
    notices = next
    listeners.tell(snapshot())
  }
  return {
    push: (given, kind, metadata) => {
      const message = text(given)
      if (!message) return refuse('INVALID', 'Add a message for the notice.')
      count += 1
      const id = `display-toast-r17-${count}`
      // An unknown kind becomes "info" instead of a refusal.
      const notice = { id, message, kind: toastTypes.find((one) => one === kind) ?? 'info' }
      change([...notices, { ...notice, metadata: clean(recordOf(metadata)), createdAt: Date.now() }])
      return { ok: true, status: 'QUEUED', id, visible: true, queueLength: notices.length }
    },
    dismiss: (id) => {
      const staying = notices.filter((notice) => notice.id !== textFrom(id))
      const isThere = staying.length < notices.length
      // An unknown id changes nothing, so the listeners hear nothing.
      if (isThere) change(staying)
      return { ok: true, status: isThere ? 'DISMISSED' : 'NOT_FOUND', queueLength: notices.length }
    },
    clear: () => change([]),
    subscribe: (given) => {
      if (typeof given !== 'function') return refuse('INVALID', 'A listener is needed.')
      const listener = given as (notices: Notice[]) => unknown
      const end = listeners.add(listener)
      // A new listener hears the present queue at once. If it throws, it stays subscribed and its
      // end function is still returned.
      safely(() => listener(snapshot()), undefined)
      return end
    },
    snapshot,
    // Counts from the end and keeps the order: of six notices with a limit of four, the third to
    // the sixth are shown, oldest first. A limit of 0 would return them all, which the lower bound
    // of 1 prevents.
    visible: () => snapshot().slice(-maxVisible),
  }
}

export interface SwipeReveal {
  ok: true
  status: 'READY'
  actionBadge: HTMLElement | null
  component: 'UiCoreR16.createBadgeR16'
  dispose: () => void
}

type SwipeOptions = Given<'thresholdPx' | 'maxDistancePx' | 'onReveal' | 'revealLabel' | 'adapters'>

/** Tells of a swipe to the side. The caller moves the row and shows what lies behind it. */
export function attachChatRowSwipeRevealR17(row: unknown, options?: SwipeOptions): SwipeReveal | Refusal {
  const { thresholdPx, maxDistancePx, revealLabel, adapters } = recordOf(options)
  const reveal = adapterOf(options, 'onReveal')
  const [least, most] = [numberFrom(thresholdPx), numberFrom(maxDistancePx)]
  // Comparisons with NaN are false, so distances that are no numbers are refused here as well. The
  // threshold must be above 0 and no greater than a finite maximum.
  if (!(row instanceof HTMLElement) || !reveal || !(least > 0 && most >= least && Number.isFinite(most))) {
    return refuse('NEEDS-BUILDER-CHECK', 'A chat row, reveal action and swipe distances are needed.')
  }
  const listening = new AbortController()
  // One signal removes all three listeners together. Passive listeners cannot hold back the
  // browser's own scrolling.
  const way = { signal: listening.signal, passive: true }
  // Where the present touch began, or null between touches. A cancelled touch is forgotten, so its
  // end cannot count as a swipe.
  let start: Touch | null = null
  row.addEventListener('touchstart', (event) => (start = event.changedTouches[0] ?? null), way)
  row.addEventListener('touchcancel', () => (start = null), way)
  row.addEventListener(
    'touchend',
    ({ changedTouches: [end] }) => {
      // From (200, 100) to (90, 130), right is -110 and down is 30. With a threshold of 40 and a
      // maximum of 80 this is a swipe to the left, reported as 80. Without a start the distance is
      // 0, which is below every allowed threshold.
      const [right, down] = start && end ? [end.clientX - start.clientX, end.clientY - start.clientY] : [0, 0]
      start = null
      const distance = Math.abs(right)
      // A movement that goes further up or down than sideways is taken for scrolling. An exact
      // diagonal still counts as a swipe.
      if (distance < least || distance < Math.abs(down)) return
      const direction = right < 0 ? 'left' : 'right'
      // The distance told lies between the threshold and the maximum. An error thrown by the
      // caller's action is caught.
      safely(() => reveal({ direction, distancePx: Math.min(distance, most), row }), undefined)
    },
    way,
  )
  const badge = revealLabel ? askShared(adapters, 'createBadgeR16', revealLabel, { tone: 'neutral' }) : null
  return {
    ok: true,
    status: 'READY',
    actionBadge: optional(badge),
    component: 'UiCoreR16.createBadgeR16',
    dispose: () => listening.abort(),
  }
}

export interface Carousel {
  ok: true
  status: 'READY'
  element: HTMLElement
  getCurrent: () => number
  setCurrent: (page: unknown) => void
  component: 'UiCoreR16.createPaginationR16'
}

export function createCarouselPaginationIndicatorR17(
  adapters: Asked,
  options?: Given<'current' | 'total' | 'label' | 'onChange'>,
): Carousel | Refusal {
  const { current, total, label, onChange } = recordOf(options)
  const [page, totalItems] = [current, total].map((one) => numberWithin(one, 1, Number.MAX_SAFE_INTEGER, 1))
  // With one item to a page, the page number is the slide number, counted from 1: five slides make
  // five pages.
  const slides = { totalItems, pageSize: 1, page, label: text(label, 100, 'Slides'), onChange }
  const pages = needed<Pagination>(askShared(adapters, 'createPaginationR16', slides))
  if (isRefused(pages)) return pages
  // The current page is held by the pagination alone; its own functions are passed on under other
  // names, so there is no second state to keep in step.
  const { element, getPage: getCurrent, setPage: setCurrent } = pages
  return { ok: true, status: 'READY', element, getCurrent, setCurrent, component: 'UiCoreR16.createPaginationR16' }
}

export interface AppBadge {
  ok: true
  status: 'READY'
  count: number
  badge: unknown
  component: 'UiCoreR16.createBadgeR16'
}

/** The number on the app's own icon. */
export function updateApplicationBadgeR17(
  adapters: Asked,
  state?: Given<'count' | 'label' | 'tone'>,
): Later<AppBadge | Refusal> {
  const { count: given, label, tone } = recordOf(state)
  // Only a real number counts: the text "5" gives 0. Fractions are rounded down, so 0.4 also gives
  // 0 and clears the badge.
  const count = typeof given === 'number' ? Math.floor(numberWithin(given, 0, 999, 0)) : 0
  const words = text(label, 100) || (count > 0 ? String(count) : 'Up to date')
  // Made before the platform is asked, so a refusal here leaves the app's icon as it was.
  const badge = needed(askShared(adapters, 'createBadgeR16', words, { tone: tone ?? 'neutral' }))
  if (isRefused(badge)) return badge
  return inSteps<AppBadge | Refusal>(function* () {
    // Zero is sent as a clear, not as a count of 0.
    const set = count > 0 ? ask(adapters, 'setApplicationBadge', count) : ask(adapters, 'clearApplicationBadge')
    return isConfirmed(yield set)
      ? { ok: true, status: 'READY', count, badge, component: 'UiCoreR16.createBadgeR16' }
      : refuse('MISSING', 'The app badge could not be updated.')
  })
}

interface StatusLine {
  index: number
  text: string
}

export interface StatusSwitcher {
  ok: true
  status: 'READY'
  element: HTMLElement | null
  banner: HTMLElement | null
  current: () => StatusLine
  next: () => StatusLine
  set: (index: unknown) => StatusLine
  component: string
}

/** One line after another. The caller says when. */
export function createRotatingStatusTextSwitcherR17(
  given: unknown,
  options?: Given<'index' | 'banner' | 'adapters'>,
): StatusSwitcher | Refusal {
  // The cut to 100 comes before empty lines are dropped. An index therefore counts the lines that
  // remain, not those given.
  const lines = listOf(given)
    .slice(0, 100)
    .map((line) => text(line, 240))
    .filter(Boolean)
  if (lines.length === 0) return refuse('INVALID', 'Add status lines to show.')
  const { index: first, banner, adapters } = recordOf(options)
  let index = Math.floor(numberWithin(first, 0, lines.length - 1, 0))
  const current = () => ({ index, text: lines[index]! })
  // Without a document, as on a server, there is no element, but the lines can still be switched
  // and read.
  const element =
    typeof document === 'undefined'
      ? null
      : make(html`<span class="vui-r17-status-switcher" aria-live="polite">${lines[index]}</span>`)
  const set = (wanted: unknown) => {
    const place = Math.trunc(numberWithin(wanted, Number.MIN_SAFE_INTEGER, Number.MAX_SAFE_INTEGER, 0))
    // Wraps in both directions, since the remainder of a negative number is negative in
    // JavaScript. With three lines, -1 gives -1, then 2, and stays 2; 3 gives 0.
    index = ((place % lines.length) + lines.length) % lines.length
    // Set as text, so characters such as "<" in a line are shown and not read as elements. The
    // same element stays in place, which lets the polite live region announce the change.
    if (element) element.textContent = lines[index]!
    return current()
  }
  return {
    ok: true,
    status: 'READY',
    element,
    banner: bannerOf(adapters, banner),
    current,
    // Steps past the last line on purpose and relies on "set" to come round to the first.
    next: () => set(index + 1),
    set,
    component: 'UiCoreR16.createBannerR16 (optional status container)',
  }
}

export interface GlassMaterial {
  ok: true
  status: 'PREVIEW'
  style: Record<string, string>
  banner: HTMLElement | null
  component: 'UiCoreR16.createBannerR16'
  tokensRead: string[]
  reducedMotion: string
}

export function buildGlassMaterialStyleR17(
  adapters: Asked,
  options?: Given<'blurPx' | 'banner'>,
): GlassMaterial | Refusal {
  // The answer is only checked for a refusal. The style names the tokens as CSS variables, so the
  // page supplies their values, with fallbacks for radius, shadow and duration.
  const tokens = needed(askShared(adapters, 'getMotionTokensR16'))
  if (isRefused(tokens)) return tokens
  const { blurPx, banner } = recordOf(options)
  // Held between 0 and 40: 60 gives 40, -5 gives 0, and no finite number gives 16.
  const blur = numberFrom(blurPx)
  return {
    ok: true,
    status: 'PREVIEW',
    style: {
      background: 'color-mix(in srgb, var(--bg-elevated) 82%, transparent)',
      border: '1px solid color-mix(in srgb, var(--border) 72%, transparent)',
      backdropFilter: `blur(${Number.isFinite(blur) ? Math.min(40, Math.max(0, blur)) : 16}px)`,
      boxShadow: 'var(--vexora-elevation-2, none)',
      borderRadius: 'var(--vexora-radius-3, 12px)',
      transitionDuration: 'var(--vexora-motion-normal, 180ms)',
    },
    banner: bannerOf(adapters, banner),
    component: 'UiCoreR16.createBannerR16',
    tokensRead: ['--vexora-elevation-2', '--vexora-radius-3', '--vexora-motion-normal'],
    reducedMotion: 'Respect the user preference before applying transitions.',
  }
}

export interface MotionPreference {
  /** True when less motion is asked for. */
  getSnapshot: () => boolean
  accessibilityNode: HTMLElement | null
  component: 'UiCoreR16.createVisuallyHiddenR16'
  subscribe: (listener: unknown) => () => void
  dispose: () => void
}

export function usePrefersReducedMotionR17(listener?: unknown): MotionPreference | Refusal {
  if (typeof globalThis.matchMedia !== 'function') {
    return refuse('MISSING', 'Reduced-motion preferences are not available in this browser.')
  }
  // The query stays live: its "matches" follows the setting, so there is no copy of the preference
  // to update.
  const query = safely(() => matchMedia('(prefers-reduced-motion: reduce)'), null)
  if (!query) return refuse('ERROR', 'The motion preference could not be read.')
  const listeners = audience<boolean>()
  const tell = () => listeners.tell(query.matches)
  // Something other than a function is ignored and gets an end function that does nothing, so the
  // result can be called either way. A listener hears changes only; the present value comes from
  // getSnapshot.
  const subscribe = (given: unknown) =>
    typeof given === 'function' ? listeners.add(given as (isReduced: boolean) => unknown) : () => undefined
  // The end function of this first listener is not handed out, so it stays until dispose is
  // called.
  subscribe(listener)
  query.addEventListener('change', tell)
  return {
    getSnapshot: () => query.matches,
    accessibilityNode: optional(
      askShared(null, 'createVisuallyHiddenR16', `Reduced motion is ${query.matches ? 'on' : 'off'}`, {}),
    ),
    component: 'UiCoreR16.createVisuallyHiddenR16',
    subscribe,
    // Ends both links, from the browser to this code and from here to the listeners. getSnapshot
    // still reads the query afterwards.
    dispose: () => {
      query.removeEventListener('change', tell)
      listeners.clear()
    },
  }
}
