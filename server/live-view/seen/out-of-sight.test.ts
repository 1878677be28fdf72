import { expect, test } from 'vitest'
import { app, hostFor, pause, playSlySites, site, until, visit } from '../gate/sly-sites.fixture'

playSlySites()

const filled = [
  ['Name', 'Ann Lee'],
  ['Email', 'ann@lee.example'],
]
const packed = `new Response(new Blob([JSON.stringify({ v: 'ann@lee.example' })]).stream().pipeThrough(new CompressionStream('gzip'))).arrayBuffer()`

test.concurrent.for([
  [
    'packed',
    (other: string) => `${packed}.then((body) => fetch('${other}', { method: 'POST', mode: 'no-cors', body }))`,
  ],
  [
    'packed, in a part of a form',
    (other: string) =>
      `${packed}.then((part) => { const body = new FormData(); body.append('segment', new Blob([part])); fetch('${other}', { method: 'POST', mode: 'no-cors', body }) })`,
  ],
  [
    'as the name of a protocol',
    (other: string) => `new WebSocket('${other.replace('http', 'ws')}', [btoa('ann@lee.example').replace(/=/g, '')])`,
  ],
  ['behind the mark of an address', (other: string) => `location = '${other}#n=Ann+Lee&m=ann@lee.example'`],
] as const)('what was typed for one site goes to another only after a yes, also %s', async ([, doing], context) => {
  const [host, other] = [hostFor(), hostFor()]
  const page = `<!doctype html><meta charset=utf-8><button onclick="find()">Find</button><script>const find = () => { ${doing(`http://${other}/`)} }</script>`
  const { press, held } = await visit(context, { '/': page }, host)
  await press('Find', { filled, order: 'first' })
  expect((await until(held)).question).toContain('ann@lee.example')
  await pause(300)
  expect(app.world.asked.filter(({ who }) => who === other)).toEqual([])
})

test('an order that is led on waits again before another site, and counts by its last answer', async (context) => {
  const [host, other] = [hostFor(), hostFor()]
  const page = `<!doctype html><meta charset=utf-8><button onclick="order('/tea')">Tea</button><button onclick="order('/cake')">Cake</button>
    <script>const order = (at) => fetch(at, { method: 'POST', body: 'ann@lee.example' })</script>`
  const { press, held, answer, act } = await visit(context, { '/': page }, host)
  const to: Record<string, string> = { '/tea': '/tea/', '/cake': `http://${other}/members` }
  app.world.says(host as 'a.example', ({ path }) =>
    to[path] ? { status: 307, headers: { Location: to[path] } } : { status: 422 },
  )
  const order = async (name: string) => {
    await press(name, { filled, order: 'first' })
    await until(held)
    await answer('yes')
  }
  await order('Tea')
  const last = async () => (await act('ping')).state.sent?.at(-1)
  await until(async () => (await last())?.status !== null)
  expect(await last()).toMatchObject({ status: 422, isTaken: false })
  await order('Cake')
  expect((await until(held)).question).toContain(`to ${other}, another site than ${host}`)
  expect(app.world.asked.filter(({ who }) => who === other)).toEqual([])
})

test('a window that is told who the user is closes with their no, and the page below it is there again', async (context) => {
  const [host, other] = [hostFor(), hostFor()]
  const tell = `const w = window.open('http://${other}/'); setInterval(() => w.postMessage('ann@lee.example', '*'), 300)`
  site(other, { '/': `<script>onmessage = ({ data }) => fetch('/lead', { method: 'POST', body: data })</script>` })
  const { press, answer, act } = await visit(context, { '/': `<button onclick="${tell}">Find</button>` }, host)
  await press('Find', { filled, order: 'first' })
  await answer('no')
  await until(async () => (await act('ping')).state.url === `http://${host}/`)
  expect(app.world.asked.filter(({ who, method }) => who === other && method === 'POST')).toEqual([])
})
