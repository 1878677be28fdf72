import { holdDeviceValues, isReset, markReset, putBackDeviceValues, seeMark } from '#core/cleared'
import { STORAGE } from '#core/config'
import { keepCopy } from '#core/copies'
import { readDeviceText, removeDevice, writeDeviceText } from '#core/device-store'
import { guard } from '#core/guard'
import { newId } from '#core/ids'
import { late } from '#core/late'
import { dropLatest, keepLatest, latestBeyond, noteLatest } from '#core/latest'
import { isRecord } from '#core/readers'
import { fieldNames, fields, put, session, state } from '#core/state'
import { storedText } from '#core/stored-text'
import { takeOver } from '#core/take-over'
import { type BlobRecord, classifyBlob, FORMAT_VERSION, migrateBlob, type StoredRead, triStateRead } from '#rules/blob'
import { recordOf } from '#rules/record'

/** Why nothing is saved: the stored state must not be overwritten before the user has chosen what to do. */
export type Hold = 'unreadable' | 'newer' | 'copying'

/** How full the store is, in characters of all that the site may keep there. */
const room = 5_200_000
const nearlyFull = 0.8
/** In milliseconds: a page that is still there then has not been loaded anew. */
const untilLoaded = 3000

let hold: Hold | null = null
let askedToPersist = false
let hasLeft = false
/** What this tab last read or wrote: anything else in the store is another tab's. */
let known: string | null = null
/** The last written text up to its time, so that a save without a change costs no write. */
let knownBody = ''
let lastWriteHeld = true

/** Names this page among the tabs that write. */
const tab = newId('tab')
/** How many writes of each tab what is held here includes: a text may have been built on an older one. */
let included: Record<string, number> = {}
/** This tab's latest texts by their number: what another tab has built upon. */
const written = new Map<number, string>()
const mostWritten = 5
const mostTabs = 100

export const MIGRATION_COPY = 'vexora_v6.bak'

/** Writes the whole state. True when the text is stored, which is so when it returns. */
export function save(): boolean {
  if (session.resetting76 || hasLeft) return false
  if (window.__vexoraBuildRunner20) return saveRunner(window.__vexoraBuildRunner20.jobId)
  if (!followOtherTabs()) return false
  const saved = guard('Saving', write, false)
  lastWriteHeld = saved
  if (saved) {
    keepLatest(state.chats, tab, included[tab] ?? 0)
    late.updateMemInfo?.()
    late.hideStorageFull54?.()
    warnBeforeFull()
    askToPersist()
  } else {
    late.showStorageFull54?.()
    moveCopyAway()
  }
  late.scheduleSync76?.()
  return saved
}

/**
 * A page that is left saves once more, and then nothing: its requests break off, which looks like failures, and the next
 * page is to take them up.
 */
export function saveOnLeaving(): void {
  window.addEventListener('pagehide', () => {
    save()
    hasLeft = true
  })
  // The browser may bring the page back as it was.
  window.addEventListener('pageshow', () => {
    hasLeft = false
  })
}

/** Fills the state from the store. A text that it can't use stays untouched, and `save` is held. */
export function load(): void {
  const stored = readStored()
  known = null
  seeMark()
  holdDeviceValues()
  if (stored.state === 'unavailable') return void holdSaving('unreadable')
  if (stored.state === 'present') {
    const blob = readBlob(stored.value)
    if (!blob) return
    known = stored.value
    // The counts of tabs that are long gone would pile up.
    included = Object.fromEntries(Object.entries(writesIn(blob)).slice(-mostTabs))
    written.set(0, stored.value)
    hydrate(blob)
  }
  takeLatest()
}

/** What the browser had not written to the disk when it was killed. */
function takeLatest(): void {
  const chats = latestBeyond(included)
  if (Object.keys(chats).length > 0) {
    takeOver({}, { chats })
    setTimeout(save)
  }
  noteLatest(Object.keys(chats).length > 0 ? {} : state.chats)
}

export function savingHeld(): Hold | null {
  return hold
}

/** False while the store refuses: what has come since then is gone when the page closes. */
export function isStored(): boolean {
  return lastWriteHeld
}

