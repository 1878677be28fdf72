import { count, isRecord, map, rowsLike, shape, text, textUpTo } from '#core/readers'
import type {
  Channel,
  ChannelId,
  Chat,
  Connector,
  FactSource,
  Feed,
  GenerationRow,
  GenerationRun,
  ListOf,
} from '#core/records'
import { emptyDraft, emptyFeed, emptyPost } from '#rules/records/life-records'

/** An instruction that the personal channel once came with, and that nobody wrote. */
const formerInstruction = 'Address the user as a friend, in a warm and personal way.'

const formerSizes: Record<string, number> = { xs: 11, s: 22, m: 33, l: 56, xl: 78 }

/** Members that other rooms hang on a chat are kept; what every screen counts on is always there. */
export function readChats(value: unknown): Record<string, Chat> | undefined {
  if (!isRecord(value)) return undefined
  const chats: Record<string, Chat> = {}
  for (const [id, stored] of Object.entries(value)) {
    const chat = readChat(id, stored)
    if (chat) chats[id] = chat
  }
  return chats
}

export function readChat(id: string, chat: unknown): Chat | undefined {
  if (!isRecord(chat)) return undefined
  const messages = Array.isArray(chat.messages) ? chat.messages.filter(isRecord) : []
  const created = count(chat.created) ?? count(chat.updated) ?? 0
  return {
    model76: null,
    channel76: 'personal',
    pinned: false,
    ephemeral: false,
    projectId: null,
    ...chat,
    id,
    title: typeof chat.title === 'string' ? chat.title : 'New Chat',
    messages: messages as unknown as Chat['messages'],
    created,
    updated: count(chat.updated) ?? created,
  }
}

/** Its keys are free text: on an ordinary record a fact such as "constructor" would have a source that nobody stored. */
export function readFactSources(value: unknown): Record<string, FactSource> {
  const sources: Record<string, FactSource> = Object.create(null)
  for (const [fact, source] of Object.entries(isRecord(value) ? value : {})) {
    if (!isRecord(source) || typeof source.s !== 'string') continue
    sources[fact] = { ...source, s: source.s, c: text(source.c) ?? null, t: count(source.t) ?? 0 }
  }
  return sources
}

const readTaste = shape(() => emptyFeed().taste)
const readSearches = shape(() => emptyFeed().searches)
const readPosts = rowsLike(emptyPost)
const readDrafts = rowsLike(emptyDraft)

export function readFeed(value: unknown): Feed | undefined {
  const stored = shape(emptyFeed)(value)
  return (
    stored && {
      ...stored,
      posts: readPosts(stored.posts) ?? [],
      queue: readDrafts(stored.queue) ?? [],
      taste: readTaste(stored.taste)!,
      searches: readSearches(stored.searches)!,
    }
  )
}

export function readTextSize(value: unknown): number | undefined {
  if (typeof value === 'string') return Object.hasOwn(formerSizes, value) ? formerSizes[value] : undefined
  return count(value)
}

export function readChannels(value: unknown): Record<ChannelId, Channel> {
  const stored = isRecord(value) ? value : {}
  return { work: readChannel(stored.work), personal: readChannel(stored.personal) }
}

/** Members that a channel has besides these two are kept: other rooms hang theirs on it. */
function readChannel(value: unknown): Channel {
  const stored = isRecord(value) ? value : {}
  const instructions = textUpTo(stored.instructions, 2000)
  const members = Array.isArray(stored.members) ? stored.members : []
  const { routines, ...others } = stored
  return {
    ...others,
    ...(Array.isArray(routines) && { routines: routines.flatMap(readRoutine) }),
    instructions: instructions === formerInstruction ? '' : instructions,
    members: members.filter((name) => typeof name === 'string' && name.trim()).slice(0, 20),
  }
}

function readRoutine(value: unknown): { name: string; paused: boolean }[] {
  return isRecord(value) && typeof value.name === 'string' ? [{ name: value.name, paused: value.paused === true }] : []
}

export function readRuns(value: unknown, now: number): ListOf<GenerationRun> {
  const stored = isRecord(value) && Array.isArray(value.list) ? value.list : []
  return { list: stored.map((run) => readRun(run, now)).filter((run) => run !== null) }
}

/** A run whose picture was never fetched cannot count as done, so its state follows from its rows. */
function readRun(run: unknown, now: number): GenerationRun | null {
  if (!isRecord(run) || !textUpTo(run.id, 121) || textUpTo(run.id, 121).length > 120) return null
  const rows = Array.isArray(run.rows) ? run.rows : []
  if (rows.length < 1 || rows.length > 4 || !rows.every((row) => isRecord(row) && textUpTo(row.id, 1))) return null
  const id = run.id as string
  const read = rows.map(readRow)
  const surface = run.surface === 'video' || run.surface === 'image' ? run.surface : ''
  const createdAt = positive(run.createdAt) ?? now
  const deadline = count(run.deadline) ?? 0
  return {
    id,
    model: textUpTo(run.model, 120),
    surface,
    prompt: textUpTo(run.prompt, 4000),
    settings: isRecord(run.settings) ? run.settings : {},
    media: (Array.isArray(run.media) ? run.media : [])
      .filter((entry) => isRecord(entry) && typeof entry.recordId === 'string')
      .slice(0, 40)
      .map((entry) => ({ role: textUpTo(entry.role, 40), recordId: textUpTo(entry.recordId, 200) })),
    createdAt,
    deadline: deadline > createdAt ? deadline : createdAt + 600_000,
    status: statusOf(read),
    cancelUrl: textUpTo(run.cancelUrl, 2000),
    rows: read,
    kind: run.kind === 'video' || run.kind === 'image' ? run.kind : surface || 'image',
    ratio: textUpTo(run.ratio, 40),
    meta: textUpTo(run.meta, 500),
    art: textUpTo(run.art, 2000),
    modelLabel: textUpTo(run.modelLabel, 120),
    requestId: textUpTo(run.requestId, 120) || id,
    count: inRange(run.count, 1, 4) ?? rows.length,
  }
}

function readRow(row: Record<string, unknown>): GenerationRow {
  // Signed addresses are long, and a textUpTo one is dead.
  const url = textUpTo(row.url, 8001).length > 8000 ? '' : textUpTo(row.url, 8000)
  return {
    id: textUpTo(row.id, 140),
    offset: inRange(row.offset, 0, 3.999) ?? 0,
    url,
    status: rowStatus(row.status, url),
    error: textUpTo(row.error, 500),
    favorite: row.favorite === true,
  }
}

function rowStatus(status: unknown, url: string): GenerationRow['status'] {
  if (status === 'completed') return url ? 'completed' : 'failed'
  return status === 'failed' || status === 'nsfw' || status === 'canceled' ? status : 'running'
}

function statusOf(rows: GenerationRow[]): GenerationRun['status'] {
  const has = (status: GenerationRow['status']) => rows.some((row) => row.status === status)
  if (has('running')) return 'running'
  return has('completed') ? 'completed' : 'failed'
}

function positive(value: unknown): number | undefined {
  const number = count(value)
  return number !== undefined && number > 0 ? number : undefined
}

function inRange(value: unknown, least: number, most: number): number | undefined {
  const number = count(value)
  return number !== undefined && number >= least && number <= most ? Math.floor(number) : undefined
}

/** By their id, and among them the list of the user's own. */
export function readConnectors(value: unknown): Record<string, Connector> | undefined {
  const known: Record<string, Connector> | undefined = map(value)
  if (known && isRecord(value) && Array.isArray(value.custom)) {
    Object.assign(known, { custom: value.custom.filter(isRecord) })
  }
  return known
}
