/*
 * Runs the backend operations against scripted adapters and compares both the answers and the
 * payloads that reached those adapters. A double made with scripted holds one prepared answer per
 * contract name and lists its calls as pairs of name and payload. The cases follow a request
 * through frame's contract function: cleaning on the way out, the adapter, then reading of the
 * answer. The payload checks matter as much as the answers, because a lost line or a leaked field
 * shows only there.
 */
import { expect, test } from 'vitest'
import { canonical, contract } from '#operations/backend/frame'
import { BackendCoreR14 } from '#operations/backend/library'
import { scripted } from '#operations/kit/double.fixture'

/**
 * Asks a contract named tell directly, without an operation in between, so that only the handling
 * in frame is under test.
 */
const ask = async (answer: unknown, payload: unknown = {}) => {
  const { adapters, calls } = scripted({ tell: answer })
  return { answer: await contract({ worker: adapters }, 'worker', 'tell', payload, 'Somebody who tells'), calls }
}

// Only a literal true counts as success, so the text 'true' ends as a failure whose own status is
// kept, cut from 99 to 80 characters. A list is refused before the check for a record, hence
// FAILED and not MISSING. Field names are matched by part and in any case, which is why maxTokens
// goes along with apiKey.
test.each([
  ['nothing', null, { ok: false, status: 'MISSING', requirement: 'Somebody who tells' }],
  [
    'a requirement',
    { status: 'MISSING', requirement: 'Me', x: 1 },
    { ok: false, status: 'MISSING', requirement: 'Me' },
  ],
  ['a list', [1], { ok: false, status: 'FAILED' }],
  ['a throw', new Error('Gone.'), { ok: false, status: 'FAILED', code: 'ADAPTER_FAILED', detail: 'Gone.' }],
  ['a yes that is a text', { ok: 'true', status: 'p'.repeat(99) }, { ok: false, status: 'p'.repeat(80) }],
  ['secrets', { ok: true, apiKey: 'k', maxTokens: 9, items: [1] }, { ok: true, items: [1] }],
])('a contract that answers %s', async (_, answer, expected) => {
  expect((await ask(answer)).answer).toEqual(expected)
})

test('a payload goes out cleaned; a chat goes out as it is', async () => {
  // This is 20,007 characters with one line break, just over the limit of 20,000 for a cleaned
  // text.
  const text = `one\ntwo${'.'.repeat(20_000)}`
  const [[, payload]] = (await ask({ ok: true }, { text, list: Array(600).fill(0) })).calls as [
    [string, { text: string; list: unknown[] }],
  ]
  expect([payload.text.slice(0, 7), payload.text.length, payload.list.length]).toEqual(['one two', 20_000, 500])
  const { adapters: worker, calls } = scripted({ persistChatCloudCopy: { ok: true } })
  // The chat goes past both limits, with 601 messages and one of 20,007 characters, so any
  // cleaning meant for ordinary payloads would show.
  const chat = { id: 'main-chat78', syncToken: 't', messages: [...Array(600).fill('a\nb'), text] }
  const saved = await BackendCoreR14.persistChatCloudCopyR14({ chat }, { worker })
  expect(saved).toEqual({ ok: true, cloudCopy: true, credentialBoundary: 'worker-only' })
  // Sending a chat whole lifts the limits on length and lines, but fields with secret names are
  // still taken out, here syncToken.
  const { syncToken: _, ...kept } = chat
  expect(calls).toEqual([['persistChatCloudCopy', { chat: kept, messages: [], syncState: { status: 'pending' } }]])
})

test('a vector keeps its numbers, and a saved test its lines', async () => {
  const { adapters, calls } = scripted({ storeLongTermMemoryVectors: { ok: true }, manageSavedBrowserTestCases: {} })
  // Ordinary cleaning would cut the vector from 1536 numbers to 500. It would also turn the line
  // break in the code into a space, and click() would become part of the comment before it.
  const [memory, test] = [{ vector: Array(1536).fill(0.5) }, { code: '// first\nclick()' }]
  await BackendCoreR14.storeLongTermMemoryVectorsR14(memory, { worker: adapters })
  await BackendCoreR14.manageSavedBrowserTestCasesR14(test, { browser: adapters })
  expect(calls.map(([, payload]) => payload)).toEqual([memory, test])
})

test('one pass of the sync tells what still waits', async () => {
  const records = [1, 2, 3, 4, 5].map((id) => ({ id, text: 'a\nb' }))
  const localStore = scripted({
    readPendingSyncBatch: { ok: true, records, cursor: 'c' },
    acknowledgeSyncedRecords: { ok: true },
  })
  const worker = scripted({ syncChatRecords: { ok: true, acknowledgedIds: [1, 2, 3] } })
  const groups = { localStore: localStore.adapters, worker: worker.adapters }
  const sync = (input: object, more = {}) => BackendCoreR14.syncIndexedDbLocalFirstR14(input, { ...groups, ...more })
  // No network group and no online flag count as offline, so all five records stay pending.
  expect(await sync({})).toEqual({ ok: true, status: 'local-only', uploaded: 0, pending: 5 })
  const isOnline = () => true
  expect(await sync({ limit: 500 }, { network: { isOnline } })).toMatchObject({
    status: 'synced',
    uploaded: 3,
    pending: 2,
    acknowledgement: 'saved',
  })
  // Index 1 is the second pass, since the offline pass also read the queue. The limit asked for,
  // 500, is held to 200.
  expect(localStore.calls[1]).toEqual(['readPendingSyncBatch', { limit: 200 }])
  // A single call proves that the offline pass sent nothing, and the records still have their line
  // breaks.
  expect(worker.calls).toEqual([['syncChatRecords', { records, cursor: 'c' }]])
})

