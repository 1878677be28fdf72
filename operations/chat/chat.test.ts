/*
 * Checks the chat operations from outside, through `ChatCoreR9`. `scripted` supplies adapters with
 * prepared answers and a `calls` list, whose entries hold the adapter name and the request it
 * received. Tests therefore look both at the result and at what was sent, or at the fact that
 * nothing was. Cases without adapters show which check refuses first, since an input that passes
 * them all ends as MISSING.
 */
import { expect, test } from 'vitest'
import { ChatCoreR9 } from '#operations/chat/library'
import { scripted } from '#operations/kit/double.fixture'

const byHand = { userGesture: true }

// The rows cover an answer that is no envelope, a refusal without a reason, a success whose data
// holds a secret, and an error. In the third, a bearer token is masked even under the harmless
// field name `name`.
test.each([
  [true, { status: 'invalid-adapter-result' }],
  [{ ok: false }, { status: 'denied', reason: 'The operation was not completed.' }],
  [
    { ok: true, data: { password: 'p', name: 'Bearer abc123def456' } },
    { status: 'complete', data: { name: '[redacted]' } },
  ],
  [new Error('x'), { status: 'adapter-failed' }],
])('an adapter that answers %j', async (answer, expected) => {
  const { adapters, calls } = scripted({ buildEnsembleAnswerR9: answer })
  expect(await ChatCoreR9.buildEnsembleAnswerR9([{ clientSecret: 's', a: 1 }], adapters)).toMatchObject(expected)
  // `clientSecret` is gone before the request leaves, and the adapter is called exactly once.
  expect(calls).toEqual([['buildEnsembleAnswerR9', [{ a: 1 }]]])
  // Without adapters the reason names the one that was looked for.
  expect((await ChatCoreR9.buildEnsembleAnswerR9({})).reason).toBe('verified adapter: buildEnsembleAnswerR9')
})

// The pair of lock rows shows that only unlocking needs the user's gesture: locking gets as far as
// the adapter lookup. 'Restore' is accepted in any case and then fails on its date, as `deletedAt:
// 1` is one millisecond after the start of 1970. The receipt with `approved: 'true'` fails because
// a text is not the boolean.
test.each([
  ['dispatchWidgetActionR9', { widgetId: 'w', action: 'a' }, 'user-gesture-required'],
  ['setResponseLifecycleLockR9', { responseId: 'r', state: 'unlocked' }, 'user-gesture-required'],
  ['setResponseLifecycleLockR9', { responseId: 'r', state: 'locked' }, 'MISSING'],
  ['dispatchFireAndForgetClientEffectR9', { kind: 'Copy-text' }, 'effect-not-allowed'],
  ['openSanctionedWidgetExternalR9', { url: 'https://10.0.0.1', ...byHand }, 'blocked-url'],
  [
    'updateStreamedPartialImageR9',
    { responseId: 'r', imageUrl: 'https://a.example', totalBytes: 0 },
    'invalid-streamed-image',
  ],
  ['manageRecentlyDeletedChatsR9', { action: 'archive' }, 'invalid-action'],
  ['manageRecentlyDeletedChatsR9', { action: 'delete' }, 'invalid-action'],
  ['manageRecentlyDeletedChatsR9', { action: 'Restore', deletedAt: 1, ...byHand }, 'expired'],
  [
    'manageRecentlyDeletedChatsR9',
    { action: 'delete-permanently', chatId: 'c', ...byHand, confirmationReceipt: { approved: 'true', id: 1 } },
    'approval-required',
  ],
  ['inspectRenderedPromptR9', { renderedPrompt: 'x', secretScanReceipt: true, ...byHand }, 'secret-scan-required'],
  ['setPerChatGenerationSettingsR9', { chatId: 'c', settings: { topP: -1 } }, 'invalid-generation-settings'],
] as const)('%s(%j): %s', async (name, input, status) => {
  // The cast is needed because `name` is a union, so no single input type fits all the operations.
  // `await` serves those that answer directly as well as those that return a promise.
  expect((await ChatCoreR9[name](input as never)).status).toBe(status)
})

test('a widget moves on by one step, and only where it may', () => {
  const current = { revision: 3, step: 'a' }
  // Starts from a valid step, 3 to 4, and lets each case override just the part it is about.
  const move = (more: object) =>
    ChatCoreR9.applyWidgetStreamDiffR9({
      current,
      patch: { step: 'b' },
      allowedKeys: ['step'],
      baseRevision: 3,
      revision: 4,
      ...more,
    })
  expect(move({})).toMatchObject({
    status: 'diff-applied-in-memory',
    data: { state: { revision: 4, step: 'b' }, persisted: false },
  })
  // One key outside `allowedKeys` refuses the whole patch; the allowed `step` isn't applied
  // either.
  expect(move({ patch: { step: 'b', price: 1 } })).toMatchObject({ status: 'unapproved-widget-key', data: null })
  // Revision 5 skips a step from 3. The second move is one step long, 2 to 3, but starts from a
  // base that is no longer current.
  expect([move({ revision: 5 }), move({ baseRevision: 2, revision: 3 })].map(({ status }) => status)).toEqual(
    Array(2).fill('revision-conflict'),
  )
})

