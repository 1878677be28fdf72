/*
 * Runs the pane beside the chat that shows pages read in a browser as pictures, in tabs. Its state
 * lives in bp95, shared with the tabs module: a handler changes bp95 or a tab, and draw() then
 * repaints the pane from it. root() builds the markup on first use, show() and hide() set the open
 * flag without which draw() does nothing, and load() reads an address on the user's press. Pages
 * come up by themselves only while there is place and the user has not closed the pane during a
 * read.
 */
import '../task-card.late.css'
import '../workspace/view.late.css'
import './pane.late.css'
import { browseDeep88, readInto } from '#browser/deep-read'
import { limitsNow, spentToday } from '#browser/live/budget'
import { lvOpen102 } from '#browser/live/open-page'
import {
  activeTab,
  bp95,
  closeTab,
  fail,
  forgetTabs,
  keepTabs,
  nameOf,
  openTab,
  type ReadTab,
  restoreTabs,
  step,
  stepTo,
  tabsOf,
} from '#browser/reading/tabs'
import { type Entry, openEntries } from '#browser/workspace/menu'
import { siteOf } from '#browser/workspace/state'
import { tile } from '#browser/workspace/tile'
import { focusComposer } from '#chats/writing/composer'
import { isAnswering } from '#core/running'
import { shows } from '#core/shows'
import { state } from '#core/state'
import { icon } from '#kit/icons'
import { paintRows } from '#kit/keyed-rows'
import { hasLayer, raise } from '#kit/layers'
import { html, type Markup, paint } from '#kit/markup'
import { byId, findId, isComposing, onPress, setText } from '#kit/page'
import { isDesktop19, matches, widths } from '#kit/screen-size'
import { openLightbox } from '#render/lightbox'
import { lvHost102, lvNormUrl102 } from '#rules/pages/browser-address'
import { gateOpen20 } from '#tools/may-run'

/** Beside the chat: the pages that were read in a browser for an answer, as they come up, each in its tab. */

const frame = html`
  <header class="bw-header">
    <span id="bpDot95" class="bw-dot"></span>
    <div class="bw-heading">
      <h2 id="bpTitle95" dir="auto"></h2>
      <p id="bpStatus95" role="status"></p>
    </div>
    <button type="button" id="bpUse95" class="button" data-bp="use" title="Open it in the live browser, where you can click and type">Use the page</button>
    <button type="button" class="icon-button" data-bp="close" title="Close" aria-label="Close the pages read">${icon('close')}</button>
  </header>
  <div id="bpTabstrip95" class="bw-tabs" role="group" aria-label="Pages read"></div>
  <div class="bw-toolbar">
    <button type="button" id="bpBack95" class="icon-button" data-bp="back" title="Back" aria-label="Back">${icon('page-back')}</button>
    <button type="button" id="bpFwd95" class="icon-button" data-bp="forward" title="Forward" aria-label="Forward">${icon('page-forward')}</button>
    <button type="button" id="bpRefresh95" class="icon-button" data-bp="refresh" title="Read it again" aria-label="Read it again">${icon('retry')}</button>
    <div class="search-field bw-address">
      <input type="text" id="bpAddr95" aria-label="Address" placeholder="Type an address and press Enter" inputmode="url" enterkeyhint="go" autocapitalize="off" autocomplete="off" autocorrect="off" spellcheck="false">
    </div>
    <button type="button" class="icon-button" data-bp="new" title="New tab" aria-label="New tab">${icon('add')}</button>
    <button type="button" id="bpMenuBtn95" class="icon-button" data-bp="more" title="More" aria-label="More" aria-haspopup="menu" aria-expanded="false">${icon('more')}</button>
  </div>
  <div id="bpView95" class="bw-viewport">
    <button type="button" id="bpShot95" data-bp="enlarge" hidden><img alt=""></button>
    <div id="bpBlank95" class="bw-cover"></div>
  </div>`

/** Whoever has closed it while pages were read isn't shown it again by itself. */
let isUnwanted = false
/**
 * The chat the pane was last shown for; the watcher in root() hides the pane once another is
 * current.
 */
