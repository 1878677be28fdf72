import { randomBytes } from 'node:crypto'
import { isPrivateHost } from '#rules/pages/addresses'
import { isRecord, listOf, recordOf } from '#rules/record'
import { cut, inQuotes, safely, textOf } from '#rules/text'
import type { Surface } from '#studio/types'
import type { Environment } from '../environment'
import { type Fetched, guardedFetch, type Wanted } from '../outside/guarded'
import { isListening, type Server } from '../relay/models/chosen-server'
import { address } from '../relay/models/model-addresses'
import type { Providers } from '../relay/models/providers'

/** A server that makes pictures or videos. */
export interface Maker extends Server {
  kind: Surface
  /** It is the user's own: a picture may take long there, costs nothing, and only one is made at a time. */
  isOwn: boolean
}

export const things: Readonly<Record<Surface, { one: string; many: string; field: string }>> = {
  image: { one: 'picture', many: 'pictures', field: 'IMAGE' },
  video: { one: 'video', many: 'videos', field: 'VIDEO' },
}

const minute = 60_000
export const patience = { list: 5000, own: 60 * minute, provider: 10 * minute }
const largest = 300_000_000

export function makerAt(kind: Surface, server: Server): Maker {
  return { ...server, kind, isOwn: isPrivateHost(new URL(server.url).hostname) }
}

/** `IMAGE_URL` with `IMAGE_KEY` and `IMAGE_MODEL`, and for videos `VIDEO_URL`, `VIDEO_KEY` and `VIDEO_MODEL`. */
export function readMaker(environment: Environment, kind: Surface): Server | null {
  const { field } = things[kind]
  const text = (part: string) => environment[`${field}_${part}`]?.trim() ?? ''
  if (!text('URL')) return null
  const url = address(`${field}_URL`, text('URL')).replace(route, '')
  return { url, key: text('KEY'), model: text('MODEL'), isSet: true }
}

/** OpenAI makes pictures too, where its key is there and nothing else is named. */
export function openAiMaker({ openai }: Providers, model = ''): Server | null {
  return openai ? { url: openai.url, key: openai.key, model } : null
}

/** People copy the whole address of the interface too. */
export const route = /\/(?:images\/generations|videos?)$/

/** Its words are for people. */
export class NotMade extends Error {
  constructor(
    message: string,
    /** What the words or the key are, if it is because of them. */
    readonly because?: 'indecent' | 'refused',
  ) {
    super(message)
  }
}

/** The key goes to the server that it is for, and nowhere else. */
export function ask(maker: Maker, place: string, options: Wanted = {}): Promise<Fetched> {
  const whole = new URL(place.startsWith('/') ? maker.url + place : place, `${maker.url}/`).href
  const { origin } = new URL(maker.url)
  const isThere = new URL(whole).origin === origin
  const headers = { ...(maker.key && isThere && { Authorization: `Bearer ${maker.key}` }), ...options.headers }
  return guardedFetch(whole, { bytes: largest, milliseconds: minute, ...options, headers, trusted: origin })
}

export function json({ body }: Fetched): unknown {
  return safely(() => JSON.parse(body.toString()) as unknown, null)
}

const fitting: Readonly<Record<Surface, RegExp>> = {
  image: /image|flux|diffusion|sdxl|^sd|dream|turbo|sana|paint/i,
  video: /video|wan|ltx|hailuo|kling|seedance|veo|mochi|animat|[ti]2v/i,
}

/** What each server has offered last. One that makes a picture may answer nothing else meanwhile. */
const lastOffered = new Map<string, string[]>()

/** Keys that were taken once, by their server. */
const taken = new Set<string>()
const isRefusal = ({ status }: Fetched) => status === 401 || status === 403

/** Providers show their models to everybody, so the key is tried with an order that says nothing. */
export async function tryKey(maker: Maker): Promise<void> {
  const { kind, url, key, isOwn } = maker
  if (isOwn || taken.has(url + key)) return
  const answer = await orderNothing(maker, kind === 'video' ? '/videos' : '/images/generations')
  if (isRefusal(answer)) throw refusal(maker, '', answer)
  if (!answer.trouble) taken.add(url + key)
}

/** Without words there is nothing to make, so a server that knows the interface refuses. */
export function orderNothing(maker: Maker, place: string): Promise<Fetched> {
  const headers = { 'Content-Type': 'application/json' }
  return ask(maker, place, { method: 'POST', headers, body: '{}', milliseconds: patience.list })
}

/** The models of a server that fit, the newest first. Throws the reason when it doesn't answer or refuses its key. */
export async function modelsOf(
  maker: Maker,
  wanted: Pick<Wanted, 'milliseconds' | 'signal'> = { milliseconds: patience.list },
): Promise<string[]> {
  const { kind, url, isOwn } = maker
  // Some have a list of its own for videos, since the other holds hundreds of language models.
  const own = kind === 'video' && !isOwn ? await ask(maker, '/videos/models', wanted) : null
  const answer = own?.status === 200 ? own : await ask(maker, '/models', wanted)
  if (answer.trouble === 'timeout' && (await isListening(url))) return lastOffered.get(kind + url) ?? []
  if (answer.trouble) throw new NotMade(absence(kind, maker))
  if (isRefusal(answer)) throw refusal(maker, '', answer)
  const offered = listOf(recordOf(json(answer)).data).map((one) => textOf(recordOf(one).id))
  const fit = offered.filter((id) => fitting[kind].test(id)).sort((one, other) => other.localeCompare(one))
  // What people have at home may have any name.
  const models = fit.length > 0 || !isOwn ? fit : offered.filter(Boolean)
  lastOffered.set(kind + url, models)
  return models
}

