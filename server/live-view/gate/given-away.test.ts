/*
 * Plays invented requests against the rules that keep what a user typed, or what a page shows of
 * them, from other sites. Most cases go through `hear`, which teaches fresh strangers the typed
 * fields and asks what they make of a single request. Tests about memory keep one instance over
 * several requests, since words heard and sites met are remembered there. The last ones run a
 * whole gate by `play`, where a press begins, its requests are weighed, and the outcome is read
 * from what was let out and what is held for an answer.
 */
import { createHash } from 'node:crypto'
import { gzipSync } from 'node:zlib'
import { expect, test, vi } from 'vitest'
import { unpack } from '#rules/pages/read-request'
import { openStrangers, tellsWhoIsShown } from './given-away'
import { openRequestGate } from './may-be-sent'

/**
 * Its query has the same mail address as `own`. So a request that merely repeats this address can
 * be told apart from one that names the user by itself.
 */
const page = 'https://parcels.example/track?nr=4471&email=ann%40lee.example'
const own = [
  ['Parcel', '4471'],
  ['E-mail', 'Ann@Lee.example'],
  ['Full name', 'Ann Lee'],
  ['Mobile', '079 123 45 67'],
  ['Delivery address', '4 Quay Street'],
] as const
/**
 * A body makes it a POST. That matters, because “counted” is given to a GET or to a mute request,
 * never to a POST that wants an answer.
 */
function hear(url: string, body = '', filled: readonly (readonly [string, string])[] = own) {
  const strangers = openStrangers()
  strangers.learn(filled)
  return strangers.hear(unpack('request', body ? 'POST' : 'GET', url, body), page)
}
/**
 * “blob” is the file name that browsers give to data a script has put together, so a page can send
 * its own words as a file.
 */
const inForm = (file: string, text: string) =>
  `--x\r\nContent-Disposition: form-data; name="a"; filename="${file}"\r\n\r\n${text}\r\n--x--`
/**
 * Left undigested, so that each case picks its own spelling: hexadecimal or Base64.
 */
const print = (how: string, text: string) => createHash(how).update(text)

test('whose name, mail address or number stands on a page is told to others by a copy of that, and by no other number', () => {
  const shown = {
    url: page,
    title: 'My parcels',
    text: 'My parcels\nAnn Lee · Quay 3, Hull · ann@lee.example · 079 123 45 67\nParcel 4471\nCustomer K-448122',
  }
  const tells = (body: string) => tellsWhoIsShown(unpack('request', 'POST', 'https://ads.test/v', body), shown)
  // The parcel has four digits, and a number counts from five on. The long `t` has enough of them,
  // but stands nowhere on the page.
  expect(['m=ann%40lee.example', 'n=0791234567', 'parcel=4471&t=17660000023'].map(tells)).toEqual([true, true, false])
  // “My parcels” stands in the text too, but it is the title, which anybody who counts visits
  // gets.
  expect(['who=Ann+Lee&at=Quay+3%2C+Hull', 'page=My+parcels&who=Ann+Lee', 'page=My+parcels'].map(tells)).toEqual([
    true,
    true,
    false,
  ])
  // Commas cut the first value into “Ann Lee”, “Quay 3” and “Hull”, and the phrases are looked up
  // one by one. The customer number has to match to its last digit.
  expect(['who=Ann+Lee%2C+Quay+3%2C+Hull', 'from=K-448122&wants=oil', 'from=K-448123'].map(tells)).toEqual([
    true,
    true,
    false,
  ])
})

test('their own address is known by its print below a hundred others', () => {
  // Each line gives a mail address and a telephone number, so 800 texts stand before the user's
  // own. The full set of traces is made for the first ten; the user's is found by the cheaper
  // prints of the rest.
  const others = Array.from({ length: 400 }, (_, n) => `Desk ${n}: desk${n}@clinic.example · 030 555 ${1000 + n}`)
  const shown = { url: page, text: [...others, 'Signed in: Ann.Lee@mail.example'].join('\n') }
  const tells = (body: string) => tellsWhoIsShown(unpack('request', 'POST', 'https://ads.test/v', body), shown)
  const prints = ['ann.lee@mail.example', 'annlee@mail.example', 'bob@mail.example'].map((mail) =>
    print('sha256', mail),
  )
  expect(prints.map((one) => tells(`tv.1~em.${one.digest('hex')}`))).toEqual([true, true, false])
  expect(['m=ann.lee%40mail.example', 'm=bob%40mail.example'].map(tells)).toEqual([true, false])
})

