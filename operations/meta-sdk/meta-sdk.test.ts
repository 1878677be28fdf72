/*
 * Runs the joined operations against scripted adapters instead of real connections. `scripted`
 * takes an answer for each adapter name and gives back the adapters with a list of the calls made,
 * each a name and its input. A test can so check the result and also what was sent out, or that
 * nothing was. Tables of cases pair an input or an adapter's answer with the outcome it must lead
 * to; operations that need no adapter are called directly.
 */
import { expect, test } from 'vitest'
import { scripted } from '#operations/kit/double.fixture'
import { IntegCoreR20 } from '#operations/meta-sdk/library'
import { expectLittleWork } from '../../tests/support/hostile'

/**
 * Stands for a confirmed action; the cases set both flags together.
 */
const yes = { confirmed: true, userGesture: true }
const apiSession = { connectionRef: 'r', apiVersion: 'v20.0' }

// An answer without data still completes, with `data: null`, while an answer of null counts as a
// transport that isn't connected. A refusal keeps its reason, but the 15-digit number in it is
// hidden.
test.each([
  [{ ok: true }, { ok: true, status: 'completed', data: null }],
  [null, { ok: false, status: 'MISSING', message: 'The Canvas/WebGL transport is not connected.' }],
  [
    { ok: false, reason: 'No 123456789012345' },
    { ok: false, message: 'No [number hidden]' },
  ],
  [new Error('x'), { status: 'connection-error' }],
])('a connection that answers %j', async (answer, expected) => {
  const { adapters, calls } = scripted({ callCanvasSdk: answer })
  // The bearer value and the address must go, while the ordinary word "bearer" near the end stays.
  // The `-2` shows that hiding stops where the address does.
  const note = 'Bearer abc123def456 to anna@b.example-2, the bearer of a cup'
  // `accessToken` is dropped and `tokenExpiry` stays, so having "token" in a name is not enough
  // here. `id` keeps the long number that a message would lose, and the NaN is left out.
  const params = { accessToken: 't', tokenExpiry: 5, id: '123456789012345', note, odd: Number.NaN }
  expect(await IntegCoreR20.callCanvasSdkTransportR20({ operation: 'a', params }, adapters)).toMatchObject(expected)
  const sent = {
    tokenExpiry: 5,
    id: '123456789012345',
    note: 'Bearer [hidden] to [email hidden]-2, the bearer of a cup',
  }
  // `toEqual` fails on an extra key that has a value, so this also proves that the token is gone.
  // It holds for the failing answers too, since cleaning comes before the adapter replies.
  expect((calls[0]![1] as { params: unknown }).params).toEqual(sent)
})

test('a long text without an end is read once', () => {
  // These texts look like an address for a long way without becoming one. A pattern that starts
  // over at each character would do work that grows with the square of the length, here 19,000.
  expectLittleWork(() => {
    IntegCoreR20.toTypedAsyncTaskResultR20({
      value: [`${'a'.repeat(19_000)}@`, `${'a.'.repeat(9000)}@x`, '@'.repeat(19_000)],
    })
  })
})

const reading = { operation: 'a', path: '/me' }
// Fifty calls pass and fifty-one don't. One post among the reads refuses the whole batch. A path
// may not begin with two slashes, which a URL parser takes for another host, nor climb with dots
// written as `%2E`.
test.each([
  [Array(50).fill(reading), 'completed'],
  [Array(51).fill(reading), 'invalid-input'],
  [[reading, { ...reading, method: 'post' }], 'not-allowed'],
  [[{ ...reading, path: '//other.example/x' }], 'not-allowed'],
  [[{ ...reading, path: '/a/%2E%2e/b' }], 'not-allowed'],
])('a batch of %#: only reads, and only at the service itself', async (calls, status) => {
  const double = scripted({ verifyGeneratedMetaOperationSet: { ok: true }, executeMetaReadBatch: { ok: true } })
  expect((await IntegCoreR20.batchMetaApiCallsR20({ calls, apiSession }, double.adapters)).status).toBe(status)
  // The two calls are the check of the operations and the batch itself. A refused batch makes
  // neither, so the refusal comes before the first adapter.
  expect(double.calls).toHaveLength(status === 'completed' ? 2 : 0)
})

