import { tellOfMissingModel } from '#assistant/missing-model'
import { showDraft } from '#chats/chat'
import { finishDeletions } from '#chats/lists/delete-chat'
import { noteGiven, typedText } from '#chats/writing/composer'
import { guard } from '#core/guard'
import { late, onFirstCall } from '#core/late'
import { whenMainTab } from '#core/main-tab'
import { readyToSay } from '#core/says'
import { openChat, state } from '#core/state'
import { takeParameter, whenShown } from '#kit/page'
import { shortCode } from '#rules/language/short-code'
import { openPalette103 } from '#shell/palette'
import { publishForPanel, publishForPrograms } from '#shell/publish'
import { isBusyChat } from '#turn/stop'

/** Whoever has begun to write while the page came up keeps that. */
export function restoreDraft(): void {
  if (!typedText()) showDraft(openChat())
}

/** The Android app opens the page with `search` for its own search address; "1" asks for the empty search. */
export function checkSearchDeepLink103(): void {
  const query = takeParameter('search')
  if (query === null) return
  // It can be sent as a message from there, and of a long one only the beginning is in view.
  if (query !== '1') noteGiven(query)
  openPalette103('palette', query === '1' ? '' : query)
}

const { runBackgroundNotes103 } = onFirstCall(() => import('#memory/notes/background-notes'), 'runBackgroundNotes103')

const notesAfter = 20_000
const programsAfter = 25_000
/** Only Chrome and its kin have a side panel that may ask at any moment. */
const panelAfter = () => ('chrome' in window ? 5000 : programsAfter)
const suggestionsAfter = 35_000

/** What can wait until the user has begun. Once for each load of the page, and in one tab. */
export function startQuietWork(): void {
  void tellOfMissingModel()
  // To go through all chats would hold up the first frame.
  void whenShown().then(readLanguages)
  late.watchMakers?.()
  whenMainTab(() => void late.resumeOrders?.())
  setTimeout(() => void guard('Publishing what the side panel asks for', publishForPanel, undefined), panelAfter())
  setTimeout(() => void guard('Publishing what programs ask for', publishForPrograms, undefined), programsAfter)
  setTimeout(() => whenMainTab(takeNotes), notesAfter)
  setTimeout(() => whenMainTab(learnWhatIsOwed), notesAfter)
  setTimeout(() => whenMainTab(() => void finishDeletions()), notesAfter)
  setTimeout(() => whenMainTab(() => void late.finishCopies?.()), notesAfter)
  setTimeout(() => whenMainTab(() => void late.finishHosting()), notesAfter)
  setTimeout(() => whenMainTab(() => void late.runProactivePassOnce104?.()), suggestionsAfter)
}

const recentChats = 5

/** Those that a reminder, an answer from the background or the first message may need next. */
async function readLanguages(): Promise<void> {
  const latest = Object.values(state.chats).sort((one, other) => (other.updated ?? 0) - (one.updated ?? 0))
  if (latest.length === 0) await readyToSay({ tongue: shortCode(navigator.language) })
  for (const chat of latest.slice(0, recentChats)) await readyToSay(chat)
}

/** What was said right before the page was closed. */
function learnWhatIsOwed(): void {
  if (state.pendingFacts87.length > 0) void late.drainExtract87?.()
}

function takeNotes(): void {
  if (!isBusyChat(openChat())) void guard('Taking up what was said elsewhere', runBackgroundNotes103, undefined)
}
