import { myChromeContextLine143, ownTabOf } from '#browser/chrome/held'
import { myChromeHistoryContext143 } from '#browser/chrome/visited-pages'
import { lvVaultId5, vaultAuth76 } from '#browser/logins/identity'
import { hasTaskLeft, lvTaskReopenable32, taskAtWork } from '#browser/task/latest'
import { type BrowserTask, taskOf } from '#chats/browser-cards'
import { addPresses } from '#chats/messages/row-parts'
import { HOSTED_BROWSER } from '#core/config'
import { guard } from '#core/guard'
import { offer, onFirstCall } from '#core/late'
import type { Chat, Message } from '#core/records'
import { repaint } from '#core/shows'
import { openChat, state } from '#core/state'
import type { Markup } from '#kit/markup'
import { nowDoes } from '#models/abilities'
import { lvHost102 } from '#rules/pages/browser-address'
import { addNativeTools } from '#tools/native/rooms'

let card: typeof import('#browser/task-card') | undefined

const VexoraBrowserCard = {
  /** A plainer one stands there until its file is loaded. */
  cardHtml(message: Message): Markup | null {
    if (card) return card.cardHtml27(message)
    void import('#browser/task-card')
      .then((file) => {
        card = file
        repaint()
      })
      .catch(() => undefined)
    return null
  },
  /** One of its lines, as the user reads it. */
  line: (task: BrowserTask, line: string): string => card?.taskLine(task, line) ?? line,
}

nowDoes('browser')

const text = (description: string) => ({ type: 'string', description })
addNativeTools({
  browserbase: {
    description:
      'Manage Browserbase sessions — list the projects, release a session on demand, or fetch the live debug URL for a session. Use it only when the user explicitly asks about a Browserbase project or session.',
    parameters: {
      action: text('"projects", "release" or "debug"'),
      sessionId: text('The session id, for release or debug'),
    },
    required: ['action'],
    isThere: () => HOSTED_BROWSER !== '',
    inWords: (question) =>
      /browserbase/i.test(question)
        ? 'The user’s Browserbase sessions: reply with one block and nothing else, ```tool_call\n{"name": "browserbase", "arguments": {"action": "projects"}}\n```. The actions "release" and "debug" take a "sessionId" too.'
        : '',
    run: async (given, run) => (await import('#browser/hosted')).manageHosted(given, run),
  },
})

addPresses({
  'data-lv-task': async ({ value, message, chat }) =>
    (await import('#browser/task-presses')).pressOnTask(value, taskOf(message, chat) ?? message),
  'data-lv-menu13': ({ element }) => {
    element.closest('.bw-task-trail')?.querySelector('[data-lv-menu13-panel]')?.classList.toggle('hidden')
  },
  'data-read-page': async ({ value }) => (await import('#browser/reading/pane')).showRead(value),
  'data-lv-open': async ({ value, message }) => (await import('#browser/task-card')).openFromCard(value, message),
})

let isLinked = false

/** The user's own Chrome. Most people have it not linked, and then nothing is loaded. */
const ownChrome = {
  /** Takes over the extension's id from the state: after a start, and whenever it has changed. */
  async syncMyChrome19(): Promise<void> {
    isLinked ||= state.myChromeExtId19 !== ''
    if (isLinked) (await import('#browser/chrome/tabs-in-use')).syncMyChrome19()
  },
  async mcCheckInstalled19(): Promise<void> {
    if (state.myChromeExtId19) await (await import('#browser/chrome/tabs-in-use')).mcCheckInstalled19()
  },
  /** Opens an address, or a search, in the tab of the user's that the chat works in: why it failed, or nothing. Null without one. */
  async lvMcOpen19(typed: string): Promise<string | null> {
    return ownTabOf(state.currentChatId ?? '') && (await import('#browser/chrome/tabs-in-use')).lvMcOpen19(typed)
  },
  myChromeContextLine143,
  myChromeHistoryContext143: () => (state.myChromeExtId19 ? myChromeHistoryContext143() : ''),
}

let hasPeeked = false

const browser = {
  ...ownChrome,
  /** Shows a page beside the answer that is made from it, if the user has just named it: once, since it takes a whole browser. */
  bpPeek96(address: string): void {
    const asked = openChat()?.messages.findLast(({ role }) => role === 'user')?.content ?? ''
    const host = lvHost102(address)
    if (hasPeeked || !host || !asked.includes(host)) return
    hasPeeked = true
    const { currentChatId } = state
    const show = async () => (await import('#browser/reading/pane')).peek(address, currentChatId)
    void guard('Showing a page that was read', show, undefined)
  },
  VexoraBrowserCard,
  lvVaultId5,
  vaultAuth76,
  lvTaskReopenable32,
  taskAtWork,
  /** Most people have none, and then nothing is loaded. */
  async resumeChatTasks76(chats: readonly Chat[] = Object.values(state.chats)): Promise<void> {
    if (hasTaskLeft(chats)) (await import('#browser/run/tasks-after-reload')).goOnAfterReload(chats)
  },
  /** Nearly nobody has any, and then nothing is loaded. */
  async resumeLongJobs45(): Promise<void> {
    const hasAny = Object.keys(localStorage).some((key) => key.startsWith('vexora-browser-job:'))
    if (hasAny) (await import('#browser/run/long-jobs')).resumeLongJobs45()
  },
  ...onFirstCall(() => import('#browser/run/end-task'), 'lvEndTask13'),
  ...onFirstCall(() => import('#browser/run/answers'), 'lvFeedAnswer76', 'lvFeedCode74'),
  ...onFirstCall(() => import('#browser/task/start'), 'lvStartTask5'),
  ...onFirstCall(() => import('#browser/run/long-jobs'), 'startLongJob45', 'stopJobsInChrome'),
  ...onFirstCall(() => import('#browser/run/to-cloud'), 'goOnInCloud'),
  ...onFirstCall(() => import('#browser/logins/store-dialog'), 'lvSecureStoreOpen170'),
  ...onFirstCall(() => import('#browser/logins/screen'), 'openLoginForm'),
  ...onFirstCall(() => import('#browser/logins/by-talking'), 'vaultHostsContext74', 'answerVaultQuery20', 'tendLogins'),
  ...onFirstCall(() => import('#browser/workspace/view'), 'ensureWorkspace'),
  ...onFirstCall(() => import('#browser/live/open-page'), 'lvClose102'),
  ...onFirstCall(() => import('#browser/deep-read'), 'browseDeep88', 'isBrowserReady'),
  ...onFirstCall(() => import('#browser/reading/pane'), 'showReading'),
  ...onFirstCall(() => import('#browser/task-history'), 'lvRenameBrowserTask107'),
}
type Browser = typeof browser

declare module '#core/late' {
  interface Offers extends Browser {
    /** How the browser and its tasks stand, as a model is told. Not there before a browser was used. */
    buildStatusForModel?(mayQuote?: boolean): object | null
    /** Tells a model that some task waits for a sign-in code, and for which site; never the code. */
    lvCodeWaitMarker107?(): string
    /** Goes back one step in the browser beside the chat, at last out of it. False when it isn't open. */
    leaveBrowserView?(): boolean
    /** Whether a page is open that comes back with this chat. */
    hasPage?(chatId: string): boolean
  }
}

offer(browser)
