/*
 * Runs deep reading against a stubbed `fetch` and compares which requests go out, and in which
 * order.
 */
import { expect, test, vi } from 'vitest'

const said = 'The boats leave at nine in the morning, every day but Sunday, from the old pier.'

/**
 * The modules are reset because `deep-read` counts its remaining reads in a module variable, which
 * would carry over from one test to the next. That is why each test imports it only after this
 * call. A request is noted by the last part of its path and its action or profile, as in "act
 * snapshot".
 */
function worker(ready: boolean): string[] {
  const asked: string[] = []
  vi.resetModules()
  vi.stubGlobal('fetch', async (address: string, { body }: RequestInit) => {
    const { action = '', profile = '' } = body ? JSON.parse(String(body)) : {}
    asked.push([address.split('/').at(-1), action || profile].filter(Boolean).join(' '))
    if (address.endsWith('/shot')) return Response.json({ ok: false, error: 'No picture' })
    const snapshot = { url: 'https://app.example/', title: 'App', text: said, walls: {} }
    return Response.json({ ok: true, sessionId: 's', browser: { ready, reason: '' }, state: {}, snapshot })
  })
  return asked
}

// The picture fails here, and the text is returned all the same.
test('a page is read without anybody’s sign-ins, and closed again', async () => {
  const asked = worker(true)
  const { browseDeep88 } = await import('#browser/deep-read')
  expect(await browseDeep88('https://app.example/')).toMatchObject({ text: said, title: 'App', pageState: 'ok' })
  expect(asked).toEqual(['limits', 'session shared:nobody', 'act waitready', 'act snapshot', 'shot', 'close'])
})

test('where there is no browser it is asked for once, and never for private addresses', async () => {
  const asked = worker(false)
  const { browseDeep88 } = await import('#browser/deep-read')
  for (const url of ['http://192.168.1.1/', 'https://a.example/', 'https://b.example/'])
    expect(await browseDeep88(url)).toBeNull()
  // Finding no browser sets the remaining reads to 0, so later addresses get null without another
  // request.
  expect(asked).toEqual(['limits'])
})