/** Looks for what another tab has written since, and takes it over. False when this tab must write nothing. */
export function followOtherTabs(): boolean {
  const { state: found, value: text } = readStored()
  if (hold || found === 'unavailable') return false
  if (text === known) return true
  if (text === null) {
    if (!isReset()) return putBack()
    session.resetting76 = true
    page.reload()
    return false
  }
  const theirs = readBlob(text)
  if (!theirs) return false
  takeText(theirs)
  known = text
  return savingHeld() === null
}

/** The browser has cleared the store under this page: the next save writes everything again. */
function putBack(): true {
  known = null
  knownBody = ''
  putBackDeviceValues()
  setTimeout(save)
  return true
}

/**
 * The browser shows a tab the others' writes late, so another tab's text may lack what this one has written since.
 * That is no deletion: the two are compared with the last text that both had, and the next write holds what both say.
 */
function takeText(theirs: BlobRecord): void {
  const writes = writesIn(theirs)
  const isBehind = theirs.writes !== undefined && isNewer(included, writes)
  const common = isBehind ? (written.get(writes[tab] ?? 0) ?? null) : known
  const changed = takeOver(parse(common) ?? {}, theirs)
  for (const [name, count] of Object.entries(writes)) included[name] = Math.max(count, included[name] ?? 0)
  knownBody = ''
  if (isBehind) setTimeout(save)
  if (changed.size === 0) return
  for (const repaint of repaints) guard('Repainting after another tab’s change', () => repaint(changed), undefined)
  late.scheduleSync76?.()
}

/** Whether one includes a write that the other lacks. */
function isNewer(one: Record<string, number>, other: Record<string, number>): boolean {
  return Object.entries(one).some(([name, count]) => count > (other[name] ?? 0))
}

function writesIn({ writes }: BlobRecord): Record<string, number> {
  return Object.fromEntries(
    Object.entries(recordOf(writes)).filter((entry): entry is [string, number] => Number.isFinite(entry[1])),
  )
}

/** By the ids of the chats and the names of the fields that another tab has changed. */
type Repaint = (changed: ReadonlySet<string>) => void

/** Rooms that show saved records paint them anew when another tab has changed them. */
export function whenTakenOver(repaint: Repaint): void {
  repaints.push(repaint)
}

const repaints: Repaint[] = []

/** The window that other tabs tell of their writes; many small ones are taken over at once. */
export function watchOtherTabs(): void {
  let wait: ReturnType<typeof setTimeout> | undefined
  const arrived = new Set<string>()
  window.addEventListener('storage', (event) => {
    if (event.key !== null && event.key !== STORAGE) return
    if (event.newValue) arrived.add(event.newValue)
    clearTimeout(wait)
    wait = setTimeout(() => {
      if (session.resetting76) return
      if (hold) return reloadWhenSettled()
      for (const text of arrived) takeOverwritten(text)
      arrived.clear()
      followOtherTabs()
    }, 200)
  })
}

/** Of a text that has been written over since, the event holds the only copy. */
function takeOverwritten(text: string): void {
  if (text === known || text === readStored().value) return
  const theirs = parse(text)
  if (theirs?.formatVersion === FORMAT_VERSION && isNewer(writesIn(theirs), included)) takeText(theirs)
}

/** The user has chosen in another tab: what this one still offers would undo that. */
function reloadWhenSettled(): void {
  const { value: text } = readStored()
  if (hold !== 'copying' && (text === null || ['current', 'migration-required'].includes(classifyBlob(text).state))) {
    page.reload()
  }
}

/** The user has chosen to begin anew: the backup is offered again after the reload, not deleted. */
export function startAfresh(): void {
  session.resetting76 = true
  markReset()
  dropLatest()
  for (const key of [STORAGE, 'vexora_sync76', 'vexora_pull76'] as const) removeDevice(key)
  page.reload()
}

/** Puts another text in the place of the saved state. Nothing is saved over it until the page has loaded it. */
export function replaceStored(text: string): boolean {
  if (!writeDeviceText(STORAGE, text)) return false
  dropLatest()
  session.resetting76 = true
  setTimeout(() => {
    session.resetting76 = false
  }, untilLoaded)
  return true
}

/** Replaced in tests, where there is no page to load. */
export const page: { reload(): void } = { reload: () => location.reload() }

