import { messageKey, placeOfAnswer } from '#chats/message'
import { late } from '#core/late'
import type { Message } from '#core/records'
import { newestGeneration } from '#core/running'
import { openChat, state } from '#core/state'
import { findId } from '#kit/page'
import { wantsLessMotion } from '#kit/screen-size'

// Where the reader is in the conversation, and how it stays so while everything in the list is made anew.

/** Closer to the end than this, the reader is taken to follow the conversation. */
const nearEnd = 80

export function scrollBottom(): void {
  const view = findId('chatContainer')
  if (view) view.scrollTop = endOf(view)
}

let unread: string | undefined

/** Whatever follows this message by itself doesn't move it out of sight. */
export function keepInView(message: Message | undefined): void {
  unread = message && messageKey(message)
}

function endOf(view: HTMLElement): number {
  const rows = unread ? view.querySelectorAll<HTMLElement>('[data-msg-id74]') : []
  const row = Array.from(rows).find(({ dataset }) => dataset.msgId74 === unread)
  return row ? Math.min(view.scrollHeight, view.scrollTop + wayFromTop(row, view) - gapAbove()) : view.scrollHeight
}

let pinSeq = 0

/** When to go to the end again: pictures, formulas and fonts make rows grow after they were painted. */
const pinTimes = [120, 350, 800, 1500]
const pinEnd = 2200

/** Goes to the end, and again while the layout settles. A reader who scrolls up meanwhile is left alone. */
export function pinBottomSettled(): void {
  const view = findId('chatContainer')
  const list = findId('messages')
  if (!view) return
  if (list) watchHeight(view, list)
  pinSeq += 1
  const pin = pinSeq
  const ended = new AbortController()
  const listening = { passive: true, signal: ended.signal }
  let top = 0
  let height = 0
  const leave = () => {
    if (pin === pinSeq) pinSeq += 1
    ended.abort()
  }
  view.addEventListener(
    'scroll',
    () => {
      if (pin !== pinSeq) return ended.abort()
      // Where rows turn out lower than thought, the browser moves the view.
      if (Math.abs(view.scrollHeight - height) <= 4 && top - view.scrollTop > 4) leave()
      top = view.scrollTop
      height = view.scrollHeight
    },
    listening,
  )
  // Rows that come into view may turn out higher than thought, so the numbers alone don't always tell.
  view.addEventListener('wheel', ({ deltaY }) => deltaY < 0 && leave(), listening)
  view.addEventListener('touchmove', leave, listening)
  const goOn = () => {
    if (pin === pinSeq) view.scrollTop = endOf(view)
  }
  // Not at once: the page is laid out when all that changes together has changed.
  requestAnimationFrame(goOn)
  for (const time of pinTimes) setTimeout(goOn, time)
  setTimeout(() => ended.abort(), pinEnd)
}

/** For how many frames a place has to stand still before it counts as reached, and how long that may take. */
const stillFrames = 5
const settleTime = 1500

/**
 * Brings a place into the middle of the view and keeps it there while the rows around it take their heights, unless the
 * reader moves on meanwhile.
 */
export function showPlace(place: Element | Range): void {
  const view = findId('chatContainer')
  if (view) settle(view, () => wayToMiddle(place, view))
}

function settle(view: HTMLElement, way: () => number, share: (ms: number) => number = () => 1): void {
  pinSeq += 1
  const pin = pinSeq
  const ended = new AbortController()
  const start = performance.now()
  let last = start
  let still = 0
  const step = () => {
    const now = performance.now()
    if (pin !== pinSeq || still >= stillFrames || now > start + settleTime) return ended.abort()
    const before = view.scrollTop
    const left = way()
    view.scrollTop += Math.abs(left) < 2 ? left : left * share(now - last)
    still = Math.abs(view.scrollTop - before) < 1 ? still + 1 : 0
    last = now
    requestAnimationFrame(step)
  }
  for (const type of ['wheel', 'touchmove', 'keydown']) {
    view.addEventListener(type, () => (still = stillFrames), { passive: true, signal: ended.signal })
  }
  step()
}

function wayToMiddle(place: Element | Range, view: HTMLElement): number {
  const { top, height } = place.getBoundingClientRect()
  const frame = view.getBoundingClientRect()
  return top - frame.top - Math.max(0, frame.height - height) / 2
}

/** In milliseconds: in this time, the view makes two thirds of its way to a new question. */
const glide = 70
/** In pixels. The bar of a task at work lies over the chat once the card of the task is out of sight. */
const gapAbove = () => (late.taskAtWork?.(state.currentChatId ?? '') ? 72 : 12)

/**
 * Brings the question that was asked just now near the top, where it stands still while the answer grows beneath it, so
 * that it can be read at leisure. The styles keep the room for that.
 */
