// Tests open hundreds of stores and browsers, each of which waits for the disk at every change. In memory none has to.
import { chmodSync, mkdtempSync, rmSync, statfsSync } from 'node:fs'
import { join } from 'node:path'

const memory = '/dev/shm'
const enough = 4 * 1024 ** 3

/** From now on, temporary files of this process and of all that it starts lie in memory, and go with it. */
export function useQuickFolder() {
  if (roomIn(memory) < enough) return
  const folder = mkdtempSync(join(memory, 'vexora-'))
  // Commands run as another user, who has to find the way to theirs.
  chmodSync(folder, 0o711)
  process.env.TMPDIR = folder
  process.on('exit', () => {
    try {
      rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
    } catch {
      // A browser that still ends writes there. It would fail a run in which all is well.
    }
  })
}

function roomIn(place) {
  try {
    const { bavail, bsize } = statfsSync(place)
    return bavail * bsize
  } catch {
    return 0
  }
}
