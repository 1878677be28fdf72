/*
 * Tracks the files that pages send, from "running" to "done" or "failed", and limits the space
 * they take. `add` records an entry at once and `follow` waits for its file, while a timer
 * measures the shared folder and cancels the download if there is too much. `list` and `find` read
 * the same entries.
 */
import { readdir, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { getMimeType } from 'hono/utils/mime'
import type { Download } from 'playwright-core'
import type { DownloadsListed } from '#rules/wire/live-view-routes'

type Listed = DownloadsListed['downloads'][number]

/** What the pages of one session have sent as files. */
export interface Downloads {
  /** Comes back when it is there, or has failed. */
  add(download: Download, isPressed?: boolean): Promise<void>
  list(): Listed[]
  /** Where a finished one lies, until the browser ends. */
  find(url: string, name: string): { path: string; type: string; bytes: number } | null
}

const largestDownload = 200_000_000
const most = 50

export function openDownloads(folder: string): Downloads {
  const all: (Listed & { path: string; download: Download })[] = []

  async function follow(entry: (typeof all)[number]): Promise<void> {
    // Cancelling makes the pending `path()` reject, which leads to "failed" below. `unref` keeps
    // this timer from holding the process open.
    const watch = setInterval(() => {
      void isTooMuch(folder).then((tooMuch) => {
        if (tooMuch) entry.download.cancel().catch(() => undefined)
      })
    }, 1000)
    watch.unref()
    try {
      entry.path = await entry.download.path()
      entry.bytes = (await stat(entry.path)).size
      // Set last, so `find` can't hand out an entry that still lacks its path and size.
      entry.state = 'done'
    } catch {
      entry.state = 'failed'
    } finally {
      clearInterval(watch)
    }
  }

  return {
    add(download, isPressed = false) {
      const name = download.suggestedFilename()
      const type = getMimeType(name) ?? 'application/octet-stream'
      const url = download.url().slice(0, 4000)
      const entry = {
        ...{ url, name, state: 'running' as const, bytes: 0, type, at: Date.now(), path: '', download },
        ...(isPressed && { isPressed: true as const }),
      }
      all.push(entry)
      // The 51st entry pushes out the oldest along with its file, even if that one is still
      // running.
      if (all.length > most)
        void all
          .shift()!
          .download.delete()
          .catch(() => undefined)
      return follow(entry)
    },
    list: () => all.map(({ path: _, download: __, ...listed }) => listed),
    // The newest finished one wins when address and name occur twice. Addresses were cut to 4000
    // letters on entry, so a longer one matches only in its cut form.
    find: (url, name) => all.findLast((one) => one.state === 'done' && one.url === url && one.name === name) ?? null,
  }
}

/** A site can send without an end, and says beforehand whatever it likes. */
async function isTooMuch(folder: string): Promise<boolean> {
  const names = await readdir(folder).catch(() => [])
  const sizes = await Promise.all(
    names.map((name) =>
      stat(join(folder, name)).then(
        ({ size }) => size,
        () => 0,
      ),
    ),
  )
  // Finished files count as well: five of 190 MB and a running one of 60 MB make 1010 MB, over the
  // total of 1000, so the running one is cancelled.
  return (
    sizes.some((size) => size > largestDownload) || sizes.reduce((sum, size) => sum + size, 0) > 5 * largestDownload
  )
}
