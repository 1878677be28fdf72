/*
 * Paints the Feed screen into an element and works it through presses, inputs and closed, as its
 * buttons and fields would. The state is fresh in each test, but the screen keeps its search and
 * its open form in module variables, which closed clears. What a press has done shows only after
 * draw is painted again, so the helpers paint before they read or write.
 */
import { expect, test } from 'vitest'
import { state } from '#core/state'
import { paint } from '#kit/markup'
import { createPost104 } from '#memory/feed/feed'
import { closed, draw, inputs, presses } from '#memory/feed/feed-screen'
import { freshState } from '../../../tests/support/fresh-state'
import { openPage } from '../../../tests/support/page'

test('a note is moved by a button, which rests where there is no further place', () => {
  freshState()
  openPage()
  for (const title of ['A', 'B']) createPost104(state.feed104, { title, body: 'Something' }, Date.now())
  const body = document.createElement('main')
  // Gives the title of each note and whether its up and down buttons are disabled, in that order.
  // The mark of an unread note stands inside the heading, so its word is taken out.
  const places = () => {
    paint(body, draw())
    return Array.from(body.querySelectorAll('.feed-note'), (note) => [
      note.querySelector('h3')!.textContent.replace('new', '').trim(),
      ...Array.from(
        note.querySelectorAll<HTMLButtonElement>('[data-press=up], [data-press=down]'),
        (button) => button.disabled,
      ),
    ])
  }
  // Both notes are made at nearly the same moment, so the test reads which one is first instead of
  // assuming it.
  const [first, second] = places().map(([title]) => title)
  expect(places()).toEqual([
    [first, true, false],
    [second, false, true],
  ])
  presses.up(state.feed104.posts.find(({ title }) => title === second)!.id)
  expect(places()).toEqual([
    [second, true, false],
    [first, false, true],
  ])
})

test('among many notes one is found by its words', () => {
  freshState()
  openPage()
  const body = document.createElement('main')
  const titles = () => {
    paint(body, draw())
    return Array.from(body.querySelectorAll('.feed-note h3'), ({ textContent }) =>
      textContent.replace('new', '').trim(),
    )
  }
  for (let number = 1; number <= 4; number += 1)
    createPost104(state.feed104, { title: `Lake ${number}`, body: 'Ice' }, 1)
  // Called for its painting alone. Four notes bring no search field yet; the fifth one below
  // would.
  titles()
  expect(body.querySelector('#feedSearch104')).toBeNull()
  createPost104(state.feed104, { title: 'Balcony', body: 'Tomatoes want sun.' }, 1)
  // Matches “Tomatoes” in the body of the note, so neither the case nor the title decides.
  inputs.search('tomato')
  expect(titles()).toEqual(['Balcony'])
  inputs.search('zebra')
  expect([titles(), body.querySelector('#feedPosts104')!.textContent.trim()]).toEqual([[], 'No note has “zebra”.'])
  closed()
  expect(titles()).toHaveLength(5)
})

test('a note can be put right, and an empty text takes nothing away', () => {
  freshState()
  openPage()
  const [post, other] = ['Plant tomatoes', 'Water'].map(
    (title) => createPost104(state.feed104, { title, body: 'In May' }, Date.now())!,
  )
  // The screen looks for its form by id and gets no element to search in, so this one has to be
  // part of the document.
  const body = document.querySelector('main') ?? document.body.appendChild(document.createElement('main'))
  const write = (texts: Record<string, string>) => {
    paint(body, draw())
    for (const [name, text] of Object.entries(texts))
      body.querySelector<HTMLInputElement>(`#feedPost104 [name=${name}]`)!.value = text
  }
  presses.change(post!.id)
  write({ body: 'Only after the ice saints', deadline: '2026-05-16' })
  presses.savePost(post!.id)
  expect(post).toMatchObject({ title: 'Plant tomatoes', body: 'Only after the ice saints', deadline: '2026-05-16' })
  presses.change(post!.id)
  // A blank title leaves the old one standing, while an empty deadline is a real change and clears
  // the date.
  write({ title: ' ', deadline: '' })
  // Going on to another one keeps what was written.
  presses.change(other!.id)
  expect(post).toMatchObject({ title: 'Plant tomatoes', deadline: '' })
  write({ body: 'Never' })
  // Cancel forgets which note was open, so closed finds nothing to save and “Never” is dropped.
  presses.leavePost()
  closed()
  expect(other!.body).toBe('In May')
})
