const mostLed = 3
/** In bytes. The longest answers, with all that a model thinks, have a tenth of it. */
const longest = 64_000_000

/**
 * Asks a server that the user has chosen for models, speech or hearing. It may lead elsewhere on its own host, and to nothing
 * else that this machine can reach; and an answer that never ends doesn't fill the memory.
 */
export async function askOwnServer(url: string, request: RequestInit): Promise<Response> {
  let address = url
  for (let led = 0; ; led += 1) {
    const response = await fetch(address, { ...request, redirect: 'manual' })
    const place = response.headers.get('Location') ?? ''
    const isLed = response.status > 300 && response.status < 400 && URL.canParse(place, address)
    if (!isLed || led === mostLed || !isSameHost(new URL(place, address), new URL(address)))
      return withinLimit(response)
    await response.body?.cancel()
    address = new URL(place, address).href
  }
}

/** From http to https the port changes as well, where none was named. */
const isSameHost = (one: URL, other: URL) =>
  one.host === other.host || (one.hostname === other.hostname && one.protocol === 'https:' && !one.port && !other.port)

function withinLimit(response: Response): Response {
  const { body, status, statusText, headers } = response
  if (!body) return response
  let length = 0
  const counted = new TransformStream<Uint8Array, Uint8Array>({
    transform(piece, rest) {
      length += piece.length
      if (length > longest) rest.error(new Error('An answer has no end.'))
      else rest.enqueue(piece)
    },
  })
  return new Response(body.pipeThrough(counted), { status, statusText, headers })
}
