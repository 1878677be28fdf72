import { hasLayer } from '#kit/layers'
import { html, paint } from '#kit/markup'
import { findId } from '#kit/page'
import { exitTime, matches, wantsLessMotion } from '#kit/screen-size'
import { createSessionState, type SessionState } from '#rules/answers/stall'
import { createDisplayState, type DisplayState } from '#rules/media/one-overlay'
import { NOTIFY_TYPES, type NoticeRecord, type NotifyType, notifyRecord } from '#rules/notices'

export const TOAST_MS77: Record<NotifyType, number> = { done: 4000, action: 5000, fail: 8000 }

/** A short notice apart from the chat: something is done, has failed, or waits for the user. A text alone is "done". */
export function notify20(type: NotifyType, text: string): NoticeRecord | null
export function notify20(text: string): NoticeRecord | null
export function notify20(first: string, second?: string): NoticeRecord | null {
  const stack = findId('notify20')
  if (!stack) return null
  const isType = NOTIFY_TYPES.some((type) => type === first)
  const [type, text] = second === undefined && !isType ? ['done', first] : [first, second]
  const notice = notifyRecord(type, text, Date.now(), Math.random)
  const row = noticeRow(notice)
  addNotice(row, stack)
  countDown(row, TOAST_MS77[notice.type])
  return notice
}

/** What it says has come to its end. */
export function takeBack(notice: NoticeRecord): void {
  const row = findId('notify20')?.querySelector<HTMLElement>(`[data-nid="${notice.id}"]`)
  if (row) takeAway(row)
}

/** Puts something above the composer, which grows with what is written there, below what stands there already. */
export function addNotice(notice: HTMLElement, part: HTMLElement | null = findId('notices')): void {
  makeRoomFor(notice)
  standAboveComposer()
  // With the first message the composer moves down, and the conversation takes its place.
  for (const part of [composer(), findId('messages')]) if (part) composerPlace?.observe(part)
  // It lies over what it comes from. What is opened later covers it.
  const settings = [findId('settingsDesktop76'), findId('settings')]
  const isAbove = hasLayer() || settings.some((screen) => screen?.classList.contains('open'))
  for (const box of [findId('notices'), part]) box?.classList.toggle('notify-above191', isAbove)
  part?.append(notice)
  notice.addEventListener('focusin', ({ relatedTarget: from }) => {
    if (from instanceof HTMLElement && !from.closest('.notice')) cameFrom = from
  })
}

let cameFrom: HTMLElement | undefined

/** Whoever has gone into it with the keys is back where they came from. */
export function takeAway(notice: HTMLElement): void {
  const active = document.activeElement
  const hadFocus = active instanceof HTMLElement && notice.contains(active)
  // Not every browser says that it is left where it only goes, and who waits for that would wait for ever.
  if (hadFocus) active.blur()
  notice.remove()
  if (!hadFocus) return
  cameFrom?.focus({ preventScroll: true })
  cameFrom = undefined
}

const composerPlace = typeof ResizeObserver === 'undefined' ? undefined : new ResizeObserver(standAboveComposer)

/** The oldest first. */
let standing: HTMLElement[] = []

/**
 * More of them would hide what one is doing. What is said again, or offers another way back, takes the place of the one
 * before; otherwise the oldest goes. A failure goes last: nobody may have read it yet.
 */
function makeRoomFor(notice: HTMLElement): void {
  standing = standing.filter((one) => one.isConnected && !one.dataset.closing)
  const [former, others] = apart(standing.filter(canGo), (one) => isInsteadOf(notice, one))
  const [failures, rest] = apart(others, isFailure)
  const most = matches('(max-width: 600px)') ? 3 : 4
  const tooMany = Math.max(0, standing.length - former.length + 1 - most)
  for (const one of [...former, ...[...rest, ...failures].slice(0, tooMany)]) one.remove()
  standing.push(notice)
}

/** What was on the screen leaves, and they are about that. A failure is still to be read. */
export function clearNotices(): void {
  for (const notice of findId('notices')?.querySelectorAll<HTMLElement>('.notice') ?? []) {
    if (canGo(notice) && !isFailure(notice)) notice.remove()
  }
}

/** The one that somebody is about to press stays. */
const canGo = (notice: HTMLElement) => !notice.contains(document.activeElement)
const isFailure = (notice: HTMLElement) => notice.matches('.notify-fail, .error')

