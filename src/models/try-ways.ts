import { guard } from '#core/guard'
import { late } from '#core/late'
import { state } from '#core/state'
import { pinnedModel76 } from '#models/catalogue'
import { serializeFor72 } from '#models/cut-to-fit'
import { moderationText157 } from '#models/failure-texts'
import { circuitGroup85, circuitOpen85 } from '#models/failures'
import { noteSent } from '#models/last-request'
import { noteContext, roomBesideFiles, wantsToolsInWords } from '#models/long-talks/room-for-talk'
import { attempt, isCancelled, skip, W72 } from '#models/one-try'
import { customConfigured85 } from '#models/own-endpoint-settings'
import type { Adapters, Answer, Leg, Payload, ProviderFailure, SkipReason, TurnContext, Walk, Win } from '#models/types'
import { effectiveModel85, hasOwnModel, isAlone } from '#models/ways'

/** In characters: about what a picture of the size in which they are kept takes away from a talk. */
const lengthOfPicture = 2000

export interface Start {
  context: TurnContext
  adapters: Adapters
  onText?: (text: string) => void
  stop?: AbortSignal
}

export async function startWalk({ context, adapters, onText, stop }: Start): Promise<Walk> {
  const { chat, generation } = context
  const spent = generation?.spent ?? { calls: 0, ms: 0 }
  if (generation) generation.spent = spent
  const walk: Walk = {
    chat,
    generation,
    stop: stop ?? generation?.controller.signal ?? null,
    spent,
    adapters,
    context,
    t0: Date.now(),
    onText,
    isAlone: false,
    wakesAll: false,
    attempts: [],
    result: null,
    agentModel: '',
    temperature: null,
    exhausted76: false,
    pinnedDown76: false,
    missingKey138: null,
    ownFailure: null,
    declined: '',
  }
  if (chat) {
    const choice = await guard('Asking an agent for its model', async () => late.r6ResolveModel20?.(chat), null)
    if (choice?.via === 'hook') walk.agentModel = choice.model ?? ''
    walk.temperature = choice?.temperature ?? null
  }
  if (effectiveModel85(walk) === 'custom' && !customConfigured85()) {
    walk.missingKey138 = state.customEndpoint85.trim() ? 'key' : 'endpoint'
  }
  context.room = roomBesideFiles(
    effectiveModel85(walk),
    context.fileCtx.length + lengthOfPicture * (context.pictures?.length ?? 0),
  )
  const offered = generation?.armed48 && generation.offered48
  if (offered && (hasOwnModel(walk) || wantsToolsInWords(effectiveModel85(walk)))) {
    context.toolsInWords = offered.inWords
    offered.tools = []
  }
  if (offered) context.orders = offered.orders
  walk.isAlone = isAlone(walk)
  walk.wakesAll = walk.isAlone
  return walk
}

/** A node answers plain questions, and goes on when the page is closed. Null when it's to be answered here. */
export async function askNode(walk: Walk): Promise<string | null> {
  const { chat, generation, context, stop, onText } = walk
  const offer = generation?.nodeOffer86
  if (!generation || !offer) return null
  // Taken whatever follows, or a later call of the turn would find it.
  delete generation.nodeOffer86
  if (!chat || context.fileCtx || context.pictures?.length || walk.missingKey138) return null
  const messages = serializeFor72('unified', context, 0)
  if (!Array.isArray(messages)) return null
  const { turnMsgId20, ...turn } = offer
  const ask = async () => late.answerAtNode86?.({ ...turn, messages }, chat.id, turnMsgId20, { stop, onText })
  return (await guard('Asking a node', ask, null)) ?? null
}

/** Tries legs one after another until one answers. */
export async function runPass(walk: Walk, pass: readonly Leg[]): Promise<Win | null> {
  for (const leg of pass) {
    if (isCancelled(walk)) return null
    if (!leg.rides(walk)) continue
    const win = await ride(walk, leg)
    if (win) return win
  }
  // Nobody else may answer, so the walk is over.
  if (pinnedModel76() && !isCancelled(walk)) walk.pinnedDown76 = true
  return null
}

async function ride(walk: Walk, leg: Leg): Promise<Win | null> {
  const reason = whyNot(walk, leg)
  const payload = reason ? null : serializeFor72(leg.id, walk.context, leg.level)
  if (!payload) {
    skip(walk, leg, reason ?? 'infeasible')
    return null
  }
  if (walk.chat) noteSent(walk.chat.id, payload)
  const hasFile = walk.context.fileCtx !== ''
  const result = await attempt(walk, { leg, payload, until: W72 })
  if ('failure' in result) return blocked(walk, leg, result.failure)
  if (result.outcome !== 'ok') return null
  if (hasFile && !leg.takesFiles) {
    // It cannot speak of a document that it has not seen.
    walk.attempts.at(-1)!.outcome = 'ok_no_file35'
    return null
  }
  return won(walk, leg, payload, result.answer)
}

function whyNot(walk: Walk, leg: Leg): SkipReason | null {
  if (pinnedModel76() && !leg.keepsModel) return 'pinned_down'
  if (walk.exhausted76 && leg.behindRelay) return 'all_legs_exhausted'
  if (leg.id.startsWith('unified') && walk.attempts.some(({ restsUntil = 0 }) => restsUntil > Date.now()))
    return 'resting'
  if (leg.id.startsWith('unified') && needsUser(walk)) return 'user_needed'
  return !walk.wakesAll && circuitOpen85(circuitGroup85(leg.id)) ? 'circuit_open' : null
}

/** A provider has refused what only the user can put right, so asking it again would change nothing. */
export function needsUser({ attempts }: Walk): boolean {
  return attempts.some(({ remedy }) => remedy !== undefined)
}

/** A message that the relay stops reaches no other leg either: it gets its fixed reply. */
function blocked(walk: Walk, leg: Leg, { code72, kind72 }: ProviderFailure): Win | null {
  if (code72 === 'ALL_LEGS_EXHAUSTED') walk.exhausted76 = true
  if (code72 !== 'MODERATION_BLOCKED') return null
  const kind = kind72 || 'instruction-override'
  if (walk.generation) walk.generation.moderation157 = kind
  return { value: moderationText157(kind), provider: leg.id, level: leg.level }
}

/** What came with the answer belongs to the turn, never to the page: another turn may be answering as well. */
export function won(walk: Walk, leg: Leg, payload: Payload, answer: Answer): Win {
  const { generation } = walk
  if (leg.id.startsWith('unified')) noteContext(effectiveModel85(walk), answer.context)
  if (generation) {
    const { leg: by, model, movedTo, movedFrom } = answer
    generation.thinking129 = answer.thinking
    generation.toolCalls48 = answer.toolCalls
    generation.answeredBy = model ? { leg: by, model, movedTo, movedFrom } : undefined
  }
  return { value: answer.text, provider: leg.id, level: leg.level, leg, payload, finish: answer.finish }
}
