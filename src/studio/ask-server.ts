import { guard, isStop } from '#core/guard'
import { randomDigits } from '#core/ids'
import { late } from '#core/late'
import { deadline, pause, untilStopped } from '#relay/deadline'
import { relayUrl76 } from '#relay/nodes'
import { relayHeaders65 } from '#relay/request'
import { isRecord, listOf, recordOf } from '#rules/record'
import { cut, safely, textOf } from '#rules/text'
import { DAY_MS } from '#rules/time/calendar'
import { sending } from '#studio/at-work'
import { findModel, genDefaultModel133, genModelsFor133 } from '#studio/find-model'
import { lookAgainForMakers, lookForMakers, makerOf, whyNoMaker } from '#studio/makers'
import { GEN_MEDIA_ROLES139 } from '#studio/media-roles'
import type { GenerationPlane, GenModel, MediaRole, SettingValues, Surface } from '#studio/types'
import { uploadedFile } from '#studio/uploads'

/** Its words are for people. */
export class GenerationError139 extends Error {
  override name = 'GenerationError'
  readonly status: number
  readonly code: string
  readonly detail: string

  constructor(status: unknown, code = 'GENERATION_ERROR', detail?: string) {
    super(detail ?? code)
    this.status = Number.isFinite(status) ? (status as number) : 0
    this.code = code
    this.detail = detail ?? this.message
  }
}

export interface SubmitOptions {
  /** Names the order: sent again, also after a reload, it stays the same one. */
  order: string
  signal?: AbortSignal | undefined
  /** An earlier page has sent it. What goes along may be gone from this device by now. */
  isAgain?: boolean | undefined
  /** Each result of a press has its own, so that they differ. */
  seedBase?: number
  media?: readonly { role: string; recordId: string }[]
  isTemporary?: boolean | undefined
}

/** In milliseconds. */
const waits = {
  /** For the answer to one request. The picture itself is made meanwhile, however long that takes. */
  answer: 30_000,
  upload: 300_000,
  lastResort: 65_000,
  betweenLooks: { least: 500, most: 4000 },
  /** An answer can be lost on its way. Sent again, the order stays the same one. */
  betweenTries: [1000, 4000],
  /** The server goes on with an order also while this page can't reach it. Later than that it counts as lost. */
  silence: DAY_MS,
}
const seedStep = 997

/**
 * The address of the picture; null when nobody delivered one and nobody said why. The other models of the catalogue stand
 * in for the picked one, unless the same server would make it again.
 */
export async function genSubmitImage139(
  prompt: string,
  model: string,
  settings: SettingValues,
  options: SubmitOptions,
): Promise<string | null> {
  const { signal, seedBase, order, isTemporary } = options
  if (!findModel(model)) throw new Error(`Unknown model: ${model}`)
  await seekMaker('image')
  const media = await uploadAll(options, 'image')
  const others = genModelsFor133('image').flatMap(({ id }) => (id === model ? [] : id))
  const asked = new Set<string | undefined>()
  let refusal: unknown
  for (const [place, id] of [model, ...others].entries()) {
    signal?.throwIfAborted()
    const maker = makerOf(id)
    if (place > 0 && (maker === null || (maker && asked.has(maker.by)))) continue
    asked.add(maker?.by)
    const seed = seedBase === undefined ? {} : { seed: Math.floor(seedBase) + place * seedStep }
    const plane = { model: id, prompt: { text: prompt }, media, settings: { ...settings, ...seed }, isTemporary }
    try {
      const url = await submit(plane, { order: `${order}-${place}`, noun: 'image', signal })
      if (url) return url
    } catch (error) {
      if (isStop(error)) throw error
      refusal ??= error
    }
  }
  const url = makerOf(model) === undefined ? await lastResort(prompt, signal) : null
  if (!url && refusal && !isMute(refusal)) throw refusal
  return url
}

export const genSubmitImage133: typeof genSubmitImage139 = genSubmitImage139

/** For whoever wants a picture and nothing else, such as a cover. Null when none could be made. */
export function generateImage(prompt: string): Promise<string | null> {
  const make = () => genSubmitImage139(prompt || 'art', genDefaultModel133('image'), {}, { order: randomDigits(24) })
  return guard('Making a picture', make, null)
}

/** Somebody may have started a server a moment ago. */
async function seekMaker(surface: Surface): Promise<void> {
  await lookForMakers()
  if (whyNoMaker(surface)) await lookAgainForMakers()
  if (whyNoMaker(surface)) throw new GenerationError139(401, 'MISSING_CREDENTIAL', whyNoMaker(surface))
}

const isMute = (error: unknown) => error instanceof GenerationError139 && error.code === 'GENERATION_ERROR'

