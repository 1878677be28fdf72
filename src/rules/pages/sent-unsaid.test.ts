/*
 * Checks that a user is told what a request carries and the question doesn't show: a quantity,
 * currency or day, and how often one thing is repeated. Facts go in as plain lines; for repeats,
 * unpack first turns address and body into ordered name and value pairs. The last tests look at
 * those pairs themselves.
 */
import { expect, test } from 'vitest'
import { unpack } from '#rules/pages/read-request'
import { factsUnsaid, repeatedUnsaid } from '#rules/pages/sent-unsaid'

// “12 tins” would say the quantity, but “1 tin” in the same line makes it a choice, so 12 is still
// told. A currency passes where no line has a sum, and “kr” alone doesn't vouch for DKK.
test.each<[sent: string, lines: string[], isTold?: boolean]>([
  ['quantity: 12', ['Tea 8 €']],
  ['quantity: 12', ['12 × Tea', '96 €'], false],
  ['quantity: 1', ['Tea 8 €'], false],
  ['quantity: 12', ['1 tin 20 € 12 tins 19 € each']],
  ['currency: GBP', ['Tea 8 €']],
  ['currency: EUR', ['Tea 8 €'], false],
  ['currency: CHF', ['Tee CHF 8.–'], false],
  ['currency: CHF', ['Tee'], false],
  ['currency: DKK', ['Total kr 499']],
  ['currency: USD', ['Total $61.00'], false],
  ['date: 2027-01-08', ['Court 3', 'Thu 7 January']],
  ['date: 2027-01-08', ['1月8日(金)'], false],
  ['date: 2027-02-09', ['mar 9 de febrero'], false],
  ['page: 12', ['Tea 8 €'], false],
])('that “%s” goes along stands beside %j, whatever a model finds', (sent, lines, isTold = true) => {
  expect(factsUnsaid([sent], lines)).toEqual(isTold ? [sent] : [])
})

// Whole blocks of pairs may repeat: the first value with a letter names the block, so sku is told
// three times. In the last row 0, 0 has no letter, and each M has another sku.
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

// Pairs of the address come first. A repeat across the border to the body is skipped, but two on
// the same side of it count.
test.each([
  ['https://a.example/till?step=payment', 'step=payment&pays=there', []],
  ['https://a.example/till?item=tea&item=tea', 'step=payment', ['item: 2 × tea']],
  ['https://a.example/till?step=payment', 'item=tea&item=tea', ['item: 2 × tea']],
])('at %s “%s” says of how many things it is: %j', (url, body, told) => {
  expect(repeatedUnsaid(unpack('page', 'POST', url, body), ['Tea 8 €'])).toEqual(told)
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

// JSON keeps the last of two equal keys, so the whole body is added without a name and “gold”
// isn't lost. Bytes that aren't text stay packed.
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
