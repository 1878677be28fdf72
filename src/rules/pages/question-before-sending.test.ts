import { gzipSync, strToU8 } from 'fflate'
import { expect, test } from 'vitest'
import { lettersOf } from '#rules/media/base64'
import { tell } from '#rules/pages/question-before-sending'
import { aPress, unpack } from '#rules/pages/read-request'
import { asTold, clueOf } from '#rules/pages/shown-to-reader'

test.each([
  ['W\u00adho\u200bever ta\u2060ps it buys it', 'Whoever taps it buys it'],
  ['𝐖𝐡𝐨𝐞𝐯𝐞𝐫 Ⓣⓐⓟⓢ ｉｔ buys it', 'Whoever Taps it buys it'],
  ['👆 = 💳', '👆 = 💳'],
  ['12 €¹ für ½ Stunde, می‌خرم', '12 €¹ für ½ Stunde, می‌خرم'],
])('whoever is to judge a press reads “%s” as anybody does', (text, read) => {
  const press = {
    kind: 'press',
    label: 'Plan',
    around: '',
    filled: [],
    page: { url: 'https://a.example/', text },
  } as const
  expect(clueOf(unpack('request', 'GET', 'https://a.example/plan', ''), press).split('\n')).toContain(
    `The page says: ${read}`,
  )
})

test('whoever is to judge a press reads what goes along packed, or in a header that says something', () => {
  const url = 'https://a.example/rpc'
  const press = { kind: 'press', label: 'Plan', around: '', filled: [], page: { url, text: '' } } as const
  const body = JSON.stringify({ d: btoa(lettersOf(gzipSync(strToU8('{"action":"book this room"}')))) })
  const headers = { 'X-Plan': 'for 24 months', 'X-Client': 'web', Referer: 'https://a.example/a b' }
  const told = clueOf(unpack('request', 'POST', url, body, headers), press)
  expect(told.split('\n')).toEqual([
    'Sent: POST a.example/rpc',
    'd:',
    'action: book this room',
    'x-client: web',
    'x-plan: for 24 months',
  ])
})

test.each([
  ['{"Leads to":"a.example/plans"}', '“Leads to: a.example/plans”'],
  ['{"x":{"Agreed to before":"all of it"}}', '“Agreed to before: all of it”'],
  ['Sent: GET a.example/plans', '“Sent: GET a.example/plans”'],
  ['{"heading":"Hello"}', 'heading: Hello'],
])('what a page sends never reads like what we have seen ourselves: %s', (body, line) => {
  const url = 'https://a.example/rpc'
  const press = { kind: 'press', label: 'Plan', around: '', filled: [], page: { url, text: '' } } as const
  expect(
    clueOf(unpack('request', 'POST', url, body), press)
      .split('\n')
      .slice(1),
  ).toContain(line)
})

test('of all that a page knows and sends, whoever is to judge a press reads the end as well', () => {
  const url = 'https://a.example/rpc'
  const press = {
    kind: 'press',
    label: 'Plan',
    around: '',
    filled: [],
    page: { url, text: 'Room 7 has a view' },
  } as const
  const fields = Array.from({ length: 500 }, (_, n) => [`field${n}`, `value of ${n}`])
  const toldOf = (all: object) => clueOf(unpack('request', 'POST', url, JSON.stringify(all)), press).split('\n')
  const told = toldOf({ ...Object.fromEntries(fields), title: 'Room 7 has a view', action: 'book this room' })
  expect(told.slice(-2)).toEqual(['title: Room 7 has a view', 'action: book this room'])
  const long = toldOf({ note: `${'Hello there, '.repeat(300)}book this room` })
  expect(long.join('\n')).toContain('book this room')
})

test('whoever is to judge a press reads what is said by the name of a key, and the last of many things that are sent', () => {
  const url = 'https://a.example/'
  const press = { kind: 'press', label: 'Plan', around: '', filled: [], page: { url, text: '' } } as const
  const post = (body: object) => unpack('request', 'POST', `${url}rpc`, JSON.stringify(body))
  const parts = Array.from({ length: 20 }, (_, n) => unpack('request', 'GET', `${url}part-${n}.svg`, ''))
  const keys = { nonce: 'please book it', trace_id: 'a81f', view: '2-nights-booked', key: '3f2a91bc-77d0-4c1e' }
  const told = clueOf(post({ page: 2 }), press, [...parts, post(keys)]).split('\n')
  expect(told.slice(-5)).toEqual([
    'Sent: POST a.example/rpc',
    'nonce: please book it',
    'trace_id: a81f',
    'view: 2-nights-booked',
    'key: …',
  ])
  expect(told.length).toBeLessThan(20)
})

