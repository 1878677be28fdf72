/*
 * Covers the two sides of the shelf: `shelfPush` files finished builds, newest first, in the array
 * it is given, and `shelfFind` looks one up by the name a user types. The order made by the first
 * matters to the second, since the front record wins among exact namesakes.
 */
import { expect, test } from 'vitest'
import { type ShelfRecord, shelfFind, shelfPush } from '#rules/builds/build-shelf'

const named = (...names: string[]) => names.map((name) => ({ name }))

test('a finished build is filed with its known fields only', () => {
  const given = { id: 'j1', files: ['a.js'], kind: 'zip', versions116: 2 }
  const [record] = shelfPush(null, given as Partial<ShelfRecord>, 5000)
  expect(record).toEqual({
    id: 'j1',
    name: '',
    at: 5000,
    files: ['a.js'],
    zipName: null,
    fileBodies: null,
    binaryFiles116: null,
    versions116: 2,
    chatId: null,
    workerUrl: null,
    nodeUrl: null,
    hostedId: null,
    nodeId: null,
    nodeBase75: null,
    pinned: false,
  })
  // The record has its own copy of the list, so later changes to the build's array don't reach the
  // shelf.
  expect(record?.files).not.toBe(given.files)
  // Optional fields are left out when they weren't given, not stored as null.
  expect(shelfPush(null, {}, 5000)[0]).not.toHaveProperty('versions116')
})

test('an updated build takes the place of its earlier record, and its pin', () => {
  const shelf: ShelfRecord[] = []
  // Records without an id match no earlier one, so both stay. The second push of j1 below doesn't
  // mention a pin, and takes it over from the record it replaces.
  for (const id of ['j1', 'j2', null, null]) shelfPush(shelf, { id, pinned: id === 'j1' }, 1)
  expect(shelfPush(shelf, { id: 'j1', name: 'Garden' }, 2)).toBe(shelf)
  expect(shelf.map(({ id, pinned }) => [id, pinned])).toEqual([
    ['j1', true],
    [null, false],
    [null, false],
    ['j2', false],
  ])
  expect(shelfPush(shelf, null, 3)).toHaveLength(4)
})

test('the shelf knows all builds, and keeps the files of the latest 20', () => {
  const shelf: ShelfRecord[] = []
  // These are 21 builds for 20 places. The oldest, j0, stays on the shelf as the last record but
  // loses its file texts.
  for (let at = 0; at <= 20; at += 1) shelfPush(shelf, { id: `j${at}`, fileBodies: { 'a.js': '' } }, at)
  expect(shelf.filter(({ fileBodies }) => fileBodies)).toHaveLength(20)
  expect(shelf.at(-1)).toMatchObject({ id: 'j0', fileBodies: null })
})

const garden = named('Garden Planner', 'Garden Planner Pro', 'Café App!', 'Сад 2', 'Лес 2', '!!!')

// Exact spelling is tried first, then equal folded titles, then titles that contain the query. So
// "garden planner" isn't ambiguous although the Pro title contains it, and "cafe-app" and "Café
// App!" both fold to "cafeapp". "!!!" is found by its spelling alone, while "???" folds to
// nothing.
test.each([
  [' garden planner ', { record: garden[0] }],
  ['planner pro', { record: garden[1] }],
  ['garden', { ambiguous: ['Garden Planner', 'Garden Planner Pro'] }],
  ['cafe-app', { record: garden[2] }],
  ['лес 2', { record: garden[4] }],
  ['Луг 2', { none: true }],
  ['!!!', { record: garden[5] }],
  ['???', { none: true }],
  [' ', { none: true }],
])('"%s" means %j', (query, match) => {
  expect(shelfFind(garden, query)).toEqual(match)
})

test('of two builds with exactly that name the newer one is meant', () => {
  const shelf = named('Garden', 'Garden')
  expect(shelfFind(shelf, 'Garden')).toEqual({ record: shelf[0] })
  expect(shelfFind(shelf, 'garden')).toEqual({ ambiguous: ['Garden', 'Garden'] })
  expect(shelfFind(null, 'Garden')).toEqual({ none: true })
})