test('pictures are shown only where the worker has fetched them', async () => {
  const picture = (proxied: boolean, relayImageUrl = 'HTTPS://relay/p') => ({ proxied, relayImageUrl })
  // The second picture was not proxied and the fourth has a plain http address, so the first and
  // third remain. The scheme in capitals must pass.
  const items = [picture(true), picture(false), picture(true), picture(true, 'http://relay/p')]
  const worker = scripted({ runPexelsImageSearch: { ok: true, items } }).adapters
  const ids = ({ items }: Record<string, unknown>) => (items as { id: string }[]).map(({ id }) => id)
  // The search numbers pictures by their place in the worker's answer, so a refused one leaves a
  // gap. The chat results below filter first and number afterwards, without gaps.
  expect(ids(await BackendCoreR14.runPexelsImageSearchR14({ query: 'kite' }, { worker }))).toEqual([
    'image-1',
    'image-3',
  ])
  expect(ids(await BackendCoreR14.buildImageSearchChatResultsR14({ items }))).toEqual(['image-1', 'image-2'])
})

// The cap blocks at equality: 9 of 10 leaves one action, 10 of 10 leaves none. A cap of 2.5 is no
// usable policy and is reported as missing.
test.each([
  ['enforceBrowserTaskActionCapR14', { maxActions: 10, actionCount: 9 }, { ok: true, remaining: 1 }],
  ['enforceBrowserTaskActionCapR14', { maxActions: 10, actionCount: 10 }, { status: 'BLOCKED' }],
  ['enforceBrowserTaskActionCapR14', { maxActions: 2.5, actionCount: 0 }, { status: 'MISSING' }],
  [
    'buildCompactBrowserPageDigestR14',
    { observation: { text: ' a\r\n\n b ' } },
    { text: 'a\nb', truncated: false, lineCount: 2 },
  ],
  ['guardNoopVaultSaveR14', { before: { host: 1, password: 'a' }, after: { host: '1' } }, { status: 'NO_OP' }],
  ['mapSavedLoginVaultErrorCodeR14', { code: 'rate_limited' }, { code: 'RATE_LIMITED', retryable: true }],
  ['mapSavedLoginVaultErrorCodeR14', { code: 'odd' }, { code: 'VAULT_ERROR', retryable: false }],
  ['blindVaultAuditHostR14', { host: 'me@a.example' }, { code: 'host-required' }],
  ['enforceWorkerOnlyServiceRoleR14', { anonKey: 'k' }, { code: 'client-secret-rejected' }],
] as const)('%s(%j)', async (name, input, expected) => {
  expect(await BackendCoreR14[name](input)).toMatchObject(expected)
})

test('a row of the audit is bound to the one before it by what the vault receives', async () => {
  const { adapters: vault, calls } = scripted({ appendAuditHashChain: { ok: true } })
  const priorHash = '0'.repeat(64)
  // The host and the key must not reach the vault. An undefined note must not count either, but
  // toEqual treats undefined as absent, so the list of calls alone would not show it.
  const row = { at: 5, action: 'read', host: 'x', apiKey: 'k', note: undefined }
  await BackendCoreR14.appendVaultAuditHashChainR14({ row, priorHash }, { vault })
  const rowHash = 'f089fbc9733b61d00d3cb0f8f4f446888785772c6736b655a89f2142674a278b'
  expect(calls).toEqual([
    ['appendAuditHashChain', { row: { at: 5, action: 'read' }, previousHash: priorHash, rowHash }],
  ])
  // A text is no digest: read as bytes it gives none, so the hex is not 64 characters long and
  // hashing fails. The count of calls stays at 1 because nothing is appended without a hash.
  const crypto = { digest: async () => 'none' }
  const broken = await BackendCoreR14.appendVaultAuditHashChainR14({ row, priorHash }, { vault, crypto })
  expect([broken.code, calls.length]).toEqual(['HASH_FAILED', 1])
  // Names are sorted as text, so "10" comes before "9", although JavaScript itself lists such keys
  // by number.
  expect(canonical({ b: 1, 9: 1, a: [null, 'é'], 10: 1, token: 1 })).toBe('{"10":1,"9":1,"a":[null,"é"],"b":1}')
})

test('what an entry once was never tells its secrets', async () => {
  // The name pattern in frame matches neither value nor key, so the common copying would let both
  // through. The expected rows are without them, also inside before.
  const entry = { label: 'Bank', host: 'bank.example', value: 'v', password: 'p', before: { key: 'k' } }
  const vault = scripted({
    buildEntryVersionHistory: { ok: true, versions: [entry] },
    buildEntryHistoryView: { ok: true, items: [entry] },
  }).adapters
  const versions = await BackendCoreR14.buildVaultEntryVersionHistoryR14({ vaultEntryRef: 'e' }, { vault })
  const view = await BackendCoreR14.buildVaultEntryHistoryViewR14({ vaultEntryRef: 'e' }, { vault })
  expect(versions.versions).toEqual([{ label: 'Bank', before: {} }])
  expect(view.items).toEqual([{ label: 'Bank', host: 'bank.example', before: {} }])
})
