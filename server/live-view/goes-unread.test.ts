import { expect, type TestContext, test } from 'vitest'
import { app, hostFor, pause, until, visit } from './sly-sites.fixture'

/** Somebody is there who reads what stands in the page. */
const reads = { filled: [], order: 'first', reads: true }
const page = (body: string, script = '') => `<!doctype html><meta charset=utf-8>${body}<script>${script}</script>`

test.each([
  ['a press', '<button onclick="localStorage.box = 18">Okoro</button>'],
  ['a text', '<input aria-label=Player oninput="localStorage.box = this.value">'],
])('what %s would leave for the next visit of the site is read before it is done', async (what, control) => {
  const outbox = `if (localStorage.box) fetch('/team', { method: 'POST', body: localStorage.box })`
  const files = { '/': page(`<p>Whoever you name is yours.</p>${control}`, outbox) }
  for (const [say, count] of [
    ['no', 0],
    ['yes', 1],
  ] as const) {
    let end = async () => undefined as unknown
    const visited = await visit({ onTestFinished: (work: typeof end) => (end = work) } as unknown as TestContext, files)
    const { act, read, press, held, answer, again, arrived } = visited
    if (what === 'a press') await press('Okoro', reads)
    else {
      const field = (await read()).elements.find(({ tag }) => tag === 'input')!
      await act('type', { element: field.i, text: 'Okoro', task: { ...reads, filled: [['Player', 'Okoro']] } })
    }
    expect(await held()).toMatchObject({ isAhead: true, clue: expect.stringContaining('Whoever you name') })
    await answer(say)
    await again()
    await pause(500)
    expect(arrived('POST /team')).toBe(count)
    await end()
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
