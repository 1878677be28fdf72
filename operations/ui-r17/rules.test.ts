/*
 * Checks the UI library through its one object, UiCoreR17, and through four helpers of its frame.
 * Tables of given and wanted values cover the functions that need nothing around them. Where a
 * function asks the app, scripted adapters answer by name, and calls holds the names and arguments
 * in the order they came. An adapter may answer at once or with a promise, and the library's
 * answer follows suit, so some tests wait and others read it directly. Failures are expected as
 * answers with a status or message, not as exceptions.
 */
import { expect, test, vi } from 'vitest'
import { state } from '#core/state'
import { scripted } from '#operations/kit/double.fixture'
import { clean, isLocale, plain, publicAddress } from '#operations/ui-r17/frame'
import { UiCoreR17 } from '#operations/ui-r17/library'
import { expectLittleWork } from '../../tests/support/hostile'

/**
 * The 1 lies so deep that clean puts null in its place, which keeps a copy of deeply nested data
 * finite.
 */
const tenth = { a: { a: { a: { a: { a: { a: { a: { a: { a: 1 } } } } } } } } }

// In the first row the null character goes before the text is cut: six characters become five, and
// the first four of those are kept, blanks included. Cutting first would have lost the line break.
// In the second row names decide what is left out of a copy: apiKey and trackingCookie go, while a
// value that looks like a credential stays under the harmless name a. The last language tag is
// refused with its 47 characters.
test.each<[what: string, got: () => unknown, wanted: unknown]>([
  ['long text keeps its blanks', () => plain(' a\0\t\n ', 4), ' a\t\n'],
  [
    'a copy has no secrets',
    () => clean({ apiKey: 1, trackingCookie: 2, a: 'Bearer abcd1234efgh5678' }),
    { a: 'Bearer abcd1234efgh5678' },
  ],
  ['a copy ends somewhere', () => JSON.stringify(clean(tenth)).endsWith('{"a":null}}}}}}}}}'), true],
  ['languages', () => ['en', 'pt-BR', 'zh-Hant-TW'].map(isLocale), [true, true, true]],
  ['none', () => ['EN', 'english', ' en', 'en_GB', `en${'-abcd'.repeat(9)}`].map(isLocale), Array(5).fill(false)],
])('%s', (_, got, wanted) => {
  expect(got()).toEqual(wanted)
})

// A refused address comes back as an empty text, an accepted one without its fragment. Names in
// the query are looked at, not the path: token=1 passes as a path, but id_token refuses the
// address, and so does monkey, which merely ends in key. Plain http, a relative address and a user
// name before the host are refused too.
test.each([
  ['https://a.example/b?c=1#d', 'https://a.example/b?c=1'],
  ['https://a.example/token=1', 'https://a.example/token=1'],
  ['http://a.example/', ''],
  ['/b', ''],
  ['https://ann@a.example/', ''],
  ['https://a.example/?monkey=1', ''],
  ['https://a.example/?a=1&id_token=1', ''],
])('the address %s', (given, wanted) => expect(publicAddress(given)).toBe(wanted))

/**
 * The tokens are an empty record, which is valid, so the query alone decides the status.
 */
const request = (query: string) => ({ variants: [{ query, tokens: {} }] })

// Blanks inside the brackets are allowed, but the words must be in lower case, the unit must be
// px, rem or em, and a number needs a digit before its point.
test.each([
  ['(min-width: 600px)', 'PREVIEW'],
  ['( max-height :40.5em )', 'PREVIEW'],
  ['(MIN-WIDTH: 600px)', 'DENIED'],
  ['screen and (min-width: 600px)', 'DENIED'],
  ['(min-width: 5%)', 'DENIED'],
  ['(min-width: .5rem)', 'DENIED'],
])('the media query %s', (query, status) => {
  expect(UiCoreR17.buildMediaQueryTokenVariantsR17({}, request(query)).status).toBe(status)
})

