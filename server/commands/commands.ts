import { readdirSync, statSync, utimesSync } from 'node:fs'
import { join } from 'node:path'
import { setInterval } from 'node:timers'
import type { Reach } from '#rules/safety/reach'
import type { CommandMode, Settings } from '../settings'
import { openOnHost } from './host'
import { chatFolder, makeFolder, placeFor, removeFolder } from './place'
import { findSandbox, type Sandbox } from './sandbox'
import { openShell, type Shell } from './shell'

export interface Commands {
  mode: CommandMode
  /** Why there are none, and how there could be: one sentence for people. Empty when there are. */
  reason: string
  /** Runs one command in a folder that is gone afterwards. */
  runOnce(command: string, milliseconds: number, reach?: Reach | null, signal?: AbortSignal): Promise<Ran>
  start(id: string, chat: string, surroundings: Surroundings): Shell | null
  /** Where the next command of a shell may go. False where everything is open, which can't be closed any more. */
  limit(id: string, reach: Reach): boolean
  get(id: string): Shell | undefined
  /** Deletes what a chat's commands have made. */
  forget(chat: string): void
}

export interface Ran {
  output: string
  exitCode: number | null
  timedOut: boolean
  reached: boolean
}

interface Surroundings {
  cwd?: string
  env?: Record<string, string>
  reach?: Reach | null
}

const hour = 3_600_000
const mostShells = 24
/** A shell that nobody has looked at for so long is forgotten, whatever still runs in it. */
const longestRest = 12 * hour
const filesStay = 14 * 24 * hour

const wayOut = 'or start it with COMMANDS=host to run them without one, with all that your user may do.'

/** Looks once for a sandbox, when the first page asks. */
export function openCommands(settings: Settings): { ready(): Promise<Commands>; close(): void } {
  const shells = new Map<string, Shell>()
  let ready: Promise<Commands> | undefined
  const sweeper = setInterval(() => {
    for (const shell of shells.values()) if (Date.now() - shell.lastUse() > longestRest) shell.stop()
  }, hour)
  // With the clock of a page, as some tests have it, a timer is a mere number.
  sweeper.unref?.()
  return {
    ready: () =>
      (ready ??= find(settings, shells).catch((error) => {
        console.warn('Commands are off:', error)
        return off('Commands are off, since their folder could not be made. The log of the server says why.')
      })),
    close() {
      clearInterval(sweeper)
      for (const shell of [...shells.values()]) shell.stop()
    },
  }
}

async function find(settings: Settings, shells: Map<string, Shell>): Promise<Commands> {
  const { commands: mode, dataDir, closedHosts } = settings
  if (mode === 'off')
    return off(
      'Commands are switched off on this server. Started with COMMANDS=sandbox, it runs them for everybody who can open this page.',
    )
  const place = placeFor(dataDir)
  sweep(place)
  const found = mode === 'host' ? { open: openOnHost } : await findSandbox(place)
  if ('trouble' in found) {
    console.warn(`Commands are off, since no sandbox could be started: ${found.trouble}`)
    return off(`Commands are off: ${cureFor(found.trouble)}, ${wayOut}`)
  }
  return open(mode, found, { place, closedHosts, shells })
}

const off = (reason: string): Commands => ({
  mode: 'off',
  reason,
  runOnce: () => Promise.reject(new Error(reason)),
  start: () => null,
  get: () => undefined,
  limit: () => false,
  forget: () => undefined,
})

function cureFor(trouble: string): string {
  if (process.platform !== 'linux') return 'run Vexora on Linux, where they get a sandbox'
  if (/missing|No such file|not found/.test(trouble))
    return 'install bubblewrap, the sandbox for them, and start Vexora again'
  if (/uid map|RTM_NEWADDR/.test(trouble)) {
    return 'let bubblewrap make sandboxes (on Ubuntu with the profile bwrap-userns-restrict of apparmor-profiles) and start Vexora again'
  }
  return 'start Vexora where bubblewrap can make a sandbox for them, which most containers forbid'
}

interface Ground {
  place: string
  closedHosts: readonly string[]
  shells: Map<string, Shell>
}

function open(mode: CommandMode, { open }: Sandbox, { place, closedHosts, shells }: Ground): Commands {
  const limits = new Map<string, Reach>()
  const openIn = (id: string, folder: string, { reach, ...surroundings }: Surroundings, whenOver?: () => void) => {
    if (reach) limits.set(id, reach)
    const room = open({ folder, closedHosts, ...surroundings, ...(reach && { reach: () => limits.get(id) ?? reach }) })
    const shell = openShell(room, () => {
      limits.delete(id)
      // A page may still want to read how it ended.
      setTimeout(() => shells.get(id) === shell && shells.delete(id), 10 * 60_000).unref()
      whenOver?.()
    })
    shells.set(id, shell)
    return shell
  }
  const isFull = () => [...shells.values()].filter((shell) => !shell.read(0).exited).length >= mostShells
  return {
    mode,
    reason: '',
    async runOnce(command, milliseconds, reach, signal) {
      if (isFull()) {
        const output = 'Too many commands run on this server just now.\n'
        return { output, exitCode: null, timedOut: false, reached: false }
      }
      const folder = makeFolder(place, 'once')
      const id = folder
      const shell = openIn(id, folder, { reach }, () => removeFolder(folder))
      shell.run(command)
      const time = new Promise<'late'>((late) => setTimeout(late, milliseconds, 'late').unref())
      const stopped = new Promise<'stopped'>((done) => signal?.addEventListener('abort', () => done('stopped')))
      const how = await Promise.race([shell.ended(), time, stopped])
      const { exitCode, reached } = shell.read(0)
      shell.stop()
      shells.delete(id)
      return { output: wholeOf(shell), exitCode, timedOut: how === 'late', reached }
    },
    start(id, chat, surroundings) {
      if (isFull()) return null
      const folder = chatFolder(place, chat)
      utimesSync(folder, new Date(), new Date())
      return openIn(id, folder, surroundings)
    },
    get: (id) => shells.get(id),
    limit(id, reach) {
      const isLimited = limits.has(id)
      if (isLimited) limits.set(id, reach)
      return isLimited
    },
    forget: (chat) => removeFolder(chatFolder(place, chat)),
  }
}

function wholeOf(shell: Shell): string {
  let text = ''
  for (let [next, total] = [0, 1]; next < total; ) {
    const shown = shell.read(next)
    text += shown.out
    ;[next, total] = [shown.next, shown.total]
  }
  return text
}

/** What a server that was killed has left behind, and files of chats that nobody has come back to. */
function sweep(place: string): void {
  for (const name of readdirSync(place)) {
    const folder = join(place, name)
    const age = Date.now() - (statSync(folder, { throwIfNoEntry: false })?.mtimeMs ?? 0)
    const isOld = name.startsWith('chat-') ? age > filesStay : /^(?:once|run|trial)-/.test(name) && age > hour
    if (isOld) removeFolder(folder)
  }
}
