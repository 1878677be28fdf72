// Runs beside the commands, in the sandbox when there is one, and belongs to whoever writes them: the relay believes
// nothing that it says. It reads a line of JSON for each order, and writes one for each thing that happens.
import { spawn } from 'node:child_process'
import { mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { connect, createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import { createInterface } from 'node:readline'

const { VEXORA_START: start = '{}', ...surroundings } = process.env
const { env = {}, cwd = '', outside = '' } = JSON.parse(start)
const most = 8
/** In milliseconds: until the shell hears of Ctrl-C too, and how long it may take to end its command then. */
const moment = 100
const patience = 2500
const place = mkdtempSync(join(tmpdir(), '.vexora-'))
const stateFile = join(place, 'state')
if (cwd) writeFileSync(stateFile, `cd '${cwd.replaceAll("'", "'\\''")}'\n`)
const tell = (what) => process.stdout.write(`${JSON.stringify(what)}\n`)
/** What nobody has read yet stays with the programs, which then wait. */
process.stdout.on('drain', () => {
  for (const { child } of terminals) child.stdout.resume()
})

/** The terminal that takes the next command stands last. Those before it hold programs that still run. */
const terminals = []

/**
 * A real terminal, so that programs ask, stop at Ctrl-C and show what they do at once. `script` makes it: Node.js has
 * none of its own. Commands come to bash beside the keyboard, so a program that reads never swallows one.
 */
function openTerminal() {
  const mark = Math.random().toString(36).slice(2)
  const file = join(place, mark)
  writeFileSync(file, initial(mark))
  const shell = `exec bash --noprofile --rcfile '${file}' --noediting -i`
  const isMac = process.platform === 'darwin'
  const script = isMac ? ['-q', '/dev/null', 'sh', '-c', shell] : ['-qfec', shell, '/dev/null']
  const stdio = ['pipe', 'pipe', 'pipe', 'pipe']
  const options = { stdio, env: { ...surroundings, ...env }, cwd: surroundings.HOME }
  const child = spawn('sh', ['-c', tied, 'script', ...script], options)
  /** `command` is what runs there, and `next` what runs as soon as bash has started. */
  const terminal = { child, isNew: true, command: null, next: null, hasBegun: false, typed: [] }
  Object.assign(terminal, { held: '', mark: `\x1b]7777;${mark};` })
  for (const pipe of child.stdio) pipe.on('error', () => undefined)
  child.stdout.setEncoding('utf8').on('data', (text) => {
    hear(terminal, text)
    if (process.stdout.writableNeedDrain) child.stdout.pause()
  })
  child.stderr.setEncoding('utf8').on('data', (text) => tell({ out: text }))
  child.on('error', (error) => tell({ out: `${error.message}\n` }))
  child.on('close', (code) => {
    const isCurrent = terminals.at(-1) === terminal
    terminals.splice(terminals.indexOf(terminal), 1)
    if (!isCurrent) return
    tell({ exit: code ?? 1 })
    end()
  })
  terminals.push(terminal)
  return terminal
}

/** However this process ends, killed too: a terminal on its own would go on for ever. */
const tied = 'command -v setpriv >/dev/null && exec setpriv --pdeathsig KILL script "$@"; exec script "$@"'

/**
 * What the shell was before its latest command is what a second terminal begins with.
 *
 * Commands come on a number that bash never gives to a pipe of its own: interrupted while it starts a program, it closes
 * that pipe by its numbers, whatever they have become by then.
 */
const initial = (mark) => `
[ -f '${stateFile}' ] && . '${stateFile}' 2>/dev/null
PS1= PS2=
set +o history
exec 99<&3 3<&-
stty -onlcr -echoctl cols 120 rows 40 2>/dev/null
__vexora() {
  local code=$?
  jobs >/dev/null 2>&1
  { declare -p; declare -f; alias -p; printf 'cd %q\\n' "$PWD"; } 2>/dev/null >'${stateFile}.${mark}'
  mv -f '${stateFile}.${mark}' '${stateFile}' 2>/dev/null
  printf '\\e]7777;${mark};%s;%s\\a' "$code" "$PWD"
}
__begins() { printf '\\e]7777;${mark};+;\\a'; }
PROMPT_COMMAND='while __vexora; IFS= read -r -d "" -u 99 __command; do __begins; eval "$__command" 99<&-; done; exit'
`

/** Passes on what the terminal shows, and finds the mark in it by which bash says that it waits for a command. */
function hear(terminal, text) {
  let shown = terminal.held + text
  terminal.held = ''
  for (;;) {
    const start = shown.indexOf(terminal.mark)
    const end = start < 0 ? -1 : shown.indexOf('\x07', start)
    if (end < 0) {
      const from = start < 0 ? beginningOf(terminal.mark, shown) : start
      terminal.held = shown.slice(from)
      if (from > 0) tell({ out: shown.slice(0, from) })
      return
    }
    if (start > 0) tell({ out: shown.slice(0, start) })
    const [code, ...folder] = shown.slice(start + terminal.mark.length, end).split(';')
    shown = shown.slice(end + 1)
    if (code === '+') begun(terminal)
    else ready(terminal, Number(code), folder.join(';'))
  }
}

/** Where the mark may have begun without being complete; the length of the text when it hasn't. */
function beginningOf(mark, text) {
  const from = text.lastIndexOf('\x1b')
  return from >= 0 && mark.startsWith(text.slice(from)) ? from : text.length
}

/** Ctrl-C before that would leave the shell with half a command. */
function begun(terminal) {
  terminal.hasBegun = true
  for (const text of terminal.typed.splice(0)) write(terminal, text)
}

/**
 * Ctrl-C reaches only the program in front. One that has just ended, or is not quite there yet, takes it along, and a
 * loop would go on with the next: so the shell hears of it too.
 */
function write(terminal, text) {
  terminal.child.stdin.write(text)
  if (text.includes('\x03')) soon(terminal, moment, () => interrupt(terminal))
}

/** Unless the command has ended by then: the next one has nothing to do with it. */
function soon(terminal, milliseconds, what) {
  clearTimeout(terminal.later)
  terminal.later = setTimeout(what, milliseconds)
}

/** The shell drops the rest of its command as soon as the program in front has ended. */
function interrupt(terminal) {
  const shell = shellIn(terminal)
  if (shell) signal(shell, 'SIGINT')
}

function signal(id, name) {
  try {
    process.kill(id, name)
  } catch {
    // It has just ended.
  }
}

function ready(terminal, code, folder) {
  const { next, isNew } = terminal
  clearTimeout(terminal.later)
  // Interrupted while it waited, the shell says once more that it does.
  if (!isNew && !terminal.hasBegun) return
  Object.assign(terminal, { isNew: false, command: null, next: null, hasBegun: false })
  if (next !== null) give(terminal, next)
  else if (terminals.at(-1) !== terminal) {
    // Its program has ended, and the next commands go elsewhere.
    terminal.child.stdio[3].end()
    tellPrograms()
  } else tell(isNew ? { cwd: folder } : { end: code, cwd: folder })
}

function give(terminal, command) {
  terminal.command = command
  terminal.ports = openPorts()
  terminal.child.stdio[3].write(`${command.replaceAll('\0', '')}\0`)
}

/** A program that still runs keeps its terminal, as a server would, and the command gets another one. */
function run(command) {
  const last = terminals.at(-1)
  const isTaken = last.isNew ? last.next !== null : last.command !== null
  if (isTaken && terminals.length >= most) {
    tell({ out: `${most} programs are still running in this shell. Stop one first.\n` })
    return tell({ end: 1 })
  }
  const terminal = isTaken ? openTerminal() : last
  if (terminal.isNew) terminal.next = command
  else give(terminal, command)
  if (isTaken) tellPrograms()
}

const tellPrograms = () => tell({ programs: terminals.slice(0, -1).flatMap(({ command }) => command ?? []) })

const read = (path) => {
  try {
    return readFileSync(`/proc/${path}`, 'utf8')
  } catch {
    return ''
  }
}

const shellIn = ({ child }) => Number.parseInt(read(`${child.pid}/task/${child.pid}/children`), 10)

/** The processes that have the terminal at the moment; the first of them leads their group. */
function inFront(terminal) {
  // After the name, which may hold anything: state, parent, group, session, terminal, group in front
  const fieldsOf = (id) =>
    read(`${id}/stat`)
      .replace(/^.*\) /s, '')
      .split(' ')
  const shell = shellIn(terminal)
  const front = shell && fieldsOf(shell)[5]
  if (!front) return []
  const all = readdirSync('/proc').filter((name) => /^\d+$/.test(name))
  const isWaiting = (id) => /^\d+ 0x0 /.test(read(`${id}/syscall`)) && /woken|tty/.test(read(`${id}/wchan`))
  return all
    .filter((id) => fieldsOf(id)[2] === front)
    .map((id) => ({ id, leads: id === front, isShell: Number(id) === shell, reads: isWaiting(id) }))
}

/** Where programs listen for others, as the system writes it. */
const openPorts = () =>
  ['tcp', 'tcp6'].flatMap((kind) =>
    Array.from(read(`net/${kind}`).matchAll(/^\s*\d+: (\w+:\w+) \w+:\w+ 0A /gm), ([, port]) => `${kind} ${port}`),
  )

/**
 * A program that reads from the keyboard waits for the user, whatever it has written before. One that listens for others
 * is a server, and won't end.
 */
setInterval(() => {
  const terminal = terminals.at(-1)
  if (!terminal?.command) return
  if (inFront(terminal).some(({ reads }) => reads)) tell({ reads: true })
  else if (outside && openPorts().some((port) => !terminal.ports.includes(port))) tell({ serves: true })
}, 700)

const orders = {
  run,
  /** Here and not by the relay, which might be led astray by a link. */
  put: ({ name, data }) => {
    try {
      writeFileSync(basename(name), Buffer.from(data, 'base64'))
    } catch (error) {
      tell({ out: `${name}: ${error.message}\n` })
    }
  },
  /** Nobody but a program takes what is typed: between commands it would wait for the next one. */
  type(text) {
    const terminal = terminals.at(-1)
    if (terminal?.hasBegun) write(terminal, text)
    else if (terminal?.command || terminal?.next) terminal.typed.push(text)
  },
  /** For what takes no notice of Ctrl-C. The shell goes too when it is the shell itself that takes none. */
  kill() {
    const terminal = terminals.at(-1)
    // What was typed ends it as soon as it begins.
    if (!terminal?.hasBegun) return
    const leader = inFront(terminal).find(({ leads }) => leads)
    interrupt(terminal)
    if (leader && !leader.isShell) signal(-leader.id, 'SIGKILL')
    soon(terminal, patience, () => terminal.child.kill('SIGKILL'))
  },
}

createInterface({ input: process.stdin })
  .on('line', (line) => {
    for (const [order, value] of Object.entries(JSON.parse(line))) orders[order]?.(value)
  })
  .on('close', end)

/** Without its terminal, a shell ends by itself and takes its programs along. */
function end() {
  for (const { child } of terminals) child.kill('SIGKILL')
  process.exit()
}

// The sandbox has no network but its own loopback. Programs find a proxy there, which the relay answers.
if (outside) {
  createServer({ allowHalfOpen: true }, (inner) => {
    const outer = connect({ path: outside, allowHalfOpen: true })
    for (const [one, other] of [
      [inner, outer],
      [outer, inner],
    ])
      one.on('error', () => other.destroy()).pipe(other)
  })
    .on('error', () => undefined)
    .listen(3128, '127.0.0.1', openTerminal)
} else openTerminal()