test.each([
  ['a{color:#fff;}', 'color', 1],
  ['a {\n\n  Margin: 8px 4px;\n}', 'margin', 3],
  ['a{border-top-color :\nRED;}', 'border-top-color', 1],
  ['a{inset-inline: -1.5rem;}', 'inset-inline', 1],
  ['a{color:var(--vexora-accent)}', '', 0],
  ['a{color:var(--vexora-accent, red);margin:0;gap:5%}', '', 0],
  ['a{padding:calc(1px + var(--vexora-space-1));width:4px;--x:#fff;margin:4px}', '', 0],
])('%j holds what should be a token', (css, property, line) => {
  const { findings } = UiCoreR17.lintStylesAgainstDesignTokensR17(css) as {
    findings: { property: string; line: number }[]
  }
  expect(findings.map((one) => [one.property, one.line])).toEqual(property ? [[property, line]] : [])
})

// Each text has 300,000 characters and is built to be costly for a search that starts again at
// each letter: one endless word, endless colons, endless semicolons, and openings of var that
// never close. The ending added below gives the scan a last colon and semicolon to work on.
test.each(['a'.repeat(300_000), 'a:'.repeat(150_000), 'a;'.repeat(150_000), 'var(--vexora-a,'.repeat(20_000)])(
  'long styles are read in no time: %.8s',
  (css) => {
    expectLittleWork(() => {
      UiCoreR17.lintStylesAgainstDesignTokensR17(`${css}:1;`)
    })
  },
)

test('the first paint has all tokens, and pictures stay whole', () => {
  // The semicolon inside this picture would end the declaration if it were taken for CSS, and
  // dropping it would break the picture.
  const image = 'url(data:image/png;base64,AA)'
  const { css, tokenCount } = UiCoreR17.buildCriticalCssFromTokensR17({}, { '--vexora-a': image }) as {
    css: string
    tokenCount: number
  }
  // Names are sorted, so the added --vexora-a comes before --vexora-accent, whatever order the
  // library holds them in.
  expect(css.startsWith(`:root{--vexora-a:${image};--vexora-accent:#0077cc;`)).toBe(true)
  expect([tokenCount, css.endsWith(':32px}')]).toEqual([35, true])
  const values = { accent: 1, '--vexora-b': 'javascript:a', '--vexora-space-1': '{', '--vexora-space-2': ' 9px ' }
  // One of four values is accepted: ' 9px ' counts as 9px once trimmed. The name accent is no
  // token name, and the other two have good names but values that the library doesn't take over.
  expect(UiCoreR17.validateStyleValuesAtGateR17({}, { values })).toMatchObject({
    ...{ ok: false, accepted: 1 },
    rejected: ['accent', '--vexora-b', '--vexora-space-1'],
  })
})

test('another design library takes the place of the usual one', () => {
  const { adapters, calls } = scripted({ resolveThemeTokenOverridesR16: { ok: true, tokens: { '--vexora-a': '1' } } })
  const overrides = { '--vexora-a': '1' }
  // The library travels among the adapters under uiCoreR16, which is how a test or an app can put
  // its own in place.
  const tokens = (uiCoreR16: unknown) => UiCoreR17.buildInteractiveVariantTokensR17({ uiCoreR16 }, { overrides })
  expect(tokens(adapters)).toMatchObject({ tokens: overrides })
  expect(calls).toEqual([['resolveThemeTokenOverridesR16', {}, overrides]])
  // A library that is given but lacks the function is not filled up from the usual one: the answer
  // names the missing part instead.
  expect(tokens({})).toEqual({
    ...{ ok: false, status: 'MISSING', component: 'resolveThemeTokenOverridesR16' },
    message: 'The shared design components are not available yet.',
  })
})

test('fonts come from safe places only', async () => {
  // Just the first entry passes, with its fragment dropped and its format in lower case. The
  // others each fail on one point: plain http, the ttf format, and a token name outside
  // --vexora-font-.
  const fonts = [
    { token: '--vexora-font-text', src: 'https://a.example/a.woff2#b', format: 'WOFF2' },
    { token: '--vexora-font-text', src: 'http://a.example/a.woff2', format: 'woff2' },
    { token: '--vexora-font-text', src: 'https://a.example/a.ttf', format: 'ttf' },
    { token: '--vexora-text', src: 'https://a.example/a.woff', format: 'woff' },
  ]
  const plan = (told: unknown) =>
    UiCoreR17.buildFontLoadingPlanR17(scripted({ readFontTokenDefinitions: told }).adapters)
  expect(await plan(async () => ({ fonts }))).toMatchObject({ preload: ['https://a.example/a.woff2'] })
  // This adapter answers at once, so the plan is no promise and is read without waiting. With the
  // first font gone nothing usable is left, which is a refusal and not an empty plan.
  expect(plan({ fonts: fonts.slice(1) })).toMatchObject({ message: 'No safe font token entries were supplied.' })
  expect(plan(new Error('no'))).toMatchObject({ message: 'Font tokens are not available in the design settings.' })
})

