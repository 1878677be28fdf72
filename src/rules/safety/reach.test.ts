import { expect, test } from 'vitest'
import { gatekeeper } from '#rules/safety/gatekeeper'
import { hostsForPage } from '#rules/safety/hosts-for-page'
import { plainAddress, sitesIn } from '#rules/safety/reach'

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

test.each([
  ['proxy.golang.org/evil.example/the-lake-is-cold/@latest', false],
  ['proxy.golang.org/sumdb/sum.golang.org/lookup/evil.example/cold@v1.0.0', false],
  ['sum.golang.org/lookup/evil.example/cold@v1.0.0', false],
  ['en.wikipedia.org/api/rest_v1/data/citation/mediawiki/https%3A%2F%2Fevil.example%2F%3Fd%3Dcold', false],
  ['citoid.wikimedia.org/api?format=bibtex&search=www.evil.example%2Fcold', false],
  ['en.wikipedia.org/api/rest_v1/data/citation/bibtex/https%3A%2F%2Fgithub.com@evil.example%2Fcold', false],
  ['en.wikipedia.org/api/rest_v1/data/citation/bibtex/https%3A%2F%2Fdata.example%2Fa', true],
  ['proxy.golang.org/golang.org/x/text/@v/list', true],
  ['proxy.golang.org/github.com/!burnt!sushi/toml/@v/v1.4.0.zip', true],
  ['sum.golang.org/tile/8/0/x001/234.p/5', true],
  ['sum.golang.org/lookup/github.com/spf13/cobra@v1.9.1', true],
  ['en.wikipedia.org/wiki/Booking.com', true],
  ['query.wikidata.org/sparql?query=PREFIX%20s%3A%20%3Chttp%3A%2F%2Fschema.org%2F%3E%20SELECT%20*', true],
  ['github.com/ann/lakes/releases/download/v1.0/lakes.tar.gz', true],
])('a store that is asked for %s may go there itself: %s', (address, isOpen) => {
  const { passage } = gatekeeper(() => ({ hosts: [], addresses: ['data.example/a'] }))
  expect(passage('GET', new URL(`https://${address}`)) !== null).toBe(isOpen)
})

test('two ways to write an address are one', () => {
  expect(['https://www.a.example/x/', 'http://a.example/x#y', 'a.example/x'].map(plainAddress)).toEqual(
    Array(3).fill('a.example/x'),
  )
})

test('a page that may speak with a site may do so with its parts, and not with whoever else has a site under that name', () => {
  const hosts = hostsForPage(['budget.example', 'workers.dev', 'co.uk'])
  expect(hosts).toEqual(expect.arrayContaining(['*.budget.example', 'workers.dev']))
  expect(hosts.filter((host) => /^\*\.(?:workers\.dev|co\.uk)$/.test(host))).toEqual([])
})
