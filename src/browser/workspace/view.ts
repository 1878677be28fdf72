/*
 * Draws the browser panel from each published state and sends what the user does there as
 * commands, so nothing here changes the records directly. The frame is painted and wired once;
 * after that each state goes through update, which first opens or closes the panel and then
 * refreshes its parts one by one. The newest state is kept for the handlers, which read it at the
 * moment of a press. Several parts also remember what they painted last, because states come often
 * and painting again would disturb the focus, a spinner or a running clock.
 */
import '../task-card.late.css'
import './view.late.css'
import { pageOf } from '#browser/live/session'
import { browserSays } from '#browser/says'
import { listenForCommands } from '#browser/workspace/commands'
import { showHistory } from '#browser/workspace/history-view'
import { openPageMenu } from '#browser/workspace/menu'
import { showPicture } from '#browser/workspace/page-picture'
import { closePageText } from '#browser/workspace/page-text'
import { wirePage } from '#browser/workspace/pointer'
import { onWorkspace } from '#browser/workspace/publish'
import { command } from '#browser/workspace/send'
import type { WorkspaceState } from '#browser/workspace/state'
import { wireAddress } from '#browser/workspace/suggestions'
import { followChat } from '#browser/workspace/tabs'
import { tile } from '#browser/workspace/tile'
import { focusComposer } from '#chats/writing/composer'
import { offer } from '#core/late'
import { shows } from '#core/shows'
import { openChat } from '#core/state'
import { icon } from '#kit/icons'
import { paintRows } from '#kit/keyed-rows'
import { html, type Markup, paint } from '#kit/markup'
import { byId, findId, isComposing, onPress, setText } from '#kit/page'
import { isDesktop19 } from '#kit/screen-size'
import { lvHost102 } from '#rules/pages/browser-address'
import { inQuotes } from '#rules/text'

/** The browser beside the chat: it draws what is published, and turns each control into one command. */
let latest: WorkspaceState | null = null

/** For the first showing. False where the page has no place for it. */
export function ensureWorkspace(): boolean {
  const root = findId('browserWorkspace')
  if (!root) return false
  // A state that has come means that the frame stands and is wired. Doing it again would wipe what
  // was drawn and add second listeners.
  if (latest) return true
  // The order counts: wire looks up elements that the frame brings, and update may send commands,
  // which need their listener first.
  paint(root, frame)
  wire(root)
  listenForCommands()
  onWorkspace(update)
  return true
}

/**
 * Painted once, so whatever changes later is found by its id. The value of data-bw is the name of
 * the command that a press sends. What starts with the class "hidden" needs the attribute as well,
 * because show judges by the attribute alone.
 */
