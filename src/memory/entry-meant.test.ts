/*
 * Pins down which entries an order to delete several takes, in English, German, Spanish and
 * Portuguese. Each case starts from the same log of five coffees and a tea, in which an amount
 * stands for one entry, so that a list of numbers tells which ones go. The lists run from the
 * latest entry to the oldest.
 */
import { beforeEach, expect, test } from 'vitest'
import { entriesCalled } from '#memory/entry-meant'
import { daysAfter, todayKey104 } from '#memory/log/days'
import { lifeLog98Add } from '#memory/log/life-log'
import { numberIn } from '#memory/log/life-sums'
import { freshState } from '../../tests/support/fresh-state'

beforeEach(() => {
  freshState()
  const today = todayKey104(Date.now())
  // The latest of two days before, and two of today.
  for (const [amount, day] of [
    [5, -3],
    [4, -2],
    [3, -1],
    [2, 0],
    [1, 0],
  ] as const)
    lifeLog98Add({ kind: 'budget', amount, currency: 'EUR', note: 'Kaffee coffee café', date: daysAfter(today, day) })
  // The tea has to stay out of `called`. It also gives "but keep the tea" an entry outside the
  // coffees to speak of; without one, the word "keep" would make it unclear which are to go, and
  // the result would be null.
  lifeLog98Add({ kind: 'budget', amount: 9, currency: 'EUR', note: 'Tea' })
})

test.each<[clause: string, gone: number[] | null]>([
  ['delete all coffees', [1, 2, 3, 4, 5]],
  ["delete all of today's coffees", [1, 2]],
  ["delete all coffees except today's and yesterday's", [4, 5]],
  ['delete all coffees except the last one', [2, 3, 4, 5]],
  ['delete all coffees except the last two', [3, 4, 5]],
  ['delete all coffees except the last 3', [4, 5]],
  ['lösch alle Kaffees außer den letzten beiden', [3, 4, 5]],
  ['borra todos los cafés menos los dos últimos', [3, 4, 5]],
  ['delete all coffees but the first two', [1, 2, 3]],
  ['delete all coffees except the 3 and the 4 euro ones', [1, 2, 5]],
  ['delete all coffees, but keep the tea', [1, 2, 3, 4, 5]],
  ['delete all coffees, I don’t want them in there', [1, 2, 3, 4, 5]],
  // Nobody knows which are to stay.
  ['delete all coffees except those at work', null],
  ['delete all coffees except one', null],
  ['delete all coffees not from today', null],
  ['delete all coffees before yesterday', null],
  ['delete all coffees, only keep the last two', null],
  ['lösch alle Kaffees über 3 Euro', null],
  ['delete all coffees, not today’s', null],
  // All of them are to stay.
  ['delete all coffees except those of the last 9 days', null],
  ['delete all coffees except the last five', null],
  ["delete all of last year's coffees", null],
  ['apaga todos os cafés da semana', [1, 2, 3, 4, 5]],
  // One alone is meant.
  ["delete the coffee, that's all", []],
])('“%s” takes %j', (clause, gone) => {
  const several = entriesCalled(clause)
  // An empty list stands for no result at all, as one alone is meant. Null stands for several that
  // are named without it being plain which go.
  expect(several ? (several.gone?.map(numberIn) ?? null) : []).toEqual(gone)
  // All five coffees are called even where only some of them go.
  expect(several?.called.map(numberIn) ?? []).toEqual(several ? [1, 2, 3, 4, 5] : [])
})
