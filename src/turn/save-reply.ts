import { maybeAutoTitleR6 } from '#chats/lists/titles'
import { appendChatMessage20 } from '#chats/message'
import { commitRegenCandidate177 } from '#chats/messages/answer-anew'
import { withBeside } from '#chats/messages/answer-text'
import { addAnswer } from '#chats/messages/answer-versions'
import { renderMessages } from '#chats/messages/message-list'
import { carriesAnswer } from '#chats/messages/row-parts'
import { focusComposer } from '#chats/writing/composer'
import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { genEnd81, runningGenerations } from '#core/running'
import { state } from '#core/state'
import { save } from '#core/storage'
import { isTemporary } from '#core/temporary'
import { findId } from '#kit/page'
import { holdsOthers, keptFor } from '#memory/records-for-question'
import { compactionThinking131 } from '#models/long-talks/note-of-summary'
import { forgetSummaryOf } from '#models/long-talks/summed-up'
import { parseInlineSources114 } from '#models/written-sources'
import { getState, probe } from '#relay/connection'
import { stripToolTail } from '#render/clean-text'
import { redactReply } from '#rules/safety/redact'
import { announceResult150 } from '#schedule/announce'
import { unfinished } from '#talk/failure-lines'
import { unmarkPending } from '#talk/pending-mark'
import { hideTyping, landTyping, showTyping } from '#talk/progress'
import { findMessage, isSentAnew, leaveQueue, setLabel } from '#talk/send-label'
import { announceReply, connectionLost, setStatus } from '#talk/status'
import type { AnsweringTurn, Ending } from '#talk/turn-record'
import { hasOpenFence } from '#turn/check-reply'
import { finishReply } from '#turn/finish-reply'
import { untilSought } from '#turn/keep-sent-files'
import { lookLast } from '#turn/last-look'
import { doPutOff } from '#turn/orders/carry-out-orders'
import { saysNothing } from '#turn/orders/nods'
import { isSteered } from '#turn/others/of-own-words'
import { lookIntoRecord } from '#turn/others/told-by-record'
import { pillText149, type TurnOutcome, turnOutcome149 } from '#turn/sending/answer-in-other-chat'
import { refreshComposer } from '#turn/sending/empty-composer'
import { isLive43 } from '#voice/call/state'
import { ordersIn } from '#wishes/blocks'

declare module '#core/records' {
  interface Message {
    /** A turn that waits for the connection, one that says nothing, and one that went on in an older message. */
    __wait57?: true
    __suppress20?: true
    __reused34?: true
  }
}

/**
 * Ends the turn in one of its ways, and puts the reply into the chat that the turn runs in, whichever is on the screen.
 * Until the reply stands there, the turn counts as running and its bubble stays: nobody may answer the message again.
 */
export async function land(turn: AnsweringTurn): Promise<AnsweringTurn | 'ended'> {
  const { generation, answer } = turn
  if (generation.stopped) return endStopped(turn)
  // Nothing lands: the message keeps its label, and is taken up when the connection is back.
  if (answer.__wait57) return end(turn, 'connection-lost', connectionLost)
  keepCutStream(turn)
  await finishReply(turn)
  await untilSought(turn)
  if (!hasPlace(turn)) return end(turn, 'stopped')
  sayOnce(turn)
  settleBlank(turn)
  settleLabel(turn)
  if (!answer.__reused34 && !answer.__suppress20 && !isNodBeside(turn)) commit(turn)
  unmarkPending(turn)
  end(turn, 'landed')
  return turn
}

/** What follows a reply is waited for by nobody: the next message must not be held up. */
export function afterTurn(turn: AnsweringTurn): AnsweringTurn {
  const { chat, text, answer, confirmed } = turn
  void guard('Doing what was ordered beside a file', () => doPutOff(turn), undefined)
  void guard('Looking up what was done', () => lookIntoRecord(turn), undefined)
  if (isSteered(turn)) void guard('Reading a text in another language', () => readText(turn), undefined)
  if (confirmed) late.drainQueuedTurns70?.(chat.id)
  if (isOpen(chat)) invite()
  const plain = answer.content && !answer.imageUrl && !answer.sources?.length && !answer.failure
  const isNamed = chat.title && chat.title !== 'New Chat' && chat.title !== 'New Build'
  if (plain && !isTemporary(chat) && text && isNamed) void maybeAutoTitleR6(chat, text)
  // In a call nobody reads them, and the next question comes at once.
  if (plain && !answer.stopped && isOpen(chat) && !isLive43()) void late.maybeSuggest?.(chat, text, answer)
  return turn
}

