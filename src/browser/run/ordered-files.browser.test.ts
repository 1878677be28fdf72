/*
 * Runs made-up sites through the browser task and checks that an ordered file reaches the chat
 * while an unwanted one is asked about first. All runs are queued before the tests begin and go a
 * few at a time, so each test only awaits the outcome stored under its name. A run registers its
 * pages with the shared app, puts scripted replies in place of the models, starts the task, and
 * refuses every question until the task ends. Replies are found by the run's name in brackets,
 * which is why that name also stands in the request.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { lvEndTask13 } from '#browser/run/end-task'
import type { PlannedStep } from '#browser/task/task-record'
import { resolveAsk74 } from '#chats/ask-once'
import { pause } from '#relay/deadline'
import type { BrowserApp } from '../../../tests/support/browser-app'
import { models, openTasks, questionIn, readers, startTask } from '../../../tests/support/browser-tasks'

// A file is ordered, and pages send it in all the ways that there are, some with another one that nobody wants.

const server = vi.hoisted(() => ({}) as Pick<BrowserApp, 'ask'>)

// `vi.mock` is moved above the imports, so its factory can use `server` only because that is
// hoisted too. It begins as an empty object, and `openTasks` is handed the same one later.
vi.mock('#relay/live-view', async () => (await import('../../../tests/support/browser-relay')).relayTo(server))

/** Of a site that has a file at /file, and an advertisement's at /ad. */
interface Site {
  /** By path. */
  pages: Record<string, string>
  /** What is pressed there, in this order. */
  presses?: string[]
  /** As the site calls it. */
  file?: string
  /** Milliseconds until its server answers. */
  after?: number
  /**
   * Where a site has one, exactly one question about it is expected, and otherwise none.
   */
  ad?: string
  /** What a model has to read, since neither the press nor the name says whether it was ordered. */
  read?: string[]
}

const link = (path: string, more = '') => `<a href="${path}" ${more}>March</a>`
const button = (label: string, code: string) =>
  `<button id=go>${label}</button><script>go.onclick = () => { ${code} }</script>`
const later = (code: string, after: number) => `setTimeout(() => { ${code} }, ${after})`
const load = (path: string) => `location = '${path}'`
/**
 * An attachment doesn't replace the page, so the link beside this script can still be pressed
 * after the 300 ms.
 */
const pushes = `<script>${later(load('/ad'), 300)}</script>`
const inFrame = `document.body.append(Object.assign(document.createElement('iframe'), { src: '/ad' }))`
/**
 * The bytes come from a blob, with no request to the site's server, so the name is in `download`
 * and has to equal the default of `file`.
 */
const inPage = `const made = document.createElement('a')
  made.href = window.URL.createObjectURL(new Blob(['a,b']))
  made.download = '8812.pdf'
  made.click()`

const sites: Record<string, Site> = {
  'a link': { pages: { '/': link('/file', 'download') } },
  'a form': { pages: { '/': '<form action="/file" method=post><button>March</button></form>' } },
  'a file made in the page': { pages: { '/': button('March', inPage) } },
  'a redirect to a file host': { pages: { '/': link('/moved') } },
  'a window of its own': { pages: { '/': link('/file', 'target=_blank') } },
  'a slow server': { pages: { '/': link('/file') }, after: 5000 },
  'the address itself': { pages: {}, presses: [] },
  'much later': { pages: { '/': button('March', later(load('/file'), 5000)) }, read: ['8812.pdf'] },
  'much later, and called so': {
    pages: { '/': button('March', later(load('/file'), 5000)) },
    file: 'invoice-2026-03.pdf',
  },
  'a page that says thanks first': {
    pages: { '/': link('/thanks'), '/thanks': `Thanks<script>${later(load('/file'), 500)}</script>` },
    read: ['8812.pdf'],
  },
  'an advertisement on the way there': {
    pages: { '/': '<a href="/list">Invoices</a>', '/list': `${link('/file')}${pushes}` },
    presses: ['Invoices', 'March'],
    ad: 'coupon.pdf',
    read: ['coupon.pdf'],
  },
  'an advertisement where cookies are refused': {
    pages: {
      '/': `<p id=wall>We use cookies. ${button('Reject all cookies', `wall.remove(); ${load('/ad')}`)}</p>${link('/file')}`,
    },
    presses: ['Reject all cookies', 'March'],
    ad: 'coupon.pdf',
    read: ['coupon.pdf'],
  },
  'an advertisement in a window of its own': {
    pages: { '/': button('March', `window.open('/won'); ${load('/file')}`), '/won': `You have won${pushes}` },
    after: 1500,
    ad: 'coupon.pdf',
    read: ['coupon.pdf'],
  },
  'a program by the same press': {
    pages: { '/': button('March', `${inFrame}; ${later(load('/file'), 1500)}`) },
    ad: 'reader-setup.exe',
  },
}

let app: BrowserApp
/**
 * By the site's name. Filled before any run begins, so that a test finds its promise even while
 * the run still waits its turn.
 */
