import { vexoChatOfMsg70 } from '#chats/message'
import { surelyOwn } from '#chats/others-words'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { APP_ORIGIN, LV_BASE102, RELAY65 } from '#relay/deployment'
import { fetchPreview159 } from '#relay/preview'
import { loadsByItself } from '#render/links'
import { inLine } from '#rules/in-line'
import { tellsDeed } from '#rules/pages/acting-links'
import { secretName129 } from '#rules/safety/redact'
import { textOf } from '#rules/text'
import { gateFetch20 } from '#tools/may-run'

let saving: ReturnType<typeof setTimeout> | undefined
const next = inLine()

const linkIn = (text: string) => /https?:\/\/[^\s)\]>"']+/i.exec(text)?.[0]

/** Looks once for what the first link of a message leads to, so that a card can tell. */
export async function maybeFetchPreview159(message: Message): Promise<void> {
  if (message.preview159 || message.previewChecked159 || ('browser' in message && message.browser)) return
  const content = textOf(message.content)
  const own = linkIn(surelyOwn({ ...message, content }))
  const found = own ?? linkIn(content)
  if (!found) return
  message.previewChecked159 = true
  clearTimeout(saving)
  saving = setTimeout(save, 1000)
  const url = found.replace(/[.,;:!?]+$/, '')
  if (!mayLookAt(url, message, own !== undefined)) return
  // A long chat may be full of links: one after the other, so that nothing else has to wait for them.
  await next(() => look(message, url))
}

async function look(message: Message, url: string): Promise<void> {
  const preview = await fetchPreview159(url)
  const chat = chatOf(message)
  if (!preview?.ok || !preview.title || !chat?.messages.includes(message)) return
  const { title, description, image } = preview
  message.preview159 = { url, title, description, image, host: preview.host || new URL(url).hostname }
  save(chat)
}

function chatOf(message: Message): Chat | undefined {
  return state.chats[vexoChatOfMsg70(message) ?? '']
}

/**
 * Nobody has asked for it, so it must do no harm. A link that signs somebody in or confirms something is used up by being
 * looked at; one that a model or a stranger has written, as in a mail that was pasted, may carry words of the chat away.
 */
function mayLookAt(address: string, message: Message, isOfWriter: boolean): boolean {
  if (!URL.canParse(address)) return false
  const { host, username, password, searchParams } = new URL(address)
  const isOurs = [location.origin, APP_ORIGIN, RELAY65, LV_BASE102].some(
    (own) => URL.canParse(own) && new URL(own).host === host,
  )
  const isSecret = (name: string) => /^(?:code|otp)$/i.test(name) || secretName129(name)
  if (isOurs || username || password || Array.from(searchParams.keys()).some(isSecret)) return false
  if (tellsDeed(address)) return false
  // A model can have a message written in the user's name, too.
  const isTyped = message.role === 'user' && (message.origin107 ?? 'user') === 'user'
  const isOwn = isTyped && isOfWriter && !chatOf(message)?.imported129
  // Whoever has sent the chat says what was read for it, and would learn from a page of theirs that it was opened.
  if (!isOwn && !loadsByItself(address, message.brought ? {} : message)) return false
  return gateFetch20(address).decision === 'SAFE'
}
