import { readdir, readFile } from 'node:fs/promises'
import { totalmem } from 'node:os'
import { setInterval } from 'node:timers'

const GB = 2 ** 30
const pageSize = 4096
const mostOfOne = 1.5 * GB

/**
 * Ends the process of a page that eats up the machine; the page is then shown as one that has stopped working. Chromium
 * itself only limits what scripts hold, and a page has pictures, films and buffers too. Linux alone tells how much it is.
 */
export function watchMemory(): { close(): void } {
  if (process.platform !== 'linux') return { close: () => undefined }
  const mostOfAll = Math.min(totalmem() / 3, 6 * GB)
  const parents = new Map<number, number>()
  const timer = setInterval(() => {
    void pagesOfOurs(parents)
      .then((pages) => {
        const [largest] = pages.sort((a, b) => b.bytes - a.bytes)
        const all = pages.reduce((sum, { bytes }) => sum + bytes, 0)
        if (largest && (largest.bytes > mostOfOne || all > mostOfAll)) process.kill(largest.id, 'SIGKILL')
      })
      // It may have ended by itself meanwhile.
      .catch(() => undefined)
  }, 2000)
  timer.unref?.()
  return { close: () => clearInterval(timer) }
}

/**
 * The processes that show pages, among all that have sprung from this one. `parents` is kept from one look to the next: a machine has hundreds
 * of processes, and none of them gets another parent while that lives.
 */
async function pagesOfOurs(parents: Map<number, number>): Promise<{ id: number; bytes: number }[]> {
  const ids = (await readdir('/proc')).filter((name) => /^\d+$/.test(name)).map(Number)
  const read = (id: number, file: string) => readFile(`/proc/${id}/${file}`, 'utf8').catch(() => '')
  const isThere = new Set(ids)
  for (const id of parents.keys()) if (!isThere.has(id)) parents.delete(id)
  const unknown = ids.filter((id) => !parents.has(id))
  await Promise.all(
    unknown.map(async (id) => {
      const [, parent] = /\) \S (\d+)/.exec(await read(id, 'stat')) ?? []
      if (parent) parents.set(id, Number(parent))
    }),
  )
  const isOurs = (id: number): boolean => id === process.pid || (id > 1 && isOurs(parents.get(id) ?? 0))
  const ours = ids.filter((id) => id !== process.pid && isOurs(id))
  const found = await Promise.all(
    ours.map(async (id) => {
      if (!(await read(id, 'cmdline')).includes('--type=renderer')) return []
      const [, resident = 0, shared = 0] = (await read(id, 'statm')).split(' ').map(Number)
      return [{ id, bytes: (resident - shared) * pageSize }]
    }),
  )
  return found.flat()
}
