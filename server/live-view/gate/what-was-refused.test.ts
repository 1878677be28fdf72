import { expect, test } from 'vitest'
import { contentOf, unpack } from '#rules/pages/read-request'
import { openRefusals, type Refused } from './what-was-refused'

const one = (sending: string): Refused => {
  const [method = '', path = '', ...body] = sending.split(' ')
  const content = contentOf(unpack('request', method, `https://a.example${path}`, body.join(' ')))
  return { content, label: 'Leave', row: '', site: 'https://a.example', at: 1, own: ['POST a.example/ops tick'] }
}

test.each([
  ['POST /ops {"op":"leave","club":7}', 'POST /ops {"op":"leave","club":7}', 'stays'],
  ['POST /ops {"op":"leave","club":7}', 'POST /ops {"ops":[{"op":"tick","item":3},{"op":"leave","club":7}]}', 'stays'],
  ['POST /ops {"op":"leave","club":7}', 'POST /ops {"op":"leave","club":8}', 'stays if nobody pressed'],
  ['POST /ops {"op":"leave","id":"k3x9q2w"}', 'POST /ops {"op":"leave","id":"p7z1m4v"}', 'stays if nobody pressed'],
  ['POST /ops {"op":"leave","club":7}', 'POST /ops {"op":"join","club":7}', 'goes'],
  ['POST /ops {"op":"leave","club":7}', 'POST /ops {"club":7}', 'goes'],
  ['POST /ops', 'POST /ops {"op":"tick"}', 'goes'],
  ['POST /ops', 'POST /ops {"attempt":2}', 'stays'],
  ['DELETE /clubs/7', 'DELETE /clubs/7?force=1', 'stays'],
  ['DELETE /clubs/7', 'DELETE /clubs/8', 'goes'],
  ['GET /leave?club=7', 'GET /leave?club=7&from=mail', 'stays'],
])('refused: %s. Then %s %s', (before, now, what) => {
  const refusals = openRefusals()
  refusals.add(one(before))
  const { content } = one(now)
  const isFound = [refusals.find(content), refusals.find(content, () => true)].map(Boolean)
  expect(isFound).toEqual([what === 'stays', what !== 'goes'])
})

test.each([
  ['POST /courses/7/book', '[{"url":"/courses/7/book","method":"POST"}]', true],
  ['POST /courses/7/book', '{"do":"book","id":7}', true],
  ['POST /courses/7/book', '{"do":"book","id":8}', false],
  ['POST /courses/7/book', '{"seen":7}', false],
  ['DELETE /clubs/7', '{"view":"clubs","at":7}', false],
  ['DELETE /clubs/7', '{"method":"DELETE","url":"https://a.example/clubs/7"}', true],
  ['POST /ops {"op":"leave","club":7}', '{"waits":{"op":"leave","club":7}}', true],
])('after a no to %s its page keeps %s, and that stays unsent at another visit: %s', (refused, kept, isKept) => {
  const refusals = openRefusals()
  refusals.add(one(refused))
  const later = one(`POST /sync ${kept}`).content
  expect(refusals.findKept(later)).toBeUndefined()
  refusals.noteKept(one(`POST / ${kept}`).content)
  expect(Boolean(refusals.findKept(later))).toBe(isKept)
})

test('what went the same way is known, but for what the page has always sent there', () => {
  const refusals = openRefusals()
  refusals.add(one('POST /tries/1 {"op":"leave"}'))
  const isFound = (sending: string, kind = '') => Boolean(refusals.findAlike(one(sending).content, kind))
  expect(isFound('POST /tries/2 {"answer":"no"}')).toBe(true)
  expect(isFound('POST /tries/2', 'POST a.example/ops tick')).toBe(false)
  expect(isFound('POST /clubs/2')).toBe(false)
  expect(isFound('PUT /tries/2')).toBe(false)
})

test('they outlive the browser, without a word of what was typed, and end with a yes', () => {
  let kept: readonly Refused[] = []
  const refusals = openRefusals([], (all) => {
    kept = all
  })
  const it = one('POST /sign {"word":"sunflower","club":7}')
  refusals.add(it)
  expect(openRefusals(kept).find(it.content)).toMatchObject({ label: 'Leave' })
  expect(JSON.stringify(kept)).not.toContain('sunflower')
  refusals.allow(it.content)
  expect(kept).toEqual([])
})

test.each<[string, unknown]>([
  ['nothing', null],
  ['no list', { content: 'POST' }],
  ['rows that are none', [null, 7, 'POST', []]],
  ['rows that refuse nothing', [{}, { content: 5 }, { content: 'POST' }, { content: 'POST\nops' }]],
])('a damaged record with %s refuses nothing', (_, kept) => {
  const refusals = openRefusals(kept)
  expect(refusals.all()).toEqual([])
  expect(refusals.find(one('POST /ops').content)).toBeUndefined()
})

test('what is whole of a damaged record still holds', () => {
  const { content } = one('POST /ops')
  const refusals = openRefusals([null, { content, label: 3 }])
  expect(refusals.find(content)).toEqual({ content, label: '', row: '', site: '', at: 0, own: [] })
})
