import { isBuilding } from '#builder/job/lock'
import { tellOfUnderWay } from '#chats/lists/under-way'
import { dropOpenQuestions, turnAlreadyReplied81 } from '#chats/messages/is-answered'
import { guard } from '#core/guard'
import { late } from '#core/late'
import { isMainTab } from '#core/main-tab'
import { missingParts } from '#core/missing-parts'
import type { Chat } from '#core/records'
import { isAnswering } from '#core/running'
import { state } from '#core/state'
import { followOtherTabs, save, whenTakenOver } from '#core/storage'
import { endFormerSigns, runsElsewhere } from '#core/tabs'
import { isTemporary } from '#core/temporary'
import { wholeChat } from '#core/whole-chats'
import { isProven, probe } from '#relay/connection'
import { pendingTurn177 } from '#render/failure-answers'
import { isAtNode86 } from '#schedule/pending-jobs'
import { noteResumeExhausted81, resumesSpent, resumeTries81 } from '#talk/send-label'
import { sendBackground81 } from '#turn/sending/send-to-other-chat'

/** Takes up what was cut off. It runs at the start, when the connection is back, and when a chat is opened. */
export function resumePending57(): void {
  if (isTemporary() || !isMainTab()) return
  guard('Taking up builds', () => late.resumeBuilds?.(), undefined)
  resumeTurns()
  void guard('Settling former work', () => late.settleFormerWork?.(), undefined)
  if (state.currentChatId) void late.r6DrainInbox20?.(state.currentChatId, 'input')
}

export function watchForResumes(): void {
  guard('Ending former signs of life', endFormerSigns, undefined)
  window.addEventListener('vexora:reconnected', resumePending57)
  // Another tab may close in the middle of a turn.
  whenTakenOver(resumeTurns)
}

const soon = 3000

/** The connection may be back before anybody has noticed that it was gone, and then no event tells of it. */
export function resumeSoon(): void {
  setTimeout(() => void probe().then(resumeTurns), soon)
}

/** Without a connection, or with half of the app, each try would fail, and a message has but a few. */
function resumeTurns(): void {
  if (isTemporary() || !isMainTab() || !isProven() || missingParts.size > 0) return
  tellOfUnderWay()
  const cutOff = Object.values(state.chats).filter(waits)
  for (const chat of cutOff.sort((a, b) => b.pendingGen57!.t - a.pendingGen57!.t)) {
    void guard('Taking up a turn', () => takeUp(chat), undefined)
  }
  // What was sent during an answer that is there by now.
  for (const chat of Object.values(state.chats)) if (!chat.pendingGen57) late.sendWaiting?.(chat.id)
}

function waits(chat: Chat): boolean {
  return Boolean(chat.pendingGen57) && !isTemporary(chat) && !isAnswering(chat.id) && !isBuilding(chat)
}

async function takeUp(chat: Chat): Promise<void> {
  const id = pendingTurn177(chat)?.id20
  if (id && (await runsElsewhere(id, resumeTurns))) return
  // Its answer comes from there, or else the turn comes back here.
  if (id && isAtNode86(chat.id, id)) return
  // The other tab may have answered, and the user may have gone on, while this one asked.
  if (!(await followOtherTabs()) || !(await wholeChat(chat.id))) return
  if (state.chats[chat.id] !== chat || !waits(chat)) return
  const message = pendingTurn177(chat)
  // Another tab is a question further by now, and may be answering that one.
  if (message?.id20 !== id) return takeUp(chat)
  if (!message || turnAlreadyReplied81(chat, message.id20)) {
    delete chat.pendingGen57
    if (message?.sendState20 === 'sending') delete message.sendState20
    save(chat)
    late.sendWaiting?.(chat.id)
  } else if (resumesSpent(chat, message.id20) || !resumeTries81(chat, message.id20)) {
    noteResumeExhausted81(chat, message.id20)
  } else {
    dropOpenQuestions(chat, message.id20)
    const { allowed } = chat.pendingGen57!
    if (allowed) return (await import('#turn/sending/after-access')).carryOutAllowed(chat, allowed)
    sendBackground81(chat.id, message.content, message.id20, undefined, message.origin107)
  }
}
