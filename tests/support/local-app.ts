import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { onTestFinished } from 'vitest'
import { type App, createApp } from '../../server/app'
import { readSettings } from '../../server/settings'
import { clientToken } from '../../server/store'

export interface LocalApp extends App {
  dataDir: string
  /** Asks as the page does: with the client token, and with a body as JSON. */
  ask(path: string, options?: { method?: string; body?: unknown; headers?: Record<string, string> }): Promise<Response>
}

/** What shows the server which device asks. */
export function deviceHeaders(name: string): Record<string, string> {
  return { 'X-Vexo-Install': `ins_${name}`, 'X-Vexo-Secret': `secret of ${name}` }
}

/** Site, relay and live-view worker without a port, for tests of their routes. */
export function localApp(settings: Record<string, string> = {}, builtPage?: string, formerPages?: string[]): LocalApp {
  const dataDir = settings.DATA_DIR ?? mkdtempSync(join(tmpdir(), 'vexora-'))
  const app = createApp(readSettings({ DATA_DIR: dataDir, ...settings }), builtPage, formerPages)
  const token = clientToken(dataDir)
  onTestFinished(async () => {
    await app.close()
    rmSync(dataDir, { recursive: true, force: true })
  })
  return {
    ...app,
    dataDir,
    async ask(path, { method, body, headers } = {}) {
      return app.request(`http://localhost${path}`, {
        method: method ?? (body === undefined ? 'GET' : 'POST'),
        headers: { 'X-Vexora-Client': token, 'Content-Type': 'application/json', ...headers },
        ...(body !== undefined && { body: JSON.stringify(body) }),
      })
    },
  }
}