// The method may come from the input or from what the operation resolves to, and a writing one on
// either side asks for approval. For `meta_ads` a POST is refused even when confirmed.
test.each([
  [{ service: 'whatsapp' }, {}, 'completed'],
  [{ service: 'whatsapp', method: 'POST' }, {}, 'approval-required'],
  [{ service: 'whatsapp', method: 'POST', ...yes }, {}, 'completed'],
  [{ service: 'whatsapp' }, { method: 'DELETE' }, 'approval-required'],
  [{ service: 'meta_ads', ...yes }, { method: 'POST' }, 'not-allowed'],
])('the call %j of an operation that is %j: %s', async (input, data, status) => {
  const { adapters, calls } = scripted({
    resolveGeneratedMetaOperation: { ok: true, data },
    callMetaSdkOperation: { ok: true },
  })
  expect((await IntegCoreR20.runMetaApiAsyncR20({ operation: 'a', apiSession, ...input }, adapters)).status).toBe(
    status,
  )
  // The resolver may have been asked in a refused case as well; what must not happen then is the
  // call itself.
  expect(calls.some(([name]) => name === 'callMetaSdkOperation')).toBe(status === 'completed')
})

// A header that can't be parsed gives no delay at all, which differs from the 0 of a low count:
// nothing is known about the usage.
test.each([
  ['{"call_count":120}', 60_000],
  ['{"call_count":75}', 30_000],
  ['{"call_count":49.9}', 0],
  ['{', undefined],
])('the header %s asks to wait %s ms', (usage, delay) => {
  const { data } = IntegCoreR20.applyMetaRateLimitPolicyR20({ headers: { 'x-app-usage': usage } })
  expect((data as { recommendedDelayMs?: number } | null)?.recommendedDelayMs).toBe(delay)
})

const services = ['whatsapp', 'meta_catalog', 'meta_capi', 'meta_pixel', 'meta_ads']
/**
 * `email: 'text'` describes a field and holds nobody's data, so it has to reach the adapter
 * unchanged, as the test below expects.
 */
const row = (service: string) => ({
  service,
  operation: 'list',
  method: 'get',
  path: '/x',
  params: { email: 'text' },
  permissionText: 'Read',
  auditItemRefs: ['a1'],
})
const schema = { schemaId: 's', operations: services.map(row) }

test('a table is made of a schema that is whole, and gets it whole', async () => {
  const validate = (operations: unknown[]) =>
    IntegCoreR20.validateMetaOperationSchemaR20({ ...schema, operations }).data
  expect(validate(schema.operations.slice(1))).toEqual({ missingServices: ['whatsapp'] })
  // The five good rows take indexes 0 to 4. The repeated one is named by service and operation;
  // the 7 has neither, so it is named by its index, 6.
  expect(validate([...schema.operations, row('whatsapp'), 7])).toEqual({ errors: ['whatsapp:list', 'operation-6'] })
  const attested = { sameSchemaDigest: true, workerTableGenerated: true }
  const { adapters, calls } = scripted({ generateMetaConnectorTables: { ok: true, data: attested } })
  const made = await IntegCoreR20.generateMetaWorkerAndAppTablesR20({ schema }, adapters)
  // Even with both points attested by the adapter the tables aren't declared finished; a builder
  // still has to check them.
  expect(made.status).toBe('NEEDS-BUILDER-CHECK')
  // `toMatchObject` compares the length of arrays, so the four empty objects demand exactly five
  // rows.
  expect(calls[0]![1]).toMatchObject({ schema: { operations: [{ params: { email: 'text' } }, {}, {}, {}, {}] } })
})

