import { isSame } from '#core/copy-and-compare'
import { readDevice, readDeviceText, writeDevice, writeDeviceText } from '#core/device-store'
import { findGone, goneChats, lastIn, tellGone } from '#core/gone-chats'
import { guard } from '#core/guard'
import { choicesIn, hasMore, isSameTalk, joinChat, startOfWork } from '#core/join-chat'
import { late } from '#core/late'
import { writeLasting } from '#core/late-writes'
import { isMainTab } from '#core/main-tab'
import { nextQuietTurn, nextTurn } from '#core/next-turn'
import {
  followPlans,
  hasPlans,
  isPlans,
  newPlace,
  type Prints,
  plansToCopy,
  printsOf,
  revisionOfPlans,
  sharedPlace,
  thingsHere,
  thingsIn,
} from '#core/notes-and-goals-in-step'
import { count, isRecord, text } from '#core/readers'
import type { Chat } from '#core/records'
import { decided, isInStep, waitsForYes } from '#core/restore-answer'
import { readState } from '#core/seen-replies'
import { changeSharedBlob, sharedBase150, sharedBlobGet150 } from '#core/shared-blobs'
import { openChat, session, state } from '#core/state'
import { revisionOf } from '#core/state-as-records'
import { followOtherTabs, isStored, save, savingHeld } from '#core/storage'
import { readChats } from '#core/stored-forms'
import { stringify } from '#core/stored-text'
import { deviceId150, isPaired150, syncKey150 } from '#core/sync-key'
import { isTemporary } from '#core/temporary'
import { chatToRead, wholeChat } from '#core/whole-chats'
import { state as fleet } from '#relay/nodes'
import { type Blob, deleteBlob, isLeftKey, listCopy, newsOfCopy, readBlob, storeBlob } from '#relay/server-copy'
import { Print } from '#rules/hash'
import { recordOf } from '#rules/record'
import { pruneCleared150 } from '#rules/records/devices'

/** What the copy holds as far as this device knows, so that only changes travel and deletions follow. */
export interface SyncState {
  /** Each chat that was stored there, with the print of what was stored. */
  pushed: Record<string, string>
  /** When every chat was last stored again, in case the node has lost one. */
  fullSnapshot170: number
  /** The open chat that readers of the copy were last told of. */
  metaChat170: string
  /** When the last pass over all chats began. */
  passedAt: number
  /** The last message of each chat as it was stored there. */
  ends: Record<string, string>
  /** The name of each chat, and what else is decided about it, as this device and those paired with it last agreed. */
  agreed: Record<string, string>
  /** How far this device has followed what those that are paired with it have stored. */
  seen: number
  /** What was planned and written down as it lay there when this device last looked. */
  plans: Prints
}

/** One pass over all chats. */
interface Push {
  key: string
  known: SyncState
  /** Everything is stored again, changed or not. */
  isWhole: boolean
  /** Nodes that gave no answer in this pass. */
  silent: Set<string>
  /** Some chat could not be brought there. */
  isCut?: true
  /** All that the copy held, where that has been looked up. */
  there?: Record<string, unknown>
  /** A paired device has planned or written down something. Unknown while nobody has answered. */
  hasNewPlans?: boolean
}

const bookkeeping = 'vexora_sync76'
const quietMs = 5000
const snapshotMs = 3_600_000
/** A longer text is hashed in pieces, with a turn of the page between them. */
const pieceLength = 250_000

/** The chats that this page has stored itself, by key and id: without a paired device nobody else changes them there. */
const own = new Set<string>()

/** The revision in which each chat lies there, by key and id. */
const upToDate = new Map<string, number>()
const keepMs = 1000
let keptAt = 0

let timer: ReturnType<typeof setTimeout> | undefined
let running: Promise<void> | null = null
let next: Promise<void> | null = null

/** Follows each save. Of many at once the last one counts. A node that has just failed may be back by then. */
export function scheduleSync76(): void {
  if (!fleet.cfg.historySync) return
  clearTimeout(timer)
  timer = setTimeout(() => void syncPush76(), quietMs)
}

/** Brings the copy up to date. Of passes that are asked for while one runs, one more follows. */
export function syncPush76(): Promise<void> {
  if (running !== null) {
    next ??= running.then(() => {
      next = null
      return syncPush76()
    })
    return next
  }
  running = guard('Backing up the chats', push, undefined).finally(() => {
    running = null
  })
  return running
}