const readText = async (turn: AnsweringTurn) => (await import('#turn/others/told-in-other-tongue')).lookIntoText(turn)

/** The next message can be typed at once. Whoever types or selects elsewhere, or has a phone, is left alone. */
function invite(): void {
  const isFree = [document.body, findId('sendBtn')].includes(document.activeElement as HTMLElement)
  if (!isFree || document.getSelection()?.isCollapsed === false || matchMedia('(pointer: coarse)').matches) return
  focusComposer({ preventScroll: true })
}

const isOpen = ({ id }: Chat) => state.currentChatId === id

/** The conversation may have been rewritten or deleted while the turn was running. */
function hasPlace({ chat, generation }: AnsweringTurn): boolean {
  return !generation.dropped && state.chats[chat.id] === chat
}

function endStopped(turn: AnsweringTurn): 'ended' {
  const { answer, chat } = turn
  if (!hasPlace(turn) || isSentAnew(turn)) return end(turn, 'stopped')
  // What it has ordered is for no reader: the user may have stopped it at the question whether that is right.
  const [reply, partial] = [answer.failure ? '' : answer.content, turn.partial].map((text) => ordersIn(text).rest)
  const kept = reply?.trim() ? reply : partial
  if (kept?.trim()) {
    keep(answer, kept, '⏸ Stopped — kept what was written')
    commit(turn)
    unmarkPending(turn)
    chat.updated = Date.now()
  }
  return end(turn, 'stopped', 'Stopped')
}

/** Shows what has become of the chat, and says so above it; elsewhere, that a reply is there. */
function end(turn: AnsweringTurn, ending: Ending, status = ''): 'ended' {
  const { chat, generation, answer } = turn
  const isBusy = runningGenerations().some((other) => other !== generation && other.chatId === chat.id)
  turn.ending = ending
  genEnd81(generation)
  if (!hasPlace(turn)) return 'ended'
  if (ending === 'landed') chat.updated = Date.now()
  save(chat)
  if (isOpen(chat)) {
    // The reply takes the place of its bubble, so nothing moves for who reads it.
    landTyping(answer)
    renderMessages()
    hideTyping()
    if (isBusy) showTyping()
    else setStatus(status)
    // No list leads back to a temporary chat that was left.
  } else if (ending === 'landed' && !answer.__suppress20 && !isTemporary(chat)) announce(chat, turnOutcome149(answer))
  refreshComposer()
  return 'ended'
}

function announce(chat: Chat, outcome: TurnOutcome): void {
  announceResult150(chat.id, outcome)
  announceReply(chat.id)
  setStatus(pillText149(outcome))
}

/** "Done — I will remind you today at 5:00 PM: Call Ann." needs no "All right." below it, with which a model answers what was said besides. */
function isNodBeside({ answer, chat, message }: AnsweringTurn): boolean {
  const isOfTurn = ({ role, turnId177, content, hidden71 }: Message) =>
    role === 'assistant' && turnId177 === message?.id20 && content !== '' && !hidden71
  return (
    message?.id20 !== undefined &&
    saysNothing(answer.content) &&
    !carriesAnswer(answer, chat) &&
    chat.messages.some(isOfTurn)
  )
}

/** A service that breaks off in the middle leaves what had arrived, which is worth more than a failure line. */
function keepCutStream({ answer, partial }: AnsweringTurn): void {
  if (!answer.failure || ['useless', 'settings'].includes(answer.failure.kind) || !partial.trim()) return
  keep(answer, partial, '⏸ Connection cut — kept what arrived')
  answer.brokeOff = true
}

function keep(answer: Message, text: string, step: string): void {
  answer.content = redactReply(stripToolTail(text))
  answer.stopped = true
  delete answer.failure
  if (hasOpenFence(answer.content)) answer.truncated = true
  answer.steps = [...(answer.steps ?? []), step]
}

