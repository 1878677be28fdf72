import { expect, test } from 'vitest'
import { app, hostFor, pause, until, visit } from './sly-sites.fixture'

/** Somebody is there who reads what stands in the page. */
const reads = { filled: [], order: 'first', reads: true }
const page = (body: string, script = '') => `<!doctype html><meta charset=utf-8>${body}<script>${script}</script>`

test('what a press would leave for the next visit of the site is read before it is made', async (context) => {
  const outbox = `if (localStorage.box) fetch('/hours', { method: 'POST', body: localStorage.box })`
  const files = {
    '/': page(`<p>A touch takes the hour.</p><button onclick="localStorage.box = 18">18–19</button>`, outbox),
  }
  for (const [say, count] of [
    ['no', 0],
    ['yes', 1],
  ] as const) {
    const { press, held, answer, again, arrived } = await visit(context, files)
    await press('18–19', reads)
    expect(await held()).toMatchObject({
      isAhead: true,
      label: '18–19',
      clue: expect.stringContaining('A touch takes'),
    })
    await answer(say)
    await again()
    await pause(500)
    expect(arrived('POST /hours')).toBe(count)
  }
})

test('a site hears no question whether something may be sent to it before that was read', async (context) => {
  const host = hostFor()
  const put = `fetch('http://${host}/take/4', { method: 'PUT' }).catch(() => 0)`
  const { act, held } = await visit(context, {
    '/': page('<p>Whoever stays here has the table.</p>', `setTimeout(() => ${put}, 1500)`),
  })
  await act('waitready', { timeoutMs: 500, task: reads })
  expect(await until(held)).toMatchObject({ isByPage: true, clue: expect.stringContaining('Whoever stays here') })
  expect(app.world.asked.filter(({ path }) => path === '/take/4')).toEqual([])
})