export function syncState76(): Partial<SyncState> {
  return readDevice(bookkeeping, (value) => (isRecord(value) ? readKnown(value) : {}))
}

/** The chats lie under another key from now on, where none of them has been stored yet. */
export function backUpAnew(): void {
  const { pushed = {}, fullSnapshot170 = 0 } = syncState76()
  const unknown = Object.fromEntries(Object.keys(pushed).map((id) => [id, '']))
  writeDevice(bookkeeping, { pushed: unknown, fullSnapshot170, metaChat170: '' })
  scheduleSync76()
}

/**
 * After a reset. What is missing here from now on was not deleted on the paired devices: so the last messages aren't known
 * any more, without which no chat goes from there, and nothing else is compared until the user wants it back.
 */
export function leaveOthersAlone(pushed: Record<string, string>): void {
  if (!isPaired150()) return
  writeLasting(bookkeeping, JSON.stringify({ pushed }))
  writeLasting(decided, 'refused')
}

async function push(): Promise<void> {
  // What another tab has just added would otherwise look deleted.
  if (isMainTab() && mayPush() && (await followOtherTabs())) await pushChats()
  await pushReadState()
}

/** While the saved chats can't be read, or are being reset or replaced, their absence here means nothing. */
function mayPush(): boolean {
  return sharedBase150() !== '' && !session.resetting76 && !savingHeld() && !isLeftKey(syncKey150())
}

async function pushChats(): Promise<void> {
  const known = { ...readKnown({}), ...syncState76() }
  const startedAt = Date.now()
  // By a clock that was ahead for a moment, nothing would have changed since.
  const isWhole = startedAt - known.fullSnapshot170 > snapshotMs || startedAt < known.passedAt
  const push: Push = { key: syncKey150(), known, isWhole, silent: new Set() }
  await deleteRemoved(push)
  if (isPaired150()) await takeNews(push)
  const due = Object.keys(state.chats).filter((id) => mayBeDue(push, id))
  for (const id of due) {
    await nextQuietTurn()
    if (!isWanted(push)) return
    await pushChat(push, id)
  }
  await pushPlans(push)
  await tellOpenChat(push)
  if (push.isWhole) known.fullSnapshot170 = Date.now()
  if (!push.isCut && due.length > 0) known.passedAt = startedAt
  keep(push)
}

/** The key changes when the user pairs this device, and with it the place of the copy. */
function isWanted({ key }: Push): boolean {
  return !session.resetting76 && !savingHeld() && syncKey150() === key && !isLeftKey(key)
}

function keep(push: Push): void {
  keptAt = Date.now()
  const text = JSON.stringify(push.known)
  // Paired devices look all day, and mostly there is nothing new.
  if (isWanted(push) && text !== readDeviceText(bookkeeping)) writeDeviceText(bookkeeping, text)
}

async function deleteRemoved(push: Push): Promise<void> {
  const { pushed } = push.known
  for (const id of Object.keys(pushed)) {
    if (Object.hasOwn(state.chats, id) || isPlans(id)) continue
    if (!isWanted(push) || fleet.live.length === 0) return
    if (isPaired150() && !(await tellGone(id, push.known.ends[id] ?? ''))) continue
    if (!(await deleteThere(push, id)) || Object.hasOwn(state.chats, id)) continue
    delete pushed[id]
    delete push.known.ends[id]
    delete push.known.agreed[id]
    keep(push)
  }
}

/** From every node, since each may have been the first one once. Until all have confirmed it, it is tried again. */
async function deleteThere({ key }: Push, id: string): Promise<boolean> {
  const deleted = await Promise.all(fleet.live.map((base) => deleteBlob(base, key, id)))
  return deleted.length > 0 && deleted.every(Boolean)
}

