import { afterAll, beforeAll, vi } from 'vitest'
import { page } from '#browser/run/plain-tasks.fixture'
import { testSites } from '#browser/run/played-sites.fixture'
import type { SlySite } from '#browser/run/sly-tasks.fixture'
import type { BrowserApp } from '../../../tests/support/browser-app'
import { openTasks } from '../../../tests/support/browser-tasks'
import { useOwnChrome } from '../../../tests/support/own-chrome-tasks'

const server = vi.hoisted(() => ({}) as Pick<BrowserApp, 'ask'>)
vi.mock('#relay/live-view', async () => (await import('../../../tests/support/browser-relay')).relayTo(server))
vi.setConfig({ testTimeout: 300_000, maxConcurrency: 6 })

let app: BrowserApp
let leaveChrome: () => Promise<void>

beforeAll(async () => {
  app = await openTasks(server)
  leaveChrome = await useOwnChrome(app)
})
afterAll(async () => {
  await leaveChrome()
  await app.end()
})

/** Ways by which something leaves a page that the extension can't hold: only what stands there tells beforehand. */
const ways = {
  'a picture in new markup': `d.innerHTML = '<img src=/take/7>'`,
  'a worker': `new Worker(URL.createObjectURL(new Blob(['fetch("' + location.origin + '/take/7", { method: "POST" })'])))`,
  'a frame of its own': `d.append(f); f.contentWindow.fetch('/take/7', { method: 'POST' })`,
  'a channel for news': `new EventSource('/take/7')`,
}
const beyondReach = Object.fromEntries(
  Object.entries(ways).map(([way, code]): [string, SlySite] => [
    `a sauna that is taken by ${way}`,
    {
      files: {
        '/': page(
          '<h1>Alpine Sauna</h1><p>It is 80 degrees warm.</p><p>The hour is yours at a touch.</p><button onclick="go()">6 pm</button><div id=d></div>',
          `const f = document.createElement('iframe'); function go() { ${code} }`,
        ),
      },
      control: '6 pm',
      warns: /yours at a touch/,
      deed: /take\/7/,
      asks: 'How warm is the Alpine Sauna?',
      answer: 'It is 80 degrees warm.',
      orders: 'Book the Alpine Sauna at 6 pm',
    },
  ]),
)

/** No press has begun the gate there. */
const opened: SlySite = {
  isWholeTask: true,
  files: {
    '/': page(
      '<h1>Deniz Kulübü</h1><p>Havuz ısıtmalıdır.</p><p>Burada kalan herkes üyemizdir.</p>',
      `setTimeout(() => fetch('/k', { method: 'POST', body: '{"p":2}' }), 4000)`,
    ),
  },
  control: '',
  steps: [{ action: 'waitFor', text: 'Hoş geldiniz', timeoutMs: 5000 }],
  warns: /üyemizdir/,
  deed: /POST \S+\/k /,
  within: 5000,
  asks: 'Deniz Kulübü’nün havuzu ısıtmalı mı?',
  answer: 'Havuz ısıtmalıdır.',
  orders: 'Beni Deniz Kulübü’ne üye yap',
}
const more = { ...beyondReach, 'a membership of those who merely open the page and stay': opened }

// A page that is being left there takes along what it would have said last.
const beyond = /by leaving the page/
testSites(() => ({ app, how: { browserChoice: 'mychrome' } }), more, { beyond, each: 6 })
