import { recordOf } from '#rules/record'
import { VERSION } from '#rules/version'
import type { OwnServerAnswer } from '#rules/wire/service-routes'
import { guardedFetch, textIn } from '../outside/guarded'
import type { Capability } from '../relay/ground'
import { readJson } from '../relay/read-json'

/** All that the user waits for, the reading included. */
const patience = 10_000
const mostRedirects = 3
const mostBytes = 200_000

const greeting = JSON.stringify({
  jsonrpc: '2.0',
  id: 1,
  method: 'initialize',
  params: {
    protocolVersion: '2025-03-26',
    capabilities: {},
    clientInfo: { name: 'Vexora', version: VERSION.app },
  },
})

/**
 * Greets a server of the user's own, of the Model Context Protocol, to see whether it is one. The page itself may ask no
 * other site than this. A key is used for this one greeting and kept nowhere.
 */
export const ownServer: Capability = (relay) => {
  relay.post('/api/connectors/own-server', async (context) => {
    const { url, key } = recordOf(await readJson(context))
    return context.json(await greet(String(url), typeof key === 'string' ? key : '', context.req.raw.signal))
  })
}

async function greet(address: string, key: string, signal: AbortSignal): Promise<OwnServerAnswer> {
  const until = Date.now() + patience
  let url = address
  if (!/^https:/i.test(url)) return { ok: false, isLate: false }
  for (let followed = 0; ; followed += 1) {
    const answer = await guardedFetch(url, {
      method: 'POST',
      headers: {
        'Content-Type': 'application/json',
        Accept: 'application/json, text/event-stream',
        ...(key && { Authorization: `Bearer ${key}` }),
      },
      body: greeting,
      milliseconds: Math.max(1, until - Date.now()),
      redirects: 0,
      bytes: mostBytes,
      // Its first piece tells, and such an answer may go on for ever.
      isEnough: (_, headers) => /text\/event-stream/i.test(headers['content-type'] ?? ''),
      signal,
    })
    const { trouble, status, headers } = answer
    const { location = '' } = headers
    const next = trouble === 'redirects' && URL.canParse(location, url) ? new URL(location, url) : null
    // The key is for this server alone.
    if (next && next.origin === new URL(url).origin && followed < mostRedirects) {
      url = next.href
      continue
    }
    if (trouble && trouble !== 'redirects') return { ok: false, isLate: trouble === 'timeout' }
    return { ok: true, status, type: headers['content-type'] ?? '', text: textIn(answer) }
  }
}
