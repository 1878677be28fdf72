import { firstChat } from '#chats/writing/composer-draft'
import { openBox } from '#core/device-database'
import { guard } from '#core/guard'
import { newId } from '#core/ids'
import { openChat, state } from '#core/state'
import { tab } from '#core/tabs'
import { isTemporary } from '#core/temporary'
import { type Attachment, attachedFiles, filesElsewhere, leaveElsewhere, withoutPassword } from '#files/attachment'
import { handleFiles } from '#files/intake'
import { notify20 } from '#kit/notices'
import { inQuotes } from '#rules/text'

/** The files in the composer of a tab, for each of its chats: a reload leaves them there, as it does the words beside them. */
interface Waiting {
  id: string
  files: File[]
  ids?: string[]
  /** The chat that each is for. Earlier versions kept those of the open one alone. */
  of?: string[]
  at: number
}

const box = openBox<Waiting>('vexora-waiting', 'files')
/** Tells the next start of the tab that there are some, so that the others needn't look. */
const sign = 'vexora-waiting'
const mostBytes = 100_000_000
/** Those of a tab that was closed are never taken up again. */
const tooOldMs = 24 * 60 * 60 * 1000

/** The notes below name each by this: the page may end before the database has taken a list that they already speak of. */
const ids = new WeakMap<File, string>()

function idOf(file: File): string {
  const id = ids.get(file) ?? newId('wait_')
  ids.set(file, id)
  return id
}

/** Those that are still being read, and how often the page has begun with them. */
const unread = 'vexora-unread'
const begun = 'vexora-begun'
/** Those whose password the user didn't tell: nobody is asked for it again at each start. */
const closed = 'vexora-closed'
/** All that wait, each with the name of its stored text: read once more under another, it would stand twice in the Library. */
const textNames = 'vexora-texts-waiting'
/** The names of those that are too large to be kept: the next page says that they are gone. */
const tooLarge = 'vexora-too-large'
/** One that is never read to its end may be what the page can't bear. */
const mostTries = 2

interface Held {
  of: string
  item: Attachment
}

let kept: readonly Held[] = []

/** By chat, those of messages that wait for an answer. After a reload they stand in the composer, as their words do. */
const ofMessages = new Map<string, readonly Attachment[]>()

export function keepWithMessages(chatId: string, files: readonly Attachment[]): void {
  if (files.length > 0) ofMessages.set(chatId, files)
  else if (!ofMessages.delete(chatId)) return
  keepWaiting()
}

/** Came back for a chat that isn't open, and are read once it is. */
const unbegun = new WeakSet<Attachment>()

const placeNow = () => openChat()?.id ?? firstChat.id

/** Called whenever they are drawn. */
export function keepWaiting(): void {
  readUnbegun()
  const all = [...ofMessages, [placeNow(), attachedFiles] as const, ...filesElsewhere()].flatMap(([of, files]) =>
    mayStay(of) ? files.flatMap((item): Held[] => (item.file && item.status !== 'error' ? [{ of, item }] : [])) : [],
  )
  // A film that waits in another chat takes no letter away from this one.
  let room = mostBytes
  const held = all.filter(({ item }) => {
    const isKept = item.file!.size < room
    if (isKept) room -= item.file!.size
    return isKept
  })
  const leftOut = all.filter((one) => !held.includes(one)).map(({ item }) => item.name)
  if (leftOut.length > 0) sessionStorage.setItem(tooLarge, leftOut.join('\n'))
  else sessionStorage.removeItem(tooLarge)
  const isReading = note(unread, held, (item) => item.status === 'loading' && !unbegun.has(item))
  if (!isReading) sessionStorage.removeItem(begun)
  note(closed, held, ({ pdfPassword65 }) => pdfPassword65 === true)
  note(
    textNames,
    held,
    () => true,
    ({ attachmentId, storedBefore = '' }) => `:${attachmentId || storedBefore}`,
  )
  const isKept = ({ of, item }: Held, at: number) => of === kept[at]?.of && item.file === kept[at].item.file
  if (held.length === kept.length && held.every(isKept)) return
  kept = held
  void guard('Keeping the files of the composer', () => store(held), undefined)
}

