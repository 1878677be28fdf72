import type { BrowserApp } from './browser-app'

/** What stands in for `#relay/live-view` where a test has the server itself. */
export const relayTo = (server: Pick<BrowserApp, 'ask'>) => ({
  async lvPost5(path: string, body?: Record<string, unknown>) {
    const answer = await (await server.ask(path, body)).json()
    if (answer.ok) return answer
    throw Object.assign(new Error(answer.error), { code: answer.code })
  },
  lvStreamFetch76: async () => ({ ok: false, status: 501 }),
})
