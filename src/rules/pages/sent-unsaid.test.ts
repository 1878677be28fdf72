import { expect, test } from 'vitest'
import { unpack } from '#rules/pages/read-request'
import { countedUnsaid, repeatedUnsaid, sentUnsaid } from '#rules/pages/sent-unsaid'

test.each<[body: object, lines: string[], told: string[]]>([
  [{ sku: 'T-1', quantity: 12 }, ['Tea 8 €'], ['quantity: 12']],
  [{ sku: 'T-1', quantity: 12 }, ['12 × Tea', '96 €'], []],
  [{ sku: 'T-1', quantity: 1 }, ['Tea 8 €'], []],
  [{ sku: 'T-1', quantity: 12 }, ['1 tin 20 € 12 tins 19 € each'], ['quantity: 12']],
  [{ sku: 'T-1', quantity: 12 }, ['1罐 20元', '12罐 228元'], ['quantity: 12']],
  [{ sku: 'T-1', quantity: 12 }, ['12 tins of 250 g', '3 days'], []],
  [{ sku: 'T-1', selling_plan: '688' }, ['One time Subscribe'], ['selling_plan: 688']],
  [{ sku: 'T-1', selling_plan: '' }, ['One time Subscribe'], []],
  [{ amount: '8.00', currency: 'GBP' }, ['Tea 8 €'], ['currency: GBP']],
  [{ amount: '8.00', currency: 'EUR' }, ['Tea 8 €'], []],
  [{ amount: '8.00', currency: 'CHF' }, ['Tee CHF 8.–'], []],
  [{ currency: 'CHF' }, ['Tee'], []],
  [{ date: '2027-01-08' }, ['Court 3', 'Thu 7 January'], ['date: 2027-01-08']],
  [{ date: '2027-01-08' }, ['1月8日(金)'], []],
  [{ date: '2027-02-09' }, ['9', '18:00', 'Hair by Mia'], ['date: 2027-02-09']],
  [{ date: '2027-02-09' }, ['mar 9 de febrero'], []],
  [{ currency: 'DKK' }, ['Total kr 499'], ['currency: DKK']],
  [{ currency: 'CHF' }, ['Total 61.00'], ['currency: CHF']],
  [{ currency: 'USD' }, ['Total $61.00'], []],
])('of %j, beside %j, the user is told %j as well', (body, lines, told) => {
  const it = unpack('request', 'POST', 'https://a.example/x', JSON.stringify(body))
  expect(sentUnsaid(it, lines)).toEqual(told)
})

test.each([
  ['15', ['Your gift: 50 €'], ['support: 15']],
  ['15', ['For our site: 15'], []],
  ['0', ['Your gift: 50 €'], []],
])('of a slider that stands at %s, beside %j, the user is told %j', (value, lines, told) => {
  const it = unpack('request', 'POST', 'https://a.example/x', JSON.stringify({ support: value }))
  expect(sentUnsaid(it, lines, [{ type: 'range', value }])).toEqual(told)
  expect(sentUnsaid(it, lines, [{ type: 'text', value }])).toEqual([])
})

test.each([
  [3, 'Adults [−] 3 [+]', ['Day pass 14 €'], ['Adults − 3 +']],
  [2, '[-] [2] [+] | [Buy]', ['Day pass 14 €'], ['− 2 +']],
  [3, 'Adults [−] 3 [+]', ['3 × Day pass', '42 €'], []],
  [1, 'Adults [−] 1 [+]', ['Day pass 14 €'], []],
  [5, 'Adults [−] 3 [+]', ['Day pass 14 €'], []],
])('of %i, which stands in “%s”, the user is told beside %j: %j', (n, shown, lines, told) => {
  expect(countedUnsaid(unpack('request', 'POST', 'https://a.example/x', JSON.stringify({ n })), shown, lines)).toEqual(
    told,
  )
})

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

test('one piece needs no word because a film stands at that volume', () => {
  const it = unpack('request', 'POST', 'https://a.example/x', '{"quantity":"1"}')
  expect(sentUnsaid(it, ['Tea 8 €'], [{ type: 'range', value: '1' }])).toEqual([])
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
  ['{"q":"cat","plan":"gold","plan":""}', ['q=cat', 'plan=', 'plan=gold']],
  ['{"a":[{"q":"x"},{"q":"y"}],"note":"say \\"plan\\": 1"}', ['a=', 'a=', 'q=x', 'a=', 'q=y', 'note=say "plan": 1']],
  [
    `{"ref":"${btoa('end my plan')}","key":"${btoa('\x01\x02ab\xff\x00\x07\x09')}"}`,
    ['ref=end my plan', 'key=AQJhYv8ABwk='],
  ],
  ['--x\nContent-Disposition: form-data; name=plan\n\ngold\n--x--', ['plan=gold', '=x']],
  [
    '--x\r\nContent-Disposition: form-data; name="q"; filename="blob"\r\nContent-Type: text/adopt-monthly\r\n\r\ncat\r\n--x--',
    ['q=blob', '=Content-Type: text/adopt-monthly', '=x'],
  ],
  [
    '--x\r\nContent-Disposition: form-data; name="photo"; filename="me.jpg"\r\nContent-Type: image/jpeg\r\n\r\nÿ\r\n--x--',
    ['photo=me.jpg', '=x'],
  ],
])('%s is read as any site may read it', (body, values) => {
  const it = unpack('request', 'POST', 'https://a.example/x', body)
  expect(it.values.map((pair) => pair.join('='))).toEqual(values)
})
