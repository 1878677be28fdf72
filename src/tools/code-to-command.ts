import type { Attachment } from '#files/attachment'
import { anyOf, listed } from '#rules/phrases'
import { cut, safely, textOf } from '#rules/text'

export interface RunIntent {
  /** What the shell gets. */
  cmd: string
  label: 'site check' | 'python' | 'node' | 'shell' | 'terminal command'
}

const longestBlock = 2000

const runners: Readonly<Record<string, (code: string) => RunIntent>> = {
  py: (code) => ({ cmd: fromFile(code, '/tmp/main.py', 'python3'), label: 'python' }),
  js: (code) => ({ cmd: fromFile(code, '/tmp/main.js', 'node'), label: 'node' }),
  sh: (code) => ({ cmd: cut(code.trim(), longestBlock), label: 'shell' }),
}
const languages: Readonly<Record<string, keyof typeof runners>> = {
  ...{ py: 'py', python: 'py', js: 'js', javascript: 'js', node: 'js' },
  ...{ bash: 'sh', sh: 'sh', shell: 'sh', '': 'sh' },
}

/** Letters and digits alone, so the shell takes nothing in the code for its own. */
function fromFile(code: string, file: string, program: string): string {
  const bytes = new TextEncoder().encode(code)
  const base64 = btoa(Array.from(bytes, (byte) => String.fromCharCode(byte)).join(''))
  return `printf %s ${base64} | base64 -d > ${file} && ${program} ${file}`
}

const inFile = /^printf %s ([\w+/=]+) \| base64 -d > \/tmp\/main\.\w+ && (\w+ \/tmp\/main\.\w+)$/

/** The script that such a command runs, be it ours or in a letter, or else the command. */
export function codeIn(command: string): string {
  const base64 = inFile.exec(command)?.[1]
  const code = () => new TextDecoder().decode(Uint8Array.from(atob(base64!), (byte) => byte.charCodeAt(0)))
  return base64 ? safely(code, command) : command
}

/** Whoever says yes to such a command has to be able to read what it runs. */
export function withoutFile(command: string): string {
  const code = codeIn(command)
  return code === command ? command : `${inFile.exec(command)![2]}\n${code}`
}

export function codeToCommand(code: string, language = ''): RunIntent | null {
  const name = language.toLowerCase()
  return Object.hasOwn(languages, name) ? runners[languages[name]!]!(textOf(code)) : null
}

/** What counts as the name of a program in a sentence. */
export const CMDS23: ReadonlySet<string> = new Set(
  listed(
    `echo, ls, pwd, cd, cat, head, tail, grep, sed, awk, curl, wget, node, npm, npx, python, python3, pip, pip3, git,
    mkdir, touch, rm, cp, mv, chmod, tar, zip, unzip, env, export, printenv, whoami, date, uname, ps, df, du, free, ping,
    nslookup, dig, ssh, scp, docker, kubectl, go, cargo, java, php, ruby, perl, bash, sh, sudo, apt, make, gcc, jq, sort,
    uniq, wc, find, xargs, kill, sleep, true, false, which, file, stat, hostname, ffmpeg, sqlite3, mysql, psql, crontab,
    diff, tr, cut, tee, less, more, nano, vim, systemctl, journalctl, ip, ss, lsof, netstat, ifconfig, mount, ln, top,
    host, id, groups`,
  ),
)

export function isRealCommandToken20(token: string): boolean {
  const name = textOf(token).toLowerCase()
  return CMDS23.has(name) || name.includes('/')
}

const speaksOfSite = anyOf('live, up, down, online, reachable, responding', 'i')
const wantsCheck = anyOf('check, test, is, see', 'i')
const wantsRun = anyOf('run, execute, test, try', 'i')
const ordersRun = anyOf('run, execute', 'i')
const siteAddress = /https?:\/\/[^\s)]+|(?<![\w.-])(?:[a-z\d-]+\.)+[a-z]{2,}(?:\/[^\s)]*)?/i

/** The command that a message orders to be run, taken from its own words, code or files; null when it orders none. */
export function detectRunIntent(text: string, words: string, files: readonly Attachment[] = []): RunIntent | null {
  const own = textOf(words)
  const site = speaksOfSite.test(own) && wantsCheck.test(own) && siteAddress.exec(own)?.[0]
  if (site) {
    const address = /^https?:/i.test(site) ? site : `https://${site}`
    return { cmd: `curl -sI -m 10 '${address.replaceAll("'", "'\\''")}' | head -n 5`, label: 'site check' }
  }
  if (!wantsRun.test(own)) return null
  const script = files.find(({ name, text: code }) => /\.(?:py|js|sh)$/i.test(name) && code)
  if (script) return codeToCommand(script.text!, script.name.slice(script.name.lastIndexOf('.') + 1))
  const [, language = '', body = ''] = /```([\w+#-]*)[ \t]*\r?\n(.*?)```/s.exec(textOf(text)) ?? []
  if (body.trim()) return codeToCommand(body, language)
  const command = inlineCommand23(text, own)
  return command ? { cmd: command, label: 'terminal command' } : null
}

const question = /^(?:how|what|why|when|which|who|do|does|did|is|are|was|were|can|could|should|would)(?![\w])/i
const speaksOfTerminal = anyOf('command, terminal, shell, console', 'i')

/** A command that is written out in an order: "run this in the terminal: ls -la". */
export function inlineCommand23(text: string, words: string): string | null {
  const [raw, own] = [textOf(text), textOf(words).trim()]
  if (!own || own.length > 600 || !ordersRun.test(own) || question.test(own)) return null
  if (own.endsWith('?') && !raw.includes('```')) return null
  const found =
    (speaksOfTerminal.test(own) && /`([^`\n]{1,500})`/.exec(raw)?.[1]?.trim()) ||
    /\b(?:command|terminal|shell|console)\b[^:]{0,40}:\s*(.+)/is.exec(own)?.[1]?.trim() ||
    /\b(?:run|execute)\s*:\s*(.+)/is.exec(own)?.[1]?.trim() ||
    /^[ \t]*\$[ \t]+(\S.*)$/m.exec(raw)?.[1]?.trim()
  const command = (found || '').replace(/^please\s+/i, '').trim()
  const isCommand = command.length >= 2 && command.length <= 500 && !/\n|\?$/.test(command)
  return isCommand && isRealCommandToken20(command.split(/\s/, 1)[0]!) ? command : null
}
