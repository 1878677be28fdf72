import { STORAGE } from '#core/config'
import { isSame } from '#core/copy-and-compare'
import { readDevice, removeDevice, writeDevice, writeDeviceText } from '#core/device-store'
import { type Change, changes, seekChange } from '#core/find-changes'
import { fieldStoredAs, takeHead, takeIn, takeValue } from '#core/from-other-tabs'
import { guard } from '#core/guard'
import { newId } from '#core/ids'
import { joinChat } from '#core/join-chat'
import { late } from '#core/late'
import { putBackWrites } from '#core/late-writes'
import { nextTurn } from '#core/next-turn'
import { followDeviceValues, holdDeviceValues, putBackDeviceValues } from '#core/outlive-clearing'
import {
  type About,
  addLate,
  emptyStore,
  exchange,
  inTurn,
  isOpen,
  newAbout,
  openStore,
  readAbout,
  readStore,
  replaceStore,
  whenChanged,
  writeNow,
} from '#core/record-store'
import type { Chat } from '#core/records'
import { wantRestored } from '#core/restore-answer'
import { isAnyTurnRunning, runningGenerations } from '#core/running'
import { repaint, repaintChat } from '#core/shows'
import { fields, firstState, session, state } from '#core/state'
import { forgetKept, isLookedAt, lookAtAll, lookCloselyAt, type Row } from '#core/state-as-records'
import { readChats } from '#core/stored-forms'
import { storedText } from '#core/stored-text'
import { isOfTemporary, isTemporary } from '#core/temporary'
import { fill, followText, loadText, MIGRATION_COPY, moved, readBlob, readStored, saveText } from '#core/text-state'
import { whenBack } from '#core/user-is-back'
import { allChats, readFirst, readOn, readWhole, wholeChat } from '#core/whole-chats'
import { allIsHeard, noteWriters } from '#core/whose-words'
import { beginAnew, holdSaving, page, savingHeld, tellTakenOver } from '#core/why-not-saved'
import { recordOf } from '#rules/record'
import { FORMAT_VERSION } from '#rules/records/stored-state-format'

export { MIGRATION_COPY } from '#core/text-state'
export { type Hold, page, savingHeld, whenTakenOver } from '#core/why-not-saved'

/** In milliseconds: a page that is still there then has not been loaded anew. */
const untilLoaded = 3000
/** In milliseconds: how long one look for changes may hold up the page. */
const atOnce = 4
/** By then the store of records has proven itself, and the text that it came from can go. */
const untilProven = 7 * 86_400_000
/** In milliseconds: how long a change that nobody has told of may wait. */
const untilThorough = 30_000
/** In milliseconds: how long a page that is left may hold up the next one. */
const whileLeaving = 20
/** In milliseconds: the page comes first. */
const untilQuiet = 1000

/** The store that the page works with; null where there is only the key-value store. */
let about: About | null = null
/** The last change of the store that is known here. */
let known = 0
let hasLeft = false
let lastWriteHeld = true
let askedToPersist = false
let willLookAround = false

/**
 * Shows what has changed, and stores it, soon and without holding up the caller: `stored` tells when it is done. Whoever
 * knows that one chat alone has changed names it. False when nothing is being saved.
 */
export function save(chat?: Chat): boolean {
  if (chat) repaintChat(chat)
  else repaint()
  return keep(chat)
}

/** Stores what stands on the screen already. */
export function keep(chat?: Chat): boolean {
  if (session.resetting76 || hasLeft || savingHeld()) return false
  noteWriters()
  if (!about) return afterWrite(guard('Saving', saveText, false))
  if (chat) lookCloselyAt([chat])
  else lookAtAll()
  void bringInStep()
  if (!willLookAround) setTimeout(lookAround, untilThorough)
  willLookAround = true
  late.scheduleSync76?.()
  return true
}

/** A change that nobody has told of is found too. */
function lookAround(): void {
  willLookAround = false
  lookCloselyAt(Object.values(state.chats))
  void bringInStep()
}

/** Settles when all that has changed up to now is stored, or all in one chat: true when it is. */
export async function stored(chat?: Chat): Promise<boolean> {
  if (!save(chat)) return false
  if (!about) return true
  if (!chat) lookCloselyAt(Object.values(state.chats))
  return bringInStep()
}

/** Takes up what other tabs have written. False when this one must write nothing. */
export async function followOtherTabs(): Promise<boolean> {
  if (savingHeld() || session.resetting76) return false
  if (about) await bringInStep()
  else if (!followText()) return false
  return savingHeld() === null && !session.resetting76
}

