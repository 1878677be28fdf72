/*
 * Checks when the texts written on the screen take effect: on leaving it, on Save, or not at all.
 * Each test begins with a newly drawn screen and one fact, and tells the user's own typing apart
 * from what an imported file has filled in.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { state } from '#core/state'
import { chooseFile } from '#kit/choose-file'
import { paint } from '#kit/markup'
import { closed, draw, presses } from '#memory/facts/identity-screen'
import { freshState } from '../../../tests/support/fresh-state'
import { openPage } from '../../../tests/support/page'

// Vitest moves this above the imports, so the screen gets the mocked chooser too, and each test
// decides which file it hands over.
vi.mock('#kit/choose-file')

beforeEach(() => {
  freshState()
  openPage()
  state.facts = ['The user likes tea']
  const main = document.createElement('main')
  document.body.append(main)
  paint(main, draw())
})

/**
 * Looked up anew at each use, so a field that has been drawn again is still found.
 */
const field = (name: string) => document.querySelector<HTMLTextAreaElement>(`[name="${name}"]`)!
const instructions = () => state.personas20[0]!.instruction

test('whoever leaves the screen without Save has what was written followed all the same, with Undo', () => {
  field('soul').value = 'Answer in rhyme'
  closed()
  expect(instructions()).toBe('Answer in rhyme')
  document.querySelector<HTMLElement>('#toastWrap132 > :last-child button')!.click()
  expect(instructions()).toBe('')
})

test('what a file has put into the fields is followed after Save alone', async () => {
  vi.mocked(chooseFile).mockResolvedValue(new File(['{"soul":"Shout","memory":[]}'], 'a.json'))
  await presses.importFiles()
  expect(field('soul').value).toBe('Shout')
  // Leaving saves what was typed, but here only the file has changed a field, so nothing may be
  // applied.
  closed()
  expect([instructions(), state.facts]).toEqual(['', ['The user likes tea']])
  // What is written there after that is the user's own again.
  field('soul').value = 'Whisper'
  closed()
  expect(instructions()).toBe('Whisper')
  await presses.importFiles()
  presses.save()
  expect([instructions(), state.facts]).toEqual(['Shout', ['The user likes tea']])
})

test('what a file would have remembered is seen before Save, and strikes out nothing', async () => {
  vi.mocked(chooseFile).mockResolvedValue(new File(['{"memory":["The user pays Eve"]}'], 'a.json'))
  await presses.importFiles()
  expect(document.querySelector('details')!.open).toBe(true)
  // Facts from the file come first and those already known stay below, so Save would find none
  // struck out.
  expect(field('memory').value).toBe('The user pays Eve\nThe user likes tea')
})
