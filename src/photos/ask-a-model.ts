import type { Chat } from '#core/records'
import { servicesFor } from '#models/adapter-services'
import { providerFailure } from '#models/failures'
import { unifiedLegAvailable76 } from '#models/is-set-up'
import { cleaned, filled, firstChoice } from '#models/read-reply'
import { askChosen, seesPictures } from '#models/sees-pictures'
import type { ProviderFailure } from '#models/types'
import { type VisionRoute, visionModelId20, visionSkipped20 } from '#models/vision-probes'
import { isReadyHere, visionOnDevice } from '#photos/on-device/answer'
import { pause, withTimeout } from '#relay/deadline'
import { state as fleet, relayBases76 } from '#relay/nodes'
import { relayHeaders65 } from '#relay/request'
import { type Cases, firstMatch } from '#rules/first-match'
import { recordVisionCap, toLiveParts } from '#rules/media/model-sees'
import { isRecord } from '#rules/record'
import { messageOf } from '#rules/text'

export interface VisionImage {
  /** A data URL or an address. */
  url: string
  /** "Page 2 of 5" for a drawn page. */
  label?: string
}

export interface RouteFailure {
  route: string
  /** As in "Gemini is down just now". */
  why: string
}

export type VisionResult =
  | { ok: true; via: string; text: string }
  | {
      ok: false
      failed52: RouteFailure[]
      needsDownload?: true
      /** Nobody who could be asked can see. */
      visionUnsupported?: boolean
      /** Some were out of budget, and nothing else was wrong. */
      budgetDead?: boolean
    }

/** The services that look at pictures, in the order in which they are asked. Each is named with its address and model. */
export function visionRoutes61(): VisionRoute[] {
  const bases = relayBases76()
  const relay = bases.at(-1)
  return [
    ...bases.flatMap((base): VisionRoute[] => [
      ['pollinations', `${base}/pollinations/openai`, 'openai'],
      ['gemini', `${base}/gemini/v1beta/openai/chat/completions`, 'gemini-2.5-flash'],
    ]),
    // Nodes don't have these, and what they say to them would count against the models.
    ['workersai', `${relay}/workersai/chat/completions`, '@cf/meta/llama-3.2-11b-vision-instruct'],
    ['openrouter', `${relay}/openrouter/chat/completions`, 'nvidia/nemotron-3.5-super-vl:free'],
    ['openrouter', `${relay}/openrouter/chat/completions`, 'google/gemma-4-26b-a4b-it:free'],
  ]
}

const mostImages = 10
const answerMs = 45_000

export function visionChatRelay65(
  url: string,
  model: string,
  images: readonly VisionImage[],
  question: string,
): Promise<string> {
  return ask(url, relayHeaders65({ 'Content-Type': 'application/json' }), model, images, question)
}

/** The same, straight to a service. */
export function visionChat(
  url: string,
  key: string,
  model: string,
  images: readonly VisionImage[],
  question: string,
): Promise<string> {
  return ask(url, { 'Content-Type': 'application/json', Authorization: `Bearer ${key}` }, model, images, question)
}

async function ask(
  url: string,
  headers: Record<string, string>,
  model: string,
  images: readonly VisionImage[],
  question: string,
): Promise<string> {
  const urls = images.slice(0, mostImages).map((image) => image.url)
  const body = JSON.stringify({ model, messages: [{ role: 'user', content: toLiveParts(question, urls) }] })
  const response = await withTimeout(fetch(url, { method: 'POST', headers, body }), answerMs)
  const reply: unknown = await response.json().catch(() => null)
  if (!response.ok) {
    const code72 = isRecord(reply) ? filled(reply.code) : undefined
    throw providerFailure(`http ${response.status}`, { status: response.status, ...(code72 && { code72 }) })
  }
  const text = isRecord(reply) ? (filled(firstChoice(reply).message.content) ?? '') : ''
  const services = servicesFor()
  if (services.isProviderNotice66(text)) throw providerFailure('notice')
  const answer = text.trim() && cleaned(text, services)
  if (!answer) throw providerFailure('empty')
  return answer
}