test('a form says all that is wrong with it', () => {
  // The last two fields are faulty in themselves: one name starts with a digit, the other repeats
  // `age`.
  const fields = [
    { name: 'age', type: 'number', required: true },
    { name: 'ok', type: 'boolean', required: true },
    { name: 'size', type: 'choice', options: [1, 2] },
    { name: '1st' },
    { name: 'age' },
  ]
  const check = (answers: object) => ChatCoreR9.validateWidgetFormR9({ schema: { fields }, answers }).data
  // Nothing is converted: '5' is no number and '1' is not the option 1. An empty text for a
  // required boolean gives two errors. `toEqual` also fixes the order, with schema fields first
  // and unknown answers last.
  expect(check({ age: '5', ok: '', size: '1', odd: 1 })).toEqual({
    errors: [
      'age must be a finite number.',
      'ok is required.',
      'ok must be true or false.',
      'size is not an available choice.',
      'Invalid or duplicate field name.',
      'Invalid or duplicate field name.',
      'Unknown field: odd',
    ],
  })
  const sound = { schema: { fields: fields.slice(0, 1) }, answers: { age: 5 } }
  expect(ChatCoreR9.validateWidgetFormR9(sound)).toMatchObject({ status: 'valid' })
})

// The undefined rows are near misses: a second path part that only begins like a post's, a host
// that merely ends in the same letters as facebook.com, and a known host without https.
test.each([
  ['https://www.threads.net/@a/post/x', 'threads-permalink-or-shorthand'],
  ['https://www.instagram.com/reel/x', 'instagram-post-or-reel'],
  ['https://instagram.com/anna', 'instagram-profile'],
  ['https://instagram.com/anna/p2', undefined],
  ['https://fb.watch/x', 'facebook-reel'],
  ['https://m.facebook.com/a/posts/1', 'facebook-post'],
  ['https://notfacebook.com/a/posts/1', undefined],
  ['http://fb.watch/x', undefined],
])('%s is a %s', (url, format) => {
  expect(ChatCoreR9.recogniseSocialPostUrlFormatR9({ url }).data?.format).toBe(format)
})

test('a page that says little still gets a card', () => {
  // The heading stands in for the missing title. The plain http image is passed over, and the
  // expected picture is the favicon, although an https `ogImage` is given too.
  const page = {
    h1: 'Tea',
    image: 'http://a.example/i',
    ogImage: 'https://a.example/o',
    favicon: 'https://a.example/f',
  }
  expect(ChatCoreR9.resolveOpenGraphFallbackR9(page).data).toMatchObject({ title: 'Tea', image: 'https://a.example/f' })
  // The type is lowercased, and a missing image becomes an empty text.
  const metadata = { 'og:type': 'Article', title: 'Tea' }
  expect(ChatCoreR9.buildOpenGraphTypeCardR9({ metadata }).data).toMatchObject({ type: 'article', image: '' })
})

test('chats are filtered and laid out', () => {
  // The first message has a file as well as an image and counts as a file, so the image filter
  // finds only the second. Its numeric id comes back as text.
  const messages = [
    { id: 1, role: 'User', content: 'a', files: [1], imageUrl: 'x' },
    { id: 2, role: 'assistant', imageUrl: 'x' },
  ]
  const chats = [{ id: 'a', updated: 1, messages }, null, { id: 'b', created: 2, title: 'B' }]
  const found = ChatCoreR9.filterChatHistoryR9({ chats, contentType: 'image' }).data
  expect(found).toMatchObject({ chats: [{ id: 'a', count: 1, messages: [{ id: '2' }] }], role: null })
  // Chat b has no `updated`, so its `created` of 2 puts it ahead of a with 1. The null entry is
  // skipped, and b stays although it has no messages.
  expect(ChatCoreR9.buildChatGridSkimViewR9({ chats }).data).toMatchObject({
    rows: [
      { id: 'b', title: 'B' },
      { id: 'a', title: 'New Chat', messageCount: 2 },
    ],
  })
})

