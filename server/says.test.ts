/*
 * Checks that a regional tag such as "de-AT" finds its base language, and that "ru" is answered in
 * English.
 */
import { expect, test } from 'vitest'
import { serverSays } from './says'

test.each([
  ['en', 'a.example asks', 'Cancel'],
  ['de-AT', 'a.example fragt', 'Abbrechen'],
  ['ko', 'a.example의 질문', '취소'],
  ['ru', 'a.example asks', 'Cancel'],
])('whoever writes in “%s” is told “%s”', (tongue, asks, no) => {
  const say = serverSays(tongue)
  expect([say('page.asks', { who: 'a.example' }), say('page.no')]).toEqual([asks, no])
})