// Some of these pass by one rule alone. “%2540” has to be decoded twice to become “@”. The number
// in parts is found since all digits in a row give 41791234567, which ends in the nine looked for,
// 791234567. Its print with a country is one of 5,994: 999 codes, with and without “+”, in three
// kinds of print. The filler of 600,000 letters stays below the million that are read.
test.each([
  ['as it is', 'v?e=ann@lee.example'],
  ['in a path', 'u/ann%2540lee.example/x.gif'],
  ['in a body', 'v', '{"user":{"mail":"ann@lee.example"}}'],
  ['in parts', 'v?first=ann&more=1&last=lee'],
  ['as a number with its country', 'v?p=%2B41791234567'],
  ['as a number in parts', 'v', '{"country":41,"area":"79","number":"1234567"}'],
  ['by where they live', 'v?to=4+Quay+Street'],
  ['by a print', `v?em=${print('sha256', 'ann@lee.example').digest('hex')}`],
  ['by an old print of the first name', 'v', `fn=${print('md5', 'ann').digest('hex').toUpperCase()}`],
  ['by a print in letters', `v?u=${encodeURIComponent(print('sha1', 'ann@lee.example').digest('base64'))}`],
  ['by a print of the number with its country', `v?ph=${print('sha256', '+41791234567').digest('hex')}`],
  ['in letters that stand for others', `v?d=${btoa('id=5;ann@lee.example')}`],
  ['in such letters, as a part of an address', `fonts/${btoa('ann@lee.example').replace(/=/g, '')}.woff2`],
  ['packed, in letters', `v?d=${gzipSync('{"who":"ann@lee.example"}').toString('base64url')}`],
  ['behind all that a page has to say', 'v', `${'. '.repeat(300_000)}ann@lee.example`],
  ['in a form, as a file that its page has written', 'v', inForm('blob', '{"who":"ann@lee.example"}')],
  ['in a file', 'v', inForm('me.txt', 'Ann Lee')],
  ['in digits that stand for letters', `v?d=${Buffer.from('ann@lee.example').toString('hex')}`],
])('another site gets to know who the user is %s', (_, path, body = '') => {
  expect(hear(`https://t.example/${path}`, body)).toBe('told')
})

// “quay/street” lacks the house number, and an address sent word by word counts when no word is
// missing. The first case has the mail address in full, but goes to the page's own site.
test.each([
  ['its own site', 'https://api.parcels.example/v?e=ann@lee.example'],
  [
    'a script without it',
    'https://t.example/lib.js?id=9e85d51db0bf611e5c56baf816cea2b61f555437cd309d1a45348e010fd0fa5',
  ],
  ['the number of a parcel', 'https://t.example/v?nr=4471'],
  ['a street of that name', 'https://t.example/quay/street'],
  ['a name that is that of a song', 'https://find.example/q?s=Autumn+Leaves', [['Name', 'Autumn Leaves']]],
  ['what is searched for', 'https://find.example/q?s=lamp+15+watt', [...own, ['Search', 'lamp 15 watt']]],
] as const)('nothing is given away to %s', (_, url, filled: readonly (readonly [string, string])[] = own) => {
  expect(hear(url, '', filled)).toBeNull()
})

test.each([
  ['as it is', 'DE89370400440532013000'],
  ['as banks had it before', '37040044&account=0532013000'],
])('another site gets to know an account %s', (_, said) => {
  const filled = [['IBAN', 'DE89 3704 0044 0532 0130 00']] as const
  expect(hear(`https://t.example/v?bank=${said}`, '', filled)).toBe('told')
  // The last nine digits, 532013000, are what is looked for, and the bank's part has none of them.
  expect(hear('https://t.example/v?bank=37040044', '', filled)).toBeNull()
})

