import { expect, test } from 'vitest'
import { scripted } from '#operations/kit/double.fixture'
import { clean, colour, safeId, secureAddress, text } from '#operations/ui-r16/frame'
import { UiCoreR16 } from '#operations/ui-r16/library'
import { expectLittleWork } from '../../tests/support/hostile'

const token = 'Bearer abcd1234efgh5678'

test.each<[what: string, got: () => unknown, wanted: unknown]>([
  [
    'text is trimmed, then cut',
    () => [text('  ab cd  ', 3), text(null), text('a'.repeat(600)).length],
    ['ab ', '', 500],
  ],
  ['an id is judged by what is kept of it', () => safeId(`${'a'.repeat(128)} b`), 'a'.repeat(128)],
  ['no id', () => ['', '-a', 'a b', 'é'].map((id) => safeId(id)), ['', '', '', '']],
  [
    'a copy has no secrets',
    () => clean({ apiKey: 1, Cookies: 2, name: `a ${token}` }),
    { name: 'a Bearer [redacted]' },
  ],
  ['a long list is cut', () => clean(Array(600).fill(0)).length, 500],
  ['what is no data is nothing', () => clean({ press: () => 1 }), { press: null }],
])('%s', (_, got, wanted) => {
  expect(got()).toEqual(wanted)
})

const colours = ['#abc', '#abcde', '#ABCDEF12', 'rgb(0, 0, 0)', 'hsl(120 50% 50% / .5)', 'RED', ' #fff ']
test.each(colours)('%j is a colour', (value) => expect(colour(value)).toBe(value.trim()))
test.each(['', '#ab', '#123456789', 'rgb (0,0,0)', 'hsl(120deg,50%,50%)', 'navy', 'var(--x)', 'red;', 'url(a)'])(
  '%j is none',
  (value) => expect(colour(value)).toBe(''),
)

test.each([
  ['https://a.example/b?c=1#d', 'https://a.example/b?c=1'],
  ['http://a.example/', ''],
  ['data:text/html,a', ''],
  ['https://ann:pass@a.example/', ''],
  ['https://a.example/?Sig=1', ''],
  ['https://a.example/?client_secret=1', ''],
  [`https://a.example/${'a'.repeat(2100)}`, ''],
])('the address %s', (given, wanted) => expect(secureAddress(given)).toBe(wanted))

const cannot = 'This theme contains CSS that cannot be imported.'
const selector = 'Theme CSS must use a Vexora theme selector.'
const namespace = 'Theme CSS properties must use the --vexora- namespace.'
const incomplete = 'The theme CSS is not a complete set of rules.'
const gif = 'url( "data:image/gif;base64,R0lGOD==" )'

test.each([
  [':root{--vexora-accent:#123}', ':root{--vexora-accent:#123}'],
  [':root{--vexora-a:1} /* so */\n.vexora-theme-dark { --VEXORA-b: 2 !important; }'],
  [`[data-vexora-theme]{--vexora-image:${gif};--vexora-b:"}"}`, namespace],
  [`:root[data-vexora-theme]{--vexora-image:${gif};--vexora-b:'\\75'}`],
  [':root{--vexora-accent:#123}/* javascript: */', cannot],
  [':root{--vexora-a:java/**/script:x}', cannot],
  [':root{--vexora-a:image-set("https://a.example" 1x)}', cannot],
  [':root{--vexora-a:\\75rl(https://a.example)}', cannot],
  ['@media all{}', 'This theme contains an unsupported CSS rule.'],
  [':root{--vexora-a:1}/*', 'This theme contains an unsupported CSS rule.'],
  [':root{--vexora-a:url(data:image/png;base64,AA', 'This theme contains an incomplete image reference.'],
  [':root{--vexora-a:url(a.png)}', 'Theme images must be embedded as base64 image data.'],
  [':root, html{--vexora-a:1}', selector],
  [':ROOT{--vexora-a:1}', selector],
  ['.vexora-theme-{--vexora-a:1}', selector],
  [':root{color:red}', namespace],
  [':root{--vexora-a:}', namespace],
  [':root{--vexora-a:";"}', namespace],
  [':root{--vexora-a:[;}', namespace],
  [':root{}', 'Empty theme CSS rules are not allowed.'],
  [':root{:1}', 'A theme CSS declaration is not valid.'],
  [':root{--vexora-a:(1;}', 'A theme CSS declaration is not balanced.'],
  [':root{--vexora-a:1}}', 'The theme CSS is not balanced.'],
  [':root{--vexora-a:1;b{}}', 'Nested CSS rules are not allowed.'],
  [':root{--vexora-a:1', incomplete],
  ['word', incomplete],
  [':root{--vexora-a:"\n}html{color:red}"}', selector],
  [`:root{--vexora-a:${'a'.repeat(65_536)}}`, 'Theme CSS must be no larger than 64 KiB.'],
])('the theme %s', (css, fault = '') => {
  const { adapters } = scripted({ previewThemeTokenOverrides: { previewId: 'p' } })
  const answer = UiCoreR16.importCustomThemeR16(adapters, { theme: { name: 'Mine', css } })
  if (fault && fault !== css) expect(answer).toMatchObject({ message: fault })
  else expect(answer).toMatchObject({ themes: [{ css: css.replace('/* so */', '') }] })
})

