import { openBox } from '#core/device-database'
import { guard } from '#core/guard'
import { tab } from '#core/tabs'
import { isTemporary } from '#core/temporary'
import { type Attachment, attachedFiles, withoutPassword } from '#files/attachment'
import { handleFiles } from '#files/intake'

/** The files in the composer of a tab: a reload leaves them there, as it does the words beside them. */
interface Waiting {
  id: string
  files: File[]
  at: number
}

const box = openBox<Waiting>('vexora-waiting', 'files')
/** Tells the next start of the tab that there are some, so that the others needn't look. */
const sign = 'vexora-waiting'
const mostBytes = 100_000_000
/** Those of a tab that was closed are never taken up again. */
const tooOldMs = 24 * 60 * 60 * 1000

/** The places of those that are still being read, and how often the page has begun with them. */
const unread = 'vexora-unread'
const begun = 'vexora-begun'
/** The places of those whose password the user didn't tell: nobody is asked for it again at each start. */
const closed = 'vexora-closed'
/** One that is never read to its end may be what the page can't bear. */
const mostTries = 2

let kept: readonly File[] = []

/** Those of messages that wait for an answer in the open chat. After a reload they stand in the composer, as their words do. */
let ofMessages: readonly Attachment[] = []

export function keepWithMessages(files: readonly Attachment[]): void {
  if (ofMessages.length + files.length === 0) return
  ofMessages = files
  keepWaiting()
}

/** Called whenever they are drawn. */
export function keepWaiting(): void {
  const held = [...ofMessages, ...attachedFiles].filter(({ file, status }) => file && status !== 'error')
  const files = held.map(({ file }) => file!)
  const isReading = notePlaces(unread, held, ({ status }) => status === 'loading')
  if (!isReading) sessionStorage.removeItem(begun)
  notePlaces(closed, held, ({ pdfPassword65 }) => pdfPassword65 === true)
  if (files.length === kept.length && files.every((file, at) => file === kept[at])) return
  kept = files
  const isSmall = files.reduce((sum, { size }) => sum + size, 0) < mostBytes
  void guard('Keeping the files of the composer', () => store(isSmall && !isTemporary() ? files : []), undefined)
}

/** Whether there are any. */
function notePlaces(sign: string, held: readonly Attachment[], isOne: (file: Attachment) => boolean): boolean {
  const places = held.flatMap((file, place) => (isOne(file) ? place : []))
  if (places.length > 0) sessionStorage.setItem(sign, places.join())
  else sessionStorage.removeItem(sign)
  return places.length > 0
}

const placesOf = (sign: string): number[] => sessionStorage.getItem(sign)?.split(',').map(Number) ?? []

async function store(files: File[]): Promise<void> {
  if (files.length === 0) {
    sessionStorage.removeItem(sign)
    return box.remove(tab)
  }
  sessionStorage.setItem(sign, '1')
  const now = Date.now()
  await box.put({ id: tab, files, at: now })
  for (const one of await box.all()) if (now - one.at > tooOldMs) await box.remove(one.id)
}

export async function bringWaiting(): Promise<void> {
  if (sessionStorage.getItem(sign) === null) return
  // The first painting, without any files yet, takes these notes away.
  const [places, locked] = [placesOf(unread), placesOf(closed)]
  const tries = Number(sessionStorage.getItem(begun)) + 1
  const { files = [] } = (await box.get(tab)) ?? {}
  const isGivenUp = tries > mostTries
  const isLocked = (file: File) => locked.includes(files.indexOf(file))
  const good = isGivenUp ? files.filter((_, place) => !places.includes(place)) : files
  if (attachedFiles.length > 0) return
  // The next one has its own tries.
  if (isGivenUp) sessionStorage.removeItem(begun)
  else if (places.length > 0) sessionStorage.setItem(begun, String(tries))
  if (good.length === 0) return store([])
  await Promise.all([
    handleFiles(good.filter((file) => !isLocked(file))),
    handleFiles(good.filter(isLocked), { known: withoutPassword }),
  ])
}