const frame = html`
  <header class="bw-header">
    <button type="button" id="bwBack" class="icon-button" title="Back to the chat" aria-label="Back to the chat" data-bw="workspace-closed">${icon('back')}</button>
    <span id="bwStatusDot" class="bw-dot"></span>
    <div class="bw-heading">
      <h2 id="bwTaskTitle" dir="auto" aria-live="polite"></h2>
      <p id="bwStatusLine" role="status"></p>
    </div>
    <span id="bwDebugTimer" class="bw-timer" hidden></span>
    <button type="button" id="bwStop" class="button quiet" hidden>Stop</button>
    <button type="button" id="bwTakeControl" class="button" hidden></button>
    <button type="button" id="bwClose" class="icon-button" title="Hide the browser" aria-label="Hide the browser" data-bw="workspace-closed">${icon('close')}</button>
  </header>
  <div id="bwBrowserTabs" class="bw-tabs hidden" role="group" aria-label="Open pages" hidden></div>
  <div class="bw-toolbar">
    <button type="button" id="bwNavBack" class="icon-button" title="Back" aria-label="Go back a page" data-bw="back">${icon('page-back')}</button>
    <button type="button" id="bwForward" class="icon-button" title="Forward" aria-label="Go forward a page" data-bw="forward">${icon('page-forward')}</button>
    <button type="button" id="bwReload" class="icon-button" title="Reload" aria-label="Reload the page" data-bw="reload">${icon('retry')}</button>
    <div class="search-field bw-address">
      <input type="text" id="bwAddress" role="combobox" aria-label="Address or search" aria-expanded="false" aria-controls="bwSuggest" aria-autocomplete="list" placeholder="Search or type a URL" inputmode="url" enterkeyhint="go" autocapitalize="off" autocomplete="off" autocorrect="off" spellcheck="false">
    </div>
    <button type="button" id="bwNewTab" class="icon-button" title="Second tab" aria-label="Open a second tab" data-bw="new-session">${icon('add')}</button>
    <button type="button" id="bwMenuBtn" class="icon-button" title="More" aria-label="More" aria-haspopup="menu" aria-expanded="false">${icon('more')}</button>
    <div id="bwSuggest" class="menu hidden" role="listbox" aria-label="Suggestions"></div>
  </div>
  <div class="bw-places">
    <p id="bwModeRow"><span class="bw-dot"></span> <span id="bwModeStatus"></span></p>
    <div id="bwWorkspaceTabs" role="group" aria-label="Visited sites"></div>
  </div>
  <div id="bwViewport" class="bw-viewport">
    <img id="bwSnapshot" alt="" draggable="false" hidden>
    <iframe id="bwFrame" title="The page" sandbox="allow-scripts allow-same-origin allow-forms" hidden></iframe>
    <textarea id="bwKeys" aria-label="Type into the page" aria-describedby="bwKeysHint" autocapitalize="off" autocomplete="off" autocorrect="off" spellcheck="false"></textarea>
    <p id="bwKeysHint" hidden>What you type goes into the page. Press Escape, then Tab to leave it. Under More, &quot;Read as text&quot; gives the page in words.</p>
    <span id="bwCursor" hidden></span>
    <div id="bwEmpty" class="bw-cover hidden" hidden></div>
    <div id="bwLost" class="bw-note hidden" role="status" hidden>The picture of the page has stopped. <button type="button" id="bwReconnect" class="button" data-bw="reconnect">Reconnect</button></div>
    <div id="bwWants" class="bw-note hidden" role="status" hidden>The page asks for a file. <button type="button" class="button primary" data-bw="choose-file">Choose a file</button></div>
    <div id="bwStayed" class="bw-note hidden" role="status" hidden><span id="bwStayedName" dir="auto"></span> <span><button type="button" class="button primary" data-bw="let-out">Let it out</button> <button type="button" class="icon-button" title="Dismiss" aria-label="Leave it unsent" data-bw="keep-back">${icon('close')}</button></span></div>
    <div id="bwNobody" class="bw-note hidden" role="status" hidden><span id="bwNobodyName"></span> <span><button type="button" id="bwNobodyGo" class="button primary" data-bw="go-on-as-yourself"></button> <button type="button" class="icon-button" title="Dismiss" aria-label="Go on without signing in" data-bw="go-on-as-guest">${icon('close')}</button></span></div>
    <div id="bwFile" class="bw-note hidden" role="status" hidden><span id="bwFileName" dir="auto"></span> <span><button type="button" class="button primary" data-bw="save-download">Save</button> <button type="button" class="icon-button" title="Dismiss" aria-label="Dismiss the file" data-bw="drop-download">${icon('close')}</button></span></div>
    <label id="bwDate" class="bw-note hidden" hidden>Choose here <input id="bwDateInput" class="input"></label>
    <div id="bwCompare" class="bw-cover bw-compare hidden" hidden></div>
    <div id="bwHistory" class="bw-cover bw-sheet hidden" hidden></div>
    <div id="bwText" class="bw-cover bw-sheet hidden" hidden></div>
  </div>
  <div id="bwTypeRow" class="bw-type hidden" hidden>
    <input type="text" id="bwTypeInput" class="input" aria-label="Type into the page" placeholder="Type into the page" enterkeyhint="send" autocomplete="off" dir="auto">
    <button type="button" id="bwTypeSend" class="icon-button" title="Type it" aria-label="Type it into the page">${icon('send')}</button>
  </div>`