test('what was not asked for the longest is forgotten', () => {
  const asked: string[] = []
  // The function returns undefined, so this also shows that a remembered undefined counts as known
  // and isn't worked out again.
  const read = UiCoreR17.memoizeStringOnlyR17((key: string) => void asked.push(key), { maxEntries: 2 }) as {
    (key: string): unknown
    size(): number
  }
  // With room for two, c pushes out b, because a was asked for again in between. The second b then
  // pushes out c and has to be worked out anew, so the function runs for a, b, c and b.
  for (const key of ['a', 'b', 'a', 'c', 'a', 'b']) read(key)
  expect([asked.join(''), read.size()]).toEqual(['abcb', 2])
})

// Order of names doesn't matter, but values are compared by identity, so two fresh empty objects
// differ. Arrays are no settings. In the last row both sides have one name and reading a gives
// undefined on both, so only the check for an own name tells them apart.
test.each([
  [{ a: 1, b: 2 }, { b: 2, a: 1 }, true],
  [{ a: {} }, { a: {} }, false],
  [[], [], false],
  [{ a: undefined }, { b: 1 }, false],
])('%j and %j', (one, other, isSame) => expect(UiCoreR17.shallowEqualSettingsR17(one, other)).toBe(isSame))

// Names may come as a list or as the keys of a record, and blanks around them are trimmed. A
// lower-case name, a leading underscore or a repeated name refuses the whole list.
test.each([
  [['SAVE_ITEM', ' OPEN_2 '], { SAVE_ITEM: 'SAVE_ITEM', OPEN_2: 'OPEN_2' }],
  [{ SAVE: 1 }, { SAVE: 'SAVE' }],
  [['save'], { message: 'An action name is not valid.' }],
  [['_SAVE'], { status: 'INVALID' }],
  [['SAVE', 'SAVE'], { status: 'INVALID' }],
  [[], { message: 'Add action names first.' }],
])('the actions %j', (names, wanted) => {
  expect(UiCoreR17.createMirroredActionConstantsR17(names)).toMatchObject(wanted)
})

/**
 * Only a published of exactly false hides an article: c is left out below, while d with the text
 * 'no' is shown.
 */
const articles = [
  { id: 'b', title: 'Voice', body: 'Backup your recordings', category: 'Talking' },
  { id: 'a', title: 'Backup', keywords: ['copy'] },
  { id: 'c', title: 'Backup', published: false },
  { id: 'd', title: 'A backup', published: 'no' },
]

test('help is found by its words', () => {
  const { results } = UiCoreR17.searchInAppHelpR17(articles, ' BACKUP ')
  // A hit in the title brings 5 and one in the body 1. On a tie d comes before a, although it
  // stands later in the list.
  expect(results.map(({ id, score }) => [id, score])).toEqual([
    ['d', 5],
    ['a', 5],
    ['b', 1],
  ])
  // A blank search is no failed search: it is READY with nothing in it, while NO_RESULTS is kept
  // for words that were looked for.
  expect(UiCoreR17.searchInAppHelpR17(articles, '   ')).toEqual({ ok: true, status: 'READY', results: [] })
  expect(UiCoreR17.searchInAppHelpR17(articles, 'Zoo')).toMatchObject({ status: 'NO_RESULTS', query: 'zoo' })
  // Articles without a category are gathered under Help, and active marks the one that is open.
  expect(UiCoreR17.buildHelpSidebarNavigationR17(articles, 'b').groups).toMatchObject([
    { title: 'Help', articles: [{ id: 'a', active: false }, { id: 'd' }] },
    { title: 'Talking', articles: [{ id: 'b', title: 'Voice', active: true }] },
  ])
  // Levels are held between 2 and 6, so 9 becomes 6 and 0 becomes 2. The third heading is dropped,
  // since the wanted list has just two places.
  const headings = [{ id: 'a', text: 'A', level: 9 }, { id: 'b', text: 'B', level: 0 }, { id: '-' }]
  expect(UiCoreR17.buildHelpArticleTableOfContentsR17(headings)).toMatchObject({
    headings: [{ level: 6 }, { level: 2 }],
  })
})

