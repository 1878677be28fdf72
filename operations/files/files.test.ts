/*
 * Runs the operations of `FilesCoreR15` against adapters that only pretend, and looks at both
 * ends: what the caller is told, and what reached the adapter. `scripted` takes a prepared answer
 * per adapter name and notes each request in `calls` as a pair of name and payload, in the order
 * they came. Operations that need no adapter get plain input and are checked by their data alone.
 * The inputs mostly sit just past a limit of the code, so a changed limit, default or order of
 * checks shows up here first.
 */
import { expect, test } from 'vitest'
import { FilesCoreR15 } from '#operations/files/library'
import type { Adapters } from '#operations/kit/adapters'
import { scripted } from '#operations/kit/double.fixture'
import '#operations/libraries'
import { call } from '#operations/dispatch'
import { processorTime } from '../../tests/support/pace'

/**
 * Has the shape that the hiding of secrets looks for: in free text the word and what follows it
 * become one `[redacted]`.
 */
const bearer = 'Bearer abcd1234efgh5678'

// Pairs what an adapter returns with what the caller gets. An answer without a `data` field is
// itself taken as the data, while a `data` of null stays null. A missing status becomes `ready` or
// `blocked` according to `ok`, and `error` serves as the reason when there is none. An `ok` that
// is no boolean counts as no result at all.
test.each([
  [{ ok: true }, { ok: true, status: 'ready', data: { ok: true } }],
  [
    { ok: true, status: 'cached', data: null },
    { status: 'cached', data: null },
  ],
  [
    { ok: false, error: 'Full.' },
    { ok: false, status: 'blocked', reason: 'Full.' },
  ],
  [{ ok: 'yes' }, { status: 'invalid-adapter-result' }],
  [new Error('x'), { status: 'adapter-failed', data: null }],
])('an adapter that answers %j', async (answer, expected) => {
  // The adapter lies under `runtime` here, the second place that is searched when the set itself
  // has none of that name.
  const { adapters: runtime, calls } = scripted({ manageEpisodicMemory: answer })
  const episode = { sessionToken: 'x', note: `said ${bearer} once` }
  // The 1 for `consented` is on purpose: only `true` is a yes, so the adapter has to be told
  // `false`.
  expect(await FilesCoreR15.manageEpisodicMemoryR15({ episode, consented: 1 }, { runtime })).toMatchObject(expected)
  // `toEqual` also proves what is gone: `sessionToken` is dropped for its name, and the note loses
  // only the bearer. The action and the query, which were not given, arrive with their defaults.
  expect(calls[0]![1]).toEqual({
    action: 'query',
    episode: { note: 'said [redacted] once' },
    query: '',
    consented: false,
  })
})

/**
 * A command needs both of these. The first row below gives only `confirmed` and is still refused.
 */
const yes = { confirmed: true, policyPassed: true }
const shop = { workspaceId: 'shop' }
/**
 * Input that would pass as it is. A row below spoils one thing in it, such as content of 240,001
 * characters against a limit of 240,000, so that the refusal can come from nothing else.
 */
const file = { ...shop, path: 'a.md', content: 'a' }
const page = { pageId: 'p', scope: 'shared', key: 'k', action: 'set' }

