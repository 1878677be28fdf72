/*
 * Answers the events that the workspace's controls send: the action named in an event picks a
 * handler from one table, which gets the remaining fields and runs under a guard. The handlers
 * work in the page, change the workspace's own state or put a line in the status. Clicks, keys,
 * scrolling and typing go through doInPage, which keeps them in the user's order. The handlers
 * share lv102, with the page on screen, and bw27, with the workspace's panels. A click also
 * prepares later typing: it leaves lastTap and fieldType, and the text field below the page needs
 * one of them before it sends.
 */
import { mcExplain19 } from '#browser/chrome/explain'
import { ownTabOf } from '#browser/chrome/held'
import { doInOwnTab } from '#browser/chrome/orders'
import { letGoOfChrome, refreshHeld } from '#browser/chrome/tabs-in-use'
import { lvClose102, lvGo102, lvOpen102, lvRemint102, lvStopTask13 } from '#browser/live/open-page'
import { actOnScreen, lvPaintStatus13, lvSetStatus102, lvShow102, stepOnScreen } from '#browser/live/panel'
import { lv102, type SlotName } from '#browser/live/record'
import { sentences } from '#browser/live/sentences'
import { pageSize } from '#browser/live/size'
import { lvAct, tabOnScreen, whyOf } from '#browser/live/worker'
import { mostTyped } from '#browser/run/act'
import { goOnAs, mayComeBack } from '#browser/run/as-user'
import { followPicture, lvMarkCursor13 } from '#browser/run/picture'
import { lvToggleDrive5 } from '#browser/run/take-over'
import { isSessionLocked } from '#browser/sessions'
import { askToStop } from '#browser/stop-task'
import { lvFeedInstruction145 } from '#browser/task/further-wishes'
import { isAtWork } from '#browser/task/latest'
import { lvIsDriving13 } from '#browser/task/runs'
import { doInPage } from '#browser/workspace/do-in-page'
import { dropDownload, giveFile, noticeDownload, saveDownload } from '#browser/workspace/file-field'
import { askToClearHistory, exportHistory, findVisits, openHistory } from '#browser/workspace/history-commands'
import { openPageText } from '#browser/workspace/page-text'
import { bwPublish27 } from '#browser/workspace/publish'
import { bw27 } from '#browser/workspace/record'
import { COMMAND } from '#browser/workspace/send'
import { siteNow } from '#browser/workspace/state'
import { lvCloseSession77, lvCompare77, lvNewSession77, lvSwitchSession77 } from '#browser/workspace/tabs'
import { raiseKeyboard } from '#browser/workspace/typing'
import { writeInComposer } from '#chats/writing/composer'
import { guard } from '#core/guard'
import { state } from '#core/state'
import { copyText } from '#kit/clipboard'
import { byId } from '#kit/page'
import { matches, widths } from '#kit/screen-size'
import { handOn } from '#kit/share-sheet'
import { ownProfile } from '#rules/pages/browser-profiles'
import { inPieces } from '#rules/text'
import type { Typed } from '#rules/wire/live-view-routes'

type Nothing = Record<never, never>

