import { readDeviceText, removeDevice, writeDeviceText } from '#core/device-store'
import { hasMore, joinChat } from '#core/join-chat'
import { late } from '#core/late'
import { count, isRecord } from '#core/readers'
import type { Chat } from '#core/records'
import { session, state } from '#core/state'
import { savingHeld, stored } from '#core/storage'
import { readChats, readFactSources } from '#core/stored-forms'
import { isPaired150, syncKey150 } from '#core/sync-key'
import { wholeChat } from '#core/whole-chats'
import { listCopy } from '#relay/history'
import { state as fleet } from '#relay/nodes'
import { recordOf } from '#rules/record'

/** What the copy holds of each chat, by the chat's id. */
export type Envelopes = Record<string, unknown>

export const decided = 'vexora_pull76'

/**
 * Offers the chats of the backup, in each tab until the user has answered in one of them. A node that can't be read says
 * nothing of what there is.
 */
export async function pullHistory76(): Promise<void> {
  if (readDeviceText(decided) === 'done' || !fleet.cfg.historySync || isHeld()) return
  const key = syncKey150()
  let isEmpty = false
  for (const base of fleet.live) {
    const copy = await listCopy(base, key)
    if (isHeld() || syncKey150() !== key) return
    if (!copy) continue
    const chats = Object.entries(copy).filter(([id]) => !id.startsWith('__'))
    isEmpty ||= chats.length === 0
    if (chats.length === 0) continue
    for (const [id] of chats) await wholeChat(id)
    const missing = chats.filter(([id, envelope]) => isLonger(id, envelope))
    if (missing.length > 0) late.offerRestore76?.(Object.fromEntries(missing))
    else endOffer()
    return
  }
  // The other device of a new pair may still be filling their common copy.
  if (isEmpty && !isPaired150()) endOffer()
}

/** The user has answered, or there is nothing to ask. */
export function endOffer(): void {
  writeDeviceText(decided, 'done')
}

/** The chats of another key are offered anew. */
export function offerAgain(): void {
  removeDevice(decided)
}

/** Adds chats, and to those that are here what they lack. */
export async function restoreChats76(offered: Envelopes): Promise<void> {
  let restored = 0
  // What was known of the user last counts.
  const latestFirst = Object.entries(offered).sort(([, one], [, other]) => timeOf(other) - timeOf(one))
  for (const [id, envelope] of latestFirst) {
    await wholeChat(id)
    const chat = chatIn(id, envelope)
    if (!isRecord(envelope) || !chat) continue
    if (!isHere(id)) state.chats[id] = chat
    else if (!joinChat(state.chats[id]!, chat)) continue
    restored += 1
    restoreFacts(envelope)
  }
  if (restored === 0) return
  // Without room for them they are gone after a reload, and are then offered once more.
  const isSaved = stored()
  late.renderChatList?.()
  late.renderMessages?.()
  if (!(await isSaved)) offerAgain()
}

const timeOf = (envelope: unknown) => count(recordOf(envelope).updatedAt) ?? 0

function restoreFacts({ facts, factMeta72 }: Envelopes): void {
  if (Array.isArray(facts) && state.facts.length === 0) {
    state.facts = facts.filter((fact): fact is string => typeof fact === 'string')
  }
  if (isRecord(factMeta72) && Object.keys(state.factMeta72).length === 0) state.factMeta72 = readFactSources(factMeta72)
}

function isLonger(id: string, envelope: unknown): boolean {
  if (!isHere(id)) return true
  const chat = chatIn(id, envelope)
  return chat !== undefined && hasMore(state.chats[id]!, chat)
}

function chatIn(id: string, envelope: unknown): Chat | undefined {
  return isRecord(envelope) ? readChats({ [id]: envelope.chat })?.[id] : undefined
}

function isHere(id: string): boolean {
  return Object.hasOwn(state.chats, id) && state.chats[id]!.messages.length > 0
}

/** While the saved chats can't be read, nothing may take their place. */
function isHeld(): boolean {
  return session.resetting76 || savingHeld() !== null
}
