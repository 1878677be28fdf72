/*
 * Buffers console messages and uncaught errors from followed pages in one list, which `since`
 * filters by time.
 */
import type { Page } from 'playwright-core'
import type { ConsoleRead } from '#rules/wire/live-view-routes'

/** What the pages of a tab write for those who build them. */
export interface ConsoleLines {
  follow(page: Page): void
  since(at: number): Omit<ConsoleRead, 'ok' | 'state'>
}

const levels = ['error', 'warning', 'info', 'debug'] as const
const most = { lines: 200, letters: 1000 }

export function openConsoleLines(): ConsoleLines {
  const lines: ConsoleRead['entries'] = []
  let dropped = 0
  // Types that aren't in `levels`, such as "table", become "log". The 201st line pushes out the
  // oldest and makes `dropped` 1; that count covers the whole buffer, whatever time `since` is
  // given.
  const write = (level: string, kind: 'console' | 'error', text: string) => {
    const known = levels.find((name) => name === level) ?? 'log'
    lines.push({ level: known, kind, text: text.slice(0, most.letters), at: Date.now() })
    if (lines.length <= most.lines) return
    lines.shift()
    dropped += 1
  }
  return {
    follow(page) {
      page.on('console', (line) => write(line.type(), 'console', line.text()))
      page.on('pageerror', (error) => write('error', 'error', String(error)))
    },
    since: (since) => ({ enabled: true, entries: lines.filter(({ at }) => at > since), dropped }),
  }
}