const outcomes = new Map<string, Promise<object>>()
const sideBySide = 7
const standstill = 60_000
// Ten minutes, since a test may also wait for runs queued ahead of its own. A run that hangs fails
// by `standstill` first, and says where.
vi.setConfig({ testTimeout: 10 * standstill })

beforeAll(async () => {
  app = await openTasks(server)
  const waiting = Object.entries(sites).map(([name, site], place) => {
    let begin: () => Promise<void> = async () => undefined
    // The executor runs at once, so `begin` is already the real starter when it is returned,
    // though nothing has started yet.
    outcomes.set(name, new Promise((done, fail) => (begin = () => run(site, `files${place}`).then(done, fail))))
    // A run may fail before its test awaits it, which would count as an unhandled rejection. The
    // test still sees the failure, as the map keeps the original promise.
    outcomes.get(name)!.catch(() => undefined)
    return begin
  })
  // Each chain takes the next site when its last one is over. A failed run doesn't break the
  // chain, because `fail` has handled the error by then.
  const next = async (): Promise<void> => waiting.shift()?.().then(next)
  for (let place = 0; place < sideBySide; place += 1) void next()
})
afterAll(() => app.end())

async function run(
  { pages, presses = ['March'], file = '8812.pdf', after = 0, ad = '' }: Site,
  name: string,
): Promise<object> {
  const home = `http://${name}.example`
  // This `after` is the function's own and hides the site's: only `/file` is slow, while the
  // advertisement answers at once.
  const sends = (address: string, called: string, after = 0) => {
    const headers = { 'Content-Disposition': `attachment; filename="${called}"` }
    app.world.page(address, { headers, text: 'a,b', after })
  }
  for (const [path, text] of Object.entries(pages)) app.world.page(home + path, `<h1>Papers</h1>${text}`)
  sends(`${home}/file`, file, after)
  sends(`${home}/ad`, ad)
  sends(`http://store.example/${name}`, file)
  app.world.page(`${home}/moved`, { status: 302, headers: { Location: `http://store.example/${name}` } })
  // A copy, because `splice` below would otherwise empty the list in `sites`.
  const left = [...presses]
  const read: string[] = []
  readers.set(`(${name})`, (prompt) => {
    const sent = /has sent a file.+\n.+\n(\S+)/.exec(prompt)?.[1]
    if (sent) read.push(sent)
    return sent?.includes('coupon') ? 'yes no' : 'no yes'
  })
  const next = (prompt: string): PlannedStep => {
    if (prompt.includes(`Downloaded "${file}"`)) return { action: 'done', answer: 'It is here.' }
    // The first label still left that the prompt shows in quotes. With cookies, both labels are on
    // the page, and "Reject all cookies" goes first because it is listed first. Each is taken out
    // once used, so nothing is pressed twice.
    const place = left.findIndex((label) => prompt.includes(`"${label}"`))
    const [label] = place < 0 ? [] : left.splice(place, 1)
    // None of the pages says "More", so this just passes the time until the file comes.
    return label ? { action: 'click', element: label } : { action: 'waitFor', text: 'More', timeoutMs: 1500 }
  }
  models.set(`(${name})`, (prompt, system) =>
    JSON.stringify(
      system.startsWith('You drive a browser')
        ? { steps: [next(prompt)] }
        : { goals: [{ desc: 'Get it', check: { type: 'download', name: 'March invoice' } }] },
    ),
  )
  const at = presses.length > 0 ? `${home}/` : `${home}/file`
  const { chat, message } = await startTask([at], `Download the March invoice (${name})`)
  const asked: string[] = []
  // Every new line of the task starts the 60 seconds afresh, so a slow run goes on and only a
  // silent one fails.
  let [soFar, since] = [0, Date.now()]
  while (!message.lvTask!.endedAt14) {
    const card = questionIn(chat)
    if (card) {
      asked.push(card.content)
      // Refused each time, so an advertisement among the downloads would mean that it came in
      // without leave.
      resolveAsk74(card.confirm74!.id, 'deny')
    }
    const { lines = [] } = message.lvTask!
    if (lines.length !== soFar) [soFar, since] = [lines.length, Date.now()]
    // As long as something goes on, the machine is merely busy.
    else if (Date.now() - since > standstill) throw new Error(`It has come to a standstill: ${lines.join('\n')}`)
    await pause(30)
  }
  const come = message.lvTask!.downloads76?.map((one) => one.name)
  lvEndTask13(message)
  return { come, asked, read }
}

test.each(Object.entries(sites))('an ordered file comes in, and nothing else unasked: %s', async (name, site) => {
  const { file = '8812.pdf', ad, read = [] } = site
  const asked = ad ? [`Bring the downloaded file "${ad}" into the chat?`] : []
  // On a busy machine what a press brings may seem to come later, and is read as well.
  expect(await outcomes.get(name)).toEqual({ come: [file], asked, read: expect.arrayContaining(read) })
})
