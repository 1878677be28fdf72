import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect } from 'vitest'
import type { Acted, SessionOpened } from '#rules/wire/live-view-routes'
import { createApp } from '../../server/app'
import { readSettings } from '../../server/settings'
import { clientToken } from '../../server/store'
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

export async function startBrowserApp(chromium: string): Promise<BrowserApp> {
  const world = await startOutsideWorld()
  const comeBack = leadOutside(Number(world.settings.OUTSIDE_PORT))
  const dataDir = mkdtempSync(join(tmpdir(), 'vexora-'))
  const app = createApp(
    readSettings({ DATA_DIR: dataDir, CHROME_PATH: chromium, WEB_SEARCH_URL: 'http://find.example/' }),
  )
  const token = clientToken(dataDir)
  const ask: BrowserApp['ask'] = async (path, body, device = 'one', signal) =>
    app.request(`http://localhost/live-view${path}`, {
      method: body ? 'POST' : 'GET',
      headers: {
        'X-Vexora-Client': token,
        'X-Vexora-User-Key': device,
        'X-Vexo-Install': device,
        'X-Vexo-Secret': `secret of ${device}`,
        'Content-Type': 'application/json',
      },
      ...(body && { body: JSON.stringify(body) }),
      ...(signal && { signal }),
    })
  const good = async (response: Response) => {
    const answer = await response.json()
    expect(answer).toMatchObject({ ok: true })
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
