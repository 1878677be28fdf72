import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { buffer, text as textOfBody } from 'node:stream/consumers'
import { setTimeout as pause } from 'node:timers/promises'
import { wavFile } from '#rules/media/wav'
import { routerPrompt } from '../../server/relay/models/propose-intent'
import { performInMessages } from './messages-form'

/**
 * A language model that says what the test wants, in chat completions as well as in the Messages form.
 *
 *     models.reply('Hello there')                                  the next answer
 *     models.when(({ question }) => /title/.test(question), 'Lakes')   every answer to such a request
 *     expect(models.asked.at(-1)?.question).toBe('Hi')              what it was asked
 */
export interface ScriptedModels {
  /** What `MODEL_URL` wants. */
  url: string
  /** Answers for the next requests that no `when` takes, in this order. */
  reply(...replies: Reply[]): void
  /** The rule that was added last is asked first. */
  when(fits: (request: Asked) => boolean, reply: Reply | ((request: Asked) => Reply)): void
  /** What it offers, the first by default. */
  names: string[]
  /** Whether its models look at pictures, where it tells. */
  sees?: boolean
  /** Also the question for its models is left without an answer. */
  listsNothing: boolean
  /** Names of the files that were handed over beforehand. */
  files: string[]
  /** What it writes down of a recording, piece by piece. A number is an error, and without any it keeps silent. */
  speech: (string | number)[]
  /** The same by the length of what it is sent, for a test that can't know how often it is asked. */
  hears?: (seconds: number) => string
  /** What the user's own words say of the orders that a model has written, where they leave something open. */
  ownWords?: (ordered: string, question: string) => string
  /** How many pieces it was sent. */
  listened: number
  /** How many tokens its model takes at once, as some servers tell. */
  context?: number
  /** The same as Ollama tells it: only of what it has loaded, in a list of its own. */
  loaded?: number
  /** Every request so far, also those that were answered by a rule. */
  asked: Asked[]
  /** Waits for a request that fits, be it there already or yet to come. */
  heard(fits?: (request: Asked) => boolean): Promise<Asked>
  /** Forgets replies, rules and requests. */
  reset(): void
  close(): Promise<void>
}

export interface Asked {
  model: string
  messages: { role: string; content: unknown }[]
  /** The text of all system messages. */
  system: string
  /** The text of the last message of the user, without the notes that are put before it. */
  question: string
  stream: boolean
  tools: unknown[]
  /** The whole body, as it came. */
  body: Record<string, unknown>
  headers: IncomingMessage['headers']
  /** The caller has hung up before the answer was complete. */
  stopped: boolean
}

export type Reply = string | Script

export interface Script {
  text?: string
  /** Becomes the text, as JSON. */
  json?: unknown
  thoughts?: string
  calls?: { name: string; arguments: unknown }[]
  finish?: string
  /** What the server has counted, in a whole answer. */
  usage?: { prompt_tokens: number; completion_tokens: number }
  /** An error instead of an answer, and what the server calls it. */
  status?: number
  code?: string
  headers?: Record<string, string>
  /** Says nothing, before its head or after it. */
  silent?: 'before head' | 'after head'
  /** Milliseconds before each piece of a streamed answer, or before a whole one. */
  pace?: number
  /** The second half of a streamed answer comes when this has happened: see `signal` and `never`. */
  rest?: PromiseLike<unknown>
  /** Hangs up after so many pieces of a streamed answer. */
  breaksAfter?: number
  /** Ends a streamed answer without its last line. */
  unended?: boolean
}

/** For a test that says when an answer may go on, however busy the machine is. */
export function signal(): { given: Promise<void>; give: () => void } {
  let give = () => {}
  const given = new Promise<void>((done) => {
    give = done
  })
  return { given, give }
}

/** For an answer that is to break off. */
export const never: Promise<never> = new Promise(() => {})

interface Rule {
  fits: (request: Asked) => boolean
  reply: Reply | ((request: Asked) => Reply)
}

/** The relay's short question whether a message is small talk, and the long one for what it asks for. */
export const isRouting = ({ system }: Asked): boolean => system.includes(routerPrompt)
export const isUnderstanding = ({ question }: Asked): boolean => question.startsWith('[UNDERSTAND_TURN20')

/** What follows an answer: ideas for the next message, and what the app learns of the user. */
export const isSuggesting = ({ question }: Asked): boolean => question.includes('suggest 3 follow-up messages')
export const isLearning = ({ system, question }: Asked): boolean => `${system}${question}`.includes('You extract facts')

/** Asks for the answer itself, and is none of the small calls before and after it. */
export const isAnswering = (request: Asked): boolean =>
  ![isRouting, isUnderstanding, isSuggesting, isLearning, isWrittenAnew, isForTitles, isOfRecord, isSecondThought].some(
    (fits) => fits(request),
  )

/** Whether a model sees is tried with a picture of a number, where its server doesn't tell. */
export const isSightTrial = ({ question }: Asked): boolean =>
  question.startsWith('Which number stands in this picture?')

/** Whether a short reply beside what was found tells anything. */
export const isDoubting = ({ question }: Asked): boolean => question.includes('[Does the reply answer the question?')

