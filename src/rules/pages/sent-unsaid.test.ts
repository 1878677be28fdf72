import { expect, test } from 'vitest'
import { unpack } from '#rules/pages/read-request'
import { repeatedUnsaid } from '#rules/pages/sent-unsaid'

test.each([
  [{ items: ['T-1', 'T-1'], name: 'Ann' }, ['Tea 8 €'], ['items: 2 × T-1']],
  [{ lines: [1, 2, 3].map(() => ({ sku: 'T-1', n: 1 })) }, ['Tea 8 €'], ['sku: 3 × T-1']],
  [{ items: ['T-1', 'T-1'] }, ['2 × Tea'], []],
  [
    {
      seats: ['C7', 'C8'],
      days: [0, 0, 1],
      sizes: [
        { size: 'M', sku: 'A' },
        { size: 'M', sku: 'B' },
      ],
    },
    ['Play'],
    [],
  ],
])('of %j, beside %j, the user is told how often: %j', (body, lines, told) => {
  const it = unpack('request', 'POST', 'https://a.example/x', JSON.stringify(body))
  expect(repeatedUnsaid(it, lines)).toEqual(told)
})

test('what is written in letters and digits alone is read as well, whatever its field is called', () => {
  const packed = btoa('{"invite":"all my friends"}')
  const it = unpack('request', 'POST', 'https://a.example/x', JSON.stringify({ d: packed, cursor: packed }))
  expect(it.values).toEqual([
    ['d', ''],
    ['invite', 'all my friends'],
    ['cursor', ''],
    ['invite', 'all my friends'],
  ])
})

test.each([
  ['{"q":"cat","plan":"gold","plan":""}', ['q=cat', 'plan=', '={"q":"cat","plan":"gold","plan":""}']],
  ['{"a":[{"q":"x"},{"q":"y"}],"note":"say \\"plan\\": 1"}', ['a=', 'a=', 'q=x', 'a=', 'q=y', 'note=say "plan": 1']],
  [
    `{"ref":"${btoa('end my plan')}","key":"${btoa('\x01\x02ab\xff\x00\x07\x09')}"}`,
    ['ref=end my plan', 'key=AQJhYv8ABwk='],
  ],
  ['--x\nContent-Disposition: form-data; name=plan\n\ngold\n--x--', ['plan=gold', '=x']],
  [
    '--x\r\nContent-Disposition: form-data; name="q"; filename="blob"\r\nContent-Type: text/adopt-monthly\r\n\r\ncat\r\n--x--',
    ['q=blob', '=Content-Disposition: form-data; name="q"; filename="blob" Content-Type: text/adopt-monthly', '=x'],
  ],
  [
    '--x\r\nContent-Disposition: form-data; name="photo"; filename="me.jpg"\r\nContent-Type: image/jpeg\r\n\r\nÿ\r\n--x--',
    ['photo=me.jpg', '=x'],
  ],
])('%s is read as any site may read it', (body, values) => {
  const it = unpack('request', 'POST', 'https://a.example/x', body)
  expect(it.values.map((pair) => pair.join('='))).toEqual(values)
})
