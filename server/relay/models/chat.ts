/*
 * Answers the page's chat requests, as a stream or whole, from whichever leg can reply. A request
 * is read, handed to `models` and comes back either with a reply or with the failures of its legs.
 * Failures lead to one of three ends: a hint that the page should ask its provider itself, a guide
 * to connecting a model that is dressed as a reply, or an error. `whole` and `streamed` put the
 * same facts about the answer into the body or into headers.
 */
import { ASK_PROVIDER, type ModelsFailed } from '#rules/wire/model-routes'
import type { Capability } from '../ground'
import { readJson } from '../read-json'
import { type ChatRequest, readChatRequest } from './chat-request'
import { eventStream } from './event-stream'
import { type LegFailure, refused } from './failures'
import { lastingAnswers } from './lasting-answers'
import { howToConnect } from './no-model'
import type { Piece } from './piece'
import { quietAnswer, quietStream } from './quiet-answer'
import type { Answered } from './try-models'

/** Tells the page that these are no words of a model. */
const noModel = 'no_model'
/**
 * The empty leg makes `whole` leave out leg, model and context.
 */
const nobody = { leg: '', model: '', toolsInWords: false }

/**
 * `answers` is made once here and shared by both routes, so that a lasting answer begun by one
 * request can be forgotten by another.
 */
export const chat: Capability = (relay, { models, settings, line }) => {
  const answers = lastingAnswers()
  /** Nobody has connected a model. There is only the key of a provider, which the page asks in the provider's own form. */
  const isForProvider = (failures: readonly LegFailure[]) =>
    Object.keys(settings.providers).length > 0 &&
    models.legs.every((leg) => leg === settings.legs[0] && !leg.isSet) &&
    failures.every(({ failure }) => failure.needsSetUp)

  relay.post('/chat', async (context) => {
    const request = readChatRequest(await readJson(context))
    if (!request) return context.json({ ok: false, error: 'The request has no list of messages.' }, 400)
    const { signal } = context.req.raw

    if (request.stream) {
      const stop = new AbortController()
      // Ends when the reader goes away or when `eventStream` stops the reply.
      const until = AbortSignal.any([signal, stop.signal])
      // Takes its signal as a parameter, so that whoever runs it decides what ends it. A lasting
      // answer must be able to outlive `until`.
      const ask = (own: AbortSignal) => models.streamed(request, own)
      // `lasting` is looked at first: a request that has both a name and `standsBack` doesn't go
      // through `quietStream`.
      const outcome = await (request.lasting
        ? answers.take(request.lasting, ask, until)
        : request.standsBack
          ? quietStream(line, ask, until)
          : ask(until))
      if ('reply' in outcome) return streamed(outcome, request, stop)
      // Must come before the guide: in both cases all failures are about set-up, and the guide
      // would otherwise hide the code that sends the page to its provider.
      if (isForProvider(outcome.failures)) return context.json(askProvider, 503)
      if (!isSetUpMissing(request, outcome.failures)) return refused(context, outcome.failures)
      // The guide comes as a stream of two pieces, so the page needs no second way to read it.
      const pieces = [
        { content: await howToConnect(models.legs, settings.legs, outcome.failures, request.language, signal) },
        { finish_reason: noModel },
      ]
      return streamed({ ...nobody, reply: pieces }, request, stop)
    }

    const ask = (own: AbortSignal) => models.whole(request, own)
    // `lasting` plays no part here; only streams can be taken up again.
    const outcome = await (request.standsBack ? quietAnswer(line, ask, signal) : ask(signal))
    if ('reply' in outcome) return context.json(whole(outcome, request))
    if (isForProvider(outcome.failures)) return context.json(askProvider, 503)
    if (!isSetUpMissing(request, outcome.failures)) return refused(context, outcome.failures)
    const reply = {
      content: await howToConnect(models.legs, settings.legs, outcome.failures, request.language, signal),
      finish_reason: noModel,
    }
    return context.json(whole({ ...nobody, reply }, request))
  })

  relay.delete('/chat/answers/:name', (context) => {
    answers.forget(context.req.param('name'))
    return context.json({ ok: true })
  })
}

const askProvider: ModelsFailed = {
  status: 'provider_error',
  code: ASK_PROVIDER,
  retryable: false,
  userMessage: 'No language model is connected yet.',
  legs: [],
}

/**
 * A new user without a model reads how to connect one instead of an error. Not where a program takes the reply: the
 * edit of a file has this purpose too, but no chat, and its reply becomes the file.
 */
function isSetUpMissing(request: ChatRequest, failures: readonly LegFailure[]): boolean {
  // A file turn in a chat, with its session, counts as a person's. The same turn without a session
  // doesn't, and gets the error.
  const isForPeople = request.purpose === 'chat' && !request.pin && (request.chat !== '' || !request.fileTurn)
  return isForPeople && failures.every(({ failure }) => failure.needsSetUp)
}

/** The model that the chat has moved to, when another one than the asked one has answered. */
function movedTo({ model }: Answered<unknown>, request: ChatRequest): string {
  // A request that names no model can't have moved, whichever one answers.
  return request.model && model !== request.model ? model : ''
}

/**
 * Members that don't apply are left out of `_vexora` instead of being sent empty. `finish_reason`
 * falls back to `stop` when the reply has none.
 */
function whole(answer: Answered<Piece>, request: ChatRequest): object {
  const { leg, model, context, toolsInWords, reply } = answer
  const moved = movedTo(answer, request)
  const isCut = reply.finish_reason === 'length'
  return {
    choices: [
      {
        message: { role: 'assistant', content: reply.content ?? '', tool_calls: reply.tool_calls },
        finish_reason: reply.finish_reason ?? 'stop',
        continuation: isCut,
      },
    ],
    _vexora: {
      ...(leg && { leg, model, context }),
      ...(toolsInWords && { toolsInWords }),
      ...(moved && { movedTo: moved, movedFromId: request.model }),
      ...(reply.reasoning_content && { thinking: reply.reasoning_content }),
      continuation: isCut,
    },
  }
}

/**
 * Everything about the model must be known before the first piece, since headers can't follow
 * later. Leg, model and both `Moved` headers are sent even when empty.
 */
function streamed(
  answer: Answered<AsyncIterable<Piece> | Iterable<Piece>>,
  request: ChatRequest,
  stop: AbortController,
): Response {
  const moved = movedTo(answer, request)
  const headers = {
    'X-Vexora-Leg': answer.leg,
    'X-Vexora-Model': headerText(answer.model),
    ...(answer.context && { 'X-Vexora-Context': String(answer.context) }),
    ...(answer.toolsInWords && { 'X-Vexora-Tools-In-Words': '1' }),
    'X-Vexora-Moved-To': headerText(moved),
    'X-Vexora-Moved-From': moved && headerText(request.model),
  }
  return eventStream(answer.reply, stop, headers)
}

function headerText(text: string): string {
  // Header values can't carry every character, and a model's name may hold any. What isn't
  // printable ASCII becomes a question mark: `modèle` turns into `mod?le`, and a line break can't
  // get in.
  return text.replace(/[^\x20-\x7e]/g, '?')
}
