import { createInterface } from 'node:readline'
import { isRecord } from '#rules/record'
import type { ShellOutput } from '#rules/wire/relay-routes'
import { plainWriter } from './plain'
import type { Room } from './room'
import { watch } from './watch'

export interface Shell {
  /** Settles when it takes commands, or has ended. */
  ready(): Promise<void>
  /** A program that still runs goes on beside it. */
  run(command: string): void
  /** Puts a file into the folder of the chat; `data` is Base64. */
  put(name: string, data: string): void
  /** For the program that runs: an answer, or Ctrl-C. */
  type(text: string): void
  read(since: number): Omit<ShellOutput, 'ok'>
  /** Settles when there is something to tell, or nothing has come for a while. */
  news(since: number): Promise<void>
  /** Settles when the latest command has ended, or the shell. */
  ended(): Promise<void>
  lastUse(): number
  stop(why?: string): void
}

/** Characters: of what is kept to be read, of one answer, and of what one command may write at all. */
const mostKept = 1_000_000
const mostAtOnce = 60_000
const mostWritten = 20_000_000
const quiet = 700
/** Most commands take no time, and their end comes right behind what they write. */
const longestWait = 900
const moment = 60
/** How long a program may take to notice Ctrl-C. */
const patience = 2500

/** One shell, from its start to its end. What comes from inside is written by strangers. */
export function openShell(room: Room, whenOver: () => void): Shell {
  const scroll = openScroll()
  let written = 0
  let [isReady, exited, reads, serves] = [false, false, false, false]
  /** The number of the command that runs; 0 while none does. */
  let [runs, latest] = [0, 0]
  let [exitCode, cwd] = [null as number | null, '']
  let programs: string[] = []
  let [lastWord, lastUse] = [Date.now(), Date.now()]
  const waiting: (() => void)[] = []

  const isOver = () => {
    for (const done of waiting.splice(0)) done()
    scroll.tell()
  }
  const show = (text: string) => {
    scroll.write(text)
    written += text.length
    ;[lastWord, reads] = [Date.now(), false]
    if (written > 2 * mostWritten) stop('its programs have written more than anybody could read.')
    else if (written > mostWritten && written - text.length <= mostWritten) order({ kill: true })
  }
  const end = () => {
    if (exited) return
    exited = true
    runs = 0
    watcher.end()
    room.end()
    isOver()
    whenOver()
  }
  const stop = (why = '') => {
    if (why && !exited) show(`\n[Stopped: ${why}]\n`)
    end()
  }
  const watcher = watch(room, stop)

  const hear: Record<string, (value: unknown) => void> = {
    out: (value) => show(String(value)),
    cwd: (value) => {
      if (typeof value === 'string' && value) cwd = value.slice(0, 4000)
      isReady = true
      if (!runs) isOver()
    },
    end(value) {
      if (!runs) return
      exitCode = Number(value)
      runs = 0
      isOver()
    },
    exit(value) {
      exitCode = Number(value)
      end()
    },
    reads: () => {
      reads = runs > 0
    },
    serves: () => {
      serves = runs > 0
    },
    programs: (value) => {
      programs = Array.isArray(value) ? value.map(String) : []
    },
  }
  createInterface({ input: room.child.stdout! }).on('line', (line) => {
    const told = parsed(line)
    for (const [name, value] of Object.entries(told)) hear[name]?.(value)
  })
  room.child.stdin!.on('error', () => undefined)
  room.child.on('error', end).on('close', end)
  const order = (what: object) => {
    lastUse = Date.now()
    room.child.stdin!.write(`${JSON.stringify(what)}\n`)
  }

  /** Ctrl-C once more, as everybody does at a terminal, and then the end. */
  const insist = (command: number) => {
    const later = (ms: number, what: object) => setTimeout(() => command && runs === command && order(what), ms).unref()
    later(patience / 2, { type: '\x03' })
    later(patience, { kill: true })
  }

  return {
    run(command) {
      latest += 1
      ;[runs, exitCode, written, reads, serves] = [latest, null, 0, false, false]
      order({ run: command })
    },
    put: (name, data) => order({ put: { name, data } }),
    type(text) {
      ;[lastWord, reads] = [Date.now(), false]
      order({ type: text })
      if (text === '\x03') insist(runs)
    },
    read(since) {
      lastUse = Date.now()
      const isPrompt = Date.now() - lastWord > quiet && scroll.endsInPrompt()
      const asks = runs > 0 && (reads || isPrompt)
      return {
        ...scroll.from(since),
        cwd,
        exitCode,
        exited,
        idle: !runs,
        asks,
        serves: runs > 0 && serves,
        programs,
        reached: room.hasReached(),
      }
    },
    ready: () => (isReady || exited ? Promise.resolve() : new Promise((done) => void waiting.push(done))),
    news: (since) => (runs ? scroll.news(since) : Promise.resolve()),
    ended: () => (runs && !exited ? new Promise((done) => void waiting.push(done)) : Promise.resolve()),
    lastUse: () => lastUse,
    stop,
  }
}

/** What has been written, as far back as it is kept. Places count from the first letter of all. */
function openScroll() {
  const plain = plainWriter()
  let [kept, dropped] = ['', 0]
  const listening: (() => void)[] = []
  const total = () => dropped + kept.length
  const tell = () => {
    for (const hear of listening.splice(0)) hear()
  }
  return {
    tell,
    write(text: string) {
      const shown = plain(text)
      const all = kept + shown
      const surplus = all.length > mostKept * 1.2 ? all.length - mostKept : 0
      kept = all.slice(surplus)
      dropped += surplus
      if (shown) setTimeout(tell, moment)
    },
    from(since: number) {
      const from = Math.min(Math.max(since, dropped), total())
      const out = kept.slice(from - dropped, from - dropped + mostAtOnce)
      return { out: (since < dropped ? '[…]\n' : '') + out, next: from + out.length, total: total() }
    },
    endsInPrompt: () => /[?:>\])]\s{0,2}$/.test(kept.slice(-200)),
    news: (since: number) =>
      since < total()
        ? Promise.resolve()
        : new Promise<void>((hear) => {
            listening.push(hear)
            setTimeout(hear, longestWait)
          }),
  }
}

function parsed(line: string): Record<string, unknown> {
  try {
    const told: unknown = JSON.parse(line)
    return isRecord(told) ? told : {}
  } catch {
    return {}
  }
}