export function showQuestion(question: Message): void {
  const view = findId('chatContainer')
  const list = findId('messages')
  if (!view || !list) return
  asked = question.id20
  above = undefined
  keepRoom(list)
  watchHeight(view, list)
  pinSeq += 1
  // The bubble of the answer is about to follow, and one layout serves both.
  requestAnimationFrame(() => {
    if (asked !== question.id20 || !list.isConnected) return
    placeRoom(list, view)
    settle(view, () => wayToTop(view, list), wantsLessMotion() ? undefined : (ms) => 1 - Math.exp(-ms / glide))
  })
}

/** Where another question is the newest one, as in another chat or version, nothing keeps room. */
export function leaveQuestion(newest: Message | undefined): void {
  if (!newest || newest.id20 !== asked) asked = undefined
}

let asked: string | undefined
/** What is seen above the question: nothing but a gap, unless it begins the chat. */
let above: number | undefined
let viewHeight = 0
let watched: HTMLElement | undefined

/** How many rows at the end have their height at once: see `.latest`. */
const latest = 3

/**
 * Tells the styles which rows are the latest and where there has to be room. If they found out by themselves, each new
 * row would have all rows styled anew. With `onlyEnd`, the former ones stay marked for the moment.
 */
export function markRows(list: HTMLElement, { onlyEnd = false, count = latest }): void {
  const rows = Array.from(list.children).filter((row) => row.matches('.message'))
  for (const [place, row] of rows.entries()) {
    const isLatest = place >= rows.length - Math.max(count, latest)
    if (isLatest || !onlyEnd) row.classList.toggle('latest', isLatest)
  }
  keepRoom(list)
}

/** Below the question, as much as the view is high. On its row alone, since all that is in there is styled anew. */
function keepRoom(list: HTMLElement): void {
  const row = asked === undefined ? undefined : askedRow(list)
  for (const former of list.querySelectorAll(':scope > .asked')) if (former !== row) former.classList.remove('asked')
  if (!row) return
  row.classList.add('asked')
  row.style.setProperty('--above', `${above ?? gapAbove()}px`)
  row.style.setProperty('--view-height', `${viewHeight}px`)
}

/** With the height of the view, which changes with the composer and the keyboard. */
function placeRoom(list: HTMLElement, view: HTMLElement): void {
  viewHeight = view.clientHeight
  const row = askedRow(list)
  const isFirst = row && !row.previousElementSibling?.matches('.message')
  above ??= isFirst ? wayFromTop(row, view) + view.scrollTop : gapAbove()
  keepRoom(list)
}

function watchHeight(view: HTMLElement, list: HTMLElement): void {
  if (watched === view || typeof ResizeObserver === 'undefined') return
  watched = view
  let top = 0
  viewHeight = view.clientHeight
  view.addEventListener('scroll', () => (top = view.scrollTop), { passive: true })
  new ResizeObserver(() => {
    // A banner or the keyboard has taken some of it from below.
    const wasAtEnd = view.scrollHeight - view.scrollTop - viewHeight < nearEnd
    viewHeight = view.clientHeight
    if (wasAtEnd && asked === undefined) view.scrollTop = endOf(view)
    keepRoom(list)
    // Where there was too little room for a moment, the browser has moved the view.
    if (asked !== undefined && top > view.scrollTop) view.scrollTop = top
  }).observe(view)
}

/** To the place for which the styles keep room. Of a long question, the end is seen. */
function wayToTop(view: HTMLElement, list: HTMLElement): number {
  const question = askedRow(list)
  if (!question) return 0
  return (
    wayFromTop(question, view) -
    Math.min(above ?? gapAbove(), view.clientHeight * 0.4 - question.getBoundingClientRect().height)
  )
}

/** Below it there may be what was asked in another window. */
const askedRow = (list: HTMLElement) =>
  Array.from(list.children as HTMLCollectionOf<HTMLElement>).findLast(({ dataset }) => dataset.msgId74 === asked)

const wayFromTop = (row: HTMLElement, view: HTMLElement) =>
  row.getBoundingClientRect().top - view.getBoundingClientRect().top

/** The reader is at the end and wants to stay there. Where a question stands at the top, nothing moves by itself. */
export function followsEnd(): boolean {
  const view = findId('chatContainer')
  const list = findId('messages')
  if (!view || !list) return true
  const isNear = view.scrollHeight - view.scrollTop - view.clientHeight < nearEnd
  return isNear && !(asked !== undefined && wayToTop(view, list) > -4)
}

/**
 * Repaints the list around the reader: what was being typed in a row, loaded pictures and the focus come back, and
 * what the reader looks at or has just pressed stays where it was on the screen. For who follows the end, nothing is
 * measured: the view is about to move there.
 */