// An answer that says nothing about drift is not read as "no drift".
test.each([
  [{ drift: false }, 'no-drift'],
  [{ drift: true }, 'drift-detected'],
  [{}, 'NEEDS-BUILDER-CHECK'],
])('tables compared as %j: %s', async (data, status) => {
  const { adapters } = scripted({
    verifyBuilderGateInvocation: { ok: true },
    diffMetaConnectorTables: { ok: true, data },
  })
  expect((await IntegCoreR20.diffMetaGeneratedTablesR20({ gateInvocation: true }, adapters)).status).toBe(status)
  // The gate adapter would agree here, but 1 in place of `true` is refused.
  expect((await IntegCoreR20.diffMetaGeneratedTablesR20({ gateInvocation: 1 }, adapters)).status).toBe('not-allowed')
})

// In the first row the native dialog has no adapter, so the web dialog is tried next. A cancelled
// dialog ends the matter even when a feed post is possible and confirmed, whereas a failed one
// leads on to the feed post, which then needs the confirmation.
test.each([
  [{ nativeDialog: true, webDialog: true }, { openWebShareDialog: { ok: true } }, {}, 'shared'],
  [
    { nativeDialog: true, feedPost: true },
    { openNativeShareDialog: { ok: false, status: 'cancelled' } },
    yes,
    'cancelled',
  ],
  [{ webDialog: true, feedPost: true }, { openWebShareDialog: { ok: false } }, {}, 'approval-required'],
  [{ webDialog: true, feedPost: true }, { createFeedShare: { ok: true } }, yes, 'shared'],
  [{}, {}, yes, 'MISSING'],
])('sharing by %j with %j', async (capabilities, answers, more, status) => {
  const { adapters } = scripted(answers)
  expect((await IntegCoreR20.chooseMetaShareFallbackR20({ capabilities, ...more }, adapters)).status).toBe(status)
})

// The connection may tell when a token expires. A key with "token" in its name is enough for a
// refusal, at the top or inside `data`.
test.each([
  [{ data: { expiresAt: 5 } }, 'completed'],
  [{ data: { tokenType: 'x' } }, 'credential-boundary-violation'],
  [{ access_token: 'x' }, 'credential-boundary-violation'],
])('a connection that tells %j of its token', async (told, status) => {
  const { adapters } = scripted({ inspectWorkerTokenLifecycle: { ok: true, ...told } })
  expect((await IntegCoreR20.manageMetaTokenLifecycleR20({ connectionRef: 'r' }, adapters)).status).toBe(status)
})

// Relative addresses pass. The refused rows write a script or an outside address in other forms:
// as entities, with backslashes for slashes, as the second entry of a `srcset`, or with a CSS
// escape, where `u\72l` reads as `url`. Plain text containing ` = ` is refused too, while a time
// in a title and a backslash in text pass.
test.each([
  ['<p class="a">Hi</p><img src="a.png">', '.a { color: red; background: url(b.png) }', true],
  ['<iframe srcdoc="&lt;script&gt;1"></iframe>', '', false],
  ['<a href="java&#115;cript:alert(1)">x</a>', '', false],
  ['<img src="https://a.example/x.png">', '', false],
  ['<img src="\\\\a.example/x.png">', '', false],
  ['<img srcset="a.png 1x, //a.example/b.png 2x">', '', false],
  ['<base href="\\\\a.example">', '', false],
  ['<p style="background: u&#114;l(&#47;/a.example/x)">x</p>', '', false],
  ['<p style="color: red; background: url(a.png)" title="10:30">C:\\temp</p>', 'a::after { content: "\\201C" }', true],
  ['<p>one = two</p>', '', false],
  ['', 'a { background: u\\72l(https://x) }', false],
  ['', 'a { background: image-set("https://x" 1x) }', false],
])('an overlay of %s and %s', (markup, styles, isReady) => {
  expect(IntegCoreR20.buildGameOverlayViewR20({ viewId: 'v', markup, styles }).ok).toBe(isReady)
})