let chatId: string | null = null
/**
 * Set only while the pane lies over the chat as a layer. Escape is then left to the layer, and
 * hide() has to call it and clear it.
 */
let lower: (() => void) | undefined

function root(): HTMLElement | null {
  const pane = findId('browserPane95')
  // An empty pane has not been set up yet, so this runs once. The markup has to be painted before
  // wire(), which looks up the address field in it.
  if (pane && !pane.firstElementChild) {
    restoreTabs()
    paint(pane, frame)
    wire(pane)
    bp95.paint = draw
    // It belongs to the chat whose answer it was read for.
    shows(() => {
      if (bp95.open && (state.currentChatId !== chatId || hasOther())) hide()
    })
  }
  return pane
}

const hasRoom = () => matches(`(min-width: ${widths.lists}px)`)
/** There is room for one thing beside the chat. */
const hasOther = () => ['bw-open', 'canvas-open'].some((name) => byId('app').classList.contains(name))

/** Nothing else is in view. On a phone it would cover the chat. */
const hasPlace = () => !isUnwanted && hasRoom() && !hasOther() && !hasLayer()

/** A page is being read for an answer that somebody waits for there. */
export function showReading(): void {
  if (state.currentChatId !== null && isAnswering(state.currentChatId) && hasPlace()) show()
}

/**
 * A page that the user has named was read without a browser, and comes up beside the answer all the same. A quick one may stand there before
 * this file has come.
 */
export async function peek(url: string, chatId: string | null): Promise<void> {
  // Asked before the read and again when the page comes, since the user may have changed chats or
  // opened something else in between. The chatId here is the argument, not the pane's own
  // variable.
  const mayShow = () => state.currentChatId === chatId && hasPlace()
  if (!mayShow()) return
  const isRead = await browseDeep88(url, async () => {
    if (mayShow()) show()
  })
  // Closes again only if no tab has a picture to show; an older one keeps the pane open.
  if (!isRead && tabsOf().every((tab) => !tab.shot)) hide()
}

/** From the card of an answer: the page that was read for it. */
export function showRead(url: string): void {
  isUnwanted = false
  show()
  const tab = tabsOf().find((one) => one.history.includes(url) || one.url === url)
  // A page that no tab holds is read again, in a new tab or, when openTab() gives none, in the
  // active one.
  if (tab) choose(tab.id)
  else void load(openTab() ?? activeTab(), url)
}

function show(): void {
  const pane = root()
  if (!pane) return
  // Compared before chatId is overwritten, so a message meant for one chat doesn't show up in the
  // next.
  if (state.currentChatId !== chatId) bp95.status = ''
  chatId = state.currentChatId
  bp95.open = true
  setShown(pane, true)
  // show() can run again while the pane is raised; assigning only when unset keeps one layer and
  // the function that takes it down.
  if (!hasRoom()) lower ??= raise(pane, { close: hide })
  draw()
}

function hide(): void {
  const pane = byId('browserPane95')
  const hadFocus = pane.contains(document.activeElement)
  bp95.open = false
  lower?.()
  lower = undefined
  setShown(pane, false)
  if (hadFocus && isDesktop19()) focusComposer()
}

function setShown(pane: HTMLElement, isShown: boolean): void {
  pane.hidden = !isShown
  pane.classList.toggle('hidden', !isShown)
  byId('app').classList.toggle('pages-open', isShown)
}

function choose(id: string): void {
  bp95.activeId = id
  bp95.status = ''
  keepTabs()
  draw()
}

const walls: Partial<Record<ReadTab['state'], string>> = {
  login_wall: 'This page showed a sign-in screen. Press “Use the page” to sign in there yourself.',
  blocked: 'This site blocked the browser’s read.',
}