/**
 * Tabs, sites and history rows are painted long after this has run, so their presses are told
 * apart by attribute at the root rather than wired one by one. The casts only satisfy the types:
 * the action or tab that is sent is whatever the attribute says.
 */
function wire(root: HTMLElement): void {
  onPress(root, {
    'data-bw': (action) => command(action as 'back'),
    'data-bw-session-close': (which) => command('close-session', { which: which as 'a' }),
    'data-bw-session': (which) => command('switch-session', { which: which as 'a' }),
    'data-bw-url': (_, { dataset }) => command('switch-tab', { url: dataset.bwUrl! }),
    'data-job107': (jobId, { dataset }) => command('history-rename-task', { jobId, title: dataset.title107 ?? '' }),
    'data-bw-hist-url': (url) => command('history-open', { url }),
  })
  // One button for both ways: the owner at the time of the press decides, not the one at the time
  // of wiring.
  byId('bwTakeControl').onclick = () => command(latest?.owner === 'user' ? 'return-control' : 'take-control')
  // Without a followed task the command goes out with no message named.
  byId('bwStop').onclick = () => command('stop-task', latest?.taskId ? { msgId: latest.taskId } : {})
  byId('bwMenuBtn').onclick = ({ currentTarget }) => latest && openPageMenu(currentTarget as HTMLElement, latest)
  byId<HTMLInputElement>('bwDateInput').onchange = ({ target }) => {
    const { value } = target as HTMLInputElement
    // A cleared date gives an empty value, and nothing is sent for it.
    if (value) command('viewport-text', { text: value })
  }
  const words = byId<HTMLInputElement>('bwTypeInput')
  const send = () => words.value && command('type-send', { text: words.value })
  byId('bwTypeSend').onclick = send
  words.onkeydown = (event) => {
    // An Enter that only confirms a word in an input method must not send the line half-written.
    if (event.key !== 'Enter' || isComposing(event)) return
    event.preventDefault()
    send()
  }
  wireAddress(byId<HTMLInputElement>('bwAddress'), byId('bwSuggest'))
  // A function rather than the state itself, since every new state replaces the old object.
  wirePage(() => latest)
}

/** What lies over the page goes first. A task that the user has interrupted is given back before the view closes. */
function leaveBrowserView(): boolean {
  // Each call takes away one layer, and true says that it did, so the caller has nothing more to
  // close. With the history open above a comparison, the first call ends the history and the next
  // one, once the new state has come, the comparison. False leaves the key or gesture to others.
  if (!latest?.open) return false
  // Escape beside it, as in the message field, is not about the browser.
  if (isDesktop19() && !byId('browserWorkspace').contains(document.activeElement)) return false
  if (closePageText()) return true
  // The control goes back only while the task is working. One that waits for the user keeps
  // waiting, and the view just closes.
  if (latest.history78.open) command('history-back')
  else if (latest.compare77) command('compare-end')
  else if (latest.taskId && latest.statusKey === 'working' && latest.owner === 'user') command('return-control')
  else command('workspace-closed')
  return true
}

offer({ leaveBrowserView, hasPage: (chatId) => pageOf(chatId) !== null })
shows(followChat)

/** By the class too, since other parts of the app read either. */
export function show(element: HTMLElement, isShown: boolean): void {
  // Nothing is touched when the attribute already fits, so this may be called with every state.
  if (element.hidden === !isShown) return
  element.hidden = !isShown
  element.classList.toggle('hidden', !isShown)
}

/**
 * The size of the picture at the last drawing, as "width height". A change of it is what asks for
 * a new fit.
 */