/** Everything that a control of the workspace can ask for, and what it tells with it. */
export interface Commands {
  'workspace-opened': Nothing
  'workspace-closed': Nothing
  'stop-task': { msgId?: string }
  'take-control': Nothing
  'return-control': Nothing
  /** The page is nobody's, and the user wants their sign-ins there. */
  'go-on-as-yourself': Nothing
  /** They do without, and hear no more of it at that site. */
  'go-on-as-guest': Nothing
  /** Without an address: what stands in the address field. */
  navigate: { url?: string }
  back: Nothing
  forward: Nothing
  reload: Nothing
  'switch-tab': { url: string }
  'new-tab': Nothing
  'copy-url': Nothing
  'share-url': Nothing
  'open-in-phone': Nothing
  'tool-hand': Nothing
  'tool-copy': Nothing
  'tool-clip': Nothing
  'type-send': { text: string }
  /** As parts of the picture's width and height. */
  'viewport-click': { fx: number; fy: number }
  /** Down as part of the height, across in pixels of the page, where something smaller than the page is to move. */
  'viewport-pan': { dyFrac: number; dx?: number; x?: number; y?: number }
  /** A mouse over the page: what is under it shows, and what is held moves with it. */
  'viewport-pointer': { kind: 'move' | 'down' | 'up'; x: number; y: number; count?: number; button?: 'right' }
  'viewport-text': { text: string }
  'viewport-key': { key: string }
  /** A tap while the assistant is driving. */
  'viewport-refused': Nothing
  'viewport-size': Nothing
  'copy-selection': { cut: boolean }
  'choose-file': Nothing
  'notice-download': Nothing
  'save-download': Nothing
  'drop-download': Nothing
  /** What the page can't send without a yes may go, or the user hears no more of it. */
  'let-out': Nothing
  'keep-back': Nothing
  'page-text': Nothing
  'new-session': Nothing
  'switch-session': { which: SlotName }
  'close-session': { which: SlotName }
  /** The page that the server has ended meanwhile. */
  'bring-back': Nothing
  compare: Nothing
  'compare-end': Nothing
  reconnect: Nothing
  /** The tabs in the user's own Chrome are theirs alone again. */
  'let-go': Nothing
  'show-history': Nothing
  'history-search': { q: string }
  'history-open': { url: string }
  'history-back': Nothing
  'history-rename-task': { jobId: string; title: string }
  'history-export': Nothing
  'history-clear': Nothing
}

/**
 * Read at the moment of the press, so that stopping goes to the task in the message while that is
 * at work, and to lvStopTask13 otherwise.
 */
const hasTask = () => isAtWork(lv102.taskMsg?.lvTask)

/**
 * The mapped type demands a handler for every action in Commands, so a new action does not compile
 * until it is answered here. A function listed by name gets the fields object as its first
 * argument, even where the action carries no fields.
 */
