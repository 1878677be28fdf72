import { noteTakenPlans } from '#core/backup'
import { guard } from '#core/guard'
import { hasMore, joinChat } from '#core/join-chat'
import { late } from '#core/late'
import { hasMorePlans, isPlans, sharedPlace, takePlans } from '#core/notes-and-goals-in-step'
import { count, isRecord } from '#core/readers'
import type { Chat } from '#core/records'
import { endOffer, isAnswered, isWanted, noteAsked } from '#core/restore-answer'
import { openChat, session, state } from '#core/state'
import { savingHeld, stored } from '#core/storage'
import { readChats, readFactSources } from '#core/stored-forms'
import { isPaired150, syncKey150 } from '#core/sync-key'
import { wholeChat } from '#core/whole-chats'
import { findLostBrowser, takeLostBrowser } from '#relay/lost-browser'
import { state as fleet } from '#relay/nodes'
import { listCopy } from '#relay/server-copy'
import { recordOf } from '#rules/record'

/** What the copy holds, by its id there: chats, and what was planned and written down beside them. */
export type Envelopes = Record<string, unknown>

/**
 * Offers the chats of the backup, in each tab until the user has answered in one of them. A node that can't be read says
 * nothing of what there is.
 */
export async function pullHistory76(): Promise<void> {
  if (isAnswered() || !fleet.cfg.historySync || isHeld()) return
  // Pairing them was the yes.
  if (isPaired150()) return endOffer()
  const key = syncKey150()
  const isOver = () => isHeld() || syncKey150() !== key
  const copy = await firstCopy(key)
  if (!copy || isOver()) return
  const chats = Object.entries(copy).filter(([id]) => !id.startsWith('__'))
  for (const [id] of chats) await wholeChat(id)
  // What was removed a moment ago is noted as soon as that is stored.
  await stored()
  const missing = chats.filter(([id, envelope]) => isLonger(id, envelope))
  const plans = Object.entries(copy).filter(([id]) => isPlans(id))
  if (missing.length > 0 || plans.some(([, one]) => hasMorePlans(one)))
    return offer((isWanted) => late.offerRestore76?.(Object.fromEntries([...missing, ...plans]), isWanted))
  // The page may have been closed right after the user had said yes.
  noteTakenPlans(plans.map(([id]) => id))
  const lost = await findLostBrowser()
  if (!lost || isOver()) return
  if (lost.chats > 0) offer(() => late.offerLostBrowser?.(lost))
  else endOffer()
}

/** Of the first node that holds any chats. Null when none could be read. */
async function firstCopy(key: string): Promise<Record<string, unknown> | null> {
  let found = null
  for (const base of fleet.live) {
    const copy = await listCopy(base, key)
    if (copy && Object.keys(copy).some((id) => !id.startsWith('__'))) return copy
    found ??= copy
  }
  return found
}

function offer(show: (isWanted: boolean) => void): void {
  const isAskedFor = isWanted()
  noteAsked()
  show(isAskedFor)
}

/** For a page that can't read its own chats. */
export async function countBackedUp(): Promise<number> {
  const copy = (await firstCopy(syncKey150())) ?? {}
  return Object.keys(copy).filter((id) => !id.startsWith('__')).length
}

/**
 * Adds chats, and to those that are here what they lack. False when they could not be saved: they are gone after a reload,
 * and then offered once more, since the question is still unanswered.
 */
export async function restoreChats76(offered: Envelopes): Promise<boolean> {
  let isNew = false
  const hasFacts = Object.entries(offered).some(([id, copy]) => isPlans(id) && recordOf(copy).facts)
  // What was known of the user last counts.
  const latestFirst = Object.entries(offered).sort(([, one], [, other]) => timeOf(other) - timeOf(one))
  for (const [id, envelope] of latestFirst) {
    if (isPlans(id)) {
      isNew = takePlans(envelope) || isNew
      continue
    }
    await wholeChat(id)
    const chat = chatIn(id, envelope)
    if (!isRecord(envelope) || !chat) continue
    // What a paired device is still at work on stays its own, and all else waits for the user.
    const settle = () => (isPaired150() ? late.settleCopy?.(chat) : late.settleRestored?.(chat, true))
    const theirs = isHere(id) ? chat : ((await settle()) ?? chat)
    if (!isHere(id)) state.chats[id] = theirs
    else if (!joinChat(state.chats[id]!, theirs)) continue
    isNew = true
    // Those beside an old chat may have been forgotten since.
    if (!hasFacts) restoreFacts(envelope)
  }
  if (!isNew) return true
  void guard('Listing builds', async () => late.fillShelf?.(), undefined)
  const isSaved = await stored()
  // Those of a paired device are its own.
  if (isSaved && !isPaired150()) noteTakenPlans(Object.keys(offered).filter(isPlans))
  return isSaved
}

/**
 * What the server kept for a browser of this machine that has lost its data goes on here, with all that is still to come.
 * Null when it could not be had. Its pairing code is known to nobody but its other devices.
 */
export async function restoreLostBrowser(): Promise<{ wasPaired: boolean } | null> {
  const services = await takeLostBrowser()
  const copy = services && (await firstCopy(syncKey150()))
  if (!copy) return null
  void guard('Taking up connected services', async () => late.servicesCameBack?.(services), undefined)
  const kept = Object.entries(copy).filter(([id]) => isPlans(id) || !id.startsWith('__'))
  if (!(await restoreChats76(Object.fromEntries(kept)))) return null
  void late.schedulerPoll20?.(openChat())
  return { wasPaired: Object.hasOwn(copy, sharedPlace) }
}

const timeOf = (envelope: unknown) => count(recordOf(envelope).updatedAt) ?? 0

function restoreFacts({ facts, factMeta72 }: Envelopes): void {
  if (Array.isArray(facts) && state.facts.length === 0) {
    state.facts = facts.filter((fact): fact is string => typeof fact === 'string')
  }
  if (isRecord(factMeta72) && Object.keys(state.factMeta72).length === 0) state.factMeta72 = readFactSources(factMeta72)
}

function isLonger(id: string, envelope: unknown): boolean {
  const chat = chatIn(id, envelope)
  // In one that was only begun there is nothing to bring back.
  if (!chat || chat.messages.length === 0) return false
  return !isHere(id) || hasMore(state.chats[id]!, chat)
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