let fitted = ''
/**
 * How many downloads had been counted at the last drawing.
 */
let heardOf = 0

/**
 * What had the focus when the browser opened, to be given it back on closing.
 */
let cameFrom: Element | null = null

/** To what has opened the browser, as far as that is still there. */
function goBackTo(element: Element | null): void {
  // The body has the focus when nothing else does, so going back to it would help nobody. On a
  // desk the message field takes over; on a phone the focus is left alone.
  if (element instanceof HTMLElement && element.isConnected && element !== document.body) element.focus()
  else if (isDesktop19()) focusComposer()
}

/**
 * Waiting, partial and closed have no entry and get the plain dot.
 */
const dots: Partial<Record<WorkspaceState['statusKey'], string>> = {
  working: 'working',
  connecting: 'working',
  completed: 'done',
  failed: 'stopped',
  stopped: 'stopped',
}

/**
 * The opening or closing comes first, because the rest is drawn only while the browser is open. A
 * closed one keeps its old drawing and sends no commands from here; the first state after it opens
 * brings everything up to date.
 */
function update(state: WorkspaceState): void {
  const root = byId('browserWorkspace')
  openOrClose(root, state)
  if (!state.open) return
  // Whoever comes back to it finds it as it was.
  if (state.isGone && !document.hidden) command('bring-back')
  showWork(root, state)
  showTabs(state)
  showAddress(root, state)
  showPlaces(state)
  showPicture(state)
  // A page that was made for another place than this one.
  const form = `${state.shotW} ${state.shotH}`
  // Asked once for each change: a second state with the same width and height finds its form in
  // fitted and stays quiet. Without that, every state would ask again. A width of 0 asks for
  // nothing.
  if (state.hasLiveSession && state.shotW && form !== fitted) command('viewport-size')
  fitted = form
  showCover(state)
  showNews(state)
  showDates(state.dateField)
  show(byId('bwTypeRow'), state.typeRowVisible)
  showCompared(state.compare77)
  showHistory(state.history78)
}

/**
 * The old state has to be read before it is replaced, and it is replaced even when nothing opens
 * or closes, since the buttons and Escape rely on it. Where the focus stands is also noted before
 * the panel is hidden, because an element that is hidden loses it.
 */
function openOrClose(root: HTMLElement, state: WorkspaceState): void {
  const wasOpen = latest?.open ?? false
  latest = state
  if (state.open === wasOpen) return
  const hadFocus = root.contains(document.activeElement)
  if (state.open) cameFrom = document.activeElement
  show(root, state.open)
  byId('app').classList.toggle('bw-open', state.open)
  // If the user was already typing elsewhere, closing must not pull the focus away from there.
  if (!state.open && hadFocus) goBackTo(cameFrom)
}

/** What is being done there, and by whom. */
function showWork(root: HTMLElement, state: WorkspaceState): void {
  const isUsers = state.owner === 'user'
  const { hasLiveSession } = state
  // The key alone isn't enough: an open page without any task is called "working" too. Only with a
  // task do the clock, the Stop button and the activity make sense.
  const isAtWork = ['working', 'connecting', 'waiting'].includes(state.statusKey) && state.taskId !== null
  root.classList.toggle('bw-driven', isUsers)
  root.classList.toggle('bw-debug-on', isAtWork && !isUsers)
  root.classList.toggle('bw-waiting', hasLiveSession && state.statusKey === 'waiting')
  // The user's own mark goes before the state of the task, but only while there is a page to
  // drive.
  byId('bwStatusDot').className = `bw-dot ${isUsers && hasLiveSession ? 'user' : (dots[state.statusKey] ?? '')}`
  // What the task is doing right now comes first, then the page's own name, and last the host or
  // the general title.
  setText('bwTaskTitle', (isAtWork && state.activity) || state.pageTitle || state.title)
  setText('bwStatusLine', state.statusLine)
  byId('bwStatusLine').classList.toggle('passing', state.isPassing && hasLiveSession)
  // When keys can't go to the page, Tab should pass the field by instead of stopping where typing
  // does nothing.
  byId('bwKeys').tabIndex = hasLiveSession && isUsers ? 0 : -1
  // Zero stops the clock and hides it.
  showTime(isAtWork ? state.taskStartedAt : 0)
  byId('bwStop').hidden = !(hasLiveSession && isAtWork)
  // A page that nobody works in is the user's anyway.
  showDriver(hasLiveSession && (isAtWork || !isUsers), isUsers, state.doneLabel)
}