// Versions are compared by number, not as text, or 10.0 would come before 9.0. A missing part
// counts as zero, so 9 is enough for 9.0. An unknown version on either side doesn't hide the news,
// and neither does a start that is no date.
test.each([
  ['9.0', '10.0', true],
  ['9.0', '9', true],
  ['10.0', '9.1', false],
  ['v9.0', '10.0', true],
  ['9.0', '', true],
  ['', '1.0', true],
])('news for %s and later, told to %s', (minVersion, version, isShown) => {
  const { announcements } = UiCoreR17.buildAnnouncementsAndWhatsNewViewR17([{ minVersion, startsAt: 'soon' }], version)
  expect(announcements).toHaveLength(isShown ? 1 : 0)
})

test('news for a day is told until that day is over, where the user is', () => {
  // At this moment it is 23:00 on 10 March in New York, though UTC is already at the 11th. Only
  // Date is faked, so real timers go on.
  vi.useFakeTimers({ now: Date.parse('2026-03-11T03:00Z'), toFake: ['Date'] })
  state.longTerm.tz = 'America/New_York'
  const days = ['2026-03-09', '2026-03-10', '2026-03-11']
  const told = (name: string) =>
    UiCoreR17.buildAnnouncementsAndWhatsNewViewR17(days.map((id) => ({ id, [name]: id }))).announcements
  // What ends on the 10th is still told and what ended on the 9th is gone; what starts on the 11th
  // isn't told yet. Reckoned in UTC, both lists would be one day off.
  expect([told('endsAt'), told('startsAt')].map((news) => news.map(({ id }) => id))).toEqual([
    days.slice(1),
    days.slice(0, 2),
  ])
  vi.useRealTimers()
})

test('the newest release comes first', () => {
  // The first entry has neither version nor title and is dropped. The two of the same day are
  // ordered by version as numbers, so 10 comes before 9, and the later date wins over both.
  const releases = [{ notes: ['x'] }, { version: '9', date: '2026-05-01' }, { version: '10', date: '2026-05-01' }]
  const later = { title: 'Later', date: '2026-11-20' }
  const { releases: shown } = UiCoreR17.buildHelpChangelogViewR17([...releases, later])
  expect(shown.map(({ version, title }) => version || title)).toEqual(['Later', '10', '9'])
})

test('an article can be printed, and does nothing', () => {
  // A single line break becomes a br, a run of blank lines parts two paragraphs, and signs of HTML
  // are escaped in the title as well as in the body.
  const article = { title: 'A & B', body: 'one <b>\ntwo\n\n\nthree' }
  expect(UiCoreR17.renderPrintableHelpArticleR17(article)).toMatchObject({
    html: '<!doctype html><html lang="en"><meta charset="utf-8"><meta name="viewport" content="width=device-width,initial-scale=1"><title>A &amp; B</title><main><h1>A &amp; B</h1><p>one &lt;b&gt;<br>two</p><p>three</p></main></html>',
  })
})

test('a guide of somebody else has to be approved', async () => {
  const open = (answer: unknown, url = 'https://a.example/') =>
    UiCoreR17.resolveHelpGuideLiveEmbedR17(scripted({ isApprovedHelpEmbed: answer }).adapters, { url })
  expect(await open(async () => ({ ok: true, approved: true }))).toMatchObject({
    sandbox: ['allow-scripts'],
    allow: [],
  })
  // An answer of ok alone is no approval; approved has to be there too. Approval in turn doesn't
  // help an address that isn't allowed, as the next check shows.
  expect(open({ ok: true })).toMatchObject({ message: 'This guide embed has not been approved.' })
  expect(open({ ok: true, approved: true }, 'javascript:alert(1)')).toMatchObject({ status: 'DENIED' })
  expect(UiCoreR17.resolveHelpGuideLiveEmbedR17({}, { url: 'https://a.example/' })).toMatchObject({
    ...{ status: 'MISSING', adapter: 'isApprovedHelpEmbed' },
  })
})

