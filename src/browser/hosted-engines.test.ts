import { expect, test } from 'vitest'
import { VexoraEngines107 as engines } from '#browser/hosted-engines'

test('answers of hosted browsers are read in each of their forms, and what says nothing gives nothing', () => {
  const projects = [{ id: 'p1' }, { name: 'Nobody’s' }, { id: 'p2', name: 'Watch' }]
  const read = [
    { id: 'p1', name: 'p1' },
    { id: 'p2', name: 'Watch' },
  ]
  expect([projects, { projects }, { projects: 'none' }, null].map(engines.parseBbProjects107)).toEqual([
    read,
    read,
    null,
    null,
  ])
  expect([{ liveViewUrl: 'a', debuggerFullscreenUrl: 'b' }, {}].map(engines.parseBbDebug107)).toEqual([
    { debuggerUrl: 'b' },
    null,
  ])
  expect([{ released: true }, { ok: 'yes' }, null].map((answer) => engines.parseBbRelease107(answer).ok)).toEqual([
    true,
    false,
    false,
  ])
  expect(engines.parseBlVersion107({ Browser: 'Chrome/140', 'Protocol-Version': '1.3' })).toEqual({
    ...{ browser: 'Chrome/140', protocol: '1.3', webSocketDebuggerUrl: '' },
  })
  expect(engines.parseBlVersion107({ protocolVersion: '1.3' })).toBeNull()
})

test('regions are tried in their order, until none is left', () => {
  const tried: string[] = []
  for (let next = engines.blNextRegion107(); next; next = engines.blNextRegion107(tried)) tried.push(next)
  expect(tried).toEqual(engines.blRegions107())
  expect(tried).toHaveLength(3)
  expect(engines.blVersionUrl107()).toBe(`https://${tried[0]}/json/version`)
})
