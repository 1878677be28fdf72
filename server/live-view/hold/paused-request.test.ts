/*
 * Checks which fetched requests count as beacons: a POST to another site, in plain text or with no
 * type given.
 */
import { expect, test } from 'vitest'
import { type Paused, wayFor } from './paused-request'

test.each([
  ['https://in.replay.example/events', 'POST', 'text/plain;charset=UTF-8', 'beacon'],
  ['https://in.replay.example/events', 'POST', undefined, 'beacon'],
  // It wants an answer, for which the browser asks that site first.
  ['https://api.maker.example/orders', 'POST', 'application/json', 'request'],
  ['https://api.shop.example/orders', 'POST', 'text/plain', 'request'],
  ['https://in.replay.example/script', 'GET', undefined, 'request'],
])('who records visits at %s by %s hears of them as by a beacon, with the type %s: %s', (url, method, type, way) => {
  // `wayFor` looks the type up by just this spelling, and takes a missing one for plain text.
  const request = { method, url, headers: type ? { 'Content-Type': type } : {} }
  expect(wayFor({ resourceType: 'Fetch', request } as unknown as Paused, 'https://shop.example/till')).toBe(way)
})
