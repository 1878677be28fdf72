/*
 * Draws the limits screen from made-up answers and compares the texts of its rows, buttons and
 * notes. Each test loads the screen anew through `shown`, which sets up the answers, waits for the
 * refresh and then paints.
 */
import { beforeEach, expect, test, vi } from 'vitest'

beforeEach(() => {
  // The screen keeps what it last heard in its module, so without this the numbers of one test
  // would show in the next.
  vi.resetModules()
  // Three hours ahead of UTC all year, so midnight there reads 03:00.
  vi.stubEnv('TZ', 'Africa/Nairobi')
  document.body.innerHTML = '<main></main>'
  // The next file may run in the same process.
  return () => void vi.unstubAllEnvs()
})

async function shown(answers: Record<string, unknown>, hasBrowser = true): Promise<string[]> {
  vi.doMock(import('#settings/cloud-browser'), async (real) => ({
    ...(await real()),
    hasCloudBrowser: () => hasBrowser,
  }))
  // A route fits if the address contains it. Whatever has no route gets a 503, which the screen
  // treats as no answer.
  vi.stubGlobal('fetch', async (address: string) => {
    const route = Object.keys(answers).find((path) => address.includes(path))
    return route ? Response.json(answers[route]) : new Response(null, { status: 503 })
  })
  // Imported only now, because `doMock` affects just the imports that come after it.
  const { draw, refresh163 } = await import('#settings/limits-screen')
  await refresh163()
  const { paint } = await import('#kit/markup')
  const main = document.querySelector('main')!
  paint(main, draw())
  return Array.from(main.querySelectorAll('.row, button, .setting-note'), (one) =>
    one.textContent!.replace(/\s+/g, ' ').trim(),
  )
}

test('limits carry no inner names, and the browser says by how much its day is over', async () => {
  // Services are numbered by sorted key, so `a` comes first with 50 of 50. `c` has a limit but no
  // use, and reads as unavailable. Below, 612.4 seconds round to 612, which is 12 over 600.
  const budgets = { b: { limit: 100, spent: 7 }, a: { cap: 50, used: 50 }, c: { limit: 9 } }
  expect(
    await shown({
      '/usage': { totals: { calls: 1234567, total_tokens: 5 } },
      '/budgets': { budgets },
      '/limits': { limits: { usedBrowserTimeSeconds: 612.4 } },
    }),
  ).toEqual([
    ...['Calls1,234,567', 'Tokens5', 'Service 150 of 50', 'Service 27 of 100', 'Service 3Usage unavailable'],
    ...['Time used612 of 600 seconds', "12s over today's 600s — resets 03:00.", 'Resets daily at 03:00.'],
  ])
})

test('a source without an answer is named, and can be asked again', async () => {
  expect(await shown({ '/budgets': ['a'] })).toEqual([
    ...['Calls—', 'Tokens—', 'Limits are not available right now.', 'Browser time is not available right now.'],
    ...['Retry', 'Resets daily at 03:00.'],
  ])
})

test('what was used shows without a limit, and nothing is told of a browser that is not there', async () => {
  expect(await shown({ '/budgets': { budgets: { local: { limit: null, spent: 12, status: 'ok' } } } }, false)).toEqual([
    ...['Calls—', 'Tokens—', 'Service 112 used', 'Resets daily at 03:00.'],
  ])
})
