import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { buffer } from 'node:stream/consumers'
import sharp from 'sharp'

export interface AskedForPicture {
  path: string
  /** Of an order with files, the form as text. */
  body: string
  key: string
}

/** How the next order is answered; `hang` never is. Without one, a picture of the size that was asked for. */
export type PictureAnswer = 'hang' | { status: number; body: unknown } | ((asked: AskedForPicture) => Promise<unknown>)

/** A picture server as people have one at home, that does as it is told. */
export async function pictureServer(...answers: PictureAnswer[]) {
  const asked: AskedForPicture[] = []
  const answer = async (request: IncomingMessage, response: ServerResponse) => {
    const send = (status: number, body: unknown) =>
      response.writeHead(status, { 'Content-Type': 'application/json' }).end(JSON.stringify(body))
    if (request.url === '/v1/models') return send(200, { data: [{ id: 'sdxl-turbo' }] })
    const body = (await buffer(request)).toString('latin1')
    const order = { path: request.url ?? '', body, key: request.headers.authorization ?? '' }
    asked.push(order)
    const next = answers.shift()
    if (next === 'hang') return
    if (typeof next === 'function') return send(200, await next(order))
    if (next) return send(next.status, next.body)
    send(200, { data: [{ b64_json: (await pictureFor(order)).toString('base64') }] })
  }
  const server = createServer((request, response) => void answer(request, response))
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready))
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}/v1`,
    asked,
    answers,
    close: () => {
      server.closeAllConnections()
      server.close()
    },
  }
}

/** Its colour comes from the words, so that two pictures can be told apart. */
export async function pictureFor({ body }: Pick<AskedForPicture, 'body'>): Promise<Buffer> {
  const [, width = '64', height = '64'] = /(\d+)x(\d+)/.exec(body) ?? []
  const sum = Array.from(body).reduce((total, sign) => total + sign.charCodeAt(0), 0)
  const background = { r: 40, g: sum % 200, b: 120 + (sum % 100) }
  return sharp({ create: { width: Number(width), height: Number(height), channels: 3, background } })
    .png()
    .toBuffer()
}
