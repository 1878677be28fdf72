import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { extensionId, type PlayedExtension, playExtension } from '#browser/chrome/extension.fixture'
import { type MyChrome, myChrome } from '#browser/chrome/my-chrome'

let extension: PlayedExtension

beforeEach(() => {
  extension = playExtension()
  // Whatever is asked has worked.
  extension.answers = new Proxy({}, { get: (_, action) => (action === 'then' ? undefined : { ok: true }) })
  myChrome.configure(extensionId)
})
afterEach(() => vi.unstubAllGlobals())

const long = 'a'.repeat(100_000)
type Call = (chrome: MyChrome) => Promise<unknown>
/** As code outside the page may call it. */
const odd = (value: unknown) => value as never

test.each<[string, Call, object]>([
  ['a tab 0', (chrome) => chrome.closeTab(0), { tabId: 0 }],
  ['digits as text', (chrome) => chrome.click(1, odd({ x: '4', y: '5' })), { tabId: 1, x: '4', y: '5' }],
  ['100,000 letters', (chrome) => chrome.type(1, { selector: '#a' }, long), expect.objectContaining({ text: long })],
  [
    'a field that is named by words',
    (chrome) => chrome.type(1, { text: 'Name' }, 'Ann'),
    { tabId: 1, text: 'Ann', clearFirst: false },
  ],
  ['a bare selector', (chrome) => chrome.fill(1, '#notes', 'hello'), { tabId: 1, selector: '#notes', value: 'hello' }],
  ['no yes and no no', (chrome) => chrome.toggle(1, { text: 'Agree' }, odd('yes')), { tabId: 1, text: 'Agree' }],
  ['the only form', (chrome) => chrome.submit(1, { form: true }), { tabId: 1 }],
  ['a key alone', (chrome) => chrome.key(1, 'Enter'), { tabId: 1, key: 'Enter', modifiers: {} }],
  ['cookies', (chrome) => chrome.cookies(1), { tabId: 1, action: 'list' }],
  ['all tasks', (chrome) => chrome.cancelTask(), { taskId: null }],
  ['words to find', (chrome) => chrome.findInPage(1, { text: 'lake' }), { tabId: 1, query: 'lake' }],
])('%s: sent as it should be', async (_, call, params) => {
  await call(myChrome)
  expect(extension.sent.map((command) => command.params)).toEqual([params])
})

const noTarget = 'That action needs x/y, a selector, or visible text.'

test.each<[string, Call, string, string]>([
  ['a tab in digits', (chrome) => chrome.closeTab(odd('5')), 'bad_tab', 'A tab number is needed for that action.'],
  ['a tab below 0', (chrome) => chrome.readText(-1), 'bad_tab', 'A tab number is needed for that action.'],
  [
    'another scheme',
    (chrome) => chrome.openTab('ftp://a.example'),
    'bad_url',
    'That address needs to be a public http(s) page.',
  ],
  [
    'half a point',
    (chrome) => chrome.click(1, { x: 3 }),
    'bad_target',
    'Click needs x/y, a selector, or visible text.',
  ],
  ['no text', (chrome) => chrome.type(1, odd(null), ''), 'bad_text', 'Type needs text to type.'],
  [
    'too long a text',
    (chrome) => chrome.type(1, { text: 'a' }, `${long}a`),
    'text_too_long',
    'Type accepts at most 100000 characters at once.',
  ],
  ['a key that is nowhere', (chrome) => chrome.key(1, 'a', { target: {} }), 'bad_target', noTarget],
  [
    'a way to nowhere',
    (chrome) => chrome.drag(1, { text: 'a' }, odd('x'), 1),
    'bad_target',
    'Drag needs a destination x/y.',
  ],
  [
    'no file',
    (chrome) => chrome.dropFile(1, { text: 'a' }, odd({ name: 'a' })),
    'bad_drop',
    'Dropping a file needs a file name and its contents.',
  ],
  ['no tabs', (chrome) => chrome.groupTabs([]), 'bad_tab', 'Group needs at least one tab ID.'],
  ['no steps', (chrome) => chrome.batch([]), 'bad_batch', 'Batch needs a non-empty steps array.'],
  [
    'no page of the web',
    (chrome) => chrome.openTabs(['ftp://a.example']),
    'bad_url',
    'openTabs needs at least one public http(s) address.',
  ],
])('%s: nothing is sent', async (_, call, mcCode, mcDetail) => {
  await expect(call(myChrome)).rejects.toMatchObject({ mcCode, mcDetail })
  expect(extension.sent).toEqual([])
})

test('several tabs are opened at once, and one by one where the extension is old', async () => {
  const urls = Array.from({ length: 15 }, (_, place) => ` https://${place}.example/ `)
  await myChrome.openTabs(urls)
  const asked = urls.slice(0, 10).map((url) => url.trim())
  expect(extension.sent[0]!.params).toEqual({ urls: asked })
  let id = 0
  extension.answers = {
    openTabs: { ok: false, error: 'unknown_action' },
    openTab: ({ url }: { url: string }) =>
      url.includes('//3') ? { ok: false, error: 'bad_url', detail: 'No.' } : { ok: true, tab: { id: ++id, url } },
  }
  const { tabs, failed } = await myChrome.openTabs(urls)
  expect(tabs).toHaveLength(9)
  expect(tabs![0]).toEqual({ id: 1, url: asked[0], finalUrl: asked[0], verified: false, complete: true })
  expect(failed).toEqual([{ url: asked[3], error: 'bad_url', detail: 'No.' }])
  extension.answers.openTabs = { ok: false, error: 'paused' }
  await expect(myChrome.openTabs(urls)).rejects.toMatchObject({ mcCode: 'paused' })
})
