import { ensureConversationState20 } from '#builder/conversation'
import { askedLast } from '#chats/messages/latest-answer'
import type { Chat, Message } from '#core/records'
import { isAble } from '#models/abilities'
import { probe } from '#relay/connection'
import { RELAY65 } from '#relay/deployment'
import { state as fleet } from '#relay/nodes'
import { withoutPoliteness } from '#rules/asks/politeness'
import { intentTextOf } from '#rules/asks/turn-text'
import { anyOf, listed } from '#rules/phrases'
import { CMDS23, detectRunIntent, isRealCommandToken20 } from '#tools/code-to-command'
import { whyNoCommands } from '#tools/commands/place'
import { skillKey } from '#tools/skill-names'
import type { Situation } from '#understand/prompt'
import { saysNo, saysYes } from '#wishes/answers'
import type { Understanding } from '#wishes/intents'
import { is, type Mark, said, says } from '#wishes/said'

type Wish = Pick<Understanding, 'intent' | 'terminal'>

/** "Run this", "please execute this script": a longer sentence may well tell of running something. */
const order = /^(?:now\s+)?(?:run|execute)(?!\w)/i
const longestOrder = 200

/**
 * A message that answers the command which waits, or that is a command itself: no model has to read it, which would take
 * one on the user's own machine half a minute.
 */
export function commandTurn(now: Situation): Wish | null {
  const { text, chat } = now
  if (commandAsked(chat, text) && (saysYes(text) || saysNo(text))) return { intent: 'terminal_approval' }
  // Where they are off, the answer says how to get them.
  if (!isAble('commands') && !whyNoCommands()) return null
  const command = commandIn(now)
  return command ? { intent: 'terminal_command', terminal: { command, source: 'user' } } : null
}

/** What the button of a card sends. */
export const runIt = 'Run it'

/**
 * The card that a yes or a no is said to: the one whose button was pressed, or else the last thing in the chat. By a later
 * "OK" a folder would be deleted from which somebody has long gone on.
 */
export function commandAsked(chat: Chat, text: string = ''): Message | undefined {
  const skill = chat.pendingSkill20
  const waiting = [ensureConversationState20(chat).pendingTerminal20?.hash, skill && skillKey(skill)]
  const isWaiting = ({ commandAsk: card }: Message) => card !== undefined && !card.answer && waiting.includes(card.hash)
  const pressed = text === runIt && chat.messages.findLast((one) => one.commandAsk?.isPressed && isWaiting(one))
  return pressed || [askedLast(chat)].find((last) => last && isWaiting(last))
}

/** Before the server has first answered nobody knows that commands run, and a model would read one as it likes. */
export async function untilCommandsKnown(now: Situation): Promise<void> {
  if (!fleet.health[RELAY65] && commandIn(now)) await probe()
}

/** The command that a message orders in its own words or letters. */
export function commandIn({ text, files, chat }: Pick<Situation, 'text' | 'files' | 'chat'>): string | null {
  const command = writtenCommand(text, files, chat)
  // They never end, and draw on a screen that a shell here hasn't got.
  return command && /^h?top$/.test(command) ? 'top -b -n 1' : command
}

function writtenCommand(text: string, files: Situation['files'], chat: Chat): string | null {
  const own = withoutPoliteness(intentTextOf(text))
  const isOrder = order.test(own) && own.length <= longestOrder && !own.endsWith('?')
  const ordered = (isOrder ? orderedRun(text, files) : null) ?? sentScript({ text, files })
  return ordered ?? quotedCommand(text) ?? plainCommand(text, chat)
}

/**
 * Code that comes with a message runs where its words want nothing else: “Check this script before I run it” wants it read, and “Run a virus scan on it”
 * has no need of it. A command that stands in the words themselves is ordered by them.
 */
export function orderedRun(text: string, files: Situation['files']): string | null {
  const own = intentTextOf(text)
  const found = detectRunIntent(text, own, files)?.cmd ?? null
  const isSaid = found !== null && (detectRunIntent(own, own)?.cmd === found || own.includes(found))
  return isSaid || wantsOnlyRun(own) ? found : null
}
const wantsOnlyRun = (own: string) =>
  says(own, 'run') && said(own).pieces.every((piece) => is(piece, ...ofRunning) || /^\p{P}+$/u.test(piece.text))