function showAddress(root: HTMLElement, state: WorkspaceState): void {
  // A tab in the user's own Chrome has no live session here, yet it can go back, forward and
  // reload like any page.
  const hasPage = state.hasLiveSession || state.isOwn
  byId<HTMLButtonElement>('bwNavBack').disabled = !(hasPage && state.canGoBack)
  byId<HTMLButtonElement>('bwForward').disabled = !(hasPage && state.canGoForward)
  byId<HTMLButtonElement>('bwReload').disabled = !hasPage
  // Two pages are the most, so the button goes away with the second one.
  byId('bwNewTab').hidden = !state.hasLiveSession || state.browserTabs.length > 1
  const address = byId<HTMLInputElement>('bwAddress')
  const shown = state.nextUrl || state.currentUrl
  // While the user is in the field their text stays, even if the page moves on meanwhile. The
  // address catches up with the first state after they leave it.
  if (document.activeElement !== address && address.value !== shown) address.value = shown
  root.classList.toggle('bw-loading', state.nextUrl !== '')
}

/** Lines above the page: what it wants, couldn't send or has sent. */
function showNews(state: WorkspaceState): void {
  const { stayed, file } = state
  show(byId('bwLost'), state.lost && state.hasLiveSession)
  show(byId('bwWants'), state.wantsFile)
  show(byId('bwStayed'), stayed !== null)
  setText('bwStayedName', `The page can’t send ${stayed ? `“${stayed}”` : 'what was typed'} without your yes.`)
  // The line about a held-back press goes first, so the two don't ask for a decision at the same
  // time.
  show(byId('bwNobody'), state.isNobodys && stayed === null)
  if (state.isNobodys) {
    const words = browserSays(openChat())
    setText('bwNobodyName', words('account.none'))
    setText('bwNobodyGo', words('account.own'))
  }
  // The count is compared, not the file, so two files with the same name are both told. From 1 to
  // 2 sends one notice. If the count falls back to 0, heardOf follows it down, and the next file
  // is news again.
  if (state.downloaded > heardOf) command('notice-download')
  heardOf = state.downloaded
  show(byId('bwFile'), file !== null)
  setText('bwFileName', file ? `The page has sent ${inQuotes(file.name)}.` : '')
}

/**
 * The owner and the words on the button are kept together in data-owner, such as "user Done" or
 * "ai". While they stay the same nothing is painted, and when a waiting task names its own words
 * the button changes although the owner doesn't. Whether it shows at all is set before that check,
 * since it can change by itself.
 */
function showDriver(hasLiveSession: boolean, isUsers: boolean, done: string): void {
  const button = byId('bwTakeControl')
  button.hidden = !hasLiveSession
  const owner = isUsers ? `user ${done}` : 'ai'
  if (button.dataset.owner === owner) return
  button.dataset.owner = owner
  button.classList.toggle('primary', !isUsers)
  // The plain word "Done" says too little to a screen reader and is spelled out; words that a task
  // has chosen are read as they are.
  const handBack = done === 'Done' ? 'Done — hand the browser back to Vexora' : done
  const label = isUsers ? handBack : 'Take control of the browser'
  button.title = label
  button.setAttribute('aria-label', label)
  // What is written there while a task drives is told to the task: a password would reach a model.
  const words = byId<HTMLInputElement>('bwTypeInput')
  words.placeholder = isUsers ? 'Type into the page' : 'Tell the task something'
  words.setAttribute('aria-label', words.placeholder)
  paint(
    button,
    isUsers
      ? html`${icon('check')} ${done}`
      : html`<span>Take control<span class="bw-wide"> of the browser</span></span>`,
  )
}

