/*
 * Runs the composer operations against scripted adapters and checks both what they return and what
 * the adapters were sent. `scripted` takes answers by adapter name, fixed or worked out from the
 * payload, and records each call with the name first and the payload second. Tables cover the
 * adapter answers, the entity parser and the operations that need no adapter. The single tests
 * guard the order of calls and that long text arrives whole.
 */
import { expect, test } from 'vitest'
import { ComposerCoreR10 } from '#operations/composer/library'
import { entitiesIn } from '#operations/composer/parsers'
import { scripted } from '#operations/kit/double.fixture'
import { expectLittleWork } from '../../tests/support/hostile'

// How an adapter's answer becomes a result. An answer without `data` is itself taken as the data,
// under the status 'ready'; with `data: 5` beside it, its own status counts. No answer at all is
// still a success, with null as data.
test.each([
  [undefined, { status: 'ready', data: null }],
  [
    { ok: true, status: 'odd' },
    { status: 'ready', data: { ok: true, status: 'odd' } },
  ],
  [
    { ok: true, status: 'odd', data: 5 },
    { status: 'odd', data: 5 },
  ],
  [{ ok: false }, { status: 'operation-denied', reason: 'The operation was not accepted.' }],
  [new Error('x'), { status: 'adapter-failed' }],
])('an editor that answers %j', async (answer, expected) => {
  const { adapters, calls } = scripted({ lexicalCommand: answer })
  const input = { level: 2, apiKey: 'k', odd: Number.NaN }
  expect(await ComposerCoreR10.insertComposerHeadingR10(input, adapters)).toMatchObject(expected)
  // NaN has no form in JSON, and null stands in its place in the payload.
  expect(calls[0]![1]).toMatchObject({ operation: 'heading', input: { level: 2, odd: null } })
  // An array is an object too, but not a record of named fields, so it is refused.
  expect((await ComposerCoreR10.insertComposerHeadingR10([], adapters)).status).toBe('invalid-input')
})

test('what a widget wrote is sent after a yes, whole, and nothing else', async () => {
  // The first answer holds no `draftId`, so the send must also work when the draft has no id.
  const { adapters, calls } = scripted({ setComposerDraft: { ok: true, data: {} }, sendComposerMessage: { ok: true } })
  const text = `${'x'.repeat(30_000)} end`
  const send = (more: object) => ComposerCoreR10.prepareProgrammaticComposerDraftAndSendR10({ text, ...more }, adapters)
  // 1 is truthy but is not the user's yes; only `true` is. The empty list of calls below shows
  // that not even the draft was set.
  expect((await send({ confirmedByUser: 1 })).status).toBe('approval-required')
  expect(calls).toEqual([])
  await send({ confirmedByUser: true })
  // Each text is reduced to a comparison, so a failure prints true or false and not 30,000
  // characters. The order counts as well: the draft is set before the message goes.
  expect(calls.map(([name, payload]) => [name, (payload as { text: string }).text === text])).toEqual([
    ['setComposerDraft', true],
    ['sendComposerMessage', true],
  ])
  // Refused in spite of the yes, because length is checked before confirmation.
  const long = { text: 'x'.repeat(1_000_001), confirmedByUser: true }
  expect((await send(long)).reason).toBe('This text is too long.')
})

test('a draft keeps its last paragraph when it is exported', async () => {
  const { adapters, calls } = scripted({ exportComposerDocumentMarkdown: { ok: true } })
  // With 900 entries, a cap like the 50, 100 or 200 used for menus would lose the last one, '899'.
  // `toEqual` below then compares the whole payload, with the file name filled in by default.
  const document = { root: Array.from({ length: 900 }, (_, index) => ({ text: `${index}` })) }
  await ComposerCoreR10.exportComposerDraftMarkdownR10({ document }, adapters)
  expect(calls[0]![1]).toEqual({ document, filename: 'draft.md', noExternalFetch: true })
})