/** False while the store refuses: what has come since then is gone when the page closes. */
export function isStored(): boolean {
  return lastWriteHeld
}

/** The values that the store refuses, and since when. */
const refused = new Map<string, { value: unknown; at: number }>()
/** In milliseconds: a full disk may never answer, and a busy one takes its time. */
const longestWait = 10_000

/**
 * For whoever is about to say that something is saved: settles when it is. False when the store refuses what has been
 * changed since `start`, beside what was said in chats.
 */
export async function isKeptSince(start: number): Promise<boolean> {
  if (session.resetting76 || hasLeft) return true
  const tooLate = new Promise<false>((settle) => setTimeout(() => settle(false), longestWait))
  if (save() && (!about || (await Promise.race([bringInStep(), tooLate])))) return true
  noteRefused()
  return [...refused.values()].every(({ at }) => at < start)
}

function noteRefused(): void {
  const rows = changes(0)
  // They are still to be stored.
  for (const { forget } of rows) forget()
  for (const { key, value } of [...onTheirWay, ...rows]) {
    const [kind, name] = key
    if (kind !== 'field' || fields[fieldStoredAs(name)!].changesByItself) continue
    const isKnown = refused.has(name) && isSame(refused.get(name)!.value, value)
    if (!isKnown) refused.set(name, { value, at: Date.now() })
  }
}

let coming: Promise<boolean> | null = null

/** Many changes at once are one visit to the store. */
function bringInStep(): Promise<boolean> {
  coming ??= inTurn(async () => {
    await null
    coming = null
    return visit()
  })
  return coming
}

async function visit(): Promise<boolean> {
  const work = async () => {
    await exchangeOnce()
    while (!isLookedAt() && !isOver()) {
      await nextTurn()
      if (seekChange(performance.now() + atOnce)) await exchangeOnce()
    }
    return true
  }
  // The browser may have cut the connection in the middle.
  const saved = (await guard('Saving', work, false)) || (!isOver() && (await guard('Saving once more', work, false)))
  return !isOver() && afterWrite(saved)
}

const isOver = () => hasLeft || session.resetting76 || savingHeld() !== null

/** Not known to be stored yet. */
let onTheirWay: readonly Change[] = []

async function exchangeOnce(): Promise<void> {
  let changed: ReadonlySet<string> = new Set()
  let isHeard = true
  const { last } = await exchange(known, ({ about: theirs, rows }) => {
    onTheirWay = []
    isHeard = !isOver()
    if (!isHeard) return { changes: [] }
    if (theirs && theirs.id !== about!.id) {
      isHeard = false
      takeOther(theirs)
      return { changes: [] }
    }
    if (!theirs) {
      about = putBack()
      onTheirWay = changes()
      return { about, changes: onTheirWay }
    }
    // This tab has slept for too long.
    if (!rows) beginAnew()
    else changed = takeIn(rows)
    onTheirWay = rows ? changes(performance.now() + atOnce) : []
    return { changes: onTheirWay }
  })
  onTheirWay = []
  if (isHeard) known = last
  tellTakenOver(changed)
}

/** The browser has cleared the store under the open pages: what they hold is the only copy. */
function putBack(): About {
  forgetKept()
  putBackDeviceValues()
  return newAbout()
}

/** Another tab has put back what it held, and this one adds what it holds; or the user wanted another state. */
function takeOther(theirs: About): void {
  if (theirs.isChosen) return void beginAnew()
  about = theirs
  known = 0
  forgetKept()
}

function afterWrite(saved: boolean): boolean {
  lastWriteHeld = saved
  if (saved) {
    refused.clear()
    followDeviceValues()
    late.hideStorageFull54?.()
    askToPersist()
  } else {
    noteRefused()
    late.showStorageFull54?.()
  }
  if (!about) late.scheduleSync76?.()
  return saved
}

/**
 * A page that is left saves once more, and then nothing: its requests break off, which looks like failures, and the next
 * page is to take them up.
 */
export function saveOnLeaving(): void {
  window.addEventListener('pagehide', () => {
    noteTurns()
    if (about && !isOver()) guard('Saving the last words', sayLastWords, undefined)
    else save()
    hasLeft = true
  })
  // The browser may bring the page back as it was.
  window.addEventListener('pageshow', () => {
    hasLeft = false
  })
  // Phones end a page that is out of sight without telling it.
  document.addEventListener('visibilitychange', () => {
    if (!document.hidden || !isAnyTurnRunning()) return
    noteTurns()
    save()
  })
}

