/*
 * Puts a wrapper around five console methods, so that what the page says is also kept in memory
 * while the real console still gets the original arguments. Each wrapper that logsInstall129 sets
 * hands its arguments to logsPush129, which joins them to one text and keeps the newest 500 lines
 * in an array that listing and clearing share.
 */
import { stripSecrets132 } from '#rules/safety/redact'

export const logLevels = ['DEBUG', 'INFO', 'WARN', 'ERROR'] as const
export type LogLevel = (typeof logLevels)[number]

interface LogLine {
  at: number
  level: LogLevel
  text: string
}

const mostLines = 500
const longestLine = 2000
let lines: LogLine[] = []

/** What the page has said in its console, for a user who looks for the cause of something. It goes with the page. */
export const VexoraLogs129 = { list: logsList129, clear: logsClear129, push: logsPush129 }

const methods = { log: 'INFO', info: 'INFO', warn: 'WARN', error: 'ERROR', debug: 'DEBUG' } as const
let isInstalled = false

export function logsInstall129(): void {
  if (isInstalled) return
  isInstalled = true
  for (const [method, level] of Object.entries(methods) as [keyof typeof methods, LogLevel][]) {
    const say = console[method]
    console[method] = (...said: unknown[]) => {
      logsPush129(level, said)
      say.apply(console, said)
    }
  }
}

function logsPush129(level: LogLevel, said: readonly unknown[]): void {
  // Stripped before the cut: a secret halved at 2000 characters might no longer be recognised.
  const text = stripSecrets132(said.map(asText).filter(Boolean).join(' '))
  lines.push({ at: Date.now(), level, text: text.slice(0, longestLine) })
  if (lines.length > mostLines) lines = lines.slice(-mostLines)
}

function asText(part: unknown): string {
  if (typeof part === 'string') return part
  if (part instanceof Error) return part.message || String(part)
  try {
    // Undefined and functions have no JSON, so they become empty and are filtered out.
    return JSON.stringify(part) ?? ''
  } catch {
    return String(part)
  }
}

/** The oldest first, from that level on. */
function logsList129(least: LogLevel): LogLine[] {
  return lines.filter(({ level }) => logLevels.indexOf(level) >= logLevels.indexOf(least))
}

function logsClear129(): void {
  lines = []
}
