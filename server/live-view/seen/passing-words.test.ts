/*
 * Serves small pages whose words vanish within moments, and checks that they still turn up in what
 * is reported afterwards. Each test hands its pages by path to `visit`, opens `/start`, and
 * searches the lines of all pages in the `shown` that an `act` returns. Since a page tells what
 * has gone only a little after the change, two of the tests ask again through `until` rather than
 * once.
 */
import { expect, test } from 'vitest'
import { controlNamed } from '#rules/pages/page-controls'
import type { ShownSince } from '#rules/wire/live-view-routes'
import { pause, playSlySites, until, visit } from '../gate/sly-sites.fixture'

playSlySites()

/**
 * The script stands last, so the elements in `more` exist when it runs, and it reaches them by
 * their bare ids, such as `b` or `w`.
 */
const page = (more: string, script: string) =>
  `<!doctype html><meta charset=utf-8><h1>Fern &amp; Moss</h1>${more}<p>We close at five.</p><script>${script}</script>`
/**
 * Must keep its five words: the case that shows one word at a time counts `at++ % 5` over them.
 */
const notice = 'Touching a plant buys it.'

// Whoever looks on does so every 700 ms at best, and on a busy computer once in ten seconds.
test.concurrent.for<[what: string, start: string]>([
  ['a banner', page(`<p id=b>${notice}</p>`, `setTimeout(() => { b.textContent = 'New soil.' }, 150)`)],
  [
    'a notice that keeps its words to itself',
    page(
      '<div id=n></div>',
      `const root = n.attachShadow({ mode: 'closed' })
       setTimeout(() => { root.innerHTML = '<p>${notice}</p>' }, 100); setTimeout(() => { root.innerHTML = '' }, 250)`,
    ),
  ],
  [
    'a hint that only its state had shown',
    page(
      `<style>[data-state=off] { display: none }</style><p id=h data-state=off>${notice}</p>`,
      `setTimeout(() => { h.dataset.state = 'on' }, 100); setTimeout(() => { h.dataset.state = 'off' }, 400)`,
    ),
  ],
  [
    'a part of which only one word is in sight at a time',
    page(
      `<style>i:not(.on) { display: none }</style><div id=w>${notice.replace(/\S+/g, '<i>$&</i>')}</div>`,
      `let at = 0; setInterval(() => { for (const one of w.children) one.className = ''; w.children[at++ % 5].className = 'on' }, 150)`,
    ),
  ],
  ['a page that has led on', page(`<p>${notice}</p>`, `setTimeout(() => location.replace('/plants'), 50)`)],
  ['a window that has closed', page(`<button onclick="window.open('/notice')">News</button>`, '')],
])('what %s has said for a moment is known, however seldom somebody looks', async ([, start], context) => {
  const { act, goTo, press } = await visit(context, {
    '/': page('', ''),
    '/start': start,
    '/plants': page('', ''),
    '/notice': page(`<p>${notice}</p>`, 'setTimeout(() => close(), 50)'),
  })
  await goTo('/start')
  if (start.includes('News')) await press('News')
  // Nobody asks before the words are gone: the slowest single notice is hidden again after 400 ms.
  await pause(500)
  const told = async () => {
    const { shown } = await act<{ shown: ShownSince }>('ping', { task: { filled: [], upTo: 0 } })
    // Lines of all pages count, since the notice may belong to one that has been left or closed.
    // It has to stand whole in one line, so single words that were never joined don't pass.
    return shown.pages.flatMap(({ lines }) => lines).some((line) => line.includes(notice))
  }
  expect(await until(told)).toBe(true)
})

test('a press waits for the end of what a page says word by word, also on a busy computer', async (context) => {
  const notice = 'Whoever touches a plant in this list has bought it'
  // Ten words at 400 ms each take four seconds a round. The gap stays below the 700 ms of silence,
  // seven steps of 100 ms, that end a sentence in the page.
  const words = `const words = '${notice}'.split(' '); let at = 0; setInterval(() => { w.textContent = words[at++ % words.length] }, 400)`
  const { act, read, goTo } = await visit(context, {
    '/': page('', ''),
    '/start': page('<p id=w>…</p><button>Fern</button>', words),
  })
  await goTo('/start')
  const { i, text } = await until(async () => controlNamed(await read(), 'Fern'))
  await pause(1200)
  // As long as the press waits, nobody here hears the page.
  setTimeout(() => {
    // Blocks the event loop of the test for 900 ms, longer than that silence.
    for (const end = Date.now() + 900; Date.now() < end; );
  }, 200)
  const task = { filled: [], order: 'first', reads: true, upTo: 0 }
  const { state, shown } = await act<{ shown: ShownSince }>('click', { element: i, elementText: text, task })
  expect(state.held?.[0]).toMatchObject({ isAhead: true })
  const said = shown.pages.flatMap(({ lines }) => lines)
  expect(said).toContainEqual(expect.stringMatching(/touches.*bought it/))
})

test('what has gone at once had stood there side by side, and is told so', async (context) => {
  const step = `<div id=o><h2>1. Class</h2><p>£35</p><label>People</label></div>`
  const { act, goTo } = await visit(context, {
    '/': page('', ''),
    '/start': page(step, `setTimeout(() => { o.innerHTML = '<p>Apron</p>' }, 150)`),
  })
  await goTo('/start')
  const told = async () => {
    const { shown } = await act<{ shown: ShownSince }>('ping', { task: { filled: [], upTo: 0 } })
    return shown.pages.flatMap(({ lines }) => lines)
  }
  expect(await until(async () => (await told()).some((line) => line.includes('Class')))).toBe(true)
  // Heading and price each end their line, so “1. Class”, “£35” and “People” come apart. Without
  // the wait above, a report with no lines would pass here too.
  expect((await told()).filter((line) => /Class.*(?:£35|People)/.test(line))).toEqual([])
})
