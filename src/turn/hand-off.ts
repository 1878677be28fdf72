import { guard } from '#core/guard'
import { state } from '#core/state'
import { lastRealAnswer177 } from '#render/failure-answers'
import { type Dispatch, isResolved, type Outcome, type Turn, type UnderstoodTurn } from '#turn/context'
import { markPending, unmarkPending } from '#turn/pending-mark'
import { showTyping } from '#turn/progress'
import { understandTurn20 } from '#understand/call'
import { applyUnderstanding20 } from '#understand/dispatch'
import type { Reading } from '#understand/reading'
import { logDescribeFirstTrace35 } from '#understand/trace'

/** The message is understood once and acted on once; what no feature takes is answered in the ordinary way. */
export async function handOff(started: Turn): Promise<Outcome> {
  const turn = started as UnderstoodTurn
  markPending(turn)
  if (state.currentChatId === turn.chat.id) showTyping()
  turn.reading = await understand(turn)
  turn.understanding = (turn.reading?.status === 'OK' && turn.reading.understanding) || null
  if (turn.reading && turn.reading.status !== 'FAILED') turn.confirmed = true
  if (turn.understanding?.intent === 'amend_answer') turn.message!.amendTarget71 = lastRealAnswer177(turn.chat)?.id20
  turn.dispatch = await dispatch(turn)
  const { handled, waiting81, preDetectedTools, vaultToolCtx } = turn.dispatch
  logDescribeFirstTrace35(turn.generation.trace35, 'H', { handled })
  turn.plainChat = !handled && !isResolved(turn.documentPlan) && !preDetectedTools && !vaultToolCtx
  if (!handled) return 'next'
  turn.pending = Boolean(waiting81)
  return 'ended'
}

async function understand({ text, chat, readable, generation }: UnderstoodTurn): Promise<Reading | null> {
  if (generation.stopped) return null
  const failed: Reading = { status: 'FAILED', reason: 'exception' }
  return guard('Understanding a message', () => understandTurn20(text, chat, readable, generation), failed)
}

/** What a feature does must never repeat by itself, so the mark comes off before, and on again when nothing was done. */
async function dispatch(turn: UnderstoodTurn): Promise<Dispatch> {
  const { text, chat, reading, readable: files, generation, order, message } = turn
  if (!reading || generation.stopped || isResolved(turn.documentPlan)) return { handled: false }
  unmarkPending(turn)
  const background = Boolean(order.background) && state.currentChatId !== chat.id
  const fromUser = message?.origin107 === 'user'
  const done = await applyUnderstanding20(text, chat, reading, { files, turn: generation, background, fromUser })
  if (!done.handled) markPending(turn)
  return done
}