test('what is written into the editor keeps its blanks, and what comes back from it its end', async () => {
  const { adapters, calls } = scripted({
    lexicalCommand: { ok: true, data: {} },
    // This answer is built from the payload, so one round trip shows a cut on the way in as well
    // as on the way out.
    importMarkdownIntoComposer: ({ markdown }: { markdown: string }) => ({
      ok: true,
      data: { children: Array(900).fill({ text: ' run' }), markdown },
    }),
  })
  // The replacement is a single blank. Trimming it would turn "put a blank here" into "delete
  // this".
  await ComposerCoreR10.findReplaceComposerTextR10({ find: '-', replace: ' ' }, adapters)
  expect(calls[0]![1]).toMatchObject({ input: { find: '-', replace: ' ' } })
  const markdown = `${'x'.repeat(30_000)} end`
  const { data } = await ComposerCoreR10.importMarkdownIntoComposerR10({ markdown }, adapters)
  expect(data).toEqual({ children: Array(900).fill({ text: ' run' }), markdown })
  // A document that holds itself has no end for a simple walk and cannot be written as JSON.
  // Measuring it must neither hang nor throw; the operation then ends as MISSING, as no serialiser
  // is scripted.
  const round: Record<string, unknown> = {}
  round.root = round
  expect((await ComposerCoreR10.serialiseComposerDraftJsonR10({ document: round }, adapters)).status).toBe('MISSING')
})

test('the context of a project is mentioned to its end', async () => {
  const notes = 'x'.repeat(30_000)
  const { adapters } = scripted({ getProjectContext: { ok: true, data: { notes } } })
  const mention = await ComposerCoreR10.buildProjectContextMentionR10({ projectId: 'p' }, adapters)
  expect(mention).toMatchObject({ ok: true, data: { projectId: 'p', context: { notes } } })
})

test('services are offered by their names, those with odd ids not', async () => {
  // The id 'b c' has a blank in it and is dropped. The first service has no `label`, so its name
  // is used.
  const services = [{ id: 'a', name: 'Mail' }, { id: 'b c' }]
  const { adapters, calls } = scripted({ listVaultServices: { ok: true, data: { services } } })
  const { data } = await ComposerCoreR10.buildVaultServiceMentionPickerR10({ query: 'm' }, adapters)
  expect(data).toMatchObject({ options: [{ id: 'a', label: 'Mail' }] })
  expect(calls[0]![1]).toEqual({ query: 'm', limit: 50, credentialsIncluded: false })
})

test.each([
  [
    'write anna@b.example or www.b.example/@x, +49 (30) 123-456.',
    ['email anna@b.example', 'url www.b.example/@x,', 'phone +49 (30) 123-456'],
  ],
  ['on 2026-12-24 at 1234567', ['phone 2026-12-24']],
  ['12345678@b.example https://a', ['email 12345678@b.example']],
  ['a@b, @c.example', []],
  ['www.anna@b.example 12345678@5', ['email www.anna@b.example', 'phone 12345678']],
])('%s holds %j', (text, expected) => {
  const found = entitiesIn(text)
  expect(found.map(({ type, value }) => `${type} ${value}`)).toEqual(expected)
  // `start` is the first character and `end` is one past the last, so a slice must give back
  // exactly the value.
  for (const { start, end, value } of found) expect(text.slice(start, end)).toBe(value)
})

// Each piece begins something like an address, a link or a number again and again. A parser that
// reads on to the end from every beginning would need time growing with the square of the length.
test.each(['a@', '1 (', '@a.', 'www.', '+1', 'a.'])('24,000 characters of "%s" are read at once', (piece) => {
  expectLittleWork(() => {
    // The lengths 2, 3 and 4 all divide 24,000. `repeat` drops a fraction, so a piece of 7
    // characters would give a slightly shorter text.
    entitiesIn(piece.repeat(24_000 / piece.length))
  })
})

