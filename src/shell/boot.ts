/*
 * Starts the app by running one ordered list of steps, from the console log to the decisions made
 * in notifications. `init` hands the same `Start` object to each step; a vital step that throws
 * ends the start, the others run under `guard`. The order carries the dependencies: the state is
 * loaded before the steps that read it, the page is wired before the chats are drawn, and the
 * focus is set after drawing. Work that only one tab should do is passed to `whenMainTab` or
 * checks `isMainTab`.
 */
import { leaveShellOfOthers, readyToType } from '#chats/chat'
import { leaveHungChat } from '#chats/hung-chat'
import { renderChatList } from '#chats/lists/chat-list'
import { renderMessages } from '#chats/messages/message-list'
import { rehydratePdfCards185 } from '#chats/messages/pdf-links'
import { openFragmentShare159 } from '#chats/sharing/shared-chat'
import { bringLongDrafts } from '#chats/writing/composer-draft'
import { checkPromptDeepLink129, checkShareDeepLink159 } from '#chats/writing/start-links'
import { logsInstall129 } from '#core/console-log'
import { dropCopy } from '#core/copies'
import { removeDevice } from '#core/device-store'
import { guard } from '#core/guard'
import { late } from '#core/late'
import { beforeTakingOver, isMainTab, whenMainTab } from '#core/main-tab'
import type { Chat } from '#core/records'
import { repaint } from '#core/shows'
import { openChat, state } from '#core/state'
import { followOtherTabs, load, savingHeld, watchOtherTabs } from '#core/storage'
import { whenBack } from '#core/user-is-back'
import { whenRead } from '#core/whole-chats'
import { takeSharedAddress } from '#files/shared-by-other-apps'
import { bringWaiting } from '#files/waiting-files'
import { setNodeOverride129 } from '#relay/nodes'
import { watchSignIns } from '#relay/sign-in'
import { checkSearchDeepLink103, restoreDraft, startQuietWork } from '#shell/after-start'
import { bind } from '#shell/bind'
import { openLinkedChat } from '#shell/chat-link'
import { bootFleet76 } from '#shell/find-nodes'
import { wireInstall } from '#shell/install'
import { tellOfMissingParts } from '#shell/missing-parts'
import { wireModeMenu } from '#shell/mode-menu'
import { registerWorker } from '#shell/offline-copy'
import { publish } from '#shell/publish'
import { wireShake105 } from '#shell/shake'
import { askWhoIsThere } from '#shell/who-is-there'
import { settleSendLabels20 } from '#talk/send-label'
import { resumePending57, watchForResumes } from '#turn/sending/resume-after-reload'
import { bindDictation105 } from '#voice/dictation/button'
import { wireVoiceNotes } from '#voice/notes/button'

/**
 * One object goes through the whole start. The step that looks at the profile writes `fresh` into
 * it, and the step that brings up the fleet reads it, so the first must stay ahead of the second.
 */
export interface Start {
  /** No chat holds a message and nothing is known of the user: the backup is offered rather than fed. */
  fresh: boolean
}

interface Step {
  name: string
  /**
   * `init` awaits nothing: the list fixes the order in which steps begin, not the order in which
   * their asynchronous work ends. A step that needs the result of such work can't rely on its
   * place alone.
   */
  run(start: Start): unknown
  /** Without it there is no app: its failure ends the start. Any other step is passed over when it fails. */
  vital?: true
}

