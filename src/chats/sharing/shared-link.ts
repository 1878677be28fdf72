import { toHandOn } from '#chats/messages/answer-text'
import { shareNote76 } from '#chats/sharing/share-note'
import { FRAGMENT_SHARE_CAP159, through } from '#chats/sharing/shared-chat'
import { isRecord, text } from '#core/readers'
import type { Chat, Message } from '#core/records'
import { save } from '#core/storage'
import { isTemporary } from '#core/temporary'
import { APP_ORIGIN, RELAY65 } from '#relay/deployment'
import { relayHeaders65, withTimeout } from '#relay/request'
import { forOthers, readyForOthers } from '#render/markdown'
import { base64Of } from '#rules/media/base64'
import { noticeOfShare } from '#rules/records/shared-notice'
import { asSeen, cut, oneLine } from '#rules/text'
import { DAY_MS } from '#rules/time/calendar'

declare module '#core/records' {
  interface Chat {
    /** The link by which the chat can be read now, while it stays as it was when the link was made. */
    sharedLink76?: SharedLink | null
    /** Every link that was made for it and not yet taken back. */
    shareLinks76?: { id: string; url: string; at: number }[]
  }
}

export interface SharedLink {
  id: string
  url: string
  createdAt: number
  count: number
  digest: string
}

export interface SharedFile {
  name: string
  size: number
  type: string
  status: string
}

export interface SharedMessage {
  role: 'user' | 'assistant'
  content: string
  contentTruncated?: true
  files?: SharedFile[]
}

/** What others get to read of a chat: its text, and the names of its files. */
export interface ShareSnapshot {
  title: string
  messages: SharedMessage[]
  truncated: boolean
  attachmentsOmitted: number
  /** What is left out, in words for the user. */
  notice: string
}

const mostMessages = 200
const longestMessage = 20_000
const mostLinks = 20
const relayMs = 20_000
/** Its reader is told that a link lives for 90 days, so an older one makes way for a new one. */
const newLinkMs = DAY_MS
const unnamed = ['New Chat', 'New Build']

export function shareTitle76(chat: Chat): string {
  const title = asSeen(chat.title).trim()
  if (title && !unnamed.includes(title)) return cut(title, 200)
  const first = chat.messages.find(({ role, content }) => role === 'user' && content?.trim())
  return (first && cut(oneLine(asSeen(first.content)), 60)) || 'Vexora chat'
}

export function shareSnapshot76(chat: Chat): ShareSnapshot {
  const said = chat.messages.filter(
    ({ content, hidden71 }) => !hidden71 && typeof content === 'string' && content.trim(),
  )
  const messages = said.slice(-mostMessages).flatMap((message) => sharedMessage(message) ?? [])
  const truncated = said.length > mostMessages
  const attachmentsOmitted = messages.reduce((sum, { files = [] }) => sum + files.length, 0)
  const isShortened = messages.some(({ contentTruncated }) => contentTruncated)
  const notice = noticeOfShare(mostMessages, truncated, isShortened, attachmentsOmitted)
  return { title: shareTitle76(chat), messages, truncated, attachmentsOmitted, notice }
}

function sharedMessage(message: Message): SharedMessage | null {
  const { role, content: written, files = [], fileManifest20 = [] } = message
  const content = forOthers(written)
  if (!content.trim()) return null
  // What was sent stands in both lists, what was refused in the second alone.
  const sent = new Set(files.map((file) => file?.name))
  const others = fileManifest20.filter((file) => !sent.has(file?.name))
  const listed = [...files, ...others].flatMap((file) => (file?.name ? sharedFile(file) : []))
  return {
    role: role === 'assistant' ? 'assistant' : 'user',
    content: toHandOn(message, cut(content, longestMessage)),
    ...(content.length > longestMessage && { contentTruncated: true }),
    ...(listed.length > 0 && { files: listed }),
  }
}

interface ListedFile {
  name: string
  size?: number
  type?: string
  status?: string
  attachmentId20?: string | null
}

function sharedFile({ name, size = 0, type = '', status, attachmentId20 }: ListedFile): SharedFile {
  return { name, size, type, status: status || (attachmentId20 ? 'read' : 'attached') }
}

/** Tells whether what was shared is still what the chat says. */
export function shareDigest76(messages: readonly SharedMessage[]): string {
  let hash = 0x811c9dc5
  for (const { role, content } of messages) {
    const line = `${role === 'assistant' ? 'a' : 'u'}\n${content}\n`
    for (let place = 0; place < line.length; place += 1) {
      hash = Math.imul(hash ^ line.charCodeAt(place), 0x01000193)
    }
  }
  return (hash >>> 0).toString(16)
}

/** The first twelve signs lead there, and stand in the link. The others end it. */
const shareId = /^[a-z\d]{12}(?:[a-z\d]{12})?$/i

export const isShareId = (id: unknown): id is string => typeof id === 'string' && shareId.test(id)

export const shareAddress = (id: string): string => `${RELAY65}/share/${id.slice(0, 12)}`

