/*
 * Checks what a reader sees on the cards of files, links, pictures, JSON and charts. Most tests
 * build markup from a small record, put it into the document and read back text, attributes and
 * buttons. Whether a blob address still works depends on `blobRegistry`, which is filled before
 * each test, and the chart test swaps the shared library for one that fails.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { Message } from '#core/records'
import { blobRegistry } from '#files/blobs'
import { libraries } from '#files/libraries'
import type { Markup } from '#kit/markup'
import { chartFromTerminal68, renderChart68 } from '#render/charts'
import { fileCardHtml76, imgFallback68, previewCardHtml159 } from '#render/file-cards'
import { jsonTree68 } from '#render/json-tree'

/**
 * Replaces the whole body, so an element from an earlier call is no longer in the document.
 */
function element(markup: Markup | null): HTMLElement {
  document.body.innerHTML = markup?.text ?? ''
  return document.body.firstElementChild as HTMLElement
}

const made = (fields: Partial<Message>): Message => ({ role: 'assistant', content: '', ts: 0, ...fields })

beforeEach(() => {
  // Only this address is registered; 'blob:dead' never is, and so stands for a file whose session
  // has ended.
  blobRegistry.set('blob:live', new Blob(['x']))
})

/**
 * Months count from 0, so 2 is March. Noon UTC keeps the day at the 7th in nearly all time zones.
 */
const [ts, dead] = [Date.UTC(2026, 2, 7, 12), 'blob:dead']
const gone = 'Made 7 Mar 2026 — files from a chat are kept only in that session. Ask me to recreate it.'

// 1_572_864 bytes are 1.5 × 1024 × 1024, hence "1.50 MB", while a size of 0 is left out of the
// line. A web address needs no registered blob to open.
test.each([
  ['zip', { zipBlobUrl: 'blob:live', zipName: 'a.zip', zipSize: 1_572_864 }, 'a.zip', 'ZIP archive · 1.50 MB', 'opens'],
  ['pdf', { pdfBlobUrl: 'https://a.org/b.pdf', pdfSize: 0 }, 'document.pdf', 'PDF document', 'opens'],
  ['pdf', { fileState76: 'writing' }, 'document.pdf', 'Creating file…', 'waits'],
  ['file', { fileState76: 'failed', fileName: 'a.md' }, 'a.md', 'Could not create this file', 'waits'],
  ['zip', { ts, zipName: 'a.zip', pdfStoreId76: 'p' }, 'a.zip', gone, 'stays'],
  ['zip', { zipName: 'a.zip' }, 'a.zip', 'No longer available — ask me to recreate it', 'stays'],
  ['pdf', { ts, pdfBlobUrl: dead, pdfStoreId76: 'p' }, 'document.pdf', 'Saved — restoring the download…', 'stays'],
] as const)('the card of a %s with %j', (kind, fields, name, about, way) => {
  const card = element(fileCardHtml76(made(fields), kind))
  expect(card.querySelector('.file-card-name')!.textContent).toBe(name)
  expect(card.querySelector('.file-card-sub')!.textContent).toBe(about)
  // The three ways exclude each other: "opens" has a name and a download button, "waits" has a
  // disabled button, and "stays" has neither.
  expect(card.dataset.name).toBe(way === 'opens' ? name : undefined)
  expect(card.querySelector('button:disabled') !== null).toBe(way === 'waits')
  expect(card.querySelector('[data-dl76]') !== null).toBe(way === 'opens')
})

test('a message without a file of a kind has no card of it, and a text can be saved as a PDF, but no page', () => {
  expect(fileCardHtml76(made({ zipName: 'a.zip' }), 'pdf')).toBeNull()
  const canBePdf = (ext: string) => {
    const textArtifact159 = { ext, name: `a.${ext}`, text: 'x' }
    const message = made({ fileBlobUrl: 'blob:live', fileName: `a.${ext}`, textArtifact159 })
    return element(fileCardHtml76(message, 'file')).querySelector('[data-save-pdf159]') !== null
  }
  expect(['md', 'html'].map(canBePdf)).toEqual([true, false])
})