function noteTurns(): void {
  for (const { atLeaving } of runningGenerations()) guard('Noting a turn', () => atLeaving?.(), undefined)
}

const lastWords = 'vexora-last:'
/** Each tab has a chat of its own open, and has it again after a reload. */
const openHere = 'vexora-open-chat'

/**
 * Nothing can be awaited any more, and the next page may look into the store of records before it holds what is written
 * there now. The key-value store shows its last words at once, but reaches the disk late: so they go into both.
 */
function sayLastWords(): void {
  sessionStorage.setItem(openHere, isOfTemporary(state.currentChatId) ? '' : (state.currentChatId ?? ''))
  for (const { forget } of onTheirWay) forget()
  lookAtAll()
  const rows = changes()
  // Somebody has changed something and not told in which chat: most likely in one of the latest.
  if (willLookAround) {
    lookCloselyAt(Object.values(state.chats).sort((one, other) => other.updated - one.updated))
    rows.push(...changes(performance.now() + whileLeaving))
  }
  // Another tab may have come to need a text that nothing names here any more. It goes at the next visit to the chat.
  const last = rows.filter(({ key, value }) => key[0] !== 'text' || value !== undefined)
  if (last.length === 0) return
  const said = last.map(({ key, value }) => ({ key, value }))
  writeDevice(`${lastWords}${newId('')}`, { store: about!.id, since: known, rows: said })
  writeNow(last)
}

function namesOfLastWords(): `${typeof lastWords}${string}`[] {
  return Object.keys(localStorage).filter((name): name is `${typeof lastWords}${string}` => name.startsWith(lastWords))
}

/** Of pages that were left. */
async function hearLastWords(store: About): Promise<void> {
  for (const name of namesOfLastWords()) {
    const said = readDevice(name, recordOf)
    const isSame = said.store === store.id
    // Of a store that the user has given up nothing comes back.
    if (isSame || !store.isChosen) await addLate(said.rows as Row[], isSame ? Number(said.since) : 0)
    removeDevice(name)
  }
}

/** Before the page starts, since nothing can be read from this store at once. Where there is none, `load` reads the text. */
export async function openState(): Promise<void> {
  const found = await guard('Opening the saved state', findState, null)
  if (found) about = found
  if (isOpen()) await guard('Putting back late writes', putBackWrites, undefined)
}

async function findState(): Promise<About | null> {
  const text = readStored().value
  await openStore()
  const first = newAbout({ hasFormer: text !== null })
  const replacing = replaceStore(first, (former) => (former ? null : rowsOf(text)))
  // Asked for at once, since each answer takes its time. Last words have to be in it.
  let reading = namesOfLastWords().length > 0 ? null : readStore()
  reading?.catch(() => undefined)
  const taken = await replacing
  if (savingHeld()) return null
  if (taken) {
    // Without room for it, the text remains the store.
    const goBack = () => {
      about = null
      forgetKept()
    }
    const goOn = async () => {
      moveText(text)
      await hearLastWords(first)
    }
    taken.done.then(goOn, goBack)
    return first
  }
  Object.assign(state, firstState())
  forgetKept()
  if (namesOfLastWords().length > 0) {
    await guard('Hearing last words', async () => hearLastWords((await readAbout()) ?? first), undefined)
    reading = null
  }
  const { about: former, fields, heads, last } = await (reading ?? readStore())
  if (!former) return null
  if (former.formatVersion > FORMAT_VERSION) {
    holdSaving('newer')
    return null
  }
  for (const [id, head] of heads) takeHead(id, head)
  for (const [name, value] of fields) takeValue(name, value)
  known = last
  const own = guard('Looking for the open chat', () => sessionStorage.getItem(openHere), null)
  if (own && Object.hasOwn(state.chats, own)) state.currentChatId = own
  const isWaiting = (chat: Chat) => 'pendingGen57' in chat || 'mainChat78' in chat || chat.id === state.currentChatId
  const waiting = Object.values(state.chats).filter(isWaiting)
  await readFirst(waiting.map(({ id }) => id))
  if (text && text !== moved)
    setTimeout(() => void guard('Taking over a former state', () => takeLeftText(text), undefined))
  else if (Date.now() - former.at > untilProven) removeDevice(MIGRATION_COPY)
  return former
}

