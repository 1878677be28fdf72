import { guard } from '#core/guard'
import { syncKey150 } from '#core/sync-key'
import { state as fleet } from '#relay/nodes'
import { type Blob, readBlob, replaceBlob, storeBlob } from '#relay/server-copy'
import { inLine } from '#rules/in-line'

/** Where the backup lies now. Empty while nothing keeps one. */
export function sharedBase150(): string {
  return (fleet.cfg.historySync && fleet.live[0]) || ''
}

export async function sharedBlobGet150(id: string): Promise<Blob | null> {
  const base = sharedBase150()
  const blob = base ? await readBlob(base, syncKey150(), id) : null
  return blob === 'missing' ? null : blob
}

export async function sharedBlobPut150(id: string, blob: Blob): Promise<boolean> {
  const base = sharedBase150()
  if (!base) return false
  return (await storeBlob(base, syncKey150(), id, JSON.stringify(blob)))?.ok ?? false
}

/**
 * Changes a blob that other devices write too. Where it can't be read nothing is written, since the new one would lack
 * what they had put there. The change answers null when there is nothing to write, and is made anew where another device
 * was quicker. True when all is as it should be.
 */
export function changeSharedBlob(id: string, change: (blob: Blob) => Blob | null): Promise<boolean> {
  return next(() => guard('Changing a shared record', () => readAndWrite(id, change), false))
}

/** One change after another: of two at once, the second would undo the first. */
const next = inLine()

async function readAndWrite(id: string, change: (blob: Blob) => Blob | null): Promise<boolean> {
  const base = sharedBase150()
  if (!base) return false
  const key = syncKey150()
  for (let tries = 0; tries < mostTries; tries += 1) {
    const found = await readBlob(base, key, id)
    if (!found) return false
    const blob = found === 'missing' ? {} : found
    const next = change(blob)
    if (!next) return true
    const replacement = { blob: { ...next, updatedAt: Date.now() }, was: blob.updatedAt ?? null }
    const isStored = await replaceBlob(base, key, id, replacement)
    if (isStored !== 'outrun') return isStored
  }
  return false
}

/** Several devices may come back at the same moment. */
const mostTries = 8