const handlers: { [Action in keyof Commands]: (fields: Commands[Action]) => unknown } = {
  'workspace-opened': lvShow102,
  'workspace-closed': lvClose102,
  'stop-task': () => (hasTask() ? askToStop(lv102.taskMsg) : lvStopTask13()),
  'take-control': lvToggleDrive5,
  'return-control': lvToggleDrive5,
  'go-on-as-yourself': () => goOnAs(ownProfile(lv102.profile)),
  'go-on-as-guest': () => {
    bw27.guestAt = siteNow(lv102)
    bwPublish27()
  },
  navigate: ({ url }) => {
    // A given address is written into the field first, so that the field and the page agree; a
    // missing or empty one leaves what the user typed, and that is opened.
    const field = byId<HTMLInputElement>('bwAddress')
    if (url) field.value = url
    field.blur()
    return lvGo102(field.value, true)
  },
  back: () => lvNav102('back'),
  forward: () => lvNav102('forward'),
  reload: () => lvNav102('reload'),
  'switch-tab': ({ url }) => lvGo102(url),
  'new-tab': () => {
    // No page is opened yet: the field is only emptied and focused, and the page on screen stays
    // until an address is sent.
    byId<HTMLInputElement>('bwAddress').value = ''
    byId('bwAddress').focus()
  },
  'copy-url': copyAddress,
  'tool-copy': copyAddress,
  'share-url': share,
  'open-in-phone': openOutside,
  'tool-hand': () => {
    // Both viewport-click and viewport-pointer look at this switch and do nothing while it is off;
    // scrolling and keys do not depend on it.
    lv102.tapMode13 = !lv102.tapMode13
    lvSetStatus102(
      lv102.tapMode13 ? 'Pointer on — tap the page to click.' : 'Pointer off — taps on the page will not click.',
    )
  },
  'tool-clip': async () => {
    const field = byId<HTMLInputElement>('bwAddress')
    // Over plain http a page can't read it: there the user pastes by hand.
    const text = window.isSecureContext ? await navigator.clipboard.readText().catch(() => '') : ''
    // A refused or empty clipboard leaves the field's text as it was. Setting a value from script
    // fires no input event, so one is sent by hand below for whoever listens to the field.
    if (text) field.value = text
    field.focus()
    field.dispatchEvent(new Event('input'))
  },
  'type-send': ({ text }) => bwTypeSend27(text),
  'viewport-click': bwViewportClick27,
  'viewport-pan': ({ dyFrac, dx = 0, ...place }) => {
    // The tapped point is forgotten because after scrolling something else may lie there, and the
    // next text would otherwise be typed at the old spot.
    lv102.lastTap = null
    // The share of the height becomes pixels of the page: 0.5 of a picture 800 high scrolls by
    // 400. While no height is known, 600 stands in, and the same gesture gives 300.
    doInPage({ action: 'scroll', dy: Math.round(dyFrac * (lv102.shotH || 600)), dx: Math.round(dx), ...place })
  },
  'viewport-pointer': (pointer) => {
    // Mouse movement comes in great numbers, so it is dropped without a word when the user is not
    // driving or the pointer is off.
    if (!lvIsDriving13() || !lv102.tapMode13) return
    doInPage({ action: 'pointer', ...pointer }, ({ cursor = '' }) => {
      byId('bwSnapshot').style.cursor = cursor
    })
  },
  'viewport-text': ({ text }) => typeInPieces(text),
  'viewport-key': ({ key }) => doInPage({ action: 'key', key }),
  'viewport-refused': () => lvSetStatus102('Vexora is driving — take control to click yourself.'),
  'viewport-size': fitPage,
  'copy-selection': copySelection,
  'choose-file': giveFile,
  'notice-download': noticeDownload,
  'save-download': saveDownload,
  'drop-download': dropDownload,
  'let-out': () => answerStayed('yes'),
  'keep-back': () => answerStayed('no'),
  'page-text': openPageText,
  'let-go': letGoOfChrome,
  'new-session': async () => {
    if (await mayComeBack(lv102.url, lv102.profile)) await lvNewSession77()
  },
  'switch-session': ({ which }) => lvSwitchSession77(which),
  'close-session': ({ which }) => lvCloseSession77(which),
  'bring-back': async () => {
    // Marked before the first wait, so that the state already says the page is on its way while
    // mayComeBack is still being answered. Address and profile are also read before it, and a
    // change meanwhile does not alter what is opened.
    if (lv102.gone) lv102.gone.isComing = true
    const { url, profile } = lv102
    if (!(await mayComeBack(url, profile))) {
      // Looked up again rather than kept from before the wait, since the record may have been
      // cleared in between. The mark has to be taken back, or the page would count as coming
      // although nothing opens it.
      if (lv102.gone) lv102.gone.isComing = false
      return bwPublish27()
    }
    // What was typed there is gone.
    if (await lvOpen102(url, { profile })) lvSetStatus102('The page had ended, and is open again.')
  },
  compare: lvCompare77,
  'compare-end': () => {
    bw27.compare77 = null
    bwPublish27()
  },
  reconnect: async () => {
    // Three cases, in this order: the user's own Chrome has no session to renew, so only the held
    // tabs are looked up; without frame mode lvRemint102 takes over; with it, the lost mark goes
    // and the picture is followed again.
    if (isInOwnChrome()) {
      await refreshHeld()
      return lvSetStatus102('Connection checked.')
    }
    if (!lv102.frameMode) return lvRemint102(true)
    lv102.lost = false
    followPicture()
    lvPaintStatus13()
  },
  'show-history': openHistory,
  'history-search': ({ q }) => findVisits(q),
  'history-open': ({ url }) => {
    bw27.history78.open = false
    return lvGo102(url)
  },
  'history-back': () => {
    bw27.history78.open = false
    bwPublish27()
  },
  // Nothing is sent: the user says how it is to be called.
  'history-rename-task': ({ jobId, title }) => {
    // Without a job id the sentence below would name no task, so the composer stays untouched.
    if (!jobId) return
    // There the browser lies over the chat.
    if (!matches(`(min-width: ${widths.lists}px)`)) lvClose102()
    const name = title.slice(0, 100)
    // A page may have named it.
    writeInComposer(`Rename the browser task ${jobId} "${name}" to — `, { pasted: [name] })
  },
  'history-export': exportHistory,
  'history-clear': askToClearHistory,
}

/** Each control of the workspace, and whoever else sends such an event, is answered here. */
export function listenForCommands(): void {
  // An event sent without a detail has null there; the empty object then leads to no action and so
  // to no handler.
  document.addEventListener(COMMAND, (event) => bwOnCommand27((event as CustomEvent).detail ?? {}))
}