/** The start of the page, from top to bottom. */
export const steps: Step[] = [
  { name: 'keep what the console says', run: logsInstall129 },
  { name: 'drop the record of the former app lock', run: () => removeDevice('vexora_app_lock_v1') },
  { name: 'hold the install prompt', run: wireInstall },
  { name: 'tell of parts that do not come', run: tellOfMissingParts },
  { name: 'register the worker', run: registerWorker },
  { name: 'wire the mode menu', run: wireModeMenu },
  { name: 'answer the app around the page', run: publish },
  { name: 'load the state', run: load, vital: true },
  { name: 'leave the empty chat of another tab', run: leaveShellOfOthers },
  { name: 'let go of what an import has replaced', run: () => savingHeld() ?? dropCopy('before-import') },
  { name: 'take up sign-ins', run: watchSignIns },
  { name: 'follow other tabs', run: watchOtherTabs },
  { name: 'take up what the last main tab has written', run: () => beforeTakingOver(followOtherTabs) },
  { name: 'route as the user chose', run: () => setNodeOverride129(state.nodeOverride129) },
  { name: 'sweep the file store', run: () => whenMainTab(sweepFileStore) },
  { name: 'link the desktop browser', run: () => late.syncMyChrome19?.() },
  { name: 'look for the desktop browser', run: () => late.mcCheckInstalled19?.() },
  { name: 'settle send labels', run: () => whenMainTab(settleSendLabels20) },
  { name: 'resume browser jobs', run: () => whenMainTab(() => late.resumeLongJobs45?.()) },
  { name: 'resume browser tasks', run: () => whenMainTab(() => late.resumeChatTasks76?.()) },
  { name: 'resume unfinished work', run: () => whenMainTab(resumePending57) },
  { name: 'settle and resume in chats that are read later', run: () => whenRead(settleRead) },
  { name: 'look again at kept pictures', run: () => late.resumeLooking?.() },
  { name: 'tell whether the profile is fresh', run: (start) => Object.assign(start, { fresh: isFresh() }) },
  { name: 'resume when back online', run: watchForResumes },
  { name: 'wire the page', run: bind, vital: true },
  { name: 'leave a chat that held up the page', run: leaveHungChat },
  { name: 'draw the chats', run: () => renderChatList(), vital: true },
  { name: 'draw the open chat', run: renderMessages, vital: true },
  { name: 'draw all else', run: repaint },
  // The focus has the page laid out, so it waits until all is there.
  { name: 'be ready for the first words', run: readyToType },
  { name: 'bring back PDF downloads', run: () => withOpenChat(rehydratePdfCards185) },
  { name: 'show a build in its own window', run: () => late.fillOwnWindow?.() },
  { name: 'bring up the fleet', run: (start) => void bootFleet76(start.fresh) },
  { name: 'ask who is there', run: () => void askWhoIsThere() },
  { name: 'put the draft back', run: restoreDraft },
  { name: 'put the rest of a very long one back', run: bringLongDrafts },
  { name: 'put the files back that waited with it', run: bringWaiting },
  { name: 'search what a link asks for', run: checkSearchDeepLink103 },
  { name: 'write what a link proposes', run: checkPromptDeepLink129 },
  { name: 'open a chat that came in a link', run: () => void openFragmentShare159() },
  { name: 'open a chat that a link leads to', run: () => void checkShareDeepLink159() },
  { name: 'answer with the model of a link', run: () => late.checkModelDeepLink159?.() },
  { name: 'start the quiet work', run: startQuietWork },
  { name: 'bind dictation', run: bindDictation105 },
  { name: 'bind voice notes', run: wireVoiceNotes },
  { name: 'watch for shaking', run: wireShake105 },
  { name: 'open the linked chat', run: () => openLinkedChat() },
  { name: 'take up what comes from another app', run: takeSharedAddress },
  { name: 'take up push decisions', run: takeUpPushDecisions },
]

/**
 * Meant for one run per page, since the steps add listeners and timers. An error in a vital step,
 * such as loading the state, leaves the loop, and no later step is tried.
 */
export function init(): void {
  // True is the cautious value. Should the step that works it out fail, it is passed over, and the
  // backup is still offered rather than fed.
  const start: Start = { fresh: true }
  for (const step of steps) {
    if (step.vital) step.run(start)
    else guard(`Start: ${step.name}`, () => step.run(start), undefined)
  }
}

/**
 * Reads the state, so it means something only after loading. Chats without messages don't count:
 * two empty chats and no facts are still fresh, while a single fact or a single message is enough
 * to make this false.
 */
function isFresh(): boolean {
  return state.facts.length === 0 && !Object.values(state.chats).some((chat) => chat.messages.length > 0)
}

/**
 * Taken when the module is evaluated, before `init` can be called, so whatever this page changes
 * during its start is not older than it.
 */
const begunAt = Date.now()

function settleRead(chats: readonly Chat[]): void {
  // The chats arrive later than the start, so the role of the tab is asked here, at the moment of
  // the work.
  if (!isMainTab()) return
  // Labels are settled in all the chats given, but tasks are resumed only in older ones. If the
  // page began at 1000, a chat updated at 990 is taken up and one updated at 1000 is left alone.
  settleSendLabels20(chats)
  // What has changed since this page began may be under way in another tab.
  void late.resumeChatTasks76?.(chats.filter(({ updated }) => updated < begunAt))
}

/** Chats that can't be read, or that the backup may give back, still need their files. */
function sweepFileStore(): void {
  // `isFresh` is asked directly because this step stands before the one that fills in
  // `start.fresh`, which would still hold its initial true. In an empty profile every stored file
  // would look unused, so nothing is swept there.
  if (!savingHeld() && !isFresh()) void late.pruneFileStore76?.()
}

/**
 * With no chat open the work is skipped, so the callback can count on a chat.
 */
function withOpenChat(work: (chat: NonNullable<ReturnType<typeof openChat>>) => void): void {
  const chat = openChat()
  if (chat) work(chat)
}

/** A decision may be made in a notification while the page is in the background. */
function takeUpPushDecisions(): void {
  const pickUp = () => {
    // Without a pending approval there is nothing to pick up, and the call is spared.
    const isWaiting = state.approvals105.list.some(({ status }) => status === 'pending')
    // A failed pickup is dropped silently. The approval stays pending in the state, so the next
    // return of the user tries again.
    if (isWaiting) void late.pushDecisionsPickup153?.().catch(() => undefined)
  }
  // Once now, for decisions made before the page was opened, and then again through `whenBack`.
  pickUp()
  whenBack(pickUp)
}
