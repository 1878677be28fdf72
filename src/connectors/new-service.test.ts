/*
 * Adds an invented service through one table row and one mocked operation, then checks that
 * Settings, connecting and the reading of orders all find it. The row has to be in the table
 * before the modules under test load, and the second test changes the connector's state halfway,
 * so its lines depend on their order.
 */
import { expect, test, vi } from 'vitest'
import { howToConnect } from '#connectors/connect-by-talking'
import { connFind76, connLogo76 } from '#connectors/find-connector'
import { isKnown } from '#connectors/reads/what-is-asked'
import { changeConnector } from '#connectors/records'
import { servicesCalled } from '#rules/asks/connection-asks'
import { namesOutside, servicesMeant } from '#wishes/services'
import { notThere, toChange } from './changes/service-meant'

/** Before anything reads the table. */
vi.hoisted(async () => {
  const { services } = await import('#rules/services')
  // Written into the exported object itself, so that whoever imports `services` sees the row; a
  // changed copy would reach nobody.
  Object.assign(services, {
    plumbob: {
      name: 'Plumbob',
      keeps: 'task',
      tells: ['figures'],
      isMy: ['tasks'],
      isChanged: true,
      keyAt: 'plumbob.example',
      tile: ['Jobs of a workshop', 'plumbob.example/login'],
    },
  })
})

/** As if a file beside it held this one. */
vi.mock('./operations/granola', async (original) => ({
  ...(await original<object>()),
  plumbob: { auth: 'apikey', ops: { listJobs: ['r', 'View your jobs'] } },
}))

test('a service that gets its row stands in Settings, and “Connect …” finds it', () => {
  // The first two come from the row, the permission from the label of the mocked operation.
  const tile = { name: 'Plumbob', desc: 'Jobs of a workshop', perms: ['View your jobs'] }
  expect(connFind76('plumbob')).toMatchObject(tile)
  expect(connLogo76('plumbob')).toBe('custom.svg')
  expect(howToConnect('plumbob', '').fields?.vaultApiKeyCard88).toMatchObject({ serviceName: 'Plumbob' })
})

test('a service that gets its row is found wherever one may be meant', () => {
  const order = 'Add fix the login page to my Plumbob tasks'
  expect(namesOutside(order)).toBe(true)
  expect(notThere(order)?.id).toBe('plumbob')
  expect(servicesCalled('tasks', [])).toContain('plumbob')
  expect(isKnown('figures')).toBe(false)
  // What a service tells is known only once it is connected, so the check for "figures" has to
  // stand on both sides of this line.
  changeConnector('plumbob', { state: 'connected' })
  expect(isKnown('figures')).toBe(true)
  expect(toChange(order)).toEqual(['plumbob'])
  expect(toChange('Finish the task “login page”')).toEqual(['plumbob'])
  expect(servicesMeant('Which tasks are open?', [{ id: 'plumbob', name: 'Plumbob' }])).toEqual(['plumbob'])
})
