import { isRecord } from '#core/readers'
import { providerFailure } from '#models/failures'
import { addToolDelta76, filled, firstChoice, readReply } from '#models/read-reply'
import { withoutLoop } from '#models/repetition'
import type { ModelCall, ToolCall } from '#models/types'
import { cut, safely } from '#rules/text'
import { PATIENCE } from '#rules/wire/patience'

export interface StreamedReply {
  text: string
  finish: string
  thinking: string
  toolCalls: ToolCall[]
}

export const MOST_THOUGHTS = 4000

const { firstWord: untilFirstText, lastWord: longest } = PATIENCE.page
/** In letters, from one look for a loop to the next. */
const betweenLooks = 500

/**
 * Reads an answer while it is written, and hands on the whole text so far with each piece. An answer that broke off
 * fails, so that half of one never passes for all of it.
 */
export async function readStream(
  response: Response,
  call: Pick<ModelCall, 'onText' | 'onSign' | 'onAtWork'> & Partial<Pick<ModelCall, 'payload'>>,
): Promise<StreamedReply> {
  if (response.status === 402) throw providerFailure('rate')
  if (!response.ok) await readReply(response)
  if (!response.body) throw providerFailure('nostream')
  const { isDone, isBroken, ...answer } = await readChunks(response.body, call)
  if (isBroken || !(isDone || answer.finish)) throw providerFailure('streamclosed')
  return answer
}

/** An answer as far as it came. */
export interface Reading extends StreamedReply {
  /** Its last line has come. */
  isDone: boolean
  /** The relay has said that the service broke off. */
  isBroken: boolean
}

/** Reads the chunks of a chat completion. Whether they are a whole answer is for the caller to say. */
export async function readChunks(
  body: ReadableStream<Uint8Array>,
  call: Pick<ModelCall, 'onText' | 'onSign' | 'onAtWork'> & Partial<Pick<ModelCall, 'payload'>>,
): Promise<Reading> {
  const reader = body.getReader()
  const stop = () => void reader.cancel().catch(() => undefined)
  const reply: Reading = { text: '', finish: '', thinking: '', toolCalls: [], isDone: false, isBroken: false }
  const start = Date.now()
  let looked = 0
  let isSilent = false
  const giveUp = () => {
    isSilent = true
    stop()
  }
  const silence = call.onSign ? undefined : setTimeout(giveUp, untilFirstText)
  const take = (line: string) => {
    if (line.startsWith(':') && call.onAtWork) {
      call.onAtWork()
      clearTimeout(silence)
    }
    if (!takeLine(reply, line)) return
    clearTimeout(silence)
    call.onText?.(reply.text, reply.thinking)
  }
  try {
    for await (const { lines, isRest } of linesOf(reader)) {
      if (isSilent) throw providerFailure('slow')
      if (!isRest && !call.onSign && Date.now() - start > longest) throw providerFailure('toolong')
      for (const line of lines) take(line)
      if (!isRest) call.onSign?.()
      if (reply.text.length - looked < betweenLooks) continue
      looked = reply.text.length
      const better = call.payload ? withoutLoop(reply.text, call.payload, false) : null
      if (better === null) continue
      Object.assign(reply, { text: better, finish: 'loop' })
      break
    }
  } finally {
    clearTimeout(silence)
    // Unless it is told, the model goes on writing for nobody.
    stop()
  }
  return { ...reply, thinking: cut(reply.thinking, MOST_THOUGHTS), toolCalls: Object.values(reply.toolCalls) }
}

interface Lines {
  lines: string[]
  /** What stands behind the last line feed, once the body has ended. */
  isRest: boolean
}

/** The lines of a body, as each piece of it completes them. */
export async function* linesOf(reader: Pick<ReadableStreamDefaultReader<Uint8Array>, 'read'>): AsyncGenerator<Lines> {
  const decoder = new TextDecoder()
  let rest = ''
  while (true) {
    const { done, value } = await reader.read()
    if (done) break
    const lines = (rest + decoder.decode(value, { stream: true })).split('\n')
    rest = lines.pop()!
    yield { lines, isRest: false }
  }
  yield { lines: [rest + decoder.decode()], isRest: true }
}

/** True when the line brought text. */
function takeLine(reply: Reading, line: string): boolean {
  const [, data = ''] = line.trim().split(/^data:\s*/)
  if (data === '[DONE]') reply.isDone = true
  const event: unknown = data && safely(() => JSON.parse(data), null)
  if (!isRecord(event)) return false
  if (event.vexora_stream_error) {
    reply.isBroken = true
    return false
  }
  const { delta, finish } = firstChoice(event)
  const text = filled(delta.content) ?? ''
  reply.text += text
  reply.finish = finish || reply.finish
  if (reply.thinking.length < MOST_THOUGHTS)
    reply.thinking += filled(delta.reasoning_content) ?? filled(delta.reasoning) ?? ''
  addToolDelta76(reply.toolCalls, delta.tool_calls)
  return text !== ''
}
