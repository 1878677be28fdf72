/*
 * Brings a finished turn to its end: decides what text stays in the answer, labels the user's
 * message, places the answer in its chat and refreshes the screen. A turn that was dropped,
 * stopped or waits for the connection leaves early; the others go through repair, label and commit
 * in that order. The steps talk to each other through the turn and its answer: a later one reads
 * the flags and the text that an earlier one has set. What may follow without holding up the next
 * message is started separately, after the landing.
 */
import { appendChatMessage20 } from '#chats/message'
import type { Source } from '#chats/message-fields'
import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Message } from '#core/records'
import { genEnd81, isAnswering } from '#core/running'
import { state } from '#core/state'
import { save } from '#core/storage'
import { findId } from '#kit/page'
import { parseInlineSources114 } from '#models/written-sources'
import { getState, probe } from '#relay/connection'
import { redactReply } from '#rules/redact'
import { refreshComposer } from '#turn/composer'
import type { AnsweringTurn, Outcome, Turn } from '#turn/context'
import { isFailureLine } from '#turn/failure-lines'
import { shapeReply } from '#turn/late-shaping'
import { pillText149, turnOutcome149 } from '#turn/outcome'
import { unmarkPending } from '#turn/pending-mark'
import { genHide15, hideTyping } from '#turn/progress'
import { findMessage, leaveQueue, markSendState20 } from '#turn/send-label'
import { announceReply, connectionLost, setStatus } from '#turn/status'

declare module '#core/records' {
  interface Message {
    /** A turn that waits for the connection, one that says nothing, and one that went on in an older message. */
    __wait57?: true
    __suppress20?: true
    __reused34?: true
  }
}

/**
 * An answer with these words in it is taken for a failure, not for something the model wrote. The
 * fallback in settleBlank has them too, but is written after keepCutStream has looked for them.
 */
const cutOff = 'could not come through'

/** Ends the turn in one of its ways, and puts the reply into the chat that the turn runs in, whichever is on the screen. */
export async function land(started: Turn): Promise<Outcome> {
  const turn = started as AnsweringTurn
  const onScreen = state.currentChatId === turn.chat.id
  // A dropped turn touches neither chat nor screen and saves nothing.
  if (turn.generation.dropped) {
    turn.ending = 'stopped'
    return 'ended'
  }
  genHide15()
  if (onScreen && !othersRun(turn)) hideTyping()
  if (turn.generation.stopped) return endStopped(turn, onScreen)
  if (turn.answer.__wait57) return endWaiting(turn, onScreen)
  // The order matters from here on: what had arrived replaces a failure text first, a blank answer
  // gets its fallback next, and the label is then judged by the text that stands there.
  keepCutStream(turn)
  await shapeReply(turn)
  settleBlank(turn)
  settleLabel(turn)
  // Read after settleLabel, which may set __suppress20 for a message that is still to be sent.
  if (!turn.answer.__reused34 && !turn.answer.__suppress20) await commit(turn)
  unmarkPending(turn)
  turn.chat.updated = Date.now()
  save()
  // For a chat that is not on the screen othersRun was not asked, so the generation is ended here.
  genEnd81(turn.generation)
  late.renderChatList?.()
  if (onScreen) late.renderMessages?.()
  announceReply(onScreen ? null : turn.chat.id)
  setStatus(onScreen ? '' : pillText149(turnOutcome149(turn.answer)))
  refreshComposer()
  return 'next'
}