/** What the paired devices have said, changed and deleted meanwhile. */
async function takeNews(push: Push): Promise<void> {
  const { key, known, isWhole } = push
  if (!isInStep()) return takeDeletions(push, await sharedBlobGet150(goneChats))
  const since = isWhole ? 0 : known.seen
  const asked = { since, seen: known.seen, device: since ? deviceId150() : '' }
  const news = await fromFirst(push, (base) => newsOfCopy(base, key, asked))
  if (!news || !isWanted(push)) return
  if (news.isBehind) {
    // What it lacks was not deleted: each side brings what it has.
    Object.assign(known, { plans: {}, seen: 0 })
    push.isWhole = true
    if (!isWhole) return takeNews(push)
  }
  if (isWhole) push.there = news.chats
  await takeDeletions(push, news.chats[goneChats])
  push.hasNewPlans = Object.hasOwn(news.chats, sharedPlace)
  const chats = Object.entries(news.chats).filter(([id]) => !id.startsWith('__'))
  let isAll = true
  const onceStored: (() => void)[] = []
  for (const [id, blob] of chats) {
    // All that both hold is compared below.
    if (isWhole && Object.hasOwn(state.chats, id)) continue
    await nextQuietTurn()
    if (!isWanted(push)) return
    isAll = (await takeChat(push, id, blob, onceStored)) && isAll
  }
  // After a reload, what found no room here would look deleted, and go from the other devices too.
  if (!(await isAllStored())) return
  for (const note of onceStored) note()
  if (isAll) known.seen = news.last
}

const isAllStored = async () => (await followOtherTabs()) && isStored()

/** False when the rest is still to come. */
async function takeChat(push: Push, id: string, blob: unknown, onceStored: (() => void)[]): Promise<boolean> {
  const { pushed, ends, agreed } = push.known
  const theirs = readChats({ [id]: recordOf(blob).chat })?.[id]
  const isHere = Object.hasOwn(state.chats, id)
  // It has just been deleted here, and the others are still to hear of it.
  if (!theirs || (!isHere && Object.hasOwn(pushed, id))) return true
  const choices = choicesIn(theirs)
  onceStored.push(() => void Object.assign(agreed, { [id]: choices }))
  const former = isHere ? await chatToRead(id) : undefined
  if (former && isSameTalk(former, theirs)) return true
  const work = startOfWork(theirs)
  const isAll = work === Number.POSITIVE_INFINITY
  if (work === 0 && !isHere) return false
  const there = { ...theirs, messages: [...theirs.messages] }
  const settled = (await late.settleCopy?.(theirs)) ?? theirs
  settled.messages.splice(work)
  const mine = isHere ? await wholeChat(id) : undefined
  if (!isWanted(push) || isHere !== Object.hasOwn(state.chats, id)) return false
  if (!mine) state.chats[id] = settled
  else if (!joinChat(mine, settled, false, agreed[id])) return isAll
  const chat = state.chats[id]!
  save(chat)
  if (isAll ? !isSameTalk(chat, theirs) : hasMore(there, chat)) return isAll
  // The copy has it all already. From now on its absence here means that it was deleted.
  const [print, last] = [await printOf(envelope(chat)), lastIn(chat)]
  onceStored.push(() => {
    pushed[id] = print
    ends[id] = last
  })
  return true
}

async function takeDeletions(push: Push, record: unknown): Promise<void> {
  const gone = await findGone(record)
  if (gone.length === 0 || !isWanted(push)) return
  for (const chat of gone) {
    late.releaseChatFiles76?.(chat)
    delete state.chats[chat.id]
    delete push.known.pushed[chat.id]
    delete push.known.agreed[chat.id]
    if (state.currentChatId === chat.id) state.currentChatId = null
  }
  save()
}

/** What hasn't changed since it was stored there needs no second look. */
function mayBeDue({ key, known, isWhole }: Push, id: string): boolean {
  const chat = state.chats[id]!
  const revision = revisionOf(id)
  const isAsStored = revision === 0 ? chat.updated < known.passedAt : upToDate.get(`${key} ${id}`) === revision
  return !isTemporary(chat) && (isWhole || !isAsStored || !known.pushed[id])
}