function isInsteadOf(notice: HTMLElement, former: HTMLElement): boolean {
  const hasButton = (one: HTMLElement) => one.querySelector('.button') !== null
  return notice.textContent === former.textContent || (hasButton(notice) && hasButton(former))
}

function apart<T>(all: readonly T[], belongs: (one: T) => boolean): [yes: T[], no: T[]] {
  return [all.filter(belongs), all.filter((one) => !belongs(one))]
}

/** By way of its field, which is found at once: a search for a class looks through the whole page. */
const composer = () => findId('promptInput')?.closest('.input-area')

/** In the middle of the conversation, or at the lower edge where something else covers it. */
function standAboveComposer(): void {
  const area = composer()
  const { height = 0, top = 0, left = 0, right = 0 } = area?.getBoundingClientRect() ?? {}
  // A notice may lie there itself, from when something else did.
  const there = document
    .elementsFromPoint?.((left + right) / 2, top + height / 2)
    .find((element) => !element.closest('.notices'))
  const isInView = height > 0 && (!there || area!.contains(there))
  // Without a composer the style sheet has the place.
  const place = isInView ? { composer: innerHeight - top, from: left, to: innerWidth - right } : {}
  const { style } = findId('notices') ?? {}
  for (const name of ['composer', 'from', 'to'] as const) {
    const length = (place as Partial<Record<typeof name, number>>)[name]
    if (length === undefined) style?.removeProperty(`--${name}`)
    else style?.setProperty(`--${name}`, `${Math.round(length)}px`)
  }
  clearTimeout(nextLook)
  // A drawer or a dialog that covers it is mostly gone before the notice is.
  if (height > 0 && !isInView) nextLook = setTimeout(() => standing.some(isThere) && standAboveComposer(), exitTime)
}

let nextLook: ReturnType<typeof setTimeout> | undefined
const isThere = ({ isConnected }: HTMLElement) => isConnected

/** Which overlay is showing, the browser pane or the image viewer: the one that opens closes the other. */
export function displaySurface20(): DisplayState {
  return display
}

const display = createDisplayState()

/** How the connection to the model stands, which tells a wait from an outage. */
export function sessionState20(): SessionState {
  window.__vexoraSession20 = modelSession
  return modelSession
}

const modelSession = createSessionState()

declare global {
  interface Window {
    /** For whoever looks into the page from the console. */
    __vexoraSession20?: SessionState
  }
}

function noticeRow({ id, type, text }: NoticeRecord): HTMLElement {
  const row = document.createElement('div')
  row.className = `notice notify-row20 notify-${type}`
  row.dataset.nid = id
  row.setAttribute('role', type === 'fail' ? 'alert' : 'status')
  row.setAttribute('aria-live', type === 'fail' ? 'assertive' : 'polite')
  row.setAttribute('aria-atomic', 'true')
  paint(
    row,
    html`<span>${text}</span>
      <button type="button" class="icon-button notify-x20" title="Dismiss" aria-label="Dismiss notification">✕</button>`,
  )
  return row
}

/** The notice goes when its time is up. The time stands still while it is read or has the focus. */
function countDown(row: HTMLElement, time: number): void {
  let left = time
  let since = 0
  let timer: ReturnType<typeof setTimeout> | undefined
  const pause = () => {
    if (timer === undefined) return
    clearTimeout(timer)
    timer = undefined
    left = Math.max(0, left - (Date.now() - since))
  }
  const go = () => {
    if (timer !== undefined) return
    since = Date.now()
    timer = setTimeout(close, left)
  }
  const close = () => {
    clearTimeout(timer)
    leave(row)
  }
  row.querySelector('button')!.addEventListener('click', close)
  if (matches('(hover: hover) and (pointer: fine)')) {
    row.addEventListener('pointerenter', pause)
    row.addEventListener('pointerleave', () => {
      if (!row.contains(document.activeElement)) go()
    })
  }
  row.addEventListener('focusin', pause)
  row.addEventListener('focusout', (event) => {
    if (!row.contains(event.relatedTarget as Node | null)) go()
  })
  go()
}

function leave(row: HTMLElement): void {
  if (row.dataset.closing) return
  const remove = () => {
    const stack = row.parentElement
    takeAway(row)
    if (!stack?.querySelector('.notify-row20')) stack?.classList.remove('notify-above191')
  }
  row.dataset.closing = 'true'
  if (wantsLessMotion()) remove()
  else setTimeout(remove, exitTime)
}
