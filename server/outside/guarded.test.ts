import { beforeEach, expect, test } from 'vitest'
import { reachedInside } from '../../tests/support/outside-names.mjs'
import { outsideWorld } from '../../tests/support/outside-world'
import { guardedFetch, textIn } from './guarded'

// Other files share this list, and may reach this machine.
beforeEach(() => void reachedInside.splice(0))

test('reads a page at its public name, over redirects, and says where it ended', async () => {
  const world = await outsideWorld()
  world.page('http://old.example/', { status: 301, headers: { Location: 'https://lakes.example/a?b=1' } })
  world.page('https://lakes.example/a?b=1', {
    headers: { 'Content-Type': 'text/html; charset=iso-8859-1' },
    text: 'ice',
  })
  const page = await guardedFetch('http://old.example')
  expect(page).toMatchObject({ status: 200, trouble: null, url: 'https://lakes.example/a?b=1', truncated: false })
  expect(textIn(page)).toBe('ice')
  expect(await guardedFetch('http://lakes.example/none')).toMatchObject({ status: 404, trouble: null })
})

test.each([
  ['a private name', 'http://at-home.example/', 'private'],
  ['a name with one private address', 'http://half-at-home.example/', 'private'],
  ['a private address', 'http://10.0.0.7/', 'private'],
  ['this machine, written as a number', 'http://2130706433/', 'private'],
  ['this machine in the other form', 'http://[::ffff:127.0.0.1]/', 'private'],
  ['the keys of the machine', 'http://169.254.169.254/latest/meta-data', 'private'],
  ['a name that isn’t there', 'http://gone.example/', 'unknown host'],
  ['a file', 'file:///etc/passwd', 'scheme'],
  ['no address', 'lakes', 'address'],
])('%s is never asked, named or behind a redirect', async (_, address, trouble) => {
  const world = await outsideWorld()
  world.page('http://way.example/', { status: 302, headers: { Location: address } })
  expect(await guardedFetch(address)).toMatchObject({ status: 0, trouble, body: Buffer.alloc(0) })
  if (trouble !== 'address') {
    expect(await guardedFetch('http://way.example/')).toMatchObject({ status: 0, trouble })
  }
  expect(world.asked.filter(({ who }) => who !== 'way.example')).toEqual([])
  expect(reachedInside).toEqual([])
})

test('connects to the address that was checked, though the name has turned to this machine since', async () => {
  const world = await outsideWorld()
  world.page('http://turning.example/', 'ice')
  expect(textIn(await guardedFetch('http://turning.example/'))).toBe('ice')
  // By now the name leads home.
  expect(await guardedFetch('http://turning.example/')).toMatchObject({ trouble: 'private' })
  expect(reachedInside).toEqual([])
})

test.each(['endless', 'bomb'] as const)('of a body that is %s, only the beginning is taken', async (behaves) => {
  const world = await outsideWorld()
  world.page('http://much.example/', { behaves })
  const before = process.memoryUsage().rss
  const { body, truncated, status } = await guardedFetch('http://much.example/', { bytes: 100_000 })
  expect({ size: body.length, truncated, status }).toEqual({ size: 100_000, truncated: true, status: 200 })
  expect(process.memoryUsage().rss - before).toBeLessThan(250_000_000)
})

test('waits for nobody longer than it was told, and hears a stop', async () => {
  const world = await outsideWorld()
  world.page('http://silent.example/', { behaves: 'silent' })
  world.page('http://breaks.example/', { behaves: 'breaks', text: 'half of it' })
  world.page('http://round.example/', { status: 302, headers: { Location: '/' } })
  const silent = 'http://silent.example/'
  expect(await guardedFetch(silent, { milliseconds: 80 })).toMatchObject({ status: 0, trouble: 'timeout' })
  expect(await guardedFetch(silent, { signal: AbortSignal.abort() })).toMatchObject({ status: 0 })
  expect(await guardedFetch('http://breaks.example/')).toMatchObject({ trouble: 'connection', body: Buffer.alloc(0) })
  expect(await guardedFetch('http://round.example/')).toMatchObject({ status: 302, trouble: 'redirects' })
  expect(world.asked.filter(({ who }) => who === 'round.example')).toHaveLength(4)
})

test('only whoever runs the server can name a private host', async () => {
  const world = await outsideWorld()
  const address = world.settings.GITHUB_URL!
  expect(await guardedFetch(address)).toMatchObject({ trouble: 'private' })
  expect(await guardedFetch(`${address}/users/ann`, { trusted: new URL(address).origin })).toMatchObject({
    status: 200,
  })
})
