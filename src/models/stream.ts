import { isRecord } from '#core/readers'
import { providerFailure } from '#models/failures'
import { addToolDelta76, filled, firstChoice, readReply } from '#models/reply'
import type { ModelCall, ToolCall } from '#models/types'
import { cut, safely } from '#rules/text'

export interface StreamedReply {
  text: string
  finish: string
  thinking: string
  toolCalls: ToolCall[]
}

export const MOST_THOUGHTS = 4000

const untilFirstText = 45_000
const longest = 150_000

/**
 * Reads an answer while it is written, and hands on the whole text so far with each piece. An answer that broke off
 * fails, so that half of one never passes for all of it.
 */
export async function readStream(
  response: Response,
  call: Pick<ModelCall, 'onText' | 'onSign' | 'onAtWork'>,
): Promise<StreamedReply> {
  if (response.status === 402) throw providerFailure('rate')
  if (!response.ok) await readReply(response)
  const reader = response.body?.getReader()
  if (!reader) throw providerFailure('nostream')
  const stop = () => void reader.cancel().catch(() => undefined)
  const reply: Reading = { text: '', finish: '', thinking: '', toolCalls: [], isDone: false, isBroken: false }
  const start = Date.now()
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
    const decoder = new TextDecoder()
    let rest = ''
    while (true) {
      const { done, value } = await reader.read()
      if (isSilent) throw providerFailure('slow')
      if (done) break
      if (!call.onSign && Date.now() - start > longest) throw providerFailure('toolong')
      const lines = (rest + decoder.decode(value, { stream: true })).split('\n')
      rest = lines.pop()!
      for (const line of lines) take(line)
      call.onSign?.()
    }
    take(rest + decoder.decode())
  } finally {
    clearTimeout(silence)
    // Unless it is told, the model goes on writing for nobody.
    stop()
  }
  const { isDone, isBroken, ...answer } = reply
  if (isBroken || !(isDone || answer.finish)) throw providerFailure('streamclosed')
  return { ...answer, thinking: cut(answer.thinking, MOST_THOUGHTS), toolCalls: Object.values(answer.toolCalls) }
}

interface Reading extends StreamedReply {
  isDone: boolean
  isBroken: boolean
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
  if (reply.thinking.length < MOST_THOUGHTS) reply.thinking += filled(delta.reasoning_content) ?? ''
  addToolDelta76(reply.toolCalls, delta.tool_calls)
  return text !== ''
}