/** The address of the video. Another model never stands in: each of them costs. */
export async function genSubmitVideo140(
  prompt: string,
  model: string,
  settings: SettingValues,
  options: SubmitOptions,
): Promise<string> {
  const entry = findModel(model)
  if (entry?.surface !== 'video') throw new Error(`Unknown model: ${model}`)
  const trouble = genValidateVideoPlane140(entry, options.media ?? [])
  if (trouble) throw new Error(trouble)
  await seekMaker('video')
  const media = await uploadAll(options, 'video')
  const plane = { model, prompt: { text: prompt }, media, settings, isTemporary: options.isTemporary }
  const url = await submit(plane, { order: options.order, noun: 'video', signal: options.signal })
  if (!url) throw new GenerationError139(502, 'PROVIDER_ERROR', 'The video provider returned an error.')
  return url
}

/** Why a model can't work from these files. Empty when it can. */
export function genValidateVideoPlane140({ paths, roles }: GenModel, media: readonly { role: string }[]): string {
  const sent = new Set(media.map(({ role }) => role))
  const kinds = Object.keys(paths).join(' ')
  if (kinds === 'reference' && !sent.has('reference') && !sent.has('video')) {
    return 'Add at least one reference image or video to use this model.'
  }
  const isRefused = (role: MediaRole) => sent.has(role) && !roles[role]
  return kinds === 'text' && (isRefused('start') || isRefused('end')) ? 'this model does not take a start frame' : ''
}

interface Submitted {
  order: string
  noun: Surface
  signal: AbortSignal | undefined
}

/** What nobody waits for any more is taken back: it would be made, and perhaps paid, before the next one. */
async function submit(plane: GenerationPlane, submitted: Submitted): Promise<string | null> {
  try {
    return await orderAndFollow(plane, submitted)
  } catch (error) {
    const taken = relayUrl76(`/api/generate/orders/${submitted.order}`)
    void ask(taken, { method: 'DELETE' }).catch(() => undefined)
    throw error
  }
}

async function orderAndFollow(plane: GenerationPlane, { order, noun, signal }: Submitted): Promise<string | null> {
  const failed = (what: string) => new GenerationError139(502, 'PROVIDER_ERROR', `The ${noun} provider ${what}`)
  const request: Ask = {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', 'Idempotency-Key': order },
    body: JSON.stringify(plane),
    signal,
  }
  const address = relayUrl76(`/api/generate/${encodeURIComponent(plane.model)}`)
  sending.add(order)
  const first = await insist(address, request)
    .catch((error) => {
      if (isStop(error)) throw error
      throw failed(isLate(error) ? 'took too long to answer.' : 'could not be reached.')
    })
    .finally(() => sending.delete(order))
  let state = read(first)
  let statusUrl = ''
  const begunAt = Date.now()
  let silentSince = 0
  for (;;) {
    const { status, error } = state
    if (status === 'completed') return resultIn(state, noun, signal)
    if (status === 'canceled' || status === 'cancelled') throw new DOMException('The run was canceled', 'AbortError')
    if (status === 'nsfw') throw new GenerationError139(502, 'NSFW', textOf(error) || undefined)
    if (status === 'failed' || status === 'error') throw saying(textOf(error)) ?? failed('returned an error.')
    if (status !== 'queued' && status !== 'processing') return null
    statusUrl = textOf(state.statusUrl) || statusUrl
    if (!statusUrl) throw failed('returned an error.')
    const { least, most } = waits.betweenLooks
    // Nobody waits much longer than the picture takes.
    await pause(Math.min(most, Math.max(least, (Date.now() - begunAt) / 10)), signal)
    const next = await ask(statusUrl, { signal }).catch((error) => {
      if (isStop(error)) throw error
      return null
    })
    if (next && next.status < 500) {
      state = read(next)
      silentSince = 0
      continue
    }
    silentSince ||= Date.now()
    if (Date.now() - silentSince > waits.silence) throw new Error('timed out waiting for the platform')
  }
}

async function insist(address: string, request: Ask): Promise<Answer> {
  for (const wait of waits.betweenTries) {
    try {
      return await ask(address, request)
    } catch (error) {
      if (isStop(error)) throw error
      await pause(wait, request.signal)
    }
  }
  return ask(address, request)
}

const saying = (words: string) => words && new GenerationError139(502, 'PROVIDER_ERROR', words)

/** The state of an order. What was refused throws the words of the relay, and nothing else that it sent. */
function read({ status, body }: Answer): Record<string, unknown> {
  if (status < 400) return recordOf(body)
  const { error, code, userMessage, detail } = recordOf(body)
  const inner = isRecord(error) ? error : {}
  const words = [inner.reason, inner.detail, userMessage, ...(isRecord(error) || code ? [detail] : [])]
  throw new GenerationError139(
    status,
    textOf(inner.code ?? code) || undefined,
    words.map(textOf).find(Boolean) ?? 'Generation failed.',
  )
}

async function resultIn(state: Record<string, unknown>, noun: Surface, signal?: AbortSignal): Promise<string | null> {
  if (noun === 'video' && isResult(state.video)) return state.video
  const { url } = recordOf(listOf(state.images)[0])
  return isResult(url) ? accepted(url, signal) : null
}

