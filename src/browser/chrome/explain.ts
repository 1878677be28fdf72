/*
 * Turns an error from a command to the user's Chrome into one sentence that a person can act on.
 * The code on the error picks the sentence from a fixed table. Two steps surround that lookup: a
 * stuck debugger is recognised first, from the code and the detail together, and an error whose
 * code has no entry ends in a general sentence that quotes its detail. Nothing is sent or stored
 * here, and a missing error also gets a sentence.
 */
import type { ChromeError } from '#browser/chrome/actions'
import { statusLine } from '#browser/chrome/transport'
import { messageOf } from '#rules/text'

/**
 * Keyed by the code that an error carries in mcCode. Some codes share their words on purpose of
 * meaning the same to a reader, as no_such_tab and tab_disappeared do, so a change to one sentence
 * has to be made in its twin too. The last three entries take their words from statusLine once,
 * when this module loads. They are spread in at the end, so they would win over an entry of the
 * same name written above them.
 */
const sentences: Readonly<Record<string, string>> = {
  extension_id_missing: "My Chrome isn't set up yet — add your extension ID in Settings > Browser.",
  extension_unavailable: "The Vexora extension wasn't found in this Chrome — check it's installed and switched on.",
  extension_unreachable:
    "The Vexora extension isn't answering — check it's switched on in your Chrome, then try again.",
  action_timeout:
    'That step took too long in your Chrome — it may still have gone through. Check the page before asking me to try it again.',
  not_connected: "My Chrome isn't connected yet — open the Vexora extension popup in your Chrome and tap Connect.",
  paused: 'My Chrome is paused — open the Vexora extension popup in your Chrome and tap Resume.',
  not_scriptable:
    "That page can't be driven — Chrome's own pages and files are off limits. Open an ordinary website and try again.",
  navigation_timeout: "The page didn't finish loading in your Chrome — it may be slow or down. Try again in a moment.",
  navigation_incomplete:
    "The page didn't finish loading in your Chrome — it may be slow or down. Try again in a moment.",
  bad_url: "That address can't be opened in your Chrome — use a public http(s) address.",
  no_such_tab: "The tab I was driving in your Chrome is gone — it was closed. Open the page again and I'll start over.",
  tab_disappeared:
    "The tab I was driving in your Chrome is gone — it was closed. Open the page again and I'll start over.",
  key_not_supported: "That key isn't one I can press in your Chrome — tell me another way to do it.",
  password_refused: "I won't type passwords into your Chrome — sign in there yourself, then tell me to continue.",
  text_too_long: "That text is too long to type in one go — I'll split it up.",
  user_declined:
    'That step needs your approval in Chrome — open the Vexora side panel or the popup and tap Allow once, then ask me again.',
  not_wanted: "You didn't want that step to be done.",
  approval_needed: "That step needs your approval — I'll ask you here in the chat.",
  navigate_failed:
    "That page didn't open in your Chrome — the tab closed while it was loading. Open the page again and I'll start over.",
  scroll_target_missing:
    "I couldn't find the part of the page to scroll to — it may have moved or loaded differently. Try again and I'll look again.",
  no_content_reply: "The page in your Chrome didn't answer — try reloading it there and ask me again.",
  bad_tab: "That tab doesn't point at a real tab in your Chrome any more — open the page again and I'll start over.",
  bad_target:
    "The thing I was asked to click or type into isn't on the page any more — open the page again and I'll look again.",
  blocked_host:
    "That site is on the extension's blocked list — take it off the list in the Vexora side panel and ask me again.",
  action_failed: "That step was stopped while it was still running — ask me again and I'll start it over.",
  cannot_inject:
    "I couldn't reach the page in your Chrome — it was open before the extension connected. Reload the page there and ask me again.",
  content_unreachable: 'The page in your Chrome went away before it answered — reload it there and ask me again.',
  bad_selector:
    "I couldn't find the field to fill in — its address on the page was wrong. Open the page again and I'll look again.",
  not_found:
    "The field I was about to fill in is gone from the page — it moved or the page changed. Open the page again and I'll look again.",
  not_fillable: "That part of the page doesn't take text — tell me which field to fill in instead.",
  bad_text: "I had nothing to type — tell me the text and I'll try again.",
  content_timeout:
    "The page in your Chrome didn't answer in time — it may be stuck. Try reloading it there and ask me again.",
  unknown_action:
    "That step isn't something I can do in your Chrome — ask me again in different words and I'll try another way.",
  not_verified:
    "That step ran in your Chrome but I couldn't confirm it landed — the page didn't change the way I expected. I'll look again before trying it another way.",
  wrong_page:
    "I opened the page in your Chrome but landed somewhere else — it redirected. I'll check where it went before going on.",
  intro_not_done:
    'The Vexora extension needs its first-run intro finished first — open the Vexora extension in your Chrome and tap "Got it".',
  browser_not_in_use:
    'My Chrome is set not to drive this browser — turn "Use this browser" on in the Vexora extension popup.',
  tab_loading: 'That tab is still loading in your Chrome — give it a moment, then ask me again.',
  page_busy: "That page is busy in your Chrome — it's still working on something. Try again in a moment.",
  wait_timeout:
    "That part of the page didn't show up in your Chrome in time — it may load slowly. Try again in a moment.",
  ...Object.fromEntries(['timeout', 'error', 'stale_id'].map((state) => [state, statusLine(state)])),
}

/** Only older extensions take hold of the debugger, of which each tab has one. */
const mayBeDebugger = /^(?:click|type|fill|scroll|screenshot)_failed$/
/**
 * Looked for anywhere in the detail and in any case, so "Another debugger is already attached to
 * the tab" counts as well as "Debugger is not attached".
 */
const isDebugger = /already attached|not attached/i
/**
 * Kept out of the table because no code stands for it alone: the same click_failed can come with
 * quite another detail.
 */
const debuggerStuck =
  'The debugger on that tab is stuck — close DevTools on it in Chrome, or disconnect and reconnect My Chrome, then try again.'

/** What went wrong in the user's Chrome, for people: the same sentence wherever they meet it. */
export function mcExplain19(error: unknown): string {
  // An error of null or undefined is read as an empty object, so taking it apart can't throw. The
  // code is then an empty string, which has no sentence in the table.
  const { mcCode = '', mcDetail } = (error ?? {}) as Partial<ChromeError>
  // An empty detail counts as none, hence || and not ??. The message of the error comes next, and
  // "no answer" stands in where there is no error or its message is empty, so the brackets in the
  // last sentence are never left blank.
  const detail = mcDetail || (error ? messageOf(error) : '') || 'no answer'
  // Both tests have to hold. A click_failed with "already attached" gets the advice about
  // DevTools, while a click_failed with another detail goes on to the general sentence, as the
  // table has no entry for it.
  if (mayBeDebugger.test(mcCode) && isDebugger.test(detail)) return debuggerStuck
  // Asks for own keys, since a plain lookup would also find what each object inherits: a code of
  // "constructor" would give back a function and not a sentence. A click_failed with the detail
  // "Node is gone" ends as "My Chrome didn't answer that step (Node is gone)."
  return Object.hasOwn(sentences, mcCode) ? sentences[mcCode]! : `My Chrome didn't answer that step (${detail}).`
}
