import { createChat, switchChat } from '#chats/chat'
import { appendChatMessage20, messageKey } from '#chats/message'
import { guard, isStop } from '#core/guard'
import { randomDigits } from '#core/ids'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { openChat, state } from '#core/state'
import { save } from '#core/storage'
import { isOfTemporary } from '#core/temporary'
import { wholeChat } from '#core/whole-chats'
import { messageOf, oneLine, shorten } from '#rules/text'
import { DAY_MS, twoDigits } from '#rules/time/calendar'
import { GenerationError139, genSubmitImage133, genSubmitVideo140, type SubmitOptions } from '#studio/ask-server'
import { findModel, getGenModel133 } from '#studio/find-model'
import { nameOfModel } from '#studio/makers'
import { countKeyOf, metaOf134, resolveGenSize134 } from '#studio/model-settings'
import { statusOf } from '#studio/read-runs'
import { imageNameFor76 } from '#studio/save-file'
import { studioSays } from '#studio/says'
import type { AppPlane, GalleryItem, MediaRole, RowStatus, RunRecord, RunRow } from '#studio/types'
import {
  genActiveSetBatch139,
  genActiveSetModel139,
  genActiveSetSurface139,
  genBatch133,
  genMediaEntries135,
  genPickedModel133,
  genPromptGet139,
  genPromptSet139,
  genResolvedSettings134,
  genSettingsSet139,
  genSurface133,
} from '#studio/what-is-chosen'

/** What the studio says under the prompt when a press is over. */
export interface PressOutcome {
  kind: 'info' | 'error'
  text: string
}

const nothingCame = {
  image: 'Image providers rate-limited. Try again in about a minute.',
  video: 'The video provider returned an error.',
}
/** Running orders and those with a favourite are always kept. */
const mostRuns = 2000
const patience = 600_000
/** The server forgets an order after thirty days. Sent again later, it might be made a second time. */
const knownFor = 28 * DAY_MS

/** One press of Generate, for the prompt that stands in the studio. Null when there is nothing to order. */
export async function genSubmit133(): Promise<PressOutcome | null> {
  const surface = genSurface133()
  const prompt = genPromptGet139(surface).trim()
  if (!prompt) return null
  const model = genPickedModel133()
  if (!model) return { kind: 'error', text: 'No model is set up yet.' }
  const plane: AppPlane = {
    model,
    surface,
    prompt,
    settings: genResolvedSettings134(model),
    media: genMediaEntries135(surface).map(({ role, recordId }) => ({ role, recordId })),
    createdAt: Date.now(),
  }
  const run = genRunNew136(plane, genActiveSetBatch139(genBatch133()))
  await follow(run)
  return outcomeOf(run.id, surface)
}

function outcomeOf(id: string, surface: 'image' | 'video'): PressOutcome | null {
  const run = genRunGet136(id)
  if (!run) return null
  const landed = run.rows.filter(({ status }) => status === 'completed')
  if (landed.length === 0) {
    const [first] = run.rows
    const text = first?.status === 'canceled' ? 'the run was canceled' : first?.error || nothingCame[surface]
    return { kind: 'error', text: genStampErr189(text) }
  }
  const what = landed.length === 1 ? (surface === 'video' ? 'Video' : 'Image') : `${landed.length} ${surface}s`
  return { kind: 'info', text: `${what} ready.` }
}

/** Puts the order into the log, so that it is known before anything is sent. */
export function genRunNew136(
  plane: AppPlane,
  wanted: number,
  place: { chatId?: string; messageKey?: string } = {},
): RunRecord {
  const { model, surface, createdAt, settings } = plane
  const entry = getGenModel133(model)
  const count = Math.min(4, Math.max(1, Math.floor(wanted) || 1))
  const id = `gen-${String(createdAt).slice(-8)}-${nextNumber()}`
  const { width, height } = resolveGenSize134(entry, settings)
  const run: RunRecord = {
    ...plane,
    id,
    deadline: createdAt + patience,
    status: 'running',
    cancelUrl: '',
    rows: Array.from({ length: count }, (_, offset) => ({
      id: genRunRowId136(id, offset, count),
      offset,
      status: 'running',
      url: '',
      error: '',
      favorite: false,
    })),
    kind: surface,
    ratio: `${width} / ${height}`,
    meta: metaOf134(entry, settings),
    art: '',
    modelLabel: nameOfModel(entry),
    requestId: id,
    count,
    order: randomDigits(24),
    chatId: place.chatId ?? '',
    messageKey: place.messageKey ?? '',
    isTemporary: Boolean(place.messageKey) && isOfTemporary(place.chatId),
  }
  state.genRuns136.list = capped([run, ...state.genRuns136.list])
  save()
  return run
}