/** What the user's own words order. Whoever is asked that has read nothing but them. */
export const isWrittenAnew = ({ question }: Pick<Asked, 'question'>): boolean =>
  question.includes('[You see only what the user has typed')

/** What is kept of a long answer is called by a few words of it. */
export const isForTitles = ({ question }: Pick<Asked, 'question'>): boolean =>
  question.startsWith('[The user wants this in their calendar.')

/** Whether a message asks if an order was carried out. Whoever is told that has read nothing but the two. */
export const isOfRecord = ({ question }: Pick<Asked, 'question'>): boolean =>
  question.startsWith('A user has ordered this from an app')

/** What a message is to the order before it, and how that reads now, or when it comes. */
export const isSecondThought = ({ question }: Pick<Asked, 'question'>): boolean =>
  /\[(?:What is that to what was kept|When does it come from now on|Write (?:what the app has kept|such a line for what is added)|Is (?:what was kept to be deleted|“.+” to stand there instead))/.test(
    question,
  )

interface Sorted {
  intent?: string
  what_user_wants?: string
  orders?: { wish: string }[]
}
const madeByIntent: Readonly<Record<string, string>> = {
  ...{ build_request: 'app', update_app: 'change', stop_project: 'build', carbon_image: 'picture' },
}

/** The orders in a reply, as blocks or in the form of whoever sorts messages. */
function ordersIn({ text = '', json }: Script): string {
  const { orders = [], intent = '', what_user_wants: what = 'it' } = (json ?? {}) as Sorted
  const { [intent]: made } = madeByIntent
  const sorted = [
    ...[orders].flat().map(({ wish, ...columns }) => ({ [wish]: columns })),
    ...(made ? [{ [made]: what }] : []),
  ]
  return [
    ...(text.match(/```\w+\n[\s\S]*?(?:```|$)/g) ?? []),
    ...sorted.map((order) => `\`\`\`json\n${JSON.stringify(order)}\n\`\`\``),
  ].join('\n')
}

/** Small calls that most tests don't care about. A test that does adds a rule of its own. */
const usualRules: Rule[] = [
  { fits: isDoubting, reply: 'Yes.' },
  { fits: isRouting, reply: { json: { intent: 'chat' } } },
  { fits: isUnderstanding, reply: { json: { intent: 'chat' } } },
  { fits: isSuggesting, reply: '[]' },
  { fits: isLearning, reply: '[]' },
  { fits: isForTitles, reply: 'none' },
  { fits: isOfRecord, reply: 'No.' },
  // It's another matter.
  { fits: isSecondThought, reply: '1' },
  { fits: isSightTrial, reply: 'There is no picture.' },
]