/** Each adapter notes that it was asked; whoever is refused has asked nobody. */
test.each([
  ['runStandaloneCommandR15', { ...shop, command: 'ls', confirmed: true }, 'approval-required'],
  ['runStandaloneCommandR15', { ...shop, ...yes, command: 'x'.repeat(4001) }, 'This text is too long.'],
  ['runStandaloneCommandR15', { ...shop, ...yes, command: `curl -H "${bearer}"` }, 'Commands cannot contain secrets.'],
  ['runStandaloneCommandR15', { ...shop, ...yes, command: ' \n' }, 'A command and workspace id are required.'],
  ['runHeadlessBuildR15', { ...shop, ...yes, prompt: 'x'.repeat(10_001) }, 'This text is too long.'],
  [
    'manageSavedTerminalScriptsR15',
    { scripts: [{ name: 'a', commands: Array(31).fill('ls') }] },
    'This text is too long.',
  ],
  ['manageSavedTerminalScriptsR15', { scripts: [{ name: 'a', commands: [] }] }, 'invalid-input'],
  ['manageSavedTerminalScriptsR15', { action: ' run' }, 'approval-required'],
  ['manageSavedTerminalCommandShortcutsR15', { shortcuts: Array(101).fill({}) }, 'There are too many saved commands.'],
  ['editWorkspaceFileWithConflictCheckR15', { ...file, content: 'x'.repeat(240_001) }, 'invalid-input'],
  ['editWorkspaceFileWithConflictCheckR15', { ...file, path: '../a' }, 'invalid-input'],
  ['editWorkspaceFileWithConflictCheckR15', { ...file, externalChanged: true, choice: 'merge' }, 'conflict'],
  ['managePublishedPageStorageR15', { ...page, value: 'x'.repeat(20_971_519) }, 'invalid-input'],
  ['manageTieredMemoryFilesR15', { scope: 'global', path: 'a', content: 'x'.repeat(20_001) }, 'This text is too long.'],
  ['manageTieredMemoryFilesR15', { scope: 'chat', path: 'a' }, 'invalid-input'],
  ['manageTieredMemoryFilesR15', { scope: 'global', path: 'a/'.repeat(500).concat('b') }, 'invalid-input'],
  ['manageMoodDiaryR15', { explicitConsent: true, note: 'x'.repeat(2001) }, 'This text is too long.'],
  ['manageSandboxSnapshotsAndResumeR15', { ...shop, action: 'resume' }, 'approval-required'],
  ['manageMemoryReviewQueueR15', { action: 'approve', factId: 'f' }, 'approval-required'],
  ['manageMoodDiaryR15', { action: 'list' }, 'consent-required'],
  ['manageMoodDiaryR15', { explicitConsent: true }, 'invalid-input'],
  ['requestPublishedPageVaultToolR15', { pageId: 'p', pluginId: 'q', tool: 't' }, 'signed-out'],
  ['requestPublishedPageVaultToolR15', { pageId: 'p', pluginId: 'q', tool: 't', signedIn: true }, 'consent-required'],
  ['compactStatePreservingConversationR15', { chat: { id: 'c' } }, 'approval-required'],
  ['manageStackedPullRequestsR15', { stack: [{}] }, 'approval-required'],
] as const)('%s doesn’t go on: %#', async (name, input, said) => {
  const asked: unknown[] = []
  // Takes the place of a full set of adapters. Whichever adapter an operation reaches for is
  // there, so a refusal can't be put down to a missing one.
  const adapters = new Proxy(
    {},
    {
      // Only names in camel case with a capital inside are answered. `runtime` has none and reads
      // as undefined, so it isn't taken for a nested set of adapters.
      get: (_, member) =>
        typeof member === 'string' && /^[a-z]+[A-Z][A-Za-z]+[a-z]$/.test(member) ? () => asked.push(member) : undefined,
    },
  )
  const operation = FilesCoreR15[name] as (
    input: object,
    adapters: Adapters,
  ) => Promise<{ status: string; reason: string }>
  const { status, reason } = await operation(input, adapters)
  // The last column of the table holds either a status or a reason, whichever tells more about the
  // row, so both are searched.
  expect([status, reason]).toContain(said)
  // Would fail if an operation asked its adapter first and refused afterwards, even with the right
  // words.
  expect(asked).toEqual([])
})

