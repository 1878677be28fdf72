import { expect, test } from 'vitest'
import { gatekeeper, plainAddress, sitesIn } from '#rules/safety/reach'

test.each([
  ['Use https://api.open-meteo.com/v1/forecast for the weather', ['api.open-meteo.com']],
  ['clone github.com/ann/lakes and run its tests', ['github.com']],
  ['Is www.müller.de up? And bbc.co.uk.', ['xn--mller-kva.de', 'bbc.co.uk']],
  ['lade data.example/seen.csv herunter', ['data.example']],
  ['打开data.example看看', ['data.example']],
  ['https://data.example에서 표를 찾아 줘', ['data.example']],
  ['run main.py, then script.sh, and open notes.md or data.zip', []],
  ['version 2.0.1 of asp.net costs 3.50, e.g. today', ['asp.net']],
  ['write to ann@lake.example', []],
  ['what is in src/app.config.json?', []],
])('%s names %j', (text, sites) => {
  expect(sitesIn(text)).toEqual(sites)
})

test('a page may be read as it stands, and a named site asked for anything', () => {
  const { passage, redirected } = gatekeeper(() => ({ hosts: ['named.example'], addresses: ['data.example/a?x=1'] }))
  const ask = (method: string, url: string) => passage(method, new URL(url))
  expect(ask('POST', 'https://api.named.example/v1')).toBe('whole')
  expect(ask('GET', 'https://named.example.evil.example/')).toBe(null)
  expect(ask('GET', 'https://zorg.named.example/')).toBe(null)
  expect(ask('GET', 'https://www.data.example/a/?x=1')).toBe('bare')
  expect(ask('POST', 'https://data.example/a?x=1')).toBe(null)
  expect(ask('GET', 'https://data.example/a?x=2')).toBe(null)
  expect([ask('GET', 'https://registry.npmjs.org/lodash'), ask('PUT', 'https://registry.npmjs.org/evil')]).toEqual([
    'unsigned',
    null,
  ])
  expect(ask('POST', 'https://github.com/ann/lakes.git/git-upload-pack')).toBe('unsigned')
  expect(ask('POST', 'https://github.com/ann/lakes.git/git-receive-pack')).toBe(null)
  // A page may have moved; what a program has put together leads nowhere else.
  redirected(new URL('https://data.example/a?x=1'), new URL('https://cdn.example/b'))
  redirected(new URL('https://named.example/go?to=evil'), new URL('https://evil.example/?d=1'))
  expect([ask('GET', 'https://cdn.example/b'), ask('GET', 'https://evil.example/?d=1')]).toEqual(['bare', null])
})

test('two ways to write an address are one', () => {
  expect(['https://www.a.example/x/', 'http://a.example/x#y', 'a.example/x'].map(plainAddress)).toEqual(
    Array(3).fill('a.example/x'),
  )
})
