import { guard } from '#core/guard'
import { filled, firstChoice } from '#models/read-reply'
import { linesOf } from '#models/read-stream'
import { isRecord } from '#rules/record'
import { safely } from '#rules/text'

export interface DrainedReply {
  text: string
  sawDone: boolean
  /** The relay has said that the service broke off, or there was nothing to read. */
  sawError: boolean
  /** How many pieces could be read. */
  lines: number
  error?: 'no-reader'
}

/** Reads a streamed answer to its very end, whatever it says in between, and hands on the whole text so far. */
export async function readSseToEnd(
  reader?: Pick<ReadableStreamDefaultReader<Uint8Array>, 'read'> | null,
  onText?: (text: string) => void,
): Promise<DrainedReply> {
  const reply: DrainedReply = { text: '', sawDone: false, sawError: false, lines: 0 }
  if (typeof reader?.read !== 'function') return { ...reply, sawError: true, error: 'no-reader' }
  for await (const { lines } of linesOf(reader)) {
    for (const line of lines) {
      if (takeLine(reply, line) && onText) guard('Showing a reply so far', () => onText(reply.text), undefined)
    }
  }
  return reply
}

/** True when the line brought text. */
function takeLine(reply: DrainedReply, line: string): boolean {
  const [, data = ''] = line.trim().split(/^data:\s*/)
  if (data === '[DONE]') reply.sawDone = true
  const event: unknown = data && safely(() => JSON.parse(data), undefined)
  if (data === '' || event === undefined) return false
  reply.lines += 1
  if (!isRecord(event)) return false
  if (event.vexora_stream_error === true) {
    reply.sawError = true
    return false
  }
  const text = filled(firstChoice(event).delta.content) ?? ''
  reply.text += text
  return text !== ''
}