function capped(list: RunRecord[]): RunRecord[] {
  if (list.length <= mostRuns) return list
  const isKept = ({ status, rows }: RunRecord) => status === 'running' || rows.some(({ favorite }) => favorite)
  return list.filter((run, place) => place < mostRuns || isKept(run))
}

/** No two runs have the same, also after a reload. */
function nextNumber(): number {
  return 1 + Math.max(0, ...state.genRuns136.list.map(({ id }) => Number(/-(\d+)$/.exec(id)?.[1] ?? 0)))
}

export function genRunRowId136(run: string, offset: number, count: number): string {
  return count > 1 ? `${run}#${offset}` : run
}

export function genRunGet136(id: string): RunRecord | undefined {
  return state.genRuns136.list.find((run) => run.id === id)
}

const following = new Map<string, AbortController>()

/** Brings each result of a run home. Sent again after a reload, an order is still the same one. */
async function follow(run: RunRecord, isAgain = false): Promise<void> {
  if (following.has(run.id)) return
  const stop = new AbortController()
  following.set(run.id, stop)
  const rows = run.rows.filter(({ status }) => status === 'running')
  await Promise.all(rows.map((row) => bring(run, row, { signal: stop.signal, isAgain })))
  following.delete(run.id)
  if (!run.messageKey && genRunGet136(run.id)?.status === 'completed') clearDraft(run)
}

/** Whoever has typed the next one meanwhile keeps it. */
function clearDraft({ kind, prompt }: RunRecord): void {
  if (genPromptGet139(kind).trim() !== prompt) return
  genPromptSet139(kind, '')
  save()
}

async function bring(
  run: RunRecord,
  { offset }: RunRow,
  how: Pick<SubmitOptions, 'signal' | 'isAgain'>,
): Promise<void> {
  const { surface, prompt, model, settings, media, createdAt, order, isTemporary } = run
  const entry = findModel(model)
  const countKey = countKeyOf(entry)
  const one = countKey ? { ...settings, [countKey]: '1' } : settings
  const options = {
    ...how,
    order: `${order}-${offset}`,
    media: media.filter(({ role }) => entry?.roles[role as MediaRole]),
    seedBase: (createdAt % 99_999) + offset * 997,
    isTemporary,
  }
  const submit = surface === 'video' ? genSubmitVideo140 : genSubmitImage133
  try {
    const url = await submit(prompt, model, one, options)
    settle(run.id, offset, url ? 'completed' : 'failed', url ?? '', url ? '' : nothingCame.image)
  } catch (error) {
    if (isStop(error)) return settle(run.id, offset, 'canceled')
    const isIndecent = error instanceof GenerationError139 && error.code === 'NSFW'
    settle(run.id, offset, isIndecent ? 'nsfw' : 'failed', '', messageOf(error))
  }
}

/** What has ended stays as it is, and what was deleted meanwhile stays away. */
function settle(id: string, offset: number, status: RowStatus, url = '', error = ''): void {
  const run = genRunGet136(id)
  const row = run?.rows.find((one) => one.id === genRunRowId136(id, offset, run.count))
  if (!run || row?.status !== 'running') return
  Object.assign(row, { status, url, error: genStampErr189(error) })
  run.status = statusOf(run.rows)
  const chat = status === 'completed' && state.chats[run.chatId]
  if (chat) post(chat, run, row)
  save()
}

/** What a model reads of the picture later, and people above it. */
export function captionOf({ kind, prompt }: Pick<RunRecord, 'kind' | 'prompt'>, words = studioSays(prompt)): string {
  return words(`caption.${kind}`, { prompt: shorten(oneLine(prompt), 140) })
}

