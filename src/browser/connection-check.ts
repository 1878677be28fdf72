/*
 * Asks the user's own Chrome and the server's browser at the same time how they stand, and joins
 * both answers into one state. Each side turns its own failures into a state and a line, so one
 * that fails never hides the other. The result goes three ways: into `view`, from which the
 * settings row is drawn, into a notice, and back to the caller.
 */
import { getConnectionState, isConfigured, statusLine } from '#browser/chrome/transport'
import { repaint } from '#core/shows'
import { state } from '#core/state'
import { html, type Markup } from '#kit/markup'
import { notify20 } from '#kit/notices'
import { isDesktop19 } from '#kit/screen-size'
import { TIMED_OUT } from '#relay/deadline'
import { lvPost5 } from '#relay/live-view'
import { messageOf } from '#rules/text'

/** Tries both browsers that a task can run in, and says how each of them stands. */

type SideState = 'connected' | 'disconnected' | 'unavailable' | 'error'

export interface Side {
  state: SideState
  line: string
}

export interface BrowserCheck {
  state: SideState
  myChrome: Side
  cloud: Side
}

/** Where one side is worse, that is what both are. */
const worstFirst: readonly SideState[] = ['error', 'disconnected', 'unavailable', 'connected']
/**
 * Chrome's states that count as disconnected. Whatever is neither here nor "connected" is an
 * error, such as "timeout".
 */
const waits: readonly string[] = ['paused', 'not_connected', 'stale_id']

/**
 * Kept outside the row, because the row is drawn anew with each repaint and has to find the last
 * result again. An empty state means that no check has been started.
 */
const view: { state: SideState | 'checking' | ''; lines: string[] } = { state: '', lines: [] }

/** A saved id alone proves nothing: the extension has to answer. */
export async function checkMyChrome177(): Promise<Side> {
  if (!isConfigured()) return { state: 'unavailable', line: 'My Chrome: not configured' }
  try {
    const state = await getConnectionState()
    const side = state === 'connected' ? state : waits.includes(state) ? 'disconnected' : 'error'
    return { state: side, line: statusLine(state) }
  } catch {
    return { state: 'error', line: 'My Chrome: check failed' }
  }
}

const cloudMs = 10_000

/**
 * It never rejects, and neither does `checkMyChrome177`. `Promise.all` relies on that: one
 * rejection would leave the row at "checking" with its button disabled.
 */
export async function checkCloud177(): Promise<Side> {
  try {
    const { limits, browser } = await lvPost5('/limits', null, cloudMs)
    // The server may be there, and no browser on it.
    if (browser && !browser.ready) return { state: 'error', line: `Browser: ${browser.reason}` }
    // Missing limits count as 0 seconds, and so does anything that rounds to 0: then no use is
    // mentioned. 37.6 becomes "38 of 600 seconds".
    const seconds = Math.round(limits?.usedBrowserTimeSeconds ?? 0)
    const used = seconds > 0 ? ` — ${seconds} of 600 seconds used today` : ''
    return { state: 'connected', line: `Browser: available${used}` }
  } catch (error) {
    return { state: 'error', line: `Browser: check ${messageOf(error) === TIMED_OUT ? 'timed out' : 'failed'}` }
  }
}

export async function runBrowserCheck22(): Promise<BrowserCheck> {
  show('checking', 'Checking browser connection…')
  const [myChrome, cloud] = await Promise.all([checkMyChrome177(), checkCloud177()])
  // The first state in the order that either side has: "connected" and "disconnected" give
  // "disconnected". Something is always found, since the list holds each `SideState`; a new one
  // has to be added there too.
  const state = worstFirst.find((one) => one === myChrome.state || one === cloud.state)!
  show(state, myChrome.line, cloud.line)
  const missing = [myChrome, cloud].filter((side) => side.state !== 'connected')
  if (missing.length === 0)
    notify20('done', 'Browser check passed — My Chrome and Vexora’s browser are both connected.')
  else if (missing.length === 1) notify20('action', `Browser check: one side is connected. ${missing[0]!.line}`)
  else notify20('fail', `Browser check failed — ${sentence(myChrome.line)} ${sentence(cloud.line)}`)
  return { state, myChrome, cloud }
}

/**
 * Ends a line with exactly one full stop, also where it has one already, as a reason from the
 * server may.
 */
const sentence = (line: string) => line.replace(/\.?$/, '.')

function show(state: SideState | 'checking', ...lines: string[]): void {
  Object.assign(view, { state, lines })
  repaint()
}

/** The row that starts it, with what it has found. */
export function checkRow(): Markup {
  // Renamed, since `state` is the app's own state here and is needed in the next line.
  const { state: now, lines } = view
  const isUnset = isDesktop19() && !state.myChromeExtId19
  const usual = isUnset
    ? 'Not set up yet — paste your extension ID above and save it.'
    : 'Tries the browser beside your chats, and your own Chrome where it is linked.'
  // Once a check has begun, its lines take the place of the hint, and they stay until the next
  // check.
  const about = lines.length > 0 ? lines : [usual]
  return html`<button type="button" class="row" id="browserCheckDesktop19" data-press="check" ${
    now === 'checking' && html`disabled aria-busy="true"`
  }><span class="row-text">Check connection <small id="browserStatusDesktop19" role="status" data-state="${now}">${about.map(
    (line, place) => html`${place > 0 && html`<br>`}${line}`,
  )}</small></span></button>`
}