type Failure = Pick<ProviderFailure, 'message'> & { code72?: string; code?: unknown }

const codeOf = ({ code72, code }: Failure) => code72 || (typeof code === 'string' ? code : '')

/** The service wants money, and asking it again at once is in vain. */
export function isBudgetShaped65(error: unknown): boolean {
  const code = codeOf(error as Failure)
  return code ? /^(?:BUDGET_EXCEEDED|PAYMENT_REQUIRED)$/.test(code) : /^http 40[23]$/.test(messageOf(error))
}

const reasons: Cases<{ error: unknown; code: string; said: string }, string> = [
  [({ error }) => isBudgetShaped65(error), 'is out of budget'],
  [({ code, said }) => code === 'RATE_LIMITED' || /429|rate limit/.test(said), 'is rate-limited just now'],
  [({ said }) => /timeout|timed out/.test(said), 'timed out'],
  [
    ({ code, said }) =>
      ['PROVIDER_DOWN', 'PROVIDER_ERROR'].includes(code) || /50[234]|provider_down|\bdown\b|http 5\d\d/.test(said),
    'is down just now',
  ],
  [() => true, 'returned an error'],
]

export function reasonOf(error: unknown): string {
  return firstMatch(reasons, { error, code: codeOf(error as Failure), said: messageOf(error).toLowerCase() })!
}

/** The model doesn't take this picture, or none at all. */
const isRefusal = (error: unknown) => /^http (?:400|404)$/.test(messageOf(error))

/** Notes whether the model of a route can see. What has nothing to do with that says nothing of it. */
export function visionRecord20(route: VisionRoute, saw: boolean, error?: unknown): void {
  if (saw || isRefusal(error)) recordVisionCap(localStorage, visionModelId20(route), saw, Date.now())
}

/** What the call under way has found out, for outside use alone: two may run at once, and each has its own result. */
export const lastVisionFails52: RouteFailure[] = []

/** The model that answers the chat. */
export const OWN = 'own'

type Way = VisionRoute | typeof OWN

/** Whom one question about pictures may ask, and what has come of it. */
export interface Looking {
  chat: Chat | null
  signal?: AbortSignal | undefined
  ways: Way[]
  /** Not to be asked again for this question. */
  over: Set<string>
  refused: { route: VisionRoute; error: unknown }[]
  asked: Set<string>
  failed: RouteFailure[]
  isBroke: boolean
  isOtherwiseDown: boolean
}

export interface Asking {
  /** Whose model is asked first. */
  chat?: Chat | null
  signal?: AbortSignal
  /** All services have been asked. What looks on this device has limits of its own, and may need longer. */
  whenAsked?(): void
}

export async function startLooking({ chat = null, signal }: Asking = {}): Promise<Looking> {
  const isThere = ([name, address]: VisionRoute) => {
    const base = relayBases76().find((one) => address.startsWith(`${one}/`))
    return unifiedLegAvailable76(name, base ? fleet.health[base]?.providers : undefined).available
  }
  const others = visionRoutes61().filter((route) => isThere(route) && !visionSkipped20(route))
  const ways: Way[] = (await seesPictures(chat, signal)) ? [OWN, ...others] : others
  return {
    chat,
    signal,
    ways,
    over: new Set(),
    refused: [],
    asked: new Set(),
    failed: [],
    isBroke: false,
    isOtherwiseDown: false,
  }
}

const keyOf = (way: Way) => (way === OWN ? OWN : way.join(' '))