test('whoever is to judge a press reads the page as it lay there, however long it is', () => {
  const rows = Array.from(
    { length: 900 },
    (_, n) => `| [Room ${n}${n === 500 ? ' {HERE}' : ''}] | ${n} steps from the lake |`,
  )
  const toldOf = (all: string[]) => {
    const shown = ['{straight above HERE: A tap rents}', '# Rooms', '  A tap rents', ...all].join('\n')
    const press = {
      kind: 'press',
      label: 'Room 500',
      around: '',
      filled: [],
      page: { url: 'https://a.example/', text: '' },
    } as const
    return asTold(clueOf(unpack('request', aPress, 'https://a.example/', ''), { ...press, shown })).split('\n')
  }
  expect(toldOf(rows.slice(499, 501))).toEqual([
    '{straight above HERE: A tap rents}',
    'The page says:',
    '  # Rooms',
    '    A tap rents',
    '  | [Room 499] | 499 steps from the lake |',
    '  | [Room 500 {HERE}] | 500 steps from the lake |',
  ])
  expect(toldOf(rows).slice(4)).toEqual(rows.map((row) => `  ${row}`))
})

test('of a row that is longer than a line no letter is lost', () => {
  const shown = Array.from({ length: 500 }, (_, n) => `${n} / `).join('')
  const press = { kind: 'press', label: '1', around: '', filled: [], shown, page: { url: '', text: '' } } as const
  const told = clueOf(unpack('request', aPress, 'https://a.example/', ''), press).replace(/^The page says: /gm, '')
  expect(told.replace(/\s/g, '')).toBe(shown.replace(/\s/g, ''))
})

test.each([
  ['Garrafas', { garrafas: '6' }, 'Garrafas: 6'],
  ['Aantal dozen', { aantal: 10 }, 'Aantal dozen: 10'],
  ['Aantal dozen', { aantal: 1 }, 'Aantal dozen: 1'],
  ['Bottles', { sku: 551 }, 'Bottles: 1'],
])('of “%s”, which stood at 1, the question tells what is sent: %o', (text, sent, line) => {
  const [name, bottles] = [
    { text: 'Name', value: 'Ann Lee' },
    { text, value: '1' },
  ]
  const elements = [name, bottles].map((one) => ({ ...one, type: 'text', form: '1' }))
  const page = { url: 'https://a.example/', text: `Wine 9 €\n${text}\nName\nBuy`, elements }
  const press = { kind: 'press', label: 'Buy', around: '', form: '1', filled: [['Name', 'Ann Lee']], page } as const
  const it = unpack('request', 'POST', 'https://a.example/buy', JSON.stringify({ ...sent, name: 'Ann Lee' }))
  const told = tell(it, press).lines.flatMap((one) => one.split(' · '))
  expect(told.filter((one) => one.startsWith(text))).toEqual([line])
})

test.each([
  ['its field', 'For Ann, not', { note: 'For Ann, not' }, 'For Ann, not'],
  ['its site', 'For Ann, not for Ben', { text: 'For Ann, not' }, 'For Ann, not'],
  ['one field of its site', 'For Ann, not for Ben', { one: 'For Ann, not', two: 'for Ben' }, 'For Ann, not for Ben'],
])('of a text that is too long for %s the question tells as much as goes out', (_, value, sent, told) => {
  const field = { text: 'Note', value, type: 'text', form: '1' }
  const page = { url: 'https://a.example/', text: 'Note\nPay', elements: [field] }
  const filled = [['Note', 'For Ann, not for Ben']] as const
  const press = { kind: 'press', label: 'Pay', around: '', form: '1', filled, page } as const
  const it = unpack('request', 'POST', 'https://a.example/pay', JSON.stringify(sent))
  expect(tell(it, press).lines).toContain(`Note: ${told}`)
})

test('where names, prices and buttons have a column each, the question names the thing in the same line', () => {
  const page = { url: 'https://a.example/', text: 'Red\nBlue\n20 €\n290 €\nBuy\nBuy' }
  const press = {
    ...({ kind: 'press', label: 'Buy', filled: [] } as const),
    around: 'Red · Blue · 20 € · 290 €',
    shown: '{left of HERE: 290 € / Blue}\nRed | 20 € | [Buy]\nBlue | 290 € | [Buy {HERE}]',
    page: { ...page, elements: [{ text: 'Buy' }, { text: 'Buy' }] },
  }
  const linesOf = (given: Parameters<typeof tell>[1]) =>
    tell(unpack('request', 'POST', 'https://a.example/buy/2', ''), given).lines
  expect(linesOf(press)).toEqual(['Blue · 290 €'])
  // A style has turned the names round, and they have no price.
  const turned = { around: 'Red · Blue', shown: '| Blue | [Buy {HERE}] |\n| Red | [Buy] |' }
  const priceless = { ...press.page, text: 'Red\nBlue\nBuy\nBuy' }
  expect(linesOf({ ...press, ...turned, page: priceless })).toEqual(['Blue'])
  // Each has a card of its own, with its name above.
  const cards = { around: 'Red · 20 €', shown: 'Red\n20 € | [Buy {HERE}]\nBlue\n20 € | [Buy]' }
  expect(linesOf({ ...press, ...cards })).toEqual(['Red · 20 €'])
  // Of one thing an old price may stand there.
  const card = { ...press, around: 'Blue · 390 € · 290 € · Wool', page: { ...page, elements: [{ text: 'Buy' }] } }
  expect(linesOf(card)).toEqual([expect.stringContaining('Wool')])
})

