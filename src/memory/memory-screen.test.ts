/*
 * Drives the memory screen by calling its exported handlers directly and reading what `draw`
 * paints into a bare `main` element. The screen keeps its tab, search and hits in module variables
 * that outlive a test, so the setup has to put those back as well as the shared state. Nothing
 * repaints `main` by itself here: a test calls `rows()` both to read the list and to get the forms
 * that it fills in next.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { state } from '#core/state'
import { paint } from '#kit/markup'
import { addFact } from '#memory/facts/facts'
import { changes, closed, draw, inputs, presses } from '#memory/memory-screen'
import { showNote } from '#memory/notes/notes-tab'
import { emptyNote } from '#rules/records/life-records'
import { freshState } from '../../tests/support/fresh-state'
import { openPage } from '../../tests/support/page'

const user = { source: 'user', chatId: null } as const
let main: HTMLElement

beforeEach(() => {
  // Only these two are faked, so promises and the clock run as usual. No test moves the timers on,
  // which means that the delayed look through past chats doesn't start.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  freshState()
  openPage()
  main = document.createElement('main')
  document.body.append(main)
  // This clears the search and the hits but leaves the tab as it was, hence the press of "facts"
  // after it.
  closed()
  presses.tab!('facts', main)
})

function rows(): string[] {
  paint(main, draw())
  return Array.from(main.querySelectorAll('.row'), (row) => row.textContent!.replace(/\s+/g, ' ').trim())
}
const press = (name: string, id = '', element = main) => presses[name]!(id, element)
const undo = () => document.querySelector<HTMLElement>('#toastWrap132 button')!.click()

test('what is forgotten is gone for good, and comes back with Undo alone', () => {
  addFact('The user lives in Oslo', user)
  addFact('The user has a dog', user)
  expect(rows()[0]).toMatch(/^The user has a dog You told me · /)
  press('forget', 'The user lives in Oslo')
  expect(rows()).toHaveLength(1)
  // Neither the list of former facts nor the details keep a trace: only the dog's entry is left.
  expect([state.formerFacts85, Object.keys(state.factMeta72)]).toEqual([[], ['The user has a dog']])
  undo()
  // Undo puts the fact back at its old place, before the dog, and not at the end.
  expect(state.facts).toEqual(['The user lives in Oslo', 'The user has a dog'])
  expect(state.factMeta72['The user lives in Oslo']).toMatchObject({ s: 'user' })
})

test('the search goes by whole words in any language, and 2,000 facts are there at once', () => {
  state.facts = Array.from({ length: 2000 }, (_, place) => `The user has seen film ${place}`)
  state.facts.push('The user likes tea', 'The user has teapots', '用户喜欢喝绿茶')
  // Of 2,003 facts 31 rows are drawn, and a press of "more" adds 30.
  expect(rows()).toHaveLength(31)
  press('more')
  expect(rows()).toHaveLength(61)
  inputs.search('likes tea')
  expect(rows()).toEqual(['The user likes tea'])
  inputs.search('绿茶')
  expect(rows()).toEqual(['用户喜欢喝绿茶'])
  inputs.search('opera')
  // The order in the array matters: `rows()` paints first, and only then is the empty line looked
  // up.
  expect([rows(), main.querySelector('.empty')?.textContent]).toEqual([[], 'Nothing remembered for “opera”.'])
})

test('a recap goes to the chat that it was drawn for', () => {
  const field = document.createElement('textarea')
  field.dataset.id = 'gone'
  // The field names a chat that isn't in the state, and the change must not create an entry for
  // it.
  changes.recap(' x ', field)
  expect(state.chats).not.toHaveProperty('gone')
})

test('a note that is called by its text is called by what it says now, and its row says nothing twice', () => {
  press('tab', 'notes')
  const title = 'The bike is at the station with its two new bags'
  state.notes74 = [{ ...emptyNote(), id: 'a', title, text: `${title} and a lock that sticks` }]
  // The title is how the text begins, so the row shows the text alone.
  expect(rows()).toEqual([`${title} and a lock that sticks`])
  press('openNote', 'a')
  // Called for its painting: the form of the opened note isn't in `main` before that.
  rows()
  const form = main.querySelector<HTMLFormElement>('[data-submit="editNote"]')!
  form.querySelector('textarea')!.value = 'The bike is at home'
  press('editNote', 'a', form)
  expect(state.notes74).toMatchObject([{ title: 'The bike is at home', text: 'The bike is at home' }])
})

test('a note that the Library has opened is there, however many stand above it', () => {
  press('tab', 'notes')
  state.notes74 = Array.from({ length: 90 }, (_, place) => ({ ...emptyNote(), id: `n${place}`, text: `Film ${place}` }))
  showNote('n70')
  rows()
  expect(main.querySelector('[data-submit="editNote"] textarea')).toHaveProperty('value', 'Film 70')
})

test('a note is written, read, changed, thrown away and put back', () => {
  press('tab', 'notes')
  state.notes74 = [{ ...emptyNote(), id: 'a', title: 'Packing', text: 'socks' }]
  rows()
  const form = main.querySelector<HTMLFormElement>('form')!
  form.querySelector('input')!.value = 'packing'
  form.querySelector('textarea')!.value = 'tent'
  press('addNote', '', form)
  // "packing" meets "Packing" in spite of the capital, so the text is added after a blank line and
  // no second note is made.
  expect(state.notes74).toMatchObject([{ title: 'Packing', text: 'socks\n\ntent' }])
  press('openNote', 'a')
  rows()
  const note = main.querySelector<HTMLFormElement>('[data-submit="editNote"]')!
  note.querySelector('textarea')!.value = 'boots'
  press('editNote', 'a', note)
  expect(state.notes74[0]!.text).toBe('boots')
  press('openNote', 'a')
  rows()
  main.querySelector<HTMLTextAreaElement>('[data-submit="editNote"] textarea')!.value = 'boots, map'
  // Whoever looks at the facts meanwhile hasn't thrown it away.
  press('tab', 'facts')
  // Leaving the notes has already saved the open form, since a change of tab does that first.
  press('tab', 'notes')
  expect(state.notes74[0]!.text).toBe('boots, map')
  press('trashNote', 'a')
  expect(rows()).toEqual(['Packing boots, map'])
  expect(main.textContent).toContain('Thrown away')
  press('untrashNote', 'a')
  expect(state.notes74[0]!.trashed).toBe(false)
  press('deleteNote', 'a')
  expect(state.notes74).toEqual([])
})
