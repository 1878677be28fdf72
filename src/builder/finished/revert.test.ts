/*
 * Checks how a finished build's files go back and forth between the snapshot from before it and
 * what it made, first through the functions and then through the sheets that call them. The
 * fixture puts the old files on the message and the new ones on the chat's job, so each test
 * starts from one known difference. Going back stores the made files on the message, and coming
 * back needs that store. The last two tests cover the review of changes and the removal of one
 * step with its log records.
 */
import { beforeEach, expect, test } from 'vitest'
import {
  deleteMessagePart132,
  revertMessage131,
  revertMessageStaged132,
  reviewFiles,
  unrevertMessage131,
} from '#builder/finished/revert'
import { openDiffReview132, openPartDelete132, revertStage132 } from '#builder/finished/revert-sheets'
import { takeBuild } from '#builder/job/lock'
import { newChat } from '#chats/new-chat'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { byId } from '#kit/page'
import { freshState } from '../../../tests/support/fresh-state'
import { openPage } from '../../../tests/support/page'

beforeEach(() => {
  freshState()
  openPage()
})

/** It has changed one file, made one and deleted one. */
function built(more: Record<string, string> = {}): [Chat, Message] {
  const message: Message = {
    ...{ role: 'assistant', content: 'Done.', ts: 1 },
    buildUndo131: { start: { at: 1, files: { 'a.js': 'old', 'gone.js': 'x' } }, at: 2 },
  }
  const chat = Object.assign(newChat(), {
    messages: [message],
    buildJob: { files: { 'a.js': 'new', 'made.js': 'y', ...more } },
  })
  state.chats[chat.id] = chat
  return [chat, message]
}

test('a build goes back whole or file by file, and comes back as it was', () => {
  // Null stands for going back whole, where the paths come from revertFiles: a.js changes, gone.js
  // returns and made.js goes, so 3 changed and 1 dropped. A listed path that the old snapshot
  // lacks is deleted, which is why made.js alone counts in both numbers.
  const cases: [paths: string[] | null, files: object, changed: number, dropped: number][] = [
    [null, { 'a.js': 'old', 'gone.js': 'x' }, 3, 1],
    [['a.js'], { 'a.js': 'old', 'made.js': 'y' }, 1, 0],
    [['made.js'], { 'a.js': 'new' }, 1, 1],
    [[], { 'a.js': 'new', 'made.js': 'y' }, 0, 0],
  ]
  for (const [paths, files, changed, dropped] of cases) {
    const [chat, message] = built()
    const result = paths ? revertMessageStaged132(chat, message, paths) : revertMessage131(chat, message)
    expect(result).toEqual({ ok: true, changed, dropped })
    // The flag is set even for the empty list: the message counts as reverted although no file
    // moved.
    expect([chat.buildJob?.files, message.reverted131]).toEqual([files, true])
    // What was made since goes.
    chat.buildJob!.files!['later.js'] = 'z'
    expect(unrevertMessage131(chat, message)).toMatchObject({ ok: true })
    expect([chat.buildJob?.files, message.reverted131]).toEqual([{ 'a.js': 'new', 'made.js': 'y' }, undefined])
  }
  const [chat, message] = built()
  // The chat has gone on to another app.
  Object.assign(chat.buildJob!, { jobId20: 'b' })
  // A message without a job id fits whichever job the chat has, so both ids must be set for them
  // to differ.
  message.buildJobId20 = 'a'
  expect([revertMessage131(chat, message), reviewFiles(chat, message)]).toEqual([null, null])
  // Now the ids agree, and null has other causes: the new chat has no such build, and this message
  // was never reverted, so it holds no files to bring back.
  message.buildJobId20 = 'b'
  expect([revertMessage131(newChat(), message), unrevertMessage131(chat, message)]).toEqual([null, null])
})

test('the user picks the files that go back, and the chat says what became of them', async () => {
  const [chat, message] = built()
  let said = ''
  late.deliverBuild = async (_chat, _job, about) => {
    said = about.said ?? ''
    return null
  }
  revertStage132(chat, message)
  const body = byId('sheetBody132')
  const kinds = [...body.querySelectorAll('small')].map(({ textContent }) => textContent)
  expect(kinds).toEqual(['changed +1 / -1', 'added +1 / -0', 'deleted +0 / -1'])
  // The click takes made.js out of the choice, so it must still be there at the end.
  body.querySelector<HTMLInputElement>('[value="made.js"]')!.click()
  // While the build lock is held, submitting changes no file. The same form works once the lock is
  // released.
  const release = await takeBuild(chat.id)
  body.querySelector('form')!.requestSubmit()
  expect(chat.buildJob?.files).toEqual({ 'a.js': 'new', 'made.js': 'y' })
  release!()
  body.querySelector('form')!.requestSubmit()
  expect(chat.buildJob?.files).toEqual({ 'a.js': 'old', 'gone.js': 'x', 'made.js': 'y' })
  expect(said).toMatch(/^2 files went back to how they were before that change\./)
})

test('a review shows five files first, and remembers that it was made', () => {
  const [chat, message] = built({ 'b1.js': '1', 'b2.js': '2', 'b3.js': '3', 'b4.js': '<4>' })
  // Three files differ in the fixture and four more are added, which makes seven, two above the
  // five shown at first.
  expect(reviewFiles(chat, message)).toHaveLength(7)
  openDiffReview132(chat, message)
  const body = byId('sheetBody132')
  const press = (selector: string) => body.querySelector<HTMLElement>(selector)!.click()
  expect(body.querySelectorAll('details')).toHaveLength(5)
  press('[data-all]')
  press('[data-mode="Split"]')
  expect([...body.querySelectorAll('details')].map(({ open }) => open).indexOf(true)).toBe(0)
  expect([body.querySelectorAll('details').length, body.textContent!.includes('<4>')]).toEqual([7, true])
  press('[data-reviewed]')
  // The sheet is drawn anew, so the disabled button must come from what was remembered, not from
  // the earlier press.
  openDiffReview132(chat, message)
  expect(body.querySelector<HTMLButtonElement>('[data-reviewed]')).toMatchObject({ disabled: true })
})

test('a step goes, with what the log says of it in this turn', () => {
  const record = (title: string, runId: string, type = 'message.part.delta') => ({
    type,
    at: 1,
    seq: 1,
    data: { title, runId },
  })
  const message: Message = { role: 'assistant', content: 'x', ts: 1, steps: ['✓ One', '✓ Two'], runId83: 'run1' }
  const chat = Object.assign(newChat(), {
    messages: [message],
    eventLog20: {
      seq: 4,
      dropped: 0,
      records: [
        record('✓ One', 'run1'),
        record('✓ One', 'run2'),
        record('✓ Two', 'run1'),
        record('✓ One', 'run1', 'work'),
      ],
    },
  }) as unknown as Chat
  // Place 2 is past the end and 0.5 is no index, so both find no step. The check has to come
  // before the splice, which would round 0.5 down to 0 and remove the first step.
  expect([deleteMessagePart132(chat, message, 2), deleteMessagePart132(chat, message, 0.5)]).toEqual([false, false])
  openPartDelete132(chat, message)
  byId('sheetBody132').querySelector<HTMLElement>('[data-step="0"]')!.click()
  expect(message.steps).toEqual(['✓ Two'])
  // Only the first record goes. The others differ from the step in run, in title or in type, and
  // one difference is enough to stay.
  expect(chat.eventLog20?.records).toHaveLength(3)
})
