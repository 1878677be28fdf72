/*
 * Hands the page's requests on to the providers with the server's key added, and streams the
 * answers back. The chat and tool paths come from one table, while files and model lists have
 * routes of their own that reshape the answer. All of them go through handOn, which sets the time
 * limits, filters headers and keeps the key out of refusals; pieces then carries a good answer
 * through and reports its end. Usage is noted at that end, and only for paths where a model
 * answers.
 */
import type { Context } from 'hono'
import type { ContentfulStatusCode } from 'hono/utils/http-status'
import { isRecord, recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { asSeen } from '#rules/wire/model-calls'
import type { FileHandedOn, OfferedModels, RouteNotSetUp } from '#rules/wire/model-routes'
import { PATIENCE } from '#rules/wire/patience'
import type { Capability } from '../ground'
import { readJson } from '../read-json'
import { watchOver, withKeyAlone } from './model-server'
import { type Name, names, type Provider } from './providers'
import { streamCost } from './stream-cost'

const asBearer = (key: string) => ({ Authorization: `Bearer ${key}` })

interface Route {
  path: string
  provider: Name
  to: string
  headers: (key: string) => Record<string, string>
  /** Sent when the provider breaks off, where the page waits for such a word. */
  whenBroken?: string
  /** A model answers there, which counts as usage. Not each one knows these settings. */
  settings?: readonly string[]
}

/**
 * When a provider answers 400, all of these that were sent are left out together; which one it
 * minded isn't looked into.
 */
const ofMessages = ['thinking', 'output_config', 'temperature']

/**
 * An entry without settings, like the two tools, is neither counted as usage nor asked a second
 * time.
 */
const handedOn: readonly Route[] = [
  { path: '/deepseek/messages', provider: 'deepseek', to: '/messages', headers: withKeyAlone, settings: ofMessages },
  {
    path: '/anthropic/v1/messages',
    provider: 'anthropic',
    to: '/messages',
    headers: withKeyAlone,
    settings: ofMessages,
  },
  {
    path: '/openai/chat/completions',
    provider: 'openai',
    to: '/chat/completions',
    headers: asBearer,
    whenBroken: 'data: {"vexora_stream_error":true}\n\n',
    settings: ['max_tokens'],
  },
  { path: '/deepseek/tools/search', provider: 'deepseek', to: '/tools/search', headers: asBearer },
  { path: '/deepseek/tools/fetch', provider: 'deepseek', to: '/tools/fetch', headers: asBearer },
]

/** The page builds these requests itself; the relay adds the key, and takes out what is meant for the relay alone. */
export const providerRoutes: Capability = (relay, { settings: { providers }, usage }) => {
  for (const route of handedOn) {
    relay.post(route.path, async (context) => {
      const provider = providers[route.provider]
      if (!provider) return notSetUp(context, route.provider)
      // The two fields for the relay are named only to keep them out of the rest, which is what
      // the provider gets.
      const { purpose: _purpose, route: _route, ...body } = recordOf(await readJson(context))
      if (Array.isArray(body.messages)) body.messages = asSeen(body.messages.filter(isRecord))
      const headers = { 'Content-Type': 'application/json', ...route.headers(provider.key) }
      const { whenBroken, settings = [], provider: leg } = route
      // Without settings this is false, and the stream is passed on with no reading along.
      const cost = settings.length > 0 && streamCost(body.messages)
      const stream: Reading = {
        whenBroken,
        ...(cost && {
          read: cost.read,
          // Both tries share this reading. A refused first try never gets as far as streaming, so
          // it doesn't reach this and only the answered one is noted.
          end() {
            const spent = cost.spent()
            if (spent) usage.note({ leg, model: textOf(body.model), ...spent })
          },
        }),
      }
      const ask = (sent: object) =>
        handOn(context, provider, route.to, { method: 'POST', headers, body: JSON.stringify(sent) }, stream)
      const response = await ask(body)
      const hasSettings = settings.some((name) => name in body)
      // One more try at most: {"model":"m","max_tokens":9} refused with 400 goes out again as
      // {"model":"m"}. The second answer is returned whatever it is, and a 400 without any of
      // these settings goes straight back.
      if (response.status !== 400 || !hasSettings) return response
      return ask(Object.fromEntries(Object.entries(body).filter(([name]) => !settings.includes(name))))
    })
  }

  relay.post('/deepseek/files', async (context) => {
    const provider = providers.deepseek
    // A provider that is set up but takes no files gets the same refusal, with the extra setting
    // named.
    if (!provider?.takesFiles) return notSetUp(context, 'deepseek', '_FILES=on')
    const { filename, mime, data } = recordOf(await readJson(context))
    if (typeof filename !== 'string' || typeof data !== 'string') {
      return context.json({ ok: false, error: 'A file is sent as {filename, mime, data}.' }, 400)
    }
    const form = new FormData()
    const type = typeof mime === 'string' ? mime : 'application/octet-stream'
    form.set('purpose', 'user_data')
    form.set('file', new Blob([Buffer.from(data, 'base64')], { type }), filename)
    // No Content-Type is given here: fetch writes it itself, with the boundary that separates the
    // parts of the form.
    const request = { method: 'POST', headers: asBearer(provider.key), body: form }
    const response = await handOn(context, provider, '/files', request)
    if (!response.ok) return response
    // Although handOn's answer is made for the page, here it is read and reshaped. A body that
    // isn't JSON, or breaks off midway, becomes null and ends as 502.
    const { id } = recordOf(await response.json().catch(() => null))
    if (typeof id !== 'string' || !id) return unreadable(context)
    return context.json({ ok: true, file_id: id } satisfies FileHandedOn)
  })

  for (const name of Object.keys(names) as Name[]) {
    relay.get(`/${name}/models`, async (context) => {
      const provider = providers[name]
      if (!provider) return notSetUp(context, name)
      // Listing models at Anthropic needs the key in the same header as its messages do; the
      // others take a bearer.
      const headers = name === 'anthropic' ? withKeyAlone(provider.key) : asBearer(provider.key)
      const response = await handOn(context, provider, '/models', { headers })
      if (!response.ok) return response
      const { data } = recordOf(await response.json().catch(() => null))
      if (!Array.isArray(data)) return unreadable(context)
      return context.json({ ok: true, models: data.flatMap(readModel) } satisfies OfferedModels)
    })
  }
}

/**
 * Gives a list of one or none, so that flatMap drops entries without an id. The optional fields
 * are added only when they have the right type, so a wrong one is missing rather than passed on.
 */
function readModel(model: unknown): OfferedModels['models'] {
  if (!isRecord(model) || typeof model.id !== 'string' || !model.id) return []
  const { id, display_name: name, context_length: ctx, max_output_tokens: most, input_modalities: takes } = model
  return [
    {
      id,
      name: typeof name === 'string' && name ? name : id,
      ...(typeof ctx === 'number' && { ctx }),
      ...(typeof most === 'number' && { maxTokens: most }),
      ...(Array.isArray(takes) && { modalities: takes.filter((one) => typeof one === 'string') }),
    },
  ]
}

/**
 * With '_FILES=on' as the last argument for deepseek, the message ends "It needs DEEPSEEK_URL and
 * DEEPSEEK_KEY, and DEEPSEEK_FILES=on."
 */
function notSetUp(context: Context, name: Name, more = ''): Response {
  const setting = name.toUpperCase()
  const error = `${names[name]} is not set up on this server. It needs ${setting}_URL and ${setting}_KEY${more && `, and ${setting}${more}`}.`
  return context.json({ ok: false, code: 'MISSING_CREDENTIAL', error } satisfies RouteNotSetUp, 401)
}

function unreadable(context: Context): Response {
  return context.json({ ok: false, error: 'The provider gave an answer that makes no sense.' }, 502)
}

/**
 * No other header goes back. Length and encoding in particular would no longer fit, since fetch
 * has already unpacked the body.
 */
const kept = ['Content-Type', 'Retry-After', 'request-id']
const longestReason = 4000

interface Reading {
  whenBroken?: string | undefined
  read?(piece: Uint8Array): void
  /** Once, however the stream has ended. */
  end?(): void
}

/**
 * Each way out must end the watch. A refusal or a failed call does so here; a good answer passes
 * the watch on to pieces, which ends it with the stream.
 */
async function handOn(
  context: Context,
  { url, key }: Provider,
  path: string,
  request: RequestInit,
  stream: Reading = {},
): Promise<Response> {
  const watch = watchOver(context.req.raw.signal)
  // This limit covers the wait for the answer to begin; pieces sets another for each read after
  // that.
  watch.expectWithin(PATIENCE.relay.answer)
  let response: Response
  try {
    response = await fetch(url + path, { ...request, signal: watch.signal })
  } catch {
    watch.end()
    return context.json({ ok: false, error: "The provider can't be reached." }, 503)
  }
  const headers = Object.fromEntries(
    kept.flatMap((name) => [[name, response.headers.get(name) ?? '']]).filter(([, value]) => value),
  )
  if (response.ok && response.body) {
    return new Response(pieces(response.body, watch, stream), {
      headers: { ...headers, 'Cache-Control': 'no-store' },
    })
  }
  // What it says of a key may quote it.
  const isAboutKey = response.status === 401 || response.status === 403
  const reason = isAboutKey ? '' : await response.text().catch(() => '')
  watch.end()
  // An answer below 400 only gets here when it isn't a usable success, such as a 204 without a
  // body, and must not look like one to the page.
  const status = (response.status >= 400 ? response.status : 502) as ContentfulStatusCode
  // The key is replaced before the text is cut. The other way round, a cut through the key would
  // leave a part that no longer matches.
  return context.body(reason.replaceAll(key, '…').slice(0, longestReason), status, headers)
}

function pieces(
  body: ReadableStream<Uint8Array>,
  watch: ReturnType<typeof watchOver>,
  { whenBroken, read, end }: Reading,
): ReadableStream<Uint8Array> {
  const reader = body.getReader()
  let isOver = false
  // Called on a normal end, a failure and a cancel, and more than one can happen to the same
  // stream. The flag lets end run just once, so no call is counted twice.
  const over = () => {
    watch.end()
    // A reader who goes away also breaks off the reading that waits.
    if (!isOver) end?.()
    isOver = true
  }
  return new ReadableStream({
    async pull(stream) {
      try {
        // Set anew before each read, so a long answer may go on as long as its pieces keep coming.
        watch.expectWithin(PATIENCE.relay.betweenPieces)
        const { done, value } = await reader.read()
        if (!done) {
          read?.(value)
          return stream.enqueue(value)
        }
        over()
        stream.close()
      } catch (error) {
        over()
        // Status and headers are long gone, so a failure shows either as a broken stream or, where
        // the page waits for it, as a last event before a normal close.
        if (!whenBroken) return stream.error(error)
        stream.enqueue(new TextEncoder().encode(whenBroken))
        stream.close()
      }
    },
    // The provider would go on writing for nobody.
    cancel: over,
  })
}
