import 'fake-indexeddb/auto'
import { beforeEach, expect, test, vi } from 'vitest'
import { state } from '#core/state'
import { fileStore20 } from '#files/store'
import { paint } from '#kit/markup'
import { keptEntries, sortEntries105 } from '#library/entries'
import { draw, inputs, opened, pin105, presses } from '#library/screen'
import { createGoal104 } from '#memory/goals'
import { createIdea105 } from '#memory/ideas'
import { writeNote } from '#memory/notes'
import { fileInStore } from '#memory/stored-file'
import { freshState } from '../../tests/support/fresh-state'
import { openPage } from '../../tests/support/page'

beforeEach(async () => {
  freshState()
  openPage()
  await fileStore20.clearAll()
})

const main = document.createElement('main')
const titles = () => {
  paint(main, draw())
  return Array.from(main.querySelectorAll('[data-press="openKept"] b'), (title) => title.textContent)
}

test('everything that is kept stands in one list, is found by what it says, and pinned ones come first', async () => {
  await fileStore20.put('att_1', { text: 'Rent', name: 'contract.docx', size: 2048 })
  writeNote(state.notes74, { title: 'Plumber', text: 'Comes on Tuesday' }, 3)
  createGoal104(state.goals104, { title: 'constructor' }, 2)
  createIdea105(state.ideas105, { title: 'A kite shop' }, 1)
  await opened(main)
  expect(titles()).toEqual(['contract.docx', 'Plumber', 'constructor', 'A kite shop'])
  const idea = state.ideas105.list[0]!.id
  pin105(`idea:${idea}`)
  expect(titles()[0]).toBe('A kite shop')
  inputs.search('tuesd')
  expect(titles()).toEqual(['Plumber'])
  inputs.search('')
  titles()
})

test('a file is found by what it says', async () => {
  await fileStore20.put('att_4', { text: 'Invoice for Hotel Sol', name: 'factura-118.xlsx' })
  await fileStore20.put('att_5', { text: 'Rent', name: 'contract.docx' })
  await opened(main)
  titles()
  inputs.search('hotel')
  await vi.waitUntil(() => titles().length > 0)
  expect(titles()).toEqual(['factura-118.xlsx'])
  inputs.search('')
  titles()
})

test('copies of one name are told apart by their hours, and a program from a page by its sign', async () => {
  const at = new Date(2026, 4, 3, 9, 5).getTime()
  const file = (id: string, name: string, ts: number) => ({ id, name, ts, size: 2048, type: '', refs: 1 }) as never
  const files = [file('1', 'shop.zip', at), file('2', 'shop.zip', at + 3_600_000), file('3', 'tax.pdf', at)]
  expect(keptEntries(files).map((entry) => entry.about())).toEqual([
    expect.stringMatching(/^2\.?0? KB · 0?9:05/),
    expect.stringMatching(/^2\.?0? KB · 10:05/),
    expect.stringMatching(/^2\.?0? KB$/),
  ])
  const build = { at, zipName: '', chatId: null, pinned: false, fileBodies: {} }
  state.jobShelf20 = [
    { ...build, id: 'a', name: 'Quiz', files: ['app.js', 'index.html'] },
    { ...build, id: 'b', name: 'Renamer', files: ['main.py'] },
  ] as never
  await opened(main)
  titles()
  const signs = Array.from(main.querySelectorAll('.library-cover use'), (use) => use.getAttribute('href'))
  expect(signs).toEqual(['#icon-web', '#icon-code'])
})

test('a deleted file goes for all who refer to it, and comes back whole', async () => {
  await fileStore20.put('att_2', { text: 'Rent', name: 'contract.docx' })
  await fileStore20.keepFile('att_2', new Blob(['PK']), true)
  await fileStore20.addRef('att_2')
  await opened(main)
  titles()
  presses.showMenu('file:att_2', main.querySelector('.icon-button')!)
  const rows = Array.from(document.body.lastElementChild!.querySelectorAll<HTMLElement>('[role=menuitem]'))
  expect(rows.map((row) => row.textContent)).toEqual(['Pin', 'Download', 'Delete'])
  rows.at(-1)!.click()
  await vi.waitUntil(async () => (await fileStore20.get('att_2')) === null && titles().length === 0)
  document.querySelector<HTMLElement>('#toastWrap132 > :last-child button')!.click()
  await vi.waitUntil(async () => (await fileStore20.listAll())[0]?.refs === 2)
  expect((await fileInStore('att_2'))!.name).toBe('contract.docx')
})

test('what was read of a file is handed over as the text that it is', async () => {
  await fileStore20.put('att_3', { text: 'Rent', name: 'contract.docx' })
  await fileStore20.put('att_4', { text: 'data:image/png;base64,AAAA', name: 'cat.png', type: 'image/png' })
  expect((await fileInStore('att_3'))!.name).toBe('contract.docx.txt')
  expect(await fileInStore('att_4')).toMatchObject({ name: 'cat.png', type: 'image/png', size: 3 })
})

test('the one opened last stands first', () => {
  for (const [place, title] of ['b', 'a', 'c'].entries()) createIdea105(state.ideas105, { title }, place + 1)
  const order = (preferences: Parameters<typeof sortEntries105>[1]) =>
    sortEntries105(keptEntries([]), preferences).map(({ title }) => title)
  const id = `idea:${state.ideas105.list.find(({ title }) => title === 'b')!.id}`
  expect(order({})).toEqual(['c', 'a', 'b'])
  expect(order({ opened105: { [id]: 9 } })).toEqual(['b', 'c', 'a'])
  expect(order({ sort: 'title' })).toEqual(['a', 'b', 'c'])
})