/** What follows a reply is waited for by nobody: the next message must not be held up. */
export function afterTurn(started: Turn): Outcome {
  const { chat, text, answer, confirmed } = started as AnsweringTurn
  const onScreen = state.currentChatId === chat.id
  // Set in settleLabel, so a turn that failed or was held back does not set the queue going.
  if (confirmed) late.drainQueuedTurns70?.(chat.id)
  void late.writeSelfChat160?.(chat)
  // On a touch screen the focus would bring up the keyboard over the answer.
  if (onScreen && !matchMedia('(pointer: coarse)').matches) findId('promptInput')?.focus({ preventScroll: true })
  // Text alone: an answer with a picture, with sources or with a failure line is neither learned
  // from nor followed by suggestions.
  const plain = answer.content && !answer.imageUrl && !answer.sources?.length && !isFailureLine(answer.content)
  if (plain && !chat.ephemeral && text) {
    void guard('Learning from a turn', async () => void (await late.extractFacts?.(text, chat)), undefined)
    if (chat.title && chat.title !== 'New Chat' && chat.title !== 'New Build') void late.maybeAutoTitleR6?.(chat, text)
  }
  if (plain && onScreen && !answer.terminal?.length) late.maybeSuggest?.(chat, text, answer)
  setTimeout(() => void late.r6DrainInbox20?.(chat.id, 'input'))
  return 'ended'
}

function othersRun(turn: AnsweringTurn): boolean {
  // This turn has to be ended first, or it would itself count as one that still answers in the
  // chat.
  genEnd81(turn.generation)
  return isAnswering(turn.chat.id)
}

async function endStopped(turn: AnsweringTurn, onScreen: boolean): Promise<Outcome> {
  const { answer, chat } = turn
  // A failure text is not worth keeping, so what had arrived before the stop takes its place.
  // Where both are blank, nothing is committed and the message keeps its label and mark.
  const reply = answer.content.includes(cutOff) || isFailureLine(answer.content) ? '' : answer.content
  const kept = reply.trim() ? reply : turn.partial
  turn.ending = 'stopped'
  if (kept.trim()) {
    keep(answer, kept, '⏸ Stopped — kept what was written')
    await commit(turn)
    unmarkPending(turn)
    chat.updated = Date.now()
  }
  save()
  return end(onScreen, 'Stopped')
}

/** Nothing lands: the message keeps its label and the chat its mark, and the turn is taken up when the line is back. */
function endWaiting(turn: AnsweringTurn, onScreen: boolean): Outcome {
  turn.ending = 'connection-lost'
  turn.pending = true
  save()
  return end(onScreen, connectionLost)
}

function end(onScreen: boolean, status: string): Outcome {
  late.renderChatList?.()
  if (onScreen) {
    late.renderMessages?.()
    setStatus(status)
  }
  refreshComposer()
  return 'ended'
}

/** A service that breaks off in the middle leaves what had arrived, which is worth more than a failure line. */
function keepCutStream({ answer, partial }: AnsweringTurn): void {
  if (answer.content.includes(cutOff) && partial.trim()) keep(answer, partial, '⏸ Connection cut — kept what arrived')
}

