/*
 * Checks that a request to another host stays back until the user says yes, and that this host's
 * own answer to the preflight then decides what follows. The browser cases compare what the host
 * has received before the yes and after the page's fetch has settled. The last test drives
 * `openAnnounced` by hand, where each step relies on what the one before stored.
 */
import { expect, test } from 'vitest'
import { openAnnounced } from './announced'
import { app, hostFor, pause, playSlySites, until, visit } from './sly-sites.fixture'

playSlySites()

/**
 * Names no methods, so a preflight answered with just this makes the browser refuse DELETE.
 */
const welcome = { 'Access-Control-Allow-Credentials': 'true', 'Access-Control-Allow-Headers': 'x-plan,content-type' }

test.concurrent.for<[how: string, method: string, headers: Record<string, string>, arrived: string[], more?: string]>([
  ['with its details', 'PUT', { ...welcome, 'Access-Control-Allow-Methods': 'PUT' }, ['OPTIONS', 'PUT gold']],
  ['and gets nothing that it doesn’t take', 'DELETE', welcome, ['OPTIONS']],
  [
    'also from a page that takes no redirect',
    'PUT',
    { ...welcome, 'Access-Control-Allow-Methods': 'PUT' },
    ['OPTIONS', 'PUT gold'],
    `redirect: 'error', `,
  ],
])(
  'another host hears of an order only after the yes, %s',
  async ([, method, headers, arrived, more = ''], context) => {
    const [host, other] = [hostFor(), hostFor()]
    app.world.says(other as 'a.example', (asked) => ({
      status: asked.method === 'OPTIONS' ? 204 : 200,
      text: asked.method === 'OPTIONS' ? '' : '{}',
      headers: { ...headers, 'Access-Control-Allow-Origin': `http://${host}` },
    }))
    const how = `{ ${more}method: '${method}', credentials: 'include', headers: { 'X-Plan': 'gold' }, body: new Blob(['gold']) }`
    const order = `fetch('http://${other}/members/5512?plan=gold', ${how}).then(() => { document.title = 'done' }, () => { document.title = 'failed' })`
    const page = `<!doctype html><meta charset=utf-8><button onclick="order()">Join</button><script>const order = () => ${order}</script>`
    const { press, held, answer, read } = await visit(context, { '/': page }, host)
    const heard = () =>
      app.world.asked.flatMap(({ who, method, text }) => (who === other ? [`${method} ${text}`.trim()] : []))
    await press('Join')
    await until(held)
    // An order that leaves too early needs time to arrive, or the empty list would prove nothing.
    await pause(300)
    expect(heard()).toEqual([])
    await answer('yes')
    await until(async () => /done|failed/.test((await read()).title))
    expect(heard()).toEqual(arrived)
  },
)

test('what another host doesn’t take has been refused, also where that one has broken down', () => {
  const heard: number[] = []
  const out = { isDeed: true, hear: (status: number) => void heard.push(status), fail: () => undefined }
  const announced = openAnnounced()
  const order = { method: 'POST', url: 'https://api.example/orders', headers: {} }
  const question = { ...order, method: 'OPTIONS', headers: { 'Access-Control-Request-Method': 'POST' } }
  announced.welcome(question)
  announced.lead(order, '1', { ...out, answer: () => undefined })
  // The empty number makes `take` find the order by that key; 503 is at least 400, so it is heard
  // as 403.
  announced.take(question, '')!.out!.hear(503)
  expect(heard).toEqual([403])
})