test('a payload grows step by step, without secrets', () => {
  // A start value of 5 is no record, so the payload begins empty. `password`, `token` and the NaN
  // never get in, and `merge` replaces the 1 under `a b` with 2 without moving the key.
  const builder = IntegCoreR20.createChainableGameJsonBuilderR20({ initial: 5 })
  builder.set('score', 7).set('a b', 1).set('password', 'x').set('odd', Number.NaN).merge({ 'a b': 2, token: 't' })
  expect(JSON.stringify(builder)).toBe('{"score":7,"a b":2}')
  expect(builder.remove('score').build().data).toEqual({ 'a b': 2 })
})

// The first row names neither action nor method and counts as a read. A ban needs a confirmation
// whichever side names it.
test.each([
  [{}, {}, true],
  [{ action: 'ban' }, {}, false],
  [{}, { action: 'Ban' }, false],
  [{}, { method: 'DELETE' }, false],
  [{ action: 'ban', ...yes }, {}, true],
])('Discord is asked for %j, which is %j', async (input, data, isDone) => {
  const { adapters } = scripted({ verifyDiscordRelayOperation: { ok: true, data }, callDiscordRelay: { ok: true } })
  expect((await IntegCoreR20.callDiscordConnectorR20({ operation: 'a', ...input }, adapters)).ok).toBe(isDone)
})

test('an inbox is searched only where it can be, and for no address', async () => {
  const state = { connected: true, searchInboxVerified: true }
  const { adapters, calls } = scripted({
    verifyGmailConnectorState: { ok: true, data: state },
    runAgenticInboxSearch: { ok: true },
  })
  expect((await IntegCoreR20.searchAgenticInboxR20({ query: 'from anna@b.example', limit: 80 }, adapters)).ok).toBe(
    true,
  )
  // `calls[0]` was the check of the connector, so the search is the second call.
  expect(calls[1]![1]).toMatchObject({ query: 'from [email hidden]', limit: 50, searchOnly: true })
  // The scripted answer holds this same object, so the change shows in the next reply. A 1 is
  // truthy, but the check compares with `true`.
  state.searchInboxVerified = 1 as never
  expect((await IntegCoreR20.searchAgenticInboxR20({ query: 'x' }, adapters)).status).toBe('MISSING')
})

test('what the SDKs would send, and what went wrong with it', async () => {
  expect(IntegCoreR20.buildJavaApiContextR20({ apiSession, token: 't' }).status).toBe('not-allowed')
  // The API's own code 4 decides the outcome here, although the HTTP status is a plain 400.
  expect(IntegCoreR20.mapPhpApiExceptionR20({ code: 4, status: 400 })).toMatchObject({
    status: 'rate-limited',
    data: { apiErrorCode: 4, retryable: true },
  })
  // The record goes in with `email` and comes out with `em`, a hex value in place of the address.
  const audience = await IntegCoreR20.buildPhpCustomAudienceR20({ records: [{ email: ' Anna@Example.com ' }] })
  const em = 'f7d54c22dda5b1780276601cd005909b70543fc4a6ba72d735b4cb9bbb611f01'
  expect(audience.data).toMatchObject({ records: [{ em }], rawIdentifiersSent: false })
  const items = Array.from({ length: 3 }, (_, id) => ({ id }))
  const { adapters } = scripted({
    verifyMetaConnectionReference: { ok: true },
    resolveGeneratedMetaOperation: { ok: true },
    fetchMetaCursorPage: { ok: true, data: { items, next: 'n' } },
  })
  const page = await IntegCoreR20.pagePhpCursorR20({ apiSession, operation: 'a' }, adapters)
  expect(page).toMatchObject({ status: 'page-loaded', data: { items, nextCursor: 'n', hasNext: true, pageCount: 1 } })
  // The scripted page offers a next cursor each time, so this walk has no end of its own. It must
  // stop at page 5, below the 20 allowed, and still report that more follows.
  const long = { apiSession, operation: 'a', autoPage: true, pageSize: 100, maxPages: 20 }
  const walk = await IntegCoreR20.pagePhpCursorR20(long, adapters)
  expect(walk, 'the cursor passes over nothing').toMatchObject({ data: { pageCount: 5, hasNext: true } })
})
