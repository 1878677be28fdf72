/*
 * Gives single services routes of their own, where a failure is reported instead of being passed
 * on to another service. A `Form` translates the caller's body into what `readChatRequest`
 * understands and turns a whole reply back into the caller's shape. Between the two, `askAlone`
 * asks the legs with one id, streamed or whole as the request says. Streams go out through
 * `eventStream` and don't pass through the form's `write`.
 */
import type { Context } from 'hono'
import { isRecord, recordOf } from '#rules/record'
import type { Capability, Ground } from '../ground'
import { readJson } from '../read-json'
import { type Message, readChatRequest } from './chat-request'
import { eventStream } from './event-stream'
import { refused } from './failures'
import type { Piece } from './piece'
import { connectModels } from './try-models'

/** The page asks these services one by one when nothing has come of `/chat`. */
export const directLegs: Capability = (relay, ground) => {
  relay.post('/pollinations/openai', askAlone(ground, 'pollinations', completions))
  relay.post('/tokenharbor/chat/completions', askAlone(ground, 'tokenharbor', completions))
  relay.post('/zai/chat/completions', askAlone(ground, 'zai', completions))
  relay.post('/gemini/v1beta/openai/chat/completions', askAlone(ground, 'gemini', completions))
  relay.post('/workersai/chat/completions', askAlone(ground, 'workersai', completions))
  relay.post('/openrouter/chat/completions', askAlone(ground, 'openrouter', completions))
  // The pattern takes the whole last segment, colon included. Only the body is handed to the form,
  // not this parameter.
  relay.post('/gemini/v1beta/models/:call{.+:generateContent}', askAlone(ground, 'gemini', gemini))
}

/** How a service's own callers write questions and read answers. Behind it stands a server with chat completions. */
interface Form {
  read(body: Record<string, unknown>): object
  write(reply: Piece): object
}

function askAlone(
  { models, usage }: Ground,
  id: string,
  { read, write }: Form,
): (context: Context) => Promise<Response> {
  // The legs are picked once, when the route is set up. An id that no leg has gives an empty list,
  // and each request then ends in `refused`.
  const leg = connectModels(
    models.legs.filter((leg) => leg.id === id),
    { note: usage.note },
  )
  return async (context) => {
    const body = await readJson(context)
    const request = isRecord(body) && readChatRequest(read(body))
    if (!request) return context.json({ ok: false, error: 'The request has no list of messages.' }, 400)
    // Either side can end the work at the model: the caller by going away, or `eventStream`
    // through `stop`.
    const stop = new AbortController()
    const signal = AbortSignal.any([context.req.raw.signal, stop.signal])
    const outcome = await (request.stream ? leg.streamed(request, signal) : leg.whole(request, signal))
    if ('failures' in outcome) return refused(context, outcome.failures)
    const { reply } = outcome
    // Only a streamed reply has an async iterator; a whole one is a plain `Piece`.
    return Symbol.asyncIterator in reply ? eventStream(reply, stop) : context.json(write(reply))
  }
}

const completions: Form = {
  // `thinking` is taken out, and `{ type: 'disabled' }` becomes `effort: 'off'`. With anything
  // else there, an `effort` in the body stands.
  read: ({ thinking, ...body }) => ({ ...body, ...(isOff(thinking) && { effort: 'off' }) }),
  // The defaults come before the spread, so the reply's own content wins and thoughts or tool
  // calls travel along in the message.
  write: ({ finish_reason = 'stop', ...message }) => ({
    choices: [{ message: { role: 'assistant', content: '', ...message }, finish_reason }],
  }),
}

function isOff(thinking: unknown): boolean {
  return isRecord(thinking) && thinking.type === 'disabled'
}

const gemini: Form = {
  read({ contents, systemInstruction, generationConfig, purpose }) {
    const system = textOf(systemInstruction)
    // Contents that are no list count as none. Without a system text the messages are then empty,
    // and `readChatRequest` turns the request down with a 400.
    const said = Array.isArray(contents) ? contents.filter(isRecord) : []
    const messages: Message[] = said.map((content) => ({
      role: content.role === 'model' ? 'assistant' : 'user',
      content: partsOf(content),
    }))
    // No `stream` is set, so this form is answered whole. A missing `maxOutputTokens` ends up as 0
    // in `readChatRequest`.
    return {
      messages: system ? [{ role: 'system', content: system }, ...messages] : messages,
      max_tokens: isRecord(generationConfig) ? generationConfig.maxOutputTokens : undefined,
      purpose,
    }
  },
  write: ({ content = '', finish_reason }) => ({
    candidates: [
      {
        content: { role: 'model', parts: [{ text: content }] },
        finishReason: finish_reason === 'length' ? 'MAX_TOKENS' : 'STOP',
      },
    ],
  }),
}

/** What lies beside the text, such as a recording that is to be written down: without it a model would make one up. */
function partsOf(content: Record<string, unknown>): unknown {
  const text = textOf(content)
  const parts = Array.isArray(content.parts) ? content.parts : []
  // Parts without inline data give an empty list and vanish in `flatMap`; their text is already in
  // `text`.
  const others = parts.flatMap((part: unknown) => {
    const { mimeType, data } = recordOf(recordOf(part).inlineData)
    if (typeof mimeType !== 'string' || typeof data !== 'string') return []
    if (mimeType.startsWith('image/')) {
      return { type: 'image_url', image_url: { url: `data:${mimeType};base64,${data}` } }
    }
    // Strips the type in front and the parameters behind: `audio/webm;codecs=opus` becomes `webm`.
    return { type: 'input_audio', input_audio: { data, format: mimeType.replace(/^audio\/|;.*$/g, '') } }
  })
  // Plain text stays a string. Only with something beside it does the content become a list, text
  // first.
  return others.length > 0 ? [{ type: 'text', text }, ...others] : text
}

function textOf(content: unknown): string {
  const parts = isRecord(content) && Array.isArray(content.parts) ? content.parts : []
  return parts.map((part: unknown) => (isRecord(part) && typeof part.text === 'string' ? part.text : '')).join('')
}