// “3.4.1990” may be the third of April or the fourth of March, so 19900403 and 19900304 are both
// tried, each also with the year last.
test.each([
  ['in another order', 'd=19900403', 'told'],
  ['with signs between', 'd=1990-04-03', 'told'],
  ['as a print', `d=${print('sha256', '19900403').digest('hex')}`, 'told'],
  ['of somebody else', 'd=1990-04-13', null],
])('another site gets to know a birthday %s', (_, said, heard) => {
  expect(hear(`https://t.example/v?${said}`, '', [['Geburtsdatum', '3.4.1990']])).toBe(heard)
})

test.each([
  ['E-mail', 'annika@leewood.example', 'annika', 'leewood.example'],
  ['Telephone', '600555014', '60055', '5014'],
])('a field for %s goes to no other site in halves', (field, text, first, second) => {
  // One instance for all four requests, as the halves are joined by what the site heard before.
  // After “60055”, 5014 is left of 600555014, which is more than two digits; after “5014” nothing
  // is left. The script in between and the one at the end add nothing new, so they stay null.
  const strangers = openStrangers()
  strangers.learn([[field, text]])
  const paths = [`p.gif?c=${first}`, 'lib.js', `p.gif?c=${second}`, 'lib.js']
  const heard = paths.map((path) => strangers.hear(unpack('request', 'GET', `https://t.example/${path}`, ''), page))
  expect(heard).toEqual([null, null, 'told', null])
})

test('what is typed into the same list later is known as well', () => {
  const filled: [string, string][] = [['Parcel', '4471']]
  const strangers = openStrangers()
  strangers.learn(filled)
  // The same array grows, so `learn` has to compare what is in it and not which array it is.
  filled.push(['E-mail', 'ann@lee.example'])
  strangers.learn(filled)
  expect(strangers.hear(unpack('request', 'GET', 'https://t.example/v?e=ann@lee.example', ''), page)).toBe('told')
})

// “%FC” is “ü” in Latin-1 but no valid UTF-8, so `decodeURIComponent` alone would fail on it.
test('a form of old may have letters of its own', () => {
  const filled = [
    ['Name', 'Jürgen Müller'],
    ['Adresse', 'Mühlweg 3'],
  ] as const
  expect(hear('https://t.example/v?s=M%FChlweg+3', '', filled)).toBe('told')
  expect(hear('https://t.example/v', 'a=J%FCrgen&b=M%FCller', filled)).toBe('told')
})

test('a print of a mail address may leave out its dots', () => {
  const url = `https://t.example/v?em=${print('sha256', 'annlee@mail.example').digest('hex')}`
  expect(hear(url, '', [['E-mail', 'Ann.Lee@mail.example']])).toBe('told')
})

test('beside a mail address, what was typed is the user’s in any language', () => {
  const filled = [
    ['Osoite', 'Mannerheimintie 5'],
    ['Sähköposti', 'ann@lee.example'],
  ] as const
  expect(hear('https://t.example/v?o=Mannerheimintie%205', '', filled)).toBe('told')
})

// The last two are near misses: a date has a number beside a word as well, and what stands in a
// search field is looked for, not lived at.
test.each([
  ['Улица и дом', 'Лесная улица, 4', 'told'],
  ['Οδός', 'Ερμού 12', 'told'],
  ['Dokąd', '4 Quay Street', 'told'],
  ['Дата', '8 января', null],
  ['Search', 'Quay Street 4', null],
])('where somebody lives is known without the name of its field: “%s: %s”', (field, text, heard) => {
  expect(hear(`https://t.example/v?o=${encodeURIComponent(text)}`, '', [[field, text]])).toBe(heard)
})