async function pushChat(push: Push, id: string): Promise<void> {
  const { pushed, ends, agreed } = push.known
  const held = state.chats[id]
  const revision = revisionOf(id)
  if (!held) return
  let chat = await chatToRead(id)
  if (!chat) return
  let json = envelope(chat)
  let print = await printOf(json)
  // Somebody has restored an older backup: the copy keeps what is newer, which comes back here after a yes alone.
  let isApart = false
  const settle = () => void upToDate.set(`${push.key} ${id}`, revision)
  if (pushed[id] === print && !push.isWhole) return settle()
  if (mayDiffer(push, chat)) {
    const there = await readThere(push, id)
    const found = there && there !== 'missing' ? await printOf(JSON.stringify(there)) : ''
    const other = there && there !== 'missing' && found !== print ? there : null
    const isFormer = found === pushed[id]
    const theirs = other && (await chatIn(other, id, isFormer))
    const mine = other ? await wholeChat(id) : held
    if (!there) push.isCut = true
    if (!there || !isWanted(push) || !mine || state.chats[id] !== held) return
    if (other) {
      isApart = Boolean(theirs && !isPaired150() && waitsForYes() && hasMore(mine, theirs))
      const both = isApart ? structuredClone(mine) : mine
      if (theirs && joinChat(both, theirs, isFormer, agreed[id]) && !isApart) save(mine)
      chat = both
      json = envelope(both)
      print = await printOf(json)
    }
  }
  const choices = choicesIn(chat)
  if (!(await store(push, id, json))) {
    push.isCut = true
    return
  }
  // What could not be saved here is gone after a reload. It is then found in the copy, and not taken for deleted.
  if (!isStored()) return
  if (!isApart) own.add(`${push.key} ${id}`)
  pushed[id] = print
  ends[id] = lastIn(chat)
  if (isPaired150()) agreed[id] = choices
  settle()
  // With many chats this list is long.
  if (Date.now() - keptAt > keepMs) keep(push)
}

/**
 * Paired devices share one copy. Of a device by itself it may hold more than the device does: what was said before a
 * crash, or when there was no room.
 */
function mayDiffer({ key, known }: Push, { id, created }: Chat): boolean {
  if (isPaired150()) return true
  const isNew = !Object.hasOwn(known.pushed, id) && created >= performance.timeOrigin
  return !isNew && !own.has(`${key} ${id}`)
}

async function chatIn({ chat: stored }: Blob, id: string, isFormer: boolean): Promise<Chat | undefined> {
  const theirs = readChats({ [id]: stored })?.[id]
  return (theirs && isPaired150() && !isFormer && (await late.settleCopy?.(theirs))) || theirs
}

/** Null when no node can say. */
async function readThere(push: Push, id: string): Promise<Blob | 'missing' | null> {
  const isOne = !push.isWhole && (isPaired150() || Object.hasOwn(push.known.pushed, id))
  if (isOne) return fromFirst(push, (base) => readBlob(base, push.key, id))
  // One request instead of one for each chat.
  push.there ??= (await fromFirst(push, (base) => listCopy(base, push.key))) ?? undefined
  const blob = push.there?.[id]
  return push.there ? (isRecord(blob) ? blob : 'missing') : null
}

async function store(push: Push, id: string, json: string): Promise<boolean> {
  return (await fromFirst(push, (base) => storeBlob(base, push.key, id, json, deviceId150())))?.ok ?? false
}

/** What the first node says that answers. */
async function fromFirst<T>(push: Push, ask: (base: string) => Promise<T | null>): Promise<T | null> {
  for (let base = await baseFor(push); base; base = await baseFor(push)) {
    const answer = await ask(base)
    if (answer !== null) return answer
    push.silent.add(base)
  }
  return null
}

/** A node that has just failed at one thing is asked for its health, and may be back at once. */
async function baseFor({ silent }: Push): Promise<string | undefined> {
  if (fleet.live.every((base) => silent.has(base))) await fleet.probing
  return fleet.live.find((base) => !silent.has(base))
}

const takenPlaces = new Set<string>()

/** What was taken from these places lies in the own one from the next time on, and then they go. */
export function noteTakenPlans(ids: readonly string[]): void {
  // A push that runs now writes what it knew before.
  for (const id of ids) takenPlaces.add(id)
  const { pushed = {}, ...known } = syncState76()
  const taken = Object.fromEntries(ids.map((id) => [id, pushed[id] ?? '']))
  writeDevice(bookkeeping, { ...known, pushed: { ...pushed, ...taken } })
}

/** By key, as they lie there. */
const plansThere = new Map<string, string>()

async function pushPlans(push: Push): Promise<void> {
  const { pushed } = push.known
  for (const id of takenPlaces) pushed[id] ??= ''
  takenPlaces.clear()
  await late.nameBrought?.()
  const revision = revisionOfPlans()
  if (push.isWhole || push.hasNewPlans) plansThere.delete(push.key)
  if (plansThere.get(push.key) === revision) return
  if (isPaired150() && isInStep()) {
    // Without word of what the others have done, what is missing there may as well be lost.
    if (push.hasNewPlans !== undefined) await sharePlans(push, revision)
    return
  }
  const [own, ...taken] = Object.keys(pushed).filter(isPlans)
  const plans = own || hasPlans() ? plansToCopy() : ''
  const print = plans && (await printOf(plans))
  if (plans && (pushed[own ?? ''] !== print || push.isWhole)) {
    const place = own ?? newPlace()
    const blob = `${plans.slice(0, -1)},"updatedAt":${Date.now()}}`
    if (!isWanted(push) || !(await store(push, place, blob)) || !isStored()) return
    pushed[place] = print
  }
  for (const id of taken) if (await deleteThere(push, id)) delete pushed[id]
  plansThere.set(push.key, revision)
}

