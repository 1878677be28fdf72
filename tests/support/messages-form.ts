/*
 * Turns a script into content blocks in the order thoughts, text, calls, and streams each as a
 * start, its deltas and a stop, between the opening and closing events of the message. One count
 * of deltas runs through all blocks and decides where the stream rests or breaks off.
 */
import type { ServerResponse } from 'node:http'
import { setTimeout as pause } from 'node:timers/promises'
import type { Script } from './model-server'

const reasons: Record<string, string> = { length: 'max_tokens' }

/** Says a scripted answer in the Messages form, which some providers speak. It is always streamed. */
export async function performInMessages(script: Script, response: ServerResponse): Promise<void> {
  const { thoughts = '', text = '', calls = [], finish = '', pace, breaksAfter } = script
  // Pieces keep their blanks, so that joined they give the same text: "Hi there " becomes "Hi" and
  // " there ".
  const words = (said: string) => said.match(/\s*\S+\s*$|\s*\S+|\s+$/g) ?? []
  const blocks = [
    ...(thoughts
      ? [[{ type: 'thinking' }, words(thoughts).map((thinking) => ({ type: 'thinking_delta', thinking }))]]
      : []),
    ...(text ? [[{ type: 'text' }, words(text).map((said) => ({ type: 'text_delta', text: said }))]] : []),
    ...calls.map(({ name, arguments: given }, place) => [
      { type: 'tool_use', id: `call-${place + 1}`, name },
      [{ type: 'input_json_delta', partial_json: JSON.stringify(given) }],
    ]),
  ] as [object, object[]][]

  const say = (event: object) => response.write(`data: ${JSON.stringify(event)}\n\n`)
  // Of five deltas three come before the rest. A single delta never waits, as the count is still 0
  // when it is checked.
  const half = Math.ceil(blocks.flatMap(([, deltas]) => deltas).length / 2)
  let said = 0
  response.writeHead(200, { 'Content-Type': 'text/event-stream' }).flushHeaders()
  // The head is out but the response stays open, so the caller goes on waiting.
  if (script.silent) return
  say({ type: 'message_start', message: { model: 'scripted-model' } })
  for (const [index, [content_block, deltas]] of blocks.entries()) {
    say({ type: 'content_block_start', index, content_block })
    for (const delta of deltas) {
      if (pace) await pause(pace)
      if (said === half) await script.rest
      // Checked before a delta is written: 0 breaks off before the first, and a number as large as
      // all deltas never does.
      if (breaksAfter === said) {
        // What was written before has to be on its way.
        await pause(20)
        return void response.destroy()
      }
      said += 1
      say({ type: 'content_block_delta', index, delta })
    }
    say({ type: 'content_block_stop', index })
  }
  if (script.unended) return void response.end()
  const stop_reason = reasons[finish] ?? (calls.length > 0 ? 'tool_use' : 'end_turn')
  // Each delta counts as one output token.
  say({ type: 'message_delta', delta: { stop_reason }, usage: { input_tokens: 3, output_tokens: said } })
  say({ type: 'message_stop' })
  response.end()
}