function shownAs({ kind, prompt, url }: Pick<GalleryItem, 'kind' | 'prompt' | 'url'>): Partial<Message> {
  return kind === 'video'
    ? { videoUrl: url }
    : { imageUrl: url, imageSourceUrl: url, imageName: imageNameFor76(prompt, url) }
}

/** Into the message that waits for it. What was ordered in the studio stays there until somebody wants it in a chat. */
function post(chat: Chat, { prompt, kind, messageKey: key }: RunRecord, { url }: RunRow): void {
  const waiting = chat.messages.find((one) => messageKey(one) === key)
  if (!waiting) return
  Object.assign(waiting, shownAs({ prompt, kind, url }))
  delete waiting.making
  chat.updated = Date.now()
  void late.writeSelfChat160?.(chat)
}

/** As a message of the open chat, or of a new one. */
export function addToChat(item: Pick<GalleryItem, 'id' | 'kind' | 'prompt' | 'url'>): void {
  const chat = openChat() ?? state.chats[createChat()]!
  const id20 = `made-${item.id}`
  if (!chat.messages.some((one) => one.id20 === id20)) {
    const content = captionOf(item)
    appendChatMessage20(chat, { content, ts: Date.now(), id20, ...shownAs(item), role: 'assistant' }, 'app')
    chat.updated = Date.now()
    save(chat)
  }
  late.closeSettings76?.()
  switchChat(chat.id)
}

/** All results of it that are still being made. */
export function genCancelRun136(id: string): void {
  following.get(id)?.abort()
  for (const { offset, status } of genRunGet136(id)?.rows ?? []) {
    if (status === 'running') settle(id, offset, 'canceled')
  }
}

/** Puts all that was ordered back into the studio, to be changed and ordered again: as many results, or this many. */
export function genRetryRun136(id: string, wanted?: number): void {
  const run = genRunGet136(id)
  if (!run) return
  const surface = genActiveSetSurface139(run.surface || run.kind)
  const model = findModel(run.model)
  if (model) {
    genActiveSetModel139(surface, run.model)
    const key = wanted && countKeyOf(model)
    genSettingsSet139(run.model, key ? { ...run.settings, [key]: String(wanted) } : run.settings)
  }
  genPromptSet139(surface, run.prompt)
  save()
}

/** Orders the same once more, for the message that waits for it. */
export function orderAgain(run: RunRecord): void {
  const { model, prompt, settings, media, kind, chatId, messageKey: key } = run
  const plane: AppPlane = { model, prompt, settings, media, surface: kind, createdAt: Date.now() }
  const chat = state.chats[chatId]
  const message = chat?.messages.find((one) => messageKey(one) === key)
  if (message) orderFor(plane, chat!, message)
}

/** An order whose result comes into this message by itself, however long it takes. */
export function orderFor(plane: AppPlane, chat: Chat, message: Message): void {
  const run = genRunNew136(plane, 1, { chatId: chat.id, messageKey: messageKey(message) })
  message.making = run.id
  save(chat)
  void follow(run)
}

/** Goes on with what an earlier page has ordered. True when there is something. */
export function genResumeRuns136(): boolean {
  const open = state.genRuns136.list.filter(({ id, status }) => status === 'running' && !following.has(id))
  for (const run of open) {
    if (Date.now() - run.createdAt < knownFor) void guard('Going on with an order', () => goOn(run), undefined)
    else for (const { offset } of run.rows) settle(run.id, offset, 'failed', '', 'timed out waiting for the platform')
  }
  return open.length > 0
}

/** The message that waits for the result may stand in a chat that hasn't been read yet. */
async function goOn(run: RunRecord): Promise<void> {
  await wholeChat(run.chatId)
  await follow(run, true)
}

const failures: Partial<Record<RowStatus, string>> = {
  nsfw: 'the platform flagged the result as NSFW',
  canceled: 'the run was canceled',
}

export function genFailureText136(status: RowStatus, reason: string): string {
  return reason || (failures[status] ?? 'the platform reported a failure')
}

/** With the time, so that an old failure isn't taken for a new one. */
export function genStampErr189(text: string): string {
  if (!text || /\(\d\d:\d\d\)\s*$/.test(text)) return text
  const now = new Date()
  return `${text} (${twoDigits(now.getHours())}:${twoDigits(now.getMinutes())})`
}
