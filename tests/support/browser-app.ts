import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, inject } from 'vitest'
import type { Acted, SessionOpened } from '#rules/wire/live-view-routes'
import { createApp } from '../../server/app'
import { readSettings } from '../../server/settings'
import { clientToken } from '../../server/store'
import { fewerProcesses, inOneBrowser, oneProcess } from './fewer-processes'
import { leadOutside } from './outside-names.mjs'
import { type OutsideWorld, startOutsideWorld } from './outside-world'
import './sqlite'

type Body = Record<string, unknown>

/** The live-view worker with a browser of its own, for all tests of a file, and the web of the tests around it. */
export interface BrowserApp {
  world: OutsideWorld
  dataDir: string
  /** Whoever asks is a device of that name. */
  ask(path: string, body?: Body, device?: string, signal?: AbortSignal): Promise<Response>
  open(url: string, more?: Body): Promise<SessionOpened>
  act<More extends object>(sessionId: string, action: string, more?: Body): Promise<Acted & More>
  end(): Promise<void>
}

/**
 * Its pages open in a browser without the windows around them, and share one process. To begin another one for each site takes three quarters of the
 * processor time that a page needs.
 */
export const plain = { profile: 'plain' }
/** The same with a process for each site: for windows, for questions of the browser, and for pages that stand still. */
export const apart = { profile: 'apart' }
/**
 * The one that users have, for what the other lacks: its windows, settings and files, and much that needs a safe address.
 */
export const whole = { profile: 'shared' }

/** With these flags. Without a path, `plain` pages have that browser, and all others the one that users have. */
export async function startBrowserApp(chromium?: string, flags = ''): Promise<BrowserApp> {
  const world = await startOutsideWorld()
  const comeBack = leadOutside(Number(world.settings.OUTSIDE_PORT))
  const dataDir = mkdtempSync(join(tmpdir(), 'vexora-'))
  const path = starterIn(dataDir, flags, chromium)
  const app = createApp(readSettings({ DATA_DIR: dataDir, CHROME_PATH: path, WEB_SEARCH_URL: 'http://find.example/' }))
  const token = clientToken(dataDir)
  const ask: BrowserApp['ask'] = async (path, given, device = 'one', signal) => {
    const body = given && JSON.stringify(given)
    return app.request(`http://localhost/live-view${path}`, {
      method: body ? 'POST' : 'GET',
      headers: {
        'X-Vexora-Client': token,
        'X-Vexora-User-Key': device,
        'X-Vexo-Install': device,
        'X-Vexo-Secret': `secret of ${device}`,
        'Content-Type': 'application/json',
        // Without it, the server would count all that comes.
        ...(path === '/upload' && body && { 'Content-Length': String(body.length) }),
      },
      ...(body && { body }),
      ...(signal && { signal }),
    })
  }
  const good = async (response: Response) => {
    const answer = await response.json()
    expect(answer, JSON.stringify(answer)).toMatchObject({ ok: true })
    return answer
  }
  return {
    world,
    dataDir,
    ask,
    open: async (url, more) => good(await ask('/session', { url, ...more })),
    act: async (sessionId, action, more) => good(await ask('/act', { sessionId, action, ...more })),
    async end() {
      await app.close()
      comeBack()
      await world.close()
      rmSync(dataDir, { recursive: true, force: true, maxRetries: 5 })
    },
  }
}

/** The path of a script that starts the browser. */
function starterIn(folder: string, flags: string, chromium?: string): string {
  const path = join(folder, 'start-browser')
  const start = (one: string) =>
    `exec '${one}' "$@" ${fewerProcesses} ${one === inject('shell') ? inOneBrowser.join(' ') : ''} ${flags}`
  const [shell, own] = [start(inject('shell')), start(inject('chromium'))]
  const choice = `case "$*" in */${plain.profile}*\\ *) ${shell} ${oneProcess} ;; */${apart.profile}\\ *) ${shell} ;; *) ${own} ;; esac`
  writeFileSync(path, `#!/bin/sh\n${chromium ? start(chromium) : choice}\n`, { mode: 0o755 })
  return path
}
