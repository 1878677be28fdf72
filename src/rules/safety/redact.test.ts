import fc from 'fast-check'
import { afterEach, expect, test } from 'vitest'
import {
  bakedSecretValues,
  findSecretInData,
  keySlots,
  redactReply,
  redactSecrets,
  secretName129,
  stripSecrets132,
} from '#rules/safety/redact'
import { expectQuick } from '../../../tests/support/hostile'

const names = 'apiKey authToken api_key mySecret x-api-key PRIVATE_KEY privateKey APIKey client.secret bearerToken'
const others = 'monkey author credentials Authorization tokenizer pass_word apiKey2 constructor'

test.each(names.split(' '))('%s names a credential', (name) => {
  expect(secretName129(name)).toBe(true)
})

test.each(others.split(' '))('%s names none', (name) => {
  expect(secretName129(name)).toBe(false)
})

// Put together here, so that no scanner takes this file for a leak.
const key = `sk-${'a1'.repeat(9)}`

test.each([
  ['{"api_key":"abc","name":"Ann"}', '{"api_key": "***","name":"Ann"}'],
  [String.raw`{"password": "a\"b\"c", "x": "y"}`, '{"password": "***", "x": "y"}'],
  ['"body":"{"api_key":"abc"}"', '"body":"{"api_key": "***"}"'],
  [String.raw`{"body":"{\"token\":\"a\\\"b\",\"x\":1}"}`, String.raw`{"body":"{\"token\": \"***\",\"x\":1}"}`],
  ['https://a.org/?api_key=abc&page=2', 'https://a.org/?api_key=***&page=2'],
  ['url=https://a.org/?page=2;token=abc', 'url=https://a.org/?page=2;token=***'],
  ['next=https://a.org/?token=abc', 'next=https://a.org/?token=***'],
  ['Use my api key  =  abc now', 'Use my api key=*** now'],
  ['a, token = abc', 'a,token=***'],
  ['a=b token=c', 'a=btoken=***'],
  ['page=2&x=3 = 4', 'page=2&x=3 = 4'],
  ['Run `export API_KEY=abc` first', 'Run `export API_KEY=***` first'],
  ['`if (token === null)`, `<li key={item.id}>`', '`if (token === null)`, `<li key={item.id}>`'],
  ['postgres://ann:p@ss:w@rd@db.org/x', 'postgres://***@db.org/x'],
  ['redis://:secret@db.org', 'redis://***@db.org'],
  ['https://ann@a.org and ann@a.org', 'https://***@a.org and ann@a.org'],
  [`My key is ${key}.`, 'My key is [key hidden].'],
  [`api_key=${key}`, 'api_key=***'],
  [`api_key = ${key}.tail;`, 'api_key=***;'],
  [`api_key: ${key}`, 'api_key: [key hidden]'],
  [key.slice(0, -1), key.slice(0, -1)],
  [`x${key}`, `x${key}`],
  [`gsk_${'a'.repeat(20)}_b`, `gsk_${'a'.repeat(20)}_b`],
  [`tvly-dev-${'a'.repeat(15)}, e2b_${'0f'.repeat(15)}`, '[key hidden], [key hidden]'],
  [`AIza${'b'.repeat(20)} pk_live_${'c'.repeat(15)}`, '[key hidden] [key hidden]'],
  [null, ''],
  [42, '42'],
])('%s is shown as %s', (text, shown) => {
  expect(redactSecrets(text)).toBe(shown)
})

afterEach(() => {
  for (const slot of Object.keys(keySlots)) delete keySlots[slot as keyof typeof keySlots]
})

test('keys that the page itself carries go wherever they stand', () => {
  expect(bakedSecretValues()).toEqual([])
  Object.assign(keySlots, { EXA_KEY: 'exa$&value', TAVILY_KEY: 'short', VISION_KEY_POOL: [{ key: 'vision-1' }, {}] })
  expect(bakedSecretValues()).toEqual(['exa$&value', 'vision-1'])
  expect(redactSecrets('xexa$&valuex, vision-1')).toBe('x[key hidden]x, [key hidden]')
})

test('whatever is given, a text comes back', () => {
  const circular: unknown[] = []
  circular.push(circular)
  for (const odd of [circular, { toJSON: () => undefined }, Symbol('a')])
    expect(redactSecrets(odd)).toBeTypeOf('string')
  fc.assert(fc.property(fc.anything({ withBigInt: true }), (value) => typeof redactSecrets(value) === 'string'))
})

const secret = fc.stringMatching(/^[A-Za-z0-9+._~!%^*()$]{6,40}$/)
const places: ((value: string) => string)[] = [
  (value) => `DB_PASSWORD=${value}`,
  (value) => `authToken = ${value};`,
  (value) => `{"clientSecret": ${JSON.stringify(`"${value}\\`)}}`,
  (value) => JSON.stringify(JSON.stringify(JSON.stringify({ token: `"${value}\\`, page: 2 }))),
  (value) => `mongodb://root:${value}@db.example.org/x`,
]

test('no secret is left in any surroundings, and none comes back when the text is masked again', () => {
  const around = fc.string({ unit: fc.constantFrom(...'ab =:"\'&;,@/\n[]{}\\') })
  fc.assert(
    fc.property(around, fc.constantFrom(...places), secret, around, (before, place, value, after) => {
      const once = redactSecrets(`${before}\n${place(value)}\n${after}`)
      expect(once).not.toContain(value)
      expect(redactSecrets(once)).not.toContain(value)
    }),
    { numRuns: 2000 },
  )
})