/** What is stored or run is what was given, also where it looks like a secret. */
test.each([
  [
    'editWorkspaceFileWithConflictCheckR15',
    'editWorkspaceFile',
    { ...file, content: `The bearer of ${'x'.repeat(200_000)}` },
    'content',
  ],
  [
    'managePublishedPageStorageR15',
    'managePublishedPageStorage',
    { ...page, value: { secretSanta: 'Kim', far: [[[[[[[[[[[['end']]]]]]]]]]]] } },
    'value',
  ],
  [
    'manageTieredMemoryFilesR15',
    'manageTieredMemoryFiles',
    { scope: 'global', path: 'a', content: bearer.repeat(700) },
    'content',
  ],
  ['runStandaloneCommandR15', 'runStandaloneSandboxCommand', { ...shop, ...yes, command: 'ls\n  -la ' }, 'command'],
  [
    'compactStatePreservingConversationR15',
    'compactWithPreservedState',
    { confirmed: true, chat: { id: 'c', messages: Array(600).fill('x') } },
    'chat',
  ],
] as const)('%s hands on all of it', async (name, adapter, input, field) => {
  // Each input goes past a limit of the usual copy, which cuts text at 12,000 characters and lists
  // at 500 items. The bearer has 23 characters, so 700 of them make 16,100: more than the copy
  // keeps, yet within the 20,000 of a memory file. The 600 messages exceed the list limit in the
  // same way.
  const { adapters, calls } = scripted({ [adapter]: { ok: true } })
  const operation = FilesCoreR15[name] as (input: object, adapters: Adapters) => Promise<{ ok: boolean }>
  expect((await operation(input, adapters)).ok).toBe(true)
  // One call and no more, with the field equal to what was given: blanks, line breaks and what
  // looks like a secret included.
  expect(calls).toEqual([[adapter, expect.objectContaining({ [field]: (input as Record<string, unknown>)[field] })]])
})

test('what a store holds comes back whole, and what others say without secrets', async () => {
  // Holds both kinds of secret, a field with a telling name and a bearer within text, and is
  // longer than the 12,000 characters of the shortened copy. Both adapters return this same
  // object.
  const data = { secretSanta: 'Kim', text: `${bearer} ${'x'.repeat(20_000)}` }
  const { adapters } = scripted({
    managePublishedPageStorage: { ok: true, data },
    queryVideoMemory: { ok: true, data },
  })
  const kept = await FilesCoreR15.managePublishedPageStorageR15({ ...page, action: 'get' }, adapters)
  // A caller who reads a value, changes a part and stores it again would lose `secretSanta` for
  // good if it were missing here.
  expect(kept.data).toEqual(data)
  const told = await FilesCoreR15.queryVideoMemoryR15({ videoRef: 'v', query: 'who?' }, adapters)
  // The field is dropped for its name, while the text keeps all its length after the bearer. An
  // answer is cleaned but not cut.
  expect(told.data).toEqual({ text: expect.stringMatching(/^\[redacted\] x+$/) })
})

test('a workspace is listed to its last file, and an episode kept to its last word', async () => {
  const files = Array.from({ length: 900 }, (_, index) => `src/${index}.ts`)
  // `{}` is no valid answer, but the episode is judged by what was sent, and that is noted before
  // the answer is read.
  const { adapters, calls } = scripted({ listWorkspaceFiles: { ok: true, data: files }, manageEpisodicMemory: {} })
  // 900 paths are more than the 500 items a shortened copy keeps, and a list cut there would look
  // complete.
  expect((await FilesCoreR15.buildWorkspaceFileExplorerR15(shop, adapters)).data).toEqual(files)
  const episode = { told: 'x'.repeat(20_000) }
  await FilesCoreR15.manageEpisodicMemoryR15({ action: 'store', episode, consented: true }, adapters)
  // The listing made the first call, so the episode is in the second.
  expect(calls[1]![1]).toMatchObject({ episode })
})

test('a terminal in which something runs closes only after a question', async () => {
  // Shared by both halves of the test, so `calls` has to be looked at before the closings that are
  // allowed.
  const { adapters, calls } = scripted({ closeTerminalTab: { ok: true } })
  const close = async (input: object) =>
    (
      await FilesCoreR15.prepareTerminalCloseWithRunningProcessR15(
        { chatId: 'c', tabId: 't', running: true, ...input },
        adapters,
      )
    ).status
  // `confirmed` does not make up for a missing `settingRestored`: with `dontAskAgain` alone, the
  // answer is a status of its own and the terminal stays open.
  expect([await close({}), await close({ dontAskAgain: true, confirmed: true })]).toEqual([
    'confirmation-required',
    'NEEDS-BUILDER-CHECK',
  ])
  expect(calls).toEqual([])
  expect([await close({ dontAskAgain: true, settingRestored: true }), await close({ running: false })]).toEqual([
    'ready',
    'ready',
  ])
})