test('there is one language, wherever it is switched', async () => {
  const { adapters, calls } = scripted({
    readUiLocaleFromConfig: 'fr-FR',
    writeUiLocaleThroughConfigSave: { ok: true },
  })
  // Both functions get the same adapters: help reads the language that the application's switch
  // writes.
  expect(UiCoreR17.manageHelpLocaleSwitcherR17(adapters)).toEqual({ ok: true, locale: 'fr-FR' })
  expect(UiCoreR17.manageApplicationLanguageSwitchR17(adapters, { locale: 'en-GB' })).toMatchObject({ status: 'SAVED' })
  expect(UiCoreR17.manageApplicationLanguageSwitchR17(adapters, { locale: 'French' })).toMatchObject({
    status: 'INVALID',
  })
  // The invalid language was refused before anything was written, so there is a single write.
  expect(calls.map(([name]) => name)).toEqual(['readUiLocaleFromConfig', 'writeUiLocaleThroughConfigSave'])
  // A promise that fails is turned into an answer with the status ERROR, so callers needn't catch
  // it.
  const later = scripted({ readUiLocaleFromConfig: () => Promise.reject(new Error('gone')) }).adapters
  expect(await UiCoreR17.manageHelpLocaleSwitcherR17(later)).toMatchObject({ status: 'ERROR' })
})

// Looked-up names must be the record's own, which is why constructor finds nothing. A date without
// a time keeps its day: taken as midnight UTC, 10 March would be shown as the 9th in New York. An
// empty translation counts as none, and the entry's own source goes before the text given by the
// caller. An unknown gender falls back to other, but a known one whose form is no text is MISSING.
// A format that Intl would reject is an answer, too, and no exception.
test.each<[got: () => unknown, wanted: unknown]>([
  [() => [undefined, 'abc'].map(UiCoreR17.hashStringIdentityR17), ['811c9dc5', '1a47e90b']],
  [() => UiCoreR17.selectCldrPluralCategoryR17(2, 'en', { type: 'ordinal' }), { category: 'two' }],
  [() => UiCoreR17.selectCldrPluralCategoryR17('1', 'en'), { category: 'one' }],
  [() => UiCoreR17.selectCldrPluralCategoryR17(1, 'EN'), { status: 'INVALID' }],
  [
    () => UiCoreR17.resolveGenderPronounFormR17({ female: 'her', other: 'their' }, 'x'),
    { text: 'their', usedFallback: true },
  ],
  [() => UiCoreR17.resolveGenderPronounFormR17({ female: 7, other: 'their' }, 'female'), { status: 'MISSING' }],
  [() => UiCoreR17.translateEnumValueR17({ size: { 2: 'groß' } }, 'size', 2), { text: 'groß' }],
  [() => UiCoreR17.translateEnumValueR17({ size: {} }, 'size', 'constructor'), { status: 'MISSING' }],
  [() => UiCoreR17.formatDateAndNumberForLocaleR17('1234.5', 'de-DE', { kind: 'number' }), { value: '1.234,5' }],
  [
    () => UiCoreR17.formatDateAndNumberForLocaleR17('abc', 'de', { kind: 'number' }),
    { message: 'Add a valid number.' },
  ],
  [() => UiCoreR17.formatDateAndNumberForLocaleR17('abc', 'de'), { message: 'Add a valid date.' }],
  [
    () =>
      UiCoreR17.formatDateAndNumberForLocaleR17('2026-03-10', 'en', {
        format: { dateStyle: 'long', timeZone: 'America/New_York' },
      }),
    { value: 'March 10, 2026' },
  ],
  [() => UiCoreR17.formatDateAndNumberForLocaleR17(0, 'de', { format: { dateStyle: 'x' } }), { status: 'MISSING' }],
  [
    () =>
      UiCoreR17.translateWithSourceFallbackR17({ a: { source: 'Own', translations: { de: '' } } }, 'a', 'de', 'Given'),
    { status: 'SOURCE_FALLBACK', text: 'Own' },
  ],
  [() => UiCoreR17.translateWithSourceFallbackR17({}, 'constructor', 'de', 'Given'), { text: 'Given' }],
])('%s', (got, wanted) => {
  const answer = got()
  // Lists are compared whole, records just by the fields that are named.
  if (Array.isArray(wanted)) expect(answer).toEqual(wanted)
  else expect(answer).toMatchObject(wanted as object)
})

