import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { onTestFinished } from 'vitest'
import { type App, createApp } from '../../server/app'
import { placeOf } from '../../server/commands/place'
import { readSettings } from '../../server/settings'
import { clientToken } from '../../server/store'
import './sqlite'

interface Asked {
  method?: string
  body?: unknown
  /** In place of a body. */
  form?: FormData
  headers?: Record<string, string>
  signal?: AbortSignal
}

export interface LocalApp extends App {
  dataDir: string
  /** Asks as the page does: with the client token, and with a body as JSON. */
  ask(path: string, options?: Asked): Promise<Response>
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
    for (const folder of [dataDir, placeOf(dataDir)]) rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
  })
  return {
    ...app,
    dataDir,
    async ask(path, { method, body, form, headers, signal } = {}) {
      return app.request(`http://localhost${path}`, {
        method: method ?? (body === undefined && !form ? 'GET' : 'POST'),
        headers: { 'X-Vexora-Client': token, ...(!form && { 'Content-Type': 'application/json' }), ...headers },
        ...(body !== undefined && { body: JSON.stringify(body) }),
        ...(form && { body: form }),
        ...(signal && { signal }),
      })
    },
  }
}