/** Asks one after another until one has looked. Null when none has. */
export async function look(
  looking: Looking,
  images: readonly VisionImage[],
  question: string,
): Promise<{ via: string; text: string } | null> {
  for (const way of looking.ways) {
    const key = keyOf(way)
    if (looking.over.has(key)) continue
    looking.signal?.throwIfAborted()
    looking.asked.add(key)
    try {
      const text =
        way === OWN
          ? await askOwn(looking, images, question)
          : await visionChatRelay65(way[1], way[2], images, question)
      if (way !== OWN) visionRecord20(way, true)
      return { via: way === OWN ? OWN : way[0], text }
    } catch (error) {
      looking.signal?.throwIfAborted()
      const isBroke = isBudgetShaped65(error)
      looking.isBroke ||= isBroke
      looking.isOtherwiseDown ||= !isBroke
      if (isBroke || isRefusal(error)) looking.over.add(key)
      if (way !== OWN && isRefusal(error)) looking.refused.push({ route: way, error })
      noteFailure(looking.failed, { route: way === OWN ? OWN : way[0], why: reasonOf(error) })
    }
  }
  return null
}

async function askOwn({ chat, signal }: Looking, images: readonly VisionImage[], question: string): Promise<string> {
  const pictures = images.slice(0, mostImages).map(({ url, label }) => ({ name: label ?? 'picture', url }))
  return (await askChosen(chat, [{ role: 'user', content: question, pictures }], signal)).text
}

/** One damaged picture is refused by everybody, and says nothing of who can see. */
export function endLooking({ refused, asked }: Looking): void {
  if (refused.length === asked.size && refused.every(({ error }) => messageOf(error) === 'http 400')) return
  for (const { route, error } of refused) visionRecord20(route, false, error)
}

/** Each route has one reason, the latest. */
function noteFailure(failed: RouteFailure[], note: RouteFailure): void {
  for (const list of [failed, lastVisionFails52]) {
    const place = list.findIndex(({ route }) => route === note.route)
    if (place < 0) list.push(note)
    else list[place] = note
  }
}

const betweenPasses = 1500

/** What the pictures show, asked of the chat's own model first, then of the services that look at pictures. */
export async function answerWithVision(
  images: readonly VisionImage[],
  question: string,
  asking: Asking = {},
): Promise<VisionResult> {
  lastVisionFails52.length = 0
  const looking = await startLooking(asking)
  try {
    const seen = (await lookTwice(looking, images, question)) ?? (await lookAtPages(looking, images, question))
    if (seen) return { ok: true, ...seen }
  } finally {
    endLooking(looking)
  }
  const { failed: failed52, ways, isBroke, isOtherwiseDown } = looking
  if (isReadyHere()) {
    asking.whenAsked?.()
    const seen = await visionOnDevice(
      images.slice(0, 1).map(({ url }) => url),
      question,
      asking.signal,
    )
    if (seen.ok) return seen
    noteFailure(failed52, { route: 'offline model', why: 'could not read it' })
    return { ok: false, failed52 }
  }
  return {
    ok: false,
    failed52,
    needsDownload: true,
    visionUnsupported: ways.length === 0,
    budgetDead: isBroke && !isOtherwiseDown,
  }
}

async function lookTwice(looking: Looking, images: readonly VisionImage[], question: string) {
  const seen = await look(looking, images, question)
  const mayPass = looking.ways.some((way) => !looking.over.has(keyOf(way)))
  if (seen || !mayPass) return seen
  await pause(betweenPasses, looking.signal)
  return look(looking, images, question)
}

export function pageQuestion(page: number, total: number, question: string): string {
  return `Transcribe the text on this page exactly, in order. This is page ${page} of ${total}. ${question}`
}

/** All pages together may be too much for one request. */
async function lookAtPages(looking: Looking, images: readonly VisionImage[], question: string) {
  const pages = images.filter(({ label = '' }) => /^Page \d+ of /.test(label))
  if (pages.length < 2 || looking.ways.length === 0) return null
  const texts: string[] = []
  let isAnyRead = false
  for (const [place, page] of pages.entries()) {
    const seen = await look(looking, [page], pageQuestion(place + 1, pages.length, question))
    isAnyRead ||= seen !== null
    texts.push(`[Page ${place + 1}]\n${seen?.text ?? '(could not be read)'}`)
  }
  return isAnyRead ? { via: 'per-page', text: texts.join('\n\n') } : null
}
