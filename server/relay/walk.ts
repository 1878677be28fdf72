import { legOfModel } from '#rules/model-legs'
import type { ChatRequest } from './chat-request'
import { type LegFailure, ModelFailure } from './failures'
import { type Leg, LOCAL } from './legs'
import { askStreamed, askWhole, listModels, type Order, type Piece } from './model-server'

export interface Answered<Reply> {
  leg: string
  model: string
  reply: Reply
}

export type Outcome<Reply> = Answered<Reply> | { failures: LegFailure[] }

/** The models that this server can reach, asked one after another until one answers. */
export interface Models {
  legs: readonly Leg[]
  whole(request: ChatRequest, signal: AbortSignal): Promise<Outcome<Piece>>
  /** Settles once the first piece has come, so that a leg that stays silent can still be passed over. */
  streamed(request: ChatRequest, signal: AbortSignal): Promise<Outcome<AsyncIterable<Piece>>>
}

interface Try {
  leg: Leg
  /** Empty: whatever the server offers first. */
  model: string
}

/** A leg that was silent or gone comes last for a while: each question would wait for it again. */
const rest = 60_000

/** These two take no files. */
const withoutFiles = ['tokenharbor', 'zai']

export function connectModels(legs: readonly Leg[], clock: () => number = Date.now): Models {
  const restsUntil = new Map<string, number>()
  /** What each leg has answered with last. */
  const known = new Map<string, string>()

  async function walk<Reply>(
    request: ChatRequest,
    signal: AbortSignal,
    ask: (order: Order) => Promise<Reply>,
  ): Promise<Outcome<Reply>> {
    const tries = triesFor(request, legs, (id) => (restsUntil.get(id) ?? 0) > clock())
    const failures: LegFailure[] = []
    if (tries.length === 0)
      failures.push({ leg: legFor(request), failure: new ModelFailure('MODEL_NOT_ALLOWED', true) })
    for (const { leg, model } of tries) {
      if (failures.some((earlier) => earlier.leg === leg.id && earlier.failure.code !== 'MODEL_NOT_ALLOWED')) continue
      try {
        const chosen = model || (await firstListed(leg, signal, known.get(leg.id)))
        const isLast = tries.at(-1)!.leg === leg
        const reply = await ask({ leg, model: chosen, request, signal, isLast })
        restsUntil.delete(leg.id)
        known.set(leg.id, chosen)
        return { leg: leg.id, model: chosen, reply }
      } catch (thrown) {
        if (!(thrown instanceof ModelFailure)) throw thrown
        // A server that has answered before is set up: it is being started again, and worth another try.
        const isAway = thrown.code === 'PROVIDER_DOWN' && known.has(leg.id)
        const failure = isAway ? new ModelFailure('PROVIDER_DOWN') : thrown
        failures.push({ leg: leg.id, failure })
        if (failure.code === 'PROVIDER_DOWN') restsUntil.set(leg.id, clock() + rest)
      }
    }
    return { failures }
  }

  return {
    legs,
    whole: (request, signal) => walk(request, signal, askWhole),
    streamed: (request, signal) => walk(request, signal, (order) => begun(askStreamed(order))),
  }
}

/** The asked model first; a pinned one alone. */
function triesFor(request: ChatRequest, legs: readonly Leg[], rests: (leg: string) => boolean): Try[] {
  const asked = request.model && legFor(request)
  const first = legs.filter(({ id }) => id === asked).map((leg) => ({ leg, model: request.model }))
  if (request.pin && asked) return first
  const others = legs
    .map((leg) => ({ leg, model: leg.model }))
    .filter(({ model }) => !model || model !== request.model)
    .sort((a, b) => Number(rests(a.leg.id)) - Number(rests(b.leg.id)))
  return [...first, ...others].filter(({ leg }) => !(request.fileTurn && withoutFiles.includes(leg.id)))
}

/** A name that the table doesn't know can only be one of the user's own server. */
function legFor({ model }: ChatRequest): string {
  return legOfModel(model) ?? LOCAL
}

/** Some servers list nothing while they are at work, and their model is still the one it was. */
async function firstListed(leg: Leg, signal: AbortSignal, before?: string): Promise<string> {
  const [first] = await listModels(leg, signal).catch((failure) => {
    if (before && !signal.aborted) return [before]
    throw failure
  })
  if (first) return first
  throw new ModelFailure('MODEL_NOT_ALLOWED', true)
}

async function begun(pieces: AsyncGenerator<Piece>): Promise<AsyncIterable<Piece>> {
  const first = await pieces.next()
  return {
    async *[Symbol.asyncIterator]() {
      if (first.done) return
      yield first.value
      yield* pieces
    },
  }
}