test('what a command has written can be opened', () => {
  const links = (output: string) => FilesCoreR15.parseTerminalOutputLinksR15({ output }).data?.links
  // `start` and `end` count characters of the output, and `end` lies just behind the link: 4 for
  // `see `, then 18 for the path with its line and column, makes 22.
  expect(links('see docs/guide.md:12:5')).toEqual([
    { kind: 'file-line', path: 'docs/guide.md', line: 12, column: 5, start: 4, end: 22 },
  ])
  // Letters outside ASCII belong to a path, also at its very start.
  expect(links('docs/Übersicht.md:3 文档/说明.md:4')).toMatchObject([{ line: 3 }, { path: '文档/说明.md', line: 4 }])
  // None of these becomes a link: a path that starts with `./`, an address without TLS, and one
  // that carries a user name.
  expect(links('see ./docs/guide.md:12:5, http://a.org and https://me@a.org')).toEqual([])
  // The bracket before the first address is skipped, hence `start: 1`, and the punctuation behind
  // it is not part of the url. The last address comes twice and is listed once. Its `/pull/42`
  // lies on another host, so it stays a plain url without a number.
  expect(links('(https://github.com/a/b/pull/42/files). https://a.org/pull/42, https://a.org/pull/42')).toMatchObject([
    { kind: 'pull-request', number: 42, url: 'https://github.com/a/b/pull/42/files', start: 1 },
    { kind: 'url', number: null, url: 'https://a.org/pull/42' },
  ])
  // Two links on each of 120 lines make 240, of which 150 are returned.
  const many = Array.from({ length: 120 }, (_, index) => `https://a.org/${index} a.ts:${index}`).join('\n')
  expect(links(many)).toHaveLength(150)
})

test('requests are listed newest first, and as they are looked for', () => {
  // The second entry has neither a number nor an id, and no list below shows it. The third has no
  // number either, but its id is enough.
  const pullRequests = [
    { repo: 'acme/api', number: 1, title: 'Fix Login', updatedAt: 100, additions: -4 },
    { repo: 'acme/api', title: 'no number' },
    { id: 'x', title: 'login again', state: 'open', updatedAt: 200 },
  ]
  const titles = (filters: object) =>
    FilesCoreR15.buildPullRequestDashboardR15({ pullRequests, filters }).data?.items.map(({ title }) => title)
  // Newest first means 200 before 100. The search ignores case, and a request that names no state
  // is not counted as open.
  expect([titles({}), titles({ search: 'FIX' }), titles({ state: 'open' })]).toEqual([
    ['login again', 'Fix Login'],
    ['Fix Login'],
    ['login again'],
  ])
})

test('a page uses a service of its viewer only within the rules', async () => {
  const checks = { page_tool_consent: { ok: true, allow: true }, vault_tool_scope: { ok: true, allow: true } }
  // Returns the status with the number of calls. The guard has a scripted set of its own, so its
  // checks are not in that number.
  const ask = async (decision: unknown) => {
    const { adapters, calls } = scripted({ resolvePageVaultToolPolicy: decision, callViewerVaultTool: { ok: true } })
    const input = { pageId: 'p', pluginId: 'q', tool: 't', signedIn: true, consent: true }
    const answer = await FilesCoreR15.requestPublishedPageVaultToolR15(input, {
      ...adapters,
      guardChecks: { checks: scripted(checks).adapters },
    })
    return [answer.status, calls.length]
  }
  // Two calls: the policy is asked, and then the tool itself.
  expect(await ask({ ok: true, data: { ok: true, allow: true } })).toEqual(['ready', 2])
  // An `ok` around empty data says that the policy answered, not that it allows anything. The tool
  // is not called, which leaves one call.
  expect(await ask({ ok: true, data: {} })).toEqual(['MISSING', 1])
})