export function repaintInPlace(list: HTMLElement, repaint: () => void, follows = false): void {
  const view = follows ? null : findId('chatContainer')
  const active = list.contains(document.activeElement) ? (document.activeElement as HTMLElement) : null
  const anchor = (active && placeOf(active)) || follows ? active : firstInView(list, view)
  const place = anchor && placeOf(anchor)
  const focused = active ? Array.from(list.children).findIndex((row) => row.contains(active)) : -1
  const topOf = (element?: Element | null) => (follows ? 0 : (element?.getBoundingClientRect().top ?? 0))
  const [top, topOfRow] = [topOf(anchor), topOf(anchor?.closest('[data-msg-id74]'))]
  const scrolled = view?.scrollTop ?? 0
  const typed = typedIn(list)
  const pictures = Array.from(list.querySelectorAll<HTMLImageElement>(loadedPictures))

  repaint()

  for (const { place, value } of typed) {
    const field = find(list, place) as HTMLInputElement | undefined
    if (field && 'value' in field) field.value = value
  }
  for (const picture of pictures) reuse(list, picture)
  const found = place && find(list, place)
  if (active && active !== document.activeElement) {
    // A button that has done its work may be gone, and so may its row: then the one that has taken its place.
    const row = found?.dataset.msgId74 === undefined ? (list.children[focused] ?? list.lastElementChild) : found
    const isThere = found && found !== row
    const again = active.isConnected ? active : isThere ? found : row?.querySelector('button')
    again?.focus({ preventScroll: true })
  }
  if (!view) return
  view.scrollTop = scrolled
  // What is hidden now stands nowhere.
  if (!found?.getClientRects().length) return
  // A button that has done its work may be gone: then its row stays where it was.
  const isRow = found.dataset.msgId74 !== undefined
  view.scrollTop += found.getBoundingClientRect().top - (isRow ? topOfRow : top)
}

/** A row, and in it the control that carries an attribute of its own. */
interface Place {
  row: string
  hook?: Attr | undefined
}

function placeOf(element: HTMLElement): Place | null {
  const row = element.closest<HTMLElement>('[data-msg-id74]')
  if (!row) return null
  const hook = Array.from(element.attributes).find(({ name }) => name.startsWith('data-'))
  return { row: row.dataset.msgId74!, hook: element === row ? undefined : hook }
}

function find(list: HTMLElement, { row, hook }: Place): HTMLElement | undefined {
  const found = Array.from(list.children as HTMLCollectionOf<HTMLElement>).find(
    ({ dataset }) => dataset.msgId74 === row,
  )
  const alike = hook ? Array.from(found?.querySelectorAll<HTMLElement>(`[${hook.name}]`) ?? []) : []
  return alike.find((one) => one.getAttribute(hook!.name) === hook!.value) ?? found
}

function firstInView(list: HTMLElement, view: HTMLElement | null): HTMLElement | null {
  const edge = view?.getBoundingClientRect().top ?? 0
  for (const row of list.querySelectorAll<HTMLElement>(':scope > [data-msg-id74]')) {
    // Not the last few pixels of a row above it.
    if (row.getBoundingClientRect().bottom > edge + 20) return row
  }
  return null
}

function typedIn(list: HTMLElement): { place: Place; value: string }[] {
  return Array.from(list.querySelectorAll<HTMLInputElement>('input, textarea')).flatMap((field) => {
    const place = field.value !== field.defaultValue && placeOf(field)
    return place ? { place, value: field.value } : []
  })
}

const loadedPictures = 'img[data-image-source76][data-full]'

/** A picture that is there already shows without a flash, and its row has its height at once. */
function reuse(list: HTMLElement, picture: HTMLImageElement): void {
  if (picture.isConnected) return
  const waiting = list.querySelectorAll<HTMLImageElement>('img[data-image-source76]:not([data-full])')
  const { imageSource76: source } = picture.dataset
  Array.from(waiting)
    .find(({ dataset }) => dataset.imageSource76 === source)
    ?.replaceWith(picture)
}

/** The answer that is being written stands where it will land: above later messages, which wait for answers of their own. */
export function placeBubble(bubble: Element | null): void {
  const chat = openChat()
  if (!bubble || !chat) return
  const later = chat.messages.slice(placeOfAnswer(chat, newestGeneration(chat.id)?.messageId20))
  if (later.length === 0) return
  const names = new Set(later.map(messageKey))
  const rows = Array.from(bubble.parentElement?.children ?? [])
  const next = rows.find((row) => names.has(row.getAttribute('data-msg-id74') ?? ''))
  if (next && bubble.nextElementSibling !== next) next.before(bubble)
}