/** The rows of a text from before this store. None where the text can't be used: then it stays, and nothing is saved. */
function rowsOf(text: string | null): Change[] | null {
  const blob = text === null ? {} : readBlob(text)
  if (typeof blob === 'string') {
    holdSaving(blob)
    return null
  }
  Object.assign(state, firstState())
  fill(blob)
  forgetKept()
  return changes()
}

/** There is always a way back: the text stays on the device until the store has proven itself. */
function moveText(text: string | null): void {
  writeDeviceText(STORAGE, moved)
  if (text && text !== moved) writeDeviceText(MIGRATION_COPY, text)
}

/** A tab with an earlier version of the app has gone on writing: what was said there belongs here too. */
async function takeLeftText(text: string): Promise<void> {
  const blob = readBlob(text)
  if (typeof blob === 'string' || !about) return
  const changed = new Set<string>()
  for (const chat of Object.values(readChats(blob.chats) ?? {})) {
    if (about.hasFormer && chat.updated <= about.at) continue
    const mine = await wholeChat(chat.id)
    if (mine && !joinChat(mine, chat, true)) continue
    if (!mine) state.chats[chat.id] = chat
    changed.add(chat.id)
  }
  moveText(text)
  void stored()
  tellTakenOver(changed)
}

/** Fills the state from the store. What can't be used there stays untouched, and `save` is held. */
export function load(): void {
  if (!about) loadText()
  allIsHeard()
  holdDeviceValues()
  if (savingHeld()) return
  if (state.currentChatId !== null && !Object.hasOwn(state.chats, state.currentChatId)) state.currentChatId = null
}

async function readRest(): Promise<void> {
  await readOn()
  // Where a chat is listed may depend on what was said there.
  repaint()
}

/** Other tabs ring when they have written. */
export function watchOtherTabs(): void {
  if (about) {
    whenChanged(() => void followOtherTabs())
    whenBack(followOtherTabs)
    setTimeout(() => void guard('Reading the chats', readRest, undefined), untilQuiet)
  }
  window.addEventListener('storage', ({ key, newValue }) => {
    if (about && newValue && key?.startsWith(lastWords)) {
      return void guard('Hearing last words', () => hearLastWords(about!), undefined)
    }
    if (key !== STORAGE || session.resetting76) return
    if (about) {
      if (newValue && newValue !== moved)
        void guard('Taking over a former state', () => takeLeftText(newValue), undefined)
    } else if (!savingHeld()) void followOtherTabs()
    // The user has chosen in another tab: what this one still offers would undo that.
    else if (newValue === null || newValue === moved || typeof readBlob(newValue) !== 'string') page.reload()
  })
}

/** The user has chosen to begin anew: the backup is offered again after the reload, or brought back at once. */
export async function startAfresh(isRestored = false): Promise<void> {
  session.resetting76 = true
  await guard('Emptying the store', emptyStore, undefined)
  for (const key of ['vexora_sync76', 'vexora_pull76', STORAGE] as const) removeDevice(key)
  if (isRestored) wantRestored()
  page.reload()
}

/** Puts another text in the place of the saved state, for the next load of the page. False when there is no room for it. */
export async function replaceStored(text: string): Promise<boolean> {
  const before = { ...state }
  const replace = async () => {
    const taken = await replaceStore(newAbout({ isChosen: true }), () => rowsOf(text))
    await taken?.done
    return taken !== null
  }
  const isReplaced = isOpen()
    ? typeof readBlob(text) !== 'string' && (await guard('Replacing the saved state', replace, false))
    : writeDeviceText(STORAGE, text)
  if (!isReplaced) {
    Object.assign(state, before)
    forgetKept()
    return false
  }
  if (isOpen()) moveText(null)
  // What isn't in it was not deleted: the copy and the paired devices keep it, and it is offered here.
  removeDevice('vexora_sync76')
  writeDeviceText('vexora_pull76', 'asked')
  session.resetting76 = true
  setTimeout(() => {
    session.resetting76 = false
  }, untilLoaded)
  return true
}

/** Everything that is saved, as one text: for files and copies. */
export async function wholeText(): Promise<string> {
  const { value: text } = readStored()
  if (savingHeld()) return text && text !== moved ? text : JSON.stringify(await readWhole())
  if (about) await allChats()
  return storedText()
}

/** Without this the browser may clear the chats when the disk runs low. */
function askToPersist(): void {
  if (askedToPersist || !Object.values(state.chats).some((chat) => !isTemporary(chat) && chat.messages.length > 0))
    return
  askedToPersist = true
  void guard('Asking for lasting storage', async () => void (await navigator.storage?.persist?.()), undefined)
}