// Mostly edges. 500 characters at a hard limit of 500 may still be sent, and 90,000 + 38,000
// tokens just fill a window of 128,000, while one more asks for confirmation. 150,000 tokens in
// that window would be a ratio of about 1.17, which is held at 1 with `overContext` set.
test.each([
  [
    'countComposerWordsCharactersR10',
    { text: ' two\n   words ' },
    'counted',
    { words: 2, charactersWithoutWhitespace: 8 },
  ],
  ['countComposerWordsCharactersR10', { text: '😀' }, 'counted', { words: 1, characters: 1 }],
  [
    'evaluateComposerLengthLimitsR10',
    { characters: 500, softLimit: 400, hardLimit: 500 },
    'soft-limit-exceeded',
    { allowSend: true },
  ],
  ['evaluateComposerLengthLimitsR10', { characters: 1, softLimit: 600, hardLimit: 500 }, 'invalid-input', null],
  ['buildComposerPasteDiagnosticsR10', { text: 'x'.repeat(30_000) }, 'paste-bounded', { textCharacters: 24_000 }],
  ['surfaceParserConfidenceAmbiguityR10', { confidence: 0.75 }, 'confident', { ambiguous: false }],
  ['surfaceParserConfidenceAmbiguityR10', { confidence: 0.7499 }, 'clarification-required', {}],
  ['annotateParsedTimeGrainR10', { parsed: { grain: 'Week' } }, 'grain-annotated', { grain: 'week' }],
  [
    'filterParsedDimensionsR10',
    { dims: ['date'], dimensions: [{ type: 'date' }, { dimension: 'Date' }] },
    'dimensions-filtered',
    { dimensions: [{ type: 'date' }] },
  ],
  ['resolveCommandAliasesR10', { alias: 'GP', aliases: { gp: 'git-push' } }, 'alias-resolved', { command: 'git-push' }],
  ['resolveCommandAliasesR10', { alias: 'constructor', aliases: {} }, 'alias-not-found', null],
  [
    'resolveCommandSubcommandsR10',
    { command: 'git', subcommand: 'Push', subcommands: [{ name: 'push', action: 1 }] },
    'subcommand-resolved',
    { action: 1, execute: false },
  ],
  [
    'checkContextBeforeSendR10',
    { currentTokens: 90_000, addedTokens: 38_000, contextWindow: 128_000 },
    'within-context',
    {},
  ],
  [
    'checkContextBeforeSendR10',
    { currentTokens: 90_000, addedTokens: 38_001, contextWindow: 128_000 },
    'confirmation-required',
    { allowAutomaticSend: false },
  ],
  [
    'estimateConversationContextUsageR10',
    { conversationTokens: 150_000, contextWindow: 128_000 },
    'context-usage-ready',
    { ratio: 1, overContext: true },
  ],
] as const)('%s(%j): %s', (name, input, status, data) => {
  // Called without adapters and without await: these operations must give their result directly,
  // not a promise.
  const answer = ComposerCoreR10[name](input)
  expect(answer.status).toBe(status)
  // A null in the table means that only the status is checked.
  if (data) expect(answer.data).toMatchObject(data)
})

test('half a command is never prepared, and an unknown model has no encoding', async () => {
  const { adapters, calls } = scripted({ prepareCliModeCommand: { ok: true } })
  expect((await ComposerCoreR10.prepareCliModeCommandR10({ command: 'x'.repeat(4001) }, adapters)).ok).toBe(false)
  await ComposerCoreR10.prepareCliModeCommandR10({ command: ' ls -la ' }, adapters)
  // One entry only, so the command of 4001 characters never reached the adapter. The other arrives
  // without its outer blanks.
  expect(calls).toEqual([
    [
      'prepareCliModeCommand',
      { command: 'ls -la', mode: 'plan-only', execute: false, requireApprovalBeforeExecution: true },
      null,
    ],
  ])
  expect((await ComposerCoreR10.resolvePerLegTokenEncodingR10({ modelId: 'x', catalog: [] })).status).toBe(
    'model-not-found',
  )
})