test('what is kept is kept whole', async () => {
  const { adapters, calls } = scripted({
    versionChatInstructions: { ok: true },
    backupRestoreWholeChatLibrary: { ok: true, data: { chats: { c1: { token: 1, text: 'x'.repeat(60_000) } } } },
    manageArtifactVersionHistoryR9: (artifact: object) => ({ ok: true, data: artifact }),
  })
  // The marker at the end would be lost if the text were cut at the 40,000 characters that the
  // bounded copy allows.
  const instructions = `${'x'.repeat(60_000)} end`
  await ChatCoreR9.versionChatInstructionsR9({ chatId: 'c', instructions }, adapters)
  expect(calls[0]![1]).toEqual({ chatId: 'c', instructions, previousVersionId: '', diffRequired: true })
  // One character over the limit of 1,000,000.
  const long = await ChatCoreR9.versionChatInstructionsR9(
    { chatId: 'c', instructions: 'x'.repeat(1_000_001) },
    adapters,
  )
  expect(long.reason).toBe('This text is too long.')
  // 900 chats are more than the 400 fields of the bounded copy, and `token` is a name that secret
  // removal would look for. Both must survive a restore.
  const archiveDescriptor = {
    chats: Object.fromEntries(Array.from({ length: 900 }, (_, id) => [`c${id}`, { token: 1 }])),
  }
  const restore = { action: 'restore', ...byHand, confirmationReceipt: { approved: true, id: 'r' }, archiveDescriptor }
  const restored = await ChatCoreR9.backupRestoreWholeChatLibraryR9(restore, adapters)
  // The restore is the second call recorded, which also proves that the overlong instructions
  // never reached an adapter.
  expect(calls[1]![1]).toMatchObject({ payload: archiveDescriptor })
  expect(restored.data).toEqual({ chats: { c1: { token: 1, text: 'x'.repeat(60_000) } } })
  // The adapter echoes its request, so this covers both directions: long text and 6000 items come
  // through whole, and only `apiKey` is lost.
  const page = { html: `${'x'.repeat(60_000)} end`, parts: Array(6000).fill(1) }
  expect((await ChatCoreR9.manageArtifactVersionHistoryR9({ ...page, apiKey: 'k' }, adapters)).data).toEqual(page)
})

test('a chat goes back to a turn only when that turn is there', async () => {
  const { adapters, calls } = scripted({ applyConversationRewindFork: { ok: true } })
  // The run library has its own adapters, kept apart so that the test can tell which side was
  // called.
  const r3 = scripted({ forkRunFromCheckpoint: { ok: true, data: { id: 'f' } } })
  const run = { id: 'r', checkpoints: [{ id: 'p', stepIndex: 2 }] }
  const rewind = (more: object) =>
    ChatCoreR9.rewindConversationToTurnR9(
      { run, chatId: 'c', checkpointId: 'p', fileChoice: 'revert-files', ...byHand, ...more },
      { ...adapters, r3Adapters: r3.adapters },
    )
  expect((await rewind({ checkpointId: 'x' })).status).toBe('not-found')
  expect((await rewind({ fileChoice: 'revert' })).status).toBe('approval-required')
  // Neither the unknown checkpoint nor the unsupported file choice may cause a fork or a change to
  // the chat.
  expect([r3.calls, calls]).toEqual([[], []])
  expect((await rewind({})).ok).toBe(true)
  // The fork made by the run library is handed on to the chat adapter, and 'revert-files' turns
  // the restore flag on.
  expect(calls[0]![1]).toMatchObject({ chatId: 'c', requiresFileRestoreAdapter: true, fork: { data: { id: 'f' } } })
})

// One token in 3 seconds is 0.33, shown as 0.3. A total above the sum of input and output is shown
// as given, but 3 is refused because 2 + 2 is already 4. A question without an id gets one from
// its position. A repeated poll option is refused even though two different ones remain.
test.each([
  ['formatPerTurnGenerationSpeedR9', { outputTokens: 1, durationMs: 3000 }, { label: '0.3 tok/s' }],
  [
    'formatPerReplyTokenUsageR9',
    { inputTokens: 1000, outputTokens: 234, totalTokens: 1_234_567 },
    { label: '1,234,567 tokens' },
  ],
  ['formatPerReplyTokenUsageR9', { inputTokens: 2, outputTokens: 2, totalTokens: 3 }, null],
  ['deriveChatStatusDotR9', { status: 'ERROR', hasUnread: true }, { dot: 'red', unreadDot: 'blue' }],
  [
    'buildMultiQuestionDialogR9',
    { questions: [{ prompt: 'a' }, { prompt: 'b', id: 'x' }] },
    { questions: [{ id: 'q1' }, { id: 'x' }] },
  ],
  ['createChatPollR9', { title: 'Tea?', options: ['yes', 'yes', 'no'] }, null],
] as const)('%s(%j)', (name, input, data) => {
  const answer = ChatCoreR9[name](input)
  // A null in the table means that the operation has to refuse.
  if (data) expect(answer.data).toMatchObject(data)
  else expect(answer.ok).toBe(false)
})

test('a report of a session is made of all its records, or not at all', async () => {
  const { adapters, calls } = scripted({
    readDurableChatTurnLog: { ok: true, data: 'log' },
    buildPerChatSessionReport: { ok: true },
  })
  const input = { chatId: 'c', run: { id: 'r', status: 'running', steps: [{ status: 'failed' }] } }
  // The turn log can be read here, but the scratchpad can't, so no report is made.
  expect((await ChatCoreR9.buildPerChatSessionReportR9(input, adapters)).status).toBe('MISSING')
  const r3Adapters = scripted({ chatAgentScratchpad: { ok: true, data: 'notes' } }).adapters
  expect((await ChatCoreR9.buildPerChatSessionReportR9(input, { ...adapters, r3Adapters })).ok).toBe(true)
  const report = { runReport: { status: 'running', failedStepCount: 1 }, scratchpad: 'notes', turnLog: 'log' }
  // The report is the last call; reading the turn log is recorded in the same list before it.
  expect(calls.at(-1)![1]).toMatchObject(report)
})
