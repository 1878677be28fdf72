import { expect, test } from 'vitest'
import { findSecrets, hideSecrets, holdsSecret, isFlag, isSecretName, withoutSecrets } from '#tools/guard/secrets'
import { expectLittleWork } from '../../../tests/support/hostile'

const token = 'a1B2c3D4e5F6g7H8i9J0'

test.each([
  [`Authorization: Bearer ${token}`, 'Authorization: [redacted]'],
  [
    `curl -H "authorization: bearer ${token}==" https://example.org`,
    'curl -H "authorization: [redacted]" https://example.org',
  ],
  [
    'git clone https://ghp_16C7e42F292c6912E7710c838347Ae178B4a@example.org/a.git',
    'git clone https://[redacted]@example.org/a.git',
  ],
  ['the key is sk_abcdefghijkl.', 'the key is [redacted].'],
  ['sk_live_4eC39HqLyjWDarjtT1zdp7dc', '[redacted]'],
  ['gho_16C7e42F292c', '[redacted]'],
  ['sk-proj-4eC39HqLyjWDarjtT1zdp7dc ist mein Schlüssel', '[redacted] ist mein Schlüssel'],
  ['我的密钥是sk-4eC39HqLyjWDarjtT1zdp7dc，可以用吗？', '我的密钥是[redacted]，可以用吗？'],
  ['AIzaSyD4eC39HqLyjWDarjtT1zdp7dcAbCdEf', '[redacted]'],
  ['gsk_4eC39HqLyjWDarjtT1zdp7dc', '[redacted]'],
])('a secret in "%s" is found and masked', (text, masked) => {
  expect([holdsSecret(text), hideSecrets(text)]).toEqual([true, masked])
})

const ordinary = `
The bearer of bad news
What does "cheque payable to bearer" mean?
Bearer bonds explained in three sentences
Bearer responsibilities in a Scottish funeral
The standard bearer marched in 1815.
Der Bearer-Token-Standard OAuth 2.0, kurz erklärt
How do I send "Authorization: Bearer <token>" with fetch?
Authorization: Bearer YOUR_API_KEY
curl -H "Authorization: Bearer $TOKEN" https://example.org
My key looks like sk-xxxxxxxxxxxxxxxxxxxxxxxx, is that right?
What is the difference between sk_stream_wait_memory and sk_wait_data?
static void sk_buff_head_init(struct sk_buff *skb)
<div class="sk-toggleable__content sk-estimator-doc-link">
pip install sk-learn-pipeline-tools
gh_pages_branch_name = "docs"
ALTER TABLE address DROP CONSTRAINT pk_customer_address_2
SK-2024-01-15-conference-room.ics
What are secret ingredients of a good ragù?
Secret Garden by Bruce Springsteen, lyrics
The Secret Life of Walter Mitty: who directed it?
My aunt is a secretary in Leeds.
Two cups of flour, one egg, 200 g of butter; bake the cookies for 12 minutes.
Where do passwords come from?
Wie merke ich mir ein gutes Passwort?
Write a poem about a lost key.
The key to success is patience.
Schlüssel 17 passt nicht zu Tür 4.
Call me on 0171 2345678 or +49 30 901820.
Anna's number is (555) 123-4567, please put it into the letter.
IBAN and BIC: what are they?
Homework: 12345678 + 87654321 = ?
Solve 3x + 5 = 20.
const token = makeToken()
def tokenize(text): return text.split()
How many tokens has this text?
SELECT id, name FROM users WHERE id = 42;
git commit -m "Add keyboard shortcuts"
npm install --save-dev typescript
https://example.org/articles/2026/12/how-to-bake-bread?ref=home
Der Brief an Tante Erna, Mühlenweg 12, 12345 Berlin
Mi hermana Lucía cumple años el 3 de mayo.
¿Cómo se dice "llavero" en alemán?
今天天气怎么样？
请帮我写一封信给我的奶奶，告诉她我下周来看她。
我的电话号码是13800138000，请写在信里。
鍵をなくしました。どうすればいいですか。
The Lord of the Rings: The Return of the King
Skyscrapers of New York, sorted by height
skateboard_tricks_for_beginners.pdf
UUID 123e4567-e89b-12d3-a456-426614174000
sha256 e3b0c44298fc1c149afbf4c8996fb92427ae41e4649b934ca495991b7852b855
Ticket ABC-12345678 is still open.
ISBN 978-3-16-148410-0
Let's meet at 10:30 on 2026-12-24.`
  .trim()
  .split('\n')

test('ordinary texts hold no secrets', () => {
  expect(ordinary.length).toBeGreaterThanOrEqual(50)
  expect(ordinary.filter(holdsSecret)).toEqual([])
  expect(hideSecrets(ordinary.join('\n'))).toBe(ordinary.join('\n'))
})

test.each([
  [
    'apiKey api_key X-Api-Key accessToken refresh-token private_key sessionKey Authorization userPassword passwd clientSecret awsCredentials Cookie',
    true,
  ],
  [
    'key token tokens auth pwd sessionId author passport name title secretary secretHandleIds api__key apiVersion keyboard monkey',
    false,
  ],
])('fields named "%s": %s', (names, expected) => {
  expect(names.split(' ').filter((name) => isSecretName(name) !== expected)).toEqual([])
})

test('a secret is found in its place, however long the value is, and what cannot be read is named', () => {
  const value = {
    q: 'weather',
    a: { password: token },
    items: [...Array(700).fill({ n: 1 }), { note: `Bearer ${token}` }],
  }
  expect(findSecrets(value)).toEqual([
    { path: 'a.password', kind: 'sensitive-key' },
    { path: 'items[700].note', kind: 'secret-like-text' },
  ])
  expect(findSecrets(`Bearer ${token}`)).toEqual([{ path: '', kind: 'secret-like-text' }])

  let deep: object = {}
  for (let level = 0; level < 20; level += 1) deep = { in: deep }
  expect(findSecrets(deep)).toEqual([{ path: Array(19).fill('in').join('.'), kind: 'not-examined' }])
  expect(findSecrets(Array(100_001).fill(1))).toEqual([{ path: '', kind: 'not-examined' }])
  expect(findSecrets({ credentialsIncluded: false }, isFlag)).toEqual([])
})

test('a result without secrets is handed on as it is; of another one a copy, in which nothing else is changed', () => {
  const clear = { text: 'x'.repeat(50_000), credentialsIncluded: false, list: Array(900).fill(1) }
  expect(withoutSecrets(clear)).toBe(clear)

  const element = document.createElement('p')
  const press = () => {}
  const ring: Record<string, unknown> = { ...clear, element, press, password: 'letmein', hasSecret: true }
  ring.self = ring
  const copy = withoutSecrets(ring)
  expect(copy).toMatchObject({ ...clear, password: '[redacted]', hasSecret: true })
  expect([copy.element, copy.press, copy.self]).toEqual([element, press, copy])
  expect(ring.password).toBe('letmein')
})

test('a long text takes no longer than its length', () => {
  for (const part of ['bearer ', 'sk_a', 'bearer a', 'a-', 'api_']) {
    const text = part.repeat(200_000)
    expectLittleWork(() => hideSecrets(text), part)
  }
  expectLittleWork(() => hideSecrets(`sk_${'x'.repeat(1_000_000)}y`), 'one long word')
})