/** The browser of the page would open a window of its own for it, which nobody sees. */
function showDates(kind: string): void {
  // The field takes on the kind that the page asks for, so the user's own browser offers its
  // picker. A new kind also empties it, because a day left from before would mean nothing as a
  // time. With the same kind, what was chosen stays.
  const field = byId<HTMLInputElement>('bwDateInput')
  show(byId('bwDate'), kind !== '')
  if (!kind || field.type === kind) return
  field.type = kind
  field.value = ''
}

/**
 * The running timer, and the start it counts from. A start of 0 means that no clock runs.
 */
let ticking: ReturnType<typeof setInterval> | undefined
let since = 0

/** How long the task has been at work, also after a reload. */
function showTime(start: number): void {
  // Each state calls this. For the same start the timer goes on undisturbed; a different one ends
  // it first, or two would write into the same place.
  if (start === since) return
  since = start
  clearInterval(ticking)
  byId('bwDebugTimer').hidden = !start
  if (!start) return
  const tick = () => {
    // A start that lies ahead of this device's clock counts as 0 seconds. After 125 seconds the
    // text is "2m 05s".
    const seconds = Math.max(0, Math.floor((Date.now() - start) / 1000))
    setText('bwDebugTimer', `${Math.floor(seconds / 60)}m ${String(seconds % 60).padStart(2, '0')}s`)
  }
  // Once at the start, or the time of the last task would stand there for a second.
  tick()
  ticking = setInterval(tick, 1000)
}

function showTabs({ browserTabs, hasLiveSession }: WorkspaceState): void {
  const strip = byId('bwBrowserTabs')
  // Each row goes with a key, the name of its slot, by which it is known from one painting to the
  // next.
  const rows = browserTabs.map(({ id, title, active, favLetter, favColor }): [string, Markup] => [
    id,
    html`<div class="bw-btab ${active && 'active'}"><button type="button" data-bw-session="${id}" aria-pressed="${String(active)}">${tile({ favLetter, favColor })}<span dir="auto">${title}</span></button><button type="button" class="icon-button" data-bw-session-close="${id}" title="Close tab" aria-label="Close tab: ${title}">${icon('close')}</button></div>`,
  ])
  // With one page there is nothing to compare. The key can't clash with a tab, as those are called
  // "a" and "b".
  if (rows.length > 1)
    rows.push([
      'compare',
      html`<button type="button" class="button quiet bw-compare-btn" data-bw="compare">Compare</button>`,
    ])
  // One page alone needs no tab, unless it is the other one that was closed.
  const isShown = browserTabs.length > 1 || (browserTabs.length > 0 && !hasLiveSession)
  show(strip, isShown)
  // A hidden strip keeps its old rows; they are brought up to date before anyone sees them again.
  if (isShown) paintRows(strip, rows)
}

/** Where one has been, and in which browser: for wide screens. On others the menu has the sites. */
function showPlaces({ tabs, hasLiveSession, isOwn, modeStatus }: WorkspaceState): void {
  const sites = tabs.map(({ host, url, active, favLetter, favColor }): [string, Markup] => [
    host,
    html`<button type="button" class="bw-wtab" data-bw-url="${url}" aria-pressed="${String(active)}">${tile({ favLetter, favColor })} ${host.replace(/^www\./, '')}</button>`,
  ])
  // Without a page they stand in its place, and the one that is open needs no way to itself.
  paintRows(byId('bwWorkspaceTabs'), (hasLiveSession || isOwn) && sites.length > 1 ? sites : [])
  setText('bwModeStatus', modeStatus.text)
  byId('bwModeRow').title = modeStatus.text
  byId('bwModeRow').firstElementChild!.classList.toggle('done', modeStatus.isReady)
}

