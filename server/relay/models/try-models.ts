import { atProvider, canTalk, legOfModel, nameAtOwnServer } from '#rules/wire/models-by-service'
import { PATIENCE } from '#rules/wire/patience'
import type { ChatRequest } from './chat-request'
import { type LegFailure, ModelFailure } from './failures'
import { type Leg, LOCAL } from './model-addresses'
import { askStreamed, askWhole, listModels, type Offered, type Order, offeredModels } from './model-server'
import type { Piece } from './piece'
import { isAtHome, takesTools } from './tools-in-words'
import type { Spent } from './usage'

export interface Answered<Reply> {
  leg: string
  model: string
  /** How many tokens the model takes at once, where its server tells. */
  context?: number
  /** It is better told of its tools in words. */
  toolsInWords: boolean
  reply: Reply
}

export type Outcome<Reply> = Answered<Reply> | { failures: LegFailure[] }

/** The models that this server can reach, asked one after another until one answers. */
export interface Models {
  readonly legs: readonly Leg[]
  /** They come last, and only for requests that ask for them. */
  readonly providers: readonly Leg[]
  /** From now on this leg answers in the place of the one with its name. */
  connect(leg: Leg): void
  /** Its service has asked for a pause. */
  isLimited(leg: string): boolean
  /** Who would be asked first, and for which of its models. */
  whoAnswers(request: ChatRequest, signal: AbortSignal): Promise<Pick<Order, 'leg' | 'model'> | null>
  /** Whether it reads a long question while nobody notices. Most models at home don't. */
  isQuick(model: Pick<Order, 'leg' | 'model'>): boolean
  /** It has let somebody wait: other users may keep it busy by now. */
  wasSlow(model: Pick<Order, 'leg' | 'model'>): void
  whole(request: ChatRequest, signal: AbortSignal): Promise<Outcome<Piece>>
  /** Settles once the first piece has come, so that a leg that stays silent can still be passed over. */
  streamed(request: ChatRequest, signal: AbortSignal): Promise<Outcome<AsyncIterable<Piece>>>
}

type Told = Required<Pick<Tools, 'note' | 'begins'>>

const contextRow = ({ id, context }: Offered): [string, number | undefined] => [id, context]

interface Try {
  leg: Leg
  /** Empty: whatever the server offers first. */
  model: string
}

/** A leg that was silent or gone comes last for a while: each question would wait for it again. */
const rest = 60_000

/** These two take no files. */
const withoutFiles = ['tokenharbor', 'zai']

interface Tools {
  providers?: readonly Leg[]
  clock?: () => number
  /** Hears what each answer has cost. */
  note?: (spent: Spent) => void
  /** Hears when a model is asked, and by what it gives back, when the answer is complete. */
  begins?: (order: Order) => () => void
}