const ofRunning: readonly Mark[] = [
  'run',
  'it',
  'these',
  'please',
  'end',
  'article',
  'code',
  'project',
  'stored',
  'program',
  'when',
  'again',
  'toMe',
  'sought',
  'off',
]

const script = /\.(?:py|js|sh)$/i
const longestScriptOrder = 80

/** "Führe das Skript aus" runs the one that comes with it, as "run this script" does. */
export function sentScript({ text, files }: Pick<Situation, 'text' | 'files'>): string | null {
  const own = intentTextOf(text).trim()
  if (own.length > longestScriptOrder || /[?？]$/.test(own) || isDoubtful(own) || says(own, 'failed')) return null
  const scripts = files.filter(({ name }) => script.test(name))
  return wantsOnlyRun(own) && scripts.length === 1 ? (detectRunIntent('', 'run', files)?.cmd ?? null) : null
}

/** "Why does it not run?" orders nothing. */
const isDoubtful = (text: string) => says(text, 'asks', 'not', 'beyond')

/** "Führe `ls -la` aus": whoever puts a command in such marks means it to the letter, in every language. */
export function quotedCommand(text: string): string | null {
  const [, command = ''] = /^[^`]*`([^`\n]{2,500})`[^`]*$/.exec(text) ?? []
  const around = text.replace(`\`${command}\``, ' ').trim()
  const isOrder = around.length <= 80 && !/[?？]$/.test(around) && says(around, 'run', 'attempt') && !isDoubtful(around)
  const [program = ''] = command.trim().split(/\s/, 1)
  // "Run `seq 3`": with nothing else in the message it's meant as it stands, also when it calls what nobody knows.
  const isBare = around.split(/\s+/).length <= 3 && /^[a-z_][\w.+-]*(?:=|\s+\S)/.test(command.trim())
  const isCommand = isBare || isRealCommandToken20(program) || /^(?:for|while|if|[([].*)$/.test(program)
  return isOrder && isCommand ? command.trim() : null
}

const alone = listed(
  'ls, pwd, whoami, uname, df, printenv, ps, env, hostname, uptime, htop, ifconfig, netstat, lsblk, lscpu, make',
)
/** These are words as well, so they are commands only where the talk is one with a shell. */
const aloneInShell = listed('top, free, date, id, groups, who, history, mount, tree')
/** What stands behind these in a command, and seldom in a sentence. */
const usual: Readonly<Record<string, RegExp>> = {
  git: /^(?:status|log|diff|init|clone|branch|remote|pull|fetch|stash|add|push|checkout|tag|commit|show|reset|merge)$/,
  npm: /^(?:install|i|ci|test|run|start|init|ls|outdated)$/,
  yarn: /^(?:install|add|test|run|start|build)$/,
  pnpm: /^(?:install|i|add|test|run|start|build)$/,
  pip: /^(?:install|list|freeze|show)$/,
  pip3: /^(?:install|list|freeze|show)$/,
  apt: /^(?:install|update|upgrade|list|remove)$/,
  'apt-get': /^(?:install|update|upgrade|remove)$/,
  cargo: /^(?:build|run|test|check)$/,
  docker: /^(?:ps|images|logs|compose|run|exec|pull)$/,
  kubectl: /^(?:get|describe|logs|apply)$/,
  systemctl: /^(?:status|start|stop|restart|list-units)$/,
  ps: /^a?ux?$/,
  export: /^\w+=/,
  dd: /^if=/,
  tar: /^[cxtvzjf]+$/,
  seq: /^\d+$/,
  ip: /^(?:a|addr|link|route)$/,
  make: /^(?:all|build|check|clean|dev|dist|install|lint|run|test)$/,
  ssh: /^(?:[\w.-]+@)?[\w.-]+$/,
  chmod: /^[augo]*[+=-][rwxst]+$/i,
  brew: /^(?:install|list|update|upgrade)$/,
  shutdown: /^now$/,
  // Refused, and it's better to hear why than to be told of it by a model.
  sudo: /^[\w./-]+$/,
  ...Object.fromEntries(['mkdir', 'rmdir', 'rm', 'ls'].map((name) => [name, /^[\w-]+$/])),
}
/** These are words of English as well, so all that stands behind them has to belong to a command. */
const english = listed(
  'cat, head, tail, touch, sleep, chmod, diff, sort, tree, free, date, kill, top, less, more, cd, find, go, ss, make, cut, tee, file, stat, mount',
)
/** Of these nobody can tell it: "ping example.com", "which node.js", "host a.example" */
const unclear = listed('ping, which, host, true, false, id, groups')
/** All other programs that the app knows, and a few that only stand here. */
const programs = [
  ...CMDS23,
  ...listed('rmdir, yarn, pnpm, apt-get, printf, dd, seq, brew, shutdown, traceroute, rustc, chown'),
].filter((name) => !english.includes(name) && !unclear.includes(name))
/** An option, a quotation, a variable, an address, a path or a file. "Python 3.12" is none. */
const argument =
  /^(?:--?[a-z\d]|["'$]|https?:\/\/|[\w.~*-]*\/|(?!\d+(?:\.\d+)+$)[\w-]+\.\w|\.{1,2}$|\+%|(?:Makefile|Dockerfile|README|LICENSE)$)/i
const number = /^\d+[smhd]?;?$/
/** "echo hello > hello.txt && cat hello.txt" */
const joined = /\s(?:&&|\|\|?|>>?)\s|;\s/
const loop = /^(?:for|while|until|if)\s.*;\s*(?:do|then)\s.*;\s*(?:done|fi)$/
const prose = anyOf(
  `is, are, a, an, the, and, or, to, my, of, with, vs, versus, not, why, how, what, question, help, error, command, commands, befehl, comando,
  commande, example, examples, tutorial, explained, fails, works, on, for, in, into, hangs, key, keys, tunnel, config, agent`,
  'i',
)
const isProse = (command: string) => {
  const told = command.replace(/(["']).*?\1/g, '').split(/\s+/)
  return told.some((word) => prose.exec(word)?.[0] === word)
}

/**
 * One rule for whatever is typed alone, such as "git status", "vim a.txt" and "ls -la src": it begins with a known program, and
 * what stands behind that belongs to a command. "Git is hard" and "run more tests" don't.
 */
function plainCommand(text: string, chat: Chat): string | null {
  const command = withoutCourtesy(text.trim())
  const [program = '', ...given] = command.split(/\s+/)
  if (alone.includes(command) || (aloneInShell.includes(command) && isInShell(command, chat))) return command
  if (command.length > 500 || /\n|\?$/.test(command)) return null
  if (loop.test(command) || /^\.\/[\w-]+(?:\.\w+)?(?:\s|$)/.test(command)) return command
  if (english.includes(program)) {
    // "Find example.com" wants a page.
    const isPlace = !['find', 'go'].includes(program) || /^(?:[-.~/]|\w+\/)/.test(given[0] ?? '')
    // “Sleep 7h” tells of a night, and “top 5” wants a list.
    const isCount = given.every((one) => number.test(one))
    const isMeant =
      given.length > 0 &&
      isPlace &&
      (!isCount || isInShell(command, chat)) &&
      given.every((one) => argument.test(one) || number.test(one) || usual[program]?.test(one))
    return isMeant || (joined.test(command) && (number.test(given[0] ?? '') || argument.test(given[0] ?? '')))
      ? command
      : null
  }
  if (!programs.includes(program) || isProse(command)) return null
  const isMeant = argument.test(given[0] ?? '') || usual[program]?.test(given[0] ?? '') || joined.test(command)
  // "Run echo hi"
  const isEcho = program === 'echo' && given.length > 0 && (order.test(text.trim()) || isInShell(command, chat))
  return isMeant || isEcho ? command : null
}

/** The last answer came from a command. "Top" praises an answer, and there is none at the beginning. */
function isInShell(command: string, chat: Chat): boolean {
  const last = chat.messages.findLast(({ role }) => role === 'assistant')
  return last ? Boolean(last.terminal) : command === 'top'
}

/** "Run df -h for me now": what is said to the app is no argument of the command. */
function withoutCourtesy(text: string): string {
  // "Echo hello" greets nobody.
  const plain = text.startsWith('echo ') ? text : withoutPoliteness(text)
  return plain
    .replace(order, '')
    .replace(/(?:\s+(?:for me|now|again))+[.!]?$/i, '')
    .trim()
}