function draw(): void {
  if (!bp95.open) return
  const tab = activeTab()
  // pending96 is both flag and start time in milliseconds: falsy when nothing is loading. A read
  // begun 2,400 ms ago shows as 2s.
  const { url, shot, pending96: since, state: found } = tab
  const host = lvHost102(url)
  setText('bpTitle95', nameOf(tab))
  const seconds = Math.round((Date.now() - since) / 1000)
  // The first that applies wins: the running read, a message, the sentence for a wall, and at last
  // the host.
  setText('bpStatus95', since ? `Opening ${host} · ${seconds}s` : bp95.status || walls[found] || host)
  // Only messages over 45 characters are taken away again by the timer; 'Browser history cleared.'
  // has 24 and stays until the status is changed.
  const isSentence = !since && bp95.status.length > longestLine
  byId('bpStatus95').classList.toggle('passing', isSentence)
  if (isSentence) letPass(bp95.status)
  byId('bpDot95').className = `bw-dot ${since ? 'working' : found === 'ok' && url ? 'done' : ''}`
  byId('browserPane95').classList.toggle('bw-loading', since > 0)
  if (since) tick()
  const rest = (id: string, isResting: boolean) => {
    byId<HTMLButtonElement>(id).disabled = isResting
  }
  rest('bpBack95', since > 0 || stepTo(tab, -1) === null)
  rest('bpFwd95', since > 0 || stepTo(tab, 1) === null)
  for (const id of ['bpRefresh95', 'bpUse95']) rest(id, since > 0 || !url)
  const address = byId<HTMLInputElement>('bpAddr95')
  // While the user is typing the field is left alone, or the redraw each second would wipe the
  // text.
  if (document.activeElement !== address && address.value !== url) address.value = url
  // One page alone needs no tab.
  const tabs = tabsOf()
  paintRows(byId('bpTabstrip95'), tabs.length > 1 ? tabs.map(drawTab) : [])
  const picture = byId('bpShot95')
  picture.hidden = !shot
  const image = picture.querySelector('img')!
  // Set only when it differs, so redrawing doesn't start loading the same picture again.
  if (shot && image.src !== shot) image.src = shot
  image.alt = `Picture of the page: ${nameOf(tab)}`
  byId('bpBlank95').hidden = Boolean(shot)
  if (!shot) paint(byId('bpBlank95'), blank(tab))
}

function drawTab(tab: ReadTab): [string, Markup] {
  const isActive = tab === activeTab()
  const name = nameOf(tab)
  const sign = tab.pending96
    ? html`<span class="spinner"></span>`
    : tab.url
      ? tile(siteOf(lvHost102(tab.url)))
      : icon('web')
  return [
    tab.id,
    html`<div class="bw-btab ${isActive && 'active'}"><button type="button" data-bp-tab="${tab.id}" aria-pressed="${String(isActive)}" title="${name}">${sign}<span dir="auto">${name}</span></button><button type="button" class="icon-button" data-bp-close="${tab.id}" title="Close tab" aria-label="Close tab: ${name}">${icon('close')}</button></div>`,
  ]
}

function blank({ pending96: since, state: found, url }: ReadTab): Markup {
  if (since) return html`<div class="empty"><span class="spinner"></span><p>Opening the page…</p></div>`
  const text = url
    ? (walls[found] ?? 'Its picture is gone. Read it again to see the page as it is now.')
    : 'Pages that Vexora reads in its browser for an answer appear here. Type an address above to have a look yourself.'
  return html`<div class="empty">${icon('web')}<p>${text}</p>${url && html`<button type="button" class="button" data-bp="refresh">Read it again</button>`}</div>`
}

const longestLine = 45
let passing: ReturnType<typeof setTimeout> | undefined

/** Once there was time to read it. */
function letPass(status: string): void {
  clearTimeout(passing)
  // At 70 ms a character, 50 characters would give 3,500 ms and get the minimum of 4,000, while 80
  // get 5,600. A redraw with the same message starts the time afresh, and a newer message is left
  // standing.
  passing = setTimeout(
    () => {
      if (bp95.status === status) bp95.status = ''
      draw()
    },
    Math.max(4000, status.length * 70),
  )
}

let ticking: ReturnType<typeof setTimeout> | undefined

/**
 * draw() calls this while the active tab is loading and the timer calls draw(), so the seconds
 * count up until the read ends or the pane is closed. Clearing first keeps it to one timer.
 */
function tick(): void {
  clearTimeout(ticking)
  ticking = setTimeout(draw, 1000)
}

