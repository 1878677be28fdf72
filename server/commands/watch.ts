import { readdir, readFile, statfs } from 'node:fs/promises'
import type { Room } from './room'

const every = 2_000
/** In bytes, for all programs of a shell together. Each alone has a limit of the system's own. */
const mostMemory = 3 * 1024 ** 3
const leastDisk = 500 * 1024 ** 2

/** Ends a shell whose programs would take this machine's memory or disk from everybody else. */
export function watch(room: Room, stop: (why: string) => void): { end(): void } {
  const look = async () => {
    const first = room.first()
    if (first && (await memoryOf(first)) > mostMemory) return stop('its programs took more than 3 GB of memory.')
    const { bavail, bsize } = await statfs(room.folder)
    if (bavail * bsize < leastDisk) stop('the disk of this computer is nearly full.')
  }
  const timer = setInterval(() => void look().catch(() => undefined), every)
  timer.unref()
  return { end: () => clearInterval(timer) }
}

/** What the process and all that descend from it hold by themselves. In a sandbox nobody gets out of that tree. */
async function memoryOf(process: number): Promise<number> {
  let sum = 0
  let generation = [process]
  while (generation.length > 0) {
    const found = await Promise.all(generation.map(look))
    sum += found.reduce((all, { memory }) => all + memory, 0)
    generation = found.flatMap(({ children }) => children)
  }
  return sum
}

async function look(id: number): Promise<{ memory: number; children: number[] }> {
  const read = (name: string) => readFile(`/proc/${id}/${name}`, 'utf8').catch(() => '')
  const threads = await readdir(`/proc/${id}/task`).catch(() => [])
  const [status, ...children] = await Promise.all([
    read('status'),
    ...threads.map((thread) => read(`task/${thread}/children`)),
  ])
  const size = (name: string) => Number(new RegExp(`^${name}:\\s+(\\d+)`, 'm').exec(status)?.[1] ?? 0) * 1024
  return {
    memory: size('RssAnon') + size('RssShmem'),
    children: children.join(' ').split(/\s+/).filter(Boolean).map(Number),
  }
}
