/*
 * Checks which translations end up in a question about a page, and which lines keep the page's
 * words alone. The tests hand `inTheirLanguage` a bare job with little more than the fields it
 * reads, and a canned answer stands in for the model wherever one may be asked.
 */
import { expect, test, vi } from 'vitest'
import { inTheirLanguage } from '#browser/run/in-their-language'
import type { Job } from '#browser/run/one-run'
import { offer } from '#core/late'
import type { Asked } from '#rules/wire/live-view-routes'

const lines = ['Éves előfizetés, automatikusan megújul', '12 500 Ft']
const asked: Asked = { way: 'press', label: 'Megveszem', does: 'acts', to: 'a.example', from: '', lines }

// In the first row the price comes back as 1,250, whose digits aren't those of 12 500, so that
// line is left without its translation. An answer without numbered lines changes nothing. `called`
// is compared only in a row that names it.
test.each<[wish: string, answer: string, told: string[], called?: string]>([
  [
    'Buy the pass there, please',
    '1: Buy it\n2: Yearly subscription, renews by itself\n3: 1,250 Ft',
    [`${lines[0]} (Yearly subscription, renews by itself)`, '12 500 Ft'],
    'Megveszem (Buy it)',
  ],
  ['Buy the pass there, please', 'no yes', lines],
  ['Kérem, vedd meg nekem a bérletet', '1: Buy it', lines],
])(
  'of a page that is written in another language than “%s” the user reads both: %j',
  async (instruction, answer, told, called) => {
    offer({ askAfterTalk: async () => answer })
    const seen = { page: { text: `Ez a bérlet egy évre szól, és nem adható át.\n${lines.join('\n')}` } }
    const job = { chat: {}, task: { instruction }, run: { stop: new AbortController(), seen } } as unknown as Job
    expect(await inTheirLanguage(job, asked)).toMatchObject({ lines: told, ...(called && { called }) })
  },
)

// The language is judged by the text of the page, not by the label, which is Hungarian in every
// row. “25.00” has no letter to judge by.
test.each([
  ['Buy the samovar there, please', 'ძველი სახლიდან, კარგ მდგომარეობაშია. ფასი 25 ლარი.', true],
  ['Buy the boat there, please', 'Perahu kayu ini masih bagus, dan bisa diambil di pelabuhan setiap hari Sabtu.', true],
  ['იყიდე სამოვარი', 'ძველი სახლიდან, კარგ მდგომარეობაშია. ფასი 25 ლარი.', false],
  ['Buy the boat there, please', '25.00', false],
])('“%s” at “%s” is told in other words too: %s', async (instruction, text, isTold) => {
  const askAfterTalk = vi.fn(async () => '1: Buy it')
  offer({ askAfterTalk })
  const job = { chat: {}, task: { instruction }, run: { stop: new AbortController(), seen: { page: { text } } } }
  expect((await inTheirLanguage(job as unknown as Job, asked)).called === 'Megveszem (Buy it)').toBe(isTold)
})

test('of what was filled in, only the name of its field is said in both languages', async () => {
  // Number 1 is the label, so the filled line is number 2. Both versions end in “: Ann Lee”, and
  // only what stands before that is paired.
  offer({ askAfterTalk: async () => '1: Buy it\n2: Full name: Ann Lee' })
  const seen = { page: { text: `Ez a bérlet egy évre szól, és nem adható át.\n${lines.join('\n')}` } }
  const task = { instruction: 'Buy the pass there, please', filled: [['Teljes név', 'Ann Lee']] }
  const job = { chat: {}, task, run: { stop: new AbortController(), seen } } as unknown as Job
  const told = await inTheirLanguage(job, { ...asked, lines: ['Teljes név: Ann Lee'] })
  expect(told.lines).toEqual(['Teljes név (Full name): Ann Lee'])
})

test('of a date that may be another one elsewhere the month is named', async () => {
  // Without a page nothing is translated, but months are added before that is decided: month
  // first, 05/04 is 4 May.
  const task = { instruction: 'Book the tour there, please', dateOrder: 'month' }
  const job = { chat: {}, task, run: { stop: new AbortController() } } as unknown as Job
  const told = await inTheirLanguage(job, { ...asked, lines: ['05/04/2027 7:00 PM · 30 €'] })
  expect(told.lines).toEqual(['05/04/2027 (4 May) 7:00 PM · 30 €'])
})