test('a template never holds a secret, but names where it lies', async () => {
  const { adapters, calls } = scripted({ manageNodeEnvironmentTemplates: { ok: true } })
  const variables = { DB_PASSWORD: 'x', apiKey: 'x', REGION: 'eu-west' }
  const input = { action: 'apply', name: 'Small', variables, secretHandleIds: ['h1', 'a b'] }
  await FilesCoreR15.manageNodeEnvironmentTemplatesR15(input, adapters)
  // `a b` is no valid id because of its blank and is dropped without failing the whole request. A
  // size that was not given is sent as null.
  expect(calls[0]![1]).toMatchObject({ variables: { REGION: 'eu-west' }, secretHandleIds: ['h1'], machineSize: null })
  const preview = { name: 'Small', secretHandleIds: ['h1'] }
  // Goes through the dispatcher, as a caller from outside would. The handles have to survive there
  // although their field is named after secrets, since they only say where one lies.
  const answer = await call('r15', 'manageNodeEnvironmentTemplatesR15', preview)
  expect(answer).toMatchObject({ status: 'preview', data: { secretHandleIds: ['h1'] } })
})

test('memories are ranked in any script', () => {
  // Documents without an id are named by their position from 0, so the one about latte is `doc-1`.
  const documents = [
    { text: 'steak' },
    { text: 'latte in the morning', entities: ['Latte Art'] },
    { id: 'ru', text: 'Я люблю чай с лимоном' },
    { id: 'zh', text: '我喜欢喝绿茶' },
  ]
  const ranked = (query: string) =>
    FilesCoreR15.fuseBm25EntityMemorySearchR15({ query, documents }).data?.items.map(({ id }) => id)
  // Case and punctuation don't matter, and one Chinese character finds the word it is part of.
  // `tea` finds nothing, since `steak` only contains it.
  expect(['Latte?', 'чай', '绿茶', '茶', 'tea'].map(ranked)).toEqual([['doc-1'], ['ru'], ['zh'], ['zh'], []])
  const [latte] = FilesCoreR15.fuseBm25EntityMemorySearchR15({ query: 'latte', documents }).data!.items
  // BM25 with the usual 1.2 and 0.75: `latte` counts twice, once in the text and once in the
  // entity, so the upper part is 2 × 2.2 = 4.4. With a relative length of 0.06 and the 1.5 on top,
  // the score is about 3.37.
  expect(latte!.score).toBeCloseTo(1.5 + 4.4 / (2 + 1.2 * (0.25 + 0.75 * 0.06)))
  const notes = [{ id: 'a', text: 'Steak, rare' }, { text: 'tea' }]
  // Unlike the ranking above, this search finds `tea` within `Steak`. The note that is just `tea`
  // has no id and is left out.
  expect(FilesCoreR15.recallAutoMemoryNotesR15({ query: 'tea tea', notes }).data?.items).toMatchObject([
    { id: 'a', score: 2 },
  ])
})

test('two million characters are ranked within a second, whatever they are', () => {
  for (const line of [
    'The bearer of this letter. ',
    'Это предложение о чае. ',
    '这是一个关于茶的句子。',
    'هذه جملة عن الشاي. ',
  ]) {
    // `repeat` drops the fraction: 27 characters fit 148 times into 4000, which makes 3996. With
    // 500 documents that comes to nearly two million.
    const documents = Array(500).fill({ text: line.repeat(4000 / line.length) })
    const time = processorTime(() => {
      FilesCoreR15.fuseBm25EntityMemorySearchR15({ query: line, documents })
    })
    expect(time).toBeLessThan(10_000)
  }
})

test('what goes along with a turn stays within its room', () => {
  const candidates = [800, 300, 150].map((length, index) => ({ id: `m${index}`, text: 'x'.repeat(length) }))
  const input = { candidates, selectedIds: ['m0', 'm1', 'm2'], maxChars: 50 }
  const { data } = FilesCoreR15.selectPerTurnMemoryContextR15(input)
  // A room of 50 is raised to 1000. 800 fits, 300 more would make 1100 and is passed over, and 150
  // still fits, which makes 950. One that is too long does not end the selection.
  expect(data).toMatchObject({ usedChars: 950, maxChars: 1000, selected: [{ id: 'm0' }, { id: 'm2' }] })
  expect(data?.candidates[1]?.selected).toBe(false)
})

