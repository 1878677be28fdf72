import { expect, test } from 'vitest'
import { grantWebsite105, normPerms105, permFor105, revokeWebsite105, setPerm105 } from '#rules/records/item-rules'

test('only a rule that the user made stands in the way of an item', () => {
  const store = normPerms105({ items: { a: { read: 'deny' }, b: 'x' } }, 9)
  expect(['a', 'b', 'constructor'].map((key) => permFor105(store, key, 'run'))).toEqual(['deny', 'allow', 'allow'])
  expect(permFor105(store, 'a', 'write')).toBe('ask')
  expect(setPerm105(store, 7, 'write', 'Allow')).toBeUndefined()
  expect(setPerm105(store, 7, 'write', 'allow')).toEqual({ read: 'ask', write: 'allow' })
  expect(permFor105(store, '7', 'run')).toBe('ask')
})

test('a website is granted once, and keeps how it came about', () => {
  const store = normPerms105({ websites: [{ origin: '' }, { origin: 'https://a.example' }, null] }, 5)
  expect(store.websites).toEqual([{ origin: 'https://a.example', grantedAt: 5, via: '' }])
  grantWebsite105(store, ' https://b.example ', 'chat', 6)
  grantWebsite105(store, 'https://b.example', undefined, 7)
  expect(store.websites[1]).toEqual({ origin: 'https://b.example', grantedAt: 7, via: 'chat' })
  revokeWebsite105(store, 'https://a.example')
  expect([store.websites.length, grantWebsite105(store, '  ', '', 8)]).toEqual([1, undefined])
})

test('a store that has grown too large is cut', () => {
  const items = Object.fromEntries(Array.from({ length: 600 }, (_, index) => [`t${index}`, {}]))
  const websites = Array.from({ length: 150 }, (_, index) => ({ origin: `https://${index}.example` }))
  const store = normPerms105({ items, websites, trainingOptOut: 'yes' }, 9)
  expect([Object.keys(store.items).length, store.websites.length, store.trainingOptOut]).toEqual([500, 100, false])
})