export function bwOnCommand27({ action, ...fields }: { action?: string }): void {
  // Only the table's own keys count. A plain lookup would also find inherited names such as
  // "toString" and call them as if they were handlers.
  const handler = Object.hasOwn(handlers, action ?? '') ? handlers[action as keyof Commands] : undefined
  // The async wrapper turns an error thrown at once into a rejected promise, so guard meets both
  // kinds of failure in the same form. The handler's result is dropped.
  void guard(`The browser's "${action}"`, async () => void (await handler?.(fields as never)), undefined)
}

/**
 * A session takes precedence: a tab held for the current chat counts only while lv102 has no
 * sessionId.
 */
const isInOwnChrome = () => !lv102.sessionId && ownTabOf(state.currentChatId ?? '') !== null

/**
 * Serves both kinds of page. In the user's own Chrome the order's answer is itself the status
 * text; in a session the step is made on screen and the status painted anew. Failures are worded
 * by whichever side was asked.
 */
async function lvNav102(action: 'back' | 'forward' | 'reload'): Promise<void> {
  const isOwn = isInOwnChrome()
  if (!lv102.sessionId && !isOwn) return lvSetStatus102(sentences.noPage)
  lvSetStatus102('Working…')
  try {
    if (isOwn) return lvSetStatus102(await doInOwnTab({ does: action }))
    await stepOnScreen(action)
    lvPaintStatus13()
  } catch (error) {
    lvSetStatus102(isOwn ? mcExplain19(error) : sentences.navigationFailed(whyOf(error)))
  }
}

function typeInPieces(
  text: string,
  at?: { x: number; y: number } | null,
  done?: (answer: Partial<Typed>) => void,
): void {
  // Only the first piece carries the tapped point. The later ones go without coordinates, so they
  // continue where the caret stands instead of clicking again, and doInPage may join them while
  // they wait.
  const pieces = inPieces(text, mostTyped)
  for (const [place, piece] of pieces.entries()) {
    const isLast = place === pieces.length - 1
    doInPage({ action: 'type', text: piece, ...(place === 0 && at) }, isLast ? done : undefined)
  }
}

/** From the field below the page, which is there for phones and for whoever would rather write first. */
function bwTypeSend27(text: string): void {
  const { sessionId, lastTap, fieldType } = lv102
  if (!text) return
  if (!sessionId) return void lvSetStatus102(sentences.noPage)
  const task = lv102.taskMsg
  // While the assistant drives, the text goes to the task instead of the page. The field is
  // emptied only if the instruction was taken, so refused words are still there to send again.
  if (task && isAtWork(task.lvTask) && !lvIsDriving13()) {
    // What is said to whoever drives is no text for the page.
    if (lvFeedInstruction145(task, text)) byId<HTMLInputElement>('bwTypeInput').value = ''
    return
  }
  if (isSessionLocked(sessionId) && !lvIsDriving13()) return
  // One of the two is enough. After a first text lastTap is null, yet fieldType from the click
  // still stands, so a second text passes here and goes on at the caret without a new tap.
  if (!lastTap && fieldType === null) return void lvSetStatus102('Tap the field on the page first, then type.')
  lvSetStatus102('Typing...')
  typeInPieces(text, lastTap, ({ focused }) => {
    // The next words go on where these end.
    lv102.lastTap = null
    byId<HTMLInputElement>('bwTypeInput').value = ''
    lvSetStatus102(focused === undefined || isTextField(focused) ? sentences.typed : sentences.notTyped)
  })
}

/**
 * Kinds of input element that show no caret and take no typed letters.
 */
const noText = /^(?:button|submit|checkbox|radio|file|hidden|image|range|color)$/i

/**
 * An input of type "checkbox" gives false, one of type "email" true, and a textarea passes by its
 * tag. With no focused element, or with another tag such as a div, the answer is false.
 */
function isTextField(field: Typed['focused']): boolean {
  return Boolean(field && /^(?:input|textarea)$/i.test(field.tag) && !noText.test(field.type))
}