const idIn = (answer: Record<string, unknown> | null): string =>
  `${text(answer?.id) ?? ''}${text(answer?.ending) ?? ''}`

/** Lets everybody who has its link read a text. Null when the relay can't be reached. */
export async function shareText76(title: string, content: string): Promise<string | null> {
  await readyForOthers()
  const answer = await post('/share', {
    title: asSeen(title),
    messages: [{ role: 'assistant', content: forOthers(content) }],
  })
  const id = idIn(answer)
  return shareId.test(id) ? id : null
}

/** Where others can read the chat. Null when there is nothing to read, or the relay can't be reached. */
export async function createShareLink76(chat: Chat): Promise<string | null> {
  await readyForOthers()
  const snapshot = shareSnapshot76(chat)
  const count = snapshot.messages.length
  if (count === 0) return null
  const digest = shareDigest76(snapshot.messages)
  const last = isTemporary(chat) ? null : chat.sharedLink76
  const isNew = last?.url && shareId.test(last.id) && Date.now() - last.createdAt < newLinkMs
  if (isNew && last.count === count && last.digest === digest) return last.url
  const answer = await post('/share', snapshot)
  const url = text(answer?.url)
  if (!url) return null
  if (!isTemporary(chat)) {
    const id = [idIn(answer), /\/share\/([a-z\d]{12})(?=$|[?#])/i.exec(url)?.[1]].find((one) => shareId.test(one ?? ''))
    if (id) remember(chat, { id, url, createdAt: Date.now(), count, digest })
    save()
  }
  if (snapshot.notice) shareNote76(snapshot.notice)
  return url
}

function remember(chat: Chat, link: SharedLink): void {
  const { id, url, createdAt: at } = link
  const others = chat.shareLinks76 ?? []
  chat.sharedLink76 = link
  if (!others.some((one) => one.id === id)) chat.shareLinks76 = [...others, { id, url, at }].slice(-mostLinks)
}

async function post(route: string, body: object): Promise<Record<string, unknown> | null> {
  const limit = new AbortController()
  const ask = async (): Promise<unknown> => {
    const answer = await fetch(RELAY65 + route, {
      method: 'POST',
      headers: relayHeaders65({ 'Content-Type': 'application/json' }),
      body: JSON.stringify(body),
      signal: limit.signal,
    })
    return answer.ok ? answer.json() : null
  }
  try {
    const answer = await withTimeout(ask(), relayMs, limit)
    return isRecord(answer) && answer.ok === true ? answer : null
  } catch {
    return null
  }
}

export interface FragmentPayload {
  v: 1
  title: string
  model: string | null
  messages: { role: 'user' | 'assistant'; content: string }[]
}

export function fragmentSharePayload159(chat: Chat): FragmentPayload | null {
  const { title, messages } = shareSnapshot76(chat)
  if (messages.length === 0) return null
  return {
    v: 1,
    title,
    model: chat.model76 || null,
    messages: messages.map(({ role, content }) => ({ role, content })),
  }
}

export type FragmentLink =
  { ok: true; url: string } | { ok: false; reason: 'unsupported' | 'empty' | 'toolong' | 'error' }

export function canShareInLink(): boolean {
  return typeof CompressionStream === 'function'
}

/** A link with the chat inside it, in the part of an address that no browser sends to a server. */
export async function encodeFragmentShare159(chat: Chat): Promise<FragmentLink> {
  if (!canShareInLink()) return { ok: false, reason: 'unsupported' }
  await readyForOthers()
  const payload = fragmentSharePayload159(chat)
  if (!payload) return { ok: false, reason: 'empty' }
  try {
    const packed = await through(
      new CompressionStream('deflate-raw'),
      new TextEncoder().encode(JSON.stringify(payload)),
    )
    const fragment = `#c=${b64url159(packed)}`
    if (fragment.length > FRAGMENT_SHARE_CAP159) return { ok: false, reason: 'toolong' }
    return { ok: true, url: `${APP_ORIGIN}/${fragment}` }
  } catch {
    return { ok: false, reason: 'error' }
  }
}

export function b64url159(bytes: Uint8Array): string {
  return base64Of(bytes).replaceAll('+', '-').replaceAll('/', '_').replace(/=+$/, '')
}

export async function blobToBase6476(blob: Blob): Promise<string | null> {
  try {
    return base64Of(new Uint8Array(await blob.arrayBuffer()))
  } catch {
    return null
  }
}

const largestLinked = 10_485_760

/** A link that gives the file once, for ten minutes. */
export async function createExpiringFileLink76(name: string, b64: string): Promise<string | null> {
  if (!/^[a-z\d+/=]+$/i.test(b64) || Math.floor((b64.length * 3) / 4) > largestLinked) return null
  const answer = await post('/dl', { name: cut(name, 120) || 'download', b64 })
  const url = text(answer?.url)
  if (!url) return null
  return url.startsWith('http') ? url : RELAY65 + url
}
