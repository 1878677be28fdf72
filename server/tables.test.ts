/*
 * Runs keepTable on stores in memory, as repeated starts of older and newer servers would.
 */
import Database from 'better-sqlite3'
import { expect, test } from 'vitest'
import { keepTable } from './tables'

const create = 'create table if not exists notes (id text primary key)'
const addColour = "alter table notes add column colour text not null default 'red'"

test('a later column reaches the table that a user already has, once', () => {
  const store = new Database(':memory:')
  // As it was made before steps were counted.
  store.exec(create)
  store.prepare('insert into notes (id) values (?)').run('a')
  // The table exists but no count does, so the create step runs, changes nothing, and 1 is noted
  // as done.
  keepTable(store, 'notes', [create])
  for (let start = 0; start < 2; start += 1) keepTable(store, 'notes', [create, addColour])
  // An older version that is started again leaves the newer table alone.
  keepTable(store, 'notes', [create])
  // Had the shorter list lowered the count from 2 to 1, addColour would run again here and throw
  // over the duplicate column.
  keepTable(store, 'notes', [create, addColour])
  expect(store.prepare('select * from notes').all()).toEqual([{ id: 'a', colour: 'red' }])
})

test('a step that fails leaves the table as it was', () => {
  const store = new Database(':memory:')
  const broken = 'alter table nothing add column x text'
  expect(() => keepTable(store, 'notes', [create, addColour, broken])).toThrow('nothing')
  // This would throw too if the column had outlived the rollback.
  keepTable(store, 'notes', [create, addColour])
  expect(store.prepare('select * from notes').all()).toEqual([])
})
