import { openBox } from '#core/device-database'
import { guard } from '#core/guard'
import { tab } from '#core/tabs'
import { isTemporary } from '#core/temporary'
import { attachedFiles } from '#files/attachment'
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

let kept: readonly File[] = []

/** Called whenever they are drawn. One that is still being read may be what the page can't bear. */
export function keepWaiting(): void {
  const files = attachedFiles.flatMap(({ file, status }) =>
    file && status !== 'loading' && status !== 'error' ? file : [],
  )
  if (files.length === kept.length && files.every((file, at) => file === kept[at])) return
  kept = files
  const isSmall = files.reduce((sum, { size }) => sum + size, 0) < mostBytes
  void guard('Keeping the files of the composer', () => store(isSmall && !isTemporary() ? files : []), undefined)
}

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
  const { files = [] } = (await box.get(tab)) ?? {}
  if (files.length > 0 && attachedFiles.length === 0) await handleFiles(files)
}