function write(): boolean {
  const body = storedText().slice(0, -1)
  if (known !== null && body === knownBody) return true
  const number = (included[tab] ?? 0) + 1
  const writes = { ...included, [tab]: number }
  const text = `${body},"writes":${JSON.stringify(writes)},"t":${Date.now()}}`
  localStorage.setItem(STORAGE, text)
  included = writes
  written.set(number, text).delete(number - mostWritten)
  known = text
  knownBody = body
  holdDeviceValues()
  return true
}

function saveRunner(jobId: string): boolean {
  const payload = late.runnerPayload?.()
  return payload
    ? writeDeviceText(`vexora-build-runner-v20:${encodeURIComponent(jobId)}`, JSON.stringify(payload))
    : false
}

function readBlob(text: string): BlobRecord | null {
  const blob = parse(text)
  const { state: condition, version } = classifyBlob(blob)
  const migrated = migrateBlob(blob, steps)
  if (migrated.ok) {
    if (condition !== 'current') keepMigrationCopy(text)
    splitFormerChoice(migrated.value)
    return migrated.value
  }
  return holdSaving(version !== null && version > FORMAT_VERSION ? 'newer' : 'unreadable')
}

/** The versions up to this one differ in nothing but their number. */
const steps = [1, 2, 3].map((from) => ({ from, migrate: (blob: BlobRecord) => blob }))

/** There is always a way back: where the key-value store has no room for the copy, nothing is saved until it lies elsewhere. */
function keepMigrationCopy(text: string): void {
  if (writeDeviceText(MIGRATION_COPY, text)) return
  hold = 'copying'
  void guard(
    'Keeping a copy of the former state',
    () => keepCopy('before-migration', text).then(() => true),
    false,
  ).then((kept) => {
    if (!kept) return late.showStorageFull54?.()
    hold = null
    save()
  })
}

/** It may take half of the room that the chats need now. */
function moveCopyAway(): void {
  const copy = readDeviceText(MIGRATION_COPY)
  if (!copy) return
  const move = async () => {
    await keepCopy('before-migration', copy)
    removeDevice(MIGRATION_COPY)
    save()
  }
  void guard('Moving the copy of the former state', move, undefined)
}

function hydrate(blob: BlobRecord): void {
  for (const name of fieldNames) {
    const value = blob[fields[name].stored ?? name]
    if (value === undefined) continue
    const read = fields[name].read(value)
    if (read !== undefined) put(state, name, read)
  }
  if (state.currentChatId !== null && !Object.hasOwn(state.chats, state.currentChatId)) state.currentChatId = null
  late.applyLoaded?.(state.agentStatus)
  late.resetLiveState?.()
  late.startStaleTimer?.()
  late.genHistoryBoot138?.()
}

/** Prompts and choice of the studio once stood in one field. */
function splitFormerChoice(blob: BlobRecord): void {
  if (!isRecord(blob.gen133)) return
  const { imagePrompt, videoPrompt, imageModel, videoModel, surface, batch } = blob.gen133
  blob.genPrompt139 ??= { imagePrompt, videoPrompt }
  blob.genActive139 ??= { imageModel, videoModel, surface, batch }
}

function holdSaving(reason: Hold): null {
  hold = reason
  late.showSavingHeld?.(reason)
  return null
}

function warnBeforeFull(): void {
  const copy = readDeviceText(MIGRATION_COPY)?.length ?? 0
  if ((known?.length ?? 0) + copy > room * nearlyFull) late.showStorageNearlyFull?.()
}

/** Without this the browser may clear the chats when the disk runs low. */
function askToPersist(): void {
  if (askedToPersist || !Object.values(state.chats).some((chat) => !chat.ephemeral && chat.messages.length > 0)) return
  askedToPersist = true
  void guard('Asking for lasting storage', async () => void (await navigator.storage?.persist?.()), undefined)
}

function readStored(): StoredRead<string> {
  return triStateRead((key) => localStorage.getItem(key), STORAGE)
}

function parse(text: string | null): BlobRecord | null {
  try {
    return JSON.parse(text ?? 'null')
  } catch {
    return null
  }
}

declare global {
  interface Window {
    /** Set in a tab that was opened to build one app by itself. */
    __vexoraBuildRunner20?: { chatId: string; jobId: string; baseMessageCount: number }
  }
}