test('strings leave for translation after a clear yes', () => {
  const { adapters, calls } = scripted({ submitTranslationCollectionBatch: 'sent' })
  // Only the first entry can be sent: the second has no key, and the source of the third is no
  // text.
  const entries = [{ key: 'a', source: 'Save' }, { key: '' }, { key: 'b', source: 7 }]
  const send = (more: object) => UiCoreR17.buildTranslationCollectionBatchR17(adapters, entries, more)
  const kept = [{ key: 'a', source: 'Save', description: '', hash: UiCoreR17.hashStringIdentityR17('Save') }]
  expect(send({})).toEqual({ ok: true, status: 'PREVIEW', entries: kept, requiresConfirmation: true })
  expect(send({ submit: true })).toMatchObject({ status: 'DENIED' })
  // Neither the preview nor the unconfirmed request has reached the adapter.
  expect(calls).toEqual([])
  expect(send({ submit: true, confirmed: true, targetLocales: ['en-GB', 'xx_YY', 'fr'] })).toBe('sent')
  // The malformed language is left out and the others still go, without refusing the batch.
  expect(calls).toEqual([['submitTranslationCollectionBatch', kept, { targetLocales: ['en-GB', 'fr'] }]])
  const twice = [
    { key: 'a', source: '1', description: 'x' },
    { key: 'a', source: '2', description: 'x' },
  ]
  // A key given twice is kept once, with its later source. An empty source, by contrast, refuses
  // the whole catalog.
  expect(UiCoreR17.buildDescribedStringCatalogR17(twice)).toMatchObject({ count: 1, catalog: { a: { source: '2' } } })
  expect(UiCoreR17.buildDescribedStringCatalogR17([...twice, { key: 'b', source: '' }])).toMatchObject({ ok: false })
})

test('the account is shown in the language that is set', async () => {
  const session = { verified: true, profilePictureUrl: 'https://a.example/a.png', displayName: 'Ann' }
  const { adapters, calls } = scripted({ readVerifiedSignInSession: async () => session })
  interface Surface {
    profile: { element: HTMLImageElement }
    disconnect(isConfirmed: unknown): unknown
  }
  const show = (more: object) => UiCoreR17.buildLocalizedExistingSignInSurfaceR17(adapters, more) as Promise<Surface>
  const surface = await show({ locale: 'he-IL', disconnectLabel: 'נתק' })
  expect(surface).toMatchObject({ direction: 'rtl', labels: { disconnect: 'נתק', disconnected: 'Disconnected' } })
  // The text 'yes' is not taken as a confirmation, and the count of calls below shows that no
  // adapter was asked after the session was read.
  expect(surface.disconnect('yes')).toMatchObject({ status: 'DENIED' })
  expect([surface.profile.element.alt, calls.length]).toEqual(['Ann', 1])
  // Arabic would run from right to left, but a direction that is given wins.
  expect(await show({ locale: 'ar', direction: 'ltr' })).toMatchObject({ direction: 'ltr' })
})

test('the app’s badge', () => {
  const { adapters, calls } = scripted({ setApplicationBadge: { ok: true }, clearApplicationBadge: { ok: true } })
  // The count is cut down to 999, while a negative number or a text clears the badge.
  for (const count of [1500.7, -3, '5']) UiCoreR17.updateApplicationBadgeR17(adapters, { count })
  expect(calls).toEqual([['setApplicationBadge', 999], ['clearApplicationBadge'], ['clearApplicationBadge']])
  expect(UiCoreR17.updateApplicationBadgeR17({})).toMatchObject({ message: 'The app badge could not be updated.' })
})

test('one status line follows another', () => {
  type Line = { index: number; text: string }
  const lines = UiCoreR17.createRotatingStatusTextSwitcherR17(['a', ' ', 'b', 'c'], { index: 7 }) as {
    element: HTMLElement
    current(): Line
    set(index: number): Line
    next(): Line
  }
  // The blank line is dropped, which leaves three. The index at the start is held to the last
  // place, so 7 gives 2; set goes round instead, so 4 gives 1 and -1 gives 2, and next leads from
  // there to 0.
  expect([lines.current(), lines.set(4), lines.set(-1), lines.next()].map(({ index }) => index)).toEqual([2, 1, 2, 0])
  expect([lines.set(1.7).text, lines.element.textContent]).toEqual(['b', 'b'])
})

