/*
 * Lets programs that show a key talk to the models through three request forms, and lists the
 * models on offer. A call first passes the middleware, which checks the key, applies the hourly
 * limit and counts the call. The form's `read` then turns the body into one common chat request,
 * `models` answers it whole or in pieces, and the same form writes the answer back. Failures
 * before an answer begins go through `failed`, while a break in a running stream becomes an event
 * within it. The times of recent calls live in memory and are shared by all routes of one
 * `publicApi`.
 */
import { randomUUID } from 'node:crypto'
import type { Context } from 'hono'
import type { ContentfulStatusCode } from 'hono/utils/http-status'
import { isRecord } from '#rules/record'
import { atProvider, canTalk, MODEL_LEGS, providerModelId } from '#rules/wire/models-by-service'
import type { Capability } from '../ground'
import { readJson } from '../read-json'
import { type ChatRequest, readChatRequest } from './chat-request'
import { textStream } from './event-stream'
import { type Code, type LegFailure, refusal } from './failures'
import { brokenOff, chatFromMessages, messageEvents, messageFrom, tokensIn } from './messages-form'
import { listModels } from './model-server'
import type { Piece } from './piece'
import type { Models } from './try-models'

const hour = 3_600_000
const mostInAnHour = 100

type Pieces = AsyncIterable<Piece>

/** What a kind of request is read from, and how its answer is written. */
interface Form {
  path: string
  read(body: Record<string, unknown>): unknown
  whole(reply: Piece, model: string, request: ChatRequest): object
  events(pieces: Pieces, model: string, request: ChatRequest): AsyncIterable<string>
}

const forms: readonly Form[] = [
  {
    path: '/v1/chat/completions',
    // The later properties win over the spread body, so `max_completion_tokens` replaces
    // `max_tokens` when a program sends both.
    read: (body) => ({ ...body, max_tokens: body.max_completion_tokens ?? body.max_tokens, effort: effortOf(body) }),
    // `finish_reason` is taken out because it belongs beside the message. `content: null` stands
    // before the spread, so it remains only when the reply brings no content of its own, as with
    // mere tool calls.
    whole: ({ finish_reason = 'stop', ...said }, model, request) => ({
      ...headOf('chat.completion', model),
      choices: [{ index: 0, message: { role: 'assistant', content: null, ...said }, finish_reason }],
      usage: usageOf(request, said),
    }),
    events: (pieces, model) =>
      completionEvents(pieces, headOf('chat.completion.chunk', model), ({ finish_reason, ...delta }) => ({ delta })),
  },
  {
    path: '/v1/completions',
    // A prompt may be one string or a list: 'a' stays 'a', and ['a', 'b'] becomes 'a\nb'. The
    // whole of it is asked as a single user message.
    read: ({ prompt, ...body }) => ({ ...body, messages: [{ role: 'user', content: [prompt].flat().join('\n') }] }),
    whole: ({ content = '', finish_reason = 'stop' }, model, request) => ({
      ...headOf('text_completion', model),
      choices: [{ index: 0, text: content, finish_reason }],
      usage: usageOf(request, content),
    }),
    events: (pieces, model) =>
      completionEvents(pieces, headOf('text_completion', model), ({ content = '' }) => ({ text: content })),
  },
  { path: '/v1/messages', read: chatFromMessages, whole: messageFrom, events: messageEvents },
]

/** For the user's own programs. They show a key, which the user makes and takes back on the page. */
export const publicApi: Capability = (relay, { models, keys }) => {
  const isWithinLimit = hourlyLimit()

  for (const path of [...forms.map((form) => form.path), '/v1/models/*']) {
    relay.use(path, async (context, next) => {
      const id = keys.shownIn(context)
      if (!id) return refuse(context, 401, 'authentication_error', 'The API key is missing, unknown or revoked.')
      // Despite its name, the function gives milliseconds to wait, and 0 means that the call may
      // go on. A wait of 1500 ms is told as 2 seconds, rounded up so that nobody comes back too
      // early.
      const waitMs = isWithinLimit(id)
      if (waitMs > 0) {
        context.header('Retry-After', String(Math.ceil(waitMs / 1000)))
        return refuse(context, 429, 'rate_limit_error', `This key has made its ${mostInAnHour} calls of this hour.`)
      }
      // Counted after the limit, so a refused call changes neither the number nor the last use
      // that the owner sees.
      keys.count(id)
      return next()
    })
  }

  relay.get('/v1/models', async (context) => {
    const ids = await offered(models, context.req.raw.signal)
    return context.json({ object: 'list', data: ids.map(modelEntry) })
  })

  // The pattern `.+` lets an id contain slashes, which a plain parameter would not match.
  relay.get('/v1/models/:model{.+}', async (context) => {
    const id = context.req.param('model')
    const isThere = (await offered(models, context.req.raw.signal)).includes(id)
    return isThere
      ? context.json(modelEntry(id))
      : refuse(context, 404, 'not_found_error', `There is no model "${id}".`)
  })

  for (const { path, read, whole, events } of forms) {
    relay.post(path, async (context) => {
      const body = await readJson(context)
      const asked = isRecord(body) ? readChatRequest(read(body)) : null
      const request = asked && { ...asked, asksProviders: true as const }
      if (!request) return refuse(context, 400, 'invalid_request_error', 'The request has nothing to answer.')
      // A model that names no provider passes on to `models`. One that names a provider is refused
      // here unless that provider is among those set up.
      const provider = atProvider(request.model)?.route
      if (provider && !models.providers.some(({ id }) => id === provider)) {
        return refuse(context, 404, 'not_found_error', `There is no model "${request.model}".`)
      }
      const { signal } = context.req.raw
      if (!request.stream) {
        const outcome = await models.whole(request, signal)
        if ('failures' in outcome) return failed(context, outcome.failures)
        return context.json(whole(outcome.reply, outcome.model, request))
      }
      // The model's work ends on either signal: the program hangs up, or `textStream`, which is
      // handed `stop`, aborts it.
      const stop = new AbortController()
      const outcome = await models.streamed(request, AbortSignal.any([signal, stop.signal]))
      if ('failures' in outcome) return failed(context, outcome.failures)
      return textStream(events(outcome.reply, outcome.model, request), stop)
    })
  }
}