export function connectModels(all: readonly Leg[], tools: Tools = {}): Models {
  let legs = all
  const { providers = [], clock = Date.now, note = () => {}, begins = () => () => {} } = tools
  const restsUntil = new Map<string, number>()
  /** Asking earlier than a service wants only makes it refuse for longer. */
  const limitedUntil = new Map<string, number>()
  /** What each leg has answered with last. */
  const known = new Map<string, string>()
  /** The model of the own server that people talk with now: to load another for a small call takes it half a minute. */
  let inMind = ''
  /** Models at home that write so fast that they read a page in no time. */
  const quick = new Set<string>()
  const paced = ({ leg, model }: Pick<Order, 'leg' | 'model'>, pace: number) => {
    const name = `${leg.url} ${model}`
    if (pace >= quickPace) quick.add(name)
    else quick.delete(name)
  }

  const contexts = new Map<string, Map<string, number | undefined>>()

  /** Nobody waits for it: the first word of an answer takes longer. */
  function learnContext(leg: Leg, model: string): void {
    if (contexts.get(leg.id)?.has(model)) return
    offeredModels(leg, new AbortController().signal).then(
      (offered) => {
        // The next answer finds it awake.
        if (offered.some(({ id, isAsleep }) => id === model && isAsleep)) return
        contexts.set(leg.id, new Map([[model, undefined], ...offered.map(contextRow)]))
      },
      () => undefined,
    )
  }

  async function modelFor({ leg, model }: Try, request: ChatRequest, signal: AbortSignal): Promise<string> {
    const isSmallCall = leg.id === LOCAL && !request.chat && !request.model
    return (isSmallCall && inMind) || model || (await firstListed(leg, signal, known.get(leg.id)))
  }

  const rests = (id: string) => (restsUntil.get(id) ?? 0) > clock()

  /** A provider is paid, and hears what was meant for a model at home: it is asked by name, or where there is no other. */
  function standIns(request: ChatRequest): readonly Leg[] {
    const isConnected = legs.some(({ id, isSet }) => id !== LOCAL || isSet || known.has(id))
    const named = atProvider(request.model)?.route
    return isConnected ? providers.filter(({ id }) => id === named) : providers
  }

  async function walk<Reply>(request: ChatRequest, signal: AbortSignal, ask: Ask<Reply>): Promise<Outcome<Reply>> {
    const tries = triesFor(request, request.asksProviders ? [...legs, ...standIns(request)] : legs, rests)
    const failures: LegFailure[] = []
    if (tries.length === 0)
      failures.push({ leg: legFor(request), failure: new ModelFailure('MODEL_NOT_ALLOWED', true) })
    for (const { leg, model } of tries) {
      if (failures.some((earlier) => earlier.leg === leg.id && earlier.failure.code !== 'MODEL_NOT_ALLOWED')) continue
      const limited = (limitedUntil.get(leg.id) ?? 0) - clock()
      if (limited > 0) {
        failures.push({
          leg: leg.id,
          url: leg.url,
          failure: new ModelFailure('RATE_LIMITED', false, { restMs: limited }),
        })
        continue
      }
      try {
        const chosen = await modelFor({ leg, model }, request, signal)
        learnContext(leg, chosen)
        const order = { leg, model: chosen, request, signal }
        // Some servers list nothing while they are at work, and this one has worked before.
        const isThere = async () => known.has(leg.id) || (await answers(leg, signal))
        const isLast = tries.at(-1)!.leg === leg
        const reply = await (isLast ? ask(order) : unlessDown(order, isThere, ask))
        restsUntil.delete(leg.id)
        known.set(leg.id, chosen)
        if (leg.id === LOCAL && request.chat) inMind = chosen
        const context = contexts.get(leg.id)?.get(chosen)
        return { leg: leg.id, model: chosen, context, toolsInWords: !takesTools(leg, chosen), reply }
      } catch (thrown) {
        if (!(thrown instanceof ModelFailure)) throw thrown
        // A server that has answered before is set up: it is being started again, and worth another try.
        const isAway = thrown.code === 'PROVIDER_DOWN' && known.has(leg.id)
        const failure = isAway ? new ModelFailure('PROVIDER_DOWN', false, { status: thrown.status }) : thrown
        failures.push({ leg: leg.id, url: leg.url, failure })
        if (failure.code === 'PROVIDER_DOWN') restsUntil.set(leg.id, clock() + rest)
        if (leg.id === LOCAL && failure.code === 'MODEL_NOT_ALLOWED') inMind = ''
        if (failure.restMs) limitedUntil.set(leg.id, clock() + failure.restMs)
        // It is there and read the words. They go no further only because it didn't like them.
        if (leg.id === LOCAL && failure.code === 'BAD_REQUEST') break
      }
    }
    return { failures }
  }

  return {
    get legs() {
      return legs
    },
    providers,
    connect(leg) {
      legs = legs.map((other) => (other.id === leg.id ? leg : other))
      for (const learned of [restsUntil, limitedUntil, known, contexts]) learned.delete(leg.id)
      if (leg.id === LOCAL) inMind = ''
    },
    isLimited: (leg) => (limitedUntil.get(leg) ?? 0) > clock(),
    async whoAnswers(request, signal) {
      const [first] = triesFor(request, legs, rests)
      return first ? { leg: first.leg, model: await modelFor(first, request, signal) } : null
    },
    isQuick: ({ leg, model }) => {
      const takesIt = (contexts.get(leg.id)?.get(model) ?? Number.POSITIVE_INFINITY) > leastContext
      return !isAtHome(leg) || (takesIt && quick.has(`${leg.url} ${model}`))
    },
    wasSlow: (model) => paced(model, 0),
    async whole(request, signal) {
      return walk(request, signal, async (order) => {
        const ends = begins(order)
        const { usage, ...reply } = await askWhole(order).finally(ends)
        note(spentOn(order, lengthOf(reply), usage))
        return reply
      })
    },
    async streamed(request, signal) {
      return walk(request, signal, (order, isSlow) => begun(counted(order, { note, begins, paced }), isSlow))
    },
  }
}

/** In tokens. The long question takes half of it. */
const leastContext = 8000
/** In letters a second, for whoever waits for an answer of some length: many a machine writes fast, and has read for half a minute before that. */
const quickPace = 400
const leastMeasured = 400

interface Hears extends Told {
  paced(order: Order, pace: number): void
}