test('notices stay until they are dismissed', () => {
  // The wish for 50 is held to 20, so of 25 notices the newest 20 are visible, beginning with the
  // sixth, while the queue keeps them all.
  const service = UiCoreR17.createDisplayToastServiceR17({ maxVisible: 50 })
  const told: number[] = []
  // A listener that throws must keep neither the notice from being queued nor the next listener
  // from hearing of it.
  service.subscribe(() => {
    throw new Error('no')
  })
  service.subscribe((notices: unknown[]) => told.push(notices.length))
  for (let place = 1; place <= 25; place += 1) service.push(`${place}`, 'danger', { password: 1, a: 2 })
  expect([service.snapshot().length, service.visible().length, service.visible()[0]!.message]).toEqual([25, 20, '6'])
  expect(service.snapshot()[0]).toMatchObject({ id: 'display-toast-r17-1', kind: 'info', metadata: { a: 2 } })
  expect(service.snapshot()[0]!.metadata).not.toHaveProperty('password')
  expect(service.dismiss('x')).toEqual({ ok: true, status: 'NOT_FOUND', queueLength: 25 })
  expect(told.length).toBe(26)
})

// Damping may be zero but has to be given, and the mass must be more than zero.
test.each([
  [{ mass: 1, stiffness: 2, damping: 0 }, 'PREVIEW'],
  [{ mass: 0, stiffness: 2, damping: 0 }, 'NEEDS-BUILDER-CHECK'],
  [{ mass: 1, stiffness: 2 }, 'NEEDS-BUILDER-CHECK'],
])('the spring %j', (spring, status) => {
  expect(UiCoreR17.buildSpringMotionProfileR17({}, { spring }).status).toBe(status)
})

// The blur is held between 0 and 40 pixels, and is 16 where none is given.
test.each([
  [100, 'blur(40px)'],
  [undefined, 'blur(16px)'],
  [-5, 'blur(0px)'],
])('glass with a blur of %s', (blurPx, backdropFilter) => {
  expect(UiCoreR17.buildGlassMaterialStyleR17({}, { blurPx })).toMatchObject({ style: { backdropFilter } })
})

test('items stay items after the keys have led past them', () => {
  const panel = document.createElement('div')
  panel.innerHTML =
    '<p tabindex="0">a</p><p tabindex="0" aria-hidden="true">x</p><button disabled></button><p tabindex="0">b</p><p tabindex="-1">no item</p><p tabindex="0">c</p>'
  // An element can take the focus only while it is in the document.
  document.body.append(panel)
  const { keyHint, tree, dispose } = UiCoreR17.attachDirectionalFocusNavigationR17(panel, { showKeyHint: false }) as {
    keyHint: unknown
    tree: unknown
    dispose(): void
  }
  const press = (key: string) => {
    panel.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
    return document.activeElement!.textContent
  }
  const keys = ['ArrowUp', 'ArrowDown', 'ArrowRight', 'ArrowDown', 'ArrowLeft']
  // With no item in focus, up leads to the last one, c; down then goes round to a, and the other
  // keys to b, c and b. One item at a time keeps tabindex 0, so the others must be remembered as
  // items although theirs has changed.
  expect([keys.map(press).join(''), panel.querySelectorAll('[tabindex="0"]:not([aria-hidden])').length]).toEqual([
    'cabcb',
    1,
  ])
  dispose()
  expect([press('ArrowDown'), keyHint, tree]).toEqual(['b', null, null])
})

test('whoever asked hears when less motion is wanted', () => {
  // A bare event target with a matches field is enough to stand in for a media query, and the test
  // can change it by hand.
  const query = Object.assign(new EventTarget(), { matches: false })
  vi.stubGlobal('matchMedia', () => query)
  const told: boolean[] = []
  const motion = UiCoreR17.usePrefersReducedMotionR17((isReduced: boolean) => told.push(isReduced)) as {
    accessibilityNode: HTMLElement
    getSnapshot(): boolean
    dispose(): void
  }
  query.matches = true
  query.dispatchEvent(new Event('change'))
  motion.dispose()
  // This second event comes after dispose and must not be heard, so told holds one entry.
  query.dispatchEvent(new Event('change'))
  vi.unstubAllGlobals()
  expect([told, motion.getSnapshot(), motion.accessibilityNode.textContent]).toEqual([
    [true],
    true,
    'Reduced motion is off',
  ])
  expect(UiCoreR17.usePrefersReducedMotionR17()).toMatchObject({ status: 'MISSING' })
})
