import type { Piece } from './piece'

type Pieces = AsyncIterable<Piece> | Iterable<Piece>

/** An answer while it is written. `stop` ends the request to the model when the reader goes away. */
export function eventStream(pieces: Pieces, stop: AbortController, headers: Record<string, string> = {}): Response {
  return textStream(eventsOf(pieces), stop, headers)
}

/** The same for events in a form of their own. */
export function textStream(
  written: AsyncIterable<string>,
  stop: AbortController,
  headers: Record<string, string> = {},
): Response {
  const events = written[Symbol.asyncIterator]()
  const encoder = new TextEncoder()
  const body = new ReadableStream<Uint8Array>({
    async pull(controller) {
      const { done, value } = await events.next()
      if (done) controller.close()
      else controller.enqueue(encoder.encode(`${value}\n\n`))
    },
    // The model's server is still writing, and the next piece may be minutes away.
    cancel: () => stop.abort(),
  })
  return new Response(body, {
    headers: { 'Content-Type': 'text/event-stream; charset=utf-8', 'Cache-Control': 'no-store', ...headers },
  })
}

async function* eventsOf(pieces: Pieces): AsyncGenerator<string> {
  try {
    for await (const piece of pieces) {
      const { finish_reason, ...delta } = piece
      const isSign = Object.keys(piece).length === 0
      yield isSign ? ': at work' : data({ choices: [{ delta, ...(finish_reason && { finish_reason }) }] })
    }
    yield 'data: [DONE]'
  } catch {
    yield data({ vexora_stream_error: true })
  }
}

function data(event: object): string {
  return `data: ${JSON.stringify(event)}`
}