async function* counted(order: Order, { note, begins, paced }: Hears): AsyncGenerator<Piece> {
  const ends = begins(order)
  const startedAt = performance.now()
  let length = 0
  let told: Piece['usage']
  try {
    for await (const { usage, ...piece } of askStreamed(order)) {
      told = usage ?? told
      length += lengthOf(piece)
      if (Object.keys(piece).length > 0) yield piece
    }
  } finally {
    ends()
    if (length > 0) note(spentOn(order, length, told))
    if (length >= leastMeasured) paced(order, (1000 * length) / (performance.now() - startedAt))
  }
}

function lengthOf({ content = '', reasoning_content: thoughts = '' }: Piece): number {
  return content.length + thoughts.length
}

/** Many servers don't count. Then four signs are taken for a token. */
function spentOn({ leg, model, request }: Order, length: number, usage: Piece['usage']): Spent {
  const asked = request.messages.reduce(
    (total, { content }) => total + (typeof content === 'string' ? content.length : 0),
    0,
  )
  const tokens = usage ?? { prompt: Math.ceil(asked / 4), completion: Math.ceil(length / 4) }
  return { leg: leg.id, model, ...tokens }
}

/** The asked model first; a pinned one alone. */
function triesFor(request: ChatRequest, legs: readonly Leg[], rests: (leg: string) => boolean): Try[] {
  const asked = request.model && legFor(request)
  const wanted = atProvider(request.model)?.name || nameAtOwnServer(request.model) || request.model
  const first = legs.filter(({ id }) => id === asked).map((leg) => ({ leg, model: wanted }))
  if (request.pin && asked) return first
  const others = legs
    .map((leg) => ({ leg, model: leg.model }))
    .filter(({ leg, model }) => !model || !(model === wanted && leg.id === asked))
    .sort((a, b) => Number(rests(a.leg.id)) - Number(rests(b.leg.id)))
  return [...first, ...others].filter(({ leg }) => !(request.fileTurn && withoutFiles.includes(leg.id)))
}

/** A name that the table doesn't know can only be one of the user's own server. */
function legFor({ model }: ChatRequest): string {
  return atProvider(model)?.route ?? legOfModel(model) ?? LOCAL
}

/** Some servers list nothing while they are at work, and their model is still the one it was. */
async function firstListed(leg: Leg, signal: AbortSignal, before?: string): Promise<string> {
  const listed = await listModels(leg, signal).catch((failure) => {
    if (before && !signal.aborted) return [before]
    throw failure
  })
  const first = listed.find(canTalk) ?? listed[0]
  if (first) return first
  throw new ModelFailure('MODEL_NOT_ALLOWED', true)
}

/** `isSlow` settles when the server is known to be there and is still silent. */
type Ask<Reply> = (order: Order, isSlow?: Promise<void>) => Promise<Reply>

/**
 * A slow model keeps the question for as long as it needs: only when its server is down do the user's words go on to
 * the next service.
 */
async function unlessDown<Reply>(order: Order, isThere: () => Promise<boolean>, ask: Ask<Reply>): Promise<Reply> {
  const down = new AbortController()
  const signal = AbortSignal.any([order.signal, down.signal])
  let isWaiting = true
  let timer: ReturnType<typeof setTimeout> | undefined
  const isSlow = new Promise<void>((say) => {
    timer = setTimeout(async () => {
      const goesOn = await isThere()
      if (goesOn) say()
      else if (isWaiting) down.abort(new ModelFailure('PROVIDER_DOWN'))
    }, PATIENCE.relay.silence)
  })
  try {
    return await ask({ ...order, signal }, isSlow)
  } finally {
    isWaiting = false
    clearTimeout(timer)
  }
}

/** Whatever it says to the question for its models, it is there. */
function answers(leg: Leg, signal: AbortSignal): Promise<boolean> {
  return listModels(leg, signal).then(
    () => true,
    (failure) => failure instanceof ModelFailure && failure.code !== 'PROVIDER_DOWN',
  )
}

/** Empty pieces are signs that a slow model is at work, so that whoever waits for it needn't give up. */
async function begun(pieces: AsyncGenerator<Piece>, isSlow?: Promise<void>): Promise<AsyncIterable<Piece>> {
  const first = pieces.next()
  await Promise.race([first, isSlow ?? first])
  return {
    async *[Symbol.asyncIterator]() {
      yield* signsUntil(first)
      const { done, value } = await first
      if (done) return
      yield value
      yield* pieces
    },
  }
}

/** Whoever reads them knows that an answer is still to come. */
export async function* signsUntil(settled: Promise<unknown>): AsyncGenerator<Piece> {
  const over = settled.then(
    () => true,
    () => true,
  )
  while (!(await Promise.race([over, pause(PATIENCE.relay.signs)]))) yield {}
}

function pause(milliseconds: number): Promise<false> {
  return new Promise((end) => setTimeout(end, milliseconds, false).unref())
}