function bwViewportClick27({ fx, fy }: Commands['viewport-click']): void {
  const { sessionId, shotW, shotH, tapMode13 } = lv102
  // Without the picture's size the parts could not be turned into pixels, so such a click is
  // dropped along with those made while not driving.
  if (!sessionId || !lvIsDriving13() || !tapMode13 || !shotW || !shotH) return
  // Written as a negated range so that NaN is turned away too: every comparison with it is false.
  if (!(fx >= 0 && fx <= 1 && fy >= 0 && fy <= 1)) return
  // With a picture of 800 by 600, fx 0.25 and fy 0.5 become the point 200, 300.
  const point = { x: Math.round(fx * shotW), y: Math.round(fy * shotH) }
  // Set before the page answers, so that text sent right after the tap already has its place.
  lv102.lastTap = point
  lvMarkCursor13(point.x, point.y)
  doInPage({ action: 'click', ...point }, ({ focused = null }) => {
    // A text field without a stated type counts as "text"; null means that the tap focused nothing
    // to type in, and bwTypeSend27 reads it that way.
    lv102.fieldType = focused && isTextField(focused) ? focused.type || 'text' : null
    raiseKeyboard(lv102.fieldType)
    bwPublish27()
  })
}

async function answerStayed(say: 'yes' | 'no'): Promise<void> {
  const { stayed } = lv102
  if (!stayed) return
  // Cleared before the request goes out: a second press then finds nothing to answer, and the id
  // is taken from the copy above.
  lv102.stayed = null
  bwPublish27()
  const { came } = await actOnScreen({ action: 'answer', held: stayed.id, say })
  if (say === 'yes')
    lvSetStatus102(came === 'out' ? 'It has gone out.' : 'It may go out now. Please press it once more.')
}

/**
 * Session, width and height last asked for, as one string, so that a new session is asked again
 * even at the same size.
 */
let size = ''

/** The page arranges itself for the room that it has. */
async function fitPage(): Promise<void> {
  const { w, h } = pageSize()
  const { sessionId } = lv102
  if (!sessionId || (w === lv102.shotW && h === lv102.shotH) || size === `${sessionId} ${w} ${h}`) return
  // Noted before the wait, because size events can follow each other quickly and would otherwise
  // send the same request again while the first is under way.
  size = `${sessionId} ${w} ${h}`
  await lvAct({ ...tabOnScreen(), action: 'resize', w, h }).catch(() => undefined)
}

async function copySelection({ cut }: { cut: boolean }): Promise<void> {
  const tab = tabOnScreen()
  const { result } = await lvAct({ ...tab, action: 'runcode', code: selectedText })
  // An empty selection or a failed copy ends it here, before the cut, so nothing is deleted that
  // did not reach the clipboard.
  if (!result || !(await copyText(result))) return
  // Deleting goes through the queue like any other key, and so stays in order with what the user
  // types next.
  if (cut) doInPage({ action: 'key', key: 'Delete' })
  lvSetStatus102(cut ? 'Cut.' : 'Copied.')
  byId('bwKeys').focus({ preventScroll: true })
}

/**
 * Runs inside the page, not here, so it can use nothing from this module. A field's own selection
 * is tried first, as getSelection does not dependably cover text in inputs: "hello" selected from
 * 1 to 4 gives "ell". A password field yields nothing.
 */
const selectedText = `(() => {
  const field = document.activeElement
  if (field?.type === 'password') return ''
  const own = field && 'selectionStart' in field ? field.value.slice(field.selectionStart, field.selectionEnd) : ''
  return own || String(getSelection())
})()`

async function copyAddress(): Promise<void> {
  if (!lv102.url) return lvSetStatus102('No page open.')
  lvSetStatus102((await copyText(lv102.url)) ? 'Page address copied.' : 'Copy not available here.')
}

async function share(): Promise<void> {
  const { url } = lv102
  if (!url) return lvSetStatus102('Nothing to share yet.')
  // Only the two outcomes that the user could not see for themselves get a line; any other result
  // leaves the status as it is.
  const done = await handOn({ text: url, sheet: { url }, toApp: true })
  if (done === 'copied') lvSetStatus102('Page address copied — sharing is not available here.')
  if (done === 'failed') lvSetStatus102('Copy not available here.')
}

/**
 * Prefers the Android app's bridge where the page runs inside it. Elsewhere a new tab opens with
 * noopener, so the opened page gets no handle on this window.
 */
function openOutside(): void {
  const { url } = lv102
  if (!url) return void lvSetStatus102('No page open.')
  try {
    if (window.VexoraAndroid?.openExternalPage) window.VexoraAndroid.openExternalPage(url)
    else window.open(url, '_blank', 'noopener')
  } catch {
    lvSetStatus102('Could not open the page outside.')
  }
}
