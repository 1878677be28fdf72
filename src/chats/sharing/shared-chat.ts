import { showPlace } from '#chats/messages/scrolling'
import { importParsedChat129 } from '#chats/sharing/chat-from-elsewhere'
import { shareNote76 } from '#chats/sharing/share-note'
import { focusComposer } from '#chats/writing/composer'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { openChat, state } from '#core/state'
import { save } from '#core/storage'
import { byId, findId } from '#kit/page'
import { fullModel76, UNIFIED_CATALOG76 } from '#models/catalogue'
import { bytesOf } from '#rules/media/base64'
import { isRecord } from '#rules/record'
import { type ParsedChat, parseChatExport129 } from '#rules/records/chat-export'

declare module '#core/records' {
  interface Chat {
    /** It came in a file or a link: inside it, or from the server. Null once the user has dismissed the banner that says so. */
    sharedBanner159?: SharedBy | null
  }
}

export type SharedBy = 'fragment' | 'kv' | 'file'

const unreadable = 'That shared link could not be read.'

/** Of one link that carries a whole chat. Longer ones get lost on their way through other apps. */
export const FRAGMENT_SHARE_CAP159 = 32_000

export type SharedChat = (Extract<ParsedChat, { ok: true }> & { model: string | null }) | { ok: false; error: string }

/** Reads the chat that a link carries. The link may come from anybody. */
export async function decodeFragmentShare159(hash: string): Promise<SharedChat> {
  const letters = hash.slice(3)
  const failed = { ok: false, error: unreadable } as const
  if (hash.length > FRAGMENT_SHARE_CAP159 || !/^[\w-]+$/.test(letters)) return failed
  try {
    const bytes = await through(new DecompressionStream('deflate-raw'), unb64url159(letters))
    const payload: unknown = JSON.parse(new TextDecoder().decode(bytes))
    if (!isRecord(payload) || payload.v !== 1) return failed
    const chat = parseChatExport129(payload, Date.now())
    if (!chat.ok) return failed
    return { ...chat, model: typeof payload.model === 'string' ? payload.model : null }
  } catch {
    return failed
  }
}

export async function through(
  stream: CompressionStream | DecompressionStream,
  bytes: Uint8Array<ArrayBuffer>,
): Promise<Uint8Array<ArrayBuffer>> {
  const writer = stream.writable.getWriter()
  // What is wrong with the bytes is told by the reading end.
  for (const step of [writer.write(bytes), writer.close()]) step.catch(() => undefined)
  return new Uint8Array(await new Response(stream.readable).arrayBuffer())
}

function unb64url159(letters: string): Uint8Array<ArrayBuffer> {
  return bytesOf(letters.replaceAll('-', '+').replaceAll('_', '/'))
}

/** "auto" lets the walk choose. */
function isCatalogModel159(id: string): boolean {
  return id === 'auto' || UNIFIED_CATALOG76.some(({ models }) => models.includes(id))
}

/** Makes a chat of the one in the page's address, which is taken out first, so that no reload brings it again. */
export async function openFragmentShare159(): Promise<void> {
  const { hash, pathname, search } = location
  if (!hash.startsWith('#c=')) return
  history.replaceState(history.state, '', pathname + search)
  const shared = await decodeFragmentShare159(hash)
  if (!shared.ok) return shareNote76(shared.error)
  const { model } = shared
  const isKnown = model && model !== 'auto' && isCatalogModel159(model)
  const more = { sharedBanner159: 'fragment', ...(isKnown && { model76: model }) } as const
  beginAtBanner(importParsedChat129(shared.title, shared.messages, more), 'fragment')
  if (isKnown) tellModelOfLink(model)
}

/** All that is said there goes to it, and anybody can make a link. */
export const tellModelOfLink = (model: string): void =>
  shareNote76(
    `The link has chosen who answers here: ${fullModel76(model)}. Beside the message box you can choose another.`,
  )

/** Who has been sent a chat reads it from its beginning, where it says whence it came. */
export function beginAtBanner(chat: Chat, kind: SharedBy): void {
  showSharedBanner159(chat, kind)
  const banner = findId('sharedBanner159')
  if (banner) showPlace(banner)
}

const goOn = 'Reply to pick it up where it left off, or switch models and see how another one answers.'
const origins: Record<SharedBy, string> = {
  fragment: `Someone shared this chat with you. It arrived inside the link itself — nothing was uploaded. ${goOn}`,
  kv: `Someone shared this chat with you. This copy lives on Vexora’s server for 90 days — only this chat was shared. ${goOn}`,
  file: `This chat came in a file. Whoever had it may have changed what is said here, also by Vexora. ${goOn}`,
}

export function showSharedBanner159(chat: Chat | null, kind: SharedBy): void {
  const banner = findId('sharedBanner159')
  if (!banner) return
  wire(banner)
  byId('sharedBannerText159').textContent = origins[kind]
  byId('sharedBannerModels159').hidden = !late.openModelPicker76
  banner.dataset.chat159 = chat?.id ?? ''
  banner.classList.remove('hidden')
}

function hideSharedBanner159(): void {
  findId('sharedBanner159')?.classList.add('hidden')
}

export function maybeShowSharedBanner159(): void {
  const chat = openChat()
  if (chat?.sharedBanner159) showSharedBanner159(chat, chat.sharedBanner159)
  else hideSharedBanner159()
}

const wired = new WeakSet<HTMLElement>()

function wire(banner: HTMLElement): void {
  if (wired.has(banner)) return
  wired.add(banner)
  const buttons: Record<string, () => void> = {
    sharedBannerReply159: () => focusComposer(),
    sharedBannerModels159: () => late.openModelPicker76?.(),
    sharedBannerDismiss159: () => {
      const chat = state.chats[banner.dataset.chat159 ?? '']
      if (!chat) return
      chat.sharedBanner159 = null
      save()
    },
  }
  for (const [id, act] of Object.entries(buttons)) {
    byId(id).addEventListener('click', () => {
      hideSharedBanner159()
      act()
    })
  }
}