const isResult = (url: unknown): url is string =>
  typeof url === 'string' && /^(https?:\/\/|data:(image|video)\/)/.test(url)

/** A service may answer with a picture of its error. Our own server has looked at what it keeps. */
async function accepted(url: string, signal?: AbortSignal): Promise<string | null> {
  if (url.startsWith(relayUrl76('/gen-media/')) || !late.verifyImageResult20) return url
  const verified = await late.verifyImageResult20(url, signal).catch(() => null)
  return verified?.ok ? verified.url : null
}

async function lastResort(prompt: string, signal?: AbortSignal): Promise<string | null> {
  const request = {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ prompt: cut(prompt, 1000) }),
    signal,
  }
  const answer = await ask(relayUrl76('/toptools/images'), request, waits.lastResort).catch(() => null)
  const { ok, url } = recordOf(answer?.status === 200 ? answer.body : null)
  return ok === true && isResult(url) ? accepted(url, signal) : null
}

/** What was sent along before is still there: the results of a press share it. */
const uploaded = new Map<string, Promise<string>>()

async function uploadAll(options: SubmitOptions, surface: Surface): Promise<GenerationPlane['media']> {
  const { media = [], signal, isAgain, order } = options
  if (isAgain && media.length > 0 && (await isThere(surface === 'video' ? order : `${order}-0`))) return {}
  const roles: readonly MediaRole[] = surface === 'video' ? GEN_MEDIA_ROLES139 : ['reference']
  const sent: GenerationPlane['media'] = {}
  for (const { role, recordId } of media) {
    const known = roles.find((one) => one === role)
    if (!known) continue
    const url = await uploadOnce(recordId, signal)
    sent[known] = [...(sent[known] ?? []), { recordId, url }]
  }
  return sent
}

/** Whether the server has an order, with all that it needs. */
async function isThere(order: string): Promise<boolean> {
  const answer = await ask(relayUrl76(`/api/generate/orders/${order}`), {}).catch(() => null)
  return answer?.status === 200
}

function uploadOnce(recordId: string, signal?: AbortSignal): Promise<string> {
  const key = relayUrl76(`/${recordId}`)
  const present = uploaded.get(key)
  if (present !== undefined) {
    return untilStopped(present, signal).catch((error) => {
      // The order that had begun it was cancelled, and this one wasn't.
      if (isStop(error) && !signal?.aborted) return uploadOnce(recordId, signal)
      throw error
    })
  }
  const coming = upload(recordId, signal)
  uploaded.set(key, coming)
  const forget = (): void => {
    uploaded.delete(key)
  }
  // What has failed or was stopped is tried anew by the next press.
  void coming.then(() => void setTimeout(forget, waits.upload), forget)
  return coming
}

async function upload(recordId: string, signal?: AbortSignal): Promise<string> {
  const fail = (status: number, words: string) => new GenerationError139(status, 'MEDIA_UPLOAD_FAILED', words)
  const file = await uploadedFile(recordId)
  if (!file) throw fail(400, 'The attached media is no longer on this device.')
  if (file.blob.size === 0) throw fail(400, 'The attached media is empty.')
  const { type } = file.blob
  const given = async (words: string, work: () => Promise<Answer>, name: string): Promise<string> => {
    const answer = await work().catch((error) => {
      if (isStop(error)) throw error
      return null
    })
    const record = recordOf(answer?.status === 200 ? answer.body : null)
    if (record.ok !== true || !textOf(record[name])) throw fail(502, words)
    return textOf(record[name])
  }
  const body = JSON.stringify({ filename: file.name || 'upload', contentType: type })
  const headers = { 'Content-Type': 'application/json' }
  const mint = () => ask(relayUrl76('/api/blob'), { method: 'POST', headers, body, signal })
  const uploadUrl = await given('The media upload could not start.', mint, 'uploadUrl')
  const put = () =>
    ask(uploadUrl, { method: 'PUT', headers: { 'Content-Type': type }, body: file.blob, signal }, waits.upload)
  return given('The media upload did not finish.', put, 'url')
}

interface Ask {
  method?: string
  headers?: Record<string, string>
  body?: string | Blob
  signal?: AbortSignal | undefined
}

interface Answer {
  status: number
  body: unknown
}

const isLate = (error: unknown) => error instanceof DOMException && error.name === 'TimeoutError'

async function ask(address: string, { signal, headers, ...request }: Ask, patience = waits.answer): Promise<Answer> {
  const limit = deadline(patience, signal ?? null)
  try {
    const response = await fetch(address, { ...request, headers: relayHeaders65(headers), signal: limit.signal })
    const text = await response.text()
    return { status: response.status, body: safely(() => JSON.parse(text) as unknown, text) }
  } catch (error) {
    throw limit.timedOut() ? new DOMException('no answer', 'TimeoutError') : error
  } finally {
    limit.met()
  }
}
