import { randomBytes, randomInt } from 'node:crypto'
import { isPrivateHost } from '#rules/pages/addresses'
import { isRecord, listOf, recordOf } from '#rules/record'
import { cut, safely, textOf } from '#rules/text'
import { type Fetched, guardedFetch } from '../outside/guarded'
import { address } from '../relay/legs'
import type { Providers } from '../relay/provider-routes'
import type { Environment } from '../settings'

/** What makes pictures: a server with the usual interface at `/images/generations`. */
export interface PictureServer {
  url: string
  key: string
  /** Empty: the one that fits best of those that it offers. */
  model: string
  /** It is the user's own: a picture may take long there, costs nothing, and only one is made at a time. */
  isOwn: boolean
}

/** `IMAGE_URL` with `IMAGE_KEY` and `IMAGE_MODEL`; without it OpenAI, where its key is there. */
export function readPictureServer(environment: Environment, { openai }: Providers): PictureServer | null {
  const text = (field: string) => environment[`IMAGE_${field}`]?.trim() ?? ''
  const model = text('MODEL')
  if (text('URL')) {
    const url = address('IMAGE_URL', text('URL').replace(/\/images\/generations\/?$/, ''))
    return { url, key: text('KEY'), model, isOwn: isPrivateHost(new URL(url).hostname) }
  }
  return openai ? { url: openai.url, key: openai.key, model, isOwn: false } : null
}

/** Its words are for people. */
export class NoPicture extends Error {
  constructor(
    message: string,
    readonly isIndecent = false,
  ) {
    super(message)
  }
}

export interface Wanted {
  prompt: string
  width: number
  height: number
  /** The model of the catalogue that was picked. */
  picked: string
  /** Pictures to work from. */
  references: { bytes: Buffer; type: string }[]
}

const minute = 60_000
const patience = { list: 5000, own: 60 * minute, provider: 10 * minute }
const largest = 100_000_000

function ask(server: PictureServer, path: string, options: Parameters<typeof guardedFetch>[1]): Promise<Fetched> {
  const headers = { ...(server.key && { Authorization: `Bearer ${server.key}` }), ...options?.headers }
  return guardedFetch(server.url + path, { ...options, headers, trusted: new URL(server.url).origin })
}

const makesPictures = /image|flux|diffusion|sdxl|^sd|dream|turbo|sana|paint/i

/** The model that would make it, or null where the server has none that could, or isn't there. */
export async function modelOf(server: PictureServer, picked = ''): Promise<string | null> {
  if (server.model) return server.model
  const answer = await ask(server, '/models', { milliseconds: patience.list })
  if (answer.trouble) return null
  const offered = listOf(recordOf(json(answer)).data).map((one) => textOf(recordOf(one).id))
  const fitting = offered.filter((id) => makesPictures.test(id)).sort((one, other) => other.localeCompare(one))
  const found = fitting.find((id) => picked && id.toLowerCase().includes(picked)) ?? fitting[0]
  // A server for pictures alone may well list nothing.
  return found ?? (server.isOwn ? (offered[0] ?? '') : null)
}

/** The picture, or a sentence that says why there is none. Never asked twice for what may have been made. */
export async function makePicture(server: PictureServer, wanted: Wanted, signal: AbortSignal): Promise<Buffer> {
  const model = await modelOf(server, wanted.picked)
  if (model === null) throw new NoPicture(absence(server))
  // Without a seed, this server makes the same picture each time.
  const seed = /^sd-cpp/.test(model) ? `<sd_cpp_extra_args>{"seed":${randomInt(2 ** 31)}}</sd_cpp_extra_args>` : ''
  const fields: Record<string, unknown> = {
    ...(model && { model }),
    prompt: wanted.prompt + seed,
    n: 1,
    size: `${sixteenth(wanted.width)}x${sixteenth(wanted.height)}`,
  }
  const send = (body: { path: string; type: string; body: string | Buffer }) =>
    ask(server, body.path, {
      method: 'POST',
      headers: { 'Content-Type': body.type },
      body: body.body,
      bytes: largest,
      milliseconds: server.isOwn ? patience.own : patience.provider,
      signal,
    })
  const inForm = () => send({ path: '/images/edits', ...form(fields, wanted.references) })
  const inWords = (more: object = {}) =>
    send({ path: '/images/generations', type: 'application/json', body: JSON.stringify({ ...fields, ...more }) })
  const sentAlong = () => ({ ref_images: wanted.references.map(({ bytes }) => bytes.toString('base64')) })
  const once = async () => {
    if (wanted.references.length === 0) return inWords()
    const answer = await inForm()
    return [404, 405, 501].includes(answer.status) ? inWords(sentAlong()) : answer
  }

  let answer = await once()
  // What is refused was not made. Each server knows other sizes and fields.
  for (const _ of [1, 2]) {
    const field = answer.status === 400 && refusedField(answer, fields)
    if (!field) break
    if (field === 'size' && !usualSizes.includes(fields.size as string)) fields.size = usualSize(wanted)
    else delete fields[field]
    answer = await once()
  }
  if (answer.status !== 200 || answer.trouble) throw refusal(server, model, answer)
  return pictureIn(server, answer, signal)
}