test.each(['/*'.repeat(32_000), '"\\'.repeat(32_000), 'url('.repeat(16_000), `url${' '.repeat(60_000)}`])(
  'a theme that is made to take long takes no time: %.8s',
  (css) => {
    expectLittleWork(() => {
      UiCoreR16.importCustomThemeR16({}, { theme: { name: 'Long', css } })
    })
  },
)

test.each([
  ['[]', 'The theme file contains no themes.'],
  [{ themes: [] }, 'The theme file contains no themes.'],
  ['null', 'Each theme must be an object.'],
  ['{', 'The theme file is not valid JSON.'],
  [{ css: '' }, 'Each theme needs a name.'],
  [{ name: 'a', ui: [] }, 'Theme colour values must be valid colours.'],
  [{ name: 'a', terminal: { '1a': 'red' } }, 'Theme colour values must be valid colours.'],
])('the theme file %j', (fileText, message) => {
  expect(UiCoreR16.importCustomThemeR16({}, { fileText })).toMatchObject({ ok: false, message })
})

test('a theme is applied once it was shown, confirmed and is known to the app', async () => {
  const theme = { name: 'Sea', ui: { accent: ' #123 ' } }
  const clean = [{ name: 'Sea', ui: { accent: '#123' }, terminal: {}, css: '' }]
  const { adapters, calls } = scripted({ verifyThemePreview: async () => ({ ok: true }), applyThemeTokenOverrides: 1 })
  const apply = (more: object, functions: object = adapters) =>
    UiCoreR16.importCustomThemeR16(functions as never, { action: 'apply', theme, previewed: true, ...more })
  expect(apply({ previewId: 'p' })).toMatchObject({ message: 'Preview the theme before applying it.' })
  expect(calls).toEqual([])
  const again = { status: 'DENIED', message: 'Preview the theme again before applying it.' }
  expect(apply({ previewId: 'p', confirmed: true }, {})).toMatchObject(again)
  expect(await apply({ previewId: 'p', confirmed: true })).toBe(1)
  expect(calls).toEqual([
    ['verifyThemePreview', 'p'],
    ['applyThemeTokenOverrides', clean, { previewId: 'p' }],
  ])
})

test('tokens that are none are left out', () => {
  const { tokens } = UiCoreR16.resolveThemeTokenOverridesR16(
    { '--vexora-secret-x': '1', '--vexora-space-1': 8 },
    {
      '--vexora-accent': ' red ',
      accent: 'red',
      '--vexora-a': '1;--b:2',
      '--vexora-b': 'url(https://a.example)',
      '--vexora-c': 'url(data:image/png;base64,AA)',
      '--vexora-d': '\\75rl(https://a.example)',
      '--vexora-e': 'src("https://a.example")',
      '--vexora-f': '"a',
      '--vexora-secret-x': '2',
    },
  )
  const { '--vexora-accent': accent, '--vexora-space-1': space } = tokens
  expect([accent, space, Object.keys(UiCoreR16.resolveThemeTokenOverridesR16().tokens).length]).toEqual([
    'red',
    '8',
    34,
  ])
  expect(Object.keys(tokens).slice(34)).toEqual(['--vexora-c', '--vexora-secret-x'])
  UiCoreR16.getMotionTokensR16().duration.fast = '9s'
  expect(UiCoreR16.getMotionTokensR16().duration.fast).toBe('100ms')
  expect(UiCoreR16.getDensityTokensR16('COMPACT').mode).toBe('comfortable')
})

