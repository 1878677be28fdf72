/*
 * Connects the page's controls and its recurring work by running one ordered table of steps.
 * `bind` walks the table from top to bottom: a vital step is called bare, so its error leaves
 * `bind`, while the others go through `guard`. Most steps are functions of other modules; the
 * small ones that have no better home stand below the table. `bind` is itself a vital step of the
 * start in `boot.ts`, after the state is loaded and before the chats are drawn.
 */
import { wireUndoKey } from '#chats/lists/archive'
import { checkDueReminders78 } from '#chats/lists/main-chat'
import { wirePinDrag } from '#chats/lists/pin-drag'
import { wireProjectDialogs } from '#chats/lists/project-dialogs'
import { wireSearch } from '#chats/lists/search-panel'
import { wireRowGestures } from '#chats/messages/swipes-and-taps'
import { composerField } from '#chats/writing/composer'
import { guard } from '#core/guard'
import { late } from '#core/late'
import { isMainTab, whenMainTab } from '#core/main-tab'
import { saveOnLeaving } from '#core/storage'
import { watchClipboard } from '#files/clipboard'
import { byId, takeParameter } from '#kit/page'
import { startStallWatcher } from '#models/stall-watcher'
import { startConnectionMonitor } from '#relay/connection'
import { watchTheClock } from '#schedule/clock'
import { startJobs } from '#schedule/start-jobs'
import { applyStoredTheme, applyVexoraLayout } from '#settings/appearance'
import { wireAttachMenu } from '#shell/attach-menu'
import { wireChatLists } from '#shell/chat-lists'
import { wireFind } from '#shell/find-in-chat'
import { wireGetApp } from '#shell/get-app'
import { wireImport } from '#shell/import-chat'
import { wireEnterKey, wireShortcuts } from '#shell/keyboard'
import { wireScrollDown } from '#shell/latest-message-button'
import { wireLinks } from '#shell/links'
import { wireModelChip } from '#shell/model-chip'
import { wireAppMode, wireNewChat } from '#shell/new-chat'
import { wirePalette } from '#shell/palette'
import { wireRail } from '#shell/rail'
import { wireComposer, wireSendButton } from '#shell/send-button'
import { rememberLastSession } from '#shell/session-summary'
import { wireShortcutsList } from '#shell/shortcuts-list'
import { wireSidebar } from '#shell/sidebar'
import { revealPage } from '#shell/splash'
import { wireCapBanner } from '#turn/expensive-models'
import { wireWaiting } from '#turn/sending/sent-during-answer'
import { prepareToAnswer } from '#turn/stages'
import { wireCallButton } from '#voice/call/button'

interface Wiring {
  /**
   * Used in the label that `guard` gets. A vital step is called without it, so its name serves
   * only the reader.
   */
  name: string
  /**
   * The result is dropped and nothing is awaited, so the next step begins while asynchronous work
   * of this one may still be going on.
   */
  run(): unknown
  /** A control that the page must have; any other step is passed over when it fails. */
  vital?: true
}