function keep(answer: Message, text: string, step: string): void {
  // The kept text may be the raw stream, so it is cut and redacted here before it goes into the
  // chat.
  answer.content = redactReply(late.stripToolTail?.(text) ?? text)
  answer.stopped = true
  // An odd number of fence lines means that a code block was left open: three of them are one
  // whole block and the start of another.
  if ((answer.content.match(/^\s*```/gm)?.length ?? 0) % 2 === 1) answer.truncated = true
  answer.steps = [...(answer.steps ?? []), step]
}

function settleBlank({ answer, chat }: AnsweringTurn): void {
  // An empty text is fine where the answer carries something else, such as a picture or a file, or
  // where it is not to be placed at all.
  if (answer.content.trim() || answer.__reused34 || answer.__suppress20 || carriesMore(answer)) return
  answer.content =
    late.blankReplyText?.(chat) ?? 'That answer could not come through. Tap "Try again" and I\'ll have another go.'
}

function carriesMore(answer: Message): boolean {
  const { imageUrl, videoUrl, sources, zipBlobUrl, terminal, fileBlobUrl, pdfBlobUrl } = answer
  return Boolean(
    imageUrl ||
      videoUrl ||
      sources?.length ||
      zipBlobUrl ||
      terminal?.length ||
      fileBlobUrl ||
      pdfBlobUrl ||
      late.hasBrowserTask?.(answer),
  )
}

function settleLabel(turn: AnsweringTurn): void {
  const { answer, chat, message } = turn
  if (isFailureLine(answer.content)) {
    // A queued message that failed for want of a network is not given up: it stays in the queue as
    // “sending”, and its emptied answer is kept out of the chat by __suppress20.
    if (message?.queueId20 && late.lastTurnNetworkFailed20?.(turn.generation)) {
      turn.pending = true
      answer.__suppress20 = true
      answer.content = ''
      markSendState20(chat, message, 'sending')
      return
    }
    leaveQueue(message)
    markSendState20(chat, message, 'failed')
    return
  }
  if (answer.__suppress20) return
  // Commit and afterTurn both rely on this, so it must be set before either runs.
  turn.confirmed = true
  leaveQueue(message)
  markSendState20(chat, message)
  // A reply has just come through, so a state that says otherwise is worth checking again.
  if (getState() !== 'connected') void probe()
  if (!message?.queuedTurn70) return
  // Its row goes by the message's id, before afterTurn has the rest of the queue drained.
  chat.queuedTurns70 = chat.queuedTurns70?.filter((row) => row.msgId20 !== message.id20)
  delete message.queuedTurn70
}

async function commit(turn: AnsweringTurn): Promise<void> {
  const { answer, chat, message, generation } = turn
  guard('Laying out a file answer', () => late.composeFileReply?.(turn), undefined)
  guard('Taking sources out of a reply', () => parseInlineSources114(answer), undefined)
  answer.finishedAt83 = Date.now()
  answer.attempts72 = generation.attempts72 ?? answer.attempts72
  const thoughts = [generation.thinking129, late.compactionThinking131?.(chat)].filter(Boolean).join('\n')
  if (thoughts) answer.thinking129 = thoughts
  if (message?.id20) answer.turnId177 = message.id20
  const placed = late.commitRegenCandidate177?.(chat, answer, message) ?? false
  // A regenerated answer may have been put in place already, and appending it as well would show
  // it twice.
  if (!placed) appendChatMessage20(chat, answer)
  // A stopped turn comes here without having been confirmed, so the panel hears nothing of it.
  if (message?.panelOrigin78 && turn.confirmed) tellPanel(turn)
  amend(turn)
  if (state.currentChatId !== chat.id) {
    late.announceResult150?.(chat.id, turnOutcome149(answer))
  }
}

function tellPanel({ chat, message, answer }: AnsweringTurn): void {
  const detail = { chatId: chat.id, msgId20: message?.id20 ?? null, text: answer.content }
  document.dispatchEvent(new CustomEvent('vexora:panel-answer78', { detail }))
}

/** A correction becomes a new version of the answer that it corrects; the exchange about it is hidden. */
function amend({ chat, message, answer }: AnsweringTurn): void {
  const target = findMessage(chat, message?.amendTarget71)
  // A failure line must not take the place of an answer that was good enough to correct.
  if (!message || !target || isFailureLine(answer.content)) return
  const copy = (sources?: Source[]) => [...(sources ?? [])]
  // The first correction starts the list with the old text, giving two versions and index 1; the
  // next one makes it three and index 2.
  const texts = [...(target.answerVersions71 ?? [target.content]), answer.content]
  // Kept in step with the texts, so one index fits both lists, and an answer without sources still
  // gets an empty entry. Each list is copied, so that adding to one leaves the others alone.
  const sources = [...(target.answerSources71 ?? [copy(target.sources)]), copy(answer.sources)]
  Object.assign(target, {
    content: answer.content,
    sources: copy(answer.sources),
    answerVersions71: texts,
    answerSources71: sources,
    answerVersionIdx71: texts.length - 1,
  })
  // It was made from the text that has just been replaced.
  delete target.translation20
  message.hidden71 = true
  answer.hidden71 = true
  late.forgetSummaryOf?.(chat, target)
}