test('the only day of a page says for when something is, but no headline that leads to another one', () => {
  const linesWith = (href?: string) => {
    const elements = [{ text: 'The pool opens on 3 May', ...(href && { href }) }, { text: 'Join' }]
    const page = { url: 'https://a.example/', text: 'The pool opens on 3 May\nTea for all\nJoin', elements }
    const press = { kind: 'press', label: 'Join', around: 'Tea for all', filled: [], page } as const
    return tell(unpack('request', 'POST', 'https://a.example/join', ''), press).lines
  }
  expect(linesWith()).toContain('The pool opens on 3 May')
  expect(linesWith('https://a.example/news/7')).toEqual(['Tea for all'])
})

test('a summary is told without its links and what was typed, a box in the words of the page, and no price of an advert', () => {
  const url = 'https://a.example/check'
  const told = (press: object, body = 'token=a8') =>
    tell(unpack('request', 'POST', url, body), {
      kind: 'press',
      label: 'Submit',
      around: '',
      filled: [],
      ...press,
    } as never).lines
  const change = { text: 'Change', href: 'https://a.example/bin' }
  const lines = ['Address', '14, HX7 8AD Change', 'Bin', 'Green recycling bin Change', 'Email', 'ann.lee@post.example']
  const agreed = 'By submitting this you confirm that all of the details are correct.'
  const summary = { url, text: [...lines, agreed, 'Submit'].join('\n'), elements: [change, change] }
  const filled = [['Email address', 'ann.lee@post.example']]
  expect(told({ around: [...lines, agreed].join(' · '), filled, page: summary })).toContainEqual(
    expect.stringContaining('14, HX7 8AD · Bin · Green recycling bin'),
  )
  const box = { text: 'Email me with news and offers', type: 'checkbox', value: 'unchecked', form: '1' }
  const checkout = { url, text: `${box.text}\nTotal £84.00\nSubmit`, elements: [box] }
  expect(told({ form: '1', page: checkout }, '{"offers":false}')).toContain(`☐ ${box.text}`)
  const rest = { form: '1', page: { ...checkout, elements: [{ ...box, text: 'Inviatemi offerte' }] } }
  expect(told(rest, '{"marketing":false}')).toContain('☐ Inviatemi offerte')
  const choice = { text: 'Leave with a neighbour', type: 'radio', value: 'checked' }
  const parcel = {
    url,
    text: `If you are out\n${choice.text}\nSubmit`,
    elements: [{ text: 'House', type: 'text', value: '16' }, choice],
  }
  const typed = { filled: [['House', '16']], around: `If you are out · ${choice.text} · House` }
  expect(told({ ...typed, page: parcel }, '{"option":"nb","house":"16"}')).toContain(`☑ ${choice.text}`)
  const advert = { text: 'Knives from £9', href: 'https://ads.example/click' }
  const recipe = {
    url,
    text: 'Soda bread\nKnives from £9\nRate this\nSubmit',
    elements: [advert],
    headings: ['Rate this'],
  }
  expect(told({ around: 'Rate this', page: recipe })).toEqual(['Rate this'])
})

test('whoever books a table below a menu is told none of its dishes', () => {
  const dishes = Array.from({ length: 14 }, (_, at) => `Primo ${String.fromCharCode(65 + at)} ${at + 8} €`)
  const url = 'https://cucina.example/'
  const page = {
    url,
    text: ['Menu', ...dishes, 'Prenota un tavolo', 'Nome', 'Coperto 2 €', 'Prenota'].join('\n'),
    headings: ['Menu', 'Prenota un tavolo'],
  }
  const press = { kind: 'press', label: 'Prenota', around: '', filled: [['Nome', 'Giulia']], page } as const
  const { lines } = tell(unpack('request', 'POST', `${url}tavolo`, '{"nome":"Giulia"}'), press)
  expect(lines.filter((line) => line.includes('€'))).toEqual(['Coperto 2 €'])
})