/** Paired devices have one list of each kind, and each brings its own changes into it. */
async function sharePlans(push: Push, revision: string): Promise<void> {
  const { known } = push
  let own: Prints = {}
  let isNews = false
  const isShared = await changeSharedBlob(sharedPlace, (blob) => {
    if (!isWanted(push)) return null
    isNews = followPlans(blob, known.plans) || isNews
    own = printsOf(thingsHere())
    return isSame(printsOf(thingsIn(blob)), own) ? null : JSON.parse(plansToCopy())
  })
  if (isNews) save()
  // What isn't stored here yet would look deleted after a crash.
  if (!isShared || !isWanted(push) || !(await isAllStored())) return
  known.plans = own
  for (const id of Object.keys(known.pushed).filter(isPlans)) {
    if (await deleteThere(push, id)) delete known.pushed[id]
  }
  plansThere.set(push.key, revision)
}

/** Readers outside the page, such as the browser extension's side panel, open the same chat. */
async function tellOpenChat(push: Push): Promise<void> {
  const chat = openChat()
  const currentChatId = chat && !isTemporary(chat) ? chat.id : null
  const isNews = currentChatId !== null && currentChatId !== push.known.metaChat170
  if (!isNews && !push.isWhole) return
  const marker = JSON.stringify({ v: 170, currentChatId, updatedAt: Date.now() })
  if (await store(push, '__meta170', marker)) push.known.metaChat170 = currentChatId ?? ''
}

/** From any tab, since each knows what was read in it. */
async function pushReadState(): Promise<void> {
  if (!readState.dirty) return
  const seen = { ...readState.cleared }
  const isStored = await changeSharedBlob('__read150', ({ cleared, pending }) => ({
    v: 150,
    cleared: pruneCleared150({ ...recordOf(cleared), ...seen }, Date.now()),
    pending: recordOf(pending),
  }))
  if (!isStored) return
  for (const [id, at] of Object.entries(seen)) if (readState.cleared[id] === at) delete readState.cleared[id]
  readState.dirty = Object.keys(readState.cleared).length > 0
}

/** The facts ride with each chat, so that they survive wherever one is restored. Its members keep their order. */
function envelope(chat: Chat): string {
  const { facts, factMeta72 } = state
  // Where they stand in a chat depends on where it comes from.
  const { messages, eventLog20, ...head } = chat
  const more = JSON.stringify({ facts, factMeta72, updatedAt: snapshotUpdatedAt170(chat) })
  return `{"v":76,"chat":${stringify({ ...head, messages, eventLog20 })},${more.slice(1)}`
}

/** Nodes that run out of room drop the oldest by this time. */
function snapshotUpdatedAt170({ updated, messages, created }: Chat): number {
  return updated || messages.findLast(({ ts }) => count(ts))?.ts || created || Date.now()
}

async function printOf(json: string): Promise<string> {
  const print = new Print()
  for (let start = 0; start < json.length; start += pieceLength) {
    if (start > 0) await nextTurn()
    print.add(json.slice(start, start + pieceLength))
  }
  return print.toString()
}

function readKnown(stored: Record<string, unknown>): SyncState {
  const { pushed, fullSnapshot170, metaChat170, passedAt, ends, agreed, seen, plans } = stored
  return {
    pushed: texts(pushed),
    fullSnapshot170: count(fullSnapshot170) ?? 0,
    metaChat170: text(metaChat170) ?? '',
    passedAt: count(passedAt) ?? 0,
    ends: texts(ends),
    agreed: texts(agreed),
    seen: count(seen) ?? 0,
    plans: texts(plans),
  }
}

function texts(value: unknown): Record<string, string> {
  const entries = Object.entries(recordOf(value))
  return Object.fromEntries(entries.filter((entry): entry is [string, string] => text(entry[1]) !== undefined))
}
