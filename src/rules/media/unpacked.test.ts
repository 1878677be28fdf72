import { gzipSync, strToU8 } from 'fflate'
import { expect, test } from 'vitest'
import { newRoom, textIn } from './unpacked'

test('the packs of one request grow into no more than one of them may', () => {
  const pack = gzipSync(strToU8('ab '.repeat(200_000)))
  const room = newRoom()
  const all = Array.from({ length: 50 }, () => textIn(pack, room).length)
  expect(all[0]).toBe(600_000)
  expect(all.reduce((sum, length) => sum + length)).toBeLessThan(2_100_000)
  expect(textIn(pack)).toHaveLength(600_000)
})
