import { guard } from '#core/guard'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { lastRealAnswer177 } from '#render/failure-answers'
import { listed } from '#rules/phrases'
import { type Dispatch, isResolved, type PreparedTurn, type UnderstoodTurn } from '#turn/context'
import { isFilesAlone } from '#turn/file-context'
import { markPending, unmarkPending } from '#turn/pending-mark'
import { understandTurn20 } from '#understand/call'
import { applyUnderstanding20 } from '#understand/dispatch'
import type { Intent } from '#understand/intents'
import type { Reading } from '#understand/reading'
import { logDescribeFirstTrace35 } from '#understand/trace'

/** The message is understood once and acted on once; what no feature takes is answered in the ordinary way. */
export async function handOff(turn: PreparedTurn): Promise<UnderstoodTurn | 'ended'> {
  const reading = await understand(turn)
  const understanding = (reading?.status === 'OK' && reading.understanding) || null
  if (reading && reading.status !== 'FAILED') turn.confirmed = true
  if (understanding?.intent === 'amend_answer') turn.message!.amendTarget71 = lastRealAnswer177(turn.chat)?.id20
  const done = await dispatch(turn, reading)
  const { handled, waiting81, preDetectedTools, vaultToolCtx, findings } = done
  logDescribeFirstTrace35(turn.generation.trace35, 'H', { handled })
  if (handled) {
    turn.pending = Boolean(waiting81)
    return 'ended'
  }
  const plainChat = !isResolved(turn.documentPlan) && !preDetectedTools && !vaultToolCtx && !findings
  return Object.assign(turn, { reading, understanding, dispatch: done, plainChat })
}

async function understand(turn: PreparedTurn): Promise<Reading | null> {
  const { text, chat, readable, generation } = turn
  if (generation.stopped || isFilesAlone(turn)) return null
  const failed: Reading = { status: 'FAILED', reason: 'exception' }
  return guard('Understanding a message', () => understandTurn20(text, chat, readable, generation), failed)
}

/** What a feature does must never repeat by itself, so the mark comes off before, and on again when nothing was done. */
async function dispatch(turn: PreparedTurn, reading: Reading | null): Promise<Dispatch> {
  const { text, chat, readable: files, generation, order, message } = turn
  if (!reading || generation.stopped || isResolved(turn.documentPlan)) return { handled: false }
  const mayAct = !wantsWords(chat, reading)
  if (mayAct && unmarkPending(turn)) save()
  const background = Boolean(order.background) && state.currentChatId !== chat.id
  const fromUser = message?.origin107 === 'user'
  const done = await applyUnderstanding20(text, chat, reading, { files, generation, background, fromUser })
  if (mayAct && !done.handled && !generation.stopped) markPending(turn)
  return done
}

const talk: readonly Intent[] = ['chat', 'question', 'general_task']
/** What an understanding may hold without asking for anything but an answer. */
const harmless = listed(
  `intent, what_user_wants, requirements, missing, conflicts, isEnoughSpec, continues_pending_ask, search, live, research, study91,
  refers_to_prior_image, image_reference_type, vaultDowngraded74`,
)

/** Nothing can be done twice for such a message, so it keeps its mark all the way. */
function wantsWords({ build }: Chat, { status, understanding }: Reading): boolean {
  if (build || status !== 'OK' || !talk.includes(understanding.intent)) return false
  return Object.entries(understanding).every(([name, value]) => !value || harmless.includes(name))
}