/**
 * The model that would make it, of those that the server offers. Null where it has none: at a provider each video costs,
 * so nothing but the picked model makes it.
 */
export function modelFor({ kind, model, isOwn }: Maker, offered: readonly string[], picked: string): string | null {
  if (model) return model
  const same = offered.find((id) => isSame(id, picked))
  if (same || (kind === 'video' && !isOwn)) return same ?? null
  // A server for pictures alone may well list nothing.
  return offered.find((id) => picked && id.toLowerCase().includes(picked)) ?? offered[0] ?? (isOwn ? '' : null)
}

/** "kling-3-std" is "kwaivgi/kling-v3.0-std" elsewhere. */
export function isSame(offered: string, picked: string): boolean {
  const [wanted, all, name] = [picked, offered, offered.split('/').at(-1)!].map(wordsIn)
  return wanted!.every((word) => all!.includes(word)) && name!.every((word) => wanted!.includes(word))
}

const wordsIn = (id: string) =>
  id
    .toLowerCase()
    .replace(/\bv(?=\d)|\.0\b/g, '')
    .split(/[^a-z\d.]+/)
    .filter((word) => word && word !== 'video')

/** What people call it: a server at home has no better name than what it is. */
export function nameOf({ kind, url, isOwn }: Maker): string {
  return isOwn ? `Your ${things[kind].one} server` : new URL(url).hostname.replace(/^api\./, '')
}

/** Why nothing makes pictures or videos here. A server that is there has no model for them. */
export function absence(kind: Surface, maker: Maker | null, isThere = false): string {
  const { one, many } = things[kind]
  if (!maker) return `Nothing makes ${many} here yet. It takes a ${one} server, at home or with a key.`
  if (isThere) return `${nameOf(maker)} offers no model for ${many}.`
  if (!maker.isOwn) return `${nameOf(maker)} doesn’t answer. Try again in a minute.`
  return `${nameOf(maker)} at ${maker.url} doesn’t answer. Start it, then try again.`
}

const isIndecent = /moderation|content_policy|safety|nsfw/i

/** What its refusal says, without its key. */
export function refusal(maker: Maker, model: string, answer: Fetched): NotMade {
  const { status, trouble } = answer
  const { one, many } = things[maker.kind]
  const name = nameOf(maker)
  if (trouble === 'timeout') return new NotMade(`${name} took too long to answer.`)
  if (trouble) return new NotMade(absence(maker.kind, maker))
  const { error } = recordOf(json(answer))
  const code = textOf(recordOf(error).code)
  const said = textOf(isRecord(error) ? error.message : error)
  if (isIndecent.test(code) || (status === 400 && isIndecent.test(said))) {
    return new NotMade(`${name} makes no ${one} of this. Try other words.`, 'indecent')
  }
  if (isRefusal(answer)) {
    taken.delete(maker.url + maker.key)
    return new NotMade(maker.key ? `${name} refuses its key.` : `${name} wants a key.`, 'refused')
  }
  if (status === 404) return new NotMade(`${name} has no model ${model && `named ${model} `}for ${many}.`)
  if (status === 429) return new NotMade(`${name} wants a pause. Try again in a minute.`)
  return new NotMade(`${name} could not make the ${one}${why(maker, said)}`)
}

export function why({ key }: Maker, said: string): string {
  return said && !(key && said.includes(key)) ? `: ${inQuotes(cut(said, 200))}` : '.'
}

/** Without these it would be another picture. */
const needed = /^(?:prompt|model|ref_images|frame_images|input_references|\w+_image)$/

/** A field that the server doesn't know or take as it is. What is refused for one was not made. */
export function refusedField(answer: Fetched, fields: Readonly<Record<string, unknown>>): string | undefined {
  if (answer.status !== 400 && answer.status !== 422) return undefined
  const { error } = recordOf(json(answer))
  const { param, message } = recordOf(error)
  const said = textOf(message) || textOf(error)
  const optional = Object.keys(fields).filter((field) => !needed.test(field))
  return optional.find((field) => field === param) ?? optional.find((field) => new RegExp(`\\b${field}\\b`).test(said))
}

/** A form with files, as some servers want it. */
export function form(
  fields: Readonly<Record<string, unknown>>,
  files: readonly { name: string; bytes: Buffer; type: string }[],
): { headers: Record<string, string>; body: Buffer } {
  const border = `vexora-${randomBytes(12).toString('hex')}`
  const head = (name: string, rest = '') =>
    `--${border}\r\nContent-Disposition: form-data; name="${name}"${rest}\r\n\r\n`
  const words = Object.entries(fields).map(([name, value]) => Buffer.from(`${head(name)}${value}\r\n`))
  const sent = files.flatMap(({ name, bytes, type }, place) => {
    const file = `; filename="${place}.${type.split('/')[1]}"\r\nContent-Type: ${type}`
    return [Buffer.from(head(name, file)), bytes, Buffer.from('\r\n')]
  })
  return {
    headers: { 'Content-Type': `multipart/form-data; boundary=${border}` },
    body: Buffer.concat([...words, ...sent, Buffer.from(`--${border}--\r\n`)]),
  }
}
