/*
 * Checks when a message counts as pasted, and what happens to it with one or several works under
 * way. One candidate lets it proceed with a line naming the work; several put it on hold in the
 * chat until the text of an option arrives, which then resumes the held paste.
 */
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { takeBuild } from '#builder/job/lock'
import { newChat } from '#chats/new-chat'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { disambiguatePaste105, looksPasted105 } from '#turn/others/what-is-pasted'
import { freshState } from '../../../tests/support/fresh-state'

beforeEach(freshState)

/**
 * One character over the limit of 500, so it counts as pasted without any line break.
 */
const long = 'x'.repeat(501)

/** A chat with a build named "Shop" that is running. */
function building(id: string, more: Partial<Chat> = {}): Chat {
  const chat = newChat(`Chat ${id}`, { id, buildJob: { status: 'building', projectName: 'Shop' }, ...more })
  state.chats[id] = chat
  // What ends the build runs when the test is over, so the build does not reach into the next one.
  void takeBuild(id).then((end) => end && onTestFinished(end))
  return chat
}

test.each([
  [501, 0, true],
  [500, 0, false],
  [201, 5, true],
  [201, 4, false],
  [200, 5, false],
])('%i characters with %i line breaks look pasted: %s', (length, breaks, isPasted) => {
  // The breaks count towards the length. Five of them make six lines, which is more than five;
  // four make only five.
  expect(looksPasted105('\n'.repeat(breaks).padStart(length, 'x'), [])).toBe(isPasted)
})

test.each([
  [49, true],
  [50, false],
])('a picture with %i words beside it looks pasted: %s', (length, isPasted) => {
  // No type is given, so the name alone decides, in capitals too. At 50 characters the picture no
  // longer counts and the text is too short by itself.
  expect(looksPasted105('x'.repeat(length), [{ name: 'Screen.PNG' }])).toBe(isPasted)
})

test('a paste for the one work under way says so, and anything else goes on in silence', async () => {
  const chat = building('a')
  expect(await disambiguatePaste105(chat, long, [])).toMatchObject({
    action: 'proceed',
    restate: 'This looks like it’s for the Shop build in this chat — continuing there.',
  })
  const other = newChat('Other')
  expect(await disambiguatePaste105(other, long, [])).toMatchObject({
    restate: 'This looks like it’s for the Shop build in "Chat a" — I’ll answer it here.',
  })
  for (const text of ['Short', `/canvas ${long}`]) {
    // The first is too short, the second is long enough but a gesture.
    expect(await disambiguatePaste105(chat, text, [])).toEqual({ action: 'proceed' })
  }
})

test('with two works under way the user is asked, and the choice sends the paste itself', async () => {
  state.projects.p = { id: 'p', name: 'Harbour' }
  const chat = building('a', { projectId: 'p' })
  const files = [{ name: 'a.png', dataUrl: 'data:text/plain,' }]
  expect(await disambiguatePaste105(chat, long, files)).toEqual({ action: 'hold' })
  const options = chat.messages.at(-1)!.options104!.options.map(({ text }) => text)
  expect(options).toEqual(['the Shop build in this chat', 'the Harbour project', 'Just this chat'])
  // Text that matches no option leaves the paste held, so the choice below still finds it.
  expect(await disambiguatePaste105(chat, 'Something else', [])).toEqual({ action: 'proceed' })
  const chosen = await disambiguatePaste105(chat, options[0]!, [])
  expect(chosen).toMatchObject({
    action: 'resume',
    text: long,
    restate: 'Continuing with the Shop build in this chat.',
  })
  expect([chosen.action === 'resume' && chosen.files[0], chat.pendingPaste105]).toEqual([files[0], undefined])
  // The choice has used up the held paste, so it must be sent again.
  await disambiguatePaste105(chat, long, [])
  const here = await disambiguatePaste105(chat, 'Just this chat', [])
  expect(here).toMatchObject({ action: 'resume', text: long, thread: null, restate: undefined })
})