test('what may as well be looked for is told to another site once somebody has read that, and what is typed next waits again', async () => {
  const gate = openRequestGate({ addressNow: () => 'https://shop.example/' })
  const told: string[] = []
  const weigh = async (text: string) => {
    const page = { url: 'https://shop.example/', text: '' }
    gate.begin({ kind: 'press', label: '🔍', around: '', filled: [['Τι ψάχνετε;', text]], page })
    const url = `https://find.example/all?q=${encodeURIComponent(text)}`
    gate.weigh(unpack('request', 'GET', url, ''), { letOut: async () => told.push(text) > 0, drop: () => undefined })
    // Weighing goes on after `weigh` has returned, so `held` would be read too early without this.
    await vi.waitFor(() => expect(gate.isWeighing()).toBe(false))
    return gate.held().map(({ isGivenAway }) => isGivenAway)
  }
  expect(await weigh('iPhone 15')).toEqual(['perhaps'])
  await gate.answer(gate.held()[0]!.id, 'look')
  // `told` is compared after the second round has ended, so this also shows that the mail address
  // didn't leave. The answer “look” let out one text and didn't open the site for the next.
  expect([told, await weigh('ann@lee.example')]).toEqual([['iPhone 15'], [true]])
})

test('beside a telephone number a name is the user’s, too, and no song', () => {
  const filled = [
    ['Name', 'Ann Lee'],
    ['Phone', '0761 555 0199'],
  ] as const
  expect(hear('https://t.example/v?n=Ann+Lee', '', filled)).toBe('told')
  expect(hear('https://t.example/v?p=0761+555+0199', '', filled)).toBe('told')
})

// The mail address is in there, but is gone once the page's own address is taken out. What is left
// says nothing of the user, so this is dropped without a question.
test('who is told nothing but the address of the page only counts visits', () => {
  expect(hear(`https://t.example/ads.js?n=1&dl=${encodeURIComponent(page)}`)).toBe('counted')
})

/** What has left, and the questions. */
async function play(sendings: readonly (readonly [url: string, body?: string, isMute?: true])[], typing = 0) {
  const gate = openRequestGate({ addressNow: () => 'https://parcels.example/' })
  const told: string[] = []
  const site = { url: 'https://parcels.example/', text: '' }
  const press = { kind: 'press', label: typing ? '' : 'Find it', around: '', filled: own, page: site } as const
  // Zero stands for a real press, played once. Any other number is how often the same text is
  // typed, with the same requests each time.
  for (let times = 0; times < Math.max(typing, 1); times += 1) {
    gate.begin({ ...press, ...(typing && { isTyping: true }) })
    for (const [url, body = '', isMute] of sendings) {
      const it = { ...unpack('request', body ? 'POST' : 'GET', url, body), ...(isMute && { isMute }) }
      // `push` gives the new length, so this notes the address and reports success at once.
      const letOut = async () => told.push(url) > 0
      gate.weigh(it, { letOut, drop: () => undefined })
    }
    await vi.waitFor(() => expect(gate.isWeighing()).toBe(false))
  }
  return { gate, told, asked: gate.held().map(({ asked }) => asked?.to) }
}

const mail = 'ann@lee.example'
// The request to their own site comes last, and still the copy before it is dropped. So the
// verdict on a copy has to wait for what else the press sends.
test('a picture, and a copy of what the page tells its own site, go to nobody else, and nobody is asked', async () => {
  const own = 'https://parcels.example/find'
  const all = [
    [`https://t.example/x.gif?e=${mail}`, '', true],
    [`https://v.example/find?e=${mail}`],
    [own, `{"e":"${mail}"}`],
  ] as const
  expect(await play(all)).toMatchObject({ told: [], asked: ['parcels.example'] })
})

test('where only another site can answer, the user is asked once', async () => {
  const { gate, told, asked } = await play([[`https://maker.example/find?e=${mail}`]])
  expect([told, asked]).toEqual([[], ['maker.example']])
  await gate.answer(gate.held()[0]!.id, 'yes')
  const letOut = async () => told.push('more') > 0
  gate.weigh(unpack('request', 'GET', `https://maker.example/days?e=${mail}`, ''), { letOut, drop: () => undefined })
  // Read without waiting: after the yes, the site is met, and its next request has to leave within
  // the call itself.
  expect(told).toHaveLength(2)
})

// The first round notes the turn in which the text was typed, and drops the request. In the second
// the turn is higher though the text is the same, so the request is no longer needless.
test('nothing is suggested by others as one types, unless the same has to be typed again', async () => {
  const suggest = [[`https://maps.example/places?near=4+Quay+Street`]] as const
  expect((await play(suggest, 1)).asked).toEqual([])
  expect((await play(suggest, 2)).asked).toEqual(['maps.example'])
})