test('styles are checked by what is written', () => {
  const inventory = [
    { atomicClass: 'p-4', declaration: 'padding: 16px' },
    { className: 'pad-16', declaration: 'PADDING: 16px' },
    { atomicClass: 'p-4', declaration: 'padding: 16px' },
    { atomicClass: 'm-4' },
  ]
  expect(UiCoreR16.auditAtomicClassDeduplicationR16(inventory)).toEqual({
    ...{ ok: true, status: 'FINDINGS', inspected: 4 },
    duplicateDeclarations: [{ declaration: 'padding: 16px', classes: ['p-4', 'pad-16'] }],
  })
  const rules = [{ selector: '.a' }, { selector: '.b', source: 'x.css' }, { selector: '' }]
  expect(UiCoreR16.auditDeadCssEliminationR16({ rules, usedSelectors: [' .a '] })).toMatchObject({
    deadRules: [{ selector: '.b', source: 'x.css' }],
  })
  const map = UiCoreR16.mapLogicalPropertiesForRtlR16
  const style = { marginLeft: '4px', borderRightColor: 'red', left: 0, top: '0', constructor: 1 }
  expect(map(style)).toMatchObject({
    style: { marginInlineStart: '4px', borderInlineEndColor: 'red', insetInlineStart: 0, top: '0' },
  })
  expect(map({ left: 0, insetInlineStart: '4px' })).toMatchObject({ properties: ['insetInlineStart'] })
  expect(map({ marginLeft: 12, marginInlineStart: '12' })).toMatchObject({ style: { marginInlineStart: '12' } })
})

test('a shortcut is changed in the map as it is', () => {
  const map = { a: 'Ctrl+K', b: null, 'open.password-generator': 'Ctrl+P' }
  const { adapters, calls } = scripted({ readKeyboardShortcutMap: map, saveKeyboardShortcutMap: 'saved' })
  const change = (more: object) => UiCoreR16.manageKeyboardShortcutsR16(adapters, { action: 'rebind', ...more })
  expect(change({ actionId: 'b', keys: 'ctrl+k' })).toMatchObject({ status: 'CONFLICT' })
  expect(change({ actionId: 'b', keys: 'K+Ctrl' })).toEqual({
    ...{ ok: true, status: 'PREVIEW', requiresConfirmation: true },
    shortcuts: { ...map, b: 'K+Ctrl' },
  })
  expect(change({ actionId: 'a', keys: 'Ctrl+K' })).toMatchObject({ status: 'PREVIEW' })
  expect(calls.flat()).not.toContain('saveKeyboardShortcutMap')
  expect(change({ action: 'disable', actionId: 'a', confirmed: true })).toBe('saved')
  expect(calls.at(-1)).toEqual(['saveKeyboardShortcutMap', { ...map, a: null }])
  expect(change({ action: 'reset' })).toMatchObject({ message: 'Default shortcuts are not available.' })
  expect(UiCoreR16.manageKeyboardShortcutsR16({}, { action: 'x' })).toMatchObject({
    adapter: 'readKeyboardShortcutMap',
  })
})

test('a session is over when the server says so', async () => {
  const end = (requestRemoteSessionRevocation: unknown) =>
    UiCoreR16.disconnectRemoteSessionR16(
      scripted({ readVerifiedSignInSession: { verified: true }, requestRemoteSessionRevocation }).adapters,
      { confirmed: true },
    )
  expect(end({ ok: true, revoked: true })).toMatchObject({ status: 'REVOKED' })
  expect(end({ revoked: true })).toMatchObject({ status: 'UNCONFIRMED' })
  expect(await end(() => Promise.reject(new Error('gone')))).toMatchObject({ status: 'UNCONFIRMED' })
  const { adapters } = scripted({ readVerifiedSignInSession: () => Promise.reject(new Error('gone')) })
  expect(await UiCoreR16.buildSignedInProfilePictureR16(adapters)).toMatchObject({
    message: 'The signed-in profile could not be read.',
  })
})

