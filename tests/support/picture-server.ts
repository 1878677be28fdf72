import { readFile } from 'node:fs/promises'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { buffer } from 'node:stream/consumers'
import sharp from 'sharp'

const shortVideo = join(import.meta.dirname, 'files/clip.webm')

export interface AskedForPicture {
  path: string
  /** Of an order with files, the form as text. */
  body: string
  key: string
}

/** How the next order is answered; `hang` never is. Without one, a picture of the size that was asked for. */
export type PictureAnswer = 'hang' | { status: number; body: unknown } | ((asked: AskedForPicture) => Promise<unknown>)

/** A server for pictures and videos as people have one at home, that does as it is told. */
export async function pictureServer(...answers: PictureAnswer[]) {
  const asked: AskedForPicture[] = []
  /** How the making of a video stands, each time somebody asks. */
  const jobs: object[] = []
  const answer = async (request: IncomingMessage, response: ServerResponse) => {
    const send = (status: number, body: unknown) =>
      response.writeHead(status, { 'Content-Type': 'application/json' }).end(JSON.stringify(body))
    const { url = '', method } = request
    if (url === '/v1/models') return send(200, { data: [{ id: 'sdxl-turbo' }] })
    if (url === '/v1/videos/job-1/content') return response.writeHead(200).end(await readFile(shortVideo))
    if (url === '/v1/videos/job-1' && method === 'GET') return send(200, jobs.shift() ?? { status: 'completed' })
    const body = (await buffer(request)).toString('latin1')
    const order = { path: request.url ?? '', body, key: request.headers.authorization ?? '' }
    asked.push(order)
    const next = answers.shift()
    if (next === 'hang') return
    if (typeof next === 'function') return send(200, await next(order))
    if (next) return send(next.status, next.body)
    if (body === '{}') return send(400, { error: { message: 'prompt is required' } })
    if (url === '/v1/videos') return send(200, { id: 'job-1', status: 'queued' })
    send(200, { data: [{ b64_json: (await pictureFor(order)).toString('base64') }] })
  }
  const server = createServer((request, response) => void answer(request, response))
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready))
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}/v1`,
    asked,
    answers,
    jobs,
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