test('code in a reply stays a program, but keeps no whole key', () => {
  const code = (value: string) => `\`\`\`js\nconst token = ${value}\n\`\`\``
  expect(redactReply(`token = abc\n${code('makeToken()')}\ntoken = abc`)).toBe(
    `token=***\n${code('makeToken()')}\ntoken=***`,
  )
  expect(redactReply(code(key))).toBe(code('[key hidden]'))
})

test.each([
  '官网是https://example.com，邮箱是info@example.com。欢迎联系。',
  '公式サイトはhttps://example.jpです。連絡先info@example.jpまで',
  'https://example.com?email=ann@example.org',
  'https://example.com/?email=ann@example.org, https://example.com#ann@example.org',
  '"https://example.com","info@example.com"',
  '|https://example.com|info@example.com|',
  '[Site](https://example.com)(info@example.com)',
  '<https://example.com><info@example.com>',
  'In a table, the primary key = the column that names a row.',
  '1 token = 4 characters, 1 token = 0.75 words',
  '主键 key = 每行的唯一标识',
  '````md\n# Use\n```js\nconst token = makeToken();\n```\nconst token = makeToken();\n````',
  '~~~js\nconst token = makeToken();\n~~~',
  "```js\nconst fence = '```'\nconst token = makeToken();\n```",
  '```rust\n/// ```\n/// let token = make();\n/// ```\nlet token = make();\n```',
  '- Run:\n  ```sh\n  token=$(make)\n  ```\n- ```sh\n  token=$(make)\n  ```',
])('%j stays as a model wrote it', (text) => {
  expect(redactReply(text)).toBe(text)
})

test.each([
  ['Your password = sunshine and your name is Ann', 'Your password=*** and your name is Ann'],
  ['key = a1b2c3 for now', 'key=*** for now'],
  ['```\ncode```\ntoken = abc', '```\ncode```\ntoken=***'],
  ['Run ```ls```, token = abc', 'Run ```ls```,token=***'],
  ['网址https://ann:pässwort@example.com，好', '网址https://***@example.com，好'],
])('in a reply %j reads %j', (text, shown) => {
  expect(redactReply(text)).toBe(shown)
})

test.each([
  ['Authorization: Bearer abc.def-1', 'Authorization: Bearer [hidden]'],
  ['"api_key": "abc"', '"api_key": "[hidden]"'],
  ['password="a b c" x', 'password="[hidden]" x'],
  ["{'my-token': 'abc'}", "{'my-token': '[hidden]'}"],
  ['Password: hunter2 <b>', 'Password: [hidden] <b>'],
  ['access_key=abc', 'access_key=[hidden]'],
  ['authorization: bearer abcdef0123456789', 'authorization: bearer [hidden]'],
  ['The bearer of this', 'The bearer of this'],
  ['**API key:** `a b`, **Password**: abc', '**API key:** `[hidden]`, **Password**: [hidden]'],
  ["'db_password' => 'a b'", "'db_password' => '[hidden]'"],
  ['Set `x.signingkey=abc` if `token === null`', 'Set `x.signingkey=[hidden]` if `token === null`'],
  ['list.map((key) => key.id).find(key => key)', 'list.map((key) => key.id).find(key => key)'],
  ['os.environ["API_TOKEN"] := "a b"', 'os.environ["API_TOKEN"] := "[hidden]"'],
  ['const token: string = "a b"', 'const token: string = "[hidden]"'],
  ['"tokens": ["a", "b"], "x": 1', '"tokens": [hidden], "x": 1'],
  ['private_key: |\n  a b\n  c\nname: x', 'private_key: [hidden]\nname: x'],
  ['"keyboard": { "layout": "de" }', '"keyboard": { "layout": "de" }'],
  [`key: ${key}`, 'key: [hidden]'],
  ['The weather: fine', 'The weather: fine'],
  [{ unreadable: 1n }, '[hidden]'],
])('%s is handed on as %s', (text, shown) => {
  expect(stripSecrets132(text)).toBe(shown)
})

const long = 'abcd1234'.repeat(4)

test.each([
  [`API_KEY=${long}`, 'api_key'],
  [`{"private-key" : "${long}"}`, 'private-key'],
  [`GITHUB_TOKEN=${long}`, 'token'],
  [JSON.stringify({ body: JSON.stringify({ password: long }) }), 'password'],
  ['API_KEY=changeme10', null],
  ['token: "[key hidden]"', 'token'],
  [`tokens: ${long}`, null],
  [`secret:\n  ${long}: 1`, null],
  ['', null],
])('the data %s holds the secret %s', (data, name) => {
  expect(findSecretInData(data)).toBe(name)
})

test('hostile text takes no time', () => {
  expectQuick(
    (text) => [redactReply(text), stripSecrets132(text), findSecretInData(text)],
    [
      'key',
      'key ',
      'key=',
      'key="',
      "key='",
      '"key":',
      '"key":"',
      '"key":"\\',
      '\\"key\\":\\"',
      '\\"',
      'key: |\n a\n',
      'key:[',
      'key`',
      'key: a ',
      'a=',
      'a=b ',
      'sk-',
      'tvly-',
      'a://a:',
    ],
  )
})
