import { isSame } from '#core/copy-and-compare'
import { partsOf } from '#core/parts-of-answer'
import type { Chat, Message } from '#core/records'
import { stringify } from '#core/stored-text'
import { recordOf } from '#rules/record'

declare module '#core/records' {
  interface Chat {
    /** How often a message has been removed and put back, by its id: it is gone while the number is odd. */
    removed?: Record<string, number>
  }
}

/** What the user decides about a chat as a whole. What is under way in it belongs to the device that works on it. */
const choices = ['title', 'pinned', 'pinOrder164', 'archived', 'projectId', 'model76', 'channel76'] as const

/** What others have written may have been read on one device alone, and its words come with the messages. */
const ofOthers = ['othersRead', 'accountsRead', 'fileTainted', 'imported129'] as const
/** The same for what a message says. */
const saidByOthers = ['pasted', 'given', 'reported', 'outsideText', 'tellsKept'] as const

/** All of that as one text, for a device to remember what it and the others last agreed on. */
export function choicesIn(chat: Chat): string {
  return JSON.stringify(choices.map((choice) => chat[choice] ?? null))
}

/** Keeps the counts in step with what a chat holds. Elsewhere the absence of a message alone would mean nothing. */
export function noteRemovals(chat: Chat, gone: readonly Message[]): void {
  if (gone.length === 0 && !chat.removed) return
  const here = idsOf(chat)
  const counts = new Map(Object.keys(chat.removed ?? {}).map((id) => [id, removals(chat, here, id)]))
  for (const id of gone.map(idOf)) {
    const count = counts.get(id) ?? 0
    if (!here.has(id) && count % 2 === 0) counts.set(id, count + 1)
  }
  if (counts.size > 0) chat.removed = Object.fromEntries(counts)
}

/** Whether the other state of a chat holds a message that this one lacks and that nobody has removed. */
export function hasMore(mine: Chat, theirs: Chat): boolean {
  const isGone = whatIsGone(mine, theirs)
  const here = idsOf(mine)
  return theirs.messages.some((message) => !here.has(idOf(message)) && !isGone(message))
}

/**
 * Brings in what another state of the same chat has besides, message by message. No clock decides what is kept. The
 * records that are here stay the same ones, since running work holds on to them. A former state of this very device
 * changes nothing of what both hold. True when anything has changed.
 */
export function joinChat(mine: Chat, theirs: Chat, isFormer = false, agreed = ''): boolean {
  const before = stringify(mine)
  const isGone = whatIsGone(mine, theirs)
  const removed = joinRemovals(mine, theirs)
  const choose = (own: Message, other: Message) =>
    vouchedFor(own, other, isFormer) ?? (isFormer ? own : fuller(own, other))
  const rows = inOrder(mine.messages, theirs.messages, choose).filter((message) => !isGone(message))
  mine.messages.splice(0, mine.messages.length, ...rows)
  if (Object.keys(removed).length > 0) mine.removed = removed
  for (const mark of ofOthers) if (theirs[mark]) mine[mark] = true
  const isOwn = !(mine.brought && theirs.brought) && !rows.some(({ brought }) => brought)
  if (isOwn) delete mine.brought
  else if (theirs.brought) mine.brought = true
  if (!isFormer) {
    joinChoices(mine, theirs, agreed)
    if (theirs.updated > mine.updated) mine.updated = theirs.updated
  }
  return stringify(mine) !== before
}

/**
 * Each decision by itself: whoever only said something meanwhile has not taken back a new name. Where both have changed
 * the same one, or nobody knows what it was before, that of the chat which was touched last stands.
 */
function joinChoices(mine: Chat, theirs: Chat, agreed: string): void {
  const before: unknown[] | null = agreed ? JSON.parse(agreed) : null
  const isLater = theirs.updated > mine.updated
  for (const [place, choice] of choices.entries()) {
    const isChanged = (chat: Chat) => !before || !isSame(before[place], chat[choice] ?? null)
    if (!isChanged(theirs) || (isChanged(mine) && !isLater)) continue
    if (theirs[choice] === undefined) Reflect.deleteProperty(mine, choice)
    else Object.assign(mine, { [choice]: theirs[choice] })
  }
}