const sixteenth = (length: number) => Math.max(64, Math.round(length / 16) * 16)
const usualSizes = ['1024x1024', '1536x1024', '1024x1536']

function usualSize({ width, height }: Wanted): string {
  return usualSizes[width === height ? 0 : width > height ? 1 : 2]!
}

function refusedField(answer: Fetched, fields: Record<string, unknown>): string | undefined {
  const error = recordOf(recordOf(json(answer)).error)
  const named = textOf(error.param) || /\bsize\b/.exec(textOf(error.message))?.[0]
  return ['size', 'n'].find((field) => field === named && field in fields)
}

function form(fields: Record<string, unknown>, references: Wanted['references']): { type: string; body: Buffer } {
  const border = `vexora-${randomBytes(12).toString('hex')}`
  const head = (name: string, rest = '') =>
    `--${border}\r\nContent-Disposition: form-data; name="${name}"${rest}\r\n\r\n`
  const words = Object.entries(fields).map(([name, value]) => Buffer.from(`${head(name)}${value}\r\n`))
  const files = references.flatMap(({ bytes, type }, place) => {
    const file = `; filename="${place}.${type.split('/')[1]}"\r\nContent-Type: ${type}`
    return [Buffer.from(head('image[]', file)), bytes, Buffer.from('\r\n')]
  })
  const body = Buffer.concat([...words, ...files, Buffer.from(`--${border}--\r\n`)])
  return { type: `multipart/form-data; boundary=${border}`, body }
}

async function pictureIn(server: PictureServer, answer: Fetched, signal: AbortSignal): Promise<Buffer> {
  const [first] = listOf(recordOf(json(answer)).data)
  const { b64_json: inside, url } = recordOf(first)
  if (typeof inside === 'string' && inside) return Buffer.from(inside.replace(/^data:[^,]*,/, ''), 'base64')
  if (typeof url !== 'string' || !url) throw new NoPicture(`${nameOf(server)} has answered without a picture.`)
  if (url.startsWith('data:')) return Buffer.from(url.slice(url.indexOf(',') + 1), 'base64')
  const whole = new URL(url, server.url).href
  const trusted = new URL(server.url).origin
  const fetched = await guardedFetch(whole, { trusted, bytes: largest, milliseconds: minute, signal })
  if (fetched.status !== 200 || fetched.truncated) {
    throw new NoPicture(`${nameOf(server)} has made a picture and doesn’t hand it over.`)
  }
  return fetched.body
}

function json({ body }: Fetched): unknown {
  return safely(() => JSON.parse(body.toString()) as unknown, null)
}

/** What people call it: a server at home has no better name than what it is. */
export function nameOf({ url, isOwn }: PictureServer): string {
  return isOwn ? 'Your picture server' : new URL(url).hostname.replace(/^api\./, '')
}

/** Why nothing makes pictures here, and what to do. */
export function absence(server: PictureServer | null): string {
  if (!server) return 'Nothing makes pictures here yet. Name a picture server as IMAGE_URL where Vexora is started.'
  if (!server.isOwn) return `${nameOf(server)} offers no model for pictures. Name one as IMAGE_MODEL.`
  return `Your picture server at ${server.url} doesn’t answer. Start it, then try again.`
}

const isIndecent = /moderation|content_policy|safety|nsfw/i

function refusal(server: PictureServer, model: string, answer: Fetched): NoPicture {
  const { status, trouble } = answer
  const name = nameOf(server)
  if (trouble === 'timeout') return new NoPicture(`${name} took too long to answer.`)
  if (trouble) return new NoPicture(absence(server))
  const { error } = recordOf(json(answer))
  const said = textOf(isRecord(error) ? error.message : error)
  const code = textOf(recordOf(error).code)
  if (isIndecent.test(code) || (status === 400 && isIndecent.test(said))) {
    return new NoPicture(`${name} makes no picture of this. Try other words.`, true)
  }
  if (status === 401 || status === 403) return new NoPicture(`${name} refuses its key. Check IMAGE_KEY.`)
  if (status === 404) return new NoPicture(`${name} has no model ${model && `named ${model} `}for pictures.`)
  if (status === 429) return new NoPicture(`${name} wants a pause. Try again in a minute.`)
  const why = said && !(server.key && said.includes(server.key)) ? `: ${cut(said, 200)}` : '.'
  return new NoPicture(`${name} could not make the picture${why}`)
}