/** The user wants to see it. What was there stays when it doesn't open. */
async function load(tab: ReadTab, url: string, place = -1): Promise<void> {
  // One read at a time for each tab; a second request is dropped without a message.
  if (tab.pending96) return
  const { decision, reason } = gateOpen20(url)
  if (decision === 'BLOCK') return fail(tab, `I won’t open that address - ${reason || 'the safety gate refused it'}.`)
  if (await readInto(tab, url, place)) return
  // The limits are fetched only after a failure, to tell a used-up day from a page that didn't
  // open. Unknown limits count as the latter.
  const limits = await limitsNow()
  const isSpent = limits !== null && spentToday(limits) !== ''
  const why = isSpent ? 'Today’s free browser limit is reached' : `The browser could not open ${lvHost102(url)}`
  fail(tab, `${why} — the last page is kept as it is.`)
}

function move(tab: ReadTab, by: -1 | 1): void {
  // Taken before step() moves the tab. When step() can't show the neighbour by itself, that
  // address is read into its own place: going back from index 3 reads into 2.
  const url = stepTo(tab, by)
  if (step(tab, by)) bp95.status = ''
  else void load(tab, url!, tab.hIndex + by)
  draw()
}

/**
 * Keyed by the data-bp values in the markup. wire() looks a name up without a check, so a button
 * with a new value needs an entry here.
 */
const presses: Record<string, (tab: ReadTab) => unknown> = {
  close() {
    // Closing with no tab loading clears the mark, so the pane may come up by itself again.
    isUnwanted = tabsOf().some(({ pending96 }) => pending96)
    hide()
  },
  back: (tab) => move(tab, -1),
  forward: (tab) => move(tab, 1),
  refresh: (tab) => load(tab, tab.url, tab.hIndex),
  new() {
    if (!openTab()) bp95.status = 'Tab limit is 5 — close a tab first.'
    draw()
    byId('bpAddr95').focus()
  },
  more({ url, pending96 }) {
    const entry = (icon: Entry['icon'], name: string, act: () => unknown, isShown = true) => ({
      icon,
      name,
      act,
      isShown,
    })
    openEntries(byId('bpMenuBtn95'), [
      [entry('external', 'Open in your own browser', () => window.open(url, '_blank', 'noopener'), url !== '')],
      [
        entry('limits', 'Browser usage', tellUsage),
        entry('info', 'About this browser', () => tell(about)),
        entry('delete', 'Clear browser history', clear, !pending96),
      ],
    ])
  },
  use({ url }) {
    hide()
    return lvOpen102(url)
  },
  enlarge: (tab) => openLightbox(tab.shot, nameOf(tab)),
}

function clear(): void {
  forgetTabs()
  tell('Browser history cleared.')
}

const about = 'Pages open here as pictures, without your sign-ins, in a browser that closes once they are read.'

async function tellUsage(): Promise<void> {
  const { loads } = bp95
  const opened = `Browser usage: ${loads} page${loads === 1 ? '' : 's'} read since you opened Vexora.`
  const limits = await limitsNow()
  tell([opened, limits && (spentToday(limits) || 'There is some left for today.')].filter(Boolean).join(' '))
}

function tell(status: string): void {
  bp95.status = status
  draw()
}

function wire(pane: HTMLElement): void {
  onPress(pane, {
    'data-bp': (name) => void presses[name]!(activeTab()),
    'data-bp-close'(id) {
      closeTab(id)
      draw()
    },
    'data-bp-tab': choose,
  })
  const address = byId<HTMLInputElement>('bpAddr95')
  address.onkeydown = (event) => {
    // An Enter that ends a composition in an input method picks characters and must not send the
    // address.
    if (event.key !== 'Enter' || isComposing(event)) return
    event.preventDefault()
    const url = lvNormUrl102(address.value)
    if (url) {
      // draw() doesn't write into a focused field, so the focus has to go before the address it
      // settles on can be shown.
      address.blur()
      void load(activeTab(), url)
    } else {
      bp95.status = 'That address does not look like a website — try e.g. example.com'
      draw()
    }
  }
  pane.addEventListener('keydown', ({ key }) => key === 'Escape' && !lower && hide())
}