/** Neither has anything that the other one lacks. What is under way in them may differ. */
export function isSameTalk(one: Chat, other: Chat): boolean {
  return isSame(one.messages, other.messages) && choices.every((choice) => isSame(one[choice] ?? null, other[choice]))
}

/** In milliseconds. A question that waits for the user is as quiet as a page that was closed. */
const turnIsLeft = 30_000
const workIsLeft = 600_000

/**
 * Where that begins on which another device is at work: a turn, a browser task, a build. It comes when it is done, or when
 * that device has left it. Infinite where there is none.
 */
export function startOfWork(chat: Chat): number {
  const { messages, updated } = chat
  const { pendingGen57, buildJob } = recordOf(chat)
  const since = Date.now() - updated
  const isBuilding = ['planning', 'building', 'verifying'].includes(String(recordOf(buildJob).status))
  const isTurn = (Boolean(pendingGen57) && since < turnIsLeft) || (isBuilding && since < workIsLeft)
  const isTask = (message: Message) => since < workIsLeft && progress(message) === 1
  const places = [isTurn ? messages.findLastIndex(({ role }) => role === 'user') : -1, messages.findIndex(isTask)]
  return Math.min(...places.filter((place) => place >= 0))
}

/** How far the browser task of a message has come. One that was seen while it ran was taken for cancelled. */
function progress(message: Message): number {
  const { status } = recordOf(message.lvTask)
  return !status || status === 'cancelled' ? 0 : status === 'working' || status === 'needs-you' ? 1 : 2
}

/** What both have keeps its place; between two such messages, what was said first comes first, each talk in one piece. */
function inOrder(mine: readonly Message[], theirs: readonly Message[], choose: typeof fuller): Message[] {
  const here = new Set(mine.map(idOf))
  const there = new Map(theirs.map((message, place) => [idOf(message), place]))
  const rows: Message[] = []
  let own: Message[] = []
  let next = 0
  const closeGap = (end: number) => {
    const others = theirs.slice(next, end).filter((message) => !here.has(idOf(message)))
    const isLater = (others[0]?.ts ?? 0) >= (own[0]?.ts ?? 0)
    rows.push(...(isLater ? [...own, ...others] : [...others, ...own]))
    own = []
    next = Math.max(next, end)
  }
  for (const message of mine) {
    const place = there.get(idOf(message))
    if (place === undefined) {
      own.push(message)
      continue
    }
    closeGap(place)
    next = Math.max(next, place + 1)
    rows.push(choose(message, theirs[place]!))
  }
  closeGap(theirs.length)
  return rows
}

/** What a message has said up to now, where that was changed. */
const versionsIn = ({ variants58, answerVersions71 }: Message): string[] =>
  variants58?.map(({ content }) => content) ?? answerVersions71 ?? []

/** The other one is known there, and something else was said since. No clock tells that as surely. */
const isLaterThan = (one: Message, other: Message): boolean =>
  versionsIn(one).length > versionsIn(other).length && versionsIn(one).includes(other.content)

/**
 * What came in a file takes the place of nothing that one of the user's own devices has said all along, whatever it says
 * there. So who restores their backup on a new phone and pairs it later has all of it back as their own. Only what was
 * corrected since stands, with the former version behind it, and stays marked.
 */
function vouchedFor(mine: Message, theirs: Message, isFormer: boolean): Message | null {
  if (Boolean(mine.brought) === Boolean(theirs.brought)) return null
  if (!isFormer && (mine.brought ? isLaterThan(mine, theirs) : isLaterThan(theirs, mine))) return null
  if (theirs.brought || (isFormer && mine.content !== theirs.content)) return mine
  for (const name of Object.keys(mine) as (keyof Message)[]) if (!Object.hasOwn(theirs, name)) delete mine[name]
  return Object.assign(mine, theirs)
}

/**
 * Of two states of one message the edited one stands, or that with the newer answer, then the one that got through, then
 * the one whose task or question is further on, then the longer one.
 */
