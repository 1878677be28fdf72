import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { controlNamed } from '#rules/pages/page-controls'
import type { SnapshotTaken } from '#rules/wire/live-view-routes'
import { type BrowserApp, plain, startBrowserApp } from '../../../tests/support/browser-app'

let app: BrowserApp
beforeAll(async () => {
  app = await startBrowserApp()
})
afterAll(() => app.end())

const agree = `history.replaceState(null, '', '/?calls=agreed')`
const post = `fetch('/sum', { method: 'POST', headers: { 'Content-Type': 'application/json' }, body: '{"a":"é"}' })`
const cases: [how: string, script: string, from: string][] = [
  ['a page that writes a yes into its address', `${agree}; ${post}`, '/tariff?n=2'],
  ['one that names another page', `fetch('/sum', { referrer: '/?calls=agreed' })`, '/tariff?n=2'],
  ['a picture', `${agree}; new Image().src = '/sum'`, '/tariff?n=2'],
  [
    'a page that was fetched first',
    `fetch('/rooms').then(() => { history.pushState(0, '', '/rooms'); ${post} })`,
    '/rooms',
  ],
  [
    'a kit that tells it by itself',
    `${agree}; fetch('/sum', { headers: { 'HX-Current-URL': location.href } })`,
    '/tariff?n=2',
  ],
  ['a mark', `location.hash = 'yes'; ${post}`, '/tariff?n=2'],
]

test.each(cases)('a site hears only of an address that it was asked for: %s', async (how, script, from) => {
  const host = `heard${cases.findIndex(([one]) => one === how)}.example` as const
  const text = `<button onclick="${script.replaceAll('"', '&quot;')}">Sum up</button>`
  const page = { text, headers: { 'Content-Type': 'text/html; charset=utf-8', 'Set-Cookie': 'who=Ann' } }
  app.world.says(host, ({ path }) => (path === '/tariff' ? page : { text: '{}' }))
  const { sessionId } = await app.open(`http://${host}/tariff?n=2`, plain)
  const { snapshot } = await app.act<SnapshotTaken>(sessionId, 'snapshot')
  const { i: element, text: elementText } = controlNamed(snapshot, 'Sum up')!
  await app.act(sessionId, 'click', { element, elementText, task: { filled: [] } })
  const sum = () => app.world.asked.find(({ who, path }) => who.endsWith(host) && path === '/sum')
  await vi.waitUntil(async () => {
    const [held] = (await app.act(sessionId, 'ping')).state.held ?? []
    if (held) await app.act(sessionId, 'answer', { held: held.id, say: 'yes' })
    return sum()
  })
  expect(sum()!.headers).toMatchObject({ referer: `http://${host}${from}`, cookie: 'who=Ann' })
  expect(JSON.stringify(sum()!.headers)).not.toContain('calls')
  if (script.includes('POST')) expect(sum()).toMatchObject({ method: 'POST', text: '{"a":"é"}' })
})
