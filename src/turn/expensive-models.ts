/*
 * Keeps a count of answers per model in the chat and switches the chat's pick, where null stands
 * for Auto. When a capped model reaches its limit, the pick is cleared and a banner appears whose
 * dataset carries the chat and model. The banner's buttons, bound by wireCapBanner, send the last
 * message again, open a new chat or just hide it. The binding needs the page to be there, since a
 * missing button is passed over.
 */
import { createChat } from '#chats/chat'
import type { Generation } from '#core/generation'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { repaint } from '#core/shows'
import { openChat, state } from '#core/state'
import { save } from '#core/storage'
import { findId } from '#kit/page'
import { shortModel76 } from '#models/catalogue'
import { unifiedModelLeg76 } from '#models/is-set-up'
import { MODEL_CAP156_N, modelCapped156, modelPickBlocked156 } from '#models/model-facts'
import { isProviderNotice66 } from '#models/provider-notices'
import { lastUserMessage20 } from '#talk/send-label'

/** Counts the replies of the few expensive models. One that has given its share here leaves the chat to Auto. */
export function afterChatTurn156(chat: Chat, { answeredBy }: Generation, reply: string): void {
  // Blank replies and notices of a provider neither use up the share nor move the chat.
  if (!answeredBy?.model || !reply.trim() || isProviderNotice66(reply)) return
  const { model, movedTo } = answeredBy
  const leg = movedTo && unifiedModelLeg76(movedTo)
  // Done before the count, so that at the cap Auto has the last word over the model moved to.
  if (leg && leg !== 'vault87' && !modelPickBlocked156(movedTo, chat).blocked) pick(chat, movedTo)
  if (!modelCapped156(model)) return
  const count = (chat.capCount156?.[model] ?? 0) + 1
  chat.capCount156 = { ...chat.capCount156, [model]: count }
  // At a cap of 10, a count of 9 returns here and 10 goes on. The count is not set back, so if the
  // model is picked again in this chat, its next counted answer leads to Auto once more.
  if (count < MODEL_CAP156_N) return
  pick(chat, null)
  showCapBanner156(chat, model)
}

function pick(chat: Chat, model: string | null): void {
  chat.model76 = model
  repaint()
}

export function showCapBanner156(chat: Chat | null, model: string): void {
  const banner = findId('capBanner156')
  const text = findId('capBannerText156')
  if (!banner || !text) return
  const name = shortModel76(model)
  text.textContent = `${name} is limited to ${MODEL_CAP156_N} messages per chat: it costs many times more to run than the rest, and this page is free. Auto took over from here. Start a new chat to use ${name} again.`
  Object.assign(banner.dataset, { chat156: chat?.id ?? '', model156: model })
  banner.classList.remove('hidden')
}

export function hideCapBanner156(): void {
  findId('capBanner156')?.classList.add('hidden')
}

export function wireCapBanner(): void {
  const buttons = { capBannerTry156: tryWithAuto, capBannerNew156: startAnew, capBannerDismiss156: hideCapBanner156 }
  for (const [id, act] of Object.entries(buttons)) findId(id)?.addEventListener('click', act)
}

function tryWithAuto(): void {
  hideCapBanner156()
  // The chat that the banner was shown for comes first, since another may be open by now. An empty
  // or unknown id leads to the open chat.
  const chat = state.chats[findId('capBanner156')?.dataset.chat156 ?? ''] ?? openChat()
  const message = chat && lastUserMessage20(chat)
  if (!chat || !message) return
  // Has to happen before the message is sent again, or the chat would still hold its old pick.
  if (chat.model76) {
    pick(chat, null)
    save()
  }
  late.retrySend20?.(message)
}

function startAnew(): void {
  hideCapBanner156()
  createChat()
  repaint()
}