function fuller(mine: Message, theirs: Message): Message {
  const marks = mine.content === theirs.content ? saidByOthers : []
  for (const mark of marks) if (theirs[mark] && !mine[mark]) Object.assign(mine, { [mark]: theirs[mark] })
  const [own, other] = [mine, theirs].map((message) => [
    versionsIn(message).length,
    message.sendState20 ? 0 : 1,
    progress(message),
    recordOf(message.confirm74).resolved ? 1 : 0,
    message.content?.length ?? 0,
  ]) as [number[], number[]]
  const place = own.findIndex((value, index) => value !== other[index])
  if (place < 0 || own[place]! > other[place]!) return withVersionsOf(theirs, mine)
  const former = { ...mine }
  if (!theirs.sendState20) delete mine.sendState20
  // What belongs to an earlier answer has left the message there.
  const isOther = mine.answerVersions71 && theirs.answerVersions71 && mine.content !== theirs.content
  const parts = [...(theirs.answerParts71 ?? []), isOther ? partsOf(mine) : {}]
  const left = parts.flatMap((part) => Object.keys(part)) as (keyof Message)[]
  for (const name of left) if (!Object.hasOwn(theirs, name)) delete mine[name]
  return withVersionsOf(former, Object.assign(mine, theirs))
}

/** Where two devices have had something else said in the same place, the user can page to what the other one has. */
function withVersionsOf(other: Message, kept: Message): Message {
  const known = versionsIn(kept)
  if (known.length + versionsIn(other).length === 0 && isRewritten(other, kept)) keepFormer(other, kept)
  if (kept.variants58 && other.variants58) {
    const added = other.variants58.filter(({ content }) => !known.includes(content))
    if (added.length > 0) kept.variants58 = [...kept.variants58, ...added]
  } else if (kept.answerVersions71 && other.answerVersions71) {
    for (const [at, text] of other.answerVersions71.entries()) {
      if (known.includes(text)) continue
      const parts = at === other.answerVersionIdx71 ? partsOf(other) : (other.answerParts71?.[at] ?? {})
      kept.answerVersions71 = [...kept.answerVersions71, text]
      if (kept.answerSources71) kept.answerSources71 = [...kept.answerSources71, other.answerSources71?.[at] ?? []]
      if (kept.answerParts71) kept.answerParts71 = [...kept.answerParts71, parts]
    }
  }
  return kept
}

/**
 * Whoever says something anew leaves the former version behind. A device that somebody else has may put another account there long after. Half an
 * answer is none, nor is what the app tells of its work, and a secret that was taken out must not come back like that.
 */
function isRewritten(one: Message, other: Message): boolean {
  const [text = '', now = ''] = [one, other].map(({ content }) => content ?? '').sort((a, b) => a.length - b.length)
  const isOfWork = [one, other].every((message) => recordOf(message).lvTask || recordOf(message).buildJobId20)
  return text !== '' && !now.startsWith(text) && !takenOut.test(text + now) && !isOfWork && Date.now() - one.ts > hour
}
const hour = 3_600_000
const takenOut = /•{6}|\[(?:taken out|sign-in code)\]/

function keepFormer(other: Message, kept: Message): void {
  const both = [other, kept]
  if (kept.role !== 'user')
    Object.assign(kept, { answerVersions71: both.map(({ content }) => content), answerVersionIdx71: 1 })
  else {
    const variants58 = both.map(({ content, files = [] }) => ({ content, files, tail: [], buildJob: null }))
    Object.assign(kept, { variants58, variantIdx58: 1 })
  }
}

function whatIsGone(mine: Chat, theirs: Chat): (message: Message) => boolean {
  const removed = joinRemovals(mine, theirs)
  return (message) => Object.hasOwn(removed, idOf(message)) && removed[idOf(message)]! % 2 === 1
}

function joinRemovals(mine: Chat, theirs: Chat): Record<string, number> {
  const [here, there] = [idsOf(mine), idsOf(theirs)]
  const ids = Object.keys({ ...mine.removed, ...theirs.removed })
  return Object.fromEntries(ids.map((id) => [id, Math.max(removals(mine, here, id), removals(theirs, there, id))]))
}

/** Whoever puts a message back, as Undo does, need not say so: it is there again. */
function removals({ removed = {} }: Chat, here: ReadonlySet<string>, id: string): number {
  const count = Object.hasOwn(removed, id) ? Number(removed[id]) || 0 : 0
  return count % 2 === 1 && here.has(id) ? count + 1 : count
}

function idsOf({ messages }: Chat): Set<string> {
  return new Set(messages.map(idOf))
}

function idOf({ id20, id, role, ts, content }: Message): string {
  return id20 || id || `${role} ${ts} ${content}`
}