/** Everything on the page that answers the user, in the order in which it begins to. */
const wirings: Wiring[] = [
  { name: 'lift the splash', run: revealPage },
  { name: 'chat lists', run: wireChatLists, vital: true },
  { name: 'chat search', run: wireSearch, vital: true },
  { name: 'order of pinned chats', run: wirePinDrag },
  { name: 'undo of an archive', run: wireUndoKey },
  { name: 'gestures on messages', run: wireRowGestures },
  { name: 'rail and phone bar', run: wireRail, vital: true },
  { name: 'Send button', run: wireSendButton, vital: true },
  { name: 'pasted files', run: watchClipboard },
  { name: 'call button', run: () => wireCallButton(prepareToAnswer), vital: true },
  { name: 'clock of reminders', run: watchTheClock },
  { name: 'connection monitor', run: startConnectionMonitor },
  { name: 'background jobs', run: startJobs },
  { name: 'voices', run: warmVoices },
  { name: 'last session', run: rememberLastSession },
  { name: 'stall watcher', run: startStallWatcher, vital: true },
  { name: 'Enter in the composer', run: wireEnterKey, vital: true },
  { name: 'links', run: wireLinks, vital: true },
  { name: 'composer', run: wireComposer, vital: true },
  { name: 'messages that wait', run: wireWaiting },
  { name: 'what answers a message', run: prepareEarly },
  { name: 'choice of the model', run: wireModelChip },
  { name: 'limit of expensive models', run: wireCapBanner },
  { name: 'attach menu', run: wireAttachMenu, vital: true },
  { name: 'import of chats', run: wireImport, vital: true },
  { name: 'new chat', run: wireNewChat, vital: true },
  { name: 'project dialogs', run: wireProjectDialogs, vital: true },
  { name: 'theme', run: applyStoredTheme },
  { name: 'layout', run: () => applyVexoraLayout() },
  { name: 'sidebar', run: wireSidebar, vital: true },
  { name: 'way to the latest message', run: wireScrollDown, vital: true },
  { name: 'Chat and Work', run: wireAppMode, vital: true },
  { name: 'Settings button', run: wireSettingsButton, vital: true },
  { name: 'palette', run: wirePalette, vital: true },
  { name: 'find bar', run: wireFind, vital: true },
  { name: 'sheet with the apps', run: wireGetApp, vital: true },
  { name: 'list of shortcuts', run: wireShortcutsList, vital: true },
  // An update reloads the page under a new address to get past every cache.
  { name: 'address after an update', run: () => takeParameter('v') },
  { name: 'update check', run: () => late.checkAppUpdates76?.(true) },
  { name: 'due reminders', run: watchDueReminders },
  { name: 'last save', run: saveOnLeaving },
  { name: 'settings rows', run: () => late.wireSettingsRows76?.(), vital: true },
  { name: 'shortcuts', run: wireShortcuts, vital: true },
]

/**
 * When a vital step throws, the steps after it in the table are not run, and the error goes on to
 * `init`, which stops as well. Marking a step as vital therefore puts the whole start at stake,
 * and its place in the table decides what has been wired by then.
 */
export function bind(): void {
  for (const wiring of wirings) {
    if (wiring.vital) wiring.run()
    else guard(`Wiring: ${wiring.name}`, wiring.run, undefined)
  }
}

/** When the start is over, or as soon as the user begins to type. */
function prepareEarly(): void {
  // Typing and the timer below do not cancel each other, so `prepareToAnswer` may be called by
  // both, and the call button is given it too. It must bear being called more than once. With no
  // composer field, only this listener is left out.
  composerField()?.addEventListener('input', prepareToAnswer, { once: true })
  // Some browsers lack `requestIdleCallback`; there the first input prepares, without the timer.
  // Elsewhere the idle callback is requested after 2000 ms with a timeout of another 2000 ms, so
  // even a busy page is due to prepare about four seconds after wiring.
  if ('requestIdleCallback' in window)
    setTimeout(() => requestIdleCallback(() => void prepareToAnswer(), { timeout: 2000 }), 2000)
}

function wireSettingsButton(): void {
  // `late.openSettings76` is looked up at each click, not at wiring, so it may be filled in
  // afterwards. Until then a click does nothing.
  byId('settingsBtn').addEventListener('click', () => late.openSettings76?.())
}

/**
 * Many browsers have no voices yet when they are first asked for them. The microphones can wait until one is needed: to list
 * them, a browser starts the service of its cameras, in a process of its own.
 */
function warmVoices(): void {
  window.speechSynthesis?.getVoices()
}

declare global {
  interface Window {
    /**
     * The handle is kept on `window` as the sign that the timer already runs.
     */
    __dueReminders175?: ReturnType<typeof setInterval>
  }
}

function watchDueReminders(): void {
  // Leaves before both the registration and the interval, so a second call doubles neither.
  if (window.__dueReminders175) return
  // The first check hangs on being the main tab and does not wait for the first tick a minute
  // later.
  whenMainTab(checkDueReminders78)
  window.__dueReminders175 = setInterval(() => {
    // Asked anew at every tick, because a tab can become the main one later. Other tabs keep their
    // timer but do nothing with it, so that a reminder is not handled by several tabs at once.
    if (!isMainTab()) return
    checkDueReminders78()
    void late.takeRestOffline?.()
  }, 60_000)
}