test.each([
  [{ name: 'Chime.OGG', type: 'application/ogg', size: 1000 }, 'application/ogg'],
  [{ name: 'bell.wav', size: 0 }, 'audio/wav'],
  [{ name: 'chime.ogg', type: 'audio/mpeg', size: 9 }, ''],
  [{ name: 'song.constructor', size: 9 }, ''],
  [{ name: 'long.mp3', size: 20_971_521 }, ''],
])('the sound %j', (file, type) => {
  const { adapters, calls } = scripted({ importNotificationSound: true })
  UiCoreR16.manageNotificationSoundsR16(adapters, { action: 'import', file })
  expect(calls).toEqual(type ? [['importNotificationSound', file, { name: file.name, type, size: file.size }]] : [])
})

test('what the machine does is followed until it is ended', () => {
  const needed = { registerMachineResourcesPaletteAction: 1, mountMachineResourcesStatusPanel: 1 }
  const begun = { ...needed, readMachineResourcesView: { rows: [] } }
  const view = (functions: object) => UiCoreR16.buildLiveMachineResourcesViewR16(scripted({ ...functions }).adapters)
  expect(view({ readMachineResourcesView: [] })).toMatchObject({ message: /not available/ })
  expect(view(begun)).toMatchObject({ message: /row opening/ })
  const live = { ...begun, jumpToMachineResource: (row: string) => row, updateMachineResourcesStatusPanel: 1 }
  expect(view({ ...live, subscribeMachineResourceUpdates: {} })).toMatchObject({ message: /stream/ })
  const shown = view({ ...live, subscribeMachineResourceUpdates: { unsubscribe: () => 'ended' } }) as {
    selectRow(row: string): unknown
    unsubscribe(): unknown
  }
  expect([shown.selectRow(' row-1 '), shown.selectRow('a b'), shown.unsubscribe()]).toEqual([
    ' row-1 ',
    expect.objectContaining({ status: 'INVALID' }),
    'ended',
  ])
})

test('a project has one colour and one sign', () => {
  const { adapters, calls } = scripted({ previewProjectStyle: { previewId: 'p' } })
  const style = (style: object, more = {}) =>
    UiCoreR16.manageProjectColoursR16(adapters, { chatId: 'c', projectId: 'p', style, ...more })
  expect(style({ glyph: 'ninechars' })).toMatchObject({ message: 'Choose a single icon.' })
  expect(style({ accent: 'navy' })).toMatchObject({ message: 'Choose a valid accent colour.' })
  expect(style({ image: 'https://a.example' })).toMatchObject({ message: /PNG/ })
  expect(style({}, { chatId: ' ' })).toMatchObject({ message: 'Choose a chat or project first.' })
  expect(calls).toEqual([])
  for (const glyph of ['👩‍🚀', '👨‍👩‍👧‍👦']) {
    expect(style({ glyph })).toMatchObject({ targetId: 'c', previewId: 'p', style: { glyph } })
  }
  expect(style({}, { action: 'apply' })).toMatchObject({ message: 'Preview the colour before applying it.' })
})

test.each([
  ['Authorization: Bearer abc.def', 'Authorization=[redacted] [redacted]'],
  ['See https://x.example/?token=abc123#top', 'See https://x.example/?token=[redacted]#top'],
  ["Failed: password: 'hunter2' is old", "Failed: password=[redacted]' is old"],
  ['my-password=abc, my_password=abc', 'my-password=[redacted], my_password=abc'],
  ['Tokens are cheap, and the cookies are baked.', 'Tokens are cheap, and the cookies are baked.'],
])('of “%s” the secret is not shown', (given, shown) => {
  expect(clean({ given })).toEqual({ given: shown })
})
