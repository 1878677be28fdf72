import { MAX_DRAFT_LEN103 } from '#chats/writing/stored-drafts'
import { openBox } from '#core/device-database'
import { readDeviceText, removeDevice, writeDeviceText } from '#core/device-store'
import { toast132 } from '#kit/toasts'

/**
 * Of a long text the list of drafts holds only the beginning. All of it lies beside that, and where there is no room,
 * in a database, for which a page that begins has to wait.
 */
export const wholeKey = (id: string) => `vexora-long-draft:${id}` as const
const box = openBox<{ id: string; text: string }>('vexora-drafts', 'long')
/** Browsers keep five million signs for a site, and much else has to be written there. */
const longestBeside = 1_000_000
const told = new Set<string>()

/** Half a sign is never kept. */
export const isBeginning = (kept: string): boolean => kept.length >= MAX_DRAFT_LEN103 - 1

export const wholeBeside = (id: string): string | null => readDeviceText(wholeKey(id))

export const wholeInDatabase = async (id: string): Promise<string> => (await box.get(id))?.text ?? ''

/** `before` is what the list held until now. */
export function keepWhole(id: string, text: string, before: string): void {
  const isLong = text.length > MAX_DRAFT_LEN103
  const isBeside = isLong && text.length <= longestBeside && writeDeviceText(wholeKey(id), text)
  if (!isBeside) removeDevice(wholeKey(id))
  if (isLong && !isBeside) void putInDatabase(id, text)
  else if (isBeginning(before)) void box.remove(id)
}

async function putInDatabase(id: string, text: string): Promise<void> {
  if ((await box.put({ id, text })) || told.has(id)) return
  told.add(id)
  const message = 'This text is too long to be kept here until you send it. Keep a copy before you leave the page.'
  toast132({ message, variant: 'error' })
}