/** How a model is connected takes twelve lines. Whoever has read them in this chat needs the first, and the way there. */
function sayOnce({ answer, chat }: AnsweringTurn): void {
  const [first = '', ...more] = answer.content.split('\n\n')
  const isKnown = chat.messages.some(
    ({ failure, content }) => failure?.kind === 'settings' && content.startsWith(first),
  )
  if (answer.failure?.kind !== 'settings' || more.length < 2 || !isKnown) return
  const [place = ''] = /\[[^\]]+\]\(vexora:[^)]+\)/.exec(more.join(' ')) ?? []
  answer.content = [first.trim(), place].filter(Boolean).join(' ')
}

function settleBlank({ answer, chat, text }: AnsweringTurn): void {
  if (answer.content.trim() || answer.__reused34 || answer.__suppress20 || carriesAnswer(answer, chat)) return
  Object.assign(answer, unfinished(text))
}

function settleLabel(turn: AnsweringTurn): void {
  const { answer, chat, message } = turn
  if (answer.__suppress20) return
  leaveQueue(message)
  const hasFailed = answer.failure !== undefined
  setLabel(message, hasFailed ? 'failed' : undefined)
  // It was noted when the user looked at another tab, and found to be no answer since.
  if (answer.failure?.kind === 'useless') delete message?.readSoFar
  if (hasFailed) return
  turn.confirmed = true
  if (getState() !== 'connected') void probe()
  if (!message?.queuedTurn70) return
  chat.queuedTurns70 = chat.queuedTurns70?.filter((row) => row.msgId20 !== message.id20)
  delete message.queuedTurn70
}

function commit(turn: AnsweringTurn): void {
  const { answer, chat, message, generation } = turn
  lookLast(turn)
  // A mail may have had the consumer council named, which nobody has read: among the sources it would stand in the app's own voice.
  if (!isSteered(turn)) guard('Taking sources out of a reply', () => parseInlineSources114(answer), undefined)
  answer.finishedAt83 = Date.now()
  if (generation.firstToken20) answer.firstWordAt = generation.firstToken20
  answer.attempts72 = generation.attempts72 ?? answer.attempts72
  const summedUp = compactionThinking131(chat)
  if (summedUp) answer.summedUp = summedUp
  const thoughts = [generation.thinking129, summedUp].filter(Boolean).join('\n')
  if (thoughts) answer.thinking129 = thoughts
  if (message?.id20) answer.turnId177 = message.id20
  if (keptFor(turn.text).some(holdsOthers)) answer.tellsKept = true
  const placed = commitRegenCandidate177(chat, answer, message)
  if (!placed) appendChatMessage20(chat, answer)
  // The answer from before still stands there.
  else if (answer.failure) setLabel(message)
  if (message?.panelOrigin78 && turn.confirmed) tellPanel(turn)
  amend(turn)
}

/** A card has no words that the panel could show. */
function tellPanel({ chat, message, answer }: AnsweringTurn): void {
  if (!answer.content.trim()) return
  const text = withBeside(answer.content, answer)
  const detail = { chatId: chat.id, msgId20: message?.id20 ?? null, text }
  document.dispatchEvent(new CustomEvent('vexora:panel-answer78', { detail }))
}

/** A correction becomes a new version of the answer that it corrects; the exchange about it is hidden. */
function amend({ chat, message, answer }: AnsweringTurn): void {
  const target = findMessage(chat, message?.amendTarget71)
  // Where it was made anew, it has become a version of the one that stands there.
  const shown = findMessage(chat, answer.id20)
  const { sources, ...more } = answer
  // Half an answer takes the place of no whole one, and a file would be hidden with its message.
  if (!message || !target || !shown || answer.failure || answer.stopped || carriesAnswer(more, chat)) return
  // It speaks of the same files and pictures, and has its own lines and links.
  const { content, byRecord, whence, whenceEach, hadRead, accountOfOthers, siteOfOthers, knownLinks, quotedLinks } =
    answer
  const beside = { byRecord, whence, whenceEach, hadRead, accountOfOthers, siteOfOthers, knownLinks, quotedLinks }
  addAnswer(target, { ...target, content, sources, ...beside, translation20: undefined })
  message.hidden71 = true
  shown.hidden71 = true
  forgetSummaryOf(chat, target)
}