/**
 * What the cover was last painted for.
 */
let covered = ''

/** What stands in the place of a page: where to go, or that one is on its way, or is closed. */
function showCover({ hasLiveSession, statusKey, currentUrl, isOwn, snapshot, tabs, statusText }: WorkspaceState): void {
  const cover = byId('bwEmpty')
  // A page that is open but has no picture yet would show as an empty space, so it counts as still
  // coming.
  const isOnItsWay = statusKey === 'connecting' || (hasLiveSession && !snapshot)
  // The cases are asked in order. The user's own Chrome goes before all else, as there is no page
  // here to draw. An empty kind means that the page itself is to be seen. Without a session, an
  // address together with a last picture gives "closed", and anything less gives "new".
  const kind = isOwn
    ? `own ${currentUrl}`
    : isOnItsWay
      ? 'way'
      : hasLiveSession
        ? ''
        : currentUrl && snapshot
          ? 'closed'
          : 'new'
  show(cover, kind !== '')
  // The key is, for example, "new Browser closed 3". While a page is coming the status is left
  // out, since each change of its words would paint the spinner anew and make it jump.
  const key = `${kind} ${kind === 'way' ? '' : statusText} ${tabs.length}`
  // When the page is to be seen the old key stays, so the same cover can return later without
  // being painted again.
  if (!kind || covered === key) return
  covered = key
  // Only a closed page has a last picture behind the cover that is worth seeing through it.
  cover.classList.toggle('bw-veil', kind === 'closed')
  if (isOwn)
    return void paint(
      cover,
      html`<div class="empty">${icon('web')}<h3>${lvHost102(currentUrl)} is open in your Chrome</h3><p>Use it there directly, and I work in the same tab. An address that you type above opens there too.</p><button type="button" class="button primary" data-bw="let-go">Let go</button></div>`,
    )
  if (kind === 'way')
    return void paint(cover, html`<div class="empty"><span class="spinner"></span><p>Opening the page…</p></div>`)
  if (kind === 'closed')
    return void paint(
      cover,
      html`<div class="empty card"><strong>This page is closed</strong><button type="button" class="button primary" data-bw="navigate">Open it again</button></div>`,
    )
  const visited = tabs.map(
    ({ url, host, favLetter, favColor }) =>
      html`<button type="button" class="row" data-bw-url="${url}">${tile({ favLetter, favColor })}<span class="row-text">${host}</span></button>`,
  )
  paint(
    cover,
    html`<div class="empty">${icon('web')}<h3>Where to?</h3><p>Type an address or a search above, or tell Vexora in the chat what to open.</p><div class="bw-sites">${visited}</div></div>`,
  )
}

/**
 * The pair that is drawn now. It is compared as an object: a state hands the same one on, and a
 * new comparison makes a new one, even for the same two addresses.
 */
let compared: WorkspaceState['compare77'] = null

function showCompared(pair: WorkspaceState['compare77']): void {
  if (compared === pair) return
  compared = pair
  const place = byId('bwCompare')
  show(place, pair !== null)
  // The pictures are taken out as well as hidden, so that the page doesn't hold on to them.
  if (!pair) return void paint(place, [])
  // If a tab gave no picture, its address stands there alone.
  const side = ({ img, url }: typeof pair.a, id: string) =>
    html`<figure>${img && html`<img id="${id}" src="${img}" alt="${url}">`}<figcaption>${url}</figcaption></figure>`
  paint(
    place,
    html`<div class="bw-sheet-head"><h3>Both tabs</h3><button type="button" class="icon-button" title="Close" aria-label="Close the comparison" data-bw="compare-end">${icon('close')}</button></div>
      <div class="bw-pair">${side(pair.a, 'bwCompareA')}${side(pair.b, 'bwCompareB')}</div>`,
  )
}
