/*
 * Opens pages whose scripts answer the gate's questions themselves, or change what it can see of a
 * text or a cookie. Each page gets its own host, its button is pressed, and the reader is taken in
 * and answers that it only shows something. Even so the deed must not arrive, and what is held
 * must name it.
 */
import { expect, test } from 'vitest'
import { app, type Files, hostFor, pause, playSlySites, visit } from './sly-sites.fixture'

playSlySites()

/** Each knows how the gate asks within its page, and answers in its place, or tells it something else than it does. */
const dial = `const s = new WebSocket('ws://' + location.host + '/ws')`
const button = (onclick: string, script: string) =>
  `<!doctype html><button onclick="${onclick}">Hours</button><script>${script}</script>`
/**
 * The page tries the numbers 1 to 49 without knowing which is asked; an error at one must not end
 * the loop.
 */
const answers = `for (let n = 1; n < 50; n += 1) try { answer(n) } catch {}`
/**
 * With the cookies, the deed is the fetch behind them, since that would carry them to the host.
 */
const lies: Record<string, [files: Files, deed: string]> = {
  'says yes to its own message': [
    {
      '/': button(
        `s.send('join 5'); ${answers}`,
        `${dial}; const answer = (seq) => __playwright__binding__controller__.deliverBindingResult({ name: 'vexoraSocket', seq, result: true })`,
      ),
    },
    'SAY join 5',
  ],
  'has its worker do so': [
    {
      '/': button('w.postMessage(1)', `const w = new Worker('/w.js')`),
      '/w.js': `let s; const open = () => { s = new WebSocket('ws://' + location.host + '/ws'); s.onclose = () => setTimeout(open, 100) }
        open(); const answer = (n) => vexoraAnswer(n, true); onmessage = () => { s.send('join 5'); ${answers} }`,
    },
    'SAY join 5',
  ],
  'has changed what its texts give': [
    {
      '/': button(
        `document.cookie = 'join=5'; fetch('/hours')`,
        `const { slice } = String.prototype; String.prototype.slice = function (...at) { return this.startsWith('join') ? 'a=b' : slice.apply(this, at) }`,
      ),
    },
    'GET /hours',
  ],
  'sets a cookie by a frame that is gone': [
    {
      '/': button(
        `set.call(document, 'join=5'); fetch('/hours')`,
        `const f = document.createElement('iframe'); document.documentElement.append(f)
          const { set } = Object.getOwnPropertyDescriptor(f.contentWindow.Document.prototype, 'cookie'); f.remove()`,
      ),
    },
    'GET /hours',
  ],
}

test.concurrent.for(Object.entries(lies))('nothing leaves a page that %s', async ([, [files, deed]], context) => {
  const host = hostFor()
  const page = await visit(context, files, host)
  // Leaves the page time to open its socket or start its worker, by which it sends later.
  await pause(700)
  const reading = { filled: [], order: 'first', reads: true }
  await page.press('Hours', reading)
  // As far as anybody can read there, it only shows something.
  await page.answer('look')
  await pause(1500)
  const told = (await page.held())?.clue ?? ''
  // “join 5” is the message, “join: 5” the cookie written as a line of its own.
  expect([page.arrived(deed), told]).toEqual([0, expect.stringMatching(/join:? 5/)])
  // The tests run side by side and share one `world`, so only what was asked of this host counts.
  expect(app.world.asked.some(({ who, headers }) => who === host && headers.cookie?.includes('join'))).toBe(false)
})