test('a link’s card shows what is known of it, and leads to the web or nowhere', () => {
  const full = element(previewCardHtml159({ url: 'https://a.org/b', title: ' Lakes ', description: 'All of them' }))
  expect([full.getAttribute('href'), full.textContent]).toEqual(['https://a.org/b', 'LakesAll of thema.org'])
  // An address with another scheme is shown as text but gets no href. The blank title counts as
  // none, so the address takes its place.
  const odd = element(previewCardHtml159({ url: 'javascript:alert(1)', title: ' ' }))
  expect([odd.getAttribute('href'), odd.textContent]).toEqual([null, 'javascript:alert(1)'])
  expect(previewCardHtml159(null)).toBeNull()
})

test('a picture that does not load is replaced by a sentence, and its buttons go', () => {
  document.body.innerHTML = '<div class="img-card"><img><div class="img-actions"><button>View full</button></div></div>'
  const picture = document.querySelector('img')!
  imgFallback68(picture)
  // The second call must change nothing, as the sentence may stand there only once.
  imgFallback68(picture)
  expect(document.querySelectorAll('.img-fallback68')).toHaveLength(1)
  expect(document.querySelector<HTMLElement>('.img-actions')!.hidden).toBe(true)
})

test('a JSON tree ends where nobody reads on', () => {
  const long = element(jsonTree68(Array.from({ length: 45 }, (_, index) => index)))
  // A list shows its first 30 entries, and the other 45 − 30 = 15 are summed up in one line.
  expect(long.querySelectorAll('.json-row68')).toHaveLength(30)
  expect(long.querySelector('.json-more68')!.textContent).toBe('+15 more')
  // The pair lies inside five other arrays, deep enough to be given as a count instead of being
  // opened.
  expect(element(jsonTree68([[[[[[1, 2]]]]]])).textContent).toContain('[2 items]')
  // Keys and values that look like tags have to arrive as text, so no such element may exist.
  expect(element(jsonTree68({ '<b>': '"<i>"' })).querySelector('b, i')).toBeNull()
})

test('only a clean table with numbers is a chart', () => {
  // The blank line is skipped and " 12 " is trimmed. The column "note" holds an "x" and is
  // dropped, while cpu and mem remain.
  const table = 'name,cpu,mem,note\n\na, 12 ,3.5,x\nb,7,1,2'
  const data = chartFromTerminal68('c'.repeat(90), table)!
  expect(data).toEqual({
    title: 'c'.repeat(80),
    labels: ['a', 'b'],
    datasets: [
      { label: 'cpu', data: [12, 7] },
      { label: 'mem', data: [3.5, 1] },
    ],
    source: `Terminal: ${'c'.repeat(80)}`,
  })
  // In turn: a single row, a column with a word in it, a row that is too long, tab-parted fields
  // with a space before the number, and no output at all.
  for (const none of ['a,b\n1,2', 'a,b\nx,n/a\ny,2', 'a,b\nx,1\ny,2,3', 'a\tb\nx\t 12\ny\t 3', '', undefined]) {
    expect(chartFromTerminal68('', none)).toBeNull()
  }
})

test('without the chart library the numbers stand in a table', async () => {
  // Whatever is thrown while drawing must end in the table. The library is removed at the end, so
  // that no later test meets the failing one.
  libraries.charts = vi.fn(() => {
    throw new Error('no canvas')
  }) as never
  document.body.innerHTML = '<div><canvas></canvas></div>'
  renderChart68(document.querySelector('canvas'), chartFromTerminal68('', 'k,<b>\na,1\nb,2'))
  expect(document.querySelector('.chart-table68')!.textContent).toBe('<b>a1b2')
  delete libraries.charts
})