/** How long a key has to wait; nothing while it may call. */
function hourlyLimit(): (id: string) => number {
  const calls = new Map<string, number[]>()
  return (id) => {
    const now = Date.now()
    // Times are added in order, so the list stays sorted and its first entry is the oldest.
    // Dropping what is older than an hour at each call keeps a key's list at 100 entries at most.
    const recent = (calls.get(id) ?? []).filter((at) => at > now - hour)
    calls.set(id, recent)
    // The next place is free when the oldest call turns an hour old: if that was 50 minutes ago,
    // the wait is 600,000 ms. A refused call is not noted, so asking again does not lengthen the
    // wait.
    if (recent.length >= mostInAnHour) return recent[0]! + hour - now
    recent.push(now)
    return 0
  }
}

/** Those that answer here: what the user's own server has, then the models of each service with an address. */
async function offered({ legs, providers }: Models, signal: AbortSignal): Promise<string[]> {
  const lists = legs.map(async (leg) => {
    // A leg with a fixed list in `MODEL_LEGS` is not asked. Another is, and if that fails, the
    // model set for it stands in, so that one silent server does not spoil the whole list.
    const known = MODEL_LEGS.find(({ leg: id }) => id === leg.id)?.models
    return known ?? (await listModels(leg, signal).catch((): string[] => (leg.model ? [leg.model] : [])))
  })
  const others = providers.map(async (leg) => {
    // A provider that fails adds nothing. Names are filtered before `providerModelId` joins them
    // to the provider's id, since `canTalk` is given the bare name.
    const names = await listModels(leg, signal).catch((): string[] => [])
    return names.filter(canTalk).map((name) => providerModelId(leg.id, name))
  })
  // The set drops duplicates and keeps the first place of each id, so the legs come before the
  // providers.
  return [...new Set((await Promise.all([...lists, ...others])).flat())]
}

/**
 * Taken once at loading, so a model's entry shows the same time in every list until the process
 * starts anew.
 */
const started = Math.floor(Date.now() / 1000)

function modelEntry(id: string): object {
  return { id, object: 'model', created: started, owned_by: 'vexora' }
}

function effortOf({ reasoning_effort: effort }: Record<string, unknown>): unknown {
  return effort === 'none' ? 'off' : effort
}

function headOf(object: string, model: string): object {
  return { id: `vexora-${randomUUID()}`, object, created: Math.floor(Date.now() / 1000), model }
}

/**
 * Both numbers are counted here with `tokensIn` and are not taken from the model's server.
 */
function usageOf({ messages }: ChatRequest, said: unknown): object {
  const [prompt_tokens, completion_tokens] = [tokensIn(messages), tokensIn(said)]
  return { prompt_tokens, completion_tokens, total_tokens: prompt_tokens + completion_tokens }
}

/**
 * The head is made once by the caller, so all chunks of one answer carry the same id and time, by
 * which a program knows that they belong together.
 */
async function* completionEvents(
  pieces: Pieces,
  head: object,
  choiceOf: (piece: Piece) => object,
): AsyncGenerator<string> {
  try {
    for await (const piece of pieces) {
      const choice = { index: 0, ...choiceOf(piece), finish_reason: piece.finish_reason ?? null }
      // An empty piece only says that work goes on. It is sent as a line with a leading colon,
      // which readers of event streams skip as a comment, so the connection stays busy without an
      // empty choice.
      const isSign = Object.keys(piece).length === 0
      yield isSign ? ': at work' : `data: ${JSON.stringify({ ...head, choices: [choice] })}`
    }
    yield 'data: [DONE]'
  } catch {
    // The status has already gone out by now, so the failure can only be told as an event.
    // `[DONE]` is left out then, and the program can tell a broken answer from a finished one.
    yield `data: ${JSON.stringify(errorBody('api_error', brokenOff))}`
  }
}

/** Without the address of the model's server, which is nobody's business outside. */
const reasons: Record<Code, string> = {
  PROVIDER_DOWN: 'No model answers at the moment.',
  RATE_LIMITED: 'The model has too much to do. Ask again later.',
  PROVIDER_AUTH: 'The key of the model is not accepted. It is changed in Vexora, under Models.',
  PAYMENT_REQUIRED: 'The service of the model wants to be paid first.',
  MODEL_NOT_ALLOWED: 'There is no such model.',
  BAD_REQUEST: 'The model refused the request.',
}

function failed(context: Context, failures: readonly LegFailure[]): Response {
  const { status, retryAfter, body } = refusal(failures)
  // The code is looked up among the failures themselves, which gives it the type that `reasons`
  // needs. If none matches, the general reason is told.
  const code = failures.find(({ failure }) => failure.code === body.code)?.failure.code ?? 'PROVIDER_DOWN'
  if (retryAfter > 0) context.header('Retry-After', String(retryAfter))
  // A 401 or 403 would tell the program that its own key is wrong.
  return refuse(context, status === 403 ? 502 : status, 'api_error', reasons[code])
}

/** The form that programs for either interface read. */
function errorBody(type: string, message: string): object {
  return { type: 'error', error: { type, message } }
}

function refuse(context: Context, status: ContentfulStatusCode, type: string, message: string): Response {
  return context.json(errorBody(type, message), status)
}