export async function startModels(): Promise<ScriptedModels> {
  let queue: Reply[] = []
  let rules: Rule[] = []
  let waiting: { fits: (request: Asked) => boolean; found: (request: Asked) => void }[] = []
  let ordered = ''

  const answer = (request: Asked): Script => {
    // The user means just what another model has understood.
    const own = ordered && (models.ownWords?.(ordered, request.question) ?? ordered)
    const asUnderstood: Rule = { fits: isWrittenAnew, reply: own || 'none' }
    const rule = [...rules, asUnderstood, ...usualRules].find(({ fits }) => fits(request))
    const reply = rule ? rule.reply : (queue.shift() ?? 'This is the scripted model.')
    const chosen = typeof reply === 'function' ? reply(request) : reply
    const script = typeof chosen === 'string' ? { text: chosen } : chosen
    ordered = ordersIn(script) || ordered
    return script
  }

  const server = createServer((incoming, response) => {
    handle(incoming, response).catch((error) => response.destroy(error))
  })

  async function handle(incoming: IncomingMessage, response: ServerResponse): Promise<void> {
    if (incoming.url === '/api/ps') {
      const isAwake = models.asked.length > 0
      const found = isAwake ? models.names.map((name) => ({ name, context_length: models.loaded })) : []
      return sendJson(response, 200, { models: found })
    }
    if (incoming.url === '/v1/models') {
      if (models.listsNothing) return
      const sight = models.sees !== undefined && { capabilities: { vision: models.sees } }
      const owner = models.loaded && { owned_by: 'library' }
      return sendJson(response, 200, {
        data: models.names.map((id) => ({ id, context_length: models.context, ...owner, ...sight })),
      })
    }
    if (incoming.url === '/v1/files') {
      const form = await textOfBody(incoming)
      models.files.push(/filename="([^"]*)"/.exec(form)?.[1] ?? '')
      return sendJson(response, 200, { id: `file-${models.files.length}` })
    }
    if (incoming.url === '/v1/audio/transcriptions') {
      const { length } = await buffer(incoming)
      models.listened += 1
      const said = models.hears ? models.hears(length / 32_000) : models.speech.shift()
      if (said === undefined) return
      return typeof said === 'number' ? sendJson(response, said, {}) : sendJson(response, 200, { text: said })
    }
    if (incoming.url === '/v1/audio/speech') {
      const { input } = JSON.parse(await textOfBody(incoming))
      return void response.setHeader('Content-Type', 'audio/wav').end(tone(input.length * toneMs))
    }
    const isInMessages = incoming.url === '/v1/messages'
    if (incoming.url !== '/v1/chat/completions' && !isInMessages) {
      return sendJson(response, 404, { error: { message: 'No such path' } })
    }
    const asked = await read(incoming)
    response.on('close', () => {
      asked.stopped = !response.writableFinished
    })
    models.asked.push(asked)
    for (const { found } of waiting.filter(({ fits }) => fits(asked))) found(asked)
    waiting = waiting.filter(({ fits }) => !fits(asked))
    const script = answer(asked)
    if (isInMessages && !script.status && script.silent !== 'before head') await performInMessages(script, response)
    else await perform(script, asked, response)
  }

  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready))
  const models: ScriptedModels = {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}/v1`,
    names: ['scripted-model'],
    listsNothing: false,
    files: [],
    speech: [],
    listened: 0,
    asked: [],
    reply: (...replies) => void queue.push(...replies),
    when: (fits, reply) => void rules.unshift({ fits, reply }),
    heard(fits = () => true) {
      const there = models.asked.find(fits)
      return there ? Promise.resolve(there) : new Promise((found) => waiting.push({ fits, found }))
    },
    reset() {
      queue = []
      rules = []
      ordered = ''
      models.asked = []
      models.files = []
      models.speech = []
      delete models.hears
      models.listened = 0
    },
    close() {
      server.closeAllConnections()
      return new Promise((closed) => server.close(() => closed()))
    },
  }
  return models
}

/** As long as somebody would speak for each letter. */
const toneMs = 60

function tone(ms: number): Uint8Array {
  const rate = 24_000
  const samples = Int16Array.from(
    { length: (ms * rate) / 1000 },
    (_, at) => 8000 * Math.sin((at * 440 * 2 * Math.PI) / rate),
  )
  return wavFile(samples, rate)
}

async function read(incoming: IncomingMessage): Promise<Asked> {
  const body = JSON.parse(await textOfBody(incoming))
  const said = (role: string) => body.messages.filter((message: { role: string }) => message.role === role).map(textOf)
  return {
    model: body.model,
    messages: body.messages,
    system: [body.system, ...said('system')].filter(Boolean).join('\n'),
    question: (said('user').at(-1) ?? '').replace(/^(?:If you cannot answer .*?\n\n)?\[Now: .*?\]\n\n/s, ''),
    stream: body.stream === true,
    tools: body.tools ?? [],
    body,
    headers: incoming.headers,
    stopped: false,
  }
}

function textOf({ content }: { content: unknown }): string {
  if (!Array.isArray(content)) return String(content ?? '')
  return content.flatMap((part) => part.text ?? []).join('\n')
}

async function perform(script: Script, { stream }: Asked, response: ServerResponse): Promise<void> {
  const text = script.json === undefined ? (script.text ?? '') : JSON.stringify(script.json)
  const calls = script.calls?.map(({ name, arguments: given }, index) => ({
    index,
    id: `call-${index + 1}`,
    type: 'function',
    function: { name, arguments: JSON.stringify(given) },
  }))
  const finish = script.finish ?? (calls ? 'tool_calls' : 'stop')

  if (script.silent === 'before head') return
  if (script.status) {
    return sendJson(
      response,
      script.status,
      { error: { message: `Error ${script.status}`, code: script.code } },
      script.headers,
    )
  }
  if (!stream) {
    if (script.silent) return response.writeHead(200, { 'Content-Type': 'application/json' }).flushHeaders()
    if (script.pace) await pause(script.pace)
    const message = { role: 'assistant', content: text, reasoning_content: script.thoughts, tool_calls: calls }
    return sendJson(response, 200, { choices: [{ message, finish_reason: finish }], usage: script.usage })
  }

  response.writeHead(200, { 'Content-Type': 'text/event-stream' }).flushHeaders()
  if (script.silent) return
  const deltas = [
    ...(script.thoughts?.match(/\s*\S+/g) ?? []).map((piece) => ({ reasoning_content: piece })),
    ...(text.match(/\s*\S+\s*$|\s*\S+|\s+$/g) ?? []).map((piece) => ({ content: piece })),
    ...(calls ? [{ tool_calls: calls }] : []),
  ]
  for (const [index, delta] of deltas.entries()) {
    if (script.pace) await pause(script.pace)
    if (index === Math.ceil(deltas.length / 2)) await script.rest
    if (script.breaksAfter === index) {
      // What was written before has to be on its way.
      await pause(20)
      return void response.destroy()
    }
    response.write(`data: ${JSON.stringify({ choices: [{ delta }] })}\n\n`)
  }
  if (script.unended) return void response.end()
  response.write(`data: ${JSON.stringify({ choices: [{ delta: {}, finish_reason: finish }] })}\n\n`)
  response.end('data: [DONE]\n\n')
}

function sendJson(response: ServerResponse, status: number, body: object, headers: Record<string, string> = {}): void {
  response.writeHead(status, { 'Content-Type': 'application/json', ...headers }).end(JSON.stringify(body))
}
