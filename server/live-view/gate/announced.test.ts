import { expect, test } from 'vitest'
import { openAnnounced } from './announced'
import { app, hostFor, pause, playSlySites, until, visit } from './sly-sites.fixture'

playSlySites()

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
    const order = `fetch('http://${other}/members/5512?plan=gold', ${how}).then(({ redirected }) => { document.title = redirected ? 'done elsewhere' : 'done' }, () => { document.title = 'failed' })`
    const page = `<!doctype html><meta charset=utf-8><button onclick="order()">Join</button><script>const order = () => ${order}</script>`
    const { press, held, answer, read } = await visit(context, { '/': page }, host)
    const heard = () =>
      app.world.asked.flatMap(({ who, method, text }) => (who === other ? [`${method} ${text}`.trim()] : []))
    await press('Join')
    await until(held)
    await pause(300)
    expect(heard()).toEqual([])
    await answer('yes')
    const came = await until(async () => /done.*|failed/.exec((await read()).title)?.[0])
    expect(came).toBe(arrived.length > 1 ? 'done' : 'failed')
    expect(heard()).toEqual(arrived)
  },
)

test.concurrent.for([
  ['manual', `method: 'PUT', headers: { 'X-Plan': 'gold' }, body: 'gold'`, 'opaqueredirect 0 /members'],
  ['manual', `method: 'POST', body: 'gold'`, 'opaqueredirect 0 /members'],
  ['manual', `method: 'PUT', body: 'gold'`, 'opaqueredirect 0 /members', 'as a whole'],
  ['error', `method: 'PUT', headers: { 'X-Plan': 'gold' }, body: 'gold'`, 'failed'],
  ['follow', `method: 'PUT', headers: { 'X-Plan': 'gold' }, body: 'gold'`, 'cors 200 /thanks'],
] as const)(
  'where another host leads on, a page gets as far as it has wanted: “%s”, with %s',
  async ([redirect, how, came, isWhole], context) => {
    const [host, other] = [hostFor(), hostFor()]
    const headers = {
      ...welcome,
      'Access-Control-Allow-Methods': 'PUT',
      'Access-Control-Allow-Origin': `http://${host}`,
    }
    app.world.says(other as 'a.example', ({ method, path }) => {
      if (method === 'OPTIONS') return { status: 204, headers }
      return path === '/members'
        ? { status: 307, headers: { ...headers, Location: '/thanks' } }
        : { text: '{}', headers }
    })
    const tell = `({ type, status, url }) => { document.title = [type, status, new URL(url).pathname].join(' ') }`
    const asked = `'http://${other}/members', { ${how}, redirect: '${redirect}', credentials: 'include' }`
    const order = `fetch(${isWhole ? `new Request(${asked})` : asked}).then(${tell}).catch(() => { document.title = 'failed' })`
    const page = `<!doctype html><meta charset=utf-8><title></title><button onclick="order()">Join</button><script>const order = () => ${order}</script>`
    const { press, answer, read } = await visit(context, { '/': page }, host)
    await press('Join')
    await answer('yes')
    expect(await until(async () => (await read()).title)).toBe(came)
    const thanks = app.world.asked.filter(
      ({ who, path, method }) => who === other && path === '/thanks' && method !== 'OPTIONS',
    )
    expect(thanks).toHaveLength(redirect === 'follow' ? 1 : 0)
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
  announced.take(question, '')!.out!.hear(503)
  expect(heard).toEqual([403])
})