test('a search through memories asks the store first, and the ranking then', async () => {
  const backendDeps = { memory: scripted({ recallLongTermMemoryIntoChat: { ok: true, items: ['a'] } }).adapters }
  const { adapters: searchAdapters, calls } = scripted({ runHybridInAppRetrieval: { ok: true, data: ['a'] } })
  const search = (adapters: Adapters) => FilesCoreR15.searchChatsAndMemorySemanticallyR15({ query: 'tea' }, adapters)
  // Without the store there is no answer, even though the ranking is at hand, and the ranking is
  // not asked.
  expect(await search({ searchAdapters })).toMatchObject({ ok: false, status: 'MISSING' })
  expect(calls).toEqual([])
  expect(await search({ backendDeps, searchAdapters })).toMatchObject({ ok: true, data: { items: ['a'] } })
})

test('of what says the same the newest stays, and what ran out is left out', () => {
  // The texts differ only in case and blanks, and the expiries lie on either side of the `now`
  // used below.
  const facts = [
    { id: 'a', text: 'Likes tea', updatedAt: 1, expiresAt: 1000 },
    { id: 'b', text: 'likes  TEA', updatedAt: 2, expiresAt: 1001 },
  ]
  const alike = ['tea', 'coffee'].map((end) => ({ text: `${'x'.repeat(1500)} ${end}` }))
  // These part ways only after 1500 characters. A comparison of shortened texts would throw one of
  // them away.
  expect(FilesCoreR15.consolidateDurableMemoryR15({ facts: alike }).data).toMatchObject({ candidates: alike })
  expect(FilesCoreR15.consolidateDurableMemoryR15({ facts }).data).toMatchObject({
    candidates: [{ id: 'b' }],
    removedExactDuplicates: 1,
  })
  // Running out includes the moment itself: 1000 is over at 1000, and 1001 is not.
  expect(FilesCoreR15.applyPerFactMemoryExpiryR15({ facts, now: 1000 }).data).toMatchObject({
    facts: [{ action: 'exclude-from-recall' }, { action: 'retain' }],
    expiredCount: 1,
  })
})

test('the oldest answers of tools make room, and what stays is whole', () => {
  const messages = [
    { role: 'tool', content: 'x'.repeat(500) },
    { role: 'user', content: 'x'.repeat(400) },
    { role: 'tool', content: 'x'.repeat(300) },
  ]
  const { data } = FilesCoreR15.pruneOldToolMessagesByContextR15({ messages, maxChars: 1000 })
  // 1200 characters are 200 too many. Without the first answer 700 are left, so the second one
  // stays.
  expect(data).toMatchObject({ removedIndexes: [0], remainingChars: 700, messages: messages.slice(1) })
  const long = [{ role: 'user', content: 'x'.repeat(50_000) }]
  // Far longer than the 12,000 of a shortened copy, yet below the default room of 60,000, so it
  // comes back untouched.
  expect(FilesCoreR15.pruneOldToolMessagesByContextR15({ messages: long }).data).toMatchObject({
    messages: long,
    remainingChars: 50_000,
  })
})

test('what a user says of themselves is proposed, never taken', async () => {
  const messages = [
    { role: 'assistant', content: 'My name is Vex.' },
    { id: 'm1', role: 'user', content: 'My name is Kim.' },
  ]
  // The assistant's message makes the same kind of claim and is ignored, since it says nothing
  // about the user.
  expect(await FilesCoreR15.proposeAutoMemoryUpdatesR15({ messages })).toMatchObject({
    status: 'review-required',
    data: { proposals: [{ sourceMessageId: 'm1', proposal: { identity: 'Kim' } }], autoApplied: false },
  })
})

test('each seat sees what its own list names', () => {
  // `a b` is no valid id, and one memory has an empty one. If both were read as empty and
  // compared, the seat would see a memory nobody gave it.
  const seats = [{ seatId: 's', allowedMemoryIds: ['a', 'a b'] }]
  const memories = [{ id: 'a' }, { id: '' }, { id: 'b' }]
  expect(FilesCoreR15.projectMemoryPerSeatR15({ seats, memories }).data?.seats).toEqual([
    { seatId: 's', memories: [{ id: 'a' }] },
  ])
})
