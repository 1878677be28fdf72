/*
 * Plays one named device towards the local app: the headers made from its name go with what it
 * asks, and a second name gives a second user. `hear` builds on `ask`, and `signIn` on `hear`.
 */
import { deviceHeaders, type LocalApp } from '../../tests/support/local-app'

/** The app on one device, as the server hears it. */
export interface Device {
  headers: Record<string, string>
  ask(path: string, body?: object | FormData): Promise<Response>
  /** The answer's JSON. */
  hear(path: string, body?: object | FormData): Promise<Record<string, unknown>>
  /** Through the test provider, which `TEST_SIGN_IN` turns on. */
  signIn(provider: string, service: string, scopeLevel?: 'read' | 'write'): Promise<void>
}

export function deviceOf(app: LocalApp, name = 'ann'): Device {
  const headers = deviceHeaders(name)
  const ask = (path: string, body?: object | FormData) => {
    if (!(body instanceof FormData)) return app.ask(`/relay/api/${path}`, { headers, ...(body && { body }) })
    return app.ask(`/relay/api/${path}`, { headers, form: body })
  }
  // The status is not looked at, so a refusal is read like any other answer.
  const hear: Device['hear'] = async (path, body) => (await ask(path, body)).json()
  return {
    headers,
    ask,
    hear,
    async signIn(provider, service, scopeLevel = 'read') {
      const state = 's'.repeat(43)
      const { launch_url } = await hear('auth/oauth/start', { provider, service, scopeLevel, state })
      const form = { 'Content-Type': 'application/x-www-form-urlencoded' }
      // Stands in for the user who agrees in the browser, so no device headers go along. The
      // redirect's query holds what `auth/oauth/complete` needs.
      const back = await app.request(String(launch_url), { method: 'POST', headers: form, body: 'answer=allow' })
      await hear('auth/oauth/complete', Object.fromEntries(new URL(back.headers.get('Location')!).searchParams))
    },
  }
}
