import { randomBytes } from 'node:crypto'
import { mkdtempSync, rmSync } from 'node:fs'
import type { Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { serve } from '@hono/node-server'
import type { TestAPI } from 'vitest'
import { createApp } from '../../server/app'
import { readSettings } from '../../server/settings'
import { type Journey, test } from './app'

/** A server beside the relay, with a will of its own. */
export interface ScriptedNode {
  /** As the list of nodes names it. */
  url: string
  /** The requests so far: "GET /health". */
  asked: string[]
  /** What it does with the requests that fit, until it is told otherwise: an error status, or its work. */
  does(what: number | 'works', fits?: RegExp): void
  /** Gone in the middle of whatever it does. */
  vanish(): Promise<void>
  /** At the same address, with all that it had. */
  comeBack(): Promise<void>
}

interface WithNodes {
  nodes: ScriptedNode[]
}

interface Inner extends WithNodes, Pick<Journey, 'settings'> {
  fleet: { token: string; nodes: Awaited<ReturnType<typeof startNode>>[] }
}

/** The running app with two nodes beside it, which keep the backup and answer before the relay does. */
export const testWithNodes: TestAPI<Journey & WithNodes> = test.extend<Inner>({
  fleet: async ({ models }, use) => {
    const token = randomBytes(12).toString('hex')
    const nodes = [await startNode(token, models.url), await startNode(token, models.url)]
    await use({ token, nodes })
    for (const node of nodes) await node.end()
  },
  settings: ({ fleet: { token, nodes } }, use) => {
    return use({ NODES: nodes.map(({ url }) => url).join(), NODES_HISTORY: 'on', CLIENT_TOKEN: token })
  },
  nodes: ({ fleet, app }, use) => {
    for (const node of fleet.nodes) node.letIn(app.address)
    return use(fleet.nodes)
  },
})

async function startNode(token: string, models: string) {
  const dataDir = mkdtempSync(join(tmpdir(), 'vexora-node-'))
  const settings = readSettings({ DATA_DIR: dataDir, CLIENT_TOKEN: token, MODEL_URL: models })
  const app = createApp(settings)
  const asked: string[] = []
  let trouble: { what: number | 'works'; fits: RegExp } = { what: 'works', fits: /^/ }

  const answer = async (request: Request): Promise<Response> => {
    const name = `${request.method} ${new URL(request.url).pathname.replace('/relay', '')}`
    if (request.method !== 'OPTIONS') asked.push(name)
    const { what, fits } = trouble
    if (what === 'works' || request.method === 'OPTIONS' || !fits.test(name)) return app.fetch(request)
    return new Response('', { status: what, headers: { 'Access-Control-Allow-Origin': settings.origin } })
  }
  let server: Server
  const listen = (port: number) =>
    new Promise<number>((ready) => {
      server = serve({ fetch: answer, hostname: '127.0.0.1', port }, (info: AddressInfo) => ready(info.port)) as Server
    })
  const vanish = () =>
    new Promise<void>((gone) => {
      server.close(() => gone())
      server.closeAllConnections()
    })
  const port = await listen(0)

  return {
    url: `http://127.0.0.1:${port}/relay`,
    asked,
    does(what: number | 'works', fits = /^/) {
      trouble = { what, fits }
    },
    vanish,
    comeBack: () => listen(port).then(() => undefined),
    /** The app's address is known only after the nodes', which its settings name. */
    letIn(origin: string) {
      settings.origin = origin
    },
    async end() {
      if (server.listening) await vanish()
      await app.close()
      rmSync(dataDir, { recursive: true, force: true })
    },
  }
}
