import { expect, test } from 'vitest'
import { fields, type State } from '#core/state'

const odd = [null, 'text', 7, ['x'], { id: 'a' }]

test.each<[keyof State, unknown, unknown]>([
  ['goals104', { list: odd }, { list: [{ id: 'a' }] }],
  ['goals104', { list: 'none', more: 1 }, { list: [], more: 1 }],
  ['studyShelf91', { courses: odd, activeId: 7 }, { courses: [{ id: 'a' }], activeId: '' }],
  ['podcastCatalog117', { series: odd }, { series: [{ id: 'a' }] }],
  ['notes74', odd, [{ id: 'a' }]],
  ['projects', { one: null, two: 'x', three: { name: 'Garden' } }, { three: { name: 'Garden' } }],
])('what is no record is left out of %s', (name, stored, read) => {
  expect(fields[name].read(stored)).toEqual(read)
})