/** Nothing of a temporary chat does, nor of one that is gone. */
function mayStay(id: string): boolean {
  const chat = state.chats[id]
  return chat ? !isTemporary(chat) : id === firstChat.id && !isTemporary()
}

/** Whether there are any. */
function note(sign: string, held: readonly Held[], isOne: (file: Attachment) => boolean, more = (_: Attachment) => '') {
  const noted = held.flatMap(({ item }) => (isOne(item) ? idOf(item.file!) + more(item) : []))
  if (noted.length > 0) sessionStorage.setItem(sign, noted.join())
  else sessionStorage.removeItem(sign)
  return noted.length > 0
}

const noted = (sign: string): string[] => sessionStorage.getItem(sign)?.split(',') ?? []

async function store(held: readonly Held[]): Promise<void> {
  if (held.length === 0) {
    sessionStorage.removeItem(sign)
    return box.remove(tab)
  }
  sessionStorage.setItem(sign, '1')
  const now = Date.now()
  const files = held.map(({ item }) => item.file!)
  await box.put({ id: tab, files, ids: files.map(idOf), of: held.map(({ of }) => of), at: now })
  for (const one of await box.all()) if (now - one.at > tooOldMs) await box.remove(one.id)
}

export async function bringWaiting(): Promise<void> {
  tellGone(sessionStorage.getItem(tooLarge)?.split('\n') ?? [])
  if (sessionStorage.getItem(sign) === null) return
  // The first painting, without any files yet, takes these notes away.
  const [failing, locked] = [noted(unread), noted(closed)]
  const names = new Map(noted(textNames).map((one) => one.split(':') as [id: string, name: string]))
  const tries = Number(sessionStorage.getItem(begun)) + 1
  const { files = [], of = [], ids: known = [] } = (await box.get(tab)) ?? {}
  if (attachedFiles.length > 0) return
  const isGivenUp = tries > mostTries
  // The next one has its own tries.
  if (isGivenUp) sessionStorage.removeItem(begun)
  else if (failing.length > 0) sessionStorage.setItem(begun, String(tries))
  const now = placeNow()
  const good = files.flatMap((file, place) => {
    const id = known[place] ?? idOf(file)
    ids.set(file, id)
    const isWaiting = names.size === 0 || names.has(id)
    const chat = of[place] ?? now
    if (!isWaiting || !mayStay(chat) || (isGivenUp && failing.includes(id))) return []
    return { of: chat, item: begin(file, locked.includes(id), names.get(id)) }
  })
  if (isGivenUp) tellGone(files.flatMap(({ name }, place) => (failing.includes(known[place] ?? '') ? name : [])))
  if (good.length === 0) return store([])
  for (const { of, item } of good) if (of !== now) leaveElsewhere(of, item)
  await read(good.flatMap(({ of, item }) => (of === now ? item : [])))
}

function tellGone(names: readonly string[]): void {
  if (names.length === 0) return
  const [is, it] = names.length === 1 ? ['is', 'it'] : ['are', 'them']
  const named = names.map(inQuotes).join(', ')
  notify20('fail', `${named} ${is} no longer attached, since the page was loaded anew. Add ${it} again.`)
}

function begin(file: File, isLocked: boolean, storedBefore = ''): Attachment {
  const { name, size, type } = file
  const item: Attachment = {
    name,
    size,
    type,
    file,
    status: 'loading',
    storedBefore,
    ...(isLocked && { pdfPassword65: true }),
  }
  unbegun.add(item)
  return item
}

/** Its chat has been opened. */
function readUnbegun(): void {
  const here = attachedFiles.filter((item) => unbegun.has(item))
  if (here.length === 0) return
  attachedFiles.splice(0, attachedFiles.length, ...attachedFiles.filter((item) => !unbegun.has(item)))
  void read(here)
}

async function read(items: readonly Attachment[]): Promise<void> {
  const filesOf = (isLocked: boolean) =>
    items.filter(({ pdfPassword65 = false }) => pdfPassword65 === isLocked).map(({ file }) => file!)
  const stored = new Map(items.map(({ file, storedBefore = '' }) => [file!, storedBefore]))
  await Promise.all([
    handleFiles(filesOf(false), { stored }),
    handleFiles(filesOf(true), { known: withoutPassword, stored }),
  ])
}
